/*
 * Checks the AppleEvent family of objects by putting values in through the runtime's setters,
 * append calls and specifier builders and reading them back. Reading goes through the matching
 * getters or, where the stored form matters, through DescriptorOf and then AEGetParam or AEGetItem
 * on the descriptor itself. Small helpers turn C++ literals into runtime texts and take over the
 * references that calls return. Each test makes its own objects, so the tests share no state and
 * can run in any order. The last test goes through the plug-in functions instead, which hand over
 * plain descriptors.
 */
#include "system/AppleEventObject.h"

#include <gtest/gtest.h>

#include <limits>

#include "files/FolderItem.h"
#include "qzruntime/files/FileIO/runFolderItem.h"
#include "qzruntime/system/AppleEventObject.h"
#include "runtime/ObjectModel/ObjectDefinitionConverter.h"
#include "runtime/ObjectModel/RuntimeObjectFoundation.h"

namespace qz {
namespace {
using namespace std::string_view_literals;

// A text argument, and a text result with its encoding.
struct Text {
  // Stops at the first NUL, as it takes a C string. Data with a NUL inside has to come in as a
  // string_view through the other constructor.
  Text(const char* bytes, uint32_t encoding = kASCII) : text(std::string_view(bytes), encoding) {}
  Text(std::string_view bytes, uint32_t encoding) : text(bytes, encoding) {}
  // The storage belongs to the member text. A temporary Text lives until the end of the full
  // expression, so it can be written directly as an argument.
  operator stringStorage*() const { return text.storage(); }
  string text;
};
// The bytes are copied into the std::string before the adopted temporary goes away at the end of
// the statement. They are compared raw, whatever the encoding.
std::string Take(stringStorage* text) { return std::string(string::Adopt(text).Bytes()); }
// Converts first, so that a test needn't know in which encoding the text came back.
std::string TakeUTF8(stringStorage* text) { return std::string(string::Adopt(text).GetUTF8String().Bytes()); }
// An AppleEventClass object made this way has no descriptor yet, while those of the record and
// list classes can be filled at once.
Object Make(ObjectDefinition* itsClass) { return Object::Adopt(CreateInstance(itsClass)); }
Object NewEvent() { return Object::Adopt(newAppleEventObject(Text("Test"), Text("what"), nullptr)); }

TEST(AppleEvent, KeepsParametersOfEachType) {
  // The same setters and getters have to work on an event and on a plain record.
  for (const Object& event : {NewEvent(), Make(AppleEventRecordClass())}) {
    RuntimeObject* e = event.get();
    appleEventSetIntParam(e, Text("int "), -7);
    appleEventSetSingleParam(e, Text("sing"), 0.1);
    appleEventSetDoubleParam(e, Text("doub"), 0.1);
    appleEventSetBooleanParam(e, Text("bool"), 1);
    appleEventSetStringParam(e, Text("text"), Text("Hello"));
    // A code has four bytes, so "ab" is filled up with two NULs. The expected value below needs
    // its explicit length 4, or it would end after "ab".
    appleEventSetMacTypeParam(e, Text("type"), Text("ab"));
    appleEventSetEnumeratedParam(e, Text("enum"), nullptr);
    auto file = Object::Adopt(NewFolderItem("/tmp/nobody has this"));
    appleEventSetFolderItemParam(e, Text("file"), file.get());
    appleEventSetNullParam(e, Text("null"));

    EXPECT_EQ(appleEventGetIntParam(e, Text("int ")), -7);
    // 0.1 is rounded to a float on its way, so it equals 0.1f and not the double 0.1.
    EXPECT_EQ(appleEventGetSingleParam(e, Text("sing")), 0.1f);
    EXPECT_EQ(appleEventGetDoubleParam(e, Text("doub")), 0.1);
    EXPECT_EQ(appleEventGetBooleanParam(e, Text("bool")), 1);
    EXPECT_EQ(Take(appleEventGetStringParam(e, Text("text"))), "Hello");
    EXPECT_EQ(Take(appleEventGetMacTypeParam(e, Text("type"))), std::string("ab\0\0", 4));
    EXPECT_EQ(Take(appleEventGetEnumeratedParam(e, Text("enum"))), "????");
    auto found = Object::Adopt(appleEventGetFolderItemParam(e, Text("file")));
    EXPECT_EQ(*ImpOf(found.get())->SystemPath(), "/tmp/nobody has this");
    // A null parameter is present, with a descriptor of type null. That differs from a missing
    // key, and from setting Nil below, which leaves the old value in place.
    EXPECT_EQ(AEGetParam(*DescriptorOf(e), "null"_type)->type, "null"_type);

    appleEventSetFolderItemParam(e, Text("int "), nullptr);
    appleEventSetDescParam(e, Text("int "), nullptr);
    EXPECT_EQ(appleEventGetIntParam(e, Text("int ")), -7) << "Nil puts nothing";
    appleEventSetStringParam(e, Text("int "), Text("42"));
    EXPECT_EQ(appleEventGetIntParam(e, Text("int ")), 42) << "replaced, and digits are a number";
    // Conversion also works from number to text.
    EXPECT_EQ(Take(appleEventGetStringParam(e, Text("doub"))), "0.1");
  }
}

TEST(AppleEvent, HasNeutralValuesForWhatIsMissing) {
  Object event = NewEvent(), bare = Make(AppleEventClass());  // which holds no descriptor at all
  for (RuntimeObject* e : {event.get(), bare.get()}) {
    Text key("none");
    EXPECT_EQ(appleEventGetIntParam(e, key), 0);
    EXPECT_EQ(appleEventGetDoubleParam(e, key), 0);
    EXPECT_FALSE(appleEventGetStringParam(e, key));
    EXPECT_FALSE(appleEventGetMacTypeParam(e, key));
    EXPECT_FALSE(appleEventGetFolderItemParam(e, key));
    EXPECT_FALSE(appleEventGetDescListParam(e, key));
    EXPECT_FALSE(appleEventGetDescParam(e, key));
    EXPECT_FALSE(appleEventGetRecordParam(e, key));
    // Neither object is being handled, so neither has a reply: getters give neutral values, and
    // the 5 set below is dropped, not kept for the next read.
    EXPECT_FALSE(appleEventReplyStringGetter(e, 0));
    EXPECT_EQ(appleEventReplySingleGetter(e, 0), 0);
    EXPECT_FALSE(appleEventReplyFolderItemGetter(e, 0));
    EXPECT_FALSE(appleEventReplyDescListGetter(e, 0));
    EXPECT_EQ(appleEventPtrGetter(e, 1), 0);
    appleEventReplyIntegerSetter(e, 0, 5);
    EXPECT_EQ(appleEventReplyIntegerGetter(e, 0), 0);
  }
  EXPECT_GT(appleEventPtrGetter(event.get(), 0), 0);
  // With no descriptor to put it in, the parameter has nowhere to go. Setting and sending must
  // still return normally, and sending reports 0.
  appleEventSetIntParam(bare.get(), Text("int "), 1);
  EXPECT_EQ(appleEventSend(bare.get()), 0);
}

TEST(AppleEvent, KeepsEveryText) {
  Object event = NewEvent(), list = Make(AppleEventDescListClass());
  // The first text has an accented letter that Mac Roman holds as the single byte 8E. The second
  // has Cyrillic letters and an emoji, which Mac Roman lacks; the emoji also takes a surrogate
  // pair in UTF-16.
  const char *inRoman = "caf\xC3\xA9", *elsewhere = "\xD0\x9C\xD0\xB8\xD1\x80 \xF0\x9F\x8C\x8D";
  for (const char* text : {"", "plain", inRoman, elsewhere}) {
    appleEventSetStringParam(event.get(), Text("text"), Text(text, kUTF8));
    EXPECT_EQ(TakeUTF8(appleEventGetStringParam(event.get(), Text("text"))), text);
    appleEventDescListAppendString(list.get(), Text(text, kUTF8));
  }
  // Items count from 1 in the order of the loop: "" is 1, "plain" 2, inRoman 3 and elsewhere 4.
  EXPECT_EQ(TakeUTF8(appleEventDescListGetStrItem(list.get(), 3)), inRoman);
  EXPECT_EQ(TakeUTF8(appleEventDescListGetStrItem(list.get(), 4)), elsewhere);
  EXPECT_EQ(AEGetItem(*DescriptorOf(list.get()), 3)->data, "caf\x8E") << "others read it as before";

  // Bytes without an encoding: a text in UTF-8, and packed data.
  appleEventSetStringParam(event.get(), Text("text"), Text(elsewhere, kUnknownEncoding));
  EXPECT_EQ(TakeUTF8(appleEventGetStringParam(event.get(), Text("text"))), elsewhere);
  // Some of these are valid UTF-8 and some are not, such as the one that ends in a lone C3. Either
  // way the same bytes must come back. The sv suffix keeps the data that begins with a NUL from
  // being cut to nothing.
  for (std::string_view data : {"\x80\xFF\xC3"sv, "\0\2\xC3\xA9"sv, "caf\x8E"sv, "caf\xC3"sv, "\xC3\xB5H@"sv}) {
    appleEventSetStringParam(event.get(), Text("text"), Text(data, kUnknownEncoding));
    EXPECT_EQ(Take(appleEventGetStringParam(event.get(), Text("text"))), data);
  }

  const Text word("cwor"), name(inRoman, kUTF8);
  const auto compared = Object::Adopt(getStringComparisonObjectDescriptor(Text("=   "), Text("prop"), name, name));
  // The elements are copies, because AEGetParam points into a descriptor owned by an object, and
  // the first two objects are temporaries.
  const AEDesc names[] = {
      *AEGetParam(*DescriptorOf(Object::Adopt(getNamedObjectDescriptor(word, nullptr, name)).get()), "seld"_type),
      *AEGetParam(*DescriptorOf(Object::Adopt(getUniqueIDObjectDescriptor(word, nullptr, name)).get()), "seld"_type),
      *AEGetParam(*AEGetParam(*DescriptorOf(compared.get()), "obj1"_type), "seld"_type),
      *AEGetParam(*DescriptorOf(compared.get()), "obj2"_type)};
  for (const AEDesc& each : names) EXPECT_EQ(each.data, "caf\x8E") << "in the name of a thing, too";
}

TEST(AppleEventDescList, CountsFromOne) {
  Object list = Make(AppleEventDescListClass());
  RuntimeObject* l = list.get();
  EXPECT_EQ(appleEventDescListCount(l, 0), 0);
  appleEventDescListAppendInteger(l, 7);
  appleEventDescListAppendString(l, Text("x"));
  // Any nonzero value counts as true and is stored as the single byte 1, which the raw item below
  // shows.
  appleEventDescListAppendBoolean(l, 200);
  // The list goes into itself as a copy of its three items so far. A shared reference would make
  // it contain itself without end.
  appleEventDescListAppendRecord(l, l);
  appleEventDescListAppendRecord(l, nullptr);
  appleEventDescListAppendFolderItem(l, nullptr);
  appleEventDescListAppendString(l, Text(std::string(3000, 'x'), kASCII));
  // Two of the seven appends were Nil and added nothing. What remains is 7, "x", the boolean, the
  // inner list and the long text.
  EXPECT_EQ(appleEventDescListCount(l, 0), 5);
  EXPECT_EQ(appleEventDescListGetIntItem(l, 1), 7);
  EXPECT_EQ(Take(appleEventDescListGetStrItem(l, 2)), "x");
  EXPECT_EQ(appleEventDescListGetBooleanItem(l, 3), 1);
  EXPECT_EQ(AEGetItem(*DescriptorOf(l), 3)->data, "\1");
  // The text had 3000 bytes; a string item comes back with at most 2048.
  EXPECT_EQ(Take(appleEventDescListGetStrItem(l, 5)).size(), 2048u);
  auto inner = Object::Adopt(appleEventDescListGetDescListItem(l, 4));
  EXPECT_EQ(appleEventDescListCount(inner.get(), 0), 3) << "a copy of that time";
  EXPECT_STREQ(CString(inner->runtimeClass->name), "AppleEventDescList");
  // With five items, 0 and 6 lie just outside on either side. The smallest int32_t catches an
  // index that is made zero-based before its range is checked, since subtracting 1 from it
  // overflows.
  for (int32_t index : {0, 6, -1, std::numeric_limits<int32_t>::min()}) {
    EXPECT_EQ(appleEventDescListGetIntItem(l, index), 0);
    EXPECT_FALSE(appleEventDescListGetStrItem(l, index));
    EXPECT_FALSE(appleEventDescListGetDescListItem(l, index));
  }
}

TEST(AppleEventDescList, RefusesWhatWouldBeTooDeep) {
  Object list = Make(AppleEventDescListClass());
  // Each round wraps the previous list in a new one, far more often than the limit. Where an
  // append is refused, outer stays empty and the nesting starts again from there.
  for (int i = 0; i < 10'000; ++i) {
    Object outer = Make(AppleEventDescListClass());
    appleEventDescListAppendRecord(outer.get(), list.get());
    list = outer;
  }
  EXPECT_LE(DescriptorOf(list.get())->depth, 100);
}

TEST(AppleEventObjectSpecifier, NamesThings) {
  auto list = [](std::initializer_list<std::pair<OSType, AEDesc>> items) {
    AEDesc made = AECreateRecord("obj "_type);
    for (auto& [key, value] : items) AEPutParam(made, key, value);
    return made;
  };
  auto code = [](OSType type, OSType value) { return AECreateNumber<uint32_t>(type, value); };
  // Takes over the reference, and held keeps the object alive during the comparison. A Nil result
  // gives false instead of a null dereference.
  auto is = [](RuntimeObject* made, const AEDesc& want) {
    Object held = Object::Adopt(made);
    return held && *DescriptorOf(made) == want;
  };
  Text word("cwor");
  // Without a container, "from" is still there, as an empty descriptor.
  auto third = Object::Adopt(getIndexedObjectDescriptor(word, nullptr, 3));
  const AEDesc wanted = list({{"want"_type, code("type"_type, "cwor"_type)},
                              {"from"_type, AEDesc()},
                              {"form"_type, code("enum"_type, "indx"_type)},
                              {"seld"_type, AECreateNumber<int32_t>("long"_type, 3)}});
  EXPECT_EQ(*DescriptorOf(third.get()), wanted);
  // The container's whole descriptor is nested under "from". "want" and "form" carry the same code
  // prop, but one as a type and the other as an enum.
  EXPECT_TRUE(is(getPropertyObjectDescriptor(third.get(), Text("font")),
                 list({{"want"_type, code("type"_type, "prop"_type)},
                       {"from"_type, wanted},
                       {"form"_type, code("enum"_type, "prop"_type)},
                       {"seld"_type, code("type"_type, "font"_type)}})));
  // An ordinal uses the form indx just like a number; only the type of "seld" tells them apart,
  // abso here and long for the 3 above.
  EXPECT_TRUE(is(getOrdinalObjectDescriptor(word, nullptr, Text("last")),
                 list({{"want"_type, code("type"_type, "cwor"_type)},
                       {"from"_type, AEDesc()},
                       {"form"_type, code("enum"_type, "indx"_type)},
                       {"seld"_type, code("abso"_type, "last"_type)}})));
  EXPECT_FALSE(getTestObjectDescriptor(word, nullptr, nullptr));

  auto test = Object::Adopt(getStringComparisonObjectDescriptor(Text("=   "), Text("prop"), Text("name"), Text("x")));
  ASSERT_EQ(DescriptorOf(test.get())->type, "cmpd"_type);
  // The left side of the comparison refers to the object being examined, type exmn, so that one
  // test can be applied to each candidate in turn.
  EXPECT_EQ(AEGetParam(*AEGetParam(*DescriptorOf(test.get()), "obj1"_type), "from"_type)->type, "exmn"_type);
  auto tested = Object::Adopt(getTestObjectDescriptor(word, third.get(), test.get()));
  EXPECT_EQ(AEGetParam(*DescriptorOf(tested.get()), "seld"_type)->type, "cmpd"_type);
  // A missing end of the range becomes a null descriptor under "stop"; the specifier is made all
  // the same.
  auto range = Object::Adopt(getRangeObjectDescriptor(word, nullptr, third.get(), nullptr));
  EXPECT_EQ(AEGetParam(*AEGetParam(*DescriptorOf(range.get()), "seld"_type), "stop"_type)->type, "null"_type);

  Object event = NewEvent();
  appleEventSetDescParam(event.get(), Text("----"), third.get());
  // A parameter read back carries the key it was stored under, so the expected copy needs that
  // keyword as well. wanted itself stays unchanged.
  EXPECT_TRUE(is(appleEventGetDescParam(event.get(), Text("----")), [&] {
    AEDesc read = wanted;
    read.keyword = kDirectParameter;
    return read;
  }()));
}
// Plug-ins pass descriptors from one object to the next.
TEST(AppleEvent, IsBuiltFromADescriptor) {
  // With give the object takes the descriptor over and leaves the caller's variable empty; without
  // it the caller keeps its own.
  for (const bool give : {false, true}) {
    AEDesc event = AECreateAppleEvent("Test"_type, "what"_type, {});
    AEPutParam(event, "numb"_type, AECreateNumber<int32_t>("long"_type, 5));
    const Object made = Object::Adopt(KOVABuildAppleEvent(&event, give));
    EXPECT_EQ(appleEventGetIntParam(made.get(), Text("numb")), 5);
    EXPECT_EQ(event == AEDesc(), give);
    // The plug-in gets the object's own descriptor, not a copy, so changes made through the
    // pointer reach the object.
    EXPECT_EQ(KOVAAccessAppleEvent(made.get()), DescriptorOf(made.get()));
    EXPECT_FALSE(KOVAAccessAppleEventReply(made.get()));
  }
  AEDesc list = AECreateList();
  const Object made = Object::Adopt(KOVABuildAEDescList(&list, 1));
  EXPECT_TRUE(KOVAAccessAppleEvent(made.get()));
  // Passes only if all three are null: an object built from no descriptor, the reply of a list,
  // and the descriptor of Nil.
  EXPECT_FALSE(KOVABuildAEObjSpecifier(nullptr, 1) || KOVAAccessAppleEventReply(made.get()) ||
               KOVAAccessAppleEvent(nullptr));
}
}  // namespace
}  // namespace qz
