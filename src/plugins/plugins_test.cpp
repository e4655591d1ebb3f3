/*
 * Registers plug-in classes, interfaces, methods, tasks, filters and database engines from static
 * records and uses them as plug-ins and compiled code would. Load stands in for a plug-in's entry
 * function and collects the records, BuildRegisteredPluginClasses then turns them into runtime
 * classes, and only after that can instances be made by name. Registration is global, so tests
 * that register something run in a child process, where the records, the log in calls and the
 * started runtime vanish with the child. Other tests load real libraries from a temporary folder
 * and compare the notices on the error output word for word.
 */
#include "plugins/plugins.h"

#include <gtest/gtest.h>
#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>
#include <array>
#include <cstdlib>
#include <functional>
#include <iterator>
#include <string>
#include <utility>

#include "database/Database.h"
#include "plugins/ShutDownTask.h"
#include "plugins/host.h"
#include "plugins/loading.h"
#include "qzruntime/application/RuntimeMain.h"
#include "qzruntime/database/Database.h"
#include "qzruntime/plugins/entrypoints.h"
#include "qzruntime/plugins/libraries.h"
#include "qzruntime/plugins/resolver.h"
#include "qzruntime/runtime/ObjectModel/ObjectDefinitionConverter.h"
#include "qzruntime/values/variant.h"
#include "runtime/ObjectModel/ObjectDefinitionConverter.h"
#include "runtime/backgroundTask.h"
#include "runtime/intrinsicClass.h"
#include "runtime/relocentry.h"
#include "strings/KOVAstring.h"
#include "support/InChild.h"
#include "support/OtherUser.h"
#include "support/Subclass.h"
#include "support/TestFolder.h"
#include "ui/eventLayer.h"

