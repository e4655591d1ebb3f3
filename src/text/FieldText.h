// What an edit field holds: the text as it was typed, and the form in which that shows.
//
// A field with a Format shows its value in that form while it doesn't have the keys, and as it was typed while it has
// them. Nobody else swaps the two. Whatever comes into the editor in another way is the typed text from then on.
//
// It is a part of the field's instance, and begins with zeros. An editor that may be null is one that the field doesn't
// have now.
#pragma once
#include <cstdint>

#include "strings/KOVAstring.h"

namespace qz {
class EditControl;

class FieldText {
 public:
  string Typed(EditControl* editor) const;
  const string& Formatted() const { return formatted_; }  // as it was shown last

  void Set(const string& typed, EditControl* editor);
  // By a program. One that gives back what it reads there, while that is formatted, changes nothing; but an empty text
  // always clears the field, also where the format shows nothing.
  void Assign(const string& text, EditControl* editor);

  // Lets the editor show what it has to show now. The selection in the typed text comes back with it. Handlers may
  // close the editor.
  void Show(EditControl& editor, const string& format);
  void SelectAll() { selStart_ = 0, selEnd_ = INT32_MAX; }  // of the typed text, when it comes back

  // Between these the typed text shows, so that a part of it can be changed. Show follows.
  void BeginChange(EditControl& editor);
  void EndChange() { --changes_; }

 private:
  void ShowTyped(EditControl& editor);

  string typed_;  // while that isn't in the editor; else as it was set last
  string formatted_;
  int32_t selStart_, selEnd_;  // in the typed text, while it isn't in the editor
  int32_t changes_;            // that have begun
};
}  // namespace qz
