// What a DataControl shows: four buttons that lead to the first, previous, next and last row, and a caption between
// them.
#pragma once
#include <array>
#include <map>
#include <string>

#include "controls/BevelButton.h"
#include "database/Records.h"
#include "graphics/Drawable.h"

namespace qz {
class DataControlPane final : public ClickablePane, BevelButtonDelegate {
 public:
  enum Way { kFirst, kPrevious, kNext, kLast, kWays };

  explicit DataControlPane(const RuntimeControl& control);

  database::Records records;             // that it leads through
  std::map<std::string, uint8_t> types;  // of bound columns, as in engine.h: the query's rows have shown them
  int fillings = 0;                      // how often the bound controls have been filled
  bool isUserMoving = false;             // with a button: the row is seen before Reposition comes

  void ShowWays();  // disables the buttons that lead nowhere
  int32_t GetBaseline(Graphics& graphics) const;

  void Redraw(Graphics& graphics) override;
  void EnablePane(bool enable) override;
  bool HandleAction(int32_t action) override;
  void OnSize() override;

 private:
  bool CanPress(int, int) override { return true; }  // nothing below it hears of a click
  void Press(int x, int y, int modifiers) override;
  void BevelButtonClicked(BevelButton* button) override;

  std::array<BevelButton*, kWays> buttons_{};
  std::array<DrawableRef, kWays> icons_;
};
}  // namespace qz
