#include "controls/ContainerControl.h"

#include <map>

#include "controls/GroupBox.h"
#include "controls/RuntimeTabPanel.h"
#include "platform/clock.h"
#include "platform/toolbox/Menus.h"
#include "qzruntime/controls/ContainerControl.h"
#include "qzruntime/controls/RuntimeControl.h"
#include "qzruntime/graphics/RuntimeGraphics.h"
#include "qzruntime/ui/application.h"
#include "qzruntime/ui/menubar.h"
#include "runtime/ObjectModel/ExceptionClasses.h"
#include "support/Alerts.h"
#include "support/Caught.h"
#include "support/ControlWindow.h"
#include "support/MakePane.h"
#include "support/Subclass.h"
#include "ui/Menu.h"
#include "ui/menubar.h"

namespace qz {
namespace {
std::string log;
std::map<RuntimeObject*, std::string> names;
std::map<std::string, std::function<void(RuntimeObject*)>> handlers;  // by event
std::string taken;                                                    // the view whose answer to everything is True

bool isAboutMenus;  // else EnableMenuItems, which comes often, isn't told

void Happens(RuntimeObject* self, const std::string& event) {
  log += (log.empty() ? "" : " ") + names[self] + "." + event;
  const auto handler = handlers[event];
  if (handler) handler(self);
}
uint8_t Answer(RuntimeObject* self, const std::string& event) {
  Happens(self, event);
  return !taken.empty() && names[self] == taken;
}
std::string At(const char* event, int32_t x, int32_t y) { return event + std::to_string(x) + "," + std::to_string(y); }
#define QZ_TOLD(hooks, event) On(hooks.event, [](RuntimeObject* self) { Happens(self, #event); })

class KeyPane : public SubPane {
 public:
  using SubPane::SubPane;
  bool AcceptFocus() const override { return true; }
};
RuntimeClass* FieldClass() {
  static RuntimeClass* const made = Subclass(
      "Field", RectControlClass(),
      {On(ControlHooks.CreatePane, MakePane<KeyPane>), QZ_TOLD(ControlHooks, Open), QZ_TOLD(ControlHooks, Close)});
  return made;
}

std::vector<HandledEvent> ViewHandlers() {
  return {QZ_TOLD(WindowHooks, Layout),
          QZ_TOLD(WindowHooks, CreateControls),
          QZ_TOLD(WindowHooks, Open),
          QZ_TOLD(WindowHooks, Close),
          QZ_TOLD(WindowHooks, Activate),
          QZ_TOLD(WindowHooks, Deactivate),
          QZ_TOLD(WindowHooks, Moved),
          QZ_TOLD(WindowHooks, Resized),
          QZ_TOLD(WindowHooks, SetupBindings),
          QZ_TOLD(WindowHooks, Resizing),
          On(WindowHooks.EnableMenuItems,
             [](RuntimeObject* self) {
               if (isAboutMenus) Happens(self, "EnableMenuItems");
             }),
          On(WindowHooks.ConstructContextualMenu,
             [](RuntimeObject* self, RuntimeObject*, int32_t, int32_t) { return Answer(self, "Construct"); }),
          On(WindowHooks.CancelClose, [](RuntimeObject* self, uint8_t) { return Answer(self, "CancelClose"); }),
          On(WindowHooks.KeyDown,
             [](RuntimeObject* self, stringStorage* key) { return Answer(self, std::string(Bytes(key))); }),
          On(WindowHooks.MouseDown,
             [](RuntimeObject* self, int32_t x, int32_t y) { return Answer(self, At("Down", x, y)); })};
}
RuntimeClass* FormClass() {
  static RuntimeClass* const made = [] {
    std::vector<HandledEvent> events = ViewHandlers();
    events.push_back(QZ_TOLD(ContainerControlHooks, GotFocus));
    events.push_back(QZ_TOLD(ContainerControlHooks, LostFocus));
    return Subclass("Form", ContainerControlClass(), events);
  }();
  return made;
}

class Containers : public ControlWindow {
 protected:
  void SetUp() override {
    static RuntimeClass* const windows = Subclass("FormWindow", WindowBaseClass(), ViewHandlers());
    handlers["Layout"] = [](RuntimeObject* self) {  // a form is 60 x 40
      if (ObjectIsa(self, ContainerControlClass())) WindowMove(self, 7, 9, 60, 40);
      WindowVisibleSetter(self, 0, 1);
    };
    Open(NewMemoryDisplay(400, 300), windows);
    names[window] = "window";
    log.clear();
  }
  void TearDown() override {
    handlers.clear();
    taken.clear();
    isAboutMenus = false;
    ControlWindow::TearDown();
    names.clear();
  }

