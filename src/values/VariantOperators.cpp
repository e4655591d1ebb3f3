/*
 * Compares Variants and computes with them. A binary operation looks up a common type for its
 * operands in a table, converts both through With, and answers an order or a new Variant. With
 * opens a Watch around the conversions, since these can run application code that raises; the
 * exception goes on when the Watch closes, and the caller gets 0 or Nil. Pairs without a common
 * type raise, count as unequal or are left to the conversions, depending on the operation. And and
 * Or convert to Boolean instead, one operand after the other.
 */
#include "qzruntime/values/VariantOperators.h"

#include <functional>
#include <optional>

#include "qzruntime/runtime/numbers.h"
#include "qzruntime/strings/comparison.h"
#include "runtime/ObjectModel/ExceptionClasses.h"
#include "runtime/ObjectModel/RuntimeObjectFoundation.h"
#include "strings/KOVAstring.h"
#include "strings/numbervalues.h"
#include "values/DateImp/DateCommon.h"
#include "values/VariantBoxes.h"
#include "values/VariantConversions.h"
#include "values/variant.h"

namespace qz {
namespace {
// The type in which values of two types are compared and computed, by their codes.
constexpr int32_t kNone = -1;
// Rows stand for the first operand, columns for the second. The table is symmetric, so swapping
// the operands keeps the type. An Integer with a Single gives 5, Double, because a 32-bit integer
// can have more digits than a float holds. -1 is kNone.
constexpr int8_t kCommonTypes[10][10] = {
    // clang-format off
    // 2   3   4   5   6   7   8   9  11  16
    {  2,  3,  5,  5,  6,  3,  8, -1,  2,  2},  // kVariantInteger
    {  3,  3,  5,  5,  6,  3,  8, -1,  3,  3},  // kVariantLong
    {  5,  5,  4,  5,  6,  5,  8, -1,  4,  4},  // kVariantSingle
    {  5,  5,  5,  5,  5,  5,  8, -1,  5,  5},  // kVariantDouble
    {  6,  6,  6,  5,  6, -1,  8, -1, -1, -1},  // kVariantCurrency
    {  3,  3,  5,  5, -1,  7,  8,  9, -1, -1},  // kVariantDate
    {  8,  8,  8,  8,  8,  8,  8, -1,  8,  8},  // kVariantString
    { -1, -1, -1, -1, -1,  9, -1,  9, -1, -1},  // kVariantObject
    {  2,  3,  4,  5, -1, -1,  8, -1, 11, 16},  // kVariantBoolean
    {  2,  3,  4,  5, -1, -1,  8, -1, 16, 16},  // kVariantColor
    // clang-format on
};

// Nil is settled before the table is used. Codes 2 to 9 become places 0 to 7, kVariantBoolean 8,
// and whatever is left 9, the row of kVariantColor. A new type code therefore needs a place here
// as well as a row and a column.
int32_t CommonType(RuntimeObject* a, RuntimeObject* b) {
  if (!a || !b) return kVariantNil;
  auto place = [](int32_t type) { return type <= kVariantObject ? type - 2 : type == kVariantBoolean ? 8 : 9; };
  return kCommonTypes[place(VarType(a))][place(VarType(b))];
}

// Computes with both operands as converted values. Conversions of the application's classes may raise: then nothing
// follows, and the result is 0 or Nil. They may also release the variable that holds the other operand.
template <class Convert, class Compute>
auto With(Convert convert, RuntimeObject* a, RuntimeObject* b, Compute compute) {
  using Result = decltype(compute(convert(a), convert(b)));
  // Keeps b alive while the conversion of a runs. It is declared before the Watch so that it is
  // released after the Watch has closed and passed its exception on.
  Object held(b);
  Watch watch;
  auto first = convert(a);
  if (watch.raised()) return Result{};
  auto second = convert(b);
  if (watch.raised()) return Result{};
  return compute(first, second);
}

string TextOf(RuntimeObject* variant) { return string::Adopt(VariantToString(variant)); }
QZ_RAISES Raised RaiseTypeMismatch() { return RaiseExceptionClass(TypeMismatchExceptionClass()); }

int32_t Order(auto a, auto b) { return (a > b) - (a < b); }

// Nothing where the two have no common type.
std::optional<int32_t> CompareInCommonType(RuntimeObject* a, RuntimeObject* b) {
  switch (CommonType(a, b)) {
    case kVariantNil:
      // Nil against a value is 1 - 0 = 1, so Nil comes after values; two Nils are equal.
      return !a - !b;
    case kVariantInteger:
    case kVariantColor:
      return With(VariantToInt32, a, b, Order<int32_t, int32_t>);
    case kVariantLong:
      return With(VariantToInt64, a, b, Order<int64_t, int64_t>);
    case kVariantSingle:
      return With(VariantToSingle, a, b, Order<double, double>);
    case kVariantDouble:
      return With(VariantToDouble, a, b, Order<double, double>);
    case kVariantCurrency:
      return With(VariantToCurrency, a, b, Order<int64_t, int64_t>);
    case kVariantDate:
      return DateCompare(a, b);
    case kVariantString:
      return With(TextOf, a, b,
                  [](const string& x, const string& y) { return RuntimeStringCompare(x.storage(), y.storage()); });
    case kVariantObject:
      // Two objects are equal only if they are the same one; their order says nothing about their
      // contents. An object beside a date ends here too.
      return Order(reinterpret_cast<uintptr_t>(a), reinterpret_cast<uintptr_t>(b));
    case kVariantBoolean:
      // The operands are swapped, so True comes before False: Order(0, 1) is -1.
      return With(VariantToBoolean, b, a, Order<uint8_t, uint8_t>);
  }
  return std::nullopt;
}
// Answers for two boxes of one class without table or Watch, since reading the boxed values runs
// no application code. An empty answer means that CompareInCommonType must decide, not that the
// two can't be compared.
inline std::optional<int32_t> CompareAtOnce(RuntimeObject* a, RuntimeObject* b) {  // the most frequent
  if (a && b && a->runtimeClass == b->runtimeClass) {
    if (Holds<int32_t>(a)) return Order(ValueIn<int32_t>(a), ValueIn<int32_t>(b));
    if (Holds<stringStorage*>(a)) return RuntimeStringCompare(ValueIn<stringStorage*>(a), ValueIn<stringStorage*>(b));
    if (Holds<double>(a)) return Order(ValueIn<double>(a), ValueIn<double>(b));
  }
  return std::nullopt;
}

// Adding, subtracting and multiplying. Integers wrap.
template <class Operation>
RuntimeObject* Calculate(int32_t type, RuntimeObject* a, RuntimeObject* b, Operation operation) {
  switch (type) {
    case kVariantNil:
      return RaiseNilObject();
    case kVariantInteger:
      // The operands arrive as unsigned, because signed overflow is undefined in C++: 2147483647 +
      // 1 becomes 2147483648, which as Int32 is -2147483648.
      return With(VariantToInt32, a, b, [&](uint32_t x, uint32_t y) { return Int32ToVariant(operation(x, y)); });
    case kVariantLong:
      return With(VariantToInt64, a, b, [&](uint64_t x, uint64_t y) { return Int64ToVariant(operation(x, y)); });
    case kVariantSingle:
      return With(VariantToSingle, a, b, [&](float x, float y) { return SingleToVariant(operation(x, y)); });
    case kVariantCurrency:
      // Amounts are whole numbers of ten-thousandths, so sums keep the scale: 1.5 + 2.25 is 15000
      // + 22500 = 37500. Products wouldn't, and VariantMultiply keeps them away from here.
      return With(VariantToCurrency, a, b, [&](uint64_t x, uint64_t y) { return CurrencyToVariant(operation(x, y)); });
  }
  // Texts, dates and pairs without a common type also come here from subtracting and multiplying;
  // what VariantToDouble makes of them decides.
  return With(VariantToDouble, a, b, [&](double x, double y) { return DoubleToVariant(operation(x, y)); });
}

// Quotients and remainders of integers.
using WholeOperation = int64_t(int64_t, int64_t);
RuntimeObject* CalculateWhole(bool isLong, RuntimeObject* a, RuntimeObject* b, WholeOperation operation) {
  if (!a || !b) return RaiseNilObject();
  if (isLong) return With(VariantToInt64, a, b, [&](int64_t x, int64_t y) { return Int64ToVariant(operation(x, y)); });
  return With(VariantToInt32, a, b,
              [&](int32_t x, int32_t y) { return Int32ToVariant(static_cast<int32_t>(operation(x, y))); });
}

int64_t DivideCurrency(int64_t a, int64_t b) {  // to four decimals
  // Scaling the dividend first keeps four decimals: 1 / 3 is 10000 * 10000 / 30000 = 3333, or
  // 0.3333. The product can exceed 64 bits, hence __int128. A zero divisor gives 0.
  return b ? static_cast<int64_t>(static_cast<__int128>(a) * 10'000 / b) : 0;
}

// The second operand is converted only where the first doesn't decide.
RuntimeObject* Decide(RuntimeObject* a, RuntimeObject* b, bool decisive) {
  Object held(b);
  Watch watch;
  uint8_t truth = VariantToBoolean(a);
  // And passes false as decisive, Or true. In True And False, 1 isn't decisive, so b is converted
  // and its 0 is the result. An exception from a also stops here, before b runs any code.
  if (truth != decisive && !watch.raised()) truth = VariantToBoolean(b);
  return watch.raised() ? nullptr : BooleanToVariant(truth);
}

// Written as the user writes numbers, or "NaN", "Inf", "NaN(001)".
bool IsNumericText(string text) {
  text = text.GetUTF8String();
  std::string_view bytes = text.Bytes(), code = bytes.substr(std::min<size_t>(bytes.size(), 3));
  bool coded = code.size() == 5 && code[0] == '(' && code[4] == ')' &&
               code.substr(1, 3).find_first_not_of("0123456789") == code.npos;
  // The code is also empty for texts of less than three bytes; these fail the comparison with the
  // names and go on to the number check.
  if ((code.empty() || coded) && (left(text, 3).Compare("NaN") == 0 || left(text, 3).Compare("Inf") == 0)) return true;
  uint8_t failed = 0;
  StringValHelper(PlainNumber(text).storage(), &failed);
  return !failed;
}
}  // namespace

QZ_EXPORT int32_t VariantCompare(RuntimeObject* a, RuntimeObject* b) {
  std::optional<int32_t> order = CompareAtOnce(a, b);
  if (!order) order = CompareInCommonType(a, b);
  if (!order) return RaiseTypeMismatch();
  return *order;
}
QZ_EXPORT uint8_t VariantEqual(RuntimeObject* a, RuntimeObject* b) {
  if (std::optional<int32_t> order = CompareAtOnce(a, b)) return *order == 0;
  Watch watch;
  // With answers 0 after an exception, which would read as equal, so raised() has to be asked
  // after the comparison. Without a common type the empty optional differs from 0: the two are
  // unequal and nothing is raised, unlike in VariantCompare.
  return CompareInCommonType(a, b) == 0 && !watch.raised();
}

// With String as the common type the operands are joined, not added: 1 + "2" is "12". Nil passes
// the type check and is left to Calculate, which raises.
QZ_EXPORT RuntimeObject* VariantAdd(RuntimeObject* a, RuntimeObject* b) {
  int32_t type = CommonType(a, b);
  if (type == kVariantString)
    return With(TextOf, a, b, [](const string& x, const string& y) -> RuntimeObject* {
      string joined = x + y;
      if (joined.empty() && !x.empty()) return nullptr;  // OutOfMemoryException
      return StringToVariant(joined.storage());
    });
  if (type == kNone || type > kVariantCurrency) return RaiseTypeMismatch();
  return Calculate(type, a, b, std::plus<>());
}
QZ_EXPORT RuntimeObject* VariantSubtract(RuntimeObject* a, RuntimeObject* b) {
  return Calculate(CommonType(a, b), a, b, std::minus<>());
}
QZ_EXPORT RuntimeObject* VariantMultiply(RuntimeObject* a, RuntimeObject* b) {
  int32_t type = CommonType(a, b);
  if (type != kVariantCurrency) return Calculate(type, a, b, std::multiplies<>());
  // Both factors carry the scale of 10,000, so a plain product carries it twice: 1.5 * 2 is 15000
  // * 20000 = 300000000, where 30000 is wanted.
  return With(VariantToCurrency, a, b,
              [](int64_t x, int64_t y) { return CurrencyToVariant(RuntimeMulCurrency(x, y)); });
}
QZ_EXPORT RuntimeObject* VariantDivide(RuntimeObject* a, RuntimeObject* b) {
  if (!a || !b) return RaiseNilObject();
  if (CommonType(a, b) != kVariantCurrency)
    return With(VariantToDouble, a, b, [](double x, double y) { return DoubleToVariant(x / y); });
  return With(VariantToCurrency, a, b, [](int64_t x, int64_t y) { return CurrencyToVariant(DivideCurrency(x, y)); });
}
QZ_EXPORT RuntimeObject* VariantIntegerDivide(RuntimeObject* a, RuntimeObject* b) {
  int32_t type = CommonType(a, b);
  return CalculateWhole(type == kVariantLong || type == kVariantCurrency, a, b, RuntimeDivSInt64);
}
QZ_EXPORT RuntimeObject* VariantModulo(RuntimeObject* a, RuntimeObject* b) {
  return CalculateWhole(CommonType(a, b) == kVariantLong, a, b, RuntimeModSInt64);
}
QZ_EXPORT RuntimeObject* VariantPower(RuntimeObject* a, RuntimeObject* b) {
  // Powers are computed in Double and converted back for integers, so large Int64 values lose
  // digits beyond 53 bits. Currency, String or Date as the common type raises.
  switch (CommonType(a, b)) {
    case kVariantNil:
      return RaiseNilObject();
    case kVariantInteger:
      return With(VariantToInt32, a, b,
                  [](double x, double y) { return Int32ToVariant(RuntimeCvtReal64ToSInt32(RuntimePow(x, y))); });
    case kVariantLong:
      return With(VariantToInt64, a, b,
                  [](double x, double y) { return Int64ToVariant(RuntimeCvtReal64ToSInt64(RuntimePow(x, y))); });
    case kVariantSingle:
      return With(VariantToSingle, a, b, [](double x, double y) { return SingleToVariant(RuntimePow(x, y)); });
    case kVariantDouble:
      return With(VariantToDouble, a, b, [](double x, double y) { return DoubleToVariant(RuntimePow(x, y)); });
  }
  return RaiseTypeMismatch();
}

// The Right forms are called on the right operand, so a and b change places; for joined texts this
// matters in adding as well.
QZ_EXPORT RuntimeObject* VariantAddRight(RuntimeObject* a, RuntimeObject* b) { return VariantAdd(b, a); }
QZ_EXPORT RuntimeObject* VariantSubtractRight(RuntimeObject* a, RuntimeObject* b) { return VariantSubtract(b, a); }
QZ_EXPORT RuntimeObject* VariantDivideRight(RuntimeObject* a, RuntimeObject* b) { return VariantDivide(b, a); }
QZ_EXPORT RuntimeObject* VariantIntegerDivideRight(RuntimeObject* a, RuntimeObject* b) {
  return VariantIntegerDivide(b, a);
}
QZ_EXPORT RuntimeObject* VariantModuloRight(RuntimeObject* a, RuntimeObject* b) { return VariantModulo(b, a); }
QZ_EXPORT RuntimeObject* VariantPowerRight(RuntimeObject* a, RuntimeObject* b) { return VariantPower(b, a); }

QZ_EXPORT RuntimeObject* VariantNegate(RuntimeObject* a) {
  switch (VarType(a)) {
    case kVariantInteger:
      return Int32ToVariant(static_cast<int32_t>(-VariantToUInt32(a)));
    case kVariantLong:
      return Int64ToVariant(static_cast<int64_t>(-VariantToUInt64(a)));
    case kVariantSingle:
      return SingleToVariant(-VariantToSingle(a));
    case kVariantCurrency:
      return CurrencyToVariant(RuntimeMulSInt64(VariantToCurrency(a), -1));
  }
  Watch watch;
  double value = VariantToDouble(a);
  return watch.raised() ? nullptr : DoubleToVariant(-value);
}

QZ_EXPORT RuntimeObject* VariantAnd(RuntimeObject* a, RuntimeObject* b) { return Decide(a, b, false); }
QZ_EXPORT RuntimeObject* VariantOr(RuntimeObject* a, RuntimeObject* b) { return Decide(a, b, true); }
QZ_EXPORT RuntimeObject* VariantNot(RuntimeObject* a) {
  Watch watch;
  uint8_t truth = VariantToBoolean(a);
  return watch.raised() ? nullptr : BooleanToVariant(!truth);
}

QZ_EXPORT uint8_t RuntimeIsNumeric(RuntimeObject* variant) {
  int32_t type = VarType(variant);
  if (type == kVariantString) return IsNumericText(TextOf(variant));
  // Relies on the codes 2 to 6 being exactly Integer, Long, Single, Double and Currency.
  return type >= kVariantInteger && type <= kVariantCurrency;
}
}  // namespace qz
