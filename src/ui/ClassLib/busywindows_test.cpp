// Windows and controls whose handlers do at random what applications do at the worst moment: close, hide, move, refresh
// and release any of them, show one within another, let events through, raise, leave it to a thread and kill that. The
// user clicks, drags and types meanwhile.
// QZ_SEED=<number> repeats one run.
#include <gtest/gtest.h>

#include <map>
#include <random>
#include <string>

#include "controls/ContainerControl.h"
#include "platform/display/Display.h"
#include "qzruntime/application/RuntimeMain.h"
#include "qzruntime/application/yielding.h"
#include "qzruntime/controls/ContainerControl.h"
#include "qzruntime/controls/RuntimeControl.h"
#include "qzruntime/runtime/ClassLib/RuntimeThread.h"
#include "qzruntime/ui/ClassLib/RuntimeWindow.h"
#include "qzruntime/ui/DragItem.h"
#include "qzruntime/ui/application.h"
#include "runtime/ObjectModel/ExceptionClasses.h"
#include "runtime/backgroundTask.h"
#include "support/Caught.h"
#include "support/InChild.h"
#include "support/MakePane.h"
#include "support/Subclass.h"
#include "support/Threads.h"
#include "ui/ClassLib/CommonRunView.h"
#include "ui/application.h"
#include "ui/eventLayer.h"

namespace qz {
namespace {
// RunPasses posts random input to an in-memory display and lets events through. The hooks of the
// windows, controls and containers made here pass what they hear to Handle, which may call
// DoAnything, and that closes, releases, opens or lets events through again while the first
// handler is still at work. The four lists are how these functions reach each other's objects, and
// all choices come from one generator, so a seed decides them. At the end the handlers are
// silenced, everything is taken down, and the run checks that no window is left and that the
// listed events did occur.
constexpr size_t kWindows = 8;
// kDeepest bounds how many handlers may be at work within one another. A handler that lets events
// through can set off the next one, so without a bound the nesting could use up the stack.
constexpr int kPasses = 1500, kDeepest = 10;

// Each random choice draws from here in turn. One draw more or less, even in a branch that seems
// not to matter, changes all that follows it under the same seed.
std::mt19937 numbers;
// Gives 0 to below - 1. below must not be 0, as that would be a division by zero, so callers with
// a list test it for emptiness first.
int Random(size_t below) { return static_cast<int>(numbers() % below); }

// Each entry is a reference that keeps its object alive. Closing a window leaves it in the list,
// so later choices can fall on closed ones; entries go through Release or at the end of RunPasses.
std::vector<Object> windows, controls, containers, threads;  // that the application holds; many are closed
// How often Handle was entered, by the name it was given. Hooks that share Answer or Hear are
// counted together under "answered" and "heard".
std::map<std::string, int> calls;
// Shared by handlers on whatever thread. RunPasses sets it to kDeepest when it winds down, after
// which Handle still counts but does nothing more.
int depth;

// The copy it returns holds a reference of its own, so the object outlives a change to the list
// while the caller works with it. From an empty list comes an empty Object, which callers have to
// expect.
Object Any(const std::vector<Object>& objects) {
  return objects.empty() ? Object() : objects[static_cast<size_t>(Random(objects.size()))];
}

void DoAnything(RuntimeObject* window);

void Handle(const char* event, RuntimeObject* self) {
  ++calls[event];
  // The count above stands even if nothing follows. Below the bound, one call in two goes on to do
  // something.
  if (depth >= kDeepest || Random(2)) return;
  ++depth;
  RuntimeControl* control = AsControl(self);
  // A control acts on the window it is in, anything else on itself. The reference is needed
  // because DoAnything may drop the last other one while it still uses the window. A control
  // without a window passes null, and DoAnything then picks one.
  const Object window(control ? control->window.get() : self);
  DoAnything(window.get());
  --depth;
}
// A macro, because the event's name serves both as the hook and, as text, as the key in calls:
// QZ_BUSY(WindowHooks, Moved) is counted as "Moved", which RunPasses looks up.
#define QZ_BUSY(hooks, event) On(hooks.event, [](RuntimeObject* self) { Handle(#event, self); })

// Takes whatever arguments follow self, so one function fits events of different signatures, of
// the mouse wheel as well as of a key.
template <class... Arguments>
uint8_t Answer(RuntimeObject* self, Arguments...) {  // whether it has dealt with the event
  Handle("answered", self);
  return Random(2) != 0;
}
template <class... Arguments>
void Hear(RuntimeObject* self, Arguments...) {
  Handle("heard", self);
}

// It takes the focus and the mouse, and its own code does the worst too.
class BusyPane : public SubPane {
 public:
  using SubPane::SubPane;
  bool HoldsOthers() const override { return true; }
  bool AcceptFocus() const override { return true; }
  void GainedFocus() override { Do("GainedFocus"); }
  void LostFocus() override { Do("LostFocus"); }
  bool HandleClick(int, int, int) override {
    // Captured before Do, so that what Do closes, hides or releases meets a pane that has the
    // mouse.
    CaptureMouse(this);
    Do("HandleClick");
    return true;
  }
  void HandleMouseDrag(int, int) override { Do("HandleMouseDrag"); }
  void HandleMouseUp(int, int) override { Do("HandleMouseUp"); }
  bool HandleKeyPress(char, int, int) override {
    Do("HandleKeyPress");
    return Random(3) == 0;
  }

