#include "ui/FileDialog.h"

#include <unistd.h>

#include <algorithm>
#include <climits>

#include "controls/PushButton.h"
#include "files/FileIO/fileTypes.h"
#include "files/FolderItemImp/FolderNames.h"
#include "files/FolderItemImp/NativeItem.h"
#include "files/FolderItemImp/colonpaths.h"
#include "files/FolderItemImp/specialfolders.h"
#include "graphics/Graphics.h"
#include "platform/files.h"
#include "platform/toolbox/Menus.h"
#include "platform/toolbox/Theme.h"
#include "strings/captions.h"
#include "ui/Dialog.h"
#include "ui/FileList.h"
#include "ui/MessageDialog.h"
#include "ui/TextLine.h"
#include "ui/eventLayer.h"

namespace qz {
namespace {
constexpr int kWidth = 480, kMargin = 20, kLine = 24, kGap = 10, kRows = 12, kLabelWidth = 60;
constexpr int kButtonHeight = 22, kLeastButton = 84, kBetweenButtons = 12;
constexpr char kOpensBelow[] = " \xE2\x96\xBE";  // a small triangle

// Where the user was last. It lives as long as the program.
std::string& LastFolder() {
  static auto& folder = *new std::string;
  return folder;
}

std::string HomeFolder() { return SpecialFolder("cusr"_type, ""); }

std::string FirstFolder(const std::string& wished) {
  for (const std::string& each : {wished, LastFolder(), HomeFolder()})
    if (!each.empty() && IsFolder(each)) return each;
  return "/";
}

std::string SystemName(const string& name) {  // ":" and "/" have changed places in the language's
  std::string swapped(name.GetUTF8String().Bytes());
  for (char& each : swapped) each = each == '/' ? ':' : each == ':' ? '/' : each;
  return swapped;
}

// One name, whatever is typed: never a path.
bool CanBeAName(const std::string& name) {
  return !name.empty() && name != "." && name != ".." && name.size() <= NAME_MAX && name.find('/') == name.npos;
}

std::string NameToShow(const std::string& folder) { return folder == "/" ? "/" : NameOf(folder); }

struct Choice {  // of a type
  string name, extension;
};
std::vector<Choice> ChoicesIn(const string& filter) {
  std::vector<Choice> choices;
  for (const FileTypeEntry* each : FileTypesInFilter(filter)) {
    const std::string_view all = each->extensions.Bytes();
    std::string_view first = all.substr(0, std::min(all.find_first_of(";,"), all.size()));
    while (first.starts_with(' ')) first.remove_prefix(1);
    while (first.ends_with(' ')) first.remove_suffix(1);
    if (first.starts_with('.')) first.remove_prefix(1);
    choices.push_back({each->name, string(first, each->extensions.Encoding())});
  }
  return choices;
}

// The places of the parts, from the top to the bottom; a part that isn't there has none.
struct Layout {
  explicit Layout(const FileDialogSpec& spec, bool hasTypes) {
    int y = kMargin;
    auto take = [&](int height) {
      const int top = y;
      y += height + kGap;
      return RectAt(kMargin, top, kWidth - 2 * kMargin, height);
    };
    if (!spec.prompt.empty()) {
      prompt = take(std::min(DialogTextHeight(spec.prompt, kWidth - 2 * kMargin), 200));
    }
    if (spec.kind == FileDialogSpec::kSave) name = take(kLine);
    place = take(kButtonHeight);
    list = take(kRows * FileList::kRowHeight + 2);
    if (hasTypes) type = take(kButtonHeight);
    y += kGap / 2;
    buttons = take(kButtonHeight);
    height = buttons.bottom + kMargin;
  }
  Rect prompt{}, name{}, place{}, list{}, type{}, buttons{};
  int height;
};
Rect AfterLabel(Rect line) {
  line.left = ToCoordinate(line.left + kLabelWidth);
  return line;
}

Rect LabelOf(Rect line) {
  line.right = ToCoordinate(line.left + kLabelWidth - 8);
  return line;
}

class FileWindow final : public Dialog, private PushButtonDelegate {
 public:
  FileWindow(const FileDialogSpec& spec, std::vector<Choice> types, const Layout& layout, Window* parent)
      : Dialog(parent, TitleOf(spec), kWidth, layout.height), spec_(spec), types_(std::move(types)), layout_(layout) {
    if (!parent && (spec.left != -1 || spec.top != -1))
      PlaceWindow(RectAt(spec.left == -1 ? Place().left : spec.left, spec.top == -1 ? Place().top : spec.top, kWidth,
                         layout.height));
    if (IsSaving()) {
      name_ = new TextLine(this, AfterLabel(layout.name));
      name_->changed = [this] { UpdateAction(); };
    }
    place_ = newPushButton(this, DialogFont(), this, 0, AfterLabel(layout.place), {});
    list_ = new FileList(this, layout.list);
    list_->selected = [this] { FollowSelection(); };
    list_->opened = [this] { UseSelected(); };
    if (HasTypes()) {
      type_ = newPushButton(this, DialogFont(), this, 0, AfterLabel(layout.type), {});
      ShowType();
    }
    AddButtons();
    ShowFolder(FirstFolder(spec.folder));
    if (!name_) return;
    const string name(SystemName(spec.suggestedName), kUTF8);
    name_->SetText(name);
    const size_t dot = name_->Text().Bytes().rfind('.');  // what is typed first replaces the name, not the extension
    const string stem = left(name, dot == 0 || dot == std::string_view::npos ? -1 : static_cast<int>(dot));
    name_->Select(0, stem.GetUTF16String().Length() / 2);
    UpdateAction();
  }

