// Menus as a tree of states, each of which tells its widgets when its items change: for menus that are seen in several
// places at once. The menu bar does without it (MacOSMenu.h).
//
//   MenuStateManager file, recent;
//   file.AppendChild(&recent);     // what shows the state hears of it
//
// States and widgets refer to each other without owning: each belongs to whoever made it.
#pragma once
#include <cstddef>
#include <cstdint>
#include <vector>

namespace qz {
class MenuWidgetManager;

class MenuStateManager {
 public:
  enum Changes : uint32_t { kChildren = 0x800 };

  MenuStateManager() = default;
  ~MenuStateManager();
  MenuStateManager(const MenuStateManager&) = delete;
  MenuStateManager& operator=(const MenuStateManager&) = delete;

  void AppendChild(MenuStateManager* child);
  void InsertChild(MenuStateManager* child, size_t index);  // at the end where that lies beyond it
  void RemoveChild(MenuStateManager* child);                // every time that it is there
  void RemoveChild(size_t index);

  int32_t deferrals = 0;  // while above 0, changes gather until the next one that is told

  // Widgets for this state and all below. Null: the system has none for them.
  MenuWidgetManager* ConstructAndAttachMenuWidgets();

 private:
  friend MenuWidgetManager;
  void ChildrenChanged();

  std::vector<MenuStateManager*> children_;
  std::vector<MenuWidgetManager*> widgets_;
  uint32_t changes_ = 0;  // not told yet
};

class MenuWidgetManager {
 public:
  explicit MenuWidgetManager(MenuStateManager* state);
  virtual ~MenuWidgetManager();
  MenuWidgetManager(const MenuWidgetManager&) = delete;
  MenuWidgetManager& operator=(const MenuWidgetManager&) = delete;

  virtual void StateChanged(uint32_t changes) = 0;
  void InvalidateState();  // the state dies first, which is a fault

 private:
  friend MenuStateManager;
  MenuStateManager* state_;
  std::vector<MenuWidgetManager*> children_;
  MenuWidgetManager* parent_ = nullptr;
};

MenuWidgetManager* ConstructMenuWidgetManager(MenuStateManager* state);  // null: this system has none
}  // namespace qz
