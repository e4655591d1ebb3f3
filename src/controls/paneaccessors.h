// Properties whose value lives in the instance and, while there is a pane, in the pane too, which shows it.
//
//   Property<paneIntGetter, paneIntSetter>("BorderWidth As Integer", InPane<offsetof(Oval, borderWidth),
//                                                                           &OvalPane::borderWidth>())
//
// Both fields have the type that the accessors are for: int32_t, int16_t, uint8_t, stringStorage* or RuntimeObject*,
// the last two counted.
#pragma once
#include "qzruntime/controls/paneaccessors.h"
#include "ui/SubPane.h"

namespace qz {
struct PaneField {
  size_t offset;  // in the instance
  void* (*inPane)(SubPane* pane);
};

template <auto field, class PaneType, class Value>
void* FieldOf(SubPane* pane, Value PaneType::*) {
  return &(static_cast<PaneType*>(pane)->*field);
}
template <size_t offset, auto field>
intptr_t InPane() {  // what the accessors take as parameter
  static constexpr PaneField place{offset, [](SubPane* pane) { return FieldOf<field>(pane, field); }};
  return reinterpret_cast<intptr_t>(&place);
}
}  // namespace qz
