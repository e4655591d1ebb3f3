// What the user is asked before something is printed.
#pragma once
#include "platform/toolbox/Printing.h"
#include "ui/ClassLib/window.h"

namespace qz {
// Paper, orientation and scaling. False: cancelled, and nothing has changed. A parent has the dialog as its sheet.
bool AskForPageSetup(PageFormat& format, Window* parent);

struct PrintOrder {
  std::string printer{};  // empty: a PDF file
  std::string path{};     // of that
  int32_t copies = 1;
  int32_t firstPage = 1, lastPage = INT16_MAX;
};
std::optional<PrintOrder> AskForPrinter(Window* parent);  // nothing: cancelled
}  // namespace qz
