/*
 * Keeps the list of items that the application gives a toolbar, and shows the buttons among them
 * in a strip of its window. The list belongs to the runtime object and outlasts the pane; a
 * ToolbarImp makes a new strip item for each button when the control gets a window. Changes go
 * into the list first and then to the pane, while clicks, hovering and the user's rearranging come
 * back through functions that the pane leaves in the strip. An item doesn't know its toolbars, so
 * its setters go through a shared list of toolbars to show the change.
 */
#include "controls/RuntimeToolbar.h"

#include <algorithm>
#include <utility>
#include <vector>

#include "graphics/runPicture.h"
#include "platform/toolbox/Menus.h"
#include "platform/toolbox/ThemeToolbar.h"
#include "qzruntime/controls/RuntimeToolbar.h"
#include "strings/captions.h"
#include "ui/ClassLib/placement.h"
#include "ui/helptags.h"

namespace qz {
namespace {
struct ToolItem {
  RuntimeObject object;
  uint8_t enabled;
  stringStorage *helpTag, *name;
};
struct ToolButton {
  ToolItem item;
  stringStorage* caption;
  RuntimeObject* icon;  // counted, as are the texts
  int32_t style;
  uint8_t pushed;
};
ToolButton& Button(RuntimeObject* button) { return *Instance<ToolButton>(button); }

// One place in the list. A button may stand in several places, each with its own shown, so entries
// are told apart by that pointer and not by the item.
struct Entry {
  Object item;
  HIToolbarItemRef shown{};  // null: it isn't a button, or the toolbar has no pane
};
struct ToolbarControl {
  RuntimeControl control;
  std::vector<Entry>* items;
};
std::vector<Entry>& Items(RuntimeObject* toolbar) { return *Instance<ToolbarControl>(toolbar)->items; }

// All that have had a pane: they are told when an item changes.
std::vector<RuntimeObject*>& Toolbars() {
  // Never deleted, so that a toolbar finalized while the program exits still finds it. The
  // pointers aren't counted: ToolbarFinalizer takes its own out.
  static auto& toolbars = *new std::vector<RuntimeObject*>;
  return toolbars;
}

std::string ToUTF8(const string& text) { return std::string(text.GetUTF8String().Bytes()); }

constexpr Rect kNowhere{-1, -1, -1, -1};

// All toolbars count their buttons together. One that has changed is another one, unless it has only been pushed.
std::string NewIdentifier(const ToolButton& button) {
  // A separator takes no number: a button, a separator and a button get, say, 7, the fixed
  // identifier and 8.
  static uint32_t count = 0;
  if (button.style == kToolStyleSeparator) return kHIToolbarSeparatorIdentifier;
  return "com.kovasoftware.mintaro.genericToolItem" + std::to_string(count++);
}

// It takes no room in the window: the strip that it fills lies outside the content.
class ToolbarImp final : public SubPane {
 public:
  ToolbarImp(RuntimeObject* toolbar, Window* window);
  // The strip is shared with the window and can outlive this pane. Its functions hold this, so
  // they are cleared here together with its items.
  ~ToolbarImp() override { *strip_ = {}; }

  void Show(size_t index);  // a new entry of the list
  void Hide(const Entry& entry);
  void ShowChange(const Entry& entry, bool isAnother);

  void MovePane(const Rect&) override {}
  void EnablePane(bool enable) override;
  void Close() override;

 protected:
  void VisibilityChanged(bool visible) override;

 private:
  void Fill(const Entry& entry) const;
  void Perform(const HIToolbarItemRef& shown);
  void FollowUser();
  void Explain(const HIToolbarItemRef& shown);

