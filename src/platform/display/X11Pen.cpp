// Pens of drawing tablets, through XInput 2. They move the mouse as well, which arrives as from any mouse. Their raw
// events tell the rest: the others would come in place of the mouse's.
#include <dlfcn.h>

#include <algorithm>
#include <cstring>
#include <initializer_list>
#include <span>

#include "platform/display/X11Display.h"

// After all others.
#include <X11/extensions/XInput2.h>

namespace qz {
namespace {
// Absent where the library isn't installed.
struct XInput {
  void* const library = dlopen("libXi.so.6", RTLD_LAZY);
  template <class Function>
  Function* Find(const char* name) const {
    return library ? reinterpret_cast<Function*>(dlsym(library, name)) : nullptr;
  }
  decltype(XIQueryVersion)* const queryVersion = Find<decltype(XIQueryVersion)>("XIQueryVersion");
  decltype(XISelectEvents)* const selectEvents = Find<decltype(XISelectEvents)>("XISelectEvents");
  decltype(XIQueryDevice)* const queryDevice = Find<decltype(XIQueryDevice)>("XIQueryDevice");
  decltype(XIFreeDeviceInfo)* const freeDeviceInfo = Find<decltype(XIFreeDeviceInfo)>("XIFreeDeviceInfo");
  explicit operator bool() const { return queryVersion && selectEvents && queryDevice && freeDeviceInfo; }
};
const XInput& TheXInput() {
  static const XInput input;
  return input;
}

void Select(Server* server, Window root, int device, std::initializer_list<int> events) {
  unsigned char bits[XIMaskLen(XI_LASTEVENT)] = {};
  for (int event : events) XISetMask(bits, event);
  XIEventMask mask{device, sizeof bits, bits};
  TheXInput().selectEvents(server, root, &mask, 1);
}

Pen Follow(const X11Pen& device, const XIRawEvent& event, Pen pen) {
  pen.type = device.type;
  const uint32_t button = event.detail - 1u < 32 ? 1u << (event.detail - 1) : 0;
  pen.buttons = event.evtype == XI_RawButtonPress ? pen.buttons | button : pen.buttons & ~button;
  const double* value = event.valuators.values;  // of those axes alone that have changed
  for (int axis = 0; axis < event.valuators.mask_len * 8; ++axis) {
    if (!XIMaskIsSet(event.valuators.mask, axis)) continue;
    const double part = (*value++ - device.least) / (device.greatest - device.least);
    if (axis == device.pressureAxis) pen.pressure = static_cast<uint16_t>(std::clamp(part, 0.0, 1.0) * UINT16_MAX);
  }
  return pen;
}
}  // namespace

// Also whenever devices come or go: some tablets announce a pen when it first comes near.
void X11Display::FindPens() {
  const XInput& input = TheXInput();
  if (!input) return;
  if (!penExtension_) {
    int event, error, major = 2, minor = 1;  // from 2.1 on, raw events come while the mouse is grabbed, too
    if (!XQueryExtension(server_, "XInputExtension", &penExtension_, &event, &error)) return;
    if (input.queryVersion(server_, &major, &minor) != Success) return;
    Select(server_, root_, XIAllDevices, {XI_HierarchyChanged});
    Select(server_, root_, XIAllMasterDevices, {XI_DeviceChanged});
  }
  pens_.clear();
  int count = 0;
  XIDeviceInfo* devices = input.queryDevice(server_, XIAllDevices, &count);
  const Atom pressure = connection_.Named("Abs Pressure");
  for (const XIDeviceInfo& device : std::span(devices, devices ? count : 0)) {
    if (device.use != XISlavePointer) continue;
    for (const XIAnyClassInfo* each : std::span(device.classes, device.num_classes)) {
      const auto* axis = reinterpret_cast<const XIValuatorClassInfo*>(each);
      if (each->type != XIValuatorClass || axis->label != pressure || axis->max <= axis->min) continue;
      pens_[device.deviceid] = {strcasestr(device.name, "eraser") ? Pen::kEraser : Pen::kTip, axis->number, axis->min,
                                axis->max};
      Select(server_, root_, device.deviceid, {XI_RawMotion, XI_RawButtonPress, XI_RawButtonRelease});
    }
  }
  if (devices) input.freeDeviceInfo(devices);
  connection_.KeepAwake();
}

void X11Display::HandlePen(XGenericEventCookie& event) {
  if (event.extension != penExtension_ || !XGetEventData(server_, &event)) return;
  if (event.evtype == XI_HierarchyChanged) {
    const int changes = static_cast<const XIHierarchyEvent*>(event.data)->flags;
    if (changes & (XISlaveAdded | XISlaveRemoved | XIDeviceEnabled | XIDeviceDisabled)) FindPens();
  } else if (event.evtype == XI_DeviceChanged) {  // another device moves the mouse now
    if (pen_ && !pens_.contains(static_cast<const XIDeviceChangedEvent*>(event.data)->sourceid))
      pen_->type = Pen::kNone;
  } else if (const auto& raw = *static_cast<const XIRawEvent*>(event.data); pens_.contains(raw.deviceid)) {
    pen_ = Follow(pens_[raw.deviceid], raw, pen_.value_or(Pen{}));
    const bool isTold = !queue_.empty() && (queue_.back().kind == Input::kMove || queue_.back().kind == Input::kPen);
    if (event.evtype != XI_RawMotion) {
      // The click that comes next tells it.
    } else if (isTold) {
      queue_.back().pen = pen_;
    } else {
      Post({.kind = Input::kPen, .pen = pen_});
    }
  }
  XFreeEventData(server_, &event);
}
}  // namespace qz
