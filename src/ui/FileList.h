// The list of a file dialog: the folders and files of one folder, in the order in which people look names up. It works
// by mouse, by the arrow keys, and by typing how a name begins.
#pragma once
#include <functional>
#include <string>
#include <vector>

#include "ui/SubPane.h"

namespace qz {
struct FileRow {
  std::string name;  // as the system has it, in UTF-8
  bool isFolder = false;
  bool canBeChosen = true;  // else it is only there to be seen
};

class FileList final : public SubPane {
 public:
  static constexpr int kRowHeight = 20;

  FileList(SubPane* owner, const Rect& bounds) : SubPane(owner, 0, bounds) {}

  void Show(std::vector<FileRow> rows);  // sorts them; none is selected
  void Select(int row);                  // and brings it into sight; -1: none
  void SelectName(const std::string& name);
  const FileRow* Selected() const;                                     // null: none
  bool HasMissed() const { return selected_ < 0 && !typed_.empty(); }  // the user has typed what isn't there
  std::string emptyText;                                               // where there is nothing to list

  std::function<void()> selected, opened;  // by the user. Opened: by a double click

  void Redraw(Graphics& graphics) override;
  bool AcceptFocus() const override { return true; }
  void GainedFocus() override;
  void LostFocus() override { InvalidatePane(); }
  void OnSize() override { ScrollTo(first_); }
  bool HandleClick(int x, int y, int modifiers) override;
  void HandleMouseDrag(int x, int y) override;
  void HandleMouseUp(int x, int y) override;
  bool HandleMouseWheel(int x, int y, int dx, int dy) override;
  bool HandleUnicodeInput(char32_t character, int key, int modifiers) override;

 private:
  int Count() const { return static_cast<int>(rows_.size()); }
  int RowsInSight() const { return (Height() - 2) / kRowHeight; }
  int RowAt(int y) const { return first_ + (y - Bounds().top - 1) / kRowHeight; }
  void ScrollTo(int first);
  void SelectByUser(int row);
  void FindTyped();
  Rect Track() const;
  Rect Thumb() const;  // empty: all can be seen

  std::vector<FileRow> rows_;
  int first_ = 0, selected_ = -1;
  int grabbed_ = -1;  // where the mouse holds the thumb, from its top; -1: it doesn't
  string typed_;
  Clock::Span typedAt_{};
  struct {
    int row = -1;
    uint32_t time = 0;
  } lastClick_;
};
}  // namespace qz
