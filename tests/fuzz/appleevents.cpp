// What another process sends: an event, or its reply.
#include <cstdlib>

#include "platform/toolbox/AEConnections.h"
#include "qzruntime/strings/RuntimeStringFoundation.h"
#include "qzruntime/system/AppleEventObject.h"
#include "runtime/ObjectModel/RuntimeObjectFoundation.h"
#include "strings/KOVAstring.h"
#include "system/AEUtils.h"
#include "system/AppleEventObject.h"

namespace qz {
namespace {
// Puts a descriptor through the conversions and then does the same with its items, so nested lists
// are read to their full depth.
void Read(const AEDesc& desc) {
  // A coercion may give nothing, but what it gives must have exactly the type that was asked for.
  for (OSType type : {"TEXT"_type, "utxt"_type, "long"_type, "magn"_type, "shor"_type, "comp"_type, "sing"_type,
                      "doub"_type, "bool"_type, "type"_type, "list"_type, "reco"_type, "fss "_type})
    if (auto coerced = AECoerceDesc(desc, type); coerced && coerced->type != type) abort();
  // One byte for the length and up to 255 characters, the limit passed to DescToPString.
  unsigned char text[256];
  OSType code;
  FSSpec file;
  DescToPString(&desc, text, 255);
  DescToDescType(&desc, &code);
  DescToFSSpec(&desc, &file);
  (void)TextIn(desc);
  for (const AEDesc& each : desc.items) Read(each);
}
}  // namespace

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  auto message = ReadAEMessage({reinterpret_cast<const char*>(data), size});
  if (!message) return 0;
  // The first four bytes are not part of the content. They are copied, so that with the flattened
  // content behind them the whole input must come out again, byte for byte.
  std::string again(reinterpret_cast<const char*>(data), 4);
  AEFlattenDesc(message->content, again);
  if (again != std::string_view(reinterpret_cast<const char*>(data), size)) abort();
  if (AESizeOfFlattenedDesc(message->content) + 4 != size) abort();
  Read(message->content);

  Object list = Object::Adopt(NewDescriptorObject(AppleEventDescListClass(), message->content));
  // Runs from 0 up to and including the count: a list of two is asked for 0, 1 and 2.
  for (int32_t i = 0; i <= appleEventDescListCount(list.get(), 0); ++i) {
    RuntimeUnlockString(appleEventDescListGetStrItem(list.get(), i));
    RuntimeUnlockObject(appleEventDescListGetFolderItemItem(list.get(), i));
    RuntimeUnlockObject(appleEventDescListGetObjSpecItem(list.get(), i));
  }
  return 0;
}
}  // namespace qz
