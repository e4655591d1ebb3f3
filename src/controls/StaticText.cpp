/*
 * Draws a text label and keeps its properties in the runtime object. The pane holds no copy of
 * text, font or colour: the setters write the object's fields and invalidate the pane, and the
 * next Redraw reads the fields afresh. A setter may also run while the label has no pane; then
 * just the field changes. A data control uses the same way in, as its values arrive through the
 * caption setter.
 */
#include "controls/StaticText.h"

#include <utility>

#include "controls/captionfont.h"
#include "controls/datasource.h"
#include "graphics/Graphics.h"
#include "qzruntime/controls/StaticText.h"
#include "runtime/notifiers.h"
#include "strings/captions.h"

namespace qz {
namespace {
// The property table reaches these fields by offset. The strings, the font's name among them, hold
// references that StaticTextDestructor gives back, so a new string field has to be added there as
// well.
struct StaticTextControl {
  RuntimeControl control;
  ObjFontStructure font;
  stringStorage* text;
  int16_t align;
  uint32_t color;
  uint8_t multiLine;
  stringStorage *dataSource, *dataField;
  static const DataAwareControl dataAware;
};
StaticTextControl* Label(RuntimeObject* label) { return Instance<StaticTextControl>(label); }

using Alignment = Graphics::Alignment;
// A value that is neither centre nor right counts as left, so 0, 3 and -1 all draw alike, while
// the field keeps the number it was given.
Alignment ToAlignment(int16_t align) {
  return align == kTextAlignCenter  ? Alignment::kCenter
         : align == kTextAlignRight ? Alignment::kRight
                                    : Alignment::kLeft;
}

// What the object has is drawn.
class StaticTextPane final : public ClickablePane {
 public:
  explicit StaticTextPane(const RuntimeControl& control) : ClickablePane(control, StaticTextHooks.mouse) {}

  // The area to redraw and clip to, which may be larger than the control. Text beyond ASCII adds 4
  // above and below: a label from 20 to 60 is redrawn from 16 to 64. As this follows the text now
  // in the object, a change of text has to invalidate both the old area and the new one.
  Rect UpdateBounds() const override {
    constexpr int kAccents = 4;  // Thai ones are higher than a usual label
    Rect seen = Bounds();
    if (!Control() || string(Label(Control())->text).ContainsOnlyASCII()) return seen;
    seen.top = ToCoordinate(seen.top - kAccents);
    seen.bottom = ToCoordinate(seen.bottom + kAccents);
    return seen;
  }

  // Notes whether the window is active, for Redraw to choose the colour by. The action still goes
  // on to the base class, whose answer is returned.
  bool HandleAction(int32_t action) override {
    if (action == kActivated || action == kDeactivated) {
      looksActive_ = action == kActivated;
      InvalidatePane();
    }
    return ClickablePane::HandleAction(action);
  }

  void Redraw(Graphics& graphics) override {
    if (!Control()) return;
    const StaticTextControl& label = *Label(Control());
    const string text = StripAmpersand(string(label.text));
    // Tested after the markers are gone: a caption of a single "&" has nothing to draw either.
    if (text.empty()) return;
    const DrawingState before = graphics.State();
    const GraphicsClipSaver clip(graphics);
    // Wider than Bounds() where the text has accents; DrawLines narrows it again for lines that
    // don't fit.
    graphics.ClipRect(UpdateBounds());
    graphics.TextFont(label.font.getFont());
    const RGBColor color = ToRGBColor(label.color);
    // The full colour needs both an enabled control and an active window.
    graphics.RGBForeColor(IsEnabled() && looksActive_ ? color : Dimmed(color));
    if (label.multiLine)
      graphics.DrawWrapText(text, Bounds(), ToAlignment(label.align));
    else
      DrawLines(graphics, text, ToAlignment(label.align));
    graphics.SetState(before);
  }

  DataControlBinding binding;

