#include "text/editControl.h"

#include <algorithm>
#include <utility>

#include "text/AtsuEditControl.h"
#include "text/runEditControl.h"
#include "ui/clipboard.h"

namespace qz {
void EditControl::Close() {
  if (RuntimeObject* field = std::exchange(owner_, nullptr)) EditorCloses(field, *this);
  SubPane::Close();
}

void EditControl::SetSelStartCharacter(int32_t start) {
  const int32_t count = GetSelCharacters();
  SetSelStart(OffsetOfCharacter(start));
  SetSelCharacters(count);
}
void EditControl::SetSelCharacters(int32_t count) {
  ++selectionsSet_;
  const int64_t end = std::clamp<int64_t>(int64_t{GetSelStartCharacter()} + count, 0, INT32_MAX);
  SetSelLength(OffsetOfCharacter(static_cast<int32_t>(end)) - GetSelStart());
}

bool EditControl::CanPaste() { return !IsReadOnly() && IsTextOnClipboard(); }

namespace {
EditControl* MultiLine(EditControl* made) {
  made->setMultiline(true);
  return made;
}
}  // namespace

EditControl* newEditControl(EditControlDelegate* delegate, SubPane* container, int32_t tabPanelIndex,
                            const Rect& bounds, bool border, const FontStructure& font) {
  return new AtsuEditControl(delegate, container, tabPanelIndex, bounds, font, {.hasBorder = border});
}
EditControl* newStyledEditControl(EditControlDelegate* delegate, SubPane* container, int32_t tabPanelIndex,
                                  const Rect& bounds, bool border, const FontStructure& font) {
  return new AtsuEditControl(delegate, container, tabPanelIndex, bounds, font, {.hasBorder = border, .isStyled = true});
}
EditControl* newMultiLineEditControl(EditControlDelegate* delegate, SubPane* container, int32_t tabPanelIndex,
                                     const Rect& bounds, bool border, const FontStructure& font, bool verticalScrollBar,
                                     bool horizontalScrollBar) {
  return MultiLine(new AtsuEditControl(
      delegate, container, tabPanelIndex, bounds, font,
      {.hasBorder = border, .hasVerticalBar = verticalScrollBar, .hasHorizontalBar = horizontalScrollBar}));
}
EditControl* newMultiLineStyledEditControl(EditControlDelegate* delegate, SubPane* container, int32_t tabPanelIndex,
                                           const Rect& bounds, bool border, const FontStructure& font,
                                           bool verticalScrollBar, bool horizontalScrollBar) {
  return MultiLine(new AtsuEditControl(delegate, container, tabPanelIndex, bounds, font,
                                       {.hasBorder = border,
                                        .isStyled = true,
                                        .hasVerticalBar = verticalScrollBar,
                                        .hasHorizontalBar = horizontalScrollBar}));
}

void editControlShellShutdown() {}
}  // namespace qz
