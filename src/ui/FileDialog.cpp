/*
 * Runs a dialog that shows one folder at a time and gives back a path in the system's form, or
 * nothing. AskForFile works out a layout, builds a FileWindow and runs it. ShowFolder is where the
 * window changes folder and fills the list again. A changed selection or changed text ends in
 * UpdateAction, which enables the action button only while CanAct holds. Act turns the typed path
 * or the selected row into one path, and Choose stores it and ends the dialog. A smaller dialog on
 * top of this one makes a new folder, which is then shown.
 */
#include "ui/FileDialog.h"

#include <unistd.h>

#include <algorithm>
#include <cctype>
#include <climits>
#include <filesystem>

#include "files/FileIO/fileTypes.h"
#include "files/FolderItemImp/FolderNames.h"
#include "files/FolderItemImp/NativeItem.h"
#include "files/FolderItemImp/colonpaths.h"
#include "files/FolderItemImp/specialfolders.h"
#include "graphics/Graphics.h"
#include "platform/clock.h"
#include "platform/files.h"
#include "platform/saving.h"
#include "platform/toolbox/Menus.h"
#include "platform/toolbox/Theme.h"
#include "ui/Dialog.h"
#include "ui/FileList.h"
#include "ui/MessageDialog.h"
#include "ui/TextLine.h"
#include "ui/eventLayer.h"
#include "ui/words.h"

namespace qz {
namespace {
constexpr int kWidth = 480, kMargin = kDialogMargin, kLine = 24, kGap = 10;
constexpr int kRows = 12, kLeastRows = 4;  // of the list, at first and when the user makes it smaller
constexpr int kButtonHeight = kDialogButtonHeight, kNewFolderWidth = 360;
constexpr char kOpensBelow[] = " \xE2\x96\xBE";  // a small triangle
constexpr char kNewFolder[] = "Create Folder";

// Where the user was last. It lives as long as the program.
std::string& LastFolder() {
  // The string is never deleted, so no destructor runs at exit and the reference stays good until
  // the very end.
  static auto& folder = *new std::string;
  return folder;
}

std::string HomeFolder() { return SpecialFolder("cusr"_type, ""); }

// Each candidate is tested at the time of asking, so a remembered folder that has since been
// removed falls through to the user's own, and the root is the last resort.
std::string FirstFolder(const std::string& wished) {
  for (const std::string& each : {wished, LastFolder(), HomeFolder()})
    if (!each.empty() && IsFolder(each)) return each;
  return "/";
}

std::string SystemName(const string& name) {  // ":" and "/" have changed places in the language's
  std::string swapped(name.GetUTF8String().Bytes());
  // Both swaps happen in one pass: two replacements one after the other would turn the first back.
  // "a:b/c" becomes "a/b:c".
  for (char& each : swapped) each = each == '/' ? ':' : each == ':' ? '/' : each;
  return swapped;
}

// One name, whatever is typed: never a path.
bool CanBeAName(const std::string& name) {
  // The size is in bytes, so a name in a script with several bytes to a letter reaches NAME_MAX
  // with fewer letters.
  return !name.empty() && name != "." && name != ".." && name.size() <= NAME_MAX && name.find('/') == name.npos;
}

std::string NameToShow(const std::string& folder) { return folder == "/" ? "/" : NameOf(folder); }

// Makes one choice of each entry that the filter yields. From ".jpg; .jpeg,.jpe" the first call of
// next gives the extension "jpg", and the loop gathers "jpeg;jpe;" as the others.
std::vector<FileTypeChoice> ChoicesIn(const string& filter) {
  std::vector<FileTypeChoice> choices;
  for (const FileTypeEntry* each : FileTypesInFilter(filter)) {
    std::string_view left = each->extensions.Bytes();
    auto next = [&] {  // without a dot
      std::string_view extension = left.substr(0, left.find_first_of(";,"));
      // The one more is for the separator. Behind the last extension there is none, and the
      // minimum then leaves nothing, which ends the loop below.
      left.remove_prefix(std::min(extension.size() + 1, left.size()));
      extension.remove_prefix(std::min(extension.find_first_not_of(' '), extension.size()));
      // For a piece that is empty or only spaces the search gives npos; one more wraps to 0, and
      // the piece stays empty.
      extension = extension.substr(0, extension.find_last_not_of(' ') + 1);
      if (extension.starts_with('.')) extension.remove_prefix(1);
      return string(extension, each->extensions.Encoding());
    };
    FileTypeChoice choice{each->name, next()};
    while (!left.empty()) choice.others += next() + ";";
    choices.push_back(choice);
  }
  return choices;
}

// "notes.md", but neither "Version 1.2" nor "Mr. Smith".
bool HasAnyExtension(std::string_view name) {
  const size_t dot = name.rfind('.');
  // A name that begins with its only dot, such as ".profile", is a hidden one and has no
  // extension.
  if (dot == 0 || dot == name.npos) return false;
  // Bytes from 0x80 on are parts of letters outside ASCII. They are tested first, because isalpha
  // mustn't be given a negative char.
  auto isLetter = [](char c) { return (c & 0x80) || isalpha(c); };
  const std::string_view extension = name.substr(dot + 1);
  // "Version 1.2" fails because "2" has no letter, "Mr. Smith" because of the space. "notes."
  // fails too, as nothing follows the dot.
  return std::ranges::any_of(extension, isLetter) && extension.find(' ') == extension.npos;
}

bool IsWholePath(std::string_view typed) { return typed.starts_with('/') || typed.starts_with('~'); }

int LabelWidth() {  // with the gap behind
  // Measured at the first call and kept from then on, so that all lines and both windows agree on
  // where their labels end.
  static const int widest =
      std::ranges::max({DialogTextWidth(Localized("Name:")), DialogTextWidth(Localized("Folder:")),
                        DialogTextWidth(Localized("Type:"))});
  return std::max(60, widest + 8);
}

Rect AfterLabel(Rect line) {
  line.left = ToCoordinate(line.left + LabelWidth());
  return line;
}
void DrawLabelOf(Rect line, const char* label) {
  // The 8 is the gap that LabelWidth has added; the two must change together.
  line.right = ToCoordinate(line.left + LabelWidth() - 8);
  DrawThemeLabel(line, Localized(label).Bytes(), {}, TextFlush::kRight);
}

void DrawSentence(Graphics& graphics, const string& text, const Rect& place) {
  graphics.RGBForeColor(GetThemeTextColor(1));
  graphics.TextFont(DialogFont());
  graphics.DrawWrapText(text, place, Graphics::Alignment::kLeft);
}

// ---- A new folder ----

class NewFolderWindow final : public Dialog {
 public:
  // Two lines are kept for a problem from the start, so the window needn't grow when there is one.
  NewFolderWindow(const std::string& folder, Window* parent)
      : Dialog(parent, Localized(kNewFolder), kNewFolderWidth, kProblem.bottom + kGap + kButtonHeight + kMargin),
        folder_(folder) {
    name_ = new TextLine(this, AfterLabel(kName));
    name_->changed = [this] { Explain({}); };
    AddAnswers(Localized("Create"), [this] { Create(); });
    // This comes last because it needs both name_ and action_. While nothing is typed it leaves
    // the action disabled.
    Explain({});
  }
  const std::string& Created() const { return created_; }

