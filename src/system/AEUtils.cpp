#include "system/AEUtils.h"

#include <algorithm>
#include <cstring>

#include "files/FileIO/FSSpecs.h"
#include "files/FolderItemImp/FolderItemImp.h"
#include "runtime/alert.h"
#include "strings/TextEncodingUtil.h"

namespace qz {
namespace {
// The descriptor's bytes as a value of that type; nothing when it can't be one.
std::optional<std::string> DataAs(const AEDesc* desc, OSType type) {
  auto coerced = desc ? AECoerceDesc(*desc, type) : std::nullopt;
  return coerced && coerced->form == AEDesc::kValue ? std::optional(std::move(coerced->data)) : std::nullopt;
}

string Escaped(std::string_view url) {
  std::string escaped;
  for (char each : url) {
    auto byte = static_cast<unsigned char>(each);
    char code[4];
    if (byte > ' ' && byte < 0x7F && !strchr("\"<>\\^`{|}", each))
      escaped += each;
    else
      escaped.append(code, static_cast<size_t>(snprintf(code, sizeof code, "%%%02X", byte)));
  }
  return {escaped, kUTF8};
}
}  // namespace

int32_t CreatePropSpecifier(OSType desiredClass, int32_t index, OSType property, AEDesc* result) {
  if (!result) {
    FailedAssertion("AEUtils", 0, "outdesc");
    return kAEWrongParameter;
  }
  AEDesc made = CreateObjSpecifier(desiredClass, AEDesc(), "indx"_type, AECreateNumber<int32_t>("long"_type, index));
  if (property)
    made =
        CreateObjSpecifier("prop"_type, std::move(made), "prop"_type, AECreateNumber<uint32_t>("type"_type, property));
  *result = std::move(made);
  return 0;
}

int32_t DescToPString(const AEDesc* desc, unsigned char* text, int16_t longest) {
  auto data = DataAs(desc, "TEXT"_type);
  if (!data) return kAECoercionFail;
  size_t length = std::min<size_t>(data->size(), static_cast<size_t>(std::clamp<int16_t>(longest, 0, 255)));
  text[0] = static_cast<unsigned char>(length);
  memcpy(text + 1, data->data(), length);
  return 0;
}
int32_t DescToDescType(const AEDesc* desc, OSType* type) {
  if (!desc || desc->data.size() < 4) return kAECoercionFail;
  *type = LoadBig<uint32_t>(desc->data.data());
  return 0;
}
int32_t DescToFSSpec(const AEDesc* desc, FSSpec* file) {
  auto path = DataAs(desc, "fss "_type);
  if (!path || !path->starts_with('/')) return kAECoercionFail;
  *file = SpecificationOf(*path);
  return 0;
}
int32_t DescToBoolean(const AEDesc* desc, unsigned char* value) {
  auto read = desc ? AEReadNumber<uint8_t>(*desc, "bool"_type) : std::nullopt;
  if (!read) return kAECoercionFail;
  *value = *read;
  return 0;
}
int32_t DescToInteger(const AEDesc* desc, int32_t* value) {
  auto read = desc ? AEReadNumber<int32_t>(*desc, "magn"_type) : std::nullopt;
  if (!read) return kAECoercionFail;
  *value = *read;
  return 0;
}
int32_t DescToAlias(const AEDesc* desc, std::string* path) {
  auto data = DataAs(desc, "alis"_type);
  if (!data) return kAECoercionFail;
  *path = std::move(*data);
  return 0;
}

int32_t DescToTextHandle(const AEDesc* desc, std::string* text, uint32_t* encoding) {
  if (!desc || !text) return kAEWrongParameter;
  auto data = desc->type == "TEXT"_type ? std::nullopt : DataAs(desc, "utxt"_type);
  const bool isUnicode = data.has_value();
  if (!data) data = DataAs(desc, "TEXT"_type);
  if (!data) return kAECoercionFail;
  *text = std::move(*data);
  if (encoding) *encoding = isUnicode ? kUTF16 : GetSystemEncoding();
  return 0;
}
int32_t DescToString(const AEDesc* desc, string* text) {
  std::string data;
  uint32_t encoding = kUnknownEncoding;
  int32_t error = DescToTextHandle(desc, &data, &encoding);
  if (!error) *text = string(data, encoding);
  return error;
}

int32_t DescToCFURL(const AEDesc* desc, CFStringRef* url) {
  string made;
  if (desc && desc->type == "furl"_type) {
    auto file = desc->data.starts_with('/') ? FolderItemImp::NewFromSystemPath(desc->data) : nullptr;
    made = file ? file->GetURL() : string(desc->data, kUTF8);
  } else if (desc && (desc->type == "TEXT"_type || desc->type == "utxt"_type || desc->type == "STXT"_type)) {
    if (int32_t error = DescToString(desc, &made)) return error;
    made = Escaped(made.GetUTF8String().Bytes());
  } else {
    return kAECoercionFail;
  }
  if (url) *url = made.CFString();
  return 0;
}
AEDesc URLDescriptor(CFStringRef url) {
  string text;
  text.ConstructFromCFString(url);
  FolderItemRef file = FolderItemImp::NewFromURL(text);
  const std::string* path = file ? file->SystemPath() : nullptr;
  return AECreateDesc("furl"_type, path ? *path : Escaped(text.Bytes()).Bytes());
}

int32_t InstallAEHandler(OSType eventClass, OSType eventID, AppleEventHandler handler) {
  AEInstallEventHandler(eventClass, eventID, handler);
  return 0;
}
}  // namespace qz
