/*
 * Asks for the page format, and for where and how much to print. Each window puts its fields on
 * the lines that LinesDialog lays out beside the labels, and its AreNumbersGood decides whether
 * the action button is enabled whenever a number changes. The answers are read from the window
 * after Run has confirmed, while a Hold is still on it. AskForPrinter goes on to a file dialog
 * when the choice was to print to a file, so that its order has either a printer or a path.
 */
#include "ui/PrintDialogs.h"

#include <array>
#include <charconv>

#include "graphics/Graphics.h"
#include "platform/toolbox/Theme.h"
#include "ui/Dialog.h"
#include "ui/DialogChoice.h"
#include "ui/FileDialog.h"
#include "ui/TextLine.h"

namespace qz {
namespace {
constexpr int kWidth = 380, kLine = 24, kGap = 10, kLabel = 100, kLabelGap = 8, kNumber = 60;

// Lines with a label each, and the answers below.
class LinesDialog : public Dialog {
 public:
  // Labels that need more than kLabel widen the window by as much, so the fields keep their width:
  // a text of 130 takes 138 with its gap, and the window is 418 wide instead of 380.
  LinesDialog(Window* parent, const string& title, const std::vector<string>& labels, const string& action)
      : Dialog(parent, title, kWidth - kLabel + WidthOf(labels), HeightOf(labels.size())),
        labels_(labels),
        labelWidth_(WidthOf(labels)) {
    AddAnswers(action, [this] { Confirm(); });
  }
  void Redraw(Graphics& graphics) override {
    if (!graphics.BeginDrawing()) return;
    for (size_t i = 0; i < labels_.size(); ++i) {
      Rect line = LineAt(i);
      line.right = ToCoordinate(line.left - kLabelGap);
      line.left = kDialogMargin;
      DrawThemeLabel(line, labels_[i].Bytes(), {}, TextFlush::kRight);
    }
  }

 protected:
  Rect LineAt(size_t line) const {
    const int top = kDialogMargin + static_cast<int>(line) * (kLine + kGap);
    return RectAt(kDialogMargin + labelWidth_, top, kWidth - 2 * kDialogMargin - kLabel, kLine);
  }
  TextLine* AddNumber(size_t line, int32_t value, int left = 0) {
    Rect place = LineAt(line);
    place.left = ToCoordinate(place.left + left);
    place.right = ToCoordinate(place.left + kNumber);
    auto* field = new TextLine(this, place);
    field->SetText(string(std::to_string(value), kASCII));
    // Set only after the first text, so that nothing SetText does can reach AreNumbersGood while
    // the window is still being constructed.
    field->changed = [this] { action_->EnablePane(AreNumbersGood()); };
    return field;
  }
  // The number, if the whole text is one and lies within the bounds, both included. Empty text,
  // "12a", "+5" and digits too many for 32 bits all give nothing, since from_chars has to succeed
  // and stop exactly at the end.
  static std::optional<int32_t> NumberIn(const TextLine* field, int32_t from, int32_t to) {
    const string text = field->Text();
    int32_t number = 0;
    const char* const end = text.Bytes().data() + text.Bytes().size();
    const auto result = std::from_chars(text.Bytes().data(), end, number);
    const bool isGood = result.ec == std::errc() && result.ptr == end && number >= from && number <= to;
    return isGood ? std::optional(number) : std::nullopt;
  }
  virtual bool AreNumbersGood() const { return true; }

 private:
  static int HeightOf(size_t lines) {
    return kDialogMargin + static_cast<int>(lines) * (kLine + kGap) + kGap + kDialogButtonHeight + kDialogMargin;
  }
  static int WidthOf(const std::vector<string>& labels) {  // with the gap behind
    int width = kLabel;
    for (const string& each : labels) width = std::max(width, DialogTextWidth(each) + kLabelGap);
    return width;
  }
  const std::vector<string> labels_;
  const int labelWidth_;
};

class PageSetupWindow final : public LinesDialog {
 public:
  PageSetupWindow(const PageFormat& format, Window* parent)
      : LinesDialog(parent, Localized("Page Setup"), LocalizedLabels({"Paper size:", "Orientation:", "Scale:"}),
                    Localized("OK")),
        paper_(this, LineAt(0), Names(), format.paper),
        orientation_(this, LineAt(1), Orientations(), format.isLandscape),
        scaling_(AddNumber(2, format.scaling)) {
    NoteFocus(action_);
  }
  void Redraw(Graphics& graphics) override {
    LinesDialog::Redraw(graphics);
    Rect unit = LineAt(2);
    unit.left = ToCoordinate(unit.left + kNumber + 8);
    if (graphics.BeginDrawing()) DrawThemeLabel(unit, "%", {}, TextFlush::kLeft);
  }
  void Store(PageFormat& format) const {
    format.paper = paper_.Chosen();
    // 1 is the place of Landscape in Orientations(); the constructor relies on the same order when
    // it passes isLandscape as the first choice.
    format.isLandscape = orientation_.Chosen() == 1;
    format.scaling = Scaling().value_or(100);
  }