  const std::string& Chosen() const { return chosen_; }

  void Redraw(Graphics& graphics) override {
    if (!graphics.BeginDrawing()) return;
    const ThemeState state;
    if (name_) DrawThemeLabel(LabelOf(layout_.name), "Name:", state, TextFlush::kRight);
    DrawThemeLabel(LabelOf(layout_.place), "Folder:", state, TextFlush::kRight);
    if (type_) DrawThemeLabel(LabelOf(layout_.type), "Type:", state, TextFlush::kRight);
    if (spec_.prompt.empty()) return;
    graphics.RGBForeColor(GetThemeTextColor(1));
    graphics.TextFont(DialogFont());
    graphics.DrawWrapText(spec_.prompt, layout_.prompt, Graphics::Alignment::kLeft);
  }

  bool HandleKeyPress(char character, int key, int modifiers) override {
    if (character == keychar::kBackspace) return GoUp(), true;
    return Dialog::HandleKeyPress(character, key, modifiers);
  }
  bool HandleCmdKeyPress(char character, int key, int modifiers) override {
    if (character == keychar::kUp) return GoUp(), true;
    if (character == keychar::kDown && list_->Selected() && list_->Selected()->isFolder) return UseSelected(), true;
    return Dialog::HandleCmdKeyPress(character, key, modifiers);
  }

 private:
  static string TitleOf(const FileDialogSpec& spec) {
    constexpr const char* kTitles[] = {"Open", "Save As", "Choose a Folder"};
    return spec.title.empty() ? string(kTitles[spec.kind]) : spec.title;
  }
  bool IsSaving() const { return spec_.kind == FileDialogSpec::kSave; }
  bool HasTypes() const { return types_.size() > 1; }

  void AddButtons() {
    constexpr const char* kActions[] = {"Open", "Save", "Choose"};
    int right = layout_.buttons.right;
    auto add = [&](const string& caption, const char* usual) {
      const string shown = caption.empty() ? string(usual) : caption;
      const int width = std::min(DialogButtonWidth(shown, kLeastButton), (kWidth - 2 * kMargin - kBetweenButtons) / 2);
      PushButton* button = newPushButton(this, DialogFont(), this, 0,
                                         RectAt(right - width, layout_.buttons.top, width, kButtonHeight), shown);
      right -= width + kBetweenButtons;
      return button;
    };
    action_ = add(spec_.actionCaption, kActions[spec_.kind]);
    action_->setDefault(true);
    cancel_ = add(spec_.cancelCaption, "Cancel");
    cancel_->setCancel(true);
  }

  // ---- Folders ----

