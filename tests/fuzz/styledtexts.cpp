// A text with its styles, as a file that another machine has written: a byte that chooses the encoding, one with the
// length of the text, the text, and the data "styl".
#include "platform/display/Display.h"
#include "text/editControl.h"
#include "ui/ClassLib/window.h"
#include "ui/eventLayer.h"

namespace qz {
namespace {
EditControl* NewPane() {
  InstallEventQueue();
  SetDisplay(NewMemoryDisplay(400, 300));
  auto* window = new Window("Letter", {50, 50, 250, 350}, Window::kDocument);
  return newMultiLineStyledEditControl(nullptr, window, 0, {10, 10, 100, 200}, true, {}, false, false);
}
}  // namespace

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  static EditControl* const pane = NewPane();
  if (size < 2) return 0;
  constexpr uint32_t kEncodings[] = {kMacRoman, 1, kUTF8, kUTF16, kUnknownEncoding, kASCII};
  const std::string_view bytes(reinterpret_cast<const char*>(data) + 2, size - 2);
  const size_t length = std::min<size_t>(data[1], bytes.size());
  pane->SetTextAndStyle({bytes.substr(0, length), kEncodings[data[0] % std::size(kEncodings)]},
                        {bytes.substr(length), kUnknownEncoding});

  // What the field tells of itself gives the same field.
  const string text = pane->GetText(kMacRoman), style = pane->GetTextStyle();
  if (text.empty()) return 0;  // invisible marks have a style, but are none of that encoding's letters
  pane->SetTextAndStyle(text, style);
  if (pane->GetText(kMacRoman).Bytes() != text.Bytes() || pane->GetTextStyle().Bytes() != style.Bytes()) abort();
  return 0;
}
}  // namespace qz
