#include "text/FieldText.h"

#include "qzruntime/strings/numbertexts.h"
#include "strings/comparison.h"
#include "text/editControl.h"
#include "ui/eventLayer.h"

namespace qz {
namespace {
double Read(const string& typed) { return StringVal(typed.storage()); }
string Format(double value, const string& format) { return string::Adopt(StringFormat(value, format.storage())); }
}  // namespace

string FieldText::Typed(EditControl* editor) const {
  return editor && !editor->ShowsFormatted() ? editor->GetText(kUTF8) : typed_;
}

void FieldText::Set(const string& typed, EditControl* editor) {
  typed_ = typed;
  if (editor) editor->SetText(typed);
}

void FieldText::Assign(const string& text, EditControl* editor) {
  const bool isShown = !text.empty() && editor && editor->ShowsFormatted() && formatted_.CompareWithCase(text) == 0;
  if (!isShown) Set(text, editor);
}

void FieldText::Show(EditControl& editor, const string& format) {
  if (changes_ || format.empty() || GetFocusPane() == &editor) return ShowTyped(editor);
  const bool showsFormatted = editor.ShowsFormatted();
  if (!showsFormatted) {
    typed_ = editor.GetText(kUTF8);
    selStart_ = editor.GetSelStart();
    selEnd_ = editor.GetSelEnd();
  }
  const string now = Format(Read(typed_), format);
  if (showsFormatted && formatted_.CompareWithCase(now) == 0) return;
  formatted_ = now;
  editor.ShowForm(now, true, 0, 0);
}

void FieldText::ShowTyped(EditControl& editor) {
  if (editor.ShowsFormatted()) editor.ShowForm(typed_, false, selStart_, selEnd_);
}

void FieldText::BeginChange(EditControl& editor) {
  ++changes_;
  if (editor.ShowsFormatted() && editor.HasSelection() && editor.GetSelLength() == editor.GetTextLength()) SelectAll();
  ShowTyped(editor);
}
}  // namespace qz
