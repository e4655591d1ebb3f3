/*
 * Reads and replaces the whole text through the run methods of a derived class: Text joins the
 * texts of the copies from GetStyleRun, SetText removes the runs and appends a new one.
 */
#include "text/StyledTextImp.h"

#include "runtime/ObjectModel/ObjectDefinition.h"
#include "runtime/alert.h"
#include "text/MTStyledText.h"

namespace qz {
string StyledTextImp::Text() {
  string whole;
  const int32_t count = StyleRunCount();
  for (int32_t index = 0; index < count; ++index) {
    const Object run = GetStyleRun(index);
    if (run)
      whole += string(Instance<StyleRunData>(run.get())->text);
    else
      FailedAssertion("MTStyledText", 0, "data");
  }
  return whole;
}

void StyledTextImp::SetText(const string& text) {
  // The others move down, so the first goes each time.
  for (int32_t count = StyleRunCount(); count > 0; --count) RemoveStyleRun(0);
  const Object first = NewStyleRun();
  if (!first) return;
  auto* data = Instance<StyleRunData>(first.get());
  data->text = string(text).Detach();
  AppendStyleRun(*data);
}
}  // namespace qz
