/*
 * Gives the application raw bytes to read and write, either in a block of known size that it owns
 * or at a bare address whose size is not known. Reads and writes of single values go through
 * Reach, which raises and returns null outside the block; Get and Set then use the byte order that
 * the block's flag asks for. Resize is the one place that allocates, grows and frees the owned
 * bytes. Slices copy into new blocks, and a stream reads and writes at a moving position, growing
 * the block ahead of need and cutting it back when closed.
 */
#include "values/MemoryBlock.h"

#include <algorithm>
#include <cstdlib>
#include <cstring>
#include <utility>

#include "platform/ByteOrder.h"
#include "platform/blocks.h"
#include "qzruntime/strings/encodings.h"
#include "qzruntime/values/MemoryBlock.h"
#include "runtime/ObjectModel/ObjectDefinitionConverter.h"
#include "runtime/ObjectModel/RuntimeExceptionFoundation.h"
#include "runtime/alert.h"

namespace qz {
namespace {
constexpr char kFile[] = "MemoryBlock";

// With sized set, data is owned and comes from the block allocator, or is null when size is 0.
// Without it, data is a foreign address that is not freed here.
struct MemoryBlockObject {
  RuntimeObject object;
  int32_t size;  // 0 over a pointer
  unsigned char* data;
  uint8_t sized;
  uint8_t littleEndian;  // 0 on every machine, so that stored data keeps its bytes
};
MemoryBlockObject* Block(RuntimeObject* object) { return Instance<MemoryBlockObject>(object); }

// The address of that many bytes, or null with an OutOfBoundsException.
unsigned char* Reach(MemoryBlockObject* block, int32_t offset, int64_t width) {
  // The sum is made in 64 bits, so a large offset cannot wrap. In a block of 8 bytes, offset 4
  // with width 4 ends at 8 and passes, offset 5 does not. Over a pointer even a negative offset
  // passes. An empty sized block fails below, even for a width of 0, because its data is null.
  bool isInside = width >= 0 && (!block->sized || (offset >= 0 && offset + width <= block->size));
  if (block->data && isInside) [[likely]]
    return block->data + offset;
  return RaiseOutOfBounds();
}

// Returns 0 when Reach has raised. The byte order comes from the block and not from the machine:
// 00 00 01 00 is 256 as int32_t, or 65536 with littleEndian set.
template <class T>
T Get(RuntimeObject* object, int32_t offset) {
  const unsigned char* from = Reach(Block(object), offset, sizeof(T));
  if (!from) return 0;
  return Block(object)->littleEndian ? LoadLittle<T>(from) : LoadBig<T>(from);
}
template <class T>
void Set(RuntimeObject* object, int32_t offset, T value) {
  unsigned char* to = Reach(Block(object), offset, sizeof(T));
  if (!to) return;
  if (Block(object)->littleEndian)
    StoreLittle<T>(to, value);
  else
    StoreBig<T>(to, value);
}

// How many bytes there are to look at behind the offset.
int64_t Room(const MemoryBlockObject* block, int32_t offset) {
  return block->sized ? int64_t{block->size} - offset : INT64_MAX;
}

stringStorage* Text(const unsigned char* bytes, size_t length) {
  return string({reinterpret_cast<const char*>(bytes), length}, kUnknownEncoding).Detach();
}

// Makes it a sized block of so many bytes; those that it has no value for are 0. False without memory: nothing has
// changed.
bool Resize(MemoryBlockObject* block, int32_t size) {
  // Over a pointer old counts as 0, so foreign memory is neither freed nor resized: the block gets
  // new, cleared bytes and gives up the address. size must not be negative, as the cast would turn
  // it into an enormous number.
  size_t old = block->sized ? static_cast<size_t>(block->size) : 0, wanted = static_cast<size_t>(size);
  unsigned char* data = nullptr;
  if (old && wanted) {
    data = static_cast<unsigned char*>(ResizeBlock(block->data, wanted));
    if (data && wanted > old) memset(data + old, 0, wanted - old);
  } else if (wanted) {
    data = static_cast<unsigned char*>(AllocateClearedBlock(wanted));
  } else if (block->sized) {
    ReturnBlock(block->data);
  }
  // The fields are still untouched here, so after a failure the block keeps its old bytes. Null
  // for a size of 0 is no failure.
  if (wanted && !data) return false;
  block->data = data;
  block->size = size;
  block->sized = 1;
  return true;
}

// The size is 64 bits wide so that the sum of two blocks arrives whole and is refused above
// INT32_MAX. 0 gives a block without bytes, a refused size an empty Object.
Object Allocate(int64_t size) {
  if (size < 0 || size > INT32_MAX) return {};
  auto made = Object::Adopt(CreateInstance(MemoryBlockClass()));
  return made && Resize(Block(made.get()), static_cast<int32_t>(size)) ? made : Object();
}
}  // namespace

// Nil and a block over a pointer both give an empty span, the latter because its size is unknown.
// The span is good until the next Resize.
std::span<unsigned char> BytesOf(RuntimeObject* object) {
  if (!object || !Block(object)->sized) return {};
  return {Block(object)->data, static_cast<size_t>(Block(object)->size)};
}
bool IsLittleEndian(RuntimeObject* block) { return Block(block)->littleEndian; }

ObjectDefinition* MemoryBlockClass() {
  // A pair names the getter and the setter. StringValue takes two entries, since its getter has
  // the encoding as a third parameter and its setter does not. UShort shares the setter of Short,
  // because the 16 stored bits are the same.
  static ObjectDefinition* const definition = Define(
      {.name = "MemoryBlock",
       .objectSize = sizeof(MemoryBlockObject),
       .initializer = Code<MemoryBlockInitializer>(),
       .finalizer = Code<MemoryBlockFinalizer>(),
       .properties = {Field("LittleEndian As Boolean", QZ_FIELD(MemoryBlockObject, littleEndian)),
                      Property<memoryBlockGetSize, memoryBlockSetSize>("Size As Integer")},
       .methods = {Method<memoryGetLong, memorySetLong>("Long(offset As Integer) As Integer"),
                   Method<memoryGetShort, memorySetShort>("Short(offset As Integer) As Integer"),
                   Method<memoryGetUShort, memorySetShort>("UShort(offset As Integer) As Integer"),
                   Method<memoryGetByte, memorySetByte>("Byte(offset As Integer) As Integer"),
                   Method<memoryGetInt64, memorySetInt64>("Int64Value(offset As Integer) As Int64"),
                   Method<memoryGetUInt64, memorySetUInt64>("UInt64Value(offset As Integer) As UInt64"),
                   Method<memoryGetLong, memorySetLong>("Int32Value(offset As Integer) As Integer"),
                   Method<memoryGetUInt32, memorySetUInt32>("UInt32Value(offset As Integer) As UInt32"),
                   Method<memoryGetInt16, memorySetInt16>("Int16Value(offset As Integer) As Int16"),
                   Method<memoryGetUInt16, memorySetUInt16>("UInt16Value(offset As Integer) As UInt16"),
                   Method<memoryGetInt8, memorySetInt8>("Int8Value(offset As Integer) As Int8"),
                   Method<memoryGetUInt8, memorySetUInt8>("UInt8Value(offset As Integer) As UInt8"),
                   Method<memoryGetPtr, memorySetPtr>("Ptr(offset As Integer) As MemoryBlock"),
                   Method<memoryGetPString, memorySetPString>("PString(offset As Integer) As String"),
                   Method<memoryGetCString, memorySetCString>("CString(offset As Integer) As String"),
                   Method<memoryGetWString, memorySetWString>("WString(offset As Integer) As String"),
                   Method<memoryGetSingle, memorySetSingle>("SingleValue(offset As Integer) As Double"),
                   Method<memoryGetDouble, memorySetDouble>("DoubleValue(offset As Integer) As Double"),
                   Method<nullptr, memorySetString>("StringValue(offset As Integer, length As Integer) As String"),
                   Method<memoryGetString>(
                       "StringValue(offset As Integer, length As Integer, encoding As TextEncoding = Nil) As String"),
                   Method<memoryGetBoolean, memorySetBoolean>("BooleanValue(offset As Integer) As Boolean"),
                   Method<memoryGetColor, memorySetColor>("ColorValue(offset As Integer, bits As Integer) As Color"),
                   Method<memoryBlockNewConstructor>("MemoryBlock(bytes As Integer)"),
                   Method<MemoryBlockToStringOperator>("Operator_Convert() As String"),
                   Method<MemoryBlockFromStringOperator>("Operator_Convert(value As String)"),
                   Method<MemoryBlockAddOperator>("Operator_Add(value As MemoryBlock) As MemoryBlock"),
                   Method<MemoryBlockCompareOperator>("Operator_Compare(value As MemoryBlock) As Integer"),
                   Method<memoryBlockGetPtr>("Operator_Convert() As Ptr"),
                   Method<ConvertPtrToMemoryBlock>("Operator_Convert(value As Ptr)"),
                   Method<MemoryBlockLeftB>("LeftB(bytes As Integer) As MemoryBlock"),
                   Method<MemoryBlockMidB2>("MidB(offset As Integer) As MemoryBlock"),
                   Method<MemoryBlockMidB3>("MidB(offset As Integer, length As Integer) As MemoryBlock"),
                   Method<MemoryBlockRightB>("RightB(bytes As Integer) As MemoryBlock")}});
  return definition;
}

// ---- Life and size ----

QZ_EXPORT void MemoryBlockInitializer(RuntimeObject*) {}
QZ_EXPORT void MemoryBlockFinalizer(RuntimeObject* object) {
  if (Block(object)->sized) Resize(Block(object), 0);
}

QZ_EXPORT void memoryBlockNewConstructor(RuntimeObject* object, int32_t bytes) {
  // A negative count makes an empty block here, whereas newMemoryBlock returns null for it.
  if (!Resize(Block(object), std::max(bytes, 0))) (void)RaiseOutOfMemory();
}
QZ_EXPORT RuntimeObject* newMemoryBlock(int32_t bytes) { return Allocate(bytes).Detach(); }

QZ_EXPORT RuntimeObject* PtrToMemoryBlock(void* address) {
  auto made = Object::Adopt(CreateInstance(MemoryBlockClass()));
  if (made) ConvertPtrToMemoryBlock(made.get(), address);
  return made.Detach();
}
QZ_EXPORT void ConvertPtrToMemoryBlock(RuntimeObject* object, void* address) {
  if (!object) return FailedAssertion(kFile, 0, "self");
  // Frees owned bytes while data still points to them. The size becomes 0 below, so that functions
  // which read it without looking at sized, such as MemoryBlockMidB3, find no bytes.
  MemoryBlockFinalizer(object);
  Block(object)->size = 0;
  Block(object)->data = static_cast<unsigned char*>(address);
  Block(object)->sized = 0;
}

QZ_EXPORT void* memoryBlockGetPtr(RuntimeObject* object) { return Block(object)->data; }
QZ_EXPORT int32_t memoryBlockGetSize(RuntimeObject* object, intptr_t) {
  return Block(object)->sized ? Block(object)->size : -1;
}
QZ_EXPORT void memoryBlockSetSize(RuntimeObject* object, intptr_t, int32_t size) {
  if (size == Block(object)->size) return;  // so 0 leaves a block over a pointer as it is
  if (size < 0) return void(RaiseOutOfBounds());
  // Over a pointer this makes an owned block: size 16 gives 16 zero bytes, and nothing is copied
  // from the old address.
  if (!Resize(Block(object), size)) (void)RaiseOutOfMemory();
}

// ---- Numbers ----

QZ_EXPORT int32_t memoryGetLong(RuntimeObject* block, int32_t offset) { return Get<int32_t>(block, offset); }
// T is taken from the type of value, so the parameter's type sets how many bytes are written. The
// setters that name T do so because their parameter has another width than what they store.
QZ_EXPORT void memorySetLong(RuntimeObject* block, int32_t offset, int32_t value) { Set(block, offset, value); }
// The bytes FF FE are -2 here and 65534 through memoryGetUShort, since int16_t carries the sign
// on.
QZ_EXPORT int32_t memoryGetShort(RuntimeObject* block, int32_t offset) { return Get<int16_t>(block, offset); }
QZ_EXPORT void memorySetShort(RuntimeObject* block, int32_t offset, int32_t value) {
  Set<int16_t>(block, offset, value);
}
QZ_EXPORT int32_t memoryGetUShort(RuntimeObject* block, int32_t offset) { return Get<uint16_t>(block, offset); }
QZ_EXPORT int32_t memoryGetByte(RuntimeObject* block, int32_t offset) { return Get<uint8_t>(block, offset); }
QZ_EXPORT void memorySetByte(RuntimeObject* block, int32_t offset, int32_t value) {
  Set<uint8_t>(block, offset, value);
}
QZ_EXPORT int64_t memoryGetInt64(RuntimeObject* block, int32_t offset) { return Get<int64_t>(block, offset); }
QZ_EXPORT void memorySetInt64(RuntimeObject* block, int32_t offset, int64_t value) { Set(block, offset, value); }
QZ_EXPORT uint64_t memoryGetUInt64(RuntimeObject* block, int32_t offset) { return Get<uint64_t>(block, offset); }
QZ_EXPORT void memorySetUInt64(RuntimeObject* block, int32_t offset, uint64_t value) { Set(block, offset, value); }
QZ_EXPORT uint32_t memoryGetUInt32(RuntimeObject* block, int32_t offset) { return Get<uint32_t>(block, offset); }
QZ_EXPORT void memorySetUInt32(RuntimeObject* block, int32_t offset, uint32_t value) { Set(block, offset, value); }
QZ_EXPORT int32_t memoryGetInt16(RuntimeObject* block, int32_t offset) { return Get<int16_t>(block, offset); }
QZ_EXPORT void memorySetInt16(RuntimeObject* block, int32_t offset, int32_t value) {
  Set<int16_t>(block, offset, value);
}
QZ_EXPORT uint32_t memoryGetUInt16(RuntimeObject* block, int32_t offset) { return Get<uint16_t>(block, offset); }
QZ_EXPORT void memorySetUInt16(RuntimeObject* block, int32_t offset, uint32_t value) {
  Set<uint16_t>(block, offset, value);
}
QZ_EXPORT int32_t memoryGetInt8(RuntimeObject* block, int32_t offset) { return Get<int8_t>(block, offset); }
QZ_EXPORT void memorySetInt8(RuntimeObject* block, int32_t offset, int32_t value) { Set<int8_t>(block, offset, value); }
QZ_EXPORT uint32_t memoryGetUInt8(RuntimeObject* block, int32_t offset) { return Get<uint8_t>(block, offset); }
QZ_EXPORT void memorySetUInt8(RuntimeObject* block, int32_t offset, uint32_t value) {
  Set<uint8_t>(block, offset, value);
}
QZ_EXPORT double memoryGetSingle(RuntimeObject* block, int32_t offset) { return Get<float>(block, offset); }
// Rounds to the nearest float, so 0.1 reads back as about 0.100000001.
QZ_EXPORT void memorySetSingle(RuntimeObject* block, int32_t offset, double value) { Set<float>(block, offset, value); }
QZ_EXPORT double memoryGetDouble(RuntimeObject* block, int32_t offset) { return Get<double>(block, offset); }
QZ_EXPORT void memorySetDouble(RuntimeObject* block, int32_t offset, double value) { Set(block, offset, value); }
QZ_EXPORT uint8_t memoryGetBoolean(RuntimeObject* block, int32_t offset) { return Get<uint8_t>(block, offset) != 0; }
QZ_EXPORT void memorySetBoolean(RuntimeObject* block, int32_t offset, uint8_t value) {
  Set<uint8_t>(block, offset, value != 0);
}

QZ_EXPORT RuntimeObject* memoryGetPtr(RuntimeObject* block, int32_t offset) {
  void* address = nullptr;
  // An address is kept in the machine's own byte order, whatever littleEndian says, and takes 8
  // bytes on a 64-bit machine. memcpy also allows for an offset that is not aligned.
  if (const unsigned char* from = Reach(Block(block), offset, sizeof address)) memcpy(&address, from, sizeof address);
  return address ? PtrToMemoryBlock(address) : nullptr;
}
QZ_EXPORT void memorySetPtr(RuntimeObject* block, int32_t offset, RuntimeObject* value) {
  // Just the address is stored, which holds no reference: it goes stale when value is resized or
  // goes away.
  void* address = value ? Block(value)->data : nullptr;
  if (unsigned char* to = Reach(Block(block), offset, sizeof address)) memcpy(to, &address, sizeof address);
}

// ---- Text ----

QZ_EXPORT stringStorage* memoryGetPString(RuntimeObject* block, int32_t offset) {
  const unsigned char* length = Reach(Block(block), offset, 1);
  // 03 61 62 63 is the text "abc". This second check covers the length byte and the characters, so
  // a length that points past the end raises instead of reading on.
  const unsigned char* text = length ? Reach(Block(block), offset, 1 + *length) : nullptr;
  return text ? Text(text + 1, *length) : nullptr;
}
QZ_EXPORT void memorySetPString(RuntimeObject* block, int32_t offset, stringStorage* value) {
  std::string_view text = Bytes(value).substr(0, 255);
  unsigned char* to = Reach(Block(block), offset, 1 + static_cast<int64_t>(text.size()));
  if (!to) return;
  *to = static_cast<unsigned char>(text.size());
  memcpy(to + 1, text.data(), text.size());
}

QZ_EXPORT stringStorage* memoryGetCString(RuntimeObject* block, int32_t offset) {
  const unsigned char* text = Reach(Block(block), offset, 1);
  if (!text) return nullptr;
  auto* characters = reinterpret_cast<const char*>(text);
  bool isSized = Block(block)->sized;
  // In a sized block without a zero byte the text ends with the block. Over a pointer there is no
  // such limit, and strlen runs to the first zero.
  return Text(text,
              isSized ? strnlen(characters, static_cast<size_t>(Room(Block(block), offset))) : strlen(characters));
}
QZ_EXPORT void memorySetCString(RuntimeObject* block, int32_t offset, stringStorage* value) {
  std::string_view text = Bytes(value);
  // "abc" needs 4 bytes with its closing zero. If they do not fit, nothing is written.
  unsigned char* to = Reach(Block(block), offset, static_cast<int64_t>(text.size()) + 1);
  if (!to) return;
  memcpy(to, text.data(), text.size());
  to[text.size()] = 0;
}

QZ_EXPORT stringStorage* memoryGetWString(RuntimeObject* block, int32_t offset) {
  const unsigned char* characters = Reach(Block(block), offset, 1);
  if (!characters) return nullptr;
  bool isLittle = Block(block)->littleEndian;
  auto character = [&](int64_t i) {
    return isLittle ? LoadLittle<uint32_t>(characters + 4 * i) : LoadBig<uint32_t>(characters + 4 * i);
  };
  // Characters are 4 bytes wide and just whole ones count: 10 bytes of room hold two at most.
  // Without a zero character the text ends there.
  int64_t room = Room(Block(block), offset) / 4, count = 0;
  while (count < room && character(count)) ++count;
  string text;
  char* units = text.AllocateBuffer(static_cast<size_t>(2 * count));
  for (int64_t i = 0; units && i < count; ++i) StoreBig<uint16_t>(units + 2 * i, static_cast<uint16_t>(character(i)));
  text.Label(kUTF16);
  return text.Detach();
}
QZ_EXPORT void memorySetWString(RuntimeObject* block, int32_t offset, stringStorage* value) {
  string text = string(value).GetUTF16String();
  if (text.empty() && value) return;  // there was no memory, which has been raised
  int64_t count = text.Length() / 2;
  // Two UTF-16 units need 12 bytes with the closing zero. The whole run is checked ahead, so that
  // the Set calls below do not fail halfway with part of the text written.
  if (!Reach(Block(block), offset, 4 * count + 4)) return;
  for (int64_t i = 0; i < count; ++i)
    Set<uint32_t>(block, static_cast<int32_t>(offset + 4 * i), LoadBig<uint16_t>(text.CString() + 2 * i));
  Set<uint32_t>(block, static_cast<int32_t>(offset + 4 * count), 0);
}

QZ_EXPORT stringStorage* memoryGetString(RuntimeObject* block, int32_t offset, int32_t length,
                                         RuntimeObject* encoding) {
  // Reach also refuses a negative length, which the cast below would make enormous.
  const unsigned char* text = Reach(Block(block), offset, length);
  if (!text) return nullptr;
  return string({reinterpret_cast<const char*>(text), static_cast<size_t>(length)}, GetEncodingFromTEObject(encoding))
      .Detach();
}
QZ_EXPORT void memorySetString(RuntimeObject* block, int32_t offset, int32_t length, stringStorage* value) {
  if (offset == 0 && length == 0 && Block(block)->sized) return;  // a block without bytes has room for that too
  unsigned char* to = Reach(Block(block), offset, length);
  if (!to) return;
  std::string_view text = Bytes(value).substr(0, static_cast<size_t>(length));
  memcpy(to, text.data(), text.size());
  // The given length is filled up: "abc" with length 5 gives 61 62 63 00 00, while a text of 6
  // bytes loses its last.
  memset(to + text.size(), 0, static_cast<size_t>(length) - text.size());
}

// ---- Colours ----

QZ_EXPORT uint32_t memoryGetColor(RuntimeObject* block, int32_t offset, int32_t bits) {
  switch (bits) {
    case 32:
      return Get<uint32_t>(block, offset) & 0xFFFFFF;
    case 24: {
      // No integer type has 3 bytes, so the order is handled by hand: 11 22 33 is 0x112233, or
      // 0x332211 in a little-endian block.
      const unsigned char* from = Reach(Block(block), offset, 3);
      if (!from) return 0;
      uint32_t first = from[0], last = from[2];
      if (Block(block)->littleEndian) std::swap(first, last);
      return first << 16 | uint32_t{from[1]} << 8 | last;
    }
    case 16: {
      uint32_t packed = Get<uint16_t>(block, offset);
      // Five bits of each colour move to the top of its byte and the lower three stay 0, so 0x7FFF
      // gives 0xF8F8F8. The highest of the 16 bits is ignored.
      return (packed >> 10 & 31) << 19 | (packed >> 5 & 31) << 11 | (packed & 31) << 3;
    }
  }
  // Another depth gives 0, but an offset outside the block still raises.
  Reach(Block(block), offset, bits / 8);
  return 0;
}
QZ_EXPORT void memorySetColor(RuntimeObject* block, int32_t offset, int32_t bits, uint32_t value) {
  switch (bits) {
    case 32:
      return Set<uint32_t>(block, offset, value & 0xFFFFFF);
    case 24: {
      unsigned char* to = Reach(Block(block), offset, 3);
      if (!to) return;
      to[0] = static_cast<unsigned char>(value >> 16), to[1] = static_cast<unsigned char>(value >> 8);
      to[2] = static_cast<unsigned char>(value);
      if (Block(block)->littleEndian) std::swap(to[0], to[2]);
      return;
    }
    case 16:
      // The lower three bits of each colour are lost: 0x112233 is stored as 0x0886 and reads back
      // as 0x102030.
      return Set<uint16_t>(block, offset, (value >> 19 & 31) << 10 | (value >> 11 & 31) << 5 | (value >> 3 & 31));
  }
  Reach(Block(block), offset, bits / 8);
}

// ---- Whole blocks ----

QZ_EXPORT RuntimeObject* MemoryBlockMidB3(RuntimeObject* object, int32_t offset, int32_t length) {
  MemoryBlockObject* block = Block(object);
  // A negative offset takes bytes off the length: offset -2 with length 5 gives the first 3. In a
  // block of 10, offset 8 with length 5 gives the last 2. The sum is 64 bits wide, since a large
  // offset and length together can exceed an int32_t.
  int64_t begin = std::max(offset, 0), end = std::min<int64_t>(int64_t{offset} + length, block->size);
  // With nothing in range the result is Nil and not an empty block. That goes for a block over a
  // pointer too, as its size is 0.
  if (begin >= block->size || end <= begin) return nullptr;
  Object made = Allocate(end - begin);
  if (!made) return nullptr;
  memcpy(Block(made.get())->data, block->data + begin, static_cast<size_t>(end - begin));
  Block(made.get())->littleEndian = block->littleEndian;
  return made.Detach();
}
QZ_EXPORT RuntimeObject* MemoryBlockMidB2(RuntimeObject* block, int32_t offset) {
  return MemoryBlockMidB3(block, std::max(offset, 0), Block(block)->size);
}
QZ_EXPORT RuntimeObject* MemoryBlockLeftB(RuntimeObject* block, int32_t bytes) {
  return MemoryBlockMidB3(block, 0, bytes);
}
QZ_EXPORT RuntimeObject* MemoryBlockRightB(RuntimeObject* block, int32_t bytes) {
  // The last 4 of 10 bytes begin at 6, and a request for 20 begins at 0. A negative count moves
  // the offset past the end, possibly beyond INT32_MAX, which must be caught before the cast.
  int64_t offset = std::max<int64_t>(int64_t{Block(block)->size} - bytes, 0);
  return offset > INT32_MAX ? nullptr : MemoryBlockMidB3(block, static_cast<int32_t>(offset), bytes);
}

QZ_EXPORT stringStorage* MemoryBlockToStringOperator(RuntimeObject* object) {
  auto bytes = BytesOf(object);
  return Text(bytes.data(), bytes.size());
}
QZ_EXPORT void MemoryBlockFromStringOperator(RuntimeObject* object, stringStorage* value) {
  std::string_view text = Bytes(value);
  if (!Resize(Block(object), static_cast<int32_t>(text.size()))) return void(RaiseOutOfMemory());
  std::copy(text.begin(), text.end(), Block(object)->data);
}

QZ_EXPORT RuntimeObject* MemoryBlockAddOperator(RuntimeObject* first, RuntimeObject* second) {
  // Nil and blocks over a pointer count as empty, so adding Nil to a sized block copies its bytes.
  // Unlike in MemoryBlockMidB3, the result does not take over littleEndian.
  auto a = BytesOf(first), b = BytesOf(second);
  Object made = Allocate(static_cast<int64_t>(a.size() + b.size()));
  if (!made) return nullptr;
  std::copy(b.begin(), b.end(), std::copy(a.begin(), a.end(), Block(made.get())->data));
  return made.Detach();
}

QZ_EXPORT int32_t MemoryBlockCompareOperator(RuntimeObject* first, RuntimeObject* second) {
  if (first == second) return 0;
  if (!first || !second) {
    MemoryBlockObject* block = Block(first ? first : second);
    if (!block->sized && block->data) return -1;
    if (block->size == 0) return 0;  // an empty block equals Nil
    return first ? 1 : -1;
  }
  if (Block(first)->data == Block(second)->data) return 0;
  auto a = BytesOf(first), b = BytesOf(second);
  size_t common = std::min(a.size(), b.size());
  if (common && memcmp(a.data(), b.data(), common) != 0) {
    // memcmp promises just a sign, so the first differing byte is looked up to return the
    // difference: 61 against 63 gives -2. The loop needs no bound, as memcmp has found such a
    // byte.
    size_t i = 0;
    while (a[i] == b[i]) ++i;
    return a[i] - b[i];
  }
  // If one block begins with the other, the shorter one is less.
  return (a.size() > b.size()) - (a.size() < b.size());
}

// ---- The stream ----

void MemoryBlockMechanism::Open(RuntimeObject* block) {
  // A block that is still open is cut back to its length first, even if the new one is Nil.
  Close();
  if (!block) return void(RaiseNilObject());
  block_ = Object(block);
  length_ = Block(block)->size;
}

// The application may have made the block shorter.
int32_t MemoryBlockMechanism::End() const { return std::min(length_, Block(block_.get())->size); }

bool MemoryBlockMechanism::ReadData(void* buffer, uint32_t count, int32_t* actual) {
  if (actual) *actual = 0;
  if (!buffer) FailedAssertion(kFile, 0, "data");
  if (!buffer || count == 0) return buffer;
  if (!block_) return false;
  MemoryBlockObject* block = Block(block_.get());
  // When the block was made shorter, the position can lie behind End; the difference is then
  // negative and would be enormous once unsigned. Near the end fewer bytes are read than asked
  // for, and actual tells how many.
  if (block->sized) count = std::min(count, static_cast<uint32_t>(std::max(End() - position_, 0)));
  if (count == 0 || !block->data || int64_t{position_} + count > INT32_MAX) return false;
  memcpy(buffer, block->data + position_, count);
  position_ += static_cast<int32_t>(count);
  if (actual) *actual = static_cast<int32_t>(count);
  return true;
}

bool MemoryBlockMechanism::WriteData(const void* buffer, uint32_t count) {
  if (!buffer || count == 0) return true;
  if (!block_) return false;
  MemoryBlockObject* block = Block(block_.get());
  int64_t end = int64_t{position_} + count;
  if (end > INT32_MAX) return false;
  length_ = End();
  if (block->sized && end >= block->size) {
    // Grows by its own size, but by at least 32 bytes and at most 1 MiB, so that many small writes
    // need few resizes: 0 becomes 32, and 100 becomes 200.
    int64_t size = int64_t{block->size} + std::clamp(block->size, 32, 1 << 20);
    // With 100 bytes written at position 10 of a block of 10, 42 is less than the 110 needed, so
    // it becomes 142.
    if (size < end) size += count;
    size = std::max(size, end);  // the position can lie behind a block that was made shorter
    if (!Resize(block, static_cast<int32_t>(std::min<int64_t>(size, INT32_MAX)))) return false;
    // Lets Close recognise that the bytes behind length_ are spare room from here.
    grownTo_ = block->size;
  }
  if (!block->data) return false;
  memcpy(block->data + position_, buffer, count);
  position_ = static_cast<int32_t>(end);
  length_ = std::max(length_, position_);
  return true;
}

bool MemoryBlockMechanism::Close() {
  // Cuts off the spare bytes, but only if the size is still the one that WriteData set; otherwise
  // the block has been resized since, and that size stands. This has to come before length_ is
  // cleared.
  if (block_ && grownTo_ && Block(block_.get())->size == grownTo_) Resize(Block(block_.get()), length_);
  position_ = length_ = grownTo_ = 0;
  block_ = Object();
  return true;
}

bool MemoryBlockMechanism::IsEOF() { return !block_ || (Block(block_.get())->sized && position_ >= End()); }

bool MemoryBlockMechanism::SeekFromStart(uint64_t position) {
  if (!block_) return true;
  MemoryBlockObject* block = Block(block_.get());
  if (block->sized) position = std::min(position, static_cast<uint64_t>(block->size));
  if (position > INT32_MAX) return false;
  position_ = static_cast<int32_t>(position);
  return true;
}

uint64_t MemoryBlockMechanism::GetLength() {
  if (!block_) return 0;
  // Spare bytes from growing are not counted. Over a pointer there is no length to give, so all
  // bits are set.
  return Block(block_.get())->sized ? static_cast<uint64_t>(End()) : ~uint64_t{0};
}

bool MemoryBlockMechanism::SetLength(uint64_t length) {
  if (!block_) return true;
  if (length > INT32_MAX || !Resize(Block(block_.get()), static_cast<int32_t>(length))) return false;
  // position_ is left alone and may now lie behind the end; ReadData then reads nothing, and
  // WriteData grows the block up to it.
  length_ = static_cast<int32_t>(length);
  return true;
}
}  // namespace qz