  RuntimeObject* const toolbar_;  // which has this pane
  const HIToolbarRef strip_ = std::make_shared<HIToolbar>();
};

ToolbarImp* PaneIn(RuntimeObject* toolbar) { return PaneOf<ToolbarImp>(toolbar); }

ToolbarImp::ToolbarImp(RuntimeObject* toolbar, Window* window) : SubPane(window, 0, kNowhere), toolbar_(toolbar) {
  // Asked anew at each call: the pane may be disabled, or have lost its window, long after the
  // strip was made.
  strip_->isUsable = [this] { return IsEnabled() && GetWindow() && GetWindow()->TakesInput(); };
  strip_->perform = [this](const HIToolbarItemRef& shown) { Perform(shown); };
  strip_->hover = [this](const HIToolbarItemRef& shown) { Explain(shown); };
  strip_->layoutChanged = [this] { FollowUser(); };
  SetWindowToolbar(window->Ref(), strip_);
  ShowHideWindowToolbar(window->Ref(), true);
  // The window was placed without it: its title bar stays in reach.
  const int above = theme::kToolbarHeight + (Window::ShowsMenus(window->GetType()) ? MenuStripHeight() : 0);
  const Rect place = window->Place(), held = ConstrainRectToAvoidDockEtc(place, Constraint::kMove, above);
  // Only downwards, and only by what is lacking: with a top of 10 that is held at 40, the window
  // moves by 30. One whose extent isn't normal stays put.
  if (held.top > place.top && window->GetExtent().IsNormal())
    window->PlaceWindow(OffsetRect(place, 0, held.top - place.top));
}

// Takes off the strip only if the window still has this one, since another toolbar's pane may have
// set its own meanwhile.
void ToolbarImp::Close() {
  if (Window* window = IsClosing() ? nullptr : GetWindow(); window && GetWindowToolbar(window->Ref()) == strip_)
    SetWindowToolbar(window->Ref(), nullptr);
  SubPane::Close();
}

void ToolbarImp::VisibilityChanged(bool visible) {
  SubPane::VisibilityChanged(visible);
  if (strip_->window) ShowHideWindowToolbar(strip_->window, visible);
}

// A button is enabled only if its toolbar is too, so each one shown is filled again before a
// single redraw.
void ToolbarImp::EnablePane(bool enable) {
  SubPane::EnablePane(enable);
  for (const Entry& each : Items(toolbar_))
    if (each.shown) Fill(each);
  DrawToolbar(strip_);
}

// Writes the button's state through the shared pointer, so the strip has it without the item being
// put in again. All but the identifier is replaced. A pushed state shows only on a toggle button.
void ToolbarImp::Fill(const Entry& entry) const {
  const ToolButton& button = Button(entry.item.get());
  // This reference goes into the closure and so into the strip item: the picture lives at least
  // until the item is filled again or dropped. Its contents are fetched at each call, not here.
  const Object icon(button.icon);
  auto image = [icon]() -> CGImageRef {
    const PictureContents contents = ContentsOf(icon.get());
    return contents.pixels ? contents.pixels->Image(contents.whiteIsTransparent) : nullptr;
  };
  *entry.shown = {.identifier = entry.shown->identifier,
                  .label = ToUTF8(StripAmpersand(string(button.caption))),
                  .help = ToUTF8(string(button.item.helpTag)),
                  .image = icon ? std::function(image) : nullptr,
                  .isSeparator = button.style == kToolStyleSeparator,
                  .enabled = button.item.enabled && IsEnabled(),
                  .isOn = button.style == kToolStyleToggleButton && button.pushed};
}

void ToolbarImp::Show(size_t index) {
  std::vector<Entry>& items = Items(toolbar_);
  if (!ObjectIsa(items[index].item.get(), ToolButtonClass())) return;
  items[index].shown =
      std::make_shared<HIToolbarItem>(HIToolbarItem{.identifier = NewIdentifier(Button(items[index].item.get()))});
  Fill(items[index]);
  // The strip's index counts only what is shown. For a d put at 2 in a, x, d, b, c, where x is no
  // button, just a comes before, so d goes to 1.
  const auto before = std::count_if(items.begin(), items.begin() + static_cast<ptrdiff_t>(index),
                                    [](const Entry& each) { return each.shown != nullptr; });
  HIToolbarInsertItemAtIndex(strip_, items[index].shown, static_cast<size_t>(before));
}
// The entry has already left the list. Looking for its strip item, not its button, takes off the
// right one where the same button stands twice.
void ToolbarImp::Hide(const Entry& entry) {
  const auto found = std::ranges::find(strip_->items, entry.shown);
  HIToolbarRemoveItemAtIndex(strip_, static_cast<size_t>(found - strip_->items.begin()));
}
void ToolbarImp::ShowChange(const Entry& entry, bool isAnother) {
  if (!entry.shown) return;
  if (isAnother) entry.shown->identifier = NewIdentifier(Button(entry.item.get()));
  Fill(entry);
  DrawToolbar(strip_);
}

void ToolbarImp::Perform(const HIToolbarItemRef& shown) {
  const std::vector<Entry>& items = Items(toolbar_);
  const auto found = std::ranges::find(items, shown, &Entry::shown);
  if (found == items.end()) return;
  // A counted reference: the handler may remove the button from the list, and the iterator isn't
  // used from here on.
  const Object item = found->item;
  if (Button(item.get()).style == kToolStyleToggleButton)
    ToolButtonPushedSetter(item.get(), 0, !Button(item.get()).pushed);
  // Last, because the handler may close the toolbar and with it this pane.
  ToolbarHooks.Action.Fire(toolbar_, item.get());
}

// The buttons change places among themselves; what isn't shown stays where it is.
void ToolbarImp::FollowUser() {
  // Needs the strip to hold just the entries that are shown. From a, x, b, c and a strip of b, c,
  // a comes b, x, c, a. The copy is needed because entries are overwritten while later ones are
  // still looked up.
  std::vector<Entry>& items = Items(toolbar_);
  std::vector<Entry> before = items;
  auto next = strip_->items.begin();
  for (Entry& each : items)
    if (each.shown) each = *std::ranges::find(before, *next++, &Entry::shown);
}

// The pane's one help tag stands for whichever button is under the mouse. Null, like a button
// without help, gives an empty text, which takes the balloon away.
void ToolbarImp::Explain(const HIToolbarItemRef& shown) {
  const string help(shown ? std::string_view(shown->help) : std::string_view(), kUTF8);
  if (help.CompareWithCase(HelpTag()) != 0) SetHelpTag(help);
  ShowBalloonHelp(help.empty() ? nullptr : this);
}

// Goes on after a match, since an item may stand in several toolbars or twice in one. Toolbars
// whose pane has gone remain in the list and are passed over.
void UpdateToolbars(RuntimeObject* item, bool isAnother = true) {
  for (RuntimeObject* toolbar : Toolbars()) {
    if (!PaneIn(toolbar)) continue;
    for (const Entry& each : Items(toolbar))
      if (each.item.get() == item) PaneIn(toolbar)->ShowChange(each, isAnother);
  }
}
}  // namespace

// ---- Toolbars ----

ObjectDefinition* ToolbarClass() {
  static ObjectDefinition* const definition =
      Define({.name = "Toolbar",
              .super = RectControlClass(),
              .objectSize = sizeof(ToolbarControl),
              .initializer = Code<ToolbarInitializer>(),
              .finalizer = Code<ToolbarFinalizer>(),
              .methods = {Method<ToolbarAppendItem>("Append(item As ToolItem)"),
                          Method<ToolbarItemCount>("Count() As Integer"),
                          Method<ToolbarInsertItem>("Insert(zeroBasedIndex As Integer, item As ToolItem)"),
                          Method<ToolbarGetItem>("Item(zeroBasedIndex As Integer) As ToolItem"),
                          Method<ToolbarRemoveItem>("Remove(zeroBasedIndex As Integer)")},
              .events = Events(ToolbarHooks),
              .handlers = {Handler<ToolbarCreatePane>(ControlHooks.CreatePane)}});
  return definition;
}

QZ_EXPORT void ToolbarInitializer(RuntimeObject* toolbar) {
  Instance<ToolbarControl>(toolbar)->items = new std::vector<Entry>;
}
QZ_EXPORT void ToolbarFinalizer(RuntimeObject* toolbar) {
  // First of all, as deleting the list may end items, and an update of an item must not come to a
  // toolbar that has no list left.
  std::erase(Toolbars(), toolbar);
  delete std::exchange(Instance<ToolbarControl>(toolbar)->items, nullptr);
}

// Without a parent pane in a window the toolbar gets no pane, and the list is left as it is. The
// locks are set in either case.
QZ_EXPORT void ToolbarCreatePane(RuntimeObject* toolbar) {
  RuntimeControl& control = Instance<ToolbarControl>(toolbar)->control;
  control.lockLeft = control.lockTop = control.lockRight = 1;
  Window* window = control.parentPane ? control.parentPane->GetWindow() : nullptr;
  if (!window) return;
  auto* pane = new ToolbarImp(toolbar, window);
  control.pane = pane;
  if (std::ranges::find(Toolbars(), toolbar) == Toolbars().end()) Toolbars().push_back(toolbar);
  for (Entry& each : Items(toolbar)) each.shown = nullptr;  // of the window that it had before
  for (size_t i = 0; i < Items(toolbar).size(); ++i) pane->Show(i);
}

QZ_EXPORT void ToolbarAppendItem(RuntimeObject* toolbar, RuntimeObject* item) {
  ToolbarInsertItem(toolbar, ToolbarItemCount(toolbar), item);
}
QZ_EXPORT int32_t ToolbarItemCount(RuntimeObject* toolbar) { return static_cast<int32_t>(Items(toolbar).size()); }

// An index equal to the count appends: with five items, 5 is taken and 6 raises the exception. The
// entry must be in the list before Show, which reads it from there.
QZ_EXPORT void ToolbarInsertItem(RuntimeObject* toolbar, int32_t index, RuntimeObject* item) {
  if (index < 0 || index > ToolbarItemCount(toolbar)) return void(RaiseOutOfBounds());
  Items(toolbar).insert(Items(toolbar).begin() + index, {.item = Object(item)});
  if (PaneIn(toolbar)) PaneIn(toolbar)->Show(static_cast<size_t>(index));
}

// The caller owns the reference it gets. A wrong index gives nil here, and no exception.
QZ_EXPORT RuntimeObject* ToolbarGetItem(RuntimeObject* toolbar, int32_t index) {
  if (index < 0 || index >= ToolbarItemCount(toolbar)) return nullptr;
  return RuntimeLockObject(Items(toolbar)[static_cast<size_t>(index)].item.get());
}

QZ_EXPORT void ToolbarRemoveItem(RuntimeObject* toolbar, int32_t index) {
  if (index < 0 || index >= ToolbarItemCount(toolbar)) return;
  // Holds the item until the function ends, so that if this was its last reference, it ends when
  // neither list nor strip has it.
  const Entry removed = std::move(Items(toolbar)[static_cast<size_t>(index)]);
  Items(toolbar).erase(Items(toolbar).begin() + index);
  if (removed.shown && PaneIn(toolbar)) PaneIn(toolbar)->Hide(removed);
}

// ---- Items ----

ObjectDefinition* ToolItemClass() {
  static ObjectDefinition* const definition =
      Define({.name = "ToolItem",
              .objectSize = sizeof(ToolItem),
              .initializer = Code<ToolItemInitializer>(),
              .finalizer = Code<ToolItemFinalizer>(),
              .properties = {Field<ToolItemEnabledSetter>("Enabled As Boolean", QZ_FIELD(ToolItem, enabled)),
                             Field("Name As String", QZ_FIELD(ToolItem, name)),
                             Field<ToolItemHelpTagSetter>("HelpTag As String", QZ_FIELD(ToolItem, helpTag))}});
  return definition;
}

ObjectDefinition* ToolButtonClass() {
  static ObjectDefinition* const definition =
      Define({.name = "ToolButton",
              .super = ToolItemClass(),
              .objectSize = sizeof(ToolButton),
              .initializer = Code<ToolButtonInitializer>(),
              .finalizer = Code<ToolButtonFinalizer>(),
              .properties = {Field<ToolButtonCaptionSetter>("Caption As String", QZ_FIELD(ToolButton, caption)),
                             Field<ToolButtonIconSetter>("Icon As Picture", QZ_FIELD(ToolButton, icon)),
                             Field<ToolButtonStyleSetter>("Style As Integer", QZ_FIELD(ToolButton, style)),
                             Property<ToolButtonPushedGetter, ToolButtonPushedSetter>("Pushed As Boolean")}});
  return definition;
}

QZ_EXPORT void ToolItemInitializer(RuntimeObject* item) { Instance<ToolItem>(item)->enabled = 1; }
QZ_EXPORT void ToolItemFinalizer(RuntimeObject* object) {
  ToolItem& item = *Instance<ToolItem>(object);
  for (stringStorage** text : {&item.helpTag, &item.name}) RemoveReference(std::exchange(*text, nullptr));
}
QZ_EXPORT void ToolButtonInitializer(RuntimeObject* button) { Button(button).style = kToolStylePushButton; }
QZ_EXPORT void ToolButtonFinalizer(RuntimeObject* button) {
  RemoveReference(std::exchange(Button(button).caption, nullptr));
  RuntimeUnlockObject(std::exchange(Button(button).icon, nullptr));
}

QZ_EXPORT void ToolItemEnabledSetter(RuntimeObject* item, intptr_t, uint8_t enabled) {
  Instance<ToolItem>(item)->enabled = enabled;
  UpdateToolbars(item);
}
QZ_EXPORT void ToolItemHelpTagSetter(RuntimeObject* item, intptr_t, stringStorage* text) {
  stringSetter(item, offsetof(ToolItem, helpTag), text);
  UpdateToolbars(item);
}
QZ_EXPORT void ToolButtonCaptionSetter(RuntimeObject* button, intptr_t, stringStorage* caption) {
  stringSetter(button, offsetof(ToolButton, caption), caption);
  UpdateToolbars(button);
}
QZ_EXPORT void ToolButtonIconSetter(RuntimeObject* button, intptr_t, RuntimeObject* picture) {
  const Object before(Button(button).icon);  // its end may run the application's code: not before it is shown no more
  objSetter(button, offsetof(ToolButton, icon), picture);
  UpdateToolbars(button);
}
QZ_EXPORT void ToolButtonStyleSetter(RuntimeObject* button, intptr_t, int32_t style) {
  Button(button).style = style;
  UpdateToolbars(button);
}
QZ_EXPORT uint8_t ToolButtonPushedGetter(RuntimeObject* button, intptr_t) { return Button(button).pushed; }
// Keeps the identifier, as the button is still the same one. Other styles store the value too, and
// show it once they become a toggle button.
QZ_EXPORT void ToolButtonPushedSetter(RuntimeObject* button, intptr_t, uint8_t pushed) {
  Button(button).pushed = pushed;
  UpdateToolbars(button, false);
}
}  // namespace qz
