#include "controls/OLEContainer.h"

#include <utility>

#include "graphics/Graphics.h"
#include "qzruntime/controls/OLEContainer.h"

namespace qz {
namespace {
struct OLEContainerControl {
  RuntimeControl control;
  stringStorage *programID, *licenseKey;
  uint8_t designMode;
};

class OLEContainer final : public SubPane {
 public:
  using SubPane::SubPane;
  void Redraw(Graphics& graphics) override {
    if (graphics.OwnerPane() == this) return;
    const DrawingState before = graphics.State();  // on a picture or a page it is white
    graphics.RGBForeColor(ToRGBColor(0xFFFFFF));
    graphics.FillRect(Bounds());
    graphics.SetState(before);
  }
};
}  // namespace

ObjectDefinition* OLEContainerClass() {
  static ObjectDefinition* const definition =
      Define({.name = "OLEContainer",
              .super = RectControlClass(),
              .objectSize = sizeof(OLEContainerControl),
              .finalizer = Code<OLEContainerDestructor>(),
              .properties = {Field("ProgramID As String", QZ_FIELD(OLEContainerControl, programID)),
                             Property<OLEContainerContentGetter>("Content As OLEObject"),
                             Field("LicenseKey As String", QZ_FIELD(OLEContainerControl, licenseKey)),
                             Field("DesignMode As Boolean", QZ_FIELD(OLEContainerControl, designMode))},
              .methods = {Method<OLEContainerCreateObject>("Create() As Boolean"),
                          Method<OLEContainerDestroyObject>("Destroy()"),
                          Method<OLEContainerShowPropertyPages>("ShowPropertyPages()")},
              .events = Events(OLEContainerHooks),
              .handlers = {Handler<OLEContainerCreatePane>(ControlHooks.CreatePane)}});
  return definition;
}

QZ_EXPORT void OLEContainerCreatePane(RuntimeObject* container) {
  RuntimeControl& control = *Instance<RuntimeControl>(container);
  control.pane = new OLEContainer(control.parentPane, control.tabPanelIndex, control.bounds);
}
QZ_EXPORT void OLEContainerDestructor(RuntimeObject* container) {
  auto* fields = Instance<OLEContainerControl>(container);
  RemoveReference(std::exchange(fields->programID, nullptr));
  RemoveReference(std::exchange(fields->licenseKey, nullptr));
}

QZ_EXPORT RuntimeObject* OLEContainerContentGetter(RuntimeObject*, intptr_t) { return nullptr; }
QZ_EXPORT uint8_t OLEContainerCreateObject(RuntimeObject*) { return false; }
QZ_EXPORT void OLEContainerDestroyObject(RuntimeObject*) {}
QZ_EXPORT void OLEContainerShowPropertyPages(RuntimeObject*) {}
}  // namespace qz
