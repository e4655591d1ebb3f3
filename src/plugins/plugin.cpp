// Texts, objects and the state of the application, as plug-ins see them.
#include "qzruntime/plugins/plugin.h"

#include <cstring>
#include <optional>

#include "plugins/host.h"
#include "qzruntime/application/RuntimeMain.h"
#include "qzruntime/strings/RuntimeStringFoundation.h"
#include "runtime/ClassLib/RuntimeThread.h"
#include "runtime/ObjectModel/ObjectDefinitionConverter.h"
#include "runtime/backgroundTask.h"
#include "strings/TextEncodingUtil.h"
#include "strings/captions.h"

namespace qz {
namespace {
// With strip a single ampersand goes and a double one becomes one, as in a menu's or button's
// caption.
string Caption(stringStorage* text, bool strip) { return strip ? StripAmpersand(string(text)) : string(text); }

void* sharedWord = &sharedWord;
std::optional<void*> stackLimit;  // once somebody has set it
}  // namespace

QZ_EXPORT stringStorage* KOVABuildString(const char* bytes, int32_t length) {
  // Null, an empty length and a negative one give the null text, which the other functions take as
  // empty.
  return bytes && length > 0 ? RuntimeGetStructureContents(bytes, length) : nullptr;
}
QZ_EXPORT stringStorage* KOVALockString(stringStorage* text) { return RuntimeLockString(text); }
QZ_EXPORT void KOVAUnlockString(stringStorage* text) { RuntimeUnlockString(text); }
QZ_EXPORT const char* StringGetCString(stringStorage* text) { return CString(text); }
QZ_EXPORT const unsigned char* StringGetPString(stringStorage* text) { return PString(text); }

QZ_EXPORT uint32_t KOVAGetStringEncoding(stringStorage* text) { return EncodingOf(text); }
QZ_EXPORT void KOVASetStringEncoding(stringStorage* text, uint32_t encoding) {
  // This changes the label and not the bytes, and whoever shares this storage sees the new label
  // too. KOVAConvertString is the one that makes new bytes.
  if (text) text->encoding = encoding;
}
QZ_EXPORT stringStorage* KOVAConvertString(stringStorage* text, uint32_t encoding) {
  // Detach hands the reference over to the caller, who has to unlock it.
  return ConvertEncoding(string(text), encoding).Detach();
}
QZ_EXPORT uint32_t KOVAGetFontEncoding(const char* font) { return GetEncodingFromFont(font ? font : ""); }

QZ_EXPORT CFStringRef KOVAGetStringCFString(stringStorage* text, uint8_t strip) {
  return Caption(text, strip).CFString();
}
QZ_EXPORT void KOVAGetStringSystemStr(stringStorage* text, uint8_t strip, unsigned char* buffer) {
  if (!buffer) return;
  string converted = Caption(ConvertToSystemEncoding(string(text)).storage(), strip);
  const unsigned char* bytes = converted.PString();
  // The first byte holds the length, so at most 256 bytes are written and no zero follows them.
  // The caller's buffer must have room for that.
  memcpy(buffer, bytes, size_t{1} + *bytes);
}
QZ_EXPORT void KOVAStripAmpersands(stringStorage** text) {
  // The new text is finished and stored before the old one is unlocked, since it is made from the
  // old one's bytes.
  if (text && *text) RuntimeUnlockString(std::exchange(*text, Caption(*text, true).Detach()));
}

QZ_EXPORT RuntimeObject* KOVALockObject(RuntimeObject* object) { return RuntimeLockObject(object); }
QZ_EXPORT void KOVAUnlockObject(RuntimeObject* object) { RuntimeUnlockObject(object); }

QZ_EXPORT RuntimeClass* PluginGetClassRef(const char* className) {
  if (!className) return nullptr;
  ObjectDefinition* definition = pluginObjectType(className);
  // A plug-in's own described class goes before one of the same name elsewhere, because the
  // plug-in's data offsets fit no other class.
  return definition && definition->isDescribed ? LookupObjectDefinition(definition) : FindClass(className);
}
QZ_EXPORT RuntimeObject* PluginNewInstance(const char* className) {
  RuntimeClass* itsClass = PluginGetClassRef(className);
  // An unknown name and an interface both give null, as an interface has no instances.
  return itsClass && !itsClass->isAnInterface ? RuntimeNewObject(itsClass) : nullptr;
}
QZ_EXPORT RuntimeObject* PluginNewOfSameClass(RuntimeObject* object) {
  return object ? RuntimeNewObject(object->runtimeClass) : nullptr;
}

QZ_EXPORT double KOVAGetMTVersion() { return 2006.04; }
QZ_EXPORT uint8_t KOVAinRuntime() { return 1; }
QZ_EXPORT uint8_t KOVAInDebugMode() { return gDebugBuild; }
QZ_EXPORT void* KOVAGetCommandLineForUnix() { return nullptr; }
QZ_EXPORT void KOVAYieldToMT() { TriggerBackgroundTasks(); }

QZ_EXPORT void* KOVAGetStackLimit() { return stackLimit ? *stackLimit : const_cast<void*>(CurrentStackLimit()); }
// A null limit counts as set too, which is why an optional holds it. From then on
// KOVAGetStackLimit gives this value on whichever thread it is called.
QZ_EXPORT void KOVASetStackLimit(void* limit) { stackLimit = limit; }
QZ_EXPORT void KOVAInitStackChecker(int32_t size, void* top) {
  // Without a top, the frame of this call stands for it.
  if (!top) top = __builtin_frame_address(0);
  InitStackChecker(size, top);
  // The stack grows downwards, so the limit lies below the top: a top of 0x10000 and a size of
  // 0x4000 give 0xC000.
  stackLimit = static_cast<char*>(top) - size;
}

// Each caller gets the address of the same word, so what one plug-in stores there another can
// read.
QZ_EXPORT void** getA4stackReference() { return &sharedWord; }
QZ_EXPORT void* KOVAQDGlobals() { return nullptr; }
}  // namespace qz
