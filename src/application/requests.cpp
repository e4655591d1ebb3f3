// Requests to the application. Its own HandleAppleEvent comes first; what that leaves is done here: start, open
// documents, show the preferences, quit.
#include "platform/toolbox/Windows.h"
#include "qzruntime/ui/application.h"
#include "strings/packedtext.h"
#include "system/AppleEventObject.h"
#include "ui/MacOSMenu.h"
#include "ui/application.h"

namespace qz {
namespace {
bool OfferToApplication(const AppleEvent& event, AppleEvent& reply) {
  if (!ApplicationHooks.HandleAppleEvent.HandlerOf(gApplicationObject)) return false;
  auto object = Object::Adopt(NewAppleEventObject(event, reply));
  string eventClass = FourCharCodeToString(EventClassOf(event)), eventID = FourCharCodeToString(EventIDOf(event));
  auto answer =
      ApplicationHooks.HandleAppleEvent.Fire(gApplicationObject, object.get(), eventClass.storage(), eventID.storage());
  LoseReply(object.get());
  return !answer.raised && answer.result;
}

int32_t OpenDocuments(const AppleEvent& event) {
  const AEDesc* parameter = AEGetParam(event, kDirectParameter);
  auto documents = parameter ? AECoerceDesc(*parameter, "list"_type) : std::nullopt;
  if (!documents) return kAEDescNotFound;
  for (const AEDesc& each : documents->items)
    if (auto item = Object::Adopt(FolderItemIn(each))) ApplicationOpenDocument(gApplicationObject, item.get());
  return 0;
}

int32_t ComeForward() {
  if (WindowRef front = FrontNonFloatingWindow()) SelectWindow(front);
  return 0;
}
}  // namespace

int32_t HandleAppleEventDefault(const AppleEvent& event, AppleEvent& reply) {
  if (OfferToApplication(event, reply)) return 0;
  if (EventClassOf(event) == "misc"_type && EventIDOf(event) == "actv"_type) return ComeForward();
  if (EventClassOf(event) != "aevt"_type) return kAEEventNotHandled;
  switch (EventIDOf(event)) {
    case "oapp"_type:
      ApplicationNewDocument(gApplicationObject);
      return 0;
    case "odoc"_type:
      return OpenDocuments(event);
    case "quit"_type:
      if (!ClickQuitItem()) ApplicationQuit(nullptr, 0);
      return 0;
    case "pref"_type:
      ClickPreferencesItem();
      return 0;
  }
  return kAEEventNotHandled;
}
}  // namespace qz
