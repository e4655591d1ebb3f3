// Toolbars: a strip of labelled icons in a window, below the one for menus and above the content.
//
//   auto toolbar = std::make_shared<HIToolbar>();
//   toolbar->perform = [](const HIToolbarItemRef& item) { ... };
//   SetWindowToolbar(window, toolbar);
//   auto open = std::make_shared<HIToolbarItem>(HIToolbarItem{.label = "Open"});
//   HIToolbarInsertItemAtIndex(toolbar, open, 0);
//
// The user clicks the buttons, and moves them with the Command key held. Those for which a narrow window has no room
// are in a menu at the end. Texts are in UTF-8.
#pragma once
#include <functional>
#include <memory>
#include <string>
#include <vector>

#include "platform/toolbox/CoreGraphics.h"
#include "platform/toolbox/Windows.h"

namespace qz {
constexpr char kHIToolbarSeparatorIdentifier[] = "toolbar.separator";

struct HIToolbarItem {
  std::string identifier{}, label{}, help{};  // help: is shown when the mouse rests there
  std::function<CGImageRef()> image{};        // as it is now: asked at each drawing. Empty: none
  bool isSeparator = false;                   // then nothing else counts
  bool enabled = true;
  bool isOn = false;  // stays down
};
using HIToolbarItemRef = std::shared_ptr<HIToolbarItem>;

struct HIToolbar {
  std::function<bool()> isUsable{};                             // now; empty: always
  std::function<void(const HIToolbarItemRef& item)> perform{};  // it was clicked
  std::function<void(const HIToolbarItemRef& item)> hover{};    // the mouse moves over it; null: over none any more
  std::function<void()> layoutChanged{};                        // the user has moved an item

  std::vector<HIToolbarItemRef> items{};  // changed by the functions below
  WindowRef window = nullptr;             // that has it; null: none, or no more
};

void HIToolbarInsertItemAtIndex(const HIToolbarRef& toolbar, const HIToolbarItemRef& item, size_t index);
void HIToolbarRemoveItemAtIndex(const HIToolbarRef& toolbar, size_t index);
void DrawToolbar(const HIToolbarRef& toolbar);  // one of its items looks otherwise

// For the event loop: follows the user when the event is a click in a toolbar. True: it was, so that the event is for
// nobody else.
bool HandleToolbarEvent(const SystemEvent& event);
}  // namespace qz
