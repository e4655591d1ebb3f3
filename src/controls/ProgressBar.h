// Progress bars, as windows see them. The language's class is RuntimeProgressBar.h.
#pragma once
#include <memory>

#include "ui/SubPane.h"

namespace qz {
class OSControl;
class ProgressBar;

// Places are counted from the bar's corner.
class ProgressBarDelegate {
 public:
  virtual bool ProgressBarMouseDown(ProgressBar*, int /*x*/, int /*y*/) { return false; }  // true: the others follow
  virtual void ProgressBarMouseDrag(ProgressBar*, int /*x*/, int /*y*/) {}
  virtual void ProgressBarMouseUp(ProgressBar*, int /*x*/, int /*y*/) {}

 protected:
  ~ProgressBarDelegate() = default;
};

class ProgressBar final : public SubPane {
 public:
  // The delegate isn't owned, and outlives the bar; null: nobody hears of it.
  ProgressBar(ProgressBarDelegate* delegate, SubPane* owner, int32_t tabPanelIndex, const Rect& bounds, int32_t value,
              int32_t maximum);
  ~ProgressBar() override;

  void SetValue(int32_t value);
  void SetMaximum(int32_t maximum);  // 0: nobody knows how much there is to do, and the bar moves; below: it stands

  void Redraw(Graphics& graphics) override;
  bool HandleClick(int x, int y, int modifiers) override;
  void HandleMouseDrag(int x, int y) override;
  void HandleMouseUp(int x, int y) override;

 private:
  class Ticker;
  void ShowState();
  int CalcBarPos() const;  // how many points are filled in the older look

  ProgressBarDelegate* const delegate_;
  int32_t value_, maximum_;
  int phase_ = 0;
  OSControl* bar_ = nullptr;  // null in the older look
  std::unique_ptr<Ticker> ticker_;
};
}  // namespace qz
