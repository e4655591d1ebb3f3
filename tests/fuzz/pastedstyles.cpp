// Styles from the clipboard: a byte with the length of the text that they are for, and the data, which is read as each
// of both kinds.
#include <cstdlib>

#include "text/UserEdit.h"

namespace qz {
namespace {
Scrap AllOf(UserEdit& edit) {
  edit.SetSelection(0, edit.GetTextLength());
  return edit.GetSelection(true);
}
}  // namespace

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  if (!size) return 0;
  for (OSType kind : {"ustl"_type, "styl"_type}) {
    Scrap scrap;
    scrap.Put("TEXT"_type, std::string(data[0], 'a'));
    scrap.Put(kind, std::string(reinterpret_cast<const char*>(data) + 1, size - 1));
    UserEdit edit, copy, second;  // the first may have fonts without a name
    edit.Paste(true, scrap);
    copy.Paste(true, AllOf(edit));
    second.Paste(true, AllOf(copy));
    if (second.GetTextLength() != data[0] || second.GetUStyl(0, ~0u) != copy.GetUStyl(0, ~0u)) abort();
  }
  return 0;
}
}  // namespace qz
