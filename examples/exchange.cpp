// What people copy and drag from one program to another: a text, a picture and a file. Start it twice, and use the
// clipboard and the mouse between the two windows.
//
//   exchange          opens the window Here, "exchange There" another one, "exchange both" opens both
#include <stdio.h>

#include <string>

#include "qzruntime/controls/RuntimePushButton.h"
#include "qzruntime/files/FileIO/runFolderItem.h"
#include "qzruntime/graphics/RuntimeGraphics.h"
#include "qzruntime/graphics/runPicture.h"
#include "qzruntime/system/Clipboard.h"
#include "qzruntime/text/runEditControl.h"
#include "qzruntime/ui/DragItem.h"
#include "windows.h"

namespace {
// Each of the two entries keeps what belongs to one window, and all handlers work on this shared
// array. Open fills in the picture, the window and the field; afterwards events find their entry
// through SideOf or by comparing the field. The buttons lead to Copy and Paste, which exchange
// data through the clipboard, while a press of the mouse in the window offers the program's file
// for dragging.
struct Side {
  const char* name;
  int32_t left;
  const char* text;
  int32_t color;
  RuntimeObject *window = nullptr, *field = nullptr, *picture = nullptr;
} sides[] = {{"Here", 100, "Good morning", 0xC04030}, {"There", 460, "", 0x3060C0}};

// The comparison serves as the index: true is 1, false is 0. Any window other than the second
// counts as the first, so the answer for the second holds only once Open has stored its window.
Side& SideOf(RuntimeObject* window) { return sides[window == sides[1].window]; }

RuntimeObject* ProgramFile() { return AppFolderItemGetter(gApplicationObject, 0); }  // what can be dragged
// Take has copied the characters, so the name outlives the file object that is unlocked here.
std::string ProgramName() {
  RuntimeObject* file = ProgramFile();
  const std::string name = Take(fileNameGetter(file, 0));
  RuntimeUnlockObject(file);
  return name;
}

// ---- By the clipboard ----

void Copy(const Side& side, bool isPicture) {
  RuntimeObject* clipboard = New("Clipboard");
  if (isPicture)
    clipboardPictureSetter(clipboard, 0, side.picture);
  else
    clipboardTextSetter(clipboard, 0, Text(Take(editTextGetter(side.field, 0))));
  RuntimeUnlockObject(clipboard);
  Print(side.name + std::string(" copies"));
}

void Paste(Side& side) {
  RuntimeObject* clipboard = New("Clipboard");
  // A picture has precedence: if the clipboard offers both, the text is not pasted.
  if (RuntimeObject* pasted = clipboardPictureGetter(clipboard, 0)) {
    RuntimeObject* pixels = pictureGraphicsGetter(side.picture, 0);
    // Draws into this side's own picture, so a later "Copy picture" passes on what was pasted.
    // Both areas are 64 x 48, so nothing is scaled and larger pictures are cropped.
    RuntimeGraphicsDrawPicture(pixels, pasted, 0, 0, 64, 48, 0, 0, 64, 48);
    char text[80];
    // The size is that of the pasted picture, but the colour is read from the side's picture after
    // drawing, which shows what arrived. The mask drops everything above the 24 bits of colour:
    // 0xFFC04030 prints as C04030.
    snprintf(text, sizeof text, " has a picture of %d x %d in %06X", pictureWidthGetter(pasted, 0),
             pictureHeightGetter(pasted, 0), graphicsPixelGetter(pixels, 30, 20) & 0xFFFFFF);
    RuntimeUnlockObject(pixels);
    RuntimeUnlockObject(pasted);
    // The drawing changed only the picture in memory; the window has to paint again to show it.
    formRefresh(side.window, 1);
    Print(side.name + std::string(text));
  } else {
    stringStorage* text = clipboardTextGetter(clipboard, 0);  // in whatever encoding
    editTextSetter(side.field, 0, text);
    RuntimeUnlockString(text);
    // Reads the text back from the field, so the line shows what the field now holds and not what
    // the clipboard offered.
    Print(side.name + (" has pasted: " + Take(editTextGetter(side.field, 0))));
  }
  RuntimeUnlockObject(clipboard);
}

// ---- By the mouse ----

// Texts leave the field by themselves. Below it lies the file, which has its name as a text, too.
uint8_t DragFile(RuntimeObject* window, int32_t, int32_t) {
  // The dragged area is 180 x 40 from (100, 60), which surrounds the name that Paint draws at
  // (100, 88).
  RuntimeObject* item = formNewDragItem(window, 100, 60, 180, 40);
  RuntimeObject* file = ProgramFile();
  // One item carries the file and its name, so the receiver can take whichever it understands.
  // Both have to be set before the drag starts.
  dragItemFolderItemSetter(item, 0, file);
  dragItemTextSetter(item, 0, Text(ProgramName()));
  DragItemDrag(item);
  RuntimeUnlockObject(file);
  RuntimeUnlockObject(item);
  return 1;
}

// ---- The window ----

RuntimeClass* EntryClass() {
  RuntimeClass* made = Subclass("Entry", "EditField", 0);
  On(made, "TextChange", [](RuntimeObject* field) {
    // A change that comes while Add is still setting the first text matches no side, since Open
    // stores the field only after Add returns. It prints nothing.
    for (const Side& side : sides)
      if (side.field == field) Print(side.name + (": " + Take(editTextGetter(field, 0))));
  });
  return made;
}

RuntimeClass* ButtonClass() {
  RuntimeClass* made = Subclass("Button", "PushButton", 0);
  On(made, "Action", [](RuntimeObject* self) {
    const std::string caption = Take(pushButtonTitleGetter(self, 0));
    RuntimeObject* window = controlWindowGetter(self, 0);
    Side& side = SideOf(window);
    // The side lies in the static array, so it stays valid after the window's reference is given
    // back.
    RuntimeUnlockObject(window);
    // The caption selects the command, so it has to match the list in Open. Whatever is neither
    // "Paste" nor "Copy picture" copies the text.
    caption == "Paste" ? Paste(side) : Copy(side, caption == "Copy picture");
  });
  return made;
}

RuntimeClass* DeskClass() {
  RuntimeClass* made = Subclass("Desk", "Window", 0);
  On(made, "MouseDown", DragFile);
  On(made, "Paint", [](RuntimeObject* self, RuntimeObject* graphics) {
    if (RuntimeObject* picture = SideOf(self).picture)
      RuntimeGraphicsDrawPicture(graphics, picture, 20, 60, 64, 48, 0, 0, 64, 48);
    RuntimeGraphicsDrawString(graphics, Text(ProgramName()), 100, 88, 0);
  });
  return made;
}

void Open(Side& side) {
  // Made at the first call and shared by both windows, so opening the second does not create the
  // classes again.
  static RuntimeClass *const desks = DeskClass(), *const entries = EntryClass(), *const buttons = ButtonClass();
  // The picture is made and filled before the window opens, so that it is ready when painting
  // begins.
  side.picture = newPicture(64, 48, 32);
  RuntimeObject* pixels = pictureGraphicsGetter(side.picture, 0);
  graphicsForeColorSetter(pixels, 0, side.color);
  RuntimeGraphicsFillRect(pixels, 0, 0, 64, 48);
  RuntimeUnlockObject(pixels);

  side.window = OpenWindow(desks, side.name, {side.left, 100, 300, 170});
  side.field = Add(side.window, entries, "Entry", {20, 20, 260, 22},
                   {{"Border", true}, {"BackColor", 0xFFFFFF}, {"Text", side.text}});
  int32_t left = 20;
  for (const char* caption : {"Copy text", "Copy picture", "Paste"}) {
    Add(side.window, buttons, caption, {left, 130, 84, 22}, {{"Caption", caption}});
    // The buttons stand at 20, 108 and 196. The last ends at 280, level with the right edge of the
    // field.
    left += 88;
  }
  Print(side.name + std::string(" is open"));
}
}  // namespace

int main(int count, char** arguments) {
  // Being static, it can be used in the lambda without a capture. A word that is neither a side's
  // name nor "both" opens no window.
  static const std::string wanted = count > 1 ? arguments[1] : sides[0].name;
  return RunApplication([](RuntimeObject*) {
    for (Side& side : sides)
      if (wanted == side.name || wanted == "both") Open(side);
  });
}
