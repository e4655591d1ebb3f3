// Descriptors: typed values that applications send each other.
//
// A descriptor holds bytes, a list of others, or a record of others by keyword. Numbers among the bytes have the
// highest byte first. Files are paths of the system in UTF-8, also under the types "fss ", "alis" and "furl".
#pragma once
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "platform/ByteOrder.h"
#include "platform/toolbox/OSType.h"

namespace qz {
struct AEDesc {
  enum Form : uint8_t { kValue, kList, kRecord };

  OSType type = "null"_type;
  OSType keyword = 0;  // in a record
  Form form = kValue;
  uint8_t depth = 0;          // how many levels lie below it
  std::string data;           // of an event: its attributes
  std::vector<AEDesc> items;  // of a record: by keyword, each once
  bool operator==(const AEDesc&) const = default;
};
constexpr OSType kDirectParameter = "----"_type;
constexpr OSType kFilePath = "path"_type;

enum AEError : int32_t {
  kAEWrongParameter = -50,
  kAENoMemory = -108,
  kAEConnectionInvalid = -609,  // the other side has gone
  kAECoercionFail = -1700,
  kAEDescNotFound = -1701,
  kAEEventNotHandled = -1708,
  kAETimeout = -1712,
};

AEDesc AECreateDesc(OSType type, std::string_view data = {});
template <Number T>
AEDesc AECreateNumber(OSType type, std::type_identity_t<T> value) {
  char bytes[sizeof(T)];
  StoreBig<T>(bytes, value);
  return AECreateDesc(type, {bytes, sizeof bytes});
}
AEDesc AECreateList();
AEDesc AECreateRecord(OSType type = "reco"_type);

// Putting a keyword again replaces its value. Each takes the item for good, and answers 0 or an error: this is no
// record or list, or there would be more than 100 levels.
int32_t AEPutParam(AEDesc& record, OSType keyword, AEDesc value);
int32_t AEPutItem(AEDesc& list, AEDesc value);                   // at the end
const AEDesc* AEGetParam(const AEDesc& record, OSType keyword);  // null: there is none
const AEDesc* AEGetItem(const AEDesc& list, int64_t index);      // from 1; null too

// As another type: "TEXT" to and from "utxt", the types of numbers, "bool" and codes ("type", "enum"); numbers among
// each other, and files; a record to any other type of record; anything to a list of one, and back. All else is
// nothing.
std::optional<AEDesc> AECoerceDesc(const AEDesc& desc, OSType type);

// The first bytes as a number, after the coercion; nothing when there are too few.
template <Number T>
std::optional<T> AEReadNumber(const AEDesc& desc, OSType type) {
  if (desc.type != type) {
    auto coerced = AECoerceDesc(desc, type);
    return coerced ? AEReadNumber<T>(*coerced, type) : std::nullopt;
  }
  if (desc.form != AEDesc::kValue || desc.data.size() < sizeof(T)) return {};
  return LoadBig<T>(desc.data.data());
}

// ---- What names objects of an application ----

// The element or property of a container ("null": the application itself) that the key names. "indx", "name", "ID  ",
// "prop", "test" and "rang" are forms of keys.
AEDesc CreateObjSpecifier(OSType desiredClass, AEDesc container, OSType keyForm, AEDesc keyData);
AEDesc CreateRangeDescriptor(AEDesc start, AEDesc stop);
AEDesc CreateCompDescriptor(OSType comparison, AEDesc first, AEDesc second);

// ---- Between processes ----

// One after the other, the highest byte of each number first:
//   4  keyword, 0 outside of records
//   4  type
//   1  form
//   4  length of the data, and the data
//   4  number of items, and the items; not for kValue
size_t AESizeOfFlattenedDesc(const AEDesc& desc);
void AEFlattenDesc(const AEDesc& desc, std::string& bytes);     // behind what is there
std::optional<AEDesc> AEUnflattenDesc(std::string_view bytes);  // nothing: that isn't what AEFlattenDesc makes
}  // namespace qz
