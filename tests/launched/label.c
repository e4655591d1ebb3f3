/* A plug-in that uses data of the library, as the headers declare them. */
#include "qzruntime/plugins/plugin.h"
#include "qzruntime/strings/KOVAstring.h"

static KOVAclassDefinition label = {.version = kPluginVersion, .name = "Label"};

void KOVAPluginMain(KOVAResolver resolve) {
  stringStorage* text = KOVA_FUNCTION(resolve, KOVABuildString)("text", 4);
  KOVA_FUNCTION(resolve, KOVASetStringEncoding)(text, kEncodingUTF8);
  const uint32_t encoding = KOVA_FUNCTION(resolve, KOVAGetStringEncoding)(text);
  KOVA_FUNCTION(resolve, KOVAUnlockString)(text);
  KOVA_FUNCTION(resolve, RegisterPluginVersion)(kPluginVersion);
  if (encoding == 0x08000100) KOVA_FUNCTION(resolve, PluginRegisterClass)(&label);
}
