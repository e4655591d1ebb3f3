// The older look: controls in relief, which the library draws itself. They are made where RuntimeThreed() says so.
#pragma once
#include "graphics/Drawable.h"

namespace qz {
inline bool drawsControlsItself = false;  // as RuntimeThreed answers. Nothing but a test sets it

// The parts of all such controls that aren't straight lines: 'PICT' 132 of the application with the mask 133. Where it
// brings none, they are drawn. Null without memory.
Drawable* GetThreedImage();

struct ThreedState {
  bool pressed = false, isDefault = false, enabled = true;
};
void DrawThreedButton(Graphics& graphics, const Rect& bounds, const ThreedState& state);  // without its title

// ---- ThreedTriangle.cpp ----

void DrawThreedTriangle(Graphics& graphics, const Rect& bounds, int step);  // 0: closed, to 4: open
void DrawThreedTriangles(Graphics& parts, Graphics& mask);                  // what that takes from GetThreedImage

// ---- ThreedMarks.cpp ----

enum class ThreedMark : uint8_t { kRadio, kCheck };
// Of a value from 0 to 2. Answers where its title belongs.
Rect DrawThreedMark(Graphics& graphics, const Rect& bounds, ThreedMark mark, int value, const ThreedState& state);

// Filled up to that many points from the left; or stripes, moved by so many.
void DrawThreedProgressBar(Graphics& graphics, const Rect& bounds, int done);
void DrawThreedBusyBar(Graphics& graphics, const Rect& bounds, int moved);

void DrawThreedMarks(Graphics& parts, Graphics& mask);  // what these take from GetThreedImage
}  // namespace qz