  static Object Form(const char* name) {
    auto made = Object::Adopt(RuntimeNewObject(FormClass()));
    names[made.get()] = name;
    return made;
  }
  static Object AddField(RuntimeObject* view, const char* name, const Rect& place,
                         RuntimeClass* itsClass = FieldClass()) {
    auto made = Object::Adopt(WindowAllocateObject(view, itsClass));
    names[made.get()] = name;
    RuntimeControlMove(made.get(), place.left, place.top, place.right - place.left, place.bottom - place.top);
    ControlVisibleSetter(made.get(), 0, 1);
    controlEnabledSetter(made.get(), 0, 1);
    WindowAddControl(view, string(name).storage(), made.get());
    return made;
  }
  static std::string PlaceOf(RuntimeObject* view) {
    std::string place;
    for (intptr_t each = 0; each < 4; ++each) place += std::to_string(windowPosGetter(view, each)) + " ";
    return place;
  }
  static Rect BoundsOf(const Object& control) { return Instance<RuntimeControl>(control.get())->bounds; }
  static std::string Log() { return std::exchange(log, {}); }
};

TEST_F(Containers, StandWhereTheyWerePut) {
  struct {
    int32_t left, top, width, height;
    const char* want;
  } const cases[] = {{0, 0, -1, -1, "0 0 60 40 "}, {10, 20, 100, 50, "10 20 100 50 "}, {0, 0, 80, 30, "0 0 80 30 "}};
  for (const auto& each : cases) {
    const Object form = Form("form");
    EXPECT_EQ(PlaceOf(form.get()), "7 9 60 40 ") << "as it was designed";
    const Object field = AddField(form.get(), "field", {5, 6, 15, 26});
    EmbedWithin(form.get(), window, each.left, each.top, each.width, each.height);
    EXPECT_EQ(PlaceOf(form.get()), each.want);
    EXPECT_EQ(ctlPosGetter(field.get(), 0), 6);
    EXPECT_EQ(BoundsOf(field).left, each.left + 6);
    EXPECT_EQ(PaneOf(field.get())->Bounds(), BoundsOf(field));
    RuntimeCloseWindow(form.get());
    EXPECT_EQ(PlaceOf(form.get()), each.want) << "closed";
  }
}

TEST_F(Containers, CountFromTheirHost) {
  const Object outer = Form("outer"), inner = Form("inner");
  const Object field = AddField(inner.get(), "field", {1, 2, 11, 12});
  EmbedWithin(outer.get(), window, 10, 20, 100, 100);
  EmbedWithin(inner.get(), outer.get(), 3, 4, -1, -1);
  EXPECT_EQ(BoundsOf(field), (Rect{25, 15, 35, 25}));
  EXPECT_EQ(PlaceOf(inner.get()), "3 4 60 40 ");
  EXPECT_EQ(Object::Adopt(eWindowContainingWindowGettter(inner.get(), 0)).get(), outer.get());
  Log();
  windowPosSetter(outer.get(), 0, 30);
  EXPECT_EQ(Log(), "inner.Moved outer.Moved");
  const auto control = Object::Adopt(eWindowControlGetter(inner.get(), 0));
  RuntimeControlMove(control.get(), 6, 4, 70, 40);
  EXPECT_EQ(Log(), "inner.Moved inner.Resized");
  EXPECT_EQ(PlaceOf(inner.get()), "6 4 70 40 ");
  EXPECT_EQ(BoundsOf(field).left, 30 + 6 + 2);
  const Object late = AddField(inner.get(), "late", {0, 0, 10, 10});
  EXPECT_EQ(Log(), "late.Open");
  EXPECT_EQ(PaneOf(late.get())->Bounds().left, 36);
}

TEST_F(Containers, ComeWithWhatTheyWereDesignedFor) {
  const Object outer = Form("outer"), inner = Form("inner");
  const Object field = AddField(inner.get(), "field", {1, 2, 11, 12});
  WindowAddControl(outer.get(), string("Inner").storage(), inner.get());
  EXPECT_FALSE(PaneOf(field.get()));
  Log();
  EmbedWithin(outer.get(), window, 10, 20, -1, -1);
  EXPECT_EQ(Log(),
            "inner.SetupBindings outer.SetupBindings "
            "field.Open inner.Open inner.Activate inner.Resized outer.Open outer.Activate outer.Resized");
  EXPECT_EQ(BoundsOf(field).left, 10 + 7 + 2);

  RuntimeCloseWindow(window);
  EXPECT_EQ(Log(), "window.CancelClose field.Close inner.Close outer.Close window.Close");
  RuntimeShowAsWindow(window);
  ASSERT_TRUE(PaneOf(field.get()));
  EXPECT_EQ(PaneOf(field.get())->Bounds().left, 10 + 7 + 2);
  EXPECT_EQ(Log(), "inner.SetupBindings outer.SetupBindings window.SetupBindings") << "nothing opens twice";
}

TEST_F(Containers, LieWhereTheirDesignNamesAParent) {
  const Object form = Form("form");
  const auto plain = Object::Adopt(WindowAllocateObject(form.get(), FieldClass()));
  EXPECT_EQ(ctlPosGetter(plain.get(), 1), 0) << "where nobody has placed it";
  eWindowInitialParentSetter(form.get(), 0, string("pages").storage());
  eWindowTabPanelIndexSetter(form.get(), 0, 2);
  handlers["CreateControls"] = [&](RuntimeObject* self) {
    if (ObjectIsa(self, ContainerControlClass())) return;
    AddField(self, "Pages", {0, 0, 100, 100}, LookupObjectDefinition(PagePanelClass()));
    WindowAddControl(self, string("Form").storage(), form.get());
  };
  const auto other = Object::Adopt(RuntimeNewObject(window->runtimeClass));
  EXPECT_EQ(Object::Adopt(eWindowParentGetter(form.get(), 0)).get(), FindControl(other.get(), "Pages"));
  EXPECT_FALSE(PaneShowing(form.get())->IsShown());
  RuntimeCloseWindow(other.get());
}

TEST_F(Containers, ShowTheirOwnContextualMenus) {
  const Object form = Form("form");
  EmbedWithin(form.get(), window, 0, 0, -1, -1);
  for (Input::Kind kind : {Input::kMove, Input::kDown, Input::kUp})
    TheDisplay().Post({.kind = kind, .x = kLeft + 5, .y = kTop + 5, .button = 2});
  Log();
  Yield();
  EXPECT_EQ(Log(), "form.Down5,5 window.Down5,5 form.Construct window.Construct");
}

TEST_F(Containers, RefuseWhatCantHoldThem) {
  const Object outer = Form("outer"), inner = Form("inner"), closed = Form("closed");
  const Object field = AddField(inner.get(), "field", {1, 2, 11, 12});
  const auto loose = Object::Adopt(RuntimeNewObject(FieldClass()));
  auto embed = [&](const Object& host) { return [&] { EmbedWithin(outer.get(), host.get(), 1, 2, 3, 4); }; };
  EXPECT_EQ(Caught(embed(Object())), "NilObjectException");
  EXPECT_EQ(Caught(embed(outer)), "InvalidParentException");
  EXPECT_EQ(Caught(embed(closed)), "InvalidParentException");
  EXPECT_EQ(Caught([&] { EmbedWithinControl(outer.get(), loose.get(), 0, 0, -1, -1); }), "InvalidParentException");
  EXPECT_EQ(Caught([&] { EmbedWithinPanel(outer.get(), nullptr, 0, 0, 0, -1, -1); }), "NilObjectException");
  EXPECT_EQ(PlaceOf(outer.get()), "7 9 60 40 ");

  EmbedWithin(outer.get(), window, 10, 10, -1, -1);
  EmbedWithin(inner.get(), outer.get(), 0, 0, -1, -1);
  EXPECT_EQ(Caught(embed(inner)), "InvalidParentException");
  EXPECT_EQ(Caught([&] { EmbedWithinControl(outer.get(), field.get(), 0, 0, -1, -1); }), "InvalidParentException");
  const int32_t count = windowControlCountGetter(window, 0);
  EXPECT_EQ(Caught(embed(Object(window))), "");  // it is there already
  EXPECT_EQ(windowControlCountGetter(window, 0), count);
  EXPECT_EQ(PlaceOf(outer.get()), "10 10 60 40 ");
}

TEST_F(Containers, LieInControlsAndOnPages) {
  std::vector<Object> boxes;  // an array: all have one name
  for (int16_t left : {0, 100})
    boxes.push_back(AddField(window, "Box", {0, left, 90, static_cast<int16_t>(left + 90)},
                             LookupObjectDefinition(GroupBoxClass())));
  const Object form = Form("form");
  EmbedWithinControl(form.get(), boxes[1].get(), 5, 6, -1, -1);
  EXPECT_EQ(PlaceOf(form.get()), "105 6 60 40 ");
  EXPECT_EQ(Object::Adopt(eWindowParentGetter(form.get(), 0)).get(), boxes[1].get());
  const Object far = Form("far");
  EmbedWithinControl(far.get(), boxes[1].get(), INT32_MAX, 0, -1, -1);
  EXPECT_EQ(PlaceOf(far.get()), "32707 0 60 40 ") << "as far as a window reaches";
  controlEnabledSetter(boxes[1].get(), 0, 0);
  EXPECT_FALSE(PaneShowing(form.get())->IsEnabled());
  EXPECT_TRUE(eWindowEnabledGetter(form.get(), 0));

  const Object pages = AddField(window, "Pages", {50, 0, 150, 200}, LookupObjectDefinition(PagePanelClass()));
  Instance<PagePanelControl>(pages.get())->pageCount = 3;
  const Object last = Form("last"), current = Form("current");
  const Object field = AddField(last.get(), "field", {1, 2, 11, 12});
  EmbedWithinPanel(last.get(), pages.get(), 2, 0, 0, -1, -1);
  EmbedWithinControl(current.get(), pages.get(), 0, 0, -1, -1);
  constexpr auto kPage = offsetof(RuntimeControl, tabPanelIndex);
  EXPECT_EQ(eWindowIntPassThroughGetter(last.get(), kPage), 3);
  EXPECT_EQ(eWindowIntPassThroughGetter(current.get(), kPage), 1);
  EXPECT_FALSE(PaneOf(field.get())->IsShown());
  EXPECT_TRUE(PaneShowing(current.get())->IsShown());
  eWindowTabPanelIndexSetter(last.get(), 0, 1);
  EXPECT_TRUE(PaneOf(field.get())->IsShown());
  EXPECT_TRUE(PaneOf(field.get())->IsOrLiesIn(PaneShowing(last.get())));
}

TEST_F(Containers, HearKeysBeforeTheirWindow) {
  const Object first = Form("first"), second = Form("second"), apart = Form("apart");
  const Object field = AddField(apart.get(), "field", {1, 2, 11, 12});
  const Object elsewhere = AddField(window, "elsewhere", {100, 100, 110, 110});
  eWindowBoolPassThroughSetter(apart.get(), offsetof(CanvasControl, acceptFocus), 1);
  for (const Object& each : {first, second, apart}) EmbedWithin(each.get(), window, 0, 0, -1, -1);
  auto type = [&](uint32_t key, const char* text) {
    Log();
    TheDisplay().Post({.kind = Input::kKey, .key = key, .text = text});
    Yield();
    return Log();
  };
  RuntimeSetFocus(elsewhere.get());
  EXPECT_EQ(type('a', "a"), "second.a first.a window.a");
  EXPECT_EQ(type(0xE9, "é"), "second.é first.é window.é");
  RuntimeSetFocus(field.get());
  EXPECT_EQ(type('a', "a"), "apart.a second.a first.a window.a");
  taken = "first";
  EXPECT_EQ(type('a', "a"), "apart.a second.a first.a");
  WindowVisibleSetter(second.get(), 0, 0);
  EXPECT_EQ(type('a', "a"), "apart.a first.a");
  Log();
  formSetFocus(apart.get());
  EXPECT_EQ(Log(), "apart.GotFocus");
  formSetFocus(first.get());
  EXPECT_EQ(Log(), "") << "it takes none";
}

TEST_F(Containers, ServeMenus) {
  isAboutMenus = true;
  const auto item = Object::Adopt(CreateInstance(MenuItemClass()));
  RuntimeMenuItemNameSetter(item.get(), 0, string("Save").storage());
  const Object shared = Form("shared"), apart = Form("apart");
  const Object field = AddField(apart.get(), "field", {1, 2, 11, 12});
  eWindowBoolPassThroughSetter(apart.get(), offsetof(CanvasControl, acceptFocus), 1);
  for (const Object& each : {shared, apart}) EmbedWithin(each.get(), window, 0, 0, -1, -1);
  for (RuntimeObject* each : {shared.get(), apart.get(), window})
    WindowAddMenuHandler(each, string("Save").storage(),
                         reinterpret_cast<void*>(+[](RuntimeObject* self, int32_t) { return Answer(self, "Save"); }));
  auto click = [&] {
    Log();
    RuntimeMenuItemClick(item.get());
    return Log();
  };
  EXPECT_EQ(click(), "shared.Save window.Save");
  RuntimeSetFocus(field.get());
  EXPECT_EQ(click(), "apart.Save shared.Save window.Save");
  Log();
  EnableMenus();
  EXPECT_EQ(Log(), "apart.EnableMenuItems shared.EnableMenuItems window.EnableMenuItems");
  taken = "apart";
  EXPECT_EQ(click(), "apart.Save apart.EnableMenuItems shared.EnableMenuItems window.EnableMenuItems");
}

TEST_F(Containers, GetClicksThatTheirControlsDecline) {
  const Object form = Form("form");
  EmbedWithin(form.get(), window, 20, 30, 100, 80);
  windowHasBackColorSetter(form.get(), 0, 1);
  windowBackColorSetter(form.get(), 0, 0x123456);
  Yield();
  EXPECT_EQ(ColorAt(60, 60), 0x123456u);
  Log();
  PostClick(60, 60);
  Yield();
  EXPECT_EQ(Log(), "form.Down40,30 window.Down60,60");
  taken = "form";
  PostClick(60, 60);
  Yield();
  EXPECT_EQ(Log(), "form.Down40,30");
}

TEST_F(Containers, ClearToTheirOwnColor) {
  const Object form = Form("form");
  EmbedWithin(form.get(), window, 20, 30, 100, 80);
  windowHasBackColorSetter(form.get(), 0, 1);
  windowBackColorSetter(form.get(), 0, 0x123456);
  Yield();
  const auto graphics = Object::Adopt(windowGraphicsGetter(form.get(), 0));
  graphicsForeColorSetter(graphics.get(), 0, 0xFF0000);
  RuntimeGraphicsFillRect(graphics.get(), 0, 0, 50, 50);
  RuntimeGraphicsClearRect(graphics.get(), 0, 0, 50, 20);
  Yield();
  EXPECT_EQ(ColorAt(30, 40), 0x123456u);
  EXPECT_EQ(ColorAt(30, 60), 0xFF0000u);
}

TEST_F(Containers, FollowTheEdgesOfTheirWindow) {
  const Object form = Form("form");
  const Object field = AddField(form.get(), "field", {0, 0, 10, 60});
  for (const auto lock : {controlLockLeftSetter, controlLockRightSetter}) lock(field.get(), 0, 1);
  for (size_t lock : {offsetof(RuntimeControl, lockLeft), offsetof(RuntimeControl, lockRight)})
    eWindowBoolPassThroughSetter(form.get(), static_cast<intptr_t>(lock), 1);
  EmbedWithin(form.get(), window, 0, 0, 100, -1);
  EXPECT_EQ(ctlPosGetter(field.get(), 2), 100);
  Log();
  windowPosSetter(window, 2, 250);
  Yield();
  EXPECT_EQ(Log(), "form.Resized window.Resized");
  EXPECT_EQ(ctlPosGetter(field.get(), 2), 150);

  Post(Input::kDown, 500, 500);  // somebody drags the border
  Yield();
  Log();
  Window* shown = View(window)->window;
  SetWindowBounds(shown->Ref(), RectAt(kLeft, kTop, 270, 150));
  SystemEvent event(kWindowBoundsChanged, {});
  event.Set("attr"_type, uint32_t{kBoundsChangeSizeChanged});
  shown->HandleEvent(event);
  Yield();
  EXPECT_EQ(Log(), "form.Resizing window.Resizing");
  Post(Input::kUp, 500, 500);
  Yield();
  EXPECT_EQ(Log(), "form.Resized window.Resized");
}

TEST_F(Containers, MayCloseInEachOfTheirEvents) {
  for (const char* event : {"CreateControls", "Open", "Close", "Activate", "Moved", "Resized", "a", "Down5,5"}) {
    for (bool withWindow : {false, true}) {
      SCOPED_TRACE(event + std::string(withWindow ? " with its window" : ""));
      const auto before = handlers;
      handlers[event] = [&](RuntimeObject* self) {
        handlers[event] = nullptr;
        const RuntimeControl* control = AsControl(self);
        RuntimeCloseWindow(withWindow ? window : control ? control->window.get() : self);
      };
      {
        const Object form = Form("form");
        AddField(form.get(), "field", {1, 2, 11, 12});
        Caught([&] { EmbedWithin(form.get(), window, 0, 0, -1, -1); });
        windowPosSetter(form.get(), 0, 1);
        windowPosSetter(form.get(), 2, 50);
        PostKey('a');
        PostClick(5, 5);
        Yield();
        RuntimeCloseWindow(form.get());
        RuntimeCloseWindow(form.get());
      }
      handlers = before;
      RuntimeShowAsWindow(window);
      Yield();
    }
  }
}

TEST_F(Containers, CanBeShownAlone) {
  const Object form = Form("form");
  const Object field = AddField(form.get(), "field", {1, 2, 11, 12});
  Log();
  RuntimeShowAsWindow(form.get());
  EXPECT_EQ(Log(), "form.SetupBindings field.Open form.Open");
  EXPECT_EQ(PaneOf(field.get())->Bounds(), (Rect{1, 2, 11, 12}));
  EXPECT_NE(WindowHandleGetter(form.get(), 0), 0);
  RuntimeCloseWindow(form.get());
}

TEST_F(Containers, OutliveTheirWindow) {
  const Object form = Form("form"), inner = Form("inner");
  const Object field = AddField(inner.get(), "field", {1, 2, 11, 12});
  {
    const auto other = Object::Adopt(RuntimeNewObject(window->runtimeClass));
    EmbedWithin(form.get(), other.get(), 50, 60, 80, 70);
    EmbedWithin(inner.get(), form.get(), 10, 20, -1, -1);
    RuntimeCloseWindow(other.get());
  }
  EXPECT_EQ(PlaceOf(form.get()), "50 60 80 70 ");
  RuntimeShowAsWindow(form.get());
  EXPECT_EQ(windowPosGetter(form.get(), 2), 80);
  ASSERT_TRUE(PaneOf(field.get()));
  EXPECT_EQ(PaneOf(field.get())->Bounds(), RectAt(10 + 2, 20 + 1, 10, 10));
  RuntimeCloseWindow(form.get());
}

TEST_F(Containers, DontOpenOnceClosed) {
  const Object form = Form("form");
  AddField(form.get(), "field", {1, 2, 11, 12});
  handlers["Open"] = [&](RuntimeObject*) { RuntimeCloseWindow(form.get()); };
  Log();
  EmbedWithin(form.get(), window, 0, 0, -1, -1);
  EXPECT_EQ(Log(), "form.SetupBindings field.Open field.Close form.Close");
}

TEST_F(Containers, CloseQuicklyAmongMany) {  // as the rows of a list that is filled anew
  std::vector<Object> forms;
  while (forms.size() < 6000) {
    forms.push_back(Form("form"));
    EmbedWithin(forms.back().get(), window, 0, 0, -1, -1);
  }
  const auto begun = Clock::Now();
  for (const Object& each : forms) RuntimeCloseWindow(each.get());
  EXPECT_LT(Clock::Now() - begun, std::chrono::seconds(2)) << "far more than it takes with the sanitizers";
  EXPECT_EQ(windowControlCountGetter(window, 0), 0);
}

TEST_F(Containers, KeepNothingAlive) {
  for (bool isEmbedded : {false, true}) {
    WeakReference form, control;
    {
      const Object made = Form("form");
      form = WeakReference(made.get());
      control = WeakReference(Object::Adopt(eWindowControlGetter(made.get(), 0)).get());
      if (isEmbedded) EmbedWithin(made.get(), window, 0, 0, -1, -1);
    }
    EXPECT_EQ(static_cast<bool>(form), isEmbedded);
    if (isEmbedded) RuntimeCloseWindow(form.get());
    EXPECT_FALSE(form);
    EXPECT_FALSE(control);
  }
}
}  // namespace
}  // namespace qz