  void ShowFolder(const std::string& folder) {
    const std::string before = std::exchange(folder_, folder);
    ShowChoice(*place_, layout_.place, NameToShow(folder));
    SettleFiles(LookAt::kOthers);
    int error = 0;
    const FolderNames* names = FolderNames::Of(folder, FolderNames::kNow, error);
    list_->emptyText = names ? "Nothing is here" : "This folder can't be read";
    std::vector<FileRow> rows;
    if (names) rows.reserve(names->size());
    for (size_t i = 0; names && i < names->size(); ++i) {
      const std::string_view name = (*names)[i];
      if (name.starts_with('.')) continue;
      const FolderNames::Kind kind = names->KindAt(i);
      const bool isFolder =
          kind == FolderNames::kFolder || (kind == FolderNames::kUnknown && IsFolder(ChildPath(folder, name)));
      if (isFolder || IsListed(name)) rows.push_back({std::string(name), isFolder, isFolder || !IsSaving()});
    }
    list_->Show(std::move(rows));
    if (!before.empty() && FolderOf(before) == folder) list_->SelectName(NameOf(before));  // the way back
    if (!list_->Selected() && spec_.kind == FileDialogSpec::kOpen) list_->Select(0);
    UpdateAction();
  }

  bool IsListed(std::string_view name) const {
    if (spec_.kind == FileDialogSpec::kFolder) return false;
    if (IsSaving() || spec_.filter.empty()) return true;
    const string text(name, kUTF8);
    if (FileMatchesFilter(spec_.filter, text, 0)) return true;  // by its name; else the file itself must be asked
    const OSType type = NativeItem(ChildPath(folder_, name)).GetType();
    return type && FileMatchesFilter(spec_.filter, text, type);
  }

  // On the button that opens the menu for it.
  static void ShowChoice(PushButton& button, const Rect& line, const std::string& name) {
    std::string caption;
    for (char each : name) caption += each == '&' ? "&&" : std::string(1, each);
    const string title(caption + kOpensBelow, kUTF8);
    button.setTitle(title);
    Rect place = AfterLabel(line);
    place.right = ToCoordinate(std::min<int>(place.right, place.left + DialogButtonWidth(title, kLeastButton)));
    button.MovePane(place);
  }

  void GoUp() {
    if (folder_ != "/") ShowFolder(FolderOf(folder_).empty() ? "/" : FolderOf(folder_));
  }

  // The folders around this one, and then the user's own and the disks.
  void ChoosePlace() {
    std::vector<std::string> places;
    for (std::string each = folder_; places.empty() || places.back() != "/"; each = FolderOf(each))
      places.push_back(each.empty() ? "/" : each);
    const size_t around = places.size();
    std::vector<std::string> others{HomeFolder()};
    for (const MountedVolume& each : MountedVolumes()) others.push_back(each.path);
    for (const std::string& each : others)
      if (!each.empty() && std::ranges::find(places, each) == places.end()) places.push_back(each);
    auto menu = std::make_shared<MenuRecord>();
    for (size_t i = 0; i < places.size(); ++i) {
      if (i == around) menu->items.push_back({.isSeparator = true});
      menu->items.push_back({.text = NameToShow(places[i]), .command = static_cast<uint32_t>(i + 1)});
    }
    if (const uint32_t place = ChooseFrom(menu, *place_, 0)) ShowFolder(places[place - 1]);
  }

  uint32_t ChooseFrom(const MenuRef& menu, const PushButton& button, size_t current) {  // its command; 0: nothing
    const Hold hold(this);
    const Rect& bounds = button.Bounds();
    const Point corner = ToGlobal({bounds.top, bounds.left});
    const std::optional<MenuChoice> choice =
        PopUpMenuSelect(menu, OffsetRect(bounds, corner.h - bounds.left, corner.v - bounds.top), current);
    return choice && !hold.IsClosing() ? choice->command : 0;
  }

  // ---- Types ----

  void ShowType() { ShowChoice(*type_, layout_.type, std::string(types_[shownType_].name.GetUTF8String().Bytes())); }

