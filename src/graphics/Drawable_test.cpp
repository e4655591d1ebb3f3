#include "graphics/Drawable.h"

#include <gtest/gtest.h>

#include "graphics/Graphics.h"
#include "support/Drawn.h"

namespace qz {
namespace {
void Write(Drawable& drawable, std::initializer_list<const char*> rows) {
  uint32_t* to = GetGWorldPixMap(drawable.World()).baseAddr;
  for (const char* row : rows)
    for (const char* letter = row; *letter; ++letter)
      *to++ = *letter == 'r'   ? 0xFF0000
              : *letter == 'g' ? 0x00FF00
              : *letter == 'b' ? 0xFF
              : *letter == '#' ? 0
                               : 0xFFFFFF;
  drawable.PixelsChanged();
}

DrawableRef New(std::initializer_list<const char*> rows, int32_t depth = 32) {
  DrawableRef made =
      NewDrawablePane(static_cast<int32_t>(strlen(*rows.begin())), static_cast<int32_t>(rows.size()), depth);
  Write(*made.get(), rows);
  return made;
}

std::string Stretched(Drawable& picture, const Rect& target, const Rect& part, bool transparent, bool old) {
  const DrawableRef canvas = New({"bbbbbb", "bbbbbb", "bbbbbb"});
  const auto graphics = canvas->getGraphics();
  graphics->UseOldRenderer(old);
  graphics->StretchFromOffscreen(target, picture, part, transparent);
  return Drawn(canvas->World());
}

TEST(Drawable, IsDrawnInBothRenderers) {
  const DrawableRef plain = New({"r.g", "#r#"}), masked = New({"r.g", "#r#"}), dot = New({"r"});
  Write(*masked->CreateMask(), {"#.#", "##."});
  struct {
    const char* name;
    Drawable& picture;
    Rect target, part;
    bool transparent;
    const char* want;
  } cases[] = {
      {"as it is", *plain.get(), {1, 2, 3, 5}, {0, 0, 2, 3}, false, "bbbbbb\nbbr.gb\nbb#r#b\n"},
      {"without white", *plain.get(), {1, 2, 3, 5}, {0, 0, 2, 3}, true, "bbbbbb\nbbrbgb\nbb#r#b\n"},
      {"masked", *masked.get(), {1, 2, 3, 5}, {0, 0, 2, 3}, false, "bbbbbb\nbbrbgb\nbb#rbb\n"},
      {"a mask counts more than white", *masked.get(), {0, 0, 1, 2}, {0, 1, 1, 3}, true, "bgbbbb\nbbbbbb\nbbbbbb\n"},
      {"a part", *plain.get(), {0, 0, 1, 1}, {1, 1, 2, 2}, false, "rbbbbb\nbbbbbb\nbbbbbb\n"},
      {"a pixel, larger", *dot.get(), {0, 1, 2, 5}, {0, 0, 1, 1}, false, "brrrrb\nbrrrrb\nbbbbbb\n"},
      {"of no width", *plain.get(), {0, 2, 3, 2}, {0, 0, 2, 3}, false, "bbbbbb\nbbbbbb\nbbbbbb\n"},
      {"of less than none", *plain.get(), {0, 4, 3, 2}, {0, 0, 2, 3}, false, "bbbbbb\nbbbbbb\nbbbbbb\n"},
      {"a part of no height", *plain.get(), {0, 0, 3, 2}, {1, 0, 1, 3}, false, "bbbbbb\nbbbbbb\nbbbbbb\n"},
      {"a part beyond it", *plain.get(), {0, 0, 2, 3}, {2, 3, 4, 6}, false, "bbbbbb\nbbbbbb\nbbbbbb\n"},
  };
  for (auto& c : cases)
    for (bool old : {false, true})
      EXPECT_EQ(Stretched(c.picture, c.target, c.part, c.transparent, old), c.want) << c.name << (old ? ", old" : "");
}

TEST(Drawable, IsSmoothedWhereTheRendererAndItsDepthAllow) {
  struct {
    int32_t depth;
    bool old, isSmooth;
  } cases[] = {{32, false, true}, {16, false, true}, {32, true, false}, {8, false, false}};
  for (auto& c : cases) {
    const DrawableRef picture = New({"r#"}, c.depth);
    const std::string drawn = Stretched(*picture.get(), {0, 0, 3, 6}, {0, 0, 1, 2}, false, c.old);
    EXPECT_EQ(drawn.substr(0, 2), "rr") << c.depth;
    EXPECT_EQ(drawn.substr(4, 3), "##\n") << c.depth;
    EXPECT_EQ(drawn.find('?') != std::string::npos, c.isSmooth) << c.depth << (c.old ? ", old" : "");
  }
}

TEST(Drawable, ShowsEachChange) {
  const DrawableRef picture = New({"r.", "##"});
  auto seen = [&] { return Stretched(*picture.get(), {0, 0, 2, 2}, {0, 0, 2, 2}, true, false); };
  picture->CreateMask();
  EXPECT_EQ(seen(), "r.bbbb\n##bbbb\nbbbbbb\n");
  const CGImageRef first = picture->Image(false);
  picture->getGraphics()->getPixel(0, 0);
  EXPECT_EQ(picture->Image(false), first) << "made once";

  picture->getGraphics()->FillRect({1, 0, 2, 1});
  picture->getGraphics()->EraseRect({1, 0, 2, 1});
  EXPECT_EQ(seen(), "r.bbbb\n.#bbbb\nbbbbbb\n");
  picture->Mask()->getGraphics()->EraseRect({0, 0, 1, 2});
  EXPECT_EQ(seen(), "bbbbbb\n.#bbbb\nbbbbbb\n");
  Write(*picture.get(), {"rr", "rr"});
  EXPECT_EQ(seen(), "bbbbbb\nrrbbbb\nbbbbbb\n");
}

// As the application may say at any time that white is to show, the kept image must not outlive that.
TEST(Drawable, KeepsAnImageOnlyForWhatItWasMadeFor) {
  const DrawableRef picture = New({".r"});
  auto scaled = [&](bool transparent) {
    return Stretched(*picture.get(), {0, 0, 3, 6}, {0, 0, 1, 2}, transparent, false).substr(0, 1);
  };
  EXPECT_EQ(scaled(false), ".");
  EXPECT_EQ(scaled(true), "b");
  EXPECT_EQ(scaled(false), ".");
}

TEST(Drawable, SurvivesEveryScale) {
  const DrawableRef dot = New({"r"}), row = NewDrawablePane(32767, 1, 32);
  Write(*row.get(), {"r"});
  EXPECT_EQ(Stretched(*dot.get(), {-32768, -32768, 32767, 32767}, {0, 0, 1, 1}, false, false),
            "rrrrrr\nrrrrrr\nrrrrrr\n");
  EXPECT_EQ(Stretched(*row.get(), {0, 0, 3, 32767}, {0, 0, 1, 1}, false, false), "rrrrrr\nrrrrrr\nrrrrrr\n");
  EXPECT_EQ(Stretched(*row.get(), {0, 0, 1, 1}, {0, 1, 1, 32767}, false, false).substr(0, 2), ".b");
  EXPECT_EQ(Stretched(*dot.get(), {0, 0, 1, 1}, {-32768, -32768, 32767, 32767}, false, false).substr(1, 2), "bb");
}

TEST(Drawable, CanBeDrawnOnItself) {
  for (bool old : {false, true}) {
    const DrawableRef picture = New({"rg..", "##.."});
    const auto graphics = picture->getGraphics();
    graphics->UseOldRenderer(old);
    graphics->StretchFromOffscreen({0, 1, 2, 3}, *picture.get(), {0, 0, 2, 2}, false);
    EXPECT_EQ(Drawn(picture->World()), "rrg.\n###.\n");
    graphics->StretchFromOffscreen({0, 0, 2, 4}, *picture.get(), {0, 1, 1, 2}, false);
    EXPECT_EQ(Drawn(picture->World()).substr(0, 1), "r");
  }
}

// The kept image must not be older than what is drawn from it onto the picture itself.
TEST(Drawable, ShowsWhatWasDrawnFromItself) {
  auto seen = [](Drawable& picture) {
    return Stretched(picture, {0, 0, 1, 4}, {0, 0, 1, 4}, true, false).substr(0, 4);
  };
  const DrawableRef masked = New({"r#gb"});
  Drawable* mask = masked->CreateMask();
  masked->getGraphics()->StretchFromOffscreen({0, 2, 1, 4}, *masked.get(), {0, 0, 1, 2}, false);
  EXPECT_EQ(seen(*masked.get()), "r#r#");

  Write(*masked.get(), {"#..#"});
  mask->getGraphics()->StretchFromOffscreen({0, 0, 1, 4}, *masked.get(), {0, 0, 1, 4}, false);
  EXPECT_EQ(seen(*masked.get()), "#bb#");

  const DrawableRef plain = New({"rr##"});
  plain->getGraphics()->StretchFromOffscreen({0, 0, 1, 4}, *plain.get(), {0, 0, 1, 1}, true);
  EXPECT_EQ(Stretched(*plain.get(), {0, 0, 3, 6}, {0, 0, 1, 4}, true, false), "rrrrrr\nrrrrrr\nrrrrrr\n");
}

TEST(Drawable, GivesItsImageAwayWhenMemoryIsShort) {
  const size_t budget = PurgeBudget();
  const DrawableRef picture = New({"r.", "##"});
  picture->CreateMask();
  auto seen = [&] { return Stretched(*picture.get(), {0, 0, 2, 2}, {0, 0, 2, 2}, false, false); };
  seen();
  const std::weak_ptr<const CGImage> image = picture->Image(false);
  EXPECT_FALSE(image.expired());
  SetPurgeBudget(0);
  EXPECT_TRUE(image.expired());
  EXPECT_EQ(seen(), "r.bbbb\n##bbbb\nbbbbbb\n");
  SetPurgeBudget(budget);
}

TEST(Drawable, CountsWhatPurgingWouldRelease) {
  const size_t budget = PurgeBudget();
  SetPurgeBudget(1000);
  const DrawableRef first = NewDrawablePane(100, 100, 32), second = NewDrawablePane(100, 100, 32);
  const std::weak_ptr<const CGImage> image = first->Image(false);
  for (int i = 0; i < 2; ++i)
    for (const DrawableRef& picture : {first, second})
      Stretched(*picture.get(), {0, 0, 3, 6}, {0, 0, 100, 100}, false, false);
  EXPECT_FALSE(image.expired()) << "both smaller copies have room";
  SetPurgeBudget(0);
  EXPECT_TRUE(image.expired());
  SetPurgeBudget(budget);
}

TEST(Drawable, FitsThePlacesOfAPort) {
  struct {
    int32_t width, height;
    bool isThere;
  } cases[] = {{1, 1, true}, {0, 5, false}, {5, -1, false}, {32767, 1, true}, {32768, 1, false}, {65636, 1, false}};
  for (auto& c : cases) {
    const DrawableRef made = NewDrawablePane(c.width, c.height, 32);
    EXPECT_EQ(static_cast<bool>(made), c.isThere) << c.width << " x " << c.height;
    EXPECT_EQ(made ? GetPortBounds(made->World()).right : c.width, c.width);
  }
}

TEST(Drawable, LeavesNoPaneSelected) {
  DrawableRef picture = New({"r."});
  const auto graphics = picture->getGraphics();
  graphics->FillRect({0, 0, 1, 1});
  EXPECT_NE(Pane::CurrentPane(), nullptr);
  picture = {};
  EXPECT_EQ(Pane::CurrentPane(), nullptr);
  graphics->FillRect({0, 0, 1, 1});
}
}  // namespace
}  // namespace qz
