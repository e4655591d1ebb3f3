// Drags of DragItems, and between programs.
#include "ui/Drag.h"

#include <array>
#include <filesystem>

#include "application/mainloop.h"
#include "files/FileIO/DraggedFiles.h"
#include "files/FolderItem.h"
#include "graphics/pictutil.h"
#include "platform/wait.h"
#include "qzruntime/graphics/RuntimeGraphics.h"
#include "qzruntime/graphics/runPicture.h"
#include "qzruntime/ui/DragItem.h"
#include "runtime/ObjectModel/ObjectDefinitionConverter.h"
#include "support/OtherProgram.h"
#include "support/Subclass.h"
#include "support/TestFolder.h"
#include "support/XServer.h"
#include "text/EditorTest.h"
#include "ui/DragItem.h"

namespace qz {
namespace {
using namespace std::chrono_literals;

std::string Text(stringStorage* owned) { return std::string(string::Adopt(owned).GetUTF8String().Bytes()); }

// Takes all that is dragged there, as a DragItem.
struct Receiver : SubPane {
  using SubPane::SubPane;
  SubPane* FindDropRecipient(int, int, const Drag&) override { return this; }
  bool HandleDrop(int, int, const Drag& drag) override {
    item = Object::Adopt(BuildDragReceived(this, drag));
    if (dropped) dropped();
    return true;
  }
  Object item;
  std::function<void()> dropped;
};

// What a window's MouseDown does.
std::function<void(RuntimeObject* window)> pressed;
int released, dragged;

class Drags : public EditorTest {
 protected:
  void SetUp() override { OpenOn(NewMemoryDisplay(400, 300)); }
  void OpenOn(std::unique_ptr<Display> display) {
    released = dragged = 0;
    static RuntimeClass* const itsClass =
        Subclass("DraggingWindow", WindowBaseClass(),
                 {On(WindowHooks.MouseDown,
                     [](RuntimeObject* self, int32_t, int32_t) -> uint8_t {
                       pressed(self);
                       return 1;
                     }),
                  On(WindowHooks.MouseDrag, [](RuntimeObject*, int32_t, int32_t) { ++dragged; }),
                  On(WindowHooks.MouseUp, [](RuntimeObject*, int32_t, int32_t) { ++released; })});
    Open(std::move(display), itsClass);
    receiver = new Receiver(Owner(), 0, {100, 0, 150, 100});
    field = newEditControl(nullptr, Owner(), 0, {100, 100, 150, 200}, true, kFont);
  }
  void TearDown() override {
    receiver->item = Object();
    pressed = nullptr;
    EditorTest::TearDown();
  }
  // From (20, 20), where the window's handler answers.
  void DragTo(int x, int y, std::function<void(RuntimeObject* item)> fill) {
    pressed = [fill = std::move(fill)](RuntimeObject* self) {
      const Object item = Object::Adopt(formNewDragItem(self, 10, 10, 30, 20));
      fill(item.get());
      DragItemDrag(item.get());
      EXPECT_EQ(Text(dragItemTextGetter(item.get(), 0)), "") << "what it was given reads back empty";
    };
    Post(Input::kMove, 20, 20), Post(Input::kDown, 20, 20), Post(Input::kMove, 25, 25), Post(Input::kMove, x, y);
    Post(Input::kUp, x, y);
    Yield();
  }
  static void SetText(RuntimeObject* item, const char* text) { dragItemTextSetter(item, 0, string(text).storage()); }
  static std::string Data(RuntimeObject* item, const char* type) {
    return Text(DragItemGetMacData(item, string(type).storage()));
  }