namespace qz {
namespace {
// Functions of different signatures go into the same record fields. Each must be cast back to its
// own signature before it is called.
template <class Function>
RuntimeFunction Plain(Function* function) {
  return reinterpret_cast<RuntimeFunction>(function);
}

// In the place of an entry function.
void Load(int32_t version, const std::function<void()>& registerRecords) {
  // The registering functions enter their records with currentPlugin, so it is set just for the
  // time of the callback. What is registered without it is ignored, as RefuseWhatCantBeUsed shows.
  currentPlugin = &Registered().plugins.emplace_front();
  currentPlugin->version = version;
  registerRecords();
  currentPlugin = nullptr;
}
// The error output must be empty too, so an unexpected notice about a record that was left out
// fails the test. Tests that expect such notices call InChild themselves.
void InApplication(const std::function<void()>& run) {
  Ended ended = InChild([&] {
    RuntimeInit();
    RuntimeInitExternalClasses();
    run();
  });
  EXPECT_EQ(ended.status, 0) << ended.errors;
  EXPECT_EQ(ended.errors, "");
}

// The text is adopted, so the caller's reference is used up and must not be unlocked again.
std::string TextOf(stringStorage* owned) { return std::string(string::Adopt(owned).Bytes()); }
RuntimeFunction Entry(const char* name) { return RuntimeLookupPluginEntrypoint(string(name).storage()); }

// The data block of an Animal, which lies behind the object's header. The property records below
// refer to it by offsetof, so fields may move, but their types must go on matching the type names
// there.
struct Animal {
  int32_t legs;
  float weight;
  double speed;
  uint8_t tame;
  stringStorage* name;
  RuntimeObject* friendOfIt;
};
// These are global because building writes into them, for instance the dataOffset that KOVA_DATA
// needs later to find an object's data.
KOVAclassDefinition animalClass, dogClass;
// A log of the callbacks in the order in which they ran. A child process begins with it empty.
std::string calls;

int32_t Bark(RuntimeObject*, int32_t times) { return times * 2; }
void SetMood(RuntimeObject*, int32_t mood) { calls += "mood" + std::to_string(mood); }
// A getter is passed the parameter of its property record. The record for Age holds 7, so an Age
// of 7 proves that it arrived.
int32_t Age(RuntimeObject*, intptr_t years) { return static_cast<int32_t>(years); }

// KOVA_FIELD in the place of getter and setter marks a property that is stored rather than
// computed. The parameter then is the offset within the data of the class, not within the whole
// object.
KOVAproperty Field(const char* name, const char* type, size_t offset) {
  return {nullptr, name, type, 0, KOVA_FIELD, KOVA_FIELD, static_cast<intptr_t>(offset), nullptr, {}};
}

// What isn't named here stays zero, so a class has no members until its arrays and their counts
// are set, both together.
KOVAclassDefinition Class(const char* name, const char* superclass = nullptr, int32_t dataSize = 0) {
  KOVAclassDefinition made{};
  made.version = 9, made.name = name, made.superclass = superclass, made.dataSize = dataSize;
  return made;
}

// The subclass comes first, and its records are of the old form.
void LoadAnimals() {
  // The last two are wrong on purpose. "Outside" begins exactly where the data ends, and "Strange"
  // names an unknown type, so six of the eight properties remain.
  static KOVAproperty fields[] = {
      Field("Legs", "Integer", offsetof(Animal, legs)),  Field("Weight", "single", offsetof(Animal, weight)),
      Field("Speed", "Double", offsetof(Animal, speed)), Field("Tame", "Boolean", offsetof(Animal, tame)),
      Field("Name", "String", offsetof(Animal, name)),   Field("Friend", "Animal", offsetof(Animal, friendOfIt)),
      Field("Outside", "Integer", sizeof(Animal)),       Field("Strange", "NoSuchType", 0)};
  static KOVAproperty age = {nullptr, "Age", "Integer", kPropertyReadOnly, Plain(Age), nullptr, 7, nullptr, {}};
  // The third declaration breaks off in the middle and must be left out without harm to the two
  // before it.
  static KOVAmethodDefinition6 methods[] = {{Plain(Bark), nullptr, "Bark(times As Integer) As Integer"},
                                            {Plain(SetMood), KOVAnoImplementation, "Mood(Assigns mood As Integer)"},
                                            {Plain(Bark), nullptr, "Wrong(times As"}};
  // The event whose declaration is broken keeps a null event, while the good one is given the key
  // by which handlers are found.
  static KOVAevent events[] = {{"Fed(food As String) As Boolean", nullptr}, {"Wrong(", nullptr}};
  animalClass = Class("Animal", nullptr, sizeof(Animal));
  animalClass.properties = fields, animalClass.propertyCount = 8;
  animalClass.events = events, animalClass.eventCount = 2;
  // Name and friend are references that the object owns, so they are released with it. The other
  // fields are plain values.
  animalClass.destructor = [](RuntimeObject* self) {
    auto* animal = KOVA_DATA(Animal, self, &animalClass);
    RuntimeUnlockObject(animal->friendOfIt);
    KOVAUnlockString(animal->name);
  };
  // The superclass is written in capitals to show that case doesn't matter. The 5 bytes of data
  // are an odd size on purpose, as they have to be rounded up to 8.
  dogClass = Class("Dog", "ANIMAL", 5);
  // The version tells which layout the method records have. It must be 6 here, or the array cast
  // below would be read with the wrong record size.
  dogClass.version = 6;
  dogClass.properties = &age, dogClass.propertyCount = 1;
  dogClass.methods = reinterpret_cast<KOVAmethodDefinition*>(methods), dogClass.methodCount = 3;
  // The subclass is registered before its superclass exists, so the superclass can be looked up
  // only once both are known, when the classes are built.
  Load(3, [] { PluginRegisterClass(&dogClass); });
  Load(3, [] { PluginRegisterClass(&animalClass); });
  BuildRegisteredPluginClasses();
}

TEST(Plugins, BuildClassesAcrossEachOther) {
  InApplication([] {
    LoadAnimals();
    EXPECT_EQ(animalClass.dataOffset, static_cast<int32_t>(sizeof(RuntimeObject)));
    // The data of the subclass follow those of its superclass, so an Animal's fields lie at the
    // same place in a Dog.
    EXPECT_EQ(dogClass.dataOffset, static_cast<int32_t>(sizeof(RuntimeObject) + sizeof(Animal)));
    RuntimeClass* dog = RuntimeLookupClass(string("dog").storage());
    ASSERT_TRUE(dog);
    EXPECT_EQ(dog->instanceSize, dogClass.dataOffset + 8);
    // Six properties are inherited from Animal, and Age is the seventh.
    EXPECT_EQ(dog->propertyCount, 7);
    EXPECT_FALSE(animalClass.events[1].event);

    // The handler is added by a subclass of Dog, two levels below the class that declares the
    // event, and is still found by the event of Animal.
    auto pet = Object::Adopt(RuntimeNewObject(
        Subclass("Pet", FindPluginClass("Dog"),
                 {On(Event<uint8_t(stringStorage*)>("Fed(food As String) As Boolean"),
                     [](RuntimeObject*, stringStorage* food) -> uint8_t { return Bytes(food) == "meat"; })})));
    auto handler = reinterpret_cast<uint8_t (*)(RuntimeObject*, stringStorage*)>(
        GetEventInstance(pet.get(), animalClass.events[0].event));
    ASSERT_TRUE(handler);
    EXPECT_TRUE(handler(pet.get(), string("meat").storage()));
    // A Dog has the event but nobody handles it, so there is no instance. The same goes for a null
    // object.
    EXPECT_FALSE(GetEventInstance(Object::Adopt(PluginNewInstance("Dog")).get(), animalClass.events[0].event));
    EXPECT_FALSE(GetEventInstance(nullptr, animalClass.events[0].event));
    // The timer has a handler at the same index, but of another event. Going by the index alone
    // would return a function with the wrong signature.
    auto timer = Object::Adopt(RuntimeNewObject(
        Subclass("Ticker", getIntrinsicClass("Timer"), {On(Event<void()>("Action()"), [](RuntimeObject*) {})})));
    EXPECT_FALSE(GetEventInstance(timer.get(), animalClass.events[0].event)) << "another event in the same place";
  });
}

// They know where the data of their own objects lie, but nothing of the application's.
TEST(Plugins, FindTheirOwnClassWhereTheApplicationHasOneOfThatName) {
  InApplication([] {
    // A class of the same name but without data of its own. Were the plug-in given this one, its
    // offsets would lead behind the end of the object.
    RuntimeClass* const ofApplication = RuntimeNewClass(nullptr, 0, 0, 0, 0, 0);
    ofApplication->name = string("Dog").Detach();
    ofApplication->instanceSize = sizeof(RuntimeObject);
    LoadAnimals();
    RuntimeClass* const found = PluginGetClassRef("dog");
    EXPECT_NE(found, ofApplication);
    EXPECT_EQ(Object::Adopt(PluginNewInstance("dog"))->runtimeClass, found);
  });
}

TEST(Plugins, ReadAndWritePropertiesByName) {
  InApplication([] {
    LoadAnimals();
    auto dog = Object::Adopt(PluginNewInstance("Dog"));
    RuntimeObject* self = dog.get();
    int32_t number = 0;
    double real = 0;
    uint8_t byte = 0;
    int8_t small = 0;
    uint64_t large = 0;
    // The fraction is cut off towards zero, so -2.9 becomes -2 and not -3.
    EXPECT_TRUE(KOVASetPropValueDouble(self, "legs", -2.9));
    EXPECT_TRUE(KOVAGetPropValueInt(self, "Legs", &number));
    EXPECT_EQ(number, -2);
    // The negative number is widened with its sign before it counts as unsigned, which gives 2 to
    // the 64th minus 2.
    EXPECT_TRUE(KOVAGetPropValueUInt64(self, "Legs", &large));
    EXPECT_EQ(large, static_cast<uint64_t>(-2));
    EXPECT_TRUE(KOVASetPropValueSingle(self, "Weight", 1.5F) && KOVASetPropValueInt(self, "Speed", 30));
    EXPECT_TRUE(KOVAGetPropValueDouble(self, "Weight", &real));
    EXPECT_EQ(real, 1.5);
    // This reads the field directly, so that a setter and a getter with the same mistake can't
    // hide it.
    EXPECT_EQ(KOVA_DATA(Animal, self, &animalClass)->speed, 30);
    EXPECT_TRUE(KOVASetPropValueUInt8(self, "Tame", 1) && KOVAGetPropValueUInt8(self, "Tame", &byte));
    EXPECT_EQ(byte, 1);
    // A Boolean is reached through the unsigned byte functions alone. Both the signed byte and the
    // integer are refused rather than converted.
    EXPECT_FALSE(KOVAGetPropValueInt8(self, "Tame", &small) || KOVASetPropValueInt(self, "Tame", 1));
    EXPECT_TRUE(KOVAGetPropValueInt(self, "Age", &number));
    EXPECT_EQ(number, 7);
    // In this order: a property that is read only, the two that were left out, a text read as a
    // number, no name, and no place for the result.
    EXPECT_FALSE(KOVASetPropValueInt(self, "Age", 1) || KOVAGetPropValueInt(self, "Outside", &number) ||
                 KOVAGetPropValueInt(self, "Strange", &number) || KOVAGetPropValueInt(self, "Name", &number) ||
                 KOVAGetPropValueInt(self, nullptr, &number) || KOVAGetPropValueInt(self, "Age", nullptr));
    // A method with an Assigns parameter can be written like a property, and its function then
    // runs with the value.
    EXPECT_TRUE(KOVASetPropValueInt(self, "Mood", 3));  // a method
    EXPECT_EQ(calls, "mood3");

    stringStorage* text = nullptr;
    EXPECT_TRUE(KOVASetPropValueString(self, "Name", string("Rex").storage()));
    EXPECT_TRUE(KOVAGetPropValueString(self, "Name", &text));
    EXPECT_EQ(TextOf(text), "Rex");

    RuntimeObject* object = nullptr;
    // Friend is declared as Animal. A variant doesn't fit, while another Dog does, being of a
    // subclass.
    auto variant = Object::Adopt(Int32ToVariant(5)), other = Object::Adopt(PluginNewOfSameClass(self));
    EXPECT_FALSE(KOVASetPropValueObject(self, "Friend", variant.get()));
    EXPECT_TRUE(KOVASetPropValueObject(self, "Friend", other.get()));
    EXPECT_TRUE(KOVAGetPropValueObject(self, "friend", &object));
    // What the getter returns is a reference of its own, so it is adopted here and released at
    // once.
    EXPECT_EQ(Object::Adopt(object).get(), other.get());
    EXPECT_TRUE(KOVASetPropValueObject(self, "Friend", nullptr));

    EXPECT_TRUE(KOVAGetPropValueInt(variant.get(), "Value", &number));
    EXPECT_EQ(number, 5);
    // Even a null object answers to "Type", just as a Nil variant would.
    EXPECT_TRUE(KOVAGetPropValueInt(nullptr, "Type", &number));
    EXPECT_EQ(number, kVariantNil);
  });
}

TEST(Plugins, FindTheClassesOwnPropertyBeforeAnInheritedOne) {
  InApplication([] {
    // Both fields are to be reached under the one name Size, first by the superclass and second by
    // the subclass, so the field that changed tells which property was found.
    struct Label {
      RuntimeObject object;
      int32_t first, second;
    };
    static ObjectDefinition* const base = Define({.name = "Label",
                                                  .objectSize = sizeof(Label),
                                                  .properties = {Field("Size As Integer", QZ_FIELD(Label, first))}});
    // The object is no larger than the superclass's, since Label has room for both fields already.
    static ObjectDefinition* const derived =
        Define({.name = "Large",
                .super = base,
                .objectSize = sizeof(Label),
                .properties = {Field("Size As Integer", QZ_FIELD(Label, second))}});
    auto label = Object::Adopt(CreateInstance(derived));
    EXPECT_TRUE(KOVASetPropValueInt(label.get(), "Size", 3));
    EXPECT_EQ(Instance<Label>(label.get())->second, 3);
  });
}

// With the parameter 100'000 this gives 8'640'000'000, which needs more than 32 bits, so a getter
// called as if it returned 32 would be noticed.
int64_t Seconds(RuntimeObject*, intptr_t days) { return int64_t{days} * 86'400; }

TEST(Plugins, ShareTheirPropertiesOfEveryType) {
  InApplication([] {
    // What is given is cut to the width of the field and widened again as its type says: 70000 -
    // 65536 = 4464 for UInt16, and -1 comes back as 255 from UInt8.
    struct {
      const char* type;
      size_t size;  // of the field
      int64_t given, read;
      const char* told;  // the type, as others hear of it
    } cases[] = {{"Int8", 1, -1, -1, "Int8"},
                 {"UInt8", 1, -1, 255, "UInt8"},
                 {"Int16", 2, -1, -1, "Int16"},
                 {"UInt16", 2, 70000, 4464, "UInt16"},
                 {"Int32", 4, -1, -1, "Int32"},
                 {"Integer", 4, -1, -1, "Int32"},
                 {"UInt32", 4, -1, UINT32_MAX, "UInt32"},
                 {"Color", 4, 255, 255, "Color"},
                 {"Single", 4, -3, -3, "Single"},
                 {"Int64", 8, -1, -1, "Int64"},
                 {"UInt64", 8, -1, -1, "UInt64"},
                 {"Currency", 8, 15000, 15000, "Currency"},
                 {"Double", 8, -3, -3, "Double"}};
    // Each field has a slot of 8 bytes whatever its size, so the bytes behind a small field can be
    // checked for stray writes.
    constexpr int32_t kCount = std::size(cases), kSize = 8 * kCount;
    // "Outside" has just 4 of its 8 bytes within the data, and the type of "Kind" isn't known, so
    // both are missing from the list that is expected.
    static KOVAproperty properties[kCount + 4] = {
        {nullptr, "Age", "Int64", 0, Plain(Seconds), nullptr, 100'000, nullptr, {}},
        Field("Handle", "Ptr", 0),
        Field("Outside", "Int64", kSize - 4),
        Field("Kind", "OSType", 0)};
    // The properties are told in the reverse order of their records. Handle therefore stands
    // before Age, and each further one is put in at the front.
    std::string expected = "Handle As Ptr\nAge As Int64\n", told;
    for (int32_t i = 0; i < kCount; ++i) {
      properties[4 + i] = Field(cases[i].type, cases[i].type, static_cast<size_t>(8 * i));
      expected.insert(0, std::string(cases[i].type) + " As " + cases[i].told + "\n");
    }
    static KOVAclassDefinition record = Class("Record", nullptr, kSize);
    record.properties = properties, record.propertyCount = std::size(properties);
    Load(9, [] { PluginRegisterClass(&record); });
    BuildRegisteredPluginClasses();

    auto object = Object::Adopt(PluginNewInstance("Record"));
    stringStorage* text = nullptr;
    // The loop ends at the first index that is refused. The exchange empties the variable before
    // the next call fills it.
    for (int32_t i = 0; KOVAGetClassProperty(object->runtimeClass, i, nullptr, nullptr, nullptr, &text); ++i)
      told += TextOf(std::exchange(text, nullptr)) + "\n";
    EXPECT_EQ(told, expected);

    const char* field = KOVA_DATA(char, object.get(), &record);
    int64_t read = 0;
    for (auto& c : cases) {
      EXPECT_TRUE(KOVASetPropValueInt64(object.get(), c.type, c.given)) << c.type;
      EXPECT_TRUE(KOVAGetPropValueInt64(object.get(), c.type, &read)) << c.type;
      EXPECT_EQ(read, c.read) << c.type;
      // The rest of the slot must still be zero, so the setter wrote no more than the field's own
      // size.
      EXPECT_TRUE(std::all_of(field + c.size, field + 8, [](char each) { return !each; })) << c.type;
      field += 8;
    }
    EXPECT_TRUE(KOVAGetPropValueInt64(object.get(), "Age", &read));
    EXPECT_EQ(read, 8'640'000'000);
    EXPECT_FALSE(KOVAGetPropValueInt64(object.get(), "Handle", &read)) << "an address is no number";

    // Compiled code calls the getters itself.
    const std::span entries(object->runtimeClass->properties, static_cast<size_t>(object->runtimeClass->propertyCount));
    // These values have the top bit of their width set. A getter called directly must return the
    // full 32 bits: -100 widened with its sign, 200 without one.
    for (auto [name, value] : {std::pair("Int8", -100), {"UInt8", 200}, {"Int16", -30'000}, {"UInt16", 60'000}}) {
      KOVASetPropValueInt(object.get(), name, value);
      // The percent sign ends the name within the key, so a longer name with the same beginning
      // isn't taken by mistake.
      const auto entry = std::ranges::find_if(
          entries, [name](auto& each) { return string(each.key).Bytes().starts_with(std::string(name) + "%"); });
      ASSERT_NE(entry, entries.end());
      // The parameter has to come from the entry too, since the getter finds the field by it.
      auto getter = reinterpret_cast<int32_t (*)(RuntimeObject*, intptr_t)>(entry->getter);
      EXPECT_EQ(getter(object.get(), entry->parameter), value) << name;
    }
  });
}

// The tables of compiled classes name no accessors for their fields.
TEST(Plugins, ReadAndWriteTheFieldsOfCompiledClasses) {
  InApplication([] {
    struct {
      const char* code;
      int32_t size;  // of the field
      int64_t given, read;
    } cases[] = {{"i1", 1, -1, -1},  {"i2", 2, -1, -1},      {"i4", 4, -1, -1},         {"i8", 8, -1, -1},
                 {"u1", 1, -1, 255}, {"u2", 2, 70000, 4464}, {"u4", 4, -1, UINT32_MAX}, {"u8", 8, -1, -1},
                 {"c", 4, -1, -1},   {"e", 8, -1, -1},       {"f4", 4, -3, -3},         {"f8", 8, -3, -3}};
    // The value 1 marks a plain field and is no address, so an accessor that called it would crash
    // the child.
    const auto plain = reinterpret_cast<RuntimeFunction>(1);
    const int32_t count = std::size(cases);
    RuntimeClass* made = RuntimeNewClass(nullptr, 0, 0, 0, 0, count + 2);
    made->name = string("Record").Detach();
    made->instanceSize = static_cast<int32_t>(sizeof(RuntimeObject)) + 8 * (count + 2);
    // Name and type code are the same here, so a case finds its field by its code. The offset
    // counts from the start of the object and includes the header, unlike that of a plug-in's
    // record.
    auto describe = [&](int32_t i, const std::string& code) {
      made->properties[i] = {string(code + "%" + code + "%", kASCII).Detach(),
                             static_cast<intptr_t>(sizeof(RuntimeObject)) + 8 * i, plain, plain};
    };
    for (int32_t i = 0; i < count; ++i) describe(i, cases[i].code);
    // The two slots at the end hold references. The first is to be read and written as an object,
    // and the second, an array, must be refused as one.
    describe(count, "v");
    describe(count + 1, "a1i4");

    auto object = Object::Adopt(RuntimeNewObject(made));
    // One object header further on is the first byte of the fields.
    const char* field = reinterpret_cast<char*>(object.get() + 1);
    for (auto& c : cases) {
      int64_t read = 0;
      EXPECT_TRUE(KOVASetPropValueInt64(object.get(), c.code, c.given)) << c.code;
      EXPECT_TRUE(KOVAGetPropValueInt64(object.get(), c.code, &read)) << c.code;
      EXPECT_EQ(read, c.read) << c.code;
      EXPECT_TRUE(std::all_of(field + c.size, field + 8, [](char each) { return !each; })) << c.code;
      field += 8;
    }
    auto variant = Object::Adopt(Int32ToVariant(5));
    RuntimeObject* held = nullptr;
    EXPECT_TRUE(KOVASetPropValueObject(object.get(), "v", variant.get()));
    EXPECT_TRUE(KOVAGetPropValueObject(object.get(), "v", &held));
    EXPECT_EQ(Object::Adopt(held).get(), variant.get());
    EXPECT_FALSE(KOVAGetPropValueObject(object.get(), "a1i4", &held)) << "an array is no object";
    // The class made here was given no destructor, so the variant is released by hand before the
    // object goes.
    KOVASetPropValueObject(object.get(), "v", nullptr);
  });
}

TEST(Plugins, TellOfTheMembersOfAClass) {
  InApplication([] {
    LoadAnimals();
    RuntimeClass* dog = PluginGetClassRef("Dog");
    ASSERT_TRUE(dog);
    std::string members;
    stringStorage* text = nullptr;
    // The loop begins one before the first index and ends one behind the last. Both must be
    // refused, so they add nothing to the list.
    for (int32_t i = -1; i <= KOVACountClassMethods(dog); ++i)
      if (KOVAGetClassMethod(dog, i, nullptr, &text)) members += std::string(Bytes(text)) + "\n";
    // The method registered last is told first, the broken one is missing, and the object itself
    // counts as param0.
    EXPECT_EQ(members,
              "Sub Mood(param0 As Dog, param1 As Int32)\nFunction Bark(param0 As Dog, param1 As Int32) As Int32\n");
    // Inherited properties come first, so the last index is the Dog's own Age.
    EXPECT_TRUE(KOVAGetClassProperty(dog, dog->propertyCount - 1, nullptr, nullptr, nullptr, &text));
    EXPECT_EQ(TextOf(text), "Age As Int32");
    EXPECT_FALSE(KOVAGetClassProperty(dog, -1, nullptr, nullptr, nullptr, nullptr));
    EXPECT_FALSE(KOVAGetClassProperty(dog, dog->propertyCount, nullptr, nullptr, nullptr, nullptr));

    // In the told text &s has become a ByRef String and A2i4 an array with two dimensions. The
    // equals sign makes the last parameter an Assigns, the empty part between the percent signs
    // makes it a Sub, and the leading o<Foo> isn't told.
    string link("Foo.=Cell%%o<Foo>&sA2i4");
    RuntimeEntry entry{Plain(Bark), link.storage()};
    text = nullptr;
    EXPECT_TRUE(GetMethodInfo(&entry, nullptr, &text, nullptr, 1));
    EXPECT_EQ(TextOf(text), "Sub Cell(ByRef param1 As String, Assigns param2(,) As Int32)");

    auto object = Object::Adopt(RuntimeNewObject(dog));
    // Case, the parameter's name and the spelling Int32 for Integer make no difference, but ByRef
    // does. A broken declaration and a null object find nothing.
    EXPECT_EQ(KOVALoadObjectMethod(object.get(), "bark(n As Int32) As Integer"), Plain(Bark));
    EXPECT_FALSE(KOVALoadObjectMethod(object.get(), "bark(ByRef n As Int32) As Integer"));
    EXPECT_FALSE(KOVALoadObjectMethod(object.get(), "bark("));
    EXPECT_FALSE(KOVALoadObjectMethod(nullptr, "bark(n As Int32) As Integer"));
    // The name used in programs leads to the same function as the entry name in the runtime's own
    // table.
    EXPECT_EQ(KOVALoadGlobalMethod(nullptr, "LeftB(a As String, b As Integer) As String"),
              resolveRelocEntry("StringLeft")->function);
    EXPECT_FALSE(KOVALoadGlobalMethod(nullptr, "LeftB(a As Integer) As String"));

    // The function behind a ParamArray takes an array.
    EXPECT_FALSE(KOVALoadGlobalMethod(nullptr, "Max(a As Double, b As Double, c As Double) As Double"));
    EXPECT_TRUE(KOVALoadGlobalMethod(nullptr, "Max(a As Double, b As Double, c() As Double) As Double"));
    // The single line is refused for the same reason as the third number of Max above: the
    // function behind it expects an array.
    auto port = Object::Adopt(PluginNewInstance("Serial"));
    EXPECT_FALSE(KOVALoadObjectMethod(port.get(), "LineChangeNotification(line As Integer)"));
    EXPECT_TRUE(KOVALoadObjectMethod(port.get(), "LineChangeNotification(lines() As Integer)"));
  });
}

TEST(Plugins, RefuseWhatCantBeUsed) {
  InApplication([] {
    // Names that are taken, missing or given twice, classes that inherit from themselves or in a
    // circle, and sizes that are negative or overflow once the header is added. None of them may
    // crash or hang the building.
    static KOVAclassDefinition early = Class("Early"), taken = Class("date"), unnamed = Class(nullptr),
                               first = Class("Twice", "", 8), second = Class("TWICE", "", 800),
                               itself = Class("Itself", "Itself"), hen = Class("Hen", "Egg"), egg = Class("Egg", "Hen"),
                               huge = Class("Huge", "Egg", INT32_MAX), late = Class("Late"),
                               empty = Class("Empty", "", INT32_MIN);
    // An offset of -8 would reach into the object's header and 1000 lies far behind the data. The
    // third has neither name nor type.
    static KOVAproperty odd[] = {Field("Below", "Integer", static_cast<size_t>(-8)), Field("Far", "Integer", 1000),
                                 Field(nullptr, nullptr, 0)};
    static KOVAmethodDefinition none[] = {{}};
    static KOVAevent silent[] = {{}};
    static KOVAeventInstance unbound[] = {{}, {"NoSuchEvent", nullptr}};
    empty.properties = odd, empty.propertyCount = 3, empty.methods = none, empty.methodCount = 1;
    empty.events = silent, empty.eventCount = 1, empty.eventInstances = unbound, empty.eventInstanceCount = 2;
    // The list has empty names, a class that is no interface, and a name that nobody has.
    empty.interfaces = ",,Date, Nothing,";
    Load(1, [] { PluginRegisterClass(&early); });
    Load(4, [] {
      // The null record comes first, so the rest are registered only if it is passed over.
      for (auto* each : {static_cast<KOVAclassDefinition*>(nullptr), &taken, &unnamed, &first, &second, &itself, &hen,
                         &egg, &huge, &empty})
        PluginRegisterClass(each);
      // Registered names become usable when the classes are built, not before.
      EXPECT_FALSE(PluginNewInstance("Hen")) << "not built yet";
      PluginRegisterInterface(nullptr);
      PluginRegisterModule(nullptr);
      PluginRegisterMethod(nullptr);
      PluginRegisterClassExtension(nullptr);
    });
    // There is no current plug-in at this point, so the record belongs to nobody and is dropped.
    PluginRegisterClass(&late);
    BuildRegisteredPluginClasses();
    for (const char* name : {"Early", "Late"}) EXPECT_FALSE(PluginNewInstance(name)) << name;
    // A circle doesn't cost the classes their existence: Hen and Egg can both be made.
    for (const char* name : {"Twice", "Itself", "Hen", "Egg", "Empty"})
      EXPECT_TRUE(Object::Adopt(PluginNewInstance(name))) << name;
    // The first of two records with the same name counts: its 8 bytes and not the other's 800.
    EXPECT_EQ(PluginGetClassRef("Twice")->instanceSize, static_cast<int32_t>(sizeof(RuntimeObject)) + 8);
    EXPECT_EQ(PluginGetClassRef("Empty")->propertyCount, 0);
  });
}

TEST(Plugins, TellTheirAuthorWhatIsLeftOut) {
  Ended ended = InChild([] {
    // This is set before the runtime starts, so that it is there whenever it is looked at.
    // InApplication won't do here, as it demands that nothing is written.
    setenv("QZ_PLUGINS", "verbose", 1);
    RuntimeInit();
    RuntimeInitExternalClasses();
    TestFolder folder;
    folder.Write("notes.so", "text");
    LoadPluginFiles(*FolderItemImp::NewFromSystemPath(folder.path()));
    static KOVAclassDefinition taken = Class("Date"), early = Class("Early"), extension = Class("RuntimeException");
    extension.events = animalClass.events;
    Load(2, [] { PluginRegisterClass(&early); });
    Load(9, [] {
      PluginRegisterClass(&taken);
      // Making one instance puts the class in use, and from then on it can't be extended any more.
      // Without this line the notice expected below wouldn't come.
      RuntimeUnlockObject(PluginNewInstance("RuntimeException"));
      PluginRegisterClassExtension(&extension);
    });
    // The broken members of Animal and Dog that the other tests pass over in silence are named
    // here one by one.
    LoadAnimals();
  });
  for (const char* line :
       {"notes.so is left out: it isn't a whole library", "class \"Date\" is left out: the name is taken",
        "class \"Early\" is left out: the plug-in's version is too low",
        "the extension of \"RuntimeException\" is left out: the class is in use",
        "Animal.Outside is left out: the field lies outside the object's data",
        "Animal.Strange is left out: there is no type \"NoSuchType\"",
        "Dog.Wrong(times As is left out: the declaration is wrong"})
    EXPECT_NE(ended.errors.find(std::string("Plug-ins: ") + line), std::string::npos) << line << "\n" << ended.errors;
}

// One that is overloaded by the parameters, one that a subclass replaces.
TEST(Plugins, ImplementEachMethodOfAnInterface) {
  InApplication([] {
    // Numbers that look like addresses. They are compared and never called.
    auto place = [](intptr_t number) { return reinterpret_cast<RuntimeFunction>(number * 16); };
    static KOVAmethodDefinition abstracts[] = {{KOVAnoImplementation, nullptr, "Write(text As String)", nullptr},
                                               {KOVAnoImplementation, nullptr, "Write(number As Integer)", nullptr},
                                               {KOVAnoImplementation, nullptr, "Finish(now As Boolean)", nullptr}};
    // These fit by their types although the parameters have other names and stand in another order
    // than in the interface.
    static KOVAmethodDefinition own[] = {{place(1), nullptr, "Write(number As Int32)", nullptr},
                                         {place(2), nullptr, "Write(words As String)", nullptr},
                                         {place(3), nullptr, "Finish()", nullptr}};
    // "Finish" fits by its name alone, until a subclass has the very method.
    static KOVAmethodDefinition exact{place(7), nullptr, "Finish(now As Boolean)", nullptr};
    // The second takes a Double, so it doesn't replace the method for Integer, and the inherited
    // place 1 stays in the table.
    static KOVAmethodDefinition replaced[] = {{place(4), nullptr, "Write(text As String)", nullptr},
                                              {place(5), nullptr, "Write(number As Double)", nullptr},
                                              {place(6), nullptr, "Finish()", nullptr}};
    static KOVAinterfaceDefinition sink{9, "Sink", abstracts, 3};
    static KOVAclassDefinition file = Class("SinkFile"), log = Class("SinkLog", "SinkFile"),
                               last = Class("SinkLast", "SinkLog");
    file.methods = own, file.methodCount = 3, file.interfaces = "Sink";
    log.methods = replaced, log.methodCount = 3;
    last.methods = &exact, last.methodCount = 1;
    Load(9, [] {
      PluginRegisterInterface(&sink);
      // The classes are registered from the last subclass upwards, so the tables can't depend on
      // the superclass having come first.
      for (auto* each : {&last, &log, &file}) PluginRegisterClass(each);
    });
    BuildRegisteredPluginClasses();
    // The numbers follow the order of the abstract methods. SinkLog replaces the text method (4)
    // and Finish (6) but keeps 1 from SinkFile, and SinkLast then replaces Finish alone with the
    // exact match (7).
    struct {
      const char* name;
      std::array<intptr_t, 3> want;
    } cases[] = {{"SinkLast", {4, 1, 7}}, {"SinkFile", {2, 1, 3}}, {"SinkLog", {4, 1, 6}}};
    for (auto& c : cases) {
      auto object = Object::Adopt(PluginNewInstance(c.name));
      const RuntimeEntry* table = RuntimeLookupInterfaceVtable(object.get(), PluginGetClassRef("Sink"));
      ASSERT_TRUE(table) << c.name;
      // The last method that was registered comes first, also in the interface.
      for (size_t i = 0; i < 3; ++i) EXPECT_EQ(table[2 - i].code, place(c.want[i])) << c.name << i;
    }
  });
}

// What is assigned may have a method of its own, or the setter of the one that reads.
TEST(Plugins, ImplementAssignmentsOfAnInterface) {
  InApplication([] {
    static KOVAmethodDefinition abstracts[] = {
        {KOVAnoImplementation, nullptr, "Level() As Integer", nullptr},
        {KOVAnoImplementation, nullptr, "Level(Assigns value As Integer)", nullptr}};
    // One record with both functions: Bark reads and SetMood assigns.
    static KOVAmethodDefinition one[] = {{Plain(Bark), Plain(SetMood), "Level() As Integer", nullptr}};
    static KOVAmethodDefinition two[] = {{Plain(Bark), nullptr, "Level() As Integer", nullptr},
                                         {Plain(SetMood), nullptr, "Level(Assigns value As Integer)", nullptr}};
    static KOVAinterfaceDefinition gauge{9, "Gauge", abstracts, 2};
    static KOVAclassDefinition small = Class("OneRecord"), large = Class("TwoRecords");
    small.methods = one, small.methodCount = 1, small.interfaces = "Gauge";
    large.methods = two, large.methodCount = 2, large.interfaces = "Gauge";
    Load(9, [] { PluginRegisterInterface(&gauge), PluginRegisterClass(&small), PluginRegisterClass(&large); });
    BuildRegisteredPluginClasses();
    for (const char* name : {"OneRecord", "TwoRecords"}) {
      auto object = Object::Adopt(PluginNewInstance(name));
      const RuntimeEntry* table = RuntimeLookupInterfaceVtable(object.get(), PluginGetClassRef("Gauge"));
      // The assigning method was declared last and so stands first. Both ways of writing the class
      // must lead to the same table.
      EXPECT_EQ(table[0].code, Plain(SetMood)) << name;
      EXPECT_EQ(table[1].code, Plain(Bark)) << name;
    }
  });
}

TEST(Plugins, AnswerCompiledCodeByEntryNames) {
  auto run = [] {
    LoadAnimals();
    // Two global methods whose names differ in case alone, to show which of them each kind of
    // lookup prefers.
    static KOVAmethodDefinition global{Plain(Bark), nullptr, "Howl(n As Integer) As Integer", nullptr},
        again{Plain(SetMood), nullptr, "HOWL(n As Integer) As Integer", nullptr};
    static KOVAmethodDefinition abstracts[] = {{KOVAnoImplementation, nullptr, "Eat()", nullptr}};
    static KOVAinterfaceDefinition eater{9, "Eater", abstracts, 1};
    Load(4, [] { PluginRegisterMethod(&global), PluginRegisterMethod(&again), PluginRegisterInterface(&eater); });
    BuildRegisteredPluginClasses();
    // The class and method name are found in any case. The remaining lookups go by property
    // accessor, destructor and global method.
    EXPECT_EQ(Entry("dog.bark(times As Integer) As Integer"), Plain(Bark));
    EXPECT_EQ(Entry("Dog.Age.Get"), Plain(Age));
    EXPECT_EQ(resolveRelocEntry("Dog.Age.Get")->function, Plain(Age));
    // This lookup knows the property's getter, as the line before shows, but not the method.
    EXPECT_FALSE(resolveRelocEntry("Dog.Bark(times As Integer) As Integer"));
    EXPECT_TRUE(Entry("Animal.__exit"));
    EXPECT_EQ(Entry("Howl(n As Integer) As Integer"), Plain(Bark)) << "the older one";
    EXPECT_EQ(getPluginRoutineToc("MHowl"), Plain(SetMood)) << "the newer one";
    // The search by declaration takes the older one as well and pays no attention to the
    // parameter's name, though its type must fit.
    EXPECT_EQ(KOVALoadGlobalMethod(nullptr, "howl(times As Integer) As Integer"), Plain(Bark));
    EXPECT_FALSE(KOVALoadGlobalMethod(nullptr, "Howl(n As Double) As Integer"));
    // An abstract method has no function, so there is no entry to return.
    EXPECT_FALSE(Entry("Eater.Eat()"));
    EXPECT_FALSE(Entry("_"));
    EXPECT_FALSE(ResolverPPC(nullptr));
    // An entry can also be added by hand, and is then found in any case like the others.
    RuntimeAddPluginEntrypoint(string("Own").storage(), Plain(Age));
    EXPECT_EQ(Entry("own"), Plain(Age));
    EXPECT_FALSE(RuntimeAllocatePluginEntrypointsTable(0));
  };
  InApplication(run);
  // Nothing was registered in this child, so the lookup fails and says so on the error output.
  Ended ended = InChild([] { EXPECT_FALSE(Entry("Dog.Bark")); });
  EXPECT_NE(ended.errors.find("can't find plugin method Dog.Bark"), std::string::npos) << ended.errors;
}

// These are global because a lambda that becomes a plain function pointer can't capture anything.
int32_t numbers[3];
TEST(Plugins, RunTasks) {
  InApplication([] {
    auto note = +[](void* name) { calls += static_cast<const char*>(name); };
    // This task makes trouble while it runs: it yields to the tasks again, and then removes itself
    // and the other one from the list that is being worked through.
    auto leave = +[](void*) {
      calls += "b";
      KOVAYieldToMT();  // it doesn't begin again
      PluginUnregisterBackgroundTask(numbers[1]);
      PluginUnregisterBackgroundTask(numbers[0]);
    };
    numbers[0] = PluginRegisterBackgroundTask(note, 0, const_cast<char*>("a"));
    numbers[1] = PluginRegisterBackgroundTask(leave, 0, nullptr);
    numbers[2] = PluginRegisterBackgroundTask(nullptr, 0, nullptr);
    // A task without a function still gets the next number, counted from 1, and must do no harm
    // when its turn comes.
    EXPECT_EQ(numbers[2], 3);
    TriggerBackgroundTasks();
    TriggerBackgroundTasks();
    // The newer task writes its b first and the older one adds its a once. The second round adds
    // nothing, as both are gone by then.
    EXPECT_EQ(calls, "ba");
    PluginUnregisterBackgroundTask(99);
  });
}

// A filter hears one event and is then forgotten, so one that wants more registers itself again
// from within. If the new registration were heard for the same event, this would never end.
void FilterAgain(::EventRecord*, intptr_t mask) {
  calls += " again";
  PluginRegisterEventFilter(FilterAgain, mask);
}

TEST(Plugins, FilterEvents) {
  InApplication([] {
    PluginRegisterEventFilter(
        [](::EventRecord* event, intptr_t mask) {
          // The log begins with 3 for the kind of event and 20 for h, since the point {10, 20}
          // holds v before h. The 5 is the number given at registration.
          calls += std::to_string(event->what) + " " + std::to_string(event->where.h) + " " + std::to_string(mask);
          event->message = 'b';
        },
        5);
    PluginRegisterEventFilter(FilterAgain, 0);
    EventRecord key{.what = kKeyDownEvent, .message = 'a', .where = {10, 20}, .text = u"a"};
    FilterNonpostedEvent(key);
    EXPECT_EQ(calls, "3 20 5 again") << "the new one waits for the next event";
    // The filter works on a copy in another layout, and its change has to find its way back into
    // the event.
    EXPECT_EQ(key.message, static_cast<uint32_t>('b'));
    EXPECT_TRUE(key.text.empty()) << "it was the old key's";
  });
}

// Of the others everybody hears, but not of what is no plug-in.
TEST(Plugins, AreLoadedFromFilesThatAreWhole) {
  const Ended ended = InChild([] {
    RuntimeInit();
    RuntimeInitExternalClasses();
    TestFolder folder;
    const std::string example = std::string(QZ_EXAMPLE_PLUGINS) + "/shapes.so";
    std::filesystem::copy_file(example, folder / "a.so");
    std::string bytes = folder.Read("a.so");
    // Cut in the middle, the file still begins like a library. With 64 bytes there is hardly more
    // than the header, and a check of the first bytes alone would accept both.
    folder.Write("cut.so", std::string_view(bytes).substr(0, bytes.size() / 3));
    folder.Write("head.so", std::string_view(bytes).substr(0, 64));
    // A linker script, which the linker accepts under such a name but which can't be loaded.
    folder.Write("text.so", "INPUT(libc.so.6)");
    folder.Write("empty.so", "");
    // A whole library, yet it is neither loaded nor reported, as the number of plug-ins and the
    // notices below show.
    std::filesystem::copy_file(example, folder / "My MTFramework.dylib");
    std::filesystem::create_directory(folder / "folder.so");
    // The link leads to a library that is there already, which must not be registered a second
    // time.
    std::filesystem::create_symlink("a.so", folder / "b.so");
    std::filesystem::create_symlink("nothing", folder / "broken.so");
    folder.Write("read me", "text");
    // Opening a pipe to read would wait for somebody to write, so it has to be recognized before
    // it is opened.
    ASSERT_EQ(mkfifo((folder / "pipe.so").c_str(), 0600), 0);
    LoadPluginFiles(*FolderItemImp::NewFromSystemPath(folder.path()));
    BuildRegisteredPluginClasses();
    EXPECT_EQ(Registered().plugins.size(), 1u);
    EXPECT_TRUE(Object::Adopt(PluginNewInstance("Shape")));
  });
  std::string expected = "Plug-ins: broken.so is left out: it isn't there\n";
  // The files are gone through by name, so the notices come in the order of the alphabet, with the
  // broken link first.
  for (const char* each : {"cut", "empty", "folder", "head", "pipe", "text"})
    expected += std::string("Plug-ins: ") + each + ".so is left out: it isn't a whole library\n";
  EXPECT_EQ(ended.errors, expected);
}

TEST(Plugins, DeclaredFunctionsComeFromAnyLibrary) {
  auto find = [](std::string_view function, std::string_view library) {
    return LoadFunctionPointerFromLibrary(string(function, kASCII).storage(), string(library, kASCII).storage());
  };
  // The second round asks for the same names again, so an answer that was remembered, good or bad,
  // must equal the first one.
  for (int i = 0; i < 2; ++i) {
    EXPECT_TRUE(find("strtol", "libc.so.6"));
    EXPECT_FALSE(find("no_such_function", "libc.so.6"));
    EXPECT_FALSE(find("", "libc.so.6"));
    EXPECT_FALSE(find("strtol", ""));
    EXPECT_FALSE(find("strtol", "no_such_library.so"));
    // The length of 11 takes in a zero byte and the x behind it. Passed on as a C string, the name
    // would end at the zero and wrongly find the library.
    EXPECT_FALSE(find("strtol", std::string_view("libc.so.6\0x", 11)));
    EXPECT_TRUE(find("KOVAPluginMain", std::string(QZ_EXAMPLE_PLUGINS) + "/shapes.so"));
  }
  EXPECT_TRUE(IsFunctionAvailable(nullptr, string("cos").storage(), string("libm.so.6").storage()));
}

TEST(Plugins, AndLibrariesBesideTheExecutableComeFromNoOtherUser) {
  if (!CanPlayUsers()) GTEST_SKIP() << kNoUsers;
  // Paths with @executable_path start from the folder of the running program, so that is where the
  // relative path below has to begin.
  const auto here = std::filesystem::read_symlink("/proc/self/exe").parent_path();
  // The user the test turns into must be able to pass through this folder, or each library would
  // fail for a reason that has nothing to do with its owner.
  const Ended entered = InChild([&] {
    Become(kUser);
    _exit(access(here.c_str(), X_OK) != 0);
  });
  if (entered.status) GTEST_SKIP() << "no other user may enter the executable's folder";
  TestFolder folder;
  // Anybody may write here, but may remove only what is his own, as in the usual folder for
  // temporary files.
  chmod(folder.path().c_str(), 01777);
  for (auto [name, owner] : {std::pair("own.so", kUser), {"root.so", 0u}, {"theirs.so", kOther}}) {
    std::filesystem::copy_file(std::string(QZ_EXAMPLE_PLUGINS) + "/shapes.so", folder / name);
    ASSERT_EQ(chown((folder / name).c_str(), owner, owner), 0);
  }
  // The user changes in the child alone, so the parent keeps the rights to clean up the folder.
  const Ended ended = InChild([&] {
    Become(kUser);
    RuntimeInit();
    RuntimeInitExternalClasses();
    LoadPluginFiles(*FolderItemImp::NewFromSystemPath(folder.path()));
    // The user's own library and root's are loaded, the third user's isn't.
    EXPECT_EQ(Registered().plugins.size(), 2u);
    for (const char* name : {"own.so", "root.so", "theirs.so"}) {
      const std::string library = "@executable_path/" + std::filesystem::relative(folder / name, here).string();
      const string function("KOVAPluginMain");
      // The same rule holds when a function is asked for by the library's path: a result is
      // expected from the first two and null from the third.
      EXPECT_EQ(LoadFunctionPointerFromLibrary(function.storage(), string(library, kUTF8).storage()) != nullptr,
                name != std::string("theirs.so"))
          << name;
    }
  });
  EXPECT_EQ(ended.status, 0) << ended.errors;
  // The file is refused twice, as a plug-in and as a library, but the notice comes once.
  EXPECT_EQ(ended.errors, folder / "theirs.so" + " belongs to 54322, so it isn't used.\n");
}

TEST(Plugins, ConnectDatabases) {
  InApplication([] {
    Load(9, [] {
      // The first answers with 1 and the second with the length of the data, so the 3 below shows
      // that the later registration counts, and that case doesn't.
      RegisterDataSource("Stores", [](const void*, int32_t) { return Int32ToVariant(1); });
      RegisterDataSource("STORES", [](const void*, int32_t length) { return Int32ToVariant(length); });
    });
    auto made = Object::Adopt(pluginConnectDatabase("stores", "abc", 3));
    EXPECT_EQ(VariantToInt32(made.get()), 3);
    EXPECT_FALSE(pluginConnectDatabase("other", "", 0));
    // The engine returns a number here, and this caller accepts nothing but a Database.
    EXPECT_FALSE(database::connectDatabase("stores", "abc", 3)) << "that is no Database";
  });
}

// The data that a Database keeps for that connect it again once its plug-in has found the connection lost.
TEST(Plugins, ConnectDatabasesAgain) {
  InApplication([] {
    static KOVAdbEngineDefinition engine{};
    // The connection is really the address of the data, a text, so closing writes down which of
    // them had been connected.
    engine.close = [](dbDatabase* connection) { calls += reinterpret_cast<const char*>(connection); };
    Load(9, [] {
      RegisterDataSource("Stores", [](const void* data, int32_t) {
        auto* name = static_cast<char*>(const_cast<void*>(data));
        // When the data begin with a zero byte, the engine returns a Database that has no
        // connection, which the caller has to recognize as a failure.
        return *name ? KOVAdbDatabaseFromDBDatabase(reinterpret_cast<dbDatabase*>(name), &engine)
                     : PluginNewInstance("Database");
      });
    });
    Object made = Object::Adopt(PluginNewInstance("Database"));
    auto& database = *Instance<database::Database>(made.get());
    database.engineName = string("stores").Detach();
    database.connectionData = "";
    database.connectionDataLength = 1;
    EXPECT_FALSE(databaseSQLSelect(made.get(), string("select * from t").storage()));
    EXPECT_EQ(databaseErrorCodeGetter(made.get(), 0), -1) << "the plug-in couldn't connect";
    database.connectionData = "one ";
    EXPECT_TRUE(database::IsUsable(made.get()));
    // From here on the connection counts as lost. The next use must connect with the data as they
    // are then, and close the old connection.
    KOVASetDBIsConnected(made.get(), 0);
    database.connectionData = "two ";
    EXPECT_TRUE(database::IsUsable(made.get()));
    // The first connection has been closed, while the second stays open until the last reference
    // to the object goes.
    EXPECT_EQ(calls, "one ");
    made = {};
    EXPECT_EQ(calls, "one two ");
  });
}

// So that an engine can free its connection there.
TEST(Plugins, HearNothingOfADatabaseBehindItsClose) {
  InApplication([] {
    static KOVAdbEngineDefinition engine{};
    engine.close = [](dbDatabase*) { calls += "close "; };
    // The comma first writes into the log and then returns 5, so the log tells whether the engine
    // was asked at all.
    engine.errorCode = [](dbDatabase*) -> int32_t { return calls += "error ", 5; };
    engine.commit = [](dbDatabase*) { calls += "commit "; };
    // The engine's own address serves as a connection that isn't null. None of these callbacks
    // looks into it.
    auto made = Object::Adopt(KOVAdbDatabaseFromDBDatabase(reinterpret_cast<dbDatabase*>(&engine), &engine));
    EXPECT_EQ(databaseErrorCodeGetter(made.get(), 0), 5);
    databaseClose(made.get());
    // After the close the answer is 0 without a question to the engine. Commit, a second close and
    // the end of the object don't reach it either, so the log stops at the first close.
    EXPECT_EQ(databaseErrorCodeGetter(made.get(), 0), 0);
    databaseCommit(made.get());
    databaseClose(made.get());
    made = {};
    EXPECT_EQ(calls, "error close ");
  });
}

// One whose class inherits from Database, and which connects when the application asks.
TEST(Plugins, ConnectADatabaseThatIsThere) {
  InApplication([] {
    static KOVAdbEngineDefinition engine{};
    engine.close = [](dbDatabase* connection) { calls += reinterpret_cast<const char*>(connection); };
    // The connections are texts again, so that the close callback can write down their names.
    auto connection = [](const char* name) { return reinterpret_cast<dbDatabase*>(const_cast<char*>(name)); };
    const Object made = Object::Adopt(PluginNewInstance("Database")), other = Object::Adopt(Int32ToVariant(1));
    EXPECT_TRUE(KOVASetPropValueString(made.get(), "Password", string("secret").storage()));
    EXPECT_EQ(TextOf(KOVAGetDBPassword(made.get())), "secret");
    // A host that was never set, a null object and an object that is no Database are all answered
    // with null.
    EXPECT_FALSE(KOVAGetDBHost(made.get()) || KOVAGetDBUserName(nullptr) || KOVAGetDBDatabaseName(other.get()));
    KOVAConstructDBDatabase(made.get(), connection("one "), &engine);
    // The object already has a connection, which must be closed before the new one takes its
    // place, or nobody could close it any more.
    KOVAConstructDBDatabase(made.get(), connection("two "), &engine);
    EXPECT_EQ(calls, "one ");
    EXPECT_STREQ(reinterpret_cast<const char*>(KOVAGetDBFromKOVAdbDatabase(made.get())), "two ");
    EXPECT_TRUE(database::IsUsable(made.get()));
    KOVASetDBIsConnected(made.get(), 0);
    // No data to connect with were stored here, so unlike in the test before, a lost connection
    // can't be made again.
    EXPECT_FALSE(database::IsUsable(made.get()));
    // Without an engine there is nobody to call, so the statement must end in an error code and
    // not in a call through null.
    KOVAConstructDBDatabase(made.get(), connection("three "), nullptr);
    databaseSQLExecute(made.get(), string("delete from t").storage());
    EXPECT_NE(databaseErrorCodeGetter(made.get(), 0), 0) << "nobody could carry that out";
    // The variant is no Database and has no room for a connection, so it has to be left alone.
    KOVAConstructDBDatabase(other.get(), nullptr, nullptr);
    EXPECT_FALSE(KOVAGetCursorFromKOVAdbCursor(made.get()));
  });
}

// The text functions need no started runtime, so this runs in the test's own process.
TEST(Plugins, WorkWithTexts) {
  EXPECT_STREQ(StringGetCString(nullptr), "");
  EXPECT_EQ(*StringGetPString(nullptr), 0);
  EXPECT_FALSE(KOVABuildString("a", 0));
  EXPECT_FALSE(KOVABuildString("a", -1));
  EXPECT_EQ(KOVAGetStringEncoding(nullptr), kASCII);
  // There are 11 bytes, since the é is the single byte 8E of Mac Roman. A text built from bytes
  // has no known encoding until somebody sets one.
  stringStorage* text = KOVABuildString("caf\x8E && &Co", 11);
  EXPECT_EQ(KOVAGetStringEncoding(text), kUnknownEncoding);
  KOVASetStringEncoding(text, kMacRoman);
  // The conversion makes a new text, which TextOf releases. The old one keeps its bytes and is
  // used further on.
  EXPECT_EQ(TextOf(KOVAConvertString(text, kUTF8)), "café && &Co");
  // One byte for the length and up to 255 for the text.
  unsigned char buffer[256];
  KOVAGetStringSystemStr(text, 1, buffer);
  // The double ampersand has become one, and the single one before Co is gone.
  EXPECT_EQ(std::string(buffer + 1, buffer + 1 + *buffer), "caf\x8E & Co");
  // The variable now holds another text, and its former one has been unlocked. TextOf then
  // releases the new one.
  KOVAStripAmpersands(&text);
  EXPECT_EQ(TextOf(text), "caf\x8E & Co");
  KOVAStripAmpersands(nullptr);
}

TEST(Plugins, LeaveNoFilesBehind) {
  TestFolder folder;
  std::filesystem::create_directory(folder / "sub");
  folder.Write("sub/file", "x");
  folder.Write("file", "x");
  {
    // The files are deleted when the task is destroyed at the end of the block, hence the braces.
    // A folder goes with its contents, and a file that isn't there doesn't keep the others from
    // being deleted.
    IDEPluginShutDownTask task;
    for (const char* name : {"sub", "file", "missing"}) task.Add(*FolderItemImp::NewFromSystemPath(folder / name));
  }
  EXPECT_EQ(folder.Count(), 0);
}
}  // namespace
}  // namespace qz
