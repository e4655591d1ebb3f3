#include "ui/PrinterSetup.h"

#include "qzruntime/ui/printing.h"
#include "ui/ClassLib/CommonRunView.h"
#include "ui/PrintDialogs.h"

namespace qz {
namespace {
struct PrinterSetup {
  RuntimeObject object;
  PageFormat format;
  int32_t mostDotsDown, mostDotsAcross;  // of an inch; 0 or less: as many as there are
};
PrinterSetup& Setup(RuntimeObject* setup) { return *Instance<PrinterSetup>(setup); }

enum : intptr_t { kMaxVertical = 10, kMaxHorizontal };

void Validate(PrinterSetup& setup) { setup.format.Validate(std::min(setup.mostDotsDown, setup.mostDotsAcross)); }
}  // namespace

ObjectDefinition* PrinterSetupClass() {
  static ObjectDefinition* const definition =
      Define({.name = "PrinterSetup",
              .objectSize = sizeof(PrinterSetup),
              .initializer = Code<PrinterSetupConstructor>(),
              .finalizer = Code<PrinterSetupDestructor>(),
              .properties = {Property<printerSetupInfoGetter>("VerticalResolution As Integer", 0),
                             Property<printerSetupInfoGetter>("HorizontalResolution As Integer", 1),
                             Property<printerSetupInfoGetter>("Left As Integer", 2),
                             Property<printerSetupInfoGetter>("Top As Integer", 3),
                             Property<printerSetupInfoGetter>("Width As Integer", 4),
                             Property<printerSetupInfoGetter>("Height As Integer", 5),
                             Property<printerSetupInfoGetter>("PageLeft As Integer", 6),
                             Property<printerSetupInfoGetter>("PageTop As Integer", 7),
                             Property<printerSetupInfoGetter>("PageWidth As Integer", 8),
                             Property<printerSetupInfoGetter>("PageHeight As Integer", 9),
                             Property<printerSetupInfoGetter, printerSetupMaxResSetter>(
                                 "MaxVerticalResolution As Integer", kMaxVertical),
                             Property<printerSetupInfoGetter, printerSetupMaxResSetter>(
                                 "MaxHorizontalResolution As Integer", kMaxHorizontal),
                             Property<printerSetupStringGetter, printerSetupStringSetter>("SetupString As String")},
              .methods = {Method<printerSetupPageSetup>("PageSetupDialog(window As Window = Nil) As Boolean")}});
  return definition;
}

PageFormat FormatOf(RuntimeObject* setup) {
  Validate(Setup(setup));
  return Setup(setup).format;
}

QZ_EXPORT void PrinterSetupConstructor(RuntimeObject* object) {
  PrinterSetup& setup = Setup(object);
  setup.format = PageFormat();
  setup.mostDotsDown = setup.mostDotsAcross = 72;
}
QZ_EXPORT void PrinterSetupDestructor(RuntimeObject*) {}

QZ_EXPORT int32_t printerSetupInfoGetter(RuntimeObject* object, intptr_t index) {
  const PrinterSetup& setup = Setup(object);
  const Rect page = setup.format.PageRect(), paper = setup.format.PaperRect();
  const int32_t values[] = {
      setup.format.resolution,  setup.format.resolution,  page.left,          page.top,
      page.right - page.left,   page.bottom - page.top,   paper.left,         paper.top,
      paper.right - paper.left, paper.bottom - paper.top, setup.mostDotsDown, setup.mostDotsAcross};
  return index >= 0 && index < std::ssize(values) ? values[index] : 0;
}
QZ_EXPORT void printerSetupMaxResSetter(RuntimeObject* object, intptr_t index, int32_t dots) {
  if (index == kMaxVertical) Setup(object).mostDotsDown = dots;
  if (index == kMaxHorizontal) Setup(object).mostDotsAcross = dots;
}
QZ_EXPORT void printerSetupResSetter(RuntimeObject*, intptr_t, int32_t) {}

QZ_EXPORT stringStorage* printerSetupStringGetter(RuntimeObject* object, intptr_t) {
  return string(Setup(object).format.Flatten(), kUnknownEncoding).Detach();
}
QZ_EXPORT void printerSetupStringSetter(RuntimeObject* object, intptr_t, stringStorage* flat) {
  const auto format = PageFormat::Unflatten(Bytes(flat));
  if (!format) return;
  Setup(object).format = *format;
  Validate(Setup(object));
}

QZ_EXPORT uint8_t printerSetupGetLandscape(RuntimeObject* object, intptr_t) { return Setup(object).format.isLandscape; }
QZ_EXPORT void printerSetupSetLandscape(RuntimeObject* object, intptr_t, uint8_t isLandscape) {
  Setup(object).format.isLandscape = isLandscape;
}

QZ_EXPORT uint8_t printerSetupPageSetup(RuntimeObject* object, RuntimeObject* window) {
  const Object held(object);
  PageFormat format = FormatOf(object);
  if (!AskForPageSetup(format, WindowAround(window))) return false;
  Setup(object).format = format;
  Validate(Setup(object));
  return true;
}
}  // namespace qz
