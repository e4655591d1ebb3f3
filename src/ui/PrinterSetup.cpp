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

void Validate(PrinterSetup& setup) { setup.format.Validate(std::min(setup.mostDotsDown, setup.mostDotsAcross)); }
}  // namespace

ObjectDefinition* PrinterSetupClass() {
  static ObjectDefinition* const definition = Define(
      {.name = "PrinterSetup",
       .objectSize = sizeof(PrinterSetup),
       .initializer = Code<PrinterSetupConstructor>(),
       .finalizer = Code<PrinterSetupDestructor>(),
       .properties = {Property<printerSetupInfoGetter>("VerticalResolution As Integer", kSetupVerticalResolution),
                      Property<printerSetupInfoGetter>("HorizontalResolution As Integer", kSetupHorizontalResolution),
                      Property<printerSetupInfoGetter>("Left As Integer", kSetupLeft),
                      Property<printerSetupInfoGetter>("Top As Integer", kSetupTop),
                      Property<printerSetupInfoGetter>("Width As Integer", kSetupWidth),
                      Property<printerSetupInfoGetter>("Height As Integer", kSetupHeight),
                      Property<printerSetupInfoGetter>("PageLeft As Integer", kSetupPageLeft),
                      Property<printerSetupInfoGetter>("PageTop As Integer", kSetupPageTop),
                      Property<printerSetupInfoGetter>("PageWidth As Integer", kSetupPageWidth),
                      Property<printerSetupInfoGetter>("PageHeight As Integer", kSetupPageHeight),
                      Property<printerSetupInfoGetter, printerSetupMaxResSetter>("MaxVerticalResolution As Integer",
                                                                                 kSetupMaxVerticalResolution),
                      Property<printerSetupInfoGetter, printerSetupMaxResSetter>("MaxHorizontalResolution As Integer",
                                                                                 kSetupMaxHorizontalResolution),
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
  if (index == kSetupMaxVerticalResolution) Setup(object).mostDotsDown = dots;
  if (index == kSetupMaxHorizontalResolution) Setup(object).mostDotsAcross = dots;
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
