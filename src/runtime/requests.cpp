// What the application does with requests that its own HandleAppleEvent leaves: start, open documents, quit.
#include "files/FolderItem.h"
#include "qzruntime/runtime/application.h"
#include "runtime/application.h"
#include "strings/packedtext.h"
#include "system/AppleEventObject.h"
#include "ui/menus.h"

namespace qz {
namespace {
// Tells whether the application's handler took the event. Without a handler it answers false
// before any event object is made.
bool OfferToApplication(const AppleEvent& event, AppleEvent& reply) {
  if (!ApplicationHooks.HandleAppleEvent.HandlerOf(gApplicationObject)) return false;
  auto object = Object::Adopt(NewAppleEventObject(event, reply));
  string eventClass = FourCharCodeToString(event.eventClass), eventID = FourCharCodeToString(event.eventID);
  return ApplicationHooks.HandleAppleEvent
      .Fire(gApplicationObject, object.get(), eventClass.storage(), eventID.storage())
      .result;
}

// A missing document list is an error, but an empty one is not. Items that aren't file paths, or
// that yield no FolderItem, are passed over, and the result is still 0.
int32_t OpenDocuments(const AppleEvent& event) {
  auto documents = event.parameters.find(kDirectParameter);
  if (documents == event.parameters.end()) return kDescriptorNotFound;
  for (const AEDesc& each : documents->second.items) {
    auto item = Object::Adopt(each.type == kFilePath ? NewFolderItem(each.data) : nullptr);
    if (item) ApplicationOpenDocument(gApplicationObject, item.get());
  }
  return 0;
}
}  // namespace

// The application goes first with events of every class; the defaults below cover four events of
// the class "aevt", and anything else is reported as not done.
int32_t HandleAppleEventDefault(const AppleEvent& event, AppleEvent& reply) {
  if (OfferToApplication(event, reply)) return 0;
  if (event.eventClass != "aevt"_type) return kEventNotDone;
  switch (event.eventID) {
    case "oapp"_type:
      ApplicationNewDocument(gApplicationObject);
      return 0;
    case "odoc"_type:
      return OpenDocuments(event);
    case "quit"_type:
      // The menu item gets the first chance to quit; ApplicationQuit is called only when clicking
      // it reports false.
      if (!ClickQuitItem()) ApplicationQuit(nullptr, 0);
      return 0;
    case "pref"_type:
      ClickPreferencesItem();
      return 0;
  }
  return kEventNotDone;
}
}  // namespace qz