  void Redraw(Graphics& graphics) override {
    if (!graphics.BeginDrawing()) return;
    DrawLabelOf(kName, "Name:");
    DrawSentence(graphics, string(problem_, kUTF8), AfterLabel(kProblem));
  }

 private:
  static constexpr Rect kName{kMargin, kMargin, kMargin + kLine, kNewFolderWidth - kMargin};
  static constexpr Rect kProblem{kName.bottom + 6, kMargin, kName.bottom + 6 + 2 * kLine, kNewFolderWidth - kMargin};

  // An empty text means that all is well, and then the action depends only on whether something is
  // typed. A problem keeps it disabled until the next change of the name, whose callback comes
  // here with an empty text.
  void Explain(const std::string& problem) {
    problem_ = problem.empty() ? problem : std::string(Localized(problem).Bytes());
    action_->EnablePane(problem.empty() && name_->Text().Length());
    InvalidatePane();
  }
  void Create() {
    const std::string name(name_->Text().Bytes());
    NativeItem folder(ChildPath(folder_, name));
    // The order of these tests decides what the user reads. CanBeAName would refuse a slash as
    // well, but with a less helpful sentence; likewise a folder is recognised before the general
    // question whether anything is there.
    if (name.find('/') != name.npos) return Explain("Folder names cannot contain \xE2\x80\x9C/\xE2\x80\x9D");
    if (!CanBeAName(name)) return Explain("Invalid file name");
    if (folder.IsDirectory()) return Explain("A folder with that name already exists");
    if (folder.Exists()) return Explain("A file with that name already exists");
    // A failure leaves the window open with the reason in it, so that another name can be tried.
    if (!folder.CreateFolder())
      return Explain(folder.lastErrorCode == kAccessDeniedError ? "You do not have access to the specified folder."
                                                                : "The folder could not be created");
    // Stored before Confirm, since the caller reads Created() as soon as Run returns.
    created_ = *folder.SystemPath();
    Confirm();
  }

