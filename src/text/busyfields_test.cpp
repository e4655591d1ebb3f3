// Edit fields in a busy window: somebody types, selects, drags and undoes in them, while their handlers set texts,
// masks, formats and styles there. QZ_SEED=<number> repeats one run.
#include <gtest/gtest.h>

#include "qzruntime/application/yielding.h"
#include "qzruntime/runtime/accessors.h"
#include "qzruntime/text/MTStyledText.h"
#include "qzruntime/text/runEditControl.h"
#include "support/BusyWindow.h"
#include "support/InChild.h"
#include "support/Subclass.h"
#include "text/runEditControl.h"
#include "ui/clipboard.h"

namespace qz {
namespace {
using namespace busy;

constexpr int kFields = 5, kPasses = 1000;

string AnyText() {
  constexpr const char* kTexts[] = {"", "1234.5", "one two", "a\rb\r\nc\n", "שלום", "😀é", "12/3"};
  string text(kTexts[Random(std::size(kTexts))], kUTF8);
  for (int times = Random(20) ? 0 : 6; times > 0; --times) text = text + text;
  return text;
}

void SetAnything(RuntimeObject* field) {
  const int32_t number = Random(4) ? Random(20) : static_cast<int32_t>(numbers());
  const string text = AnyText();
  switch (Random(20)) {
    case 0:
      return editAppendText(field, text.storage());
    case 1:
      return editSelTextSetter(field, 0, text.storage());
    case 2:
      return editSelStartSetter(field, 0, number);
    case 3:
      return editSelLengthSetter(field, 0, number);
    case 4: {
      constexpr const char* kMasks[] = {"", "##/##", ">???", "&&&", "\\"};
      return EditMaskSetter(field, 0, string(kMasks[Random(std::size(kMasks))]).storage());
    }
    case 5:
      return stringSetter(field, offsetof(EditControlObject, format), string(Random(2) ? "#,##0.00" : "").storage());
    case 6:
      return editLimitTextSetter(field, 0, Random(3) ? 0 : number);
    case 7:
      return editPasswordSetter(field, 0, !Random(4));
    case 8:
      return editReadOnlySetter(field, 0, !Random(4));
    case 9: {
      const Object styledText = Object::Adopt(StyledTextObjectGetter(field, 0));
      if (styledText) StyledTextSetBold(styledText.get(), Random(4), Random(9), 1);
      const Object other = Object::Adopt(StyledTextObjectGetter(controls[0].get(), 0));
      return StyledTextObjectSetter(field, 0, other.get());
    }
    case 10:
      return editPasteFromClipboard(field);
    case 11:
      return editCopyToClipboard(field);
    case 12:
      return editToggleSelectionBold(field);
    case 13:
      return editScrollPositionSetter(field, number);
    case 14:
      return RuntimeSetFocus(field);
    case 15:
      return editTextSizeSetter(field, 0, Random(40));
    case 16:
      return RuntimeControlMove(field, Random(150), Random(150), Random(140), Random(100));
    default:
      editTextSetter(field, 0, text.storage());
  }
}

void PostInput() {
  if (Random(3)) {
    Input input = NextInput(10 + Random(200), 30 + Random(200));
    if (!Random(8)) input.button = 3;
    return TheDisplay().Post(input);
  }
  if (!Random(8)) {
    const auto length = static_cast<uint32_t>(Random(4));
    const ComposedText composed{std::u16string(length, u'n'), length, {{0, length, ComposedText::kRaw}}};
    return TheDisplay().Post({.kind = Input::kText, .text = Random(3) ? "" : "日本", .composed = composed});
  }
  constexpr uint32_t kKeys[] = {'1',    'a',    '/',    ' ',    0xFF08, 0xFF09, 0xFF0D,
                                0xFF51, 0xFF52, 0xFF53, 0xFF54, 0xFF57, 0xFFFF};
  const uint32_t key = kKeys[Random(std::size(kKeys))];
  const std::string typed = key < 0x80 ? std::string(1, static_cast<char>(key)) : "";
  if (Random(4))
    return TheDisplay().Post({.kind = Input::kKey, .held = Random(4) ? 0u : Input::kShift, .key = key, .text = typed});
  constexpr char kCommands[] = "zyxcva";
  TheDisplay().Post({.kind = Input::kKey, .held = Input::kControl, .key = static_cast<uint32_t>(kCommands[Random(6)])});
}

void Fill() {
  static RuntimeClass* const fields =
      Subclass("BusyField", EditClass(),
               {On(EditHooks.TextChange, Act), On(EditHooks.SelChange, Act), On(EditHooks.GotFocus, Act),
                On(EditHooks.LostFocus, Act), On(ControlHooks.Close, Act), On(EditHooks.EnableMenuItems, Act),
                On(EditHooks.ValidationError, Act), On(EditHooks.MouseUp, Act), On(EditHooks.MouseDown, MayTakeClick),
                On(EditHooks.KeyDown, [](RuntimeObject*, stringStorage*) -> uint8_t {
                  DoAnything();
                  return Random(8) == 0;
                })});
  std::erase_if(controls, [](const Object& each) { return each.get()->marks & kClosed; });
  while (HasWindow({30, 10, 230, 210}) && controls.size() < kFields) {
    auto made = Object::Adopt(WindowAllocateObject(window.get(), fields));
    auto* field = EditField(made.get());
    field->control.bounds = RectAt(Random(100), Random(100), 30 + Random(100), 10 + Random(90));
    field->control.visible = field->control.enabled = 1;
    for (uint8_t* flag : {&field->multiLine, &field->styled, &field->border, &field->scrollBarVertical,
                          &field->scrollBarHorizontal, &field->acceptTabs, &field->useFocusRing})
      *flag = static_cast<uint8_t>(Random(2));
    editTextSetter(made.get(), 0, AnyText().storage());
    Add(made);
  }
}

void RunPasses(uint32_t seed) {
  Begin(seed);
  postInput = PostInput;
  change = SetAnything;
  for (int pass = 0; pass < kPasses; ++pass) {
    Fill();
    for (int i = 0; i < 4; ++i) PostInput();
    DoAnything();
    RuntimeDoEvents(nullptr, -1);
  }
  End();
  EXPECT_GT(calls, kPasses);
}

TEST(BusyFields, BreakNothing) { RunSeeds(RunPasses); }
}  // namespace
}  // namespace qz