 private:
  // The first one is in the middle of the height.
  void DrawLines(Graphics& graphics, const string& text, Alignment alignment) const {
    // Line ends are searched for byte by byte below, which would find halves of other characters
    // in UTF-16. Other encodings stay, and each line is made with the encoding of the whole.
    const string lines = EncodingOf(text.storage()) == kUTF16 ? text.GetUTF8String() : text;
    const uint32_t encoding = EncodingOf(lines.storage());
    const int height = graphics.FontHeight();
    // The baseline of the first line. With a top of 20, a height of 40, a font height of 14 and an
    // ascent of 11 it is 20 + 11 + 13 = 44. Further lines go below it, so the block as a whole
    // isn't centred.
    int64_t y = Bounds().top + graphics.FontAscent() + (Height() - height) / 2;
    // Stops once a line would start below the control, so a long text costs no more than what can
    // be seen of it.
    for (std::string_view rest = lines.Bytes(); !rest.empty() && y - height <= Bounds().bottom;) {
      const size_t end = std::min(rest.find_first_of("\r\n"), rest.size());
      // The line's lower end is its baseline plus the descent, which is the font height less the
      // ascent.
      const bool isWhole = y + height - graphics.FontAscent() <= Bounds().bottom;
      // A later line that is cut off must not show in the extra strip kept for accents, so the
      // clip shrinks to the control itself. It can stay so, because the lines after it lie lower
      // still. The first line keeps the wider clip.
      if (rest.size() < lines.Bytes().size() && !isWhole) graphics.ClipRect(Bounds());
      // An empty line draws nothing, but y still moves on below.
      if (const string line(rest.substr(0, end), encoding); end > 0) {
        // With a width of 150 and a line of 30 the room is 120, and the indent 60 in the middle or
        // 120 at the right. A line that is too wide has negative room: it then loses its start, or
        // both ends when centred.
        const int room = alignment == Alignment::kLeft ? 0 : Width() - graphics.StringWidth(line);
        const int indent = alignment == Alignment::kCenter ? room / 2 : room;
        graphics.DrawString(line, Bounds().left + indent, static_cast<int32_t>(y));
      }
      // "\r\n" is one line end, "\n\r" two. The last line has no end to skip, so the sum is
      // limited to what is left.
      const size_t ending = rest.substr(end).starts_with("\r\n") ? 2 : 1;
      rest.remove_prefix(std::min(end + ending, rest.size()));
      y += height + graphics.FontLeading();
    }
  }

