// The language's Canvas: the control that the application draws itself.
#pragma once
#include "controls/ClickablePane.h"

namespace qz {
struct CanvasEvents {
  Event<void(RuntimeObject*)> Paint{"Paint(g As Graphics)"};
  Event<void()> GotFocus{"GotFocus()"};
  Event<void()> LostFocus{"LostFocus()"};
  Event<uint8_t(stringStorage*)> KeyDown{"KeyDown(Key As String) As Boolean"};
  ClickEvents mouse;
  Event<void()> EnableMenuItems{"EnableMenuItems()"};
};
inline CanvasEvents CanvasHooks;

ObjectDefinition* CanvasClass();

// The fields of an instance.
struct CanvasControl {
  RuntimeControl control;
  RuntimeObject *backdrop, *graphics;  // counted; null: none, or nobody has asked yet
  uint32_t drawnBackdrop;              // the picture's Changes() when it was drawn last
  uint8_t acceptFocus, acceptTabs, useFocusRing, eraseBackground;
};

class RuntimeCanvas : public ClickablePane {
 public:
  explicit RuntimeCanvas(const RuntimeControl& control);
  ~RuntimeCanvas() override;

  bool HoldsOthers() const override { return true; }
  Rect UpdateBounds() const override;
  void Redraw(Graphics& graphics) override;
  bool IsPaintedByProgram() const override { return CanvasHooks.Paint.HandlerOf(Control()); }
  void InvalidateChangedBackdrop();
  void Scroll(const Rect& rect, int dx, int dy, bool moveControls);

  // What the application draws outside Paint keeps to where the canvas is seen now.
  void EstablishDrawingSurface() override;
  void OnSize() override { ClipKeptGraphics(); }
  void ClipKeptGraphics();

  bool AcceptFocus() const override;
  void GainedFocus() override { FocusHasChanged(CanvasHooks.GotFocus); }
  void LostFocus() override { FocusHasChanged(CanvasHooks.LostFocus); }
  bool HandleKeyPress(char character, int key, int modifiers) override;
  bool HandleUnicodeInput(char32_t character, int key, int modifiers) override;
  void EnableMenuOptions() override;

 private:
  Rect Seen() const { return SectRect(Bounds(), GetVisibleUpdateBounds()); }
  void DrawBackdrop(Graphics& graphics, CanvasControl& canvas) const;
  void RedrawAbove(const Rect& scrolled, int dx, int dy);
  void FocusHasChanged(const Event<void()>& event);
  bool KeyDown(const string& key);
};

void InvalidateChangedCanvases();  // whose Backdrop has been drawn on since it was shown. Once in each pass
}  // namespace qz
