// The pane of a plug-in's control: it hands everything that happens to it to the functions in the plug-in's record.
#pragma once
#include "controls/RuntimeControl.h"
#include "plugins/host.h"
#include "runtime/ClassLib/RuntimeThread.h"
#include "runtime/backgroundTask.h"

namespace qz {
class CustomControlPane final : public SubPane {
 public:
  CustomControlPane(RuntimeControl& control, const KOVAcontrol& record);
  void Open();  // once the control has it
  void Close() override;

  RuntimeObject* Drawing() const { return drawn_; }  // the Graphics while it is drawn; null: it isn't
  void* ControlHandle();

  void Redraw(Graphics& graphics) override;
  Rect UpdateBounds() const override;

  bool HandleClick(int x, int y, int modifiers) override;
  void HandleMouseDrag(int x, int y) override { Tell(plugin_.mouseDrag, x, y); }
  void HandleMouseUp(int x, int y) override { Tell(plugin_.mouseUp, x, y); }
  void HandleMouseMove(int x, int y) override;
  void HandleMouseEnter() override { Tell(plugin_.mouseEnter); }
  void HandleMouseExit() override { Tell(plugin_.mouseExit); }
  bool HandleMouseWheel(int x, int y, int, int dy) override { return Ask(plugin_.mouseWheel, x, y, dy); }
  bool ChangeCursor(int x, int y) override;

  bool AcceptFocus() const override;
  void GainedFocus() override;
  void LostFocus() override;
  bool HandleUnicodeInput(char32_t character, int key, int modifiers) override;
  bool HandleKeyPress(char character, int key, int modifiers) override;
  bool HandleCmdKeyPress(char character, int key, int modifiers) override;
  void EnableMenuOptions() override;
  bool HandleRuntimeMenuCommand(RuntimeObject* item) override;

  void EnablePane(bool enable) override;
  void MovePane(const Rect& bounds) override;
  bool HandleAction(int32_t action) override;

 private:
  struct Idler : BackgroundTask {
    explicit Idler(CustomControlPane& pane) : BackgroundTask(10), pane(pane) {}
    void PerformTask() override { pane.Idle(); }
    CustomControlPane& pane;
  };

  // The function may close the window. Without one nothing happens. False: the pane has closed, and may be gone.
  template <class... Parameters>
  bool Tell(void (*function)(RuntimeObject*, Parameters...), std::type_identity_t<Parameters>... arguments) {
    const Hold hold(this);
    if (function && GetRunControl() && !hold.IsClosing())
      CallApplication(function, &GetRunControl()->object, arguments...);
    return !hold.IsClosing();
  }
  // True: handled; or the pane has closed, and may be gone.
  template <class... Parameters>
  bool Ask(uint8_t (*function)(RuntimeObject*, Parameters...), std::type_identity_t<Parameters>... arguments) {
    const Hold hold(this);
    const bool isHandled = function && GetRunControl() && !hold.IsClosing() &&
                           CallApplication(function, &GetRunControl()->object, arguments...).result;
    return isHandled || hold.IsClosing();
  }

  void VisibilityChanged(bool visible) override;
  void Idle();
  bool HasRival();  // for the focus
  void DecideFocusRing();

  const KOVAcontrol& record_;
  const KOVAcontrolBehaviour& plugin_;
  std::unique_ptr<Idler> idler_;
  UnderWay idle_;
  RuntimeObject* drawn_ = nullptr;
  std::optional<bool> showsFocus_;  // by a ring; none: not decided yet
  bool lookedActive_ = true;        // as far as the plug-in knows
};

// The plug-in's record of a control's class, or of the superclass that has one. Null: it is no plug-in's.
const KOVAcontrol* ControlRecordOf(RuntimeObject* control);
}  // namespace qz
