/*
 * Checks that a glyph which is a coloured picture is drawn at large sizes like the plain outline
 * it is made from. A copy of an installed font gets two more tables in memory and is written to a
 * test folder. Both fonts then go through the same drawing into a small world, where the pixels
 * are compared. Drawing at many sizes afterwards shows whether memory stays in use.
 */
#include "platform/drawing/GlyphRuns.h"

#include <cairo-ft.h>
#include <gtest/gtest.h>

#include "platform/ByteOrder.h"
#include "platform/drawing/Port.h"
#include "support/ResidentMemory.h"
#include "support/TestFolder.h"

namespace qz {
namespace {
using namespace std::string_literals;

constexpr char kPlainFont[] = "/usr/share/fonts/truetype/dejavu/DejaVuSans.ttf";
constexpr unsigned long kLetter = 48;  // its M

// The plain font, with a letter that is a picture: of one layer, the letter itself in black.
std::string FontWithColors() {
  std::ifstream file(kPlainFont, std::ios::binary);
  std::string font(std::istreambuf_iterator<char>(file), {});
  const std::pair<std::string, std::string> tables[] = {
      {"COLR", "\0\0\0\1\0\0\0\x0E\0\0\0\x14\0\1\0\x30\0\0\0\1\0\x30\0\0"s},
      {"CPAL", "\0\0\0\1\0\1\0\1\0\0\0\x0E\0\0\0\0\0\xFF"s}};
  constexpr size_t kHeader = 12, kRecord = 16, kOffset = 8;  // a record: name, checksum, offset, length
  const auto count = LoadBig<uint16_t>(&font[4]);
  StoreBig<uint16_t>(&font[4], count + std::size(tables));
  // Offsets count from the start of the file, so two new records of 16 bytes move every old table
  // by 32.
  for (size_t i = 0; i < count; ++i) {
    char* const offset = &font[kHeader + i * kRecord + kOffset];
    StoreBig<uint32_t>(offset, LoadBig<uint32_t>(offset) + std::size(tables) * kRecord);
  }
  std::string records;
  // Already counts the records, which are inserted last: the first new table begins at the old
  // size plus 32.
  size_t end = font.size() + std::size(tables) * kRecord;
  for (const auto& [name, table] : tables) {
    std::string numbers(12, '\0');
    StoreBig<uint32_t>(&numbers[4], end);
    StoreBig<uint32_t>(&numbers[8], table.size());
    records += name + numbers;
    end += table.size();
    font += table;
  }
  return font.insert(kHeader + count * kRecord, records);
}

ScaledFont OpenFont(const std::string& file, double size) {
  FcPattern* pattern =
      FcPatternBuild(nullptr, FC_FILE, FcTypeString, file.c_str(), FC_INDEX, FcTypeInteger, 0, nullptr);
  cairo_font_face_t* face = cairo_ft_font_face_create_for_pattern(pattern);
  const cairo_matrix_t scale{size, 0, 0, size, 0, 0}, same{1, 0, 0, 1, 0, 0};
  cairo_font_options_t* options = cairo_font_options_create();
  // The scaled font keeps its own reference to the face, so ours can go.
  ScaledFont font(cairo_scaled_font_create(face, &scale, &same, options));
  cairo_font_options_destroy(options);
  cairo_font_face_destroy(face);
  FcPatternDestroy(pattern);
  return font;
}

GWorld DrawLetter(const std::string& file, double size) {
  GWorld world = NewGWorld(32, {0, 0, 300, 300});
  // A glyph's index, not a character: nothing is shaped here.
  const cairo_glyph_t letter{kLetter, 20, 280};
  ShowGlyphs(world->Painter(), OpenFont(file, size).get(), {&letter, 1});
  return world;
}

TEST(ShowGlyphs, EnlargesEmoji) {
  const TestFolder folder;
  const std::string emoji = folder.Write("emoji.ttf", FontWithColors());
  const GWorld picture = DrawLetter(emoji, 300), letter = DrawLetter(kPlainFont, 300);
  int dark = 0, different = 0;
  for (int v = 0; v < 300; ++v)
    for (int h = 0; h < 300; ++h) {
      auto isDark = [&](const GWorld& world) { return (*world->Direct().At(h, v) & 0xFF) < 128; };
      dark += isDark(letter);
      // Counts missing and surplus pixels alike.
      different += isDark(letter) != isDark(picture);
    }
  EXPECT_GT(dark, 10000);
  EXPECT_LT(different, dark / 20);

#ifndef __SANITIZE_ADDRESS__
  const int64_t before = ResidentMemory();
  // Each size needs a new scaled font, so whatever stayed behind for each would add up.
  for (int size = 1000; size < 1100; ++size) DrawLetter(emoji, size);
  EXPECT_LT(ResidentMemory() - before, 10);
#endif
}
}  // namespace
}  // namespace qz
