// The accessors of a caption's font, which many controls have: five properties, kept in a field `font` of the instance.
// Each change applies the whole font to the pane.
//
//   QZ_FONT_GETTERS(checkBox, CheckBoxControl)            checkBoxTextFontGetter, checkBoxTextSizeGetter, ...
//   QZ_FONT_SETTERS(checkBox, CheckBoxControl, CheckBox)  checkBoxTextFontSetter, ...; a CheckBox has setFont
//   .properties = {..., QZ_FONT_PROPERTIES(checkBox)}
#pragma once
#include "controls/RuntimeControl.h"
#include "qzruntime/runtime/accessors.h"

// Control is the instance struct, not the pane, and needs a member `font`, because offsetof finds
// the name's string in it. Only the TextFont getter accepts a null control, for which it gives a
// null string; the other four need a real one. The macro expands to exported definitions, so it
// may be used once for a prefix in the whole program.
#define QZ_FONT_GETTERS(prefix, Control)                                                \
  QZ_EXPORT stringStorage* prefix##TextFontGetter(RuntimeObject* control, intptr_t) {   \
    return control ? stringGetter(control, offsetof(Control, font.TextFont)) : nullptr; \
  }                                                                                     \
  QZ_EXPORT int32_t prefix##TextSizeGetter(RuntimeObject* control, intptr_t) {          \
    return Instance<Control>(control)->font.TextSize;                                   \
  }                                                                                     \
  QZ_EXPORT uint8_t prefix##BoldGetter(RuntimeObject* control, intptr_t) {              \
    return Instance<Control>(control)->font.Bold;                                       \
  }                                                                                     \
  QZ_EXPORT uint8_t prefix##ItalicGetter(RuntimeObject* control, intptr_t) {            \
    return Instance<Control>(control)->font.Italic;                                     \
  }                                                                                     \
  QZ_EXPORT uint8_t prefix##UnderlineGetter(RuntimeObject* control, intptr_t) {         \
    return Instance<Control>(control)->font.Underline;                                  \
  }

// Each setter stores the value first and then calls FontHasChanged, which reads the font back from
// the instance; the other way round, the pane would get the old font. TextSize is narrowed to 16
// bits: 12 stays 12, but 70000 would be kept as 70000 - 65536 = 4464. Use the macro where the name
// FontHasChanged of namespace qz can be found.
#define QZ_FONT_SETTERS(prefix, Control, PaneType)                                               \
  QZ_EXPORT void prefix##TextFontSetter(RuntimeObject* control, intptr_t, stringStorage* name) { \
    stringSetter(control, offsetof(Control, font.TextFont), name);                               \
    FontHasChanged<Control, PaneType>(control);                                                  \
  }                                                                                              \
  QZ_EXPORT void prefix##TextSizeSetter(RuntimeObject* control, intptr_t, int32_t size) {        \
    Instance<Control>(control)->font.TextSize = static_cast<int16_t>(size);                      \
    FontHasChanged<Control, PaneType>(control);                                                  \
  }                                                                                              \
  QZ_EXPORT void prefix##BoldSetter(RuntimeObject* control, intptr_t, uint8_t bold) {            \
    Instance<Control>(control)->font.Bold = bold;                                                \
    FontHasChanged<Control, PaneType>(control);                                                  \
  }                                                                                              \
  QZ_EXPORT void prefix##ItalicSetter(RuntimeObject* control, intptr_t, uint8_t italic) {        \
    Instance<Control>(control)->font.Italic = italic;                                            \
    FontHasChanged<Control, PaneType>(control);                                                  \
  }                                                                                              \
  QZ_EXPORT void prefix##UnderlineSetter(RuntimeObject* control, intptr_t, uint8_t underline) {  \
    Instance<Control>(control)->font.Underline = underline;                                      \
    FontHasChanged<Control, PaneType>(control);                                                  \
  }

// Expands to five entries without a comma at the end, so that it can stand last in a list or be
// followed by a comma and more. Both accessor macros must have been used with the same prefix, or
// the accessors declared, before this names them.
#define QZ_FONT_PROPERTIES(prefix)                                                     \
  Property<prefix##TextFontGetter, prefix##TextFontSetter>("TextFont As String"),      \
      Property<prefix##TextSizeGetter, prefix##TextSizeSetter>("TextSize As Integer"), \
      Property<prefix##BoldGetter, prefix##BoldSetter>("Bold As Boolean"),             \
      Property<prefix##ItalicGetter, prefix##ItalicSetter>("Italic As Boolean"),       \
      Property<prefix##UnderlineGetter, prefix##UnderlineSetter>("Underline As Boolean")

namespace qz {
// A caption's colour while it can't be used: a quarter of it over three quarters of middle grey.
inline RGBColor Dimmed(const RGBColor& color) {
  // The sum is worked out as an int, so it can't overflow 16 bits. Black gives 98304 / 4 = 0x6000,
  // full 0xFFFF gives 163839 / 4 = 0x9FFF, and 0x8000 stays as it is. A dimmed part therefore lies
  // between 0x6000 and 0x9FFF.
  auto dim = [](uint16_t part) { return static_cast<uint16_t>((part + 3 * 0x8000) / 4); };
  return {dim(color.red), dim(color.green), dim(color.blue)};
}

// PaneType must have a setFont that takes what getFont returns.
template <class Control, class PaneType>
void FontHasChanged(RuntimeObject* control) {
  // Without a pane nothing is applied, but the new value is already in the instance, for whoever
  // makes the pane later.
  if (auto* pane = PaneOf<PaneType>(control)) pane->setFont(Instance<Control>(control)->font.getFont());
}
}  // namespace qz
