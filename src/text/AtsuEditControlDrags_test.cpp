#include "platform/toolbox/Scrap.h"
#include "text/EditorTest.h"
#include "ui/Drag.h"

namespace qz {
namespace {
using namespace std::chrono_literals;

// Two fields, one above the other.
class TextDrags : public EditorTest {
 protected:
  void SetUp() override {
    ControlWindow::SetUp();
    upper = Field(10, "one two three");
    lower = Field(60, "four five");
  }
  EditControl* Field(int16_t top, const char* text, EditControlDelegate* delegate = nullptr) {
    EditControl* field = newEditControl(delegate, Owner(), 0, {top, 10, ToCoordinate(top + 30), 190}, true, kFont);
    field->SetText(text);
    Yield();
    return field;
  }
  // The mouse, at a place of the text.
  void Post(Input::Kind kind, EditControl* field, int32_t offset, int button = 1, uint32_t held = 0) {
    const Rect& bounds = field->Bounds();
    int x = 4;
    while (x < field->Width() && field->InsertionPosAtXY(x, 15) < offset) ++x;
    TheDisplay().Post(
        {.kind = kind, .x = kLeft + bounds.left + x + 1, .y = kTop + bounds.top + 15, .button = button, .held = held});
  }
  void Select(EditControl* field, int32_t start, int32_t end) {
    clock.Advance(1s);
    Post(Input::kDown, field, start), Post(Input::kMove, field, end), Post(Input::kUp, field, end);
    Yield();
    clock.Advance(1s);  // the next click is no double click
  }
  Clock::Test clock{1h};
  EditControl *upper = nullptr, *lower = nullptr;
};

TEST_F(TextDrags, SelectedTextGoesWithTheMouse) {
  struct {
    bool isOther;
    int32_t place;
    uint32_t held;
    const char *upper, *lower;
  } cases[] = {{false, 13, 0, "one three[two ]", "[]four five"},
               {false, 13, Input::kAlt, "one two three[two ]", "[]four five"},
               {false, 6, 0, "one [two ]three", "[]four five"},
               {true, 5, 0, "one [two ]three", "four [two ]five"}};
  for (auto& c : cases) {
    upper->SetText("one two three");
    lower->SetText("four five");
    Select(upper, 4, 8);
    ASSERT_EQ(Shown(upper), "one [two ]three");
    EditControl* into = c.isOther ? lower : upper;
    Post(Input::kDown, upper, 6);
    Post(Input::kMove, upper, 9);
    Post(Input::kMove, into, c.place, 1, c.held);
    Post(Input::kUp, into, c.place, 1, c.held);
    Yield();
    EXPECT_EQ(Shown(upper), c.upper);
    EXPECT_EQ(Shown(lower), c.lower);
    EXPECT_EQ(GetFocusPane(), into);
  }
  lower->EditUndo();
  EXPECT_EQ(lower->GetText(kUTF8).Bytes(), "four five");
}

TEST_F(TextDrags, EscapeAndTheEndOfItsFieldEndADrag) {
  auto drag = [&] {
    Select(upper, 4, 8);
    Post(Input::kDown, upper, 6);
    Post(Input::kMove, lower, 5);
    Yield();
  };
  drag();
  PostKey(0xFF1B);
  Post(Input::kUp, lower, 5);
  Yield();
  EXPECT_EQ(Shown(upper) + Shown(lower), "one [two ]three[]four five");

  drag();
  upper->Close();
  Post(Input::kUp, lower, 5);
  Yield();
  EXPECT_EQ(Shown(lower), "[]four five");
}

TEST_F(TextDrags, AHandlerMayCloseTheFields) {
  struct : EditControlDelegate {
    bool EditControlTextChange(EditControl*) override {
      for (EditControl* each : std::exchange(closes, {})) each->Close();
      return false;
    }
    std::vector<EditControl*> closes{};
  } closer;
  EditControl* target = Field(100, "six", &closer);
  Select(upper, 4, 8);
  Post(Input::kDown, upper, 6);
  Post(Input::kMove, target, 1);
  Yield();
  closer.closes = {upper, target};
  Post(Input::kUp, target, 1);
  Yield();
  EXPECT_TRUE(closer.closes.empty());
  EXPECT_FALSE(GetCaptureMouse() || CancelDrag());

  target = Field(100, "six", &closer);
  closer.closes = {target};
  TheDisplay().SetClipboard({{"text/plain", "more"}}, Exchange::kPrimary);
  Post(Input::kDown, target, 1, 3), Post(Input::kUp, target, 1, 3);
  Yield();
  EXPECT_TRUE(closer.closes.empty());
}

TEST_F(TextDrags, EndWithTheDropWhateverItsHandlersShow) {
  struct : EditControlDelegate {
    bool EditControlTextChange(EditControl*) override {
      if (isTold) isDragged = CancelDrag();  // as Escape does in a dialog that it shows
      return false;
    }
    bool isTold = false, isDragged = true;
  } listener;
  EditControl* target = Field(100, "six", &listener);
  auto drag = [&] {
    Select(upper, 4, 8);
    Post(Input::kDown, upper, 6);
    Post(Input::kMove, target, 0);
    Yield();
    listener.isTold = true;
    Post(Input::kUp, target, 0);
  };
  drag();
  Yield();
  EXPECT_FALSE(listener.isDragged);
  EXPECT_EQ(Shown(target), "[two ]six");

  drag();
  RuntimeObject* other = RuntimeNewObject(LookupObjectDefinition(WindowBaseClass()));  // where the mouse rests
  WindowMove(other, kLeft, kTop, 200, 150);
  RuntimeShowWindow(other);
  Instance<RuntimeView>(other)->window->AboutToYield();
  Yield();
  EXPECT_EQ(target->GetText(kUTF8).Bytes(), "two six");
  RuntimeCloseWindow(other);
  RuntimeUnlockObject(other);
}

TEST_F(TextDrags, TheMiddleButtonPastesWhatIsSelected) {
  auto click = [&](EditControl* field, int32_t offset) {
    Post(Input::kMove, field, offset);
    Post(Input::kDown, field, offset, 3), Post(Input::kUp, field, offset, 3);
    Yield();
  };
  auto primary = [] { return TheDisplay().Clipboard("text/plain", Exchange::kPrimary).value_or("none"); };
  Select(upper, 4, 8);
  EXPECT_EQ(primary(), "two ");
  click(lower, 5);
  click(upper, 0);
  click(upper, 4);
  EXPECT_EQ(Shown(upper) + Shown(lower), "two two []one two threefour two []five") << "it can be pasted again";
  upper->EditUndo();
  EXPECT_EQ(upper->GetText(kUTF8).Bytes(), "two one two three");

  TheDisplay().SetClipboard({{"text/plain", "elsewhere"}}, Exchange::kPrimary);
  lower->SetText("");
  click(lower, 0);
  EXPECT_EQ(Shown(lower), "elsewhere[]");
  lower->SetReadOnly(true);
  click(lower, 3);
  EXPECT_EQ(Shown(lower), "els[]ewhere") << "a click like the others";

  lower->SetReadOnly(false);
  lower->setPasswordMode(true);
  Select(lower, 0, 4);
  EXPECT_EQ(primary(), "elsewhere") << "nothing of a password gets out";
  TheDisplay().Post({.kind = Input::kDeactivated});
  Yield();
  lower->SetText("");
  click(lower, 0);
  EXPECT_EQ(Shown(lower), "elsewhere[]") << "also with the click that brings the window to the front";
}
}  // namespace
}  // namespace qz