  const std::string folder_;
  std::string created_, problem_;
  TextLine* name_ = nullptr;
};

// ---- The dialog ----

// The places of the parts, from the top to the bottom; a part that isn't there has none.
struct Layout {
  // Each take puts a part below the one before and moves y on by its height and kGap. A part that
  // is left out therefore leaves no hole, and the order of the calls is the order on the screen.
  Layout(const FileDialogSpec& spec, bool hasTypes, int width, int listHeight) {
    int y = kMargin;
    auto take = [&](int height) {
      const int top = y;
      y += height + kGap;
      return RectAt(kMargin, top, width - 2 * kMargin, height);
    };
    // A very long prompt gets at most 200, so that it can't push the list out of the window.
    if (!spec.prompt.empty()) prompt = take(std::min(DialogTextHeight(spec.prompt, width - 2 * kMargin), 200));
    if (spec.kind == FileDialogSpec::kSave) name = take(kLine);
    place = take(kButtonHeight);
    list = take(listHeight);
    if (hasTypes) type = take(kButtonHeight);
    // Here y is already kGap below the last part; the answers get half a gap more.
    height = y + kGap / 2 + kButtonHeight + kMargin;  // with the answers
  }
  // The 2 is for the frame of the list, one above the rows and one below.
  static Layout WithRows(int rows, const FileDialogSpec& spec, bool hasTypes) {
    return {spec, hasTypes, kWidth, rows * FileList::kRowHeight + 2};
  }
  Rect prompt{}, name{}, place{}, list{}, type{};
  int height;
};

// One window for all three kinds. When saving, the line for the name is always there, beside a
// button for a new folder. Otherwise the line shares its place with place_, and EndPath and
// BeginPath change between them. newFolder_ and type_ stay null where they aren't wanted, and
// other methods test them for that.
class FileWindow final : public Dialog {
 public:
  FileWindow(const FileDialogSpec& spec, std::vector<FileTypeChoice> types, const Layout& layout, Window* parent)
      : Dialog(parent, TitleOf(spec), kWidth, layout.height, {.grow = true}),
        spec_(spec),
        types_(std::move(types)),
        layout_(layout) {
    SetWindowSizeLimits(Ref(), Limits());
    // Either number can be given alone: left 100 with top -1 moves the window sideways and keeps
    // the height that the dialog has found for itself. A sheet belongs to its parent, so there
    // neither counts.
    if (!parent && (spec.left != -1 || spec.top != -1))
      PlaceWindow(RectAt(spec.left == -1 ? Place().left : spec.left, spec.top == -1 ? Place().top : spec.top, kWidth,
                         layout.height));
    if (IsSaving()) line_ = new TextLine(this, AfterLabel(layout.name));
    place_ = new DialogButton(this, AfterLabel(layout.place), {}, [this] { ChoosePlace(); });
    if (IsSaving())
      newFolder_ = new DialogButton(this, PlaceOfNewFolder(), Localized(kNewFolder), [this] { MakeFolder(); });
    else
      line_ = new TextLine(this, PlaceOfPath());
    line_->changed = [this] { FollowTyping(); };
    list_ = new FileList(this, layout.list);
    list_->selected = [this] { FollowSelection(); };
    list_->opened = [this] { UseSelected(); };
    if (HasTypes()) type_ = new DialogButton(this, AfterLabel(layout.type), {}, [this] { ChooseType(); });
    // Indexed by the kind, so the order must be that of FileDialogSpec::Kind; the same holds for
    // kTitles in TitleOf.
    constexpr const char* kActions[] = {"Open", "Save", "Choose"};
    auto captionOr = [](const string& own, const char* usual) { return own.empty() ? Localized(usual) : own; };
    AddAnswers(
        captionOr(spec.actionCaption, kActions[spec.kind]), [this] { Act(); }, captionOr(spec.cancelCaption, "Cancel"));
    // The type comes before the name, because ShowType and SuggestName both read shownType_.
    if (IsSaving()) ChooseTypeOf(spec_.suggestedName);
    if (type_) ShowType();
    if (IsSaving()) SuggestName();
    // This needs all the panes: it fills list_, writes on place_, hides line_ unless a name is to
    // be saved, and sets action_.
    ShowFolder(FirstFolder(spec.folder));
    // When saving, typing begins at once with the name; otherwise it finds rows in the list. The
    // cast gives both branches one type.
    NoteFocus(IsSaving() ? static_cast<SubPane*>(line_) : list_);
  }

  const std::string& Chosen() const { return chosen_; }

