// Long texts in an edit field's engine, beside pango. Ours also draws.
#include <pango/pangocairo.h>

#include <random>
#include <string>

#include "bench.h"
#include "text/AtsuEdit.h"

namespace {
using namespace qz;

// Paragraphs of about 100 letters, no two of them the same.
std::string Lines(size_t count) {
  static constexpr const char* kWords[] = {"ordinary", "paragraphs", "of",    "some", "words",
                                           "as",       "people",     "write", "them"};
  std::mt19937 random(10);
  std::string text;
  for (size_t i = 0; i < count; ++i) {
    // Words are added until 90 characters are reached, so the last one may go past that, to 100 at
    // most. The number after them makes the paragraph unique.
    const size_t end = text.size() + 90;
    while (text.size() < end) (text += kWords[random() % std::size(kWords)]) += ' ';
    text += std::to_string(i) + '\r';
  }
  return text;
}

// Puts a text into a field with its own picture to draw into and draws it once, so that what is
// measured afterwards starts from a finished layout. The port is set before the field is used, and
// reset in the destructor before the world it points to goes away.
struct Edited {
  explicit Edited(const std::string& text) : world(NewGWorld(32, {0, 0, 600, 400})) {
    SetPort(world.get());
    edit.SetBounds({0, 0, 600, 400});
    edit.SetWrapWidth(AtsuEdit::kWrapToBounds);
    edit.SetFont(string("DejaVu Sans"), 0, -1);
    edit.InsertString(string(text, kUTF8));
    // Typing at the very start leaves the whole text behind the change.
    edit.SetSelection(0, 0);
    edit.Draw();
  }
  ~Edited() { SetPort(nullptr); }
  GWorld world;
  AtsuEdit edit;
};

PangoLayout* NewLayout() {
  PangoLayout* layout = pango_layout_new(pango_font_map_create_context(pango_cairo_font_map_new()));
  PangoFontDescription* font = pango_font_description_from_string("DejaVu Sans");
  pango_font_description_set_absolute_size(font, 12 * PANGO_SCALE);
  pango_layout_set_font_description(layout, font);
  pango_font_description_free(font);
  pango_layout_set_width(layout, 394 * PANGO_SCALE);
  return layout;
}

void TypeInto(const char* work, std::string text) {
  Edited ours(text);
  const double typed = Measure(
      [&] {
        ours.edit.InsertUnicodeText(u"x");
        // Limits the drawing to what the insertion changed. Drawing the whole field for each
        // letter would cost more.
        SetClip(ours.edit.FindChanges());
        ours.edit.Draw();
      },
      100);
  PangoLayout* layout = NewLayout();
  // Pango gets the text with the letter already in it, since it is given the whole text anew.
  text.insert(0, "x");
  const auto start = std::chrono::steady_clock::now();  // once: it takes long
  pango_layout_set_text(layout, text.data(), static_cast<int>(text.size()));
  int height;
  // Pango lays a text out only when something asks for the result. Without this question, the time
  // would cover little more than copying the text.
  pango_layout_get_pixel_size(layout, nullptr, &height);
  Keep(height);
  const std::chrono::duration<double, std::nano> peers = std::chrono::steady_clock::now() - start;
  g_object_unref(layout);
  Report(work, typed, "pango", peers.count());
}
}  // namespace

void BenchEditing() {
  const std::string megabyte = Lines(10'000);
  TypeInto("type a letter into 10,000 paragraphs", megabyte);
  std::string one = Lines(1'000);
  // The returns end the paragraphs, so with spaces in their place the 1,000 of them become one.
  std::replace(one.begin(), one.end(), '\r', ' ');
  TypeInto("type a letter into one of 100,000 characters", one);

  std::mt19937 random(27);
  std::vector<int32_t> places;
  // Leaving out the last 10 positions keeps the end of each change, at + 5, inside the text.
  for (int i = 0; i < 10'000; ++i) places.push_back(static_cast<int32_t>(random() % (megabyte.size() - 10)));
  std::unique_ptr<Edited> ours;
  // Each run gets a fresh field without any styles, made outside the measured time.
  const double styled = MeasurePrepared([&] { ours = std::make_unique<Edited>(megabyte); },
                                        [&] {
                                          for (int32_t at : places) ours->edit.SetTextColor({0xFFFF, 0, 0}, at, at + 5);
                                        });
  ours = nullptr;
  PangoAttrList* list = nullptr;
  const double peers = MeasurePrepared(
      [&] {
        // Frees the list of the run before. The last one is freed after the measurement.
        if (list) pango_attr_list_unref(list);
        list = pango_attr_list_new();
      },
      [&] {
        for (int32_t at : places) {
          PangoAttribute* color = pango_attr_foreground_new(0xFFFF, 0, 0);
          // Pango counts in bytes, the field in characters. The text is plain ASCII, so the same
          // numbers fit both.
          color->start_index = static_cast<guint>(at);
          color->end_index = static_cast<guint>(at + 5);
          // The list takes over the attribute, so it isn't freed here.
          pango_attr_list_change(list, color);
        }
      });
  pango_attr_list_unref(list);
  Report("10,000 style changes spread over 1 MB", styled, "PangoAttrList", peers);

  std::string ten = Lines(100'000);
  // The first round has 100,000 paragraphs. At its end the returns in ten become spaces, so the
  // second round sets the same letters as a single paragraph.
  for (const char* work : {"set 10 MB and draw the first screen", "the same as one paragraph"}) {
    const string text(ten, kUTF8);
    const double set = MeasurePrepared([&] { ours = std::make_unique<Edited>("Hello"); },
                                       [&] {
                                         // Selects everything, so that the insertion replaces the
                                         // short text.
                                         ours->edit.SetSelection(0, ~0u);
                                         ours->edit.InsertString(text);
                                         ours->edit.SetSelection(0, 0);
                                         ours->edit.Draw();
                                       });
    ours = nullptr;
    // There is no peer here, just a fixed goal of 50 milliseconds.
    Report(work, set, "the aim", 50e6);
    std::replace(ten.begin(), ten.end(), '\r', ' ');
  }
}
