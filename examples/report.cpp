// Prints a report of three pages: a text with a table, a chart of shapes beside a picture, and a letter in its styles.
// It asks for a printer, or a name for the PDF.
#include <string>

#include "qzruntime/graphics/RuntimeGraphics.h"
#include "qzruntime/graphics/Shapes2D.h"
#include "qzruntime/graphics/runPicture.h"
#include "qzruntime/text/StyledTextPrinter.h"
#include "qzruntime/text/runEditControl.h"
#include "qzruntime/ui/printing.h"
#include "windows.h"

namespace {
// Open asks for a page and hands the same Graphics to DrawTable, DrawChart and DrawLetter in turn,
// starting a new page between them. The rows of the table and the bars of the chart both come from
// kMonths, so a change there shows on both pages. The page stays Open's, which releases it after
// the letter.
constexpr struct {
  const char* month;
  int32_t visitors, color;
} kMonths[] = {
    {"June", 410, 0x4E8A5A}, {"July", 655, 0xE0A030}, {"August", 720, 0xB0413E}, {"September", 380, 0x35507A}};

// Sets the size on every call, because the page keeps it: the heading's 24 would otherwise carry
// over to the words after it.
void Write(RuntimeObject* page, const std::string& words, int32_t x, int32_t y, int32_t size = 12, int32_t width = 0) {
  graphicsTextSizeSetter(page, 0, size);
  RuntimeGraphicsDrawString(page, Text(words), x, y, width);
}

void DrawTable(RuntimeObject* page) {
  Write(page, "Visitors of the summer", 20, 40, 24);
  Write(page,
        "The garden was open from June to September. It rained on eleven days only, and the roses flowered twice, so "
        "that more people came than in any year before.",
        20, 70, 12, 480);
  // The lambda below captures y by reference, so each row moves the next one down: the months
  // stand at 130, 152, 174 and 196, the sum at 218.
  int32_t y = 130, all = 0;
  auto line = [&](const std::string& month, int32_t count) {
    Write(page, month, 40, y);
    Write(page, std::to_string(count), 200, y);
    RuntimeGraphicsDrawLine(page, 30, y + 6, 260, y + 6);
    y += 22;
  };
  // The comma keeps the addition inside the loop's body. The sum comes to 2165.
  for (const auto& each : kMonths) line(each.month, each.visitors), all += each.visitors;
  line("Together", all);
}

void DrawChart(RuntimeObject* page) {
  RuntimeObject* chart = New("Group2D");
  // The group keeps the shape, so the reference from New is given back here, and releasing the
  // chart is enough at the end.
  auto add = [&](RuntimeObject* shape, double x, double y) {
    Set(shape, {{"X", x}, {"Y", y}});
    Group2DAppend(chart, shape);
    RuntimeUnlockObject(shape);
  };
  double x = 60;
  for (const auto& each : kMonths) {
    RuntimeObject *bar = New("RoundRectShape"), *label = New("StringShape");
    // Three visitors make one unit: August's 720 give a bar of 240.
    const double height = each.visitors / 3.0;
    Set(bar, {{"Width", 50}, {"Height", height}, {"CornerWidth", 10}, {"CornerHeight", 10}, {"FillColor", each.color}});
    Set(label, {{"Text", each.month}, {"Rotation", -0.5}});
    // A shape's X and Y name its centre. Half the height above 300 therefore puts the foot of
    // every bar on the same line; August's centre is at 180 and its top at 60.
    add(bar, x, 300 - height / 2);
    add(label, x - 10, 335);
    x += 80;
  }
  RuntimeGraphicsDrawObject(page, chart);
  RuntimeUnlockObject(chart);

  RuntimeObject *rose = newPicture(120, 120, 32), *petals = pictureGraphicsGetter(rose, 0);
  for (int32_t i = 0; i < 8; ++i) {
    // Adds 8 to red, green and blue at each step. The last oval gets 0xF86888; a ninth would carry
    // out of the red byte.
    graphicsForeColorSetter(petals, 0, 0xC03050 + static_cast<uint32_t>(i) * 0x080808);
    // Each oval is inset by 6 on all sides, from 100 across down to 16, around the same centre.
    // The large ones must come first, or they would cover the small ones.
    RuntimeGraphicsFillOval(petals, 10 + i * 6, 10 + i * 6, 100 - i * 12, 100 - i * 12);
  }
  RuntimeGraphicsDrawPicture(page, rose, 400, 160, 120, 120, 0, 0, 120, 120);
  RuntimeUnlockObject(petals);
  RuntimeUnlockObject(rose);
}

// The letter lies in an edit field, which prints it as it stands there.
void DrawLetter(RuntimeObject* page) {
  RuntimeObject* window = New("Window");
  RuntimeObject* field =
      Add(window, "EditField", "Letter", {10, 10, 400, 200}, {{"MultiLine", true}, {"Styled", true}});
  // The order counts: the text must be there before it can be selected, and SelBold and
  // SelTextSize apply to the selection. Ten characters are just "Thank you!".
  Set(field, {{"Text", "Thank you!\rDear friends of the garden, without your help there would be no roses."},
              {"SelStart", 0},
              {"SelLength", 10},
              {"SelBold", true},
              {"SelTextSize", 24}});
  RuntimeObject* printer = editStyleTextPrinter(field, page, 300);
  styledPrinterDrawBlock(printer, 40, 40, 600);
  RuntimeUnlockObject(printer);
  RuntimeCloseWindow(window);
  RuntimeUnlockObject(window);
}

void Open(RuntimeObject*) {
  RuntimeObject* page = RuntimeOpenPrinterDialog(nullptr, nullptr);
  // Without a page nothing is drawn, but the program still reports and quits.
  if (page) {
    DrawTable(page);
    RuntimeGraphicsNextPage(page);
    DrawChart(page);
    RuntimeGraphicsNextPage(page);
    DrawLetter(page);
    RuntimeUnlockObject(page);
  }
  // The page has been released by now; its pointer is only compared with null.
  Print(page ? "printed" : "cancelled");
  MT_ApplicationQuit(0);
}
}  // namespace

int main() { return RunApplication(Open); }