  void Redraw(Graphics& graphics) override {
    if (!graphics.BeginDrawing()) return;
    if (IsSaving()) DrawLabelOf(layout_.name, "Name:");
    DrawLabelOf(layout_.place, "Folder:");
    if (type_) DrawLabelOf(layout_.type, "Type:");
    DrawThemeLabel(BesideAnswers(), problem_, {}, TextFlush::kLeft);
    if (spec_.prompt.empty()) return;
    DrawSentence(graphics, spec_.prompt, layout_.prompt);
  }

  // The least height is reckoned at kWidth, the least width, where the prompt wraps into the most
  // lines; a wider window needs no more.
  SizeLimits Limits() const override {
    return {.minWidth = kWidth, .minHeight = Layout::WithRows(kLeastRows, spec_, HasTypes()).height};
  }
  void Arrange() override {
    Dialog::Arrange();
    // A layout with a list of no height tells how much everything else takes. The list gets the
    // rest of the window, but never less than one row.
    const Layout withoutList(spec_, HasTypes(), Width(), 0);
    layout_ = Layout(spec_, HasTypes(), Width(), std::max(Height() - withoutList.height, FileList::kRowHeight + 2));
    // It moves before ShowPlace is called, which reads its bounds to see how much room is left for
    // the folder's button.
    if (newFolder_) newFolder_->MovePane(PlaceOfNewFolder());
    line_->MovePane(IsSaving() ? AfterLabel(layout_.name) : PlaceOfPath());
    list_->MovePane(layout_.list);
    ShowPlace();
    if (type_) ShowType();
  }

  bool HandleUnicodeInput(char32_t character, int key, int modifiers) override {
    // FileList leaves these two unhandled on purpose, so that they can begin a path here.
    if (character == '/' || character == '~') return BeginPath(character), true;
    return Dialog::HandleUnicodeInput(character, key, modifiers);
  }
  bool HandleKeyPress(char character, int key, int modifiers) override {
    const bool isInPath = !IsSaving() && GetFocusPane() == line_;
    // While a path is typed, Escape and Tab only put the folder's menu back; they don't reach the
    // dialog, where they would mean something else.
    if (isInPath && (character == keychar::kEscape || character == keychar::kTab)) return EndPath(), true;
    // The list keeps a backspace for itself as long as it corrects a name being typed there; any
    // other goes to the folder above.
    if (character == keychar::kBackspace) return GoUp(), true;
    return Dialog::HandleKeyPress(character, key, modifiers);
  }
  bool HandleCmdKeyPress(char character, int key, int modifiers) override {
    if (character == keychar::kUp) return GoUp(), true;
    if (character == keychar::kDown && list_->Selected() && list_->Selected()->isFolder) return UseSelected(), true;
    if (character == 'h') {
      showsHidden_ = !showsHidden_;
      // The same folder is read again, and a selected row that is still listed stays selected.
      return ShowFolder(folder_), true;
    }
    return Dialog::HandleCmdKeyPress(character, key, modifiers);
  }

 private:
  // Static, because the base class is given the title before any member of this one exists.
  static string TitleOf(const FileDialogSpec& spec) {
    constexpr const char* kTitles[] = {"Open", "Save As", "Choose a Folder"};
    return spec.title.empty() ? Localized(kTitles[spec.kind]) : spec.title;
  }
  bool IsSaving() const { return spec_.kind == FileDialogSpec::kSave; }
  // With a single type there is nothing to choose, so it gets no menu; Extended still knows it.
  bool HasTypes() const { return types_.size() > 1; }

  // ---- Folders ----