 private:
  // Keeps the order of Papers(), as the place in this list is what goes into and comes from
  // format.paper.
  static std::vector<std::string> Names() {
    std::vector<std::string> names;
    for (const Paper& each : Papers()) names.emplace_back(Localized(each.name).Bytes());
    return names;
  }
  static std::vector<std::string> Orientations() {
    return {std::string(Localized("Portrait").Bytes()), std::string(Localized("Landscape").Bytes())};
  }
  std::optional<int32_t> Scaling() const { return NumberIn(scaling_, 25, 400); }
  bool AreNumbersGood() const override { return Scaling().has_value(); }

  DialogChoice paper_, orientation_;
  TextLine* const scaling_;
};

class PrintWindow final : public LinesDialog {
 public:
  PrintWindow(const std::vector<Printer>& printers, Window* parent)
      : LinesDialog(parent, Localized("Print"), LocalizedLabels({"Printer:", "Copies:", "Pages:"}), Localized("Print")),
        printers_(printers),
        printer_(this, LineAt(0), Names(), Usual(), [this] { ShowCopies(); }),
        copies_(AddNumber(1, 1)),
        pages_(this, LineAt(2), {std::string(Localized("All Pages").Bytes()), std::string(Localized("Range").Bytes())},
               0, [this] { ShowRange(); }),
        first_(AddNumber(2, 1, kWidth - 2 * kDialogMargin - kLabel - 2 * kNumber - kGap)),
        last_(AddNumber(2, 1, kWidth - 2 * kDialogMargin - kLabel - kNumber)) {
    ShowCopies();
    ShowRange();
    NoteFocus(action_);
  }
  PrintOrder Order() const {
    PrintOrder order;
    if (printer_.Chosen() < printers_.size()) order.printer = printers_[printer_.Chosen()].name;
    if (!order.printer.empty()) order.copies = NumberIn(copies_, 1, 999).value_or(1);
    // Reads both without a test, which rests on AreNumbersGood: with a range chosen, Print is
    // enabled only while both are there. So this is for a confirmed window only.
    if (pages_.Chosen() == 1) order.firstPage = *First(), order.lastPage = *Last();
    return order;
  }

 private:
  std::vector<std::string> Names() const {
    std::vector<std::string> names;
    for (const Printer& each : printers_) names.push_back(each.name);
    // Behind all printers, so that their places match printers_; a choice equal to
    // printers_.size() means the file, and Order leaves the printer's name empty.
    names.emplace_back(Localized("Print to File").Bytes());
    return names;
  }
  size_t Usual() const {
    for (size_t i = 0; i < printers_.size(); ++i)
      if (printers_[i].isUsual) return i;
    // Without any printers this is Print to File, the only entry.
    return 0;
  }
  void ShowCopies() {
    copies_->EnablePane(printer_.Chosen() < printers_.size());
    action_->EnablePane(AreNumbersGood());
  }
  void ShowRange() {
    for (TextLine* each : {first_, last_}) each->ShowPane(pages_.Chosen() == 1);
    action_->EnablePane(AreNumbersGood());
  }
  std::optional<int32_t> First() const { return NumberIn(first_, 1, INT16_MAX); }
  // Not below the first page: with 5 in first_, a 3 here gives nothing, and Print is disabled.
  // While first_ is bad itself, the range begins at 1.
  std::optional<int32_t> Last() const { return NumberIn(last_, First().value_or(1), INT16_MAX); }
  // Only fields in use count: a bad number of copies doesn't matter for a file, nor do page
  // numbers with All Pages. That is why ShowCopies and ShowRange set the button anew when a choice
  // changes.
  bool AreNumbersGood() const override {
    const bool isForPrinter = printer_.Chosen() < printers_.size();
    return (!isForPrinter || NumberIn(copies_, 1, 999)) && (pages_.Chosen() == 0 || (First() && Last()));
  }

  // Has to stay before printer_: members are initialized in this order, and Names() and Usual()
  // read it to set up that choice.
  const std::vector<Printer> printers_;
  DialogChoice printer_;
  TextLine* const copies_;
  DialogChoice pages_;
  TextLine *const first_, *const last_;
};
}  // namespace

bool AskForPageSetup(PageFormat& format, Window* parent) {
  if (!Dialog::CanAsk()) return false;
  auto* window = new PageSetupWindow(format, parent);
  const Hold hold(window);
  if (window->Run() != Dialog::kConfirmed) return false;
  window->Store(format);
  return true;
}

std::optional<PrintOrder> AskForPrinter(Window* parent) {
  if (!Dialog::CanAsk()) return {};
  // The parent may go away while the first window runs, and the file dialog needs it afterwards.
  const WeakPointer<Window> weakParent(parent);
  PrintOrder order;
  {
    auto* window = new PrintWindow(Printers(), parent);
    const Hold hold(window);
    if (window->Run() != Dialog::kConfirmed) return {};
    // Copied out, as the Hold ends with this block, before the file dialog comes.
    order = window->Order();
  }
  if (!order.printer.empty()) return order;
  const auto path =
      AskForFile({.kind = FileDialogSpec::kSave, .suggestedName = "Untitled", .types = {{"PDF", "pdf"}}}, weakParent);
  if (!path) return {};
  order.path = *path;
  return order;
}
}  // namespace qz