  Receiver* receiver = nullptr;
  EditControl* field = nullptr;
};

TEST_F(Drags, BringWhatTheReceiverAccepts) {
  const TestFolder folder;
  const std::string path = folder.Write("notes.txt", "x");
  for (const char* type : {"utxt", "TEXT", "PICT", "mine", "hfs "}) receiver->AcceptDrop(type);
  receiver->AcceptFileDrop("????");
  DragTo(60, 120, [&](RuntimeObject* item) {
    SetText(item, "words");
    DragItemSetPrivateMacData(item, string("mine").storage(), string("secret").storage());
    DragItemSetMacData(item, string("else").storage(), string("unwanted").storage());
    DragItemAddItem(item, 10, 40, 50, -5);
    const Object picture = Object::Adopt(newPicture(7, 5, 32)), file = Object::Adopt(NewFolderItem(path));
    dragItemPictureSetter(item, 0, picture.get());
    dragItemFolderItemSetter(item, 0, file.get());
    DragItemAddItem(item, 0, 0, INT32_MAX, INT32_MAX);
    DragItemSetMacData(item, string("hfs ").storage(), string(std::string(80, '\xFF'), kUnknownEncoding).storage());
  });
  EXPECT_FALSE(GetCaptureMouse()) << "though the handler has answered True";
  RuntimeObject* item = receiver->item.get();
  ASSERT_TRUE(item);
  EXPECT_EQ(DragActionOf(item), kDragActionMove);
  EXPECT_EQ(Text(dragItemTextGetter(item, 0)) + Data(item, "mine") + Data(item, "else"), "wordssecret");
  auto place = [&] {
    return std::to_string(dragItemDropLeft(item, 0)) + " " + std::to_string(dragItemDropTop(item, 0)) + " " +
           std::to_string(dragItemDropWidth(item, 0)) + " " + std::to_string(dragItemDropHeight(item, 0));
  };
  EXPECT_EQ(place(), "50 10 30 20") << "it has moved along; from the corner of what gets it";
  DragItemDropLeftSetter(item, 0, 7);
  EXPECT_EQ(place(), "7 10 30 20");
  EXPECT_FALSE(DragItemPictureAvailable(item) || DragItemFolderItemAvailable(item));

  ASSERT_TRUE(DragItemNextItem(item));
  EXPECT_FALSE(DragItemTextAvailable(item));
  const Object picture = Object::Adopt(dragItemPictureGetter(item, 0));
  EXPECT_EQ(pictureWidthGetter(picture.get(), 0), 7);
  EXPECT_TRUE(Object::Adopt(pictureGraphicsGetter(picture.get(), 0))) << "it can be changed";
  const Object file = Object::Adopt(dragItemFolderItemGetter(item, 0));
  EXPECT_EQ(*ImpOf(file.get())->SystemPath(), path);
  ASSERT_TRUE(DragItemNextItem(item));
  EXPECT_FALSE(DragItemFolderItemAvailable(item)) << "any bytes are no file";
  EXPECT_FALSE(DragItemNextItem(item));
}

TEST_F(Drags, ShowTheirPictureAtTheMouse) {
  constexpr uint32_t kRed = 0xFF0000;
  struct Watching : Receiver {
    using Receiver::Receiver;
    void HandleDragOver(int, int, const Drag&) override { look(); }
    std::function<void()> look;
  };
  auto* const watching = new Watching(Owner(), 0, {0, 100, 90, 200});
  for (const auto& [width, height, right, bottom] : {std::array{30, 20, 30, 20}, {640, 320, 160, 80}}) {
    int looked = 0;
    watching->look = [&] {
      ++looked;
      auto isRed = [&](int x, int y) { return ColorAt(120 + x, 10 + 20 + y) == kRed; };  // it lies below
      EXPECT_TRUE(isRed(1, 1) && isRed(right, bottom)) << width;
      EXPECT_FALSE(isRed(right + 1, 1) || isRed(1, bottom + 1)) << width;
    };
    DragTo(120, 10, [&](RuntimeObject* item) {
      const Object picture = Object::Adopt(newPicture(width, height, 32));
      const Object graphics = Object::Adopt(pictureGraphicsGetter(picture.get(), 0));
      graphicsForeColorSetter(graphics.get(), 0, kRed);
      RuntimeGraphicsFillRect(graphics.get(), 0, 0, width, height);
      dragItemPictureSetter(item, 0, picture.get());
    });
    EXPECT_GT(looked, 0);
  }
  watching->Close();
}

TEST_F(Drags, EndWithTheButtonOrEscape) {
  DragTo(150, 120, [](RuntimeObject* item) {
    DragItemSetMacData(item, string("mine").storage(), string("x").storage());
    DragItemAddItem(item, 0, 0, 1, 1);
    SetText(item, "second");
  });
  EXPECT_EQ(Shown(field), "[second]") << "of the first item that has a text";
  DragTo(150, 120, [](RuntimeObject* item) {
    SetText(item, "third");
    TheDisplay().Post({.kind = Input::kUp, .x = 0, .y = 0});  // nothing is down any more
    Button(), StillDown(), StillDown(), StillDown(), StillDown(), StillDown();
  });
  EXPECT_EQ(Shown(field), "[second]");

  pressed = [](RuntimeObject* self) {
    const Object item = Object::Adopt(formNewDragItem(self, 0, 0, 9, 9));
    SetText(item.get(), "fourth");
    DragItemDrag(item.get());
    EXPECT_TRUE(Button()) << "Escape has ended it";
  };
  const int before = dragged;
  Post(Input::kDown, 20, 20), Post(Input::kMove, 150, 120), PostKey(0xFF1B), Post(Input::kMove, 151, 121);
  Post(Input::kUp, 151, 121);
  Yield();
  EXPECT_EQ(Shown(field), "[second]");
  EXPECT_EQ(dragged, before) << "nobody holds the mouse";
}

// Which is told only when the mouse is back.
TEST_F(Drags, DropNothingAfterAReleaseAbroad) {
  pressed = [](RuntimeObject* self) {
    const Object item = Object::Adopt(formNewDragItem(self, 0, 0, 9, 9));
    SetText(item.get(), "words");
    DragItemDrag(item.get());
  };
  for (const bool comesWithMove : {true, false}) {
    Post(Input::kMove, 20, 20), Post(Input::kDown, 20, 20), Post(Input::kMove, -40, -70), Post(Input::kMove, 150, 120);
    TheDisplay().Post({.kind = Input::kUp, .x = kLeft + 150, .y = kTop + 120, .comesWithMove = comesWithMove});
    Yield();
    EXPECT_EQ(Shown(field), comesWithMove ? "[]" : "[words]");
  }
}

TEST_F(Drags, LeaveNothingBehindWhenTheyAreCancelled) {
  struct : PaneDelegate {
    bool PaneDragOver(SubPane&, int, int, const Drag&) override { return ++asked == 2 && CancelDrag(); }
    int asked = 0;
  } delegate;
  struct Marked : Receiver {
    using Receiver::Receiver;
    void HandleDragOver(int, int, const Drag&) override { marks += "+"; }
    void HandleDragLeave() override { marks += "-"; }
    std::string marks;
  };
  auto* const marked = new Marked(Owner(), 0, {0, 100, 90, 200});
  marked->addDelegate(&delegate);
  DragTo(150, 30, [](RuntimeObject* item) { SetText(item, "words"); });
  EXPECT_EQ(marked->marks, "+-");
  marked->Close();
}

TEST_F(Drags, ComeFromOtherPrograms) {
  const TestFolder folder;
  const std::string files =
      "# files\r\nfile://" + folder.Write("a", "") + "\r\nfile://elsewhere/tmp/b\r\nfile://localhost" +
      folder.Write("c d", "").replace((folder / "c d").size() - 2, 1, "%20") + "\r\nhttp://localhost/\r\n";
  TheDisplay().SetClipboard({{"text/plain", "their\nwords"}, {"text/uri-list", files}}, Exchange::kDrag);
  receiver->AcceptFileDrop("????");
  for (const int x : {150, 50}) {
    Post(Input::kDragOver, x, 120), Post(Input::kDrop, x, 120);
    Yield();
  }
  EXPECT_EQ(field->GetText(kUTF8).Bytes(), "their words");
  std::string names;
  RuntimeObject* item = receiver->item.get();
  ASSERT_TRUE(item);
  do {
    const Object file = Object::Adopt(dragItemFolderItemGetter(item, 0));
    if (file) names += std::string(ImpOf(file.get())->GetName().Bytes()) + "|";
  } while (DragItemNextItem(item));
  EXPECT_EQ(names, "a|c d|");
  EXPECT_EQ(DragActionOf(item), kDragActionCopy);
}

class DragsOnAScreen : public Drags {
 protected:
  void SetUp() override { OpenOn(NewX11Display()); }
  bool YieldUntil(const std::function<bool()>& isDone) {
    for (const Clock::Span end = Clock::Now() + 20s; !isDone() && Clock::Now() < end; WaitUntil(Clock::Now() + 10ms))
      ModalEvents(false);
    return isDone();
  }
  XServer server;
};

TEST_F(DragsOnAScreen, GoToOtherProgramsAndComeFromThere) {
  const TestFolder folder;
  const std::string path = folder.Write("a b", "");
  OtherProgram taking(600, 100, OtherProgram::kTakes), refusing(600, 300, OtherProgram::kRefuses);
  OtherProgram silent(600, 500, OtherProgram::kNeverAnswers);
  field->SetText("");
  auto drag = [&](const std::string& way) {
    bool isOver = false;
    pressed = [&](RuntimeObject* self) {
      const Object item = Object::Adopt(formNewDragItem(self, 0, 0, 9, 9)), file = Object::Adopt(NewFolderItem(path));
      SetText(item.get(), "our\rwords");
      dragItemFolderItemSetter(item.get(), 0, file.get());
      server.RunBeside("xdotool " + way + " sleep 0.3 mouseup 1");
      DragItemDrag(item.get());
      isOver = true;
    };
    server.Run("xdotool mousemove 70 100 mousedown 1");
    EXPECT_TRUE(YieldUntil([&] { return isOver; }));
  };
  for (const char* way : {"mousemove 650 550", "mousemove 650 350", "mousemove 650 550 sleep 0.1 mousemove 650 150"})
    drag(way);
  EXPECT_TRUE(YieldUntil([&] { return !taking.Got().empty(); }));
  EXPECT_EQ(taking.Got(), "our\nwords|" + ListOfURLs({path}));
  EXPECT_EQ(refusing.Got() + silent.Got(), "");

  server.Run("xdotool mousemove 200 200");  // over the field
  taking.Drag({{"text/plain", "their\nwords"}}, 200, 200);
  EXPECT_TRUE(YieldUntil([&] { return !field->GetText(kUTF8).empty(); }));
  EXPECT_EQ(field->GetText(kUTF8).Bytes(), "their words");
}

TEST_F(DragsOnAScreen, ComeWhileTheDropBeforeIsHandled) {
  OtherProgram first(600, 100, OtherProgram::kTakes), second(600, 300, OtherProgram::kTakes);
  server.Run("xdotool mousemove 100 200");
  receiver->AcceptDrop("utxt");
  std::string got;
  receiver->dropped = [&] {
    got += Text(dragItemTextGetter(receiver->item.get(), 0)) + "|";
    if (got != "one|") return;
    second.Drag({{"text/plain", "two"}}, 100, 200);
    EXPECT_TRUE(YieldUntil([&] { return got != "one|"; }));
    got += "done|";
  };
  first.Drag({{"text/plain", "one"}}, 100, 200);
  EXPECT_TRUE(YieldUntil([&] { return got.ends_with("done|"); }));
  EXPECT_EQ(got, "one|two|done|");
  EXPECT_TRUE(YieldUntil([&] { return first.IsFinished() && second.IsFinished(); }));
}
}  // namespace
}  // namespace qz