  // Of the same folder: as it is by now.
  void ShowFolder(std::string folder) {
    const FileRow* row = list_->Selected();
    const std::string before = std::exchange(folder_, folder);
    // Rereading keeps the selected row, and going up from "/a/b" to "/a" selects "b". The name is
    // copied here because row points into the rows that Show replaces below.
    const std::string selected = before == folder             ? (row ? row->name : "")
                                 : FolderOf(before) == folder ? NameOf(before)
                                                              : "";
    EndPath();
    ShowPlace();
    SettleFiles(LookAt::kOthers);
    int error = 0;
    const FolderNames* names = FolderNames::Of(folder, FolderNames::kNow, error);
    // names is null when the folder can't be read; the loop is then skipped, and the empty list
    // says why.
    list_->emptyText = Localized(names ? "Nothing is here" : "This folder can't be read").Bytes();
    // A disk in the network may answer for each file by itself: the user needn't wait for all of them.
    const Clock::Span patience = Clock::Coarse() + std::chrono::milliseconds(500);
    auto isInvisible = [&](std::string_view name) {
      // patience is a point in time, not a length. Once it has passed nobody is asked, and every
      // further name counts as visible, so in a slow folder an invisible file may be listed.
      return Clock::Coarse() < patience && ReadAttributes(ChildPath(folder, name)).isInvisible;
    };
    std::vector<FileRow> rows;
    if (names) rows.reserve(names->size());
    for (size_t i = 0; names && i < names->size(); ++i) {
      const auto [entry, kind] = (*names)[i];
      const std::string_view name = entry;
      // The dot is tested first because it costs nothing, while isInvisible has to ask for the
      // attributes.
      if (!showsHidden_ && (name.starts_with('.') || isInvisible(name))) continue;
      // IsFolder is asked only where reading the folder hasn't already told the kind.
      const bool isFolder =
          kind == FolderNames::kFolder || (kind == FolderNames::kUnknown && IsFolder(ChildPath(folder, name)));
      // The last value is canBeChosen. When saving, files are drawn as disabled, yet a click on
      // one still takes its name into the line, as FollowSelection shows.
      if (isFolder || IsListed(folder, name)) rows.push_back({std::string(name), isFolder, isFolder || !IsSaving()});
    }
    list_->Show(std::move(rows));
    if (!selected.empty()) list_->SelectName(selected);
    // Only for opening: when a folder is wanted, no selection means the folder that is shown, and
    // when saving the name comes from the line.
    if (!list_->Selected() && spec_.kind == FileDialogSpec::kOpen) list_->Select(0);
    UpdateAction();
  }

  bool IsListed(const std::string& folder, std::string_view name) const {
    if (spec_.kind == FileDialogSpec::kFolder) return false;
    if (IsSaving() || spec_.filter.empty()) return true;
    const string text(name, kUTF8);
    if (FileMatchesFilter(spec_.filter, text, 0)) return true;  // by its name; else the file itself must be asked
    // Looking into the file is put off until its name has failed. A type of 0 means that it has
    // none, and the answer is then no.
    const OSType type = NativeItem(ChildPath(folder, name)).GetType();
    return type && FileMatchesFilter(spec_.filter, text, type);
  }

  // On the button that opens the menu for it, within that room.
  static void ShowChoice(DialogButton& button, Rect room, const std::string& name) {
    std::string caption;
    // In a caption "&" marks a letter, as in "&Replace"; doubled it stands for itself, so a folder
    // "A&B" is written "A&&B".
    for (char each : name) caption += each == '&' ? "&&" : std::string(1, each);
    const string title(caption + kOpensBelow, kUTF8);
    button.SetCaption(title);
    room.right = ToCoordinate(std::min<int>(room.right, room.left + DialogButtonWidth(title, kLeastDialogButton)));
    button.MovePane(room);
  }
  void ShowPlace() {
    Rect room = AfterLabel(layout_.place);
    if (newFolder_) room.right = ToCoordinate(newFolder_->Bounds().left - kGap);
    ShowChoice(*place_, room, NameToShow(folder_));
  }
  Rect PlaceOfNewFolder() const {  // at the end of the same line
    Rect place = layout_.place;
    place.left = ToCoordinate(place.right - DialogButtonWidth(Localized(kNewFolder), kLeastDialogButton));
    return place;
  }

  void GoUp() {
    // An empty parent means the root. At the root itself nothing happens.
    if (folder_ != "/") ShowFolder(FolderOf(folder_).empty() ? "/" : FolderOf(folder_));
  }

  // The folders around this one, and then the user's own and the disks.
  void ChoosePlace() {
    std::vector<std::string> places;
    // Climbs from the folder to the root: "/a/b" gives "/a/b", "/a" and "/". An empty parent is
    // stored as "/", which is what ends the loop.
    for (std::string each = folder_; places.empty() || places.back() != "/"; each = FolderOf(each))
      places.push_back(each.empty() ? "/" : each);
    const size_t around = places.size();
    std::vector<std::string> others{HomeFolder()};
    for (const MountedVolume& each : MountedVolumes()) others.push_back(each.path);
    // The user's folder or a disk may already be among the folders around this one; each path is
    // listed once.
    for (const std::string& each : others)
      if (!each.empty() && std::ranges::find(places, each) == places.end()) places.push_back(each);
    auto menu = std::make_shared<MenuRecord>();
    for (size_t i = 0; i < places.size(); ++i) {
      if (i == around) menu->items.push_back({.isSeparator = true});
      // Commands are one more than the index, because ChooseFrom gives 0 for no choice.
      menu->items.push_back({.text = NameToShow(places[i]), .command = static_cast<uint32_t>(i + 1)});
    }
    if (const uint32_t place = ChooseFrom(menu, *place_, 0)) ShowFolder(places[place - 1]);
  }

