/*
 * Publishes and, or, xor, shifts and complement on 64-bit unsigned values as the functions of one
 * module. The three combining functions pass their operator to a common fold, and both shifts pass
 * theirs to a common masking routine, so the exported functions choose an operation and leave the
 * work to the helpers. No state lives between calls except the module's definition, which is built
 * on first use.
 */
#include "values/Bitwise.h"

#include <functional>
#include <string>

#include "qzruntime/values/Bitwise.h"
#include "runtime/ObjectModel/ExceptionClasses.h"
#include "values/RuntimeArrayFoundation.h"

namespace qz {
namespace {
// Combines the two fixed values first, then takes in the extra ones from left to right: 1 xor 2
// with an extra 4 gives 3, then 7.
uint64_t Fold(uint64_t a, uint64_t b, RuntimeArray* more, auto combine) {
  uint64_t result = combine(a, b);
  for (uint64_t each : Elements<uint64_t>(more)) result = combine(result, each);
  return result;
}

// Applies it to the lowest bits alone.
uint64_t Shift(uint64_t value, int32_t shift, int32_t bits, auto apply) {
  // As unsigned numbers, negative arguments become huge, so the two upper-limit checks below catch
  // them too: a negative bit count raises, a negative shift gives 0.
  uint32_t count = static_cast<uint32_t>(bits), by = static_cast<uint32_t>(shift);
  if (count > 64) {
    std::string message = "Specifying " + std::to_string(count) + " as the number of bits is not supported";
    return RaiseExceptionClassWMessage(UnsupportedFormatExceptionClass(), message.c_str(), 0);
  }
  // A count of 0 always ends here, which keeps the next line from shifting by 64, undefined for a
  // 64-bit value.
  if (by >= count) return 0;
  uint64_t low = ~uint64_t{0} >> (64 - count);
  // Bits above the field stay, and bits pushed out of it are masked off. With 8 bits, 0x1FF
  // shifted left by 4 keeps 0x100, turns 0xFF into 0xFF0 and then 0xF0, and returns 0x1F0.
  return (value & ~low) | (apply(value & low, by) & low);
}
}  // namespace

ObjectDefinition* BitwiseModule() {
  static ObjectDefinition* const definition =
      Define({.name = "Bitwise",
              .isModule = true,
              .methods = {Function<RuntimeBitwiseAnd>(
                              "BitAnd(Value1 As UInt64, Value2 As UInt64, ParamArray MoreValues As UInt64) As UInt64"),
                          Function<RuntimeBitwiseOr>(
                              "BitOr(Value1 As UInt64, Value2 As UInt64, ParamArray MoreValues As UInt64) As UInt64"),
                          Function<RuntimeBitwiseXor>(
                              "BitXor(Value1 As UInt64, Value2 As UInt64, ParamArray MoreValues As UInt64) As UInt64"),
                          Function<RuntimeBitwiseShiftLeft>(
                              "ShiftLeft(Value As UInt64, shift As Integer, numBits As Integer = 32) As UInt64"),
                          Function<RuntimeBitwiseShiftRight>(
                              "ShiftRight(Value As UInt64, shift As Integer, numBits As Integer = 32) As UInt64"),
                          Function<RuntimeOnesCompliment>("OnesComplement(Value As UInt64) As UInt64")}});
  return definition;
}

QZ_EXPORT uint64_t RuntimeBitwiseAnd(uint64_t a, uint64_t b, RuntimeArray* more) {
  return Fold(a, b, more, std::bit_and());
}
QZ_EXPORT uint64_t RuntimeBitwiseOr(uint64_t a, uint64_t b, RuntimeArray* more) {
  return Fold(a, b, more, std::bit_or());
}
QZ_EXPORT uint64_t RuntimeBitwiseXor(uint64_t a, uint64_t b, RuntimeArray* more) {
  return Fold(a, b, more, std::bit_xor());
}
QZ_EXPORT uint64_t RuntimeBitwiseShiftLeft(uint64_t value, int32_t shift, int32_t bits) {
  return Shift(value, shift, bits, [](uint64_t low, uint32_t by) { return low << by; });
}
QZ_EXPORT uint64_t RuntimeBitwiseShiftRight(uint64_t value, int32_t shift, int32_t bits) {
  return Shift(value, shift, bits, [](uint64_t low, uint32_t by) { return low >> by; });
}
QZ_EXPORT uint64_t RuntimeOnesCompliment(uint64_t value) { return ~value; }
}  // namespace qz
