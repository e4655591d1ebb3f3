// A window for editors, and texts with brackets around what is selected there: "one [two] three".
#pragma once
#include <string>
#include <string_view>

#include "platform/toolbox/TextEncodingConverter.h"
#include "support/ControlWindow.h"
#include "text/TextUnits.h"
#include "text/UserEdit.h"
#include "text/editControl.h"

namespace qz {
struct MarkedText {
  explicit MarkedText(std::string_view marked) : text(ToUTF16(marked)) {}
  std::u16string text;
  uint32_t start = Take(u'['), end = Take(u']');

 private:
  uint32_t Take(char16_t mark) {
    const size_t at = text.find(mark);
    text.erase(at, 1);
    return static_cast<uint32_t>(at);
  }
};
inline std::string Marked(std::u16string text, uint32_t start, uint32_t end) {
  text.insert(end, 1, u']').insert(start, 1, u'[');
  return std::string(ConvertUnicodeToString(text, kUTF8).Bytes());
}

inline void Put(UserEdit& edit, std::string_view marked) {
  const MarkedText put(marked);
  edit.DeleteText(0, ~0u);
  edit.InsertUnicodeText(put.text);
  edit.SetSelection(put.start, put.end);
  edit.ForgetHistory();
}
inline std::string Shown(const UserEdit& edit) {
  return Marked(edit.GetUnicodeText(0, ~0u), edit.SelStart(), edit.SelEnd());
}

inline void Put(EditControl* field, std::string_view marked) {
  const MarkedText put(marked);
  field->SetText(ConvertUnicodeToString(put.text, kUTF8));
  field->SetSelection(static_cast<int32_t>(put.start), static_cast<int32_t>(put.end));
}
inline std::string Shown(EditControl* field) {
  return Marked(ToUTF16(field->GetText(kUTF8).Bytes()), static_cast<uint32_t>(field->GetSelStart()),
                static_cast<uint32_t>(field->GetSelEnd()));
}

class EditorTest : public ControlWindow {
 protected:
  static constexpr FontStructure kFont{nullptr, 0, 0, 0, 12};
  Window* Owner() { return Instance<RuntimeView>(window)->window; }
};
}  // namespace qz