  void MakeFolder() {
    auto* ask = new NewFolderWindow(folder_, this);
    const Hold hold(this), holdAsk(ask);
    // This window can start closing while the other one runs; its list and line are then left
    // alone.
    if (ask->Run() != kConfirmed || hold.IsClosing()) return;
    ShowFolder(ask->Created());
    line_->SetFocus();  // what comes next is to save
  }

  uint32_t ChooseFrom(const MenuRef& menu, const DialogButton& button, size_t current) {  // its command; 0: nothing
    const Hold hold(this);
    const Rect& bounds = button.Bounds();
    // The bounds are those within the window, but the menu wants the place on the screen. With
    // left 100 and corner.h 340 the rectangle moves right by 240.
    const Point corner = ToGlobal({bounds.top, bounds.left});
    const std::optional<MenuChoice> choice =
        PopUpMenuSelect(menu, OffsetRect(bounds, corner.h - bounds.left, corner.v - bounds.top), current);
    // A window that is closing counts as no choice, so callers have only the 0 to test.
    return choice && !hold.IsClosing() ? choice->command : 0;
  }

  // ---- Types ----

  void ShowType() {
    const std::string name(types_[shownType_].name.GetUTF8String().Bytes());
    ShowChoice(*type_, AfterLabel(layout_.type), name);
  }
  void AdaptExtension() {
    string name = line_->Text();
    const FileTypeChoice& type = types_[shownType_];
    if (name.empty()) return;                                                    // it gets one when there is one
    if (!HasAnyExtension(NameOf(std::string(name.Bytes())))) name = name + ".";  // so that nothing of it is replaced
    // If nothing was appended the line stays as it was, without the dot added above.
    if (AppendFileExtension(name, type.Extensions(), type.extension, NAME_MAX)) line_->SetText(name);
  }

  void ChooseType() {
    auto menu = std::make_shared<MenuRecord>();
    for (size_t i = 0; i < types_.size(); ++i)
      menu->items.push_back({.text = std::string(types_[i].name.GetUTF8String().Bytes()),
                             .checked = i == shownType_,
                             .command = static_cast<uint32_t>(i + 1)});
    const uint32_t chosen = ChooseFrom(menu, *type_, shownType_);
    if (!chosen) return;
    // Set first, since ShowType and AdaptExtension both read it. OfferName comes after them, to
    // select the name in its final form.
    shownType_ = chosen - 1;
    ShowType();
    AdaptExtension();
    OfferName();
    UpdateAction();
  }

  // ---- What is typed ----

  void ChooseTypeOf(const string& name) {
    const auto its =
        std::ranges::find_if(types_, [&](const FileTypeChoice& each) { return HasExtension(name, each.Extensions()); });
    // Without a match the type stays as it was, at the beginning the first.
    if (its != types_.end()) shownType_ = static_cast<size_t>(its - types_.begin());
  }
  void SuggestName() {
    std::string name = SystemName(spec_.suggestedName);
    // SystemName has turned a ":" into "/", so "1:2" ends as "1-2".
    std::ranges::replace(name, '/', '-');  // never a path
    line_->SetText(string(name, kUTF8));
    // Under the first type the suggested name is left as the caller gave it. Another one, found by
    // the name or chosen since, brings its extension along.
    if (shownType_) AdaptExtension();
    OfferName();
  }
  void OfferName() {  // what is typed first replaces the name, neither the extension nor a folder before it
    suggested_ = line_->Text().Bytes();
    // suggested_ is counted in bytes of UTF-8, the selection in units of UTF-16, each two bytes
    // long.
    auto unitsTo = [&](size_t end) { return string(suggested_.substr(0, end), kUTF8).GetUTF16String().Length() / 2; };
    // Without a slash npos + 1 wraps to 0, the beginning. In "~/été.md" the bytes 2 to 7 become
    // the units 2 to 5, which is "été".
    line_->Select(unitsTo(suggested_.rfind('/') + 1), unitsTo(StemLength()));
  }
  // Only the last part of a path is searched, so a dot in a folder's name doesn't count. Where
  // that part has an extension, the last dot of the whole is the right one.
  size_t StemLength() const { return HasAnyExtension(NameOf(suggested_)) ? suggested_.rfind('.') : suggested_.size(); }
  void FollowTyping() {  // but a path replaces the extension, too
    const std::string typed(line_->Text().Bytes()), extension = suggested_.substr(StemLength());
    // With "notes.md" offered and "notes" selected, typing "/" leaves "/.md", and this cuts it to
    // "/". If "/" is put before the whole name, the last test keeps "/notes.md" as it is.
    if (IsWholePath(typed) && !IsWholePath(suggested_) && typed.ends_with(extension) && !typed.ends_with(suggested_))
      line_->SetText(string(typed.substr(0, typed.size() - extension.size()), kUTF8));
    // From now on the text is the user's. With suggested_ empty the condition above can't hold, so
    // nothing more is cut off.
    suggested_.clear();
    UpdateAction();
  }

