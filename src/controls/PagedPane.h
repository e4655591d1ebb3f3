// What page panels and tab panels have in common: of what lies in them, only the current page is shown. A pane lies on
// the page of its TabPanelIndex, from 1 on. The control of the system is the tabs, where there are any.
#pragma once
#include <optional>

#include "controls/OSControl.h"

namespace qz {
class PagedPane : public OSControl {
 public:
  using OSControl::OSControl;
  bool HoldsOthers() const override { return true; }
  int32_t ShownPage() const override { return shown_; }  // 0: none

 protected:
  void ShowPage(int32_t page);

  // After these two the shown page is still the same one, whatever its number is then; or the one that is at its place.
  // ShowPage has to follow.

  void MakePage(int32_t page);
  // Closes the controls on it, which may do anything meanwhile: then the page may have another number. Nothing: it has
  // gone already, or the panel has.
  struct Gone {
    int32_t page;
    bool wasShown;
  };
  std::optional<Gone> RemovePage(int32_t page);

 private:
  void MovePages(int32_t from, int32_t by);

  int32_t shown_ = 0;
  std::vector<int32_t*> closing_;  // pages whose controls are being closed
};
}  // namespace qz