  void ChooseType() {
    auto menu = std::make_shared<MenuRecord>();
    for (size_t i = 0; i < types_.size(); ++i)
      menu->items.push_back({.text = std::string(types_[i].name.GetUTF8String().Bytes()),
                             .checked = i == shownType_,
                             .command = static_cast<uint32_t>(i + 1)});
    const uint32_t chosen = ChooseFrom(menu, *type_, shownType_);
    if (!chosen) return;
    shownType_ = chosen - 1;
    ShowType();
    string name = name_->Text();
    const string& extension = types_[shownType_].extension;
    if (AppendFileExtension(name, extension, extension, NAME_MAX)) name_->SetText(name);
    UpdateAction();
  }

  // ---- The answer ----

  std::string TypedName() const { return std::string(name_->Text().Bytes()); }

  void UpdateAction() {
    if (!action_) return;
    const bool canAct =
        IsSaving() ? CanBeAName(TypedName()) : spec_.kind == FileDialogSpec::kFolder || list_->Selected();
    if (action_->IsEnabled() != canAct) action_->EnablePane(canAct);
  }

  void FollowSelection() {
    const FileRow* row = list_->Selected();
    if (IsSaving() && row && !row->isFolder) name_->SetText(string(row->name, kUTF8));
    UpdateAction();
  }

  void UseSelected() {
    const FileRow* row = list_->Selected();
    if (!row) return;
    if (row->isFolder) return ShowFolder(ChildPath(folder_, row->name));
    Act();
  }

  void Act() {
    const FileRow* row = list_->Selected();
    const bool isInList = GetFocusPane() == list_;
    switch (spec_.kind) {
      case FileDialogSpec::kOpen:
        if (!row) return;
        if (row->isFolder) return UseSelected();
        return Choose(ChildPath(folder_, row->name));
      case FileDialogSpec::kFolder:
        return Choose(row ? ChildPath(folder_, row->name) : folder_);
      case FileDialogSpec::kSave:
        if (isInList && row && row->isFolder) return UseSelected();
        return Save(TypedName());
    }
  }

  void Save(const std::string& name) {
    if (!CanBeAName(name)) return;
    const std::string path = ChildPath(folder_, name);
    if (IsFolder(path)) return ShowFolder(path);  // nothing can take its place
    if (NativeItem(path).Exists() && !MayReplace(name)) return;
    Choose(path);
  }

  bool MayReplace(const std::string& name) {
    MessageDialog ask;
    ask.message = string("\xE2\x80\x9C" + name + "\xE2\x80\x9D already exists.", kUTF8);
    ask.explanation = "Do you want to replace it? What is in it will be lost.";
    ask.icon = MessageDialog::kCaution;
    ask.buttons[MessageDialog::kAction].caption = "&Replace";
    ask.buttons[MessageDialog::kCancel].isVisible = true;
    ask.defaultButton = MessageDialog::kCancel;
    const Hold hold(this);
    return ask.ShowWithin(this) == MessageDialog::kAction && !hold.IsClosing();
  }

  void Choose(const std::string& path) {
    chosen_ = path;
    LastFolder() = folder_;
    Confirm();
  }

  void PushButtonClicked(PushButton* button) override {
    if (button == cancel_) Cancel();
    if (button == action_) Act();
    if (button == place_) ChoosePlace();
    if (button == type_) ChooseType();
  }

  const FileDialogSpec spec_;
  const std::vector<Choice> types_;
  const Layout layout_;
  size_t shownType_ = 0;
  std::string folder_, chosen_;
  TextLine* name_ = nullptr;
  FileList* list_ = nullptr;
  PushButton *place_ = nullptr, *type_ = nullptr, *action_ = nullptr, *cancel_ = nullptr;
};
}  // namespace

std::optional<std::string> AskForFile(const FileDialogSpec& spec, Window* parent) {
  if (!Dialog::CanAsk()) return std::nullopt;
  std::vector<Choice> types;
  if (spec.kind == FileDialogSpec::kSave) types = ChoicesIn(spec.filter);
  const Layout layout(spec, types.size() > 1);
  auto* window = new FileWindow(spec, std::move(types), layout, parent);
  const Hold hold(window);
  if (window->Run() != Dialog::kConfirmed) return std::nullopt;
  return window->Chosen();
}
}  // namespace qz