  // When nothing is saved the line is there only while a path is typed, in the place of the folder's menu.
  Rect PlaceOfPath() const {
    const Rect place = AfterLabel(layout_.place);
    return RectAt(place.left, place.top - 1, place.right - place.left, kLine);
  }
  void ShowPath(bool shows) {
    place_->ShowPane(!shows);
    line_->ShowPane(shows);
  }
  void BeginPath(char32_t character) {
    if (!IsSaving()) ShowPath(true);
    // When saving, the character replaces the name that stood in the line.
    line_->SetText(UnicodeChar(character, kUTF8));
    line_->SetFocus();
    UpdateAction();
  }
  void EndPath() {
    if (IsSaving() || !line_->IsShown()) return;
    // The focus moves on before the line is hidden; otherwise it would stay on a pane nobody sees.
    if (GetFocusPane() == line_) list_->SetFocus();
    ShowPath(false);
    UpdateAction();
  }

  // Where it leads, from this folder on. Empty: nothing can be there.
  std::string TypedPath() const {
    std::string typed(line_->Text().Bytes());
    // Only a "~" that stands alone or before a slash is the user's folder; "~notes" is a name in
    // the folder shown.
    if (typed == "~" || typed.starts_with("~/")) typed.replace(0, 1, HomeFolder());
    if (!typed.empty() && !typed.starts_with('/')) typed = ChildPath(folder_, typed);
    const std::string path = FindSystemPath(typed).value_or("");
    // The root is let through by itself. For any other path the last part must be a possible name,
    // so one longer than NAME_MAX gives an empty path.
    return path == "/" || CanBeAName(NameOf(path)) ? path : "";
  }

  // ---- The answer ----

  bool CanOpen(const std::string& path) const {
    std::error_code error;
    // Asked with an error code, a missing or unreachable file gives false instead of an exception.
    // IsListed holds typed paths to the same filter as the rows, and refuses every file when a
    // folder is wanted.
    return IsFolder(path) || (std::filesystem::is_regular_file(path, error) && IsListed(FolderOf(path), NameOf(path)));
  }
  bool CanAct() const {
    if (IsSaving()) return problem_.empty() && line_->Text().Length();
    if (line_->IsShown()) return CanOpen(TypedPath());
    // To choose a folder no row is needed, since the one shown will do, but not just after typing
    // letters that match nothing.
    return spec_.kind == FileDialogSpec::kFolder ? !list_->HasMissed() : list_->Selected() != nullptr;
  }
  void UpdateAction(const char* problem = "") {
    const std::string explained(*problem ? Localized(problem).Bytes() : "");
    // Calling without an argument clears the problem. It is stored before CanAct is asked, because
    // that reads it when saving.
    if (std::exchange(problem_, explained) != explained) InvalidatePane();
    if (const bool canAct = CanAct(); action_->IsEnabled() != canAct) {
      // The button gives up the focus before its state changes, so that it can't keep it while
      // disabled.
      if (GetFocusPane() == action_) list_->SetFocus();
      action_->EnablePane(canAct);
    }
  }

  void FollowSelection() {
    const FileRow* row = list_->Selected();
    // A file's name becomes the name to save under; selecting a folder leaves the line as it is.
    if (IsSaving() && row && !row->isFolder) line_->SetText(string(row->name, kUTF8));
    EndPath();
    UpdateAction();
  }

  void UseSelected() {
    const FileRow* row = list_->Selected();
    if (!row) return;
    // ChildPath makes a new string from the row before ShowFolder replaces the rows.
    if (row->isFolder) return ShowFolder(ChildPath(folder_, row->name));
    Act();
  }

  void Act() {
    const FileRow* row = list_->Selected();
    if (IsSaving())
      return GetFocusPane() == list_ && row && row->isFolder ? UseSelected() : Save(Extended(TypedPath()));
    // A typed path goes before a selected row. The folder itself is the answer only when a folder
    // is wanted, as CanAct asks for a row when opening.
    const std::string path = line_->IsShown() ? TypedPath() : row ? ChildPath(folder_, row->name) : folder_;
    if (!CanOpen(path)) return ShowFolder(folder_);  // it has vanished meanwhile
    // Opening never ends with a folder; the dialog goes into it instead.
    if (spec_.kind == FileDialogSpec::kOpen && IsFolder(path)) return ShowFolder(path);
    Choose(path);
  }

