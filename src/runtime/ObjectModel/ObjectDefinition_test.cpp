#include <gtest/gtest.h>

#include "qzruntime/runtime/ObjectModel/ObjectDefinitionConverter.h"
#include "qzruntime/runtime/accessors.h"
#include "runtime/ObjectModel/Event.h"
#include "runtime/ObjectModel/ObjectDefinitionConverter.h"
#include "runtime/intrinsicClass.h"
#include "runtime/relocentry.h"
#include "support/Alerts.h"
#include "support/Memory.h"
#include "support/Subclass.h"

namespace qz {
namespace {
struct Pen {
  RuntimeObject object;
  int32_t width;
  stringStorage* ink;
};

extern "C" int32_t PenName(RuntimeObject* pen, double* scale) {
  *scale = 2;
  return Instance<Pen>(pen)->width;
}
extern "C" void PenSetName(RuntimeObject* pen, double* scale, int32_t value) {
  Instance<Pen>(pen)->width = static_cast<int32_t>(value * *scale);
}
extern "C" void PenBegin(RuntimeObject* pen) { Instance<Pen>(pen)->width = 3; }
extern "C" void PenEnd(RuntimeObject* pen) { stringSetter(pen, offsetof(Pen, ink), nullptr); }
extern "C" int32_t PenLeft(RuntimeObject*, intptr_t parameter) { return static_cast<int32_t>(parameter); }
extern "C" void PenWrite(RuntimeObject*, stringStorage*) {}
extern "C" void BrushTouch(RuntimeObject* brush) { Instance<Pen>(brush)->width = 99; }

struct PenEvents {
  Event<void()> Touch{"Touch()"};
  Event<uint8_t(int32_t, stringStorage*)> Refuse{"Refuse(why As Integer, reason As String) As Boolean"};
};
PenEvents PenHooks;
struct BrushEvents {
  Event<void()> Wet{"Wet()"};
};
BrushEvents BrushHooks;

ObjectDefinition* WriterInterface() {
  static ObjectDefinition* const definition =
      Define({.name = "PenTestWriter",
              .isAnInterface = true,
              .methods = {Method("Write(text As String)"), Method("Print(text As String)")}});
  return definition;
}

ObjectDefinition* PenClass() {
  static ObjectDefinition* const definition =
      Define({.name = "TestPen",
              .objectSize = sizeof(Pen),
              .initializer = Code<PenBegin>(),
              .finalizer = Code<PenEnd>(),
              .properties = {Field("Width As Integer", QZ_FIELD(Pen, width)),
                             Field("Ink As String", QZ_FIELD(Pen, ink)), Property<PenLeft>("Left As Integer", 7)},
              .methods = {Method<PenName, PenSetName>("Name(ByRef scale As Double) As Integer"),
                          Method<PenWrite>("Write(text As String)"), Method<PenWrite>("Print(text As String)")},
              .events = Events(PenHooks)});
  return definition;
}

ObjectDefinition* BrushClass() {  // answers an event of its superclass, and implements an interface with its method
  static ObjectDefinition* const definition = Define({.name = "TestBrush",
                                                      .super = PenClass(),
                                                      .events = Events(BrushHooks),
                                                      .handlers = {Handler<BrushTouch>(PenHooks.Touch)},
                                                      .interfaces = {WriterInterface()}});
  return definition;
}

std::string_view NameOf(const RuntimeEntry& entry) { return Bytes(entry.name); }

TEST(ObjectDefinition, BecomesAClass) {
  RuntimeClass* pen = LookupObjectDefinition(PenClass());
  EXPECT_EQ(pen, LookupObjectDefinition(PenClass()));
  EXPECT_EQ(Bytes(pen->name), "TestPen");

  ASSERT_EQ(pen->propertyCount, 3);
  EXPECT_EQ(Bytes(pen->properties[0].key), "Width%i4%");
  EXPECT_EQ(Bytes(pen->properties[1].key), "Ink%s%");
  EXPECT_EQ(pen->properties[2].parameter, 7);
  EXPECT_FALSE(pen->properties[2].setter);

  ASSERT_EQ(pen->memberFunctionCount, 4);
  EXPECT_EQ(NameOf(pen->memberFunctions[0]), "Name%i4%o<TestPen>&f8");
  EXPECT_EQ(NameOf(pen->memberFunctions[1]), "=Name%%o<TestPen>&f8i4");
  EXPECT_EQ(NameOf(pen->memberFunctions[2]), "Write%%o<TestPen>s");

  auto object = Object::Adopt(CreateInstance(PenClass()));
  EXPECT_EQ(Instance<Pen>(object.get())->width, 3);
  auto set = reinterpret_cast<void (*)(RuntimeObject*, intptr_t, stringStorage*)>(pen->properties[1].setter);
  set(object.get(), pen->properties[1].parameter, string("blue").storage());
  EXPECT_EQ(Bytes(Instance<Pen>(object.get())->ink), "blue");
  EXPECT_EQ(BuildPrototype(PenClass()->methods.front()).Bytes(), "Function Name(ByRef scale As Double) As Integer");
}

TEST(ObjectDefinition, SubclassExtendsItsSuperclass) {
  RuntimeClass* brush = LookupObjectDefinition(BrushClass());
  EXPECT_EQ(brush->super, LookupObjectDefinition(PenClass()));
  EXPECT_EQ(brush->instanceSize, int32_t{sizeof(Pen)});
  ASSERT_EQ(brush->eventCount, 3);
  EXPECT_EQ(NameOf(brush->events[2]), "Wet");
  EXPECT_EQ(BrushHooks.Wet.hook->index, 2);

  auto object = Object::Adopt(CreateInstance(BrushClass()));
  EXPECT_TRUE(ObjectIsa(object.get(), PenClass()));
  EXPECT_TRUE(ObjectIsa(object.get(), WriterInterface()));
  EXPECT_TRUE(PenHooks.Touch.Fire(object.get()).handled);
  EXPECT_EQ(Instance<Pen>(object.get())->width, 99);
  EXPECT_EQ(RuntimeFindHookCode(object.get(), 0), reinterpret_cast<RuntimeFunction>(BrushTouch));
  EXPECT_EQ(FindObjectCodeInstance(object.get(), PenHooks.Touch.hook), reinterpret_cast<RuntimeFunction>(BrushTouch));

  RuntimeEntry* methods = RuntimeLookupInterfaceVtable(object.get(), LookupObjectDefinition(WriterInterface()));
  ASSERT_TRUE(methods);
  const char* const names[] = {"Write%%o<TestPen>s", "Print%%o<TestPen>s"};  // of one function
  for (int i : {0, 1}) {
    EXPECT_EQ(methods[i].code, reinterpret_cast<RuntimeFunction>(PenWrite));
    EXPECT_EQ(NameOf(methods[i]), names[i]);
  }
}

TEST(ObjectDefinition, NothingIsOfAClassThatFoundNoMemory) {
  auto write = Method<PenWrite>("Write(text As String)");  // so many that the class needs a block of its own
  static ObjectDefinition* const large = Define({.name = "TestLarge",
                                                 .objectSize = sizeof(RuntimeObject),
                                                 .methods = {write, write, write, write, write, write, write, write}});
  auto object = Object::Adopt(CreateInstance(PenClass()));
  FailingMemory memory(1);
  EXPECT_FALSE(ObjectIsa(object.get(), large));
  EXPECT_EQ(TakeAlerts().size(), 1u);
}

TEST(ObjectDefinition, ApplicationAnswersEvents) {
  LookupObjectDefinition(PenClass());
  addIntrinsicClass(PenClass());
  RuntimeClass* super = RuntimeLookupClass(string("testpen").storage());
  ASSERT_TRUE(super);
  EXPECT_FALSE(RuntimeLookupClass(string("NoSuchClass").storage()));

  static RuntimeClass* const derived = Subclass(
      "MyPen", PenClass(), {On(PenHooks.Refuse, [](RuntimeObject*, int32_t why, stringStorage* reason) -> uint8_t {
        return why == 4 && Bytes(reason) == "dry";
      })});
  auto object = Object::Adopt(RuntimeNewObject(derived));
  string dry("dry");
  EXPECT_TRUE(PenHooks.Refuse.Fire(object.get(), 4, dry.storage()).result);
  EXPECT_FALSE(PenHooks.Refuse.Fire(object.get(), 5, dry.storage()).result);
  EXPECT_FALSE(PenHooks.Touch.Fire(object.get()).handled);
  EXPECT_EQ(DefinitionOf(object.get()), PenClass());
}

// Nobody outside knows what the library keeps in the objects of its own class.
TEST(ObjectDefinition, ApplicationMayHaveAClassOfTheSameName) {
  auto registerClass = [](const char* name) {
    RuntimeClass* made = RuntimeNewClass(nullptr, 0, 0, 2, 0, 0);
    made->name = string(name).Detach();
    made->instanceSize = sizeof(Pen);
    return made;
  };
  auto define = [](const char* name) {
    ObjectDefinition* definition = Define({.name = name, .objectSize = sizeof(Pen), .finalizer = Code<PenEnd>()});
    addIntrinsicClass(definition);
    return definition;
  };
  static ObjectDefinition *const crayon = define("TestCrayon"), *const chalk = define("TestChalk");
  static RuntimeClass* const ofApplication = registerClass("TestCrayon");
  for (int time : {1, 2}) {
    EXPECT_NE(LookupObjectDefinition(crayon), ofApplication) << time;
    EXPECT_EQ(RuntimeLookupClass(string("testcrayon").storage()), ofApplication) << time;
    EXPECT_EQ(FindClass("TestCrayon"), ofApplication) << time;
  }
  EXPECT_EQ(DefinitionOf(Object::Adopt(CreateInstance(crayon)).get()), crayon);
  EXPECT_EQ(RuntimeLookupClass(string("TestChalk").storage()), LookupObjectDefinition(chalk));
}

TEST(ObjectDefinition, ReportsTablesThatWouldDamageObjects) {
  PenClass();
  auto reports = [](const ClassTable& table) { return Define(table), TakeAlerts().size(); };
  static const size_t counts[] = {
      reports({.name = "testpen"}),
      reports({.name = "TestNib", .super = PenClass(), .objectSize = sizeof(RuntimeObject)}),
      reports({.name = "TestQuill", .properties = {Field("Width As Integer", QZ_FIELD(Pen, width))}}),
      reports({.name = "TestReed", .super = ClassNamed("TestUnknown")}),
  };
  for (size_t count : counts) EXPECT_EQ(count, 1u);
  EXPECT_FALSE(LookupObjectDefinition(ClassNamed("TestUnknown")));
  EXPECT_EQ(TakeAlerts().size(), 1u);
}

TEST(ObjectDefinition, ReportsWhatAnInterfaceMisses) {
  ObjectDefinition mute;
  mute.className = "Mute";
  mute.addInterface(WriterInterface());
  EXPECT_FALSE(mute.RebuildVTable());
  EXPECT_EQ(TakeAlerts().size(), 2u);
}

TEST(IntrinsicClass, FindsMembersByName) {
  addIntrinsicClass(PenClass());
  ASSERT_TRUE(resolveRelocEntry("penname"));
  EXPECT_EQ(resolveRelocEntry("PenName")->function, reinterpret_cast<RuntimeFunction>(PenName));
  EXPECT_TRUE(resolveRelocEntry("PenEnd"));
}
}  // namespace
}  // namespace qz