  bool looksActive_ = true;
};

// Does nothing for a label without a pane, so that properties can be set before one is made.
void LookHasChanged(RuntimeObject* label) {
  if (SubPane* pane = PaneOf(label)) pane->InvalidatePane();
}
// Redraws only if the value differs. The type comes from the field alone, so the argument is
// converted to it before the comparison.
template <class Value>
void Change(RuntimeObject* label, Value StaticTextControl::*field, std::type_identity_t<Value> value) {
  if (std::exchange(Label(label)->*field, value) != value) LookHasChanged(label);
}
}  // namespace

// Made once, at the first call. Text and Caption are two names of the same field with the same
// setter.
ObjectDefinition* StaticTextClass() {
  static ObjectDefinition* const definition = Define(
      {.name = "StaticText",
       .super = RectControlClass(),
       .objectSize = sizeof(StaticTextControl),
       .finalizer = Code<StaticTextDestructor>(),
       .properties = {Field<staticCaptionSetter>("Text As String", QZ_FIELD(StaticTextControl, text)),
                      Field<staticCaptionSetter>("Caption As String", QZ_FIELD(StaticTextControl, text)),
                      Property<shortGetter, staticTextAlignSetter>("TextAlign As Integer",
                                                                   offsetof(StaticTextControl, align)),
                      Field<staticTextColorSetter>("TextColor As Color", QZ_FIELD(StaticTextControl, color)),
                      Field<staticTextFontSetter>("TextFont As String", QZ_FIELD(StaticTextControl, font.TextFont)),
                      Property<shortGetter, staticTextSizeSetter>("TextSize As Integer",
                                                                  offsetof(StaticTextControl, font.TextSize)),
                      Field<staticAttributeSetter>("Bold As Boolean", QZ_FIELD(StaticTextControl, font.Bold)),
                      Field<staticAttributeSetter>("Italic As Boolean", QZ_FIELD(StaticTextControl, font.Italic)),
                      Field<staticAttributeSetter>("Underline As Boolean", QZ_FIELD(StaticTextControl, font.Underline)),
                      Field<StaticTextMultilineSetter>("MultiLine As Boolean", QZ_FIELD(StaticTextControl, multiLine)),
                      Property<StaticTextDataSourceGetter, StaticTextDataSourceSetter>("DataSource As String"),
                      Field<StaticTextDataFieldSetter>("DataField As String", QZ_FIELD(StaticTextControl, dataField))},
       .methods = {Method<StaticTextSetString>("setString(Str As String)")},
       .events = Events(StaticTextHooks),
       .handlers = {Handler<StaticTextCreatePane>(ControlHooks.CreatePane)},
       .interfaces = {StringInterfaceClass()}});
  return definition;
}

// The pane is stored in the object before the binding is made, since the binding is given only the
// label and has to find the pane through it.
QZ_EXPORT void StaticTextCreatePane(RuntimeObject* label) {
  RuntimeControl& control = Label(label)->control;
  control.pane = new StaticTextPane(control);
  BindToDataControl<StaticTextControl, StaticTextPane>(label);
}

// Each field is emptied before its reference is given back, so none is left pointing to a string
// that may be gone.
QZ_EXPORT void StaticTextDestructor(RuntimeObject* object) {
  StaticTextControl* label = Label(object);
  for (stringStorage** text : {&label->text, &label->dataSource, &label->dataField, &label->font.TextFont})
    RemoveReference(std::exchange(*text, nullptr));
}

// Case counts as a change. The text is stored even if it is equal; only the redrawing is spared.
// The first call must come before the store, because the area to redraw is worked out from the
// stored text.
QZ_EXPORT void staticCaptionSetter(RuntimeObject* label, intptr_t, stringStorage* text) {
  const bool changes = string(Label(label)->text).CompareWithCase(string(text)) != 0;
  if (changes) LookHasChanged(label);  // the old text may have had higher accents
  stringSetter(label, offsetof(StaticTextControl, text), text);
  if (changes) LookHasChanged(label);
}
QZ_EXPORT void StaticTextSetString(RuntimeObject* label, stringStorage* text) { staticCaptionSetter(label, 0, text); }

// Cut to 16 bits before it is compared and stored: 65537 becomes 1.
QZ_EXPORT void staticTextAlignSetter(RuntimeObject* label, intptr_t, int32_t align) {
  Change(label, &StaticTextControl::align, static_cast<int16_t>(align));
}
QZ_EXPORT void staticTextColorSetter(RuntimeObject* label, intptr_t, uint32_t color) {
  Change(label, &StaticTextControl::color, color);
}
// Redraws without comparing, as do the setters for size and style.
QZ_EXPORT void staticTextFontSetter(RuntimeObject* label, intptr_t, stringStorage* name) {
  stringSetter(label, offsetof(StaticTextControl, font.TextFont), name);
  LookHasChanged(label);
}
QZ_EXPORT void staticTextSizeSetter(RuntimeObject* label, intptr_t, int32_t size) {
  Label(label)->font.TextSize = static_cast<int16_t>(size);
  LookHasChanged(label);
}
// Shared by Bold, Italic and Underline; the attribute is the offset of the field to set.
QZ_EXPORT void staticAttributeSetter(RuntimeObject* label, intptr_t attribute, uint8_t on) {
  boolSetter(label, attribute, on);
  LookHasChanged(label);
}
QZ_EXPORT void StaticTextMultilineSetter(RuntimeObject* label, intptr_t, uint8_t multiLine) {
  Change(label, &StaticTextControl::multiLine, multiLine);
}

// In the table below, a value from the data control goes through the caption setter and so
// replaces Text, and reading gives back the text as it is now. Being writable or not changes
// nothing for a label.
QZ_DATA_ACCESSORS(StaticText, StaticTextControl, StaticTextPane)

const DataAwareControl StaticTextControl::dataAware{
    .dataField = offsetof(StaticTextControl, dataField),
    .show = [](RuntimeObject* label, const string& value) { staticCaptionSetter(label, 0, value.storage()); },
    .read = [](RuntimeObject* label) -> std::optional<string> { return string(Label(label)->text); },
    .setWritable = [](RuntimeObject*, bool) {}};
}  // namespace qz
