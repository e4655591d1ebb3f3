#include "platform/Handles.h"

#include <gtest/gtest.h>

#include <optional>

namespace qz {
namespace {
struct Window {
  Handle<Window> handle{this};
};
struct Control {
  Handle<Control> handle{this};
};

TEST(Handles, NameTheirOwnerWhileItLives) {
  std::optional<Window> window(std::in_place);
  Control control;
  int32_t number = window->handle.Number();
  EXPECT_GT(number, 0);
  EXPECT_EQ(window->handle.Number(), number);
  EXPECT_EQ(Handle<Window>::Find(number), &*window);
  EXPECT_EQ(Handle<Control>::Find(number), nullptr);
  EXPECT_EQ(Handle<Control>::Find(control.handle.Number()), &control);

  window.reset();
  EXPECT_EQ(Handle<Window>::Find(number), nullptr);
  window.emplace();
  EXPECT_NE(window->handle.Number(), number);
  EXPECT_EQ(Handle<Window>::Find(number), nullptr);
  EXPECT_EQ(Handle<Window>::Find(0), nullptr);
}
}  // namespace
}  // namespace qz
