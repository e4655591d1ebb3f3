// What an edit field holds: its text, and the form in which that shows.
//
// A field with a Format holds an amount, which has three forms. Nobody else swaps them. In Germany:
//   "1.234,50"  formatted, while it doesn't have the keys
//   "1234,5"    as its user types it, while it has them
//   "1234.5"    as programs write it: what they assign, what sources and databases get, and what shows while a program
//               changes a part of it
// Whatever comes into the editor in another way is the text in the form that was there.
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
  string Typed(EditControl* editor) const;                // for programs: a number has a point, whoever wrote it
  const string& Formatted() const { return formatted_; }  // as it was shown last

  void Set(const string& typed, EditControl* editor);
  // By a program. One that gives back what it reads there, while that is formatted, changes nothing; but an empty text
  // always clears the field, also where the format shows nothing. Between BeginChange and EndChange a text that is
  // there already changes nothing: what follows the field, as a slider, sets it again while somebody types.
  void Assign(const string& text, EditControl* editor);

  // Lets the editor show what it has to show now. The selection in the typed text comes back with it. Handlers may
  // close the editor.
  void Show(EditControl& editor, const string& format);
  // For a program that reads the text when its user leaves: what he has typed that the field understands, but CDbl
  // doesn't, as "€ 12,50", shows as the number alone.
  void ShowForCDbl(EditControl& editor);
  // The editor closes: the text stays as it was typed, and so the next one shows it.
  void Keep(EditControl& editor);
  string Style() const { return style_; }  // then, as the editor's GetTextStyle
  // For programs then: as Typed, but a number as its user has typed it where CDbl would take "1.234" for a thousand.
  string WithoutEditor() const;
  void SelectAll() { selStart_ = 0, selEnd_ = INT32_MAX; }  // of the typed text, when it comes back

  // Between these no formatted text shows, so that a part of the text can be changed. Show follows.
  void BeginChange(EditControl& editor);
  void EndChange() { --changes_; }

 private:
  void Take(EditControl& editor);
  void ShowTyped(EditControl& editor);
  void ShowForUser(EditControl& editor);

  string typed_;    // for programs, while that isn't in the editor; else as it was set last
  string forUser_;  // the same as its user saw it last; empty: never
  string formatted_;
  string style_;
  int32_t selStart_, selEnd_;  // in the text, while that isn't in the editor
  int32_t changes_;            // that have begun
  bool showsForUser_;          // the editor has the user's form
  bool isPercentage_;          // the format has a percent sign
  bool isByUser_;              // somebody has typed it: what is no number stays as it is
};
}  // namespace qz