  // Where there are several types, the extension tells the caller which was chosen: a name without one gets it. A
  // program's own file may have any other, or be there without one; but what the caller brought types for can't.
  std::string Extended(const std::string& path) const {
    // A folder is left alone so that Save can recognise it and go there.
    if (path.empty() || IsFolder(path) || types_.empty() || types_[shownType_].extension.empty()) return path;
    auto hasIt = [name = string(path, kUTF8)](const FileTypeChoice& each) {
      return HasExtension(name, each.Extensions());
    };
    if (std::ranges::any_of(types_, hasIt)) return path;
    const bool isFree = spec_.types.empty();
    if (isFree && (!HasTypes() || HasAnyExtension(NameOf(path)) || NativeItem(path).Exists())) return path;
    // With "md" and "txt" and the latter shown, "notes" becomes "notes.txt" and "notes.md" stays.
    // "notes.c" stays if the types came from the filter, but becomes "notes.c.txt" if the caller
    // brought them.
    return path + "." + std::string(types_[shownType_].extension.Bytes());
  }

  void Save(const std::string& path) {
    if (path.empty()) {
      ShowFolder(folder_);  // likewise
      const std::string name = NameOf(std::string(line_->Text().Bytes()));
      // This has to follow ShowFolder, which ends by clearing the problem. The length of the typed
      // name decides between the two reasons.
      return UpdateAction(name.size() > NAME_MAX ? "Invalid file name" : "This folder can't be read");
    }
    if (IsFolder(path)) {  // nothing can take its place
      ShowFolder(path);
      // The name typed was that of the folder, so inside it the suggested one is offered again.
      SuggestName();
      return UpdateAction();
    }
    // The user is asked only when something is there, and a refusal leaves the dialog open.
    if (!NativeItem(path).Exists() || MayReplace(NameOf(path))) Choose(path);
  }

  bool MayReplace(const std::string& name) {
    MessageDialog ask;
    ask.message = Localized("“%s” already exists.", name);
    ask.explanation = Localized("Do you want to replace it? What is in it will be lost.", NameToShow(folder_));
    ask.icon = MessageDialog::kCaution;
    ask.buttons[MessageDialog::kAction].caption = Localized("&Replace");
    ask.buttons[MessageDialog::kCancel].caption = Localized("Cancel");
    ask.buttons[MessageDialog::kCancel].isVisible = true;
    // Return must not replace anything by accident.
    ask.defaultButton = MessageDialog::kCancel;
    const Hold hold(this);
    return ask.ShowWithin(this) == MessageDialog::kAction && !hold.IsClosing();
  }

  void Choose(const std::string& path) {
    chosen_ = path;
    // Remembers the folder that holds the choice, unless the folder shown was chosen itself.
    // Picking "/a/b" from the list of "/a" remembers "/a"; picking it from inside remembers
    // "/a/b".
    LastFolder() = path == folder_ ? folder_ : FolderOf(path);
    Confirm();
  }

  const FileDialogSpec spec_;
  const std::vector<FileTypeChoice> types_;
  Layout layout_;
  // An index into types_, and 0 even when that is empty, so whoever uses it must know that there
  // are types.
  size_t shownType_ = 0;
  bool showsHidden_ = false;
  // folder_ is the one shown and is set only in ShowFolder; chosen_ stays empty until Choose.
  std::string folder_, chosen_;
  std::string suggested_;     // as long as nothing is typed
  std::string problem_;       // why nothing can be saved under that name
  TextLine* line_ = nullptr;  // for the name to save under, or for a path
  FileList* list_ = nullptr;
  DialogButton *place_ = nullptr, *newFolder_ = nullptr, *type_ = nullptr;
};
}  // namespace

std::optional<std::string> AskForFile(const FileDialogSpec& spec, Window* parent) {
  if (!Dialog::CanAsk()) return std::nullopt;
  std::vector<FileTypeChoice> types = spec.types;
  // Types brought by the caller take the place of the filter's; for opening the filter only
  // decides what is listed.
  if (spec.kind == FileDialogSpec::kSave && types.empty()) types = ChoicesIn(spec.filter);
  // The layout comes before the window, whose base class needs the height, and before types is
  // moved away.
  const Layout layout = Layout::WithRows(kRows, spec, types.size() > 1);
  auto* window = new FileWindow(spec, std::move(types), layout, parent);
  const Hold hold(window);
  if (window->Run() != Dialog::kConfirmed) return std::nullopt;
  // The path is copied into the result before hold is released.
  return window->Chosen();
}
}  // namespace qz