 private:
  // Acts for a window picked from the list, not for the pane's own, and so reaches across windows.
  // With no window in the list the event isn't even counted.
  void Do(const char* event) {
    const Object window = Any(windows);
    if (window.get()) Handle(event, window.get());
  }
};

// Like Answer, but with a yes in one call of eight. Refusals must stay rare enough for some drags
// to end in DropObject, which RunPasses expects to see.
template <class... Arguments>
uint8_t MayRefuse(RuntimeObject* self, Arguments...) {
  Handle("asked", self);
  return Random(8) == 0;
}
// What a window or a control hears of drags.
template <class Hooks>
std::vector<HandledEvent> WithDrags(const Hooks& hooks, std::vector<HandledEvent> others) {
  // Windows and controls have separate hook tables with the same names for these events, which is
  // why the table is a template parameter.
  others.insert(others.end(), {On(hooks.DragEnter, MayRefuse), On(hooks.DragOver, MayRefuse), On(hooks.DragExit, Hear),
                               On(hooks.DropObject,
                                  [](RuntimeObject* self, RuntimeObject*, int32_t) { Handle("DropObject", self); })});
  return others;
}

// The top left corner lies within the display of 400 by 300, but the rest may reach beyond it:
// with a size of 300 the width is 10 to 309, and the left edge may be at 399.
Rect AnyPlace(int size) { return RectAt(Random(400), Random(300), 10 + Random(size), 10 + Random(size)); }

void AddControl(RuntimeObject* window) {
  // Made at the first call and shared by all controls after it.
  static RuntimeClass* const itsClass =
      Subclass("Stamp", RectControlClass(),
               WithDrags(ComponentHooks,
                         {On(ControlHooks.CreatePane, MakePane<BusyPane>), On(ComponentHooks.MouseMove, Hear),
                          On(ComponentHooks.MouseWheel, Answer), On(ComponentHooks.ConstructContextualMenu, Answer),
                          QZ_BUSY(ControlHooks, Open), QZ_BUSY(ControlHooks, Close),
                          QZ_BUSY(ComponentHooks, MouseEnter), QZ_BUSY(ComponentHooks, MouseExit)}));
  auto made = Object::Adopt(WindowAllocateObject(window, itsClass));
  auto* control = Instance<RuntimeControl>(made.get());
  control->bounds = AnyPlace(200);
  control->visible = control->enabled = 1;
  // Detach hands the string's reference to the control, whose field owns it from then on.
  control->helpTag = string("Help").Detach();
  control->lockRight = control->lockBottom = Random(2) != 0;
  // Listed before it joins the window, so a handler that runs meanwhile can already pick or
  // release it. made keeps it alive until this function ends.
  controls.push_back(made);
  WindowAddControl(window, string("Stamp").storage(), made.get());
  if (Random(2)) controlAcceptTextDrop(made.get());
}

// Serves windows and containers alike.
void LayOut(RuntimeObject* self) {
  WindowVisibleSetter(self, 0, Random(4) != 0);
  const Rect place = AnyPlace(300);
  // AnyPlace gives edges while WindowMove wants a width and a height: left 50 and right 200 make a
  // width of 150.
  WindowMove(self, place.left, place.top, place.right - place.left, place.bottom - place.top);
  // Random(12) can give 0 as well, so frame 0 comes up in 13 cases of 24.
  windowFrameSetter(self, 0, Random(2) ? 0 : Random(12));  // a modal one leaves the others without input
  windowHasBackColorSetter(self, 0, Random(2) != 0);
}
void CreateControls(RuntimeObject* self) {
  // Runs none to three times, as i-- tests the value before it lowers it.
  for (int i = Random(4); i--;) AddControl(self);
  Handle("CreateControls", self);
}
uint8_t CancelClose(RuntimeObject* self, uint8_t) {
  Handle("CancelClose", self);
  // One close in eight is refused, and that after Handle, which may itself have closed or released
  // the window being asked about.
  return Random(8) == 0;
}

void OpenWindow() {
  static RuntimeClass* const itsClass = Subclass(
      "Letter", WindowBaseClass(),
      WithDrags(WindowHooks, {On(WindowHooks.Layout, LayOut),
                              On(WindowHooks.CreateControls, CreateControls),
                              On(WindowHooks.CancelClose, CancelClose),
                              On(WindowHooks.Paint, [](RuntimeObject* self, RuntimeObject*) { Handle("Paint", self); }),
                              On(WindowHooks.MouseDown, Answer),
                              On(WindowHooks.MouseDrag, Hear),
                              On(WindowHooks.MouseUp, Hear),
                              On(WindowHooks.MouseMove, Hear),
                              On(WindowHooks.MouseWheel, Answer),
                              On(WindowHooks.ConstructContextualMenu, Answer),
                              On(WindowHooks.KeyDown, Answer),
                              QZ_BUSY(WindowHooks, MouseEnter),
                              QZ_BUSY(WindowHooks, MouseExit),
                              QZ_BUSY(WindowHooks, Maximize),
                              QZ_BUSY(WindowHooks, SetupBindings),
                              QZ_BUSY(WindowHooks, Open),
                              QZ_BUSY(WindowHooks, Close),
                              QZ_BUSY(WindowHooks, Moved),
                              QZ_BUSY(WindowHooks, Resized),
                              QZ_BUSY(WindowHooks, Activate),
                              QZ_BUSY(WindowHooks, Deactivate),
                              QZ_BUSY(WindowHooks, Minimize),
                              QZ_BUSY(WindowHooks, Restore)}));
  auto made = Object::Adopt(RuntimeNewObject(itsClass));
  // Listed before the constructor runs. If a handler raises while the window opens, the window is
  // in the list nonetheless, and the loop in RunPasses that fills up the list gets on.
  windows.push_back(made);
  WindowDefaultConstructor(made.get());
  formAcceptTextDrop(made.get());
}

void DragText(RuntimeObject* window) {
  const Object item = Object::Adopt(formNewDragItem(window, 0, 0, 10, 10));
  if (!item) return;
  dragItemTextSetter(item.get(), 0, string("words").storage());
  DragItemDrag(item.get());
}

// In the window, or in a container or control there.
void OpenContainer(RuntimeObject* window) {
  static RuntimeClass* const itsClass =
      Subclass("Group", ContainerControlClass(),
               {On(WindowHooks.Layout, LayOut), On(WindowHooks.CreateControls, CreateControls),
                On(WindowHooks.KeyDown, Answer), On(WindowHooks.MouseDown, Answer), QZ_BUSY(WindowHooks, Open),
                QZ_BUSY(WindowHooks, Close), QZ_BUSY(WindowHooks, Moved), QZ_BUSY(WindowHooks, Resized),
                QZ_BUSY(WindowHooks, Activate), QZ_BUSY(WindowHooks, Deactivate),
                QZ_BUSY(ContainerControlHooks, GotFocus), QZ_BUSY(ContainerControlHooks, LostFocus)});
  const auto made = Object::Adopt(WindowAllocateObject(window, itsClass));
  containers.push_back(made);
  // The new container is in the list by now, so it may be picked as its own host. The control is
  // empty when there are none, and either may belong to another window or to one that is closed.
  const Object host = Any(containers), control = Any(controls);
  // The property is named by its offset within CanvasControl. A coin decides whether this
  // container takes the focus.
  eWindowBoolPassThroughSetter(made.get(), offsetof(CanvasControl, acceptFocus), Random(2) != 0);
  switch (Random(4)) {
    case 0:
      return WindowAddControl(window, string("Group").storage(), made.get());
    case 1:
      return EmbedWithin(made.get(), host.get(), 10, 10, Random(200), -1);
    case 2:
      return EmbedWithinControl(made.get(), control.get(), 5, 5, -1, Random(200));
    default:
      return EmbedWithin(made.get(), window, Random(200), Random(200), -1, -1);
  }
}

// Drops one reference at random. The last entry moves into the gap, so the order isn't kept:
// releasing the second of four puts the fourth in its place.
void Release(std::vector<Object>& objects) {
  if (objects.empty()) return;
  std::swap(objects[static_cast<size_t>(Random(objects.size()))], objects.back());
  const Object last = std::move(objects.back());  // its destructor may change the list
  objects.pop_back();
}

// With the window whose handler this is, or any other.
void DoAnything(RuntimeObject* own) {
  if (Random(20) == 0) return void(RaiseOutOfBounds());
  // At most six thread objects are kept: the list is cut to five before the new one is added.
  if (Random(20) == 0) {
    while (threads.size() > 5) Release(threads);
    // The thread holds the window itself, as it may run long after this handler has returned and
    // others have let go. Without a window it picks one when it runs. Caught keeps what DoAnything
    // raises from leaving the thread.
    threads.push_back(NewThread([held = Object(own)] { Caught([&] { DoAnything(held.get()); }); }));
    return threadRun(threads.back().get());
  }
  // The one picked may have ended already, or be the very thread that runs this.
  if (Random(20) == 0 && !threads.empty()) return ThreadKill(Any(threads).get());
  const Object container = Any(containers);
  // other is a container in one case of four, if there is one, and else a window. held is the
  // handler's own window half of the time: of eight calls with one, about four act on it, three on
  // a listed window and one on a container. held also keeps it alive through the call below.
  const Object other = Random(4) || !container ? Any(windows) : container, held(own && Random(2) ? own : other.get());
  RuntimeObject* window = held.get();
  if (!window) return;
  // 0 to 18 are spelled out and 19 to 21 fall to the default, so three in 22 let events through.
  // Closing and opening a container have two each.
  switch (Random(22)) {
    case 0:
    case 1:
      return RuntimeCloseWindow(window);
    case 2:
      return Release(windows);
    case 3:
      return Release(controls);
    case 4:
      // The value may be 0, and so a window may be asked to have no width or height.
      return windowPosSetter(window, Random(4), Random(400));
    case 5:
      return RuntimeShowWindow(window);
    case 6:
      return RuntimeHideWindow(window);
    case 7:
      // other may be the window itself, closed, or shown within this one already.
      return RuntimeShowWithinWindow(window, other.get(), Random(5) - 1);
    case 8:
      return RuntimeShowAsWindow(window);
    case 9:
      return formRefresh(window, 1);
    case 10:
      return windowFullScreenSetter(window, 0, Random(2) != 0);
    case 11:
      return Random(2) ? WindowMinimize(window) : WindowRestore(window);
    case 12:
      return AddControl(window);
    case 13:
      // The control may be empty, or one of another window.
      return WindowFocusSetter(window, 0, Any(controls).get());
    case 14:
      // The runtime object outlives its platform window, and the pointer is null when that has
      // gone.
      if (View(window)->window) View(window)->window->CloseWindowLater();
      return;
    case 15:
      return windowFrameSetter(window, 0, Random(2) ? 0 : Random(12));
    case 16:
    case 17:
      return OpenContainer(window);
    case 18:
      return DragText(window);
    default:
      RuntimeDoEvents(nullptr, -1);
  }
}

void PostAnything() {
  // Repeats are weights: of 17 entries four are drops and two each are presses, releases and drags
  // over.
  constexpr Input::Kind kKinds[] = {
      Input::kDown,      Input::kDown, Input::kUp,       Input::kUp,      Input::kMove,     Input::kWheel,
      Input::kKey,       Input::kText, Input::kCloseBox, Input::kZoomBox, Input::kDragOver, Input::kDragOver,
      Input::kDragLeave, Input::kDrop, Input::kDrop,     Input::kDrop,    Input::kDrop};
  // Keys with the text they produce. The last two have text of more than one byte, and the very
  // last has no key code at all.
  struct {
    uint32_t key;
    const char* text;
  } constexpr kKeys[] = {{'a', "a"}, {0xFF09, "\t"}, {0xFF0D, "\r"}, {0xFF1B, "\x1B"}, {0xE9, "é"}, {0, "😀"}};
  // Keeping it lets a press and a release fall on the same spot, which makes a click. A Point has
  // its vertical part first, hence 300 before 400.
  static Point place;  // where the last one was, half of the time
  if (Random(2)) place = {ToCoordinate(Random(300)), ToCoordinate(Random(400))};
  const auto& [key, text] = kKeys[Random(std::size(kKeys))];
  const Input::Kind kind = kKinds[Random(std::size(kKinds))];
  if (kind == Input::kDrop)  // nothing is dropped while a button is down
    for (int button = 1; button <= 3; ++button)
      OpenedDisplay()->Post({.kind = Input::kUp, .x = place.h, .y = place.v, .button = button});
  // All fields are filled whatever the kind, so input also carries values that don't belong to it.
  // held is empty in three cases of four, else a single bit from 1 to 16.
  OpenedDisplay()->Post({.kind = kind,
                         .x = place.h,
                         .y = place.v,
                         .button = 1 + Random(3),
                         .wheelX = Random(3) - 1,
                         .wheelY = Random(3) - 1,
                         .held = Random(4) ? 0u : 1u << Random(5),
                         .key = key,
                         .text = text});
}

void RunPasses(uint32_t seed) {
  numbers.seed(seed);
  RuntimeInit();
  SetDisplay(NewMemoryDisplay(400, 300));
  // Gives the drops that PostAnything posts some text to deliver.
  OpenedDisplay()->SetClipboard({{"text/plain", "words"}}, Exchange::kDrag);
  // Answering 1 marks an exception as dealt with, so that one raised in a handler doesn't end the
  // program.
  RuntimeClass* itsClass =
      Subclass("App", ApplicationClass(),
               {On(ApplicationHooks.UnhandledException, [](RuntimeObject*, RuntimeObject*) -> uint8_t { return 1; })});
  RuntimeRegisterAppObject(Object::Adopt(RuntimeNewObject(itsClass)).get());
  for (int pass = 0; pass < kPasses; ++pass) {
    // The lists are brought to size next. Closed windows count among the eight, so a new one opens
    // when Release has taken another out, not when one was closed.
    if (pass % 100 == 0) FireCloseEvents();  // else a modal window that nobody knows any more keeps all input away
    while (windows.size() < kWindows) Caught(OpenWindow);
    while (controls.size() > 50) Release(controls);
    while (containers.size() > 10) Release(containers);
    PostAnything();
    // A third of the passes also act outside any handler, with null so that the window is picked.
    // What is raised ends this pass at most.
    Caught([] {
      if (Random(3) == 0) DoAnything(nullptr);
      RuntimeDoEvents(nullptr, -1);
    });
  }
  // From here on handlers only count. Otherwise they would open new windows while the old ones are
  // taken down.
  depth = kDeepest;
  // Over a copy, since a thread that gets to run meanwhile may still add to the list or release
  // from it.
  for (const Object& each : std::vector(threads)) ThreadKill(each.get());
  while (DebuggerThreadCount()) RuntimeDoEvents(nullptr, 1);
  threads.clear();
  controls.clear();
  containers.clear();
  FireCloseEvents();
  RuntimeDoEvents(nullptr, -1);  // the last drops are delivered
  EXPECT_EQ(CountWindows(), 0);
  // One reference is the list's own. A higher count means that something else still holds a window
  // that was closed.
  for (const Object& each : windows) EXPECT_EQ(each.get()->referenceCount, 1);
  windows.clear();
  EXPECT_EQ(Window::All().size(), 0u);
  // Guards against a run that passes because nothing happened. Changed weights or hooks must still
  // let each of these occur in kPasses passes.
  for (const char* each : {"CreateControls", "SetupBindings", "Open", "Close", "Moved", "Resized", "Activate",
                           "Deactivate", "CancelClose", "Paint", "GainedFocus", "heard", "answered", "DropObject"})
    EXPECT_GT(calls[each], 0) << each;
}

TEST(BusyWindows, BreakNothing) { RunSeeds(RunPasses); }
}  // namespace
}  // namespace qz
