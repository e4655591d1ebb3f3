// What the panes of all shapes have in common: no control lies in one, however large it is.
#pragma once
#include "controls/ClickablePane.h"
#include "controls/paneaccessors.h"

namespace qz {
class ShapePane : public ClickablePane {
 public:
  using ClickablePane::ClickablePane;
  bool CanContain(const SubPane*, bool, bool) const override { return false; }
};
}  // namespace qz

// Rows of a shape's table: fields of its instance that its pane has too, under the same names.
#define QZ_SHAPE_COLOR(declaration, Control, PaneType, field) \
  Property<paneIntGetter, paneIntSetter>(declaration, InPane<offsetof(Control, field), &PaneType::field>())
#define QZ_SHAPE_WIDTH(declaration, Control, PaneType, field) \
  Property<paneShortGetter, paneShortSetter>(declaration, InPane<offsetof(Control, field), &PaneType::field>())
