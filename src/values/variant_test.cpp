/*
 * Checks Variants, the boxed values of the language, mostly through tables in which a row has
 * operands and the expected outcome as text or number. Short makers such as Int and Text build the
 * operands, and Result runs an operation and turns its type and text, or the exception it raised,
 * into one string to compare. The Convertible classes stand for an application's objects, and the
 * conversion they share is steered and observed through three variables of this namespace. Tests
 * that use them must set `converted` before an operation and release `variable` at the end.
 */
#include "values/variant.h"

#include <gtest/gtest.h>

#include <cmath>

#include "qzruntime/values/VariantTexts.h"
#include "runtime/ObjectModel/ObjectDefinitionConverter.h"
#include "strings/numbertext.h"
#include "support/Alerts.h"
#include "support/Caught.h"
#include "support/Environment.h"
#include "support/Subclass.h"
#include "values/Collection.h"
#include "values/DateImp/DateCommon.h"
#include "values/VariantConversions.h"

namespace qz {
namespace {
Object Nil;
// The makers adopt the new Variant, so the Object they return owns it and a temporary in a call's
// arguments lives until the full expression ends.
Object Int(int32_t value) { return Object::Adopt(Int32ToVariant(value)); }
Object UInt(uint32_t value) { return Object::Adopt(UInt32ToVariant(value)); }
Object Long(int64_t value) { return Object::Adopt(Int64ToVariant(value)); }
Object ULong(uint64_t value) { return Object::Adopt(UInt64ToVariant(value)); }
Object Single(double value) { return Object::Adopt(SingleToVariant(value)); }
Object Double(double value) { return Object::Adopt(DoubleToVariant(value)); }
// A Currency counts ten-thousandths, so 1.5 becomes 15000. The product is rounded, as a binary
// fraction times 10,000 may land just below the whole number that is meant.
Object Money(double value) { return Object::Adopt(CurrencyToVariant(std::llround(value * 10'000))); }
Object Text(const char* value) { return Object::Adopt(StringToVariant(string(value).storage())); }
Object Truth(bool value) { return Object::Adopt(BooleanToVariant(value)); }
Object Color(uint32_t value) { return Object::Adopt(ColorToVariant(value)); }
Object Date(int year, int month, int day) { return ConstructDate(year, month, day, 0, 0, 0); }
Object Thing() { return Object::Adopt(CreateInstance(CollectionClass())); }

std::string TextOf(RuntimeObject* variant) { return std::string(string::Adopt(VariantToString(variant)).Bytes()); }

// "Integer 5", or what was raised.
std::string Result(const std::function<RuntimeObject*()>& run) {
  // Declared outside the lambda, so that a result that arrives along with an exception is noticed.
  // The text then has both, and a row that expects the exception's name alone fails.
  Object result;
  std::string raised = Caught([&] { result = Object::Adopt(run()); });
  if (!raised.empty()) return result ? raised + ", and a result" : raised;
  // Indexed by VarType, so the order matters: Boolean is 11 and Color 16. Numbers these tests have
  // no name for are empty strings, and a type above 16 would read past the end.
  const char* names[] = {"Nil",    "", "Integer", "Long", "Single", "Double", "Currency", "Date", "String",
                         "Object", "", "Boolean", "",     "",       "",       "",         "Color"};
  // Nil has no text of its own, so its row is just "Nil", without a blank after it.
  return std::string(names[VarType(result.get())]) + (result ? " " + TextOf(result.get()) : "");
}

// An application's class, whose Operator_Convert answers `converted` as a Double, or raises without it.
std::optional<double> converted;
// Lets a test tell how often an operator asked for the conversion, not just what came of it.
int conversions;
Object variable;  // of the application, which the conversion sets to another Double
// The new class has one method and no properties of its own. A subclass must start from the counts
// of its super, while a class without one starts from 0.
RuntimeClass* ConvertibleClass(RuntimeClass* super) {
  int32_t functions = super ? super->memberFunctionCount : 0, properties = super ? super->propertyCount : 0;
  RuntimeClass* made = RuntimeNewClass(super, 1, 0, 0, functions, properties);
  made->name = string("ConvertibleThing").Detach();
  // Captures nothing, since it has to become a plain function pointer. That is why its answer and
  // its traces are variables outside.
  double (*convert)(RuntimeObject*) = [](RuntimeObject*) {
    ++conversions;
    // Releases the old Double before the next one is made. Boxes are reused, so 99 may land in the
    // very box an operator still points to if it didn't keep its operand.
    variable = Nil;
    variable = Double(99);
    if (!converted) RaiseOutOfBoundsException();
    // The fallback matters if the raise returns here: reading an empty optional would be
    // undefined.
    return converted.value_or(0);
  };
  made->methods[0] = CompiledMethod("operator_convert%f8%o<ConvertibleThing>", convert);
  return made;
}
Object Convertible() {
  // Made at the first call and shared by later instances, so the class outlives each object made
  // of it.
  static RuntimeClass* const itsClass = ConvertibleClass(nullptr);
  return Object::Adopt(RuntimeNewObject(itsClass));
}
// A Date that has the conversion too, to see which of the two an operator turns to.
Object ConvertibleDate() {
  static RuntimeClass* const itsClass = ConvertibleClass(LookupObjectDefinition(DateClass()));
  return Object::Adopt(RuntimeNewObject(itsClass));
}

TEST(Variant, KnowsItsType) {
  // A subclass of Date that adds nothing. It must still be told as 7, by its ancestry and not by
  // its exact class.
  static RuntimeClass* const birthday = [] {
    RuntimeClass* date = LookupObjectDefinition(DateClass());
    return RuntimeNewClass(date, 0, 0, 0, date->memberFunctionCount, date->propertyCount);
  }();
  // Signed and unsigned integers share a number: 2 for both 32-bit boxes, 3 for both 64-bit ones.
  struct {
    Object variant;
    int32_t type;
  } cases[] = {{Nil, 0},
               {Int(1), 2},
               {UInt(1), 2},
               {Long(1), 3},
               {ULong(1), 3},
               {Single(1), 4},
               {Double(1), 5},
               {Money(1), 6},
               {Date(2004, 2, 29), 7},
               {Text("1"), 8},
               {Thing(), 9},
               {Truth(true), 11},
               {Color(1), 16},
               {Object::Adopt(RuntimeNewObject(birthday)), 7}};
  for (auto& [variant, type] : cases) EXPECT_EQ(VarType(variant.get()), type);
}

// Boxes are kept for the next values. The application's list of objects doesn't show that.
TEST(Variant, IsNoObjectAfterItsRelease) {
  // Other objects may exist already, so the test compares with the state it found and not with
  // zero.
  RuntimeObject* newest = GetActiveObjectListHead();
  int32_t before = CountAllocatedObjects();
  // The second round can get the boxes the first one gave back, which must be counted and listed
  // again like new ones.
  for (int round = 0; round < 2; ++round) {
    {
      Object number = Int(1), text = Text("a");
      EXPECT_EQ(CountAllocatedObjects(), before + 2);
      // The newest object heads the list, and `text` is made after `number`.
      EXPECT_EQ(GetActiveObjectListHead(), text.get());
    }
    EXPECT_EQ(CountAllocatedObjects(), before);
    EXPECT_EQ(GetActiveObjectListHead(), newest);
  }
}

TEST(Variant, TellsTheDebuggerOfItsEnd) {
  // Static, as the monitor is a plain function and can't capture. It is set to 0 below so that a
  // repeated run starts afresh.
  static int gone;
  gone = 0;
  Object number = Int(1), text = Text("a");
  SetObjectDestructionMonitor([](RuntimeObject*) { ++gone; });
  // Lets go of the String first and then of the Integer, both while the monitor is set.
  number = text = Object();
  // Taken off before the test ends, or objects released later would still be reported to it.
  SetObjectDestructionMonitor(nullptr);
  EXPECT_EQ(gone, 2);
}

TEST(Variant, Hash) {
  Object thing = Thing(), other = Thing(), date = Date(2004, 2, 29);
  // Numbers follow HashWords. Int(1) rotated by 16 bits is 0x10000, and the Long has 1 in its
  // upper half and 2 in its lower, so 0x10000 ^ 2 = 0x10002. Double(3) has the bits
  // 0x4008000000000000, whose upper half turns into 0x00004008. Texts hash without regard to case,
  // "aB" as 65 * 31 + 66, and a byte of 0xFF counts as -1.
  struct {
    Object variant;
    uint32_t hash;
  } cases[] = {{Nil, 0},
               {Int(1), 0x10000},
               {Truth(true), 1},
               {Long(0x0000000100000002), 0x10002},
               {Double(3), 0x00004008},
               {Single(3), 0x00004040},
               {Text(""), 0},
               {Text("aB"), 65 * 31 + 66},
               {Text("\xFF"), 0xFFFFFFFF},
               {Color(0xFF0000), 0x000000FF}};
  for (auto& [variant, hash] : cases) EXPECT_EQ(VariantHash(variant.get()), hash) << TextOf(variant.get());
  EXPECT_EQ(VariantHash(thing.get()), VariantHash(thing.get()));
  // Other objects hash by identity, so two empty Collections differ, while two Dates of the same
  // day must agree.
  EXPECT_NE(VariantHash(thing.get()), VariantHash(other.get()));
  EXPECT_EQ(VariantHash(date.get()), VariantHash(Date(2004, 2, 29).get()));
}

// All conversions in one line; "-" where there is none.
std::string Conversions(RuntimeObject* variant) {
  std::string all;
  auto add = [&](auto convert) {
    std::string text;
    // Writing to the stream happens inside Caught as well, and "-" replaces whatever was returned
    // along with an exception.
    if (!Caught([&] {
           std::ostringstream out;
           // Seventeen digits tell any two doubles apart, and show a Single for what it is: 2.9
           // comes out as 2.9000000953674316.
           out.precision(17);
           out << convert(variant);
           text = out.str();
         }).empty())
      text = "-";
    // An empty text still gets its blank, hence the two blanks in Nil's row between the last 0 and
    // False.
    all += (all.empty() ? "" : " ") + text;
  };
  // The order of these calls is the order of the columns in the table of Converts.
  add(VariantToInt32), add(VariantToUInt32), add(VariantToInt64), add(VariantToUInt64), add(VariantToSingle);
  add(VariantToDouble), add(VariantToCurrency), add(TextOf);
  add([](RuntimeObject* value) { return VariantToBoolean(value) ? "True" : "False"; });
  add([](RuntimeObject* value) { return std::string(ultohexa(VariantToColor(value)).Bytes()); });
  return all;
}

// Integers keep their low bits, so ULong(1ull << 63) is 0 as an Int32, but Doubles stop at the
// limits: 3e10 becomes 2147483647. Currency shows its raw count, 29000 for 2.9.
TEST(Variant, Converts) {
  // The last row reads Int(-1) as 4294967295 seconds from the start of 1904. As an Int32 that Date
  // stops at 2147483647 and doesn't wrap to -1. Of the texts, "TRUE" and "1" are True, but "12.5"
  // is False although its number isn't 0; "&CFF0000" is a colour and no number, while "&hFF0000"
  // is both.
  struct {
    Object variant;
    const char* want;  // Int32, UInt32, Int64, UInt64, Single, Double, Currency, String, Boolean, Color
  } cases[] = {
      {Nil, "0 0 0 0 0 0 0  False 00000000"},
      {Int(-5), "-5 4294967291 -5 18446744073709551611 -5 -5 -50000 -5 True FFFFFFFB"},
      {UInt(4294967295),
       "-1 4294967295 4294967295 4294967295 4294967296 4294967295 42949672950000 4294967295 True FFFFFFFF"},
      {Long(-1), "-1 4294967295 -1 18446744073709551615 -1 -1 -10000 -1 True FFFFFFFF"},
      {ULong(1ull << 63),
       "0 0 -9223372036854775808 9223372036854775808 9.2233720368547758e+18 9.2233720368547758e+18 0 "
       "9223372036854775808 True 00000000"},
      {Single(0.5), "0 0 0 0 0.5 0.5 5000 5.0e-1 True 00000000"},
      {Double(2.9), "2 2 2 2 2.9000000953674316 2.8999999999999999 29000 2.8999999999999999 True 00000002"},
      {Double(3e10),
       "2147483647 4294967295 30000000000 30000000000 30000001024 30000000000 300000000000000 3.0e+10 True "
       "7FFFFFFF"},
      {Double(NAN),
       "-2147483648 2147483648 -9223372036854775808 9223372036854775808 nan nan -9223372036854775808 NaN "
       "True 80000000"},
      {Double(0), "0 0 0 0 0 0 0 0.0 False 00000000"},
      {Money(-1.5), "-1 4294967295 -1 18446744073709551615 -1.5 -1.5 -15000 -1.5 True -"},
      {Money(0), "0 0 0 0 0 0 0 0 False -"},
      {Truth(true), "1 1 1 1 1 1 - True True 00FFFFFF"},
      {Color(0x00FF00), "65280 65280 65280 65280 65280 65280 - &h00FF00 True 0000FF00"},
      {Text("12.5"), "12 12 12 12 12.5 12.5 125000 12.5 False 0000000C"},
      {Text("TRUE"), "0 0 0 0 0 0 0 TRUE True 00000000"},
      {Text("1"), "1 1 1 1 1 1 10000 1 True 00000001"},
      {Text("&CFF0000"), "0 0 0 0 0 0 0 &CFF0000 False 00FF0000"},
      {Text("&hFF0000"), "16711680 16711680 16711680 16711680 16711680 16711680 167116800000 &hFF0000 False 00FF0000"},
      {Thing(), "- - - - - - - - - -"},
      {Object::Adopt(VariantToDate(Int(-1).get())),
       "2147483647 4294967295 4294967295 4294967295 4294967296 4294967295 - 2040-02-06 06:28:15 True 7FFFFFFF"},
  };
  for (auto& [variant, want] : cases) EXPECT_EQ(Conversions(variant.get()), want);
}

TEST(Variant, WritesNumbersToTheirLastDigit) {
  // Doubles get up to 17 digits, without trailing zeros except one after the point, and an
  // exponent unless there is exactly one digit before the point. INT64_MIN has no positive
  // counterpart, so its sign can't simply be dropped first. A Color's text has eight characters in
  // these rows: a seventh digit takes the place of the "h", an eighth that of the "&".
  struct {
    Object variant;
    const char* text;
  } cases[] = {{Double(123.45), "1.2345e+2"},
               {Double(2), "2.0"},
               {Double(1e10), "1.0e+10"},
               {Double(-0.0025), "-2.5000000000000001e-3"},
               {Double(1e100), "1.0e+100"},
               {Double(0.1), "1.0000000000000001e-1"},
               {Double(-INFINITY), "-INF"},
               {Object::Adopt(CurrencyToVariant(INT64_MIN)), "-922337203685477.5808"},
               {Object::Adopt(CurrencyToVariant(-1)), "-0.0001"},
               {Money(20), "20"},
               {Color(0), "&h000000"},
               {Color(0x1234567), "&1234567"},
               {Color(0x81234567), "81234567"}};
  for (auto& [variant, text] : cases) EXPECT_EQ(TextOf(variant.get()), text);
}

TEST(Variant, BecomesTheLanguagesTexts) {
  // Str writes 12.5 as "1.25e+1", CStr as "12.5". Hex keeps Int(-1) at 32 bits, but Bin widens it
  // with its sign first. A Double has no Hex, and Bin drops its fraction: 5.5 gives 101.
  struct {
    Object variant;
    const char *str, *cstr, *hex, *bin;
  } cases[] = {{Nil, "", "", "", "0"},
               {Int(-1), "-1", "-1", "FFFFFFFF", "1111111111111111111111111111111111111111111111111111111111111111"},
               {Long(255), "255", "255", "FF", "11111111"},
               {Double(5.5), "5.5", "5.5", "", "101"},
               {Double(12.5), "1.25e+1", "12.5", "", "1100"},
               {Text("&hFF"), "&hFF", "&hFF", "FF", "11111111"}};
  auto bytes = [](stringStorage* text) { return std::string(string::Adopt(text).Bytes()); };
  for (auto& [variant, str, cstr, hex, bin] : cases) {
    EXPECT_EQ(bytes(StringStrVariant(variant.get())), str);
    EXPECT_EQ(bytes(runCStr(variant.get())), cstr);
    EXPECT_EQ(bytes(RuntimeHexVariant(variant.get())), hex) << str;
    EXPECT_EQ(bytes(RuntimeBinVariant(variant.get())), bin) << str;
  }
  EXPECT_EQ(bytes(RuntimeOctVariant(Int(8).get())), "10");
  // Comes after the table, whose CStr column expects a point. From here numbers get the comma,
  // while a text such as "19.99" passes through unchanged.
  const Environment german("LC_ALL", "de_DE.UTF-8");
  EXPECT_EQ(bytes(runCStr(Double(19.99).get())), "19,99");
  EXPECT_EQ(bytes(runCStr(Object::Adopt(CurrencyToVariant(INT64_MIN)).get())), "-922337203685477,5808");
  EXPECT_EQ(bytes(runCStr(Text("19.99").get())), "19.99");
  EXPECT_EQ(Caught([] { EXPECT_FALSE(RuntimeBinVariant(Thing().get())); }), "TypeMismatchException");
}

TEST(Variant, ConvertsToDate) {
  // An Integer is taken as unsigned seconds from 1904, a Double may go below that, and -86400 is
  // the day before. A Long raises, although its neighbours convert.
  struct {
    Object variant;
    const char* want;
  } cases[] = {{Nil, "Nil"},
               {Int(-1), "Date 2040-02-06 06:28:15"},
               {Double(-86400), "Date 1903-12-31 00:00:00"},
               {Text("2004-02-29"), "Date 2004-02-29 00:00:00"},
               {Text("today"), "UnsupportedFormatException"},
               {Date(2004, 2, 29), "Date 2004-02-29 00:00:00"},
               {Long(1), "TypeMismatchException"},
               {Thing(), "TypeMismatchException"}};
  for (auto& [variant, want] : cases) EXPECT_EQ(Result([&] { return VariantToDate(variant.get()); }), want);
  RuntimeObject* date = nullptr;
  // Nil is a valid answer of VariantToDate, but this function raises for it.
  EXPECT_EQ(Caught([&] { ConvertObjectToDate(nullptr, &date); }), "NilObjectException");
}

TEST(Variant, AsksTheApplicationsClasses) {
  Object thing = Convertible();
  converted = 2.5;
  EXPECT_EQ(VariantToDouble(thing.get()), 2.5);
  EXPECT_EQ(Result([&] { return VariantSubtract(thing.get(), Int(1).get()); }), "Double 1.5");
  // The class offers a Double, which subtraction accepts and integer division doesn't.
  EXPECT_EQ(Result([&] { return VariantIntegerDivide(thing.get(), Int(1).get()); }), "TypeMismatchException");
  variable = Double(1);
  // The conversion of `thing` releases `variable` while its Double is the other operand. The
  // result must come from the old value, 2.5 - 1 = 1.5; reading the new 99 would give -96.5.
  EXPECT_EQ(Result([&] { return VariantSubtract(thing.get(), variable.get()); }), "Double 1.5");
  // A refused conversion returns false, raises nothing and leaves the caller's variable alone; 7
  // would show a stray write.
  int32_t untouched = 7;
  EXPECT_FALSE(ConvertObjectToInt32(thing.get(), &untouched));
  EXPECT_EQ(untouched, 7);

  converted.reset(), conversions = 0;
  EXPECT_EQ(Result([&] { return VariantSubtract(thing.get(), thing.get()); }), "OutOfBoundsException");
  // Both operands are the same object, so a count of 1 shows that the second isn't asked once the
  // first has raised.
  EXPECT_EQ(conversions, 1);
  EXPECT_EQ(Result([&] { return VariantNegate(thing.get()); }), "OutOfBoundsException");
  // TypeMismatchException, not OutOfBoundsException, shows that Not doesn't run a conversion to
  // Double.
  EXPECT_EQ(Result([&] { return VariantNot(thing.get()); }), "TypeMismatchException");
  // The fallback 0 would equal Double(0), so false here means that the failed conversion's answer
  // wasn't compared.
  EXPECT_EQ(Caught([] { EXPECT_FALSE(VariantEqual(ConvertibleDate().get(), Double(0).get())); }),
            "OutOfBoundsException");
  // The last conversion left a Double here, which would otherwise live on past this test.
  variable = Nil;

  EXPECT_FALSE(ConvertObjectToInt32(Int(1).get(), nullptr));
  EXPECT_EQ(TakeAlerts().size(), 1u);
}

TEST(Variant, Compares) {
  Object thing = Thing(), other = Thing();
  // The order has its quirks: Nil comes after 0, true before false, and NaN equals 1. 2147483647
  // against -2 would overflow if the two were subtracted, and 4294967296 against 0 would look
  // equal if cut to 32 bits. The Single nearest to 0.1 is slightly above the Double.
  struct {
    Object a, b;
    int want;
  } cases[] = {{Nil, Nil, 0},
               {Nil, Int(0), 1},
               {Text("10"), Int(9), -1},  // as texts
               {Int(2147483647), Int(-2), 1},
               {Long(4294967296), Int(0), 1},
               {Int(3), Double(3), 0},
               {Single(0.1), Double(0.1), 1},
               {Double(NAN), Double(1), 0},
               {Money(1.5), Int(2), -1},
               {Truth(true), Truth(false), -1},
               {Truth(true), Int(1), 0},
               {Text("abc"), Text("ABC"), 0},
               {Text("True"), Truth(true), 0},
               {Color(0xFF), Truth(true), 1},
               {Date(2004, 2, 29), Date(2004, 3, 1), -1},
               {thing, thing, 0}};
  for (auto& [a, b, want] : cases) {
    EXPECT_EQ(VariantCompare(a.get(), b.get()), want) << TextOf(a.get());
    // Swapping the operands must turn the sign, also where their types differ and one of them is
    // converted.
    EXPECT_EQ(VariantCompare(b.get(), a.get()), -want) << TextOf(a.get());
    EXPECT_EQ(VariantEqual(a.get(), b.get()), want == 0);
  }
  // Which of two objects comes first isn't fixed, just that they differ and that the order is
  // consistent both ways.
  EXPECT_NE(VariantCompare(thing.get(), other.get()), 0);
  EXPECT_EQ(VariantCompare(thing.get(), other.get()), -VariantCompare(other.get(), thing.get()));
  for (const Object& value : {Text("x"), Int(1)}) {
    // An object has no order against a value, so Compare raises, but Equal can answer false
    // without raising.
    EXPECT_EQ(Caught([&] { VariantCompare(thing.get(), value.get()); }), "TypeMismatchException");
    EXPECT_EQ(Caught([&] { EXPECT_FALSE(VariantEqual(thing.get(), value.get())); }), "");
  }
}

TEST(Variant, Computes) {
  // Integers wrap, 2147483647 + 1 giving -2147483648, unless a Long takes part and widens the sum.
  // A text on either side makes it a joining: "10" and 5 give "105".
  auto& add = VariantAdd;
  // Unlike addition, this reads texts as numbers, so "10" less 5 is the Double 5.0, and "x" counts
  // as 0.
  auto& subtract = VariantSubtract;
  auto& multiply = VariantMultiply;
  // Two Integers give a Double, 7 / 2 = 3.5, and INF for a zero divisor. With a Currency the
  // quotient is one too, cut after four places, and a zero divisor gives 0.
  auto& divide = VariantDivide;
  // Rounds towards zero, -7 by 2 giving -3. A zero divisor gives 0, and the lowest integer by -1
  // wraps to itself; both would be undefined in plain C++.
  auto& whole = VariantIntegerDivide;
  // The sign follows the left operand. A Double is cut first: 7.9 becomes 7, leaving the Integer
  // 1.
  auto& modulo = VariantModulo;
  // Stops at the limit where addition wraps: 2 to the 31st is 2147483647. As an Integer, 2 to the
  // -1st is 0.
  auto& power = VariantPower;
  // A day apart, so their difference is 86400 seconds, written as 8.64e+4.
  Object day = Date(2004, 2, 29), next = Date(2004, 3, 1);
  struct {
    Object a;
    // The functions named Right take their operands the other way round: 3 and 5 give 5 - 3 = 2.
    RuntimeObject* (&compute)(RuntimeObject*, RuntimeObject*);
    Object b;
    const char* want;
  } cases[] = {{Int(2), add, Int(3), "Integer 5"},
               {Int(2), add, Double(3.5), "Double 5.5"},
               {Int(2147483647), add, Int(1), "Integer -2147483648"},
               {Int(2147483647), add, Long(1), "Long 2147483648"},
               {Single(0.1), add, Single(0.2), "Single 3.0000001192092896e-1"},
               {Money(1.5), add, Int(1), "Currency 2.5"},
               {Text("ab"), add, Int(1), "String ab1"},
               {Text("10"), add, Int(5), "String 105"},
               {Truth(true), add, Truth(true), "TypeMismatchException"},
               {day, add, day, "TypeMismatchException"},
               {Thing(), add, Int(1), "TypeMismatchException"},
               {Nil, add, Int(1), "NilObjectException"},
               {Text("10"), subtract, Int(5), "Double 5.0"},
               {Text("x"), subtract, Int(5), "Double -5.0"},
               {next, subtract, day, "Double 8.64e+4"},
               {Int(-2147483647 - 1), multiply, Int(-1), "Integer -2147483648"},
               {Money(1.5), multiply, Money(1.5), "Currency 2.25"},
               {Int(1), multiply, Nil, "NilObjectException"},
               {Int(7), divide, Int(2), "Double 3.5"},
               {Int(7), divide, Int(0), "Double INF"},
               {Money(10), divide, Int(4), "Currency 2.5"},
               {Money(-10), divide, Int(3), "Currency -3.3333"},
               {Money(10), divide, Int(0), "Currency 0"},
               {Int(-7), whole, Int(2), "Integer -3"},
               {Int(-2147483647 - 1), whole, Int(-1), "Integer -2147483648"},
               {Long(INT64_MIN), whole, Long(-1), "Long -9223372036854775808"},
               {Int(1), whole, Int(0), "Integer 0"},
               {Money(10.5), whole, Int(3), "Long 3"},
               {Int(1), whole, Nil, "NilObjectException"},
               {Int(-7), modulo, Int(2), "Integer -1"},
               {Double(7.9), modulo, Int(2), "Integer 1"},
               {Long(7), modulo, Int(0), "Long 0"},
               {Int(2), power, Int(10), "Integer 1024"},
               {Int(2), power, Int(-1), "Integer 0"},
               {Int(2), power, Int(31), "Integer 2147483647"},
               {Double(2), power, Int(-1), "Double 5.0e-1"},
               {Money(2), power, Money(2), "TypeMismatchException"},
               {Int(3), VariantSubtractRight, Int(5), "Integer 2"},
               {Text("a"), VariantAddRight, Text("b"), "String ba"}};
  for (auto& [a, compute, b, want] : cases)
    EXPECT_EQ(Result([&] { return compute(a.get(), b.get()); }), want) << TextOf(a.get());
  // A Date before 1904 counts below 0.
  EXPECT_EQ(Result([&] { return VariantAdd(Date(1903, 12, 31).get(), Int(1).get()); }), "Long -86399");
}

TEST(Variant, NegatesAndDecides) {
  // UInt(4294967295) is negated as the Integer -1, hence 1. Text("12") is False as a Boolean, so
  // its inverse is True although its number isn't 0.
  struct {
    Object variant;
    const char* negated;
    const char* inverse;
  } cases[] = {{Nil, "Double 0.0", "Boolean True"},
               {UInt(4294967295), "Integer 1", "Boolean False"},
               {Long(INT64_MIN), "Long -9223372036854775808", "Boolean False"},
               {Single(0.5), "Single -5.0e-1", "Boolean False"},
               {Money(0.5), "Currency -0.5", "Boolean False"},
               {Text("12"), "Double -1.2e+1", "Boolean True"},
               {Truth(true), "Double -1.0", "Boolean False"},
               {Thing(), "TypeMismatchException", "TypeMismatchException"}};
  for (auto& [variant, negated, inverse] : cases) {
    EXPECT_EQ(Result([&] { return VariantNegate(variant.get()); }), negated);
    EXPECT_EQ(Result([&] { return VariantNot(variant.get()); }), inverse);
  }
  // The text "0.0" in the table hides that negating Nil gives a negative zero.
  EXPECT_TRUE(std::signbit(VariantToDouble(Object::Adopt(VariantNegate(nullptr)).get())));

  Object yes = Truth(true), no = Truth(false), thing = Thing();  // a thing is neither, so nobody may ask it
  // The right operand is asked just when the left one doesn't decide. After `no` And is settled,
  // but Or has to ask the thing and raises, as the last line here shows.
  EXPECT_EQ(Result([&] { return VariantAnd(no.get(), thing.get()); }), "Boolean False");
  EXPECT_EQ(Result([&] { return VariantAnd(yes.get(), yes.get()); }), "Boolean True");
  EXPECT_EQ(Result([&] { return VariantAnd(yes.get(), nullptr); }), "Boolean False");
  EXPECT_EQ(Result([&] { return VariantOr(yes.get(), thing.get()); }), "Boolean True");
  EXPECT_EQ(Result([&] { return VariantOr(no.get(), yes.get()); }), "Boolean True");
  EXPECT_EQ(Result([&] { return VariantOr(no.get(), thing.get()); }), "TypeMismatchException");
}

TEST(Variant, IsNumeric) {
  // Grouping commas, exponents, hexadecimal and the names of NaN and infinity all count as
  // numbers.
  for (const Object& number : {Int(0), Long(0), Single(0), Double(0), Money(0), Text("1,234.5"), Text("-1.5e3"),
                               Text("nan(123)"), Text("Inf"), Text("&hFF")})
    EXPECT_TRUE(RuntimeIsNumeric(number.get())) << TextOf(number.get());
  // Booleans, Colors and Dates convert to numbers but aren't numeric. A text must be a number to
  // its end, so "12x" and "Info" fail though they begin like one.
  for (const Object& other : {Nil, Truth(true), Color(1), Date(2004, 2, 29), Text(""), Text("x"), Text("nan(12x)"),
                              Text("Info"), Text("12x")})
    EXPECT_FALSE(RuntimeIsNumeric(other.get())) << TextOf(other.get());
}
}  // namespace
}  // namespace qz
