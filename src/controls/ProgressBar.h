// Progress bars, as windows see them. The language's class is RuntimeProgressBar.h.
#pragma once
#include <memory>

#include "controls/OSControl.h"

namespace qz {
class ProgressBar final : public OSControl {
 public:
  ProgressBar(SubPane* owner, int32_t tabPanelIndex, const Rect& bounds, int32_t value, int32_t maximum);
  ~ProgressBar() override;

  void SetValue(int32_t value) override;  // shown at once, with what else has changed in the window: a loop may set it
  // 0: nobody knows how much there is to do, and the bar moves; below: it stands.
  void SetMaximum(int32_t maximum) override;

  void Redraw(Graphics& graphics) override;

 private:
  bool TakesClick(int, int) const override { return true; }  // also while it is disabled

  class Ticker;
  class Refresher;
  void ShowState();
  int CalcBarPos() const;  // how many points are filled in the older look

  int32_t value_, maximum_;
  int phase_ = 0;
  std::unique_ptr<Ticker> ticker_;
  const std::unique_ptr<Refresher> refresher_;
};
}  // namespace qz
