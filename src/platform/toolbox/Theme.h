// The look of the system's own parts: one built-in theme, light and flat. Palette.h has its colours, Fonts.h its fonts.
// Each control is drawn into the current port by one function, which gets its bounds, what is written on it, and its
// state.
//
//   DrawThemeButton({10, 10, 30, 90}, "OK", {.pressed = isDown, .isDefault = true});
#pragma once
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "platform/toolbox/Fonts.h"
#include "platform/toolbox/TextLayout.h"

namespace qz {
// Backgrounds and lines, by the numbers that the system has for them; 15, that of documents and lists, for unknown
// ones.
RGBColor GetThemeBrushColor(int brush);
RGBColor GetThemeTextColor(int color);  // likewise; that of plain text for unknown ones

struct ThemeState {
  bool pressed = false;
  bool isDefault = false;  // Return presses it
  bool enabled = true;
  bool focused = false;   // the keys go there
  bool active = true;     // its window is: in the others, no control is the default one or has the keys
  bool onAccent = false;  // it lies on the accent's colour, as in a selected row
};

constexpr TextStyle kThemeLabel{.size = IntToFixed(kSystemFontSize)};

// A box to check, and one of several buttons to choose from. The box lies at the left, with its label beside it.
void DrawThemeCheckBox(const Rect& bounds, std::string_view label, bool isOn, const ThemeState& state = {},
                       const TextStyle& style = kThemeLabel);
void DrawThemeRadioButton(const Rect& bounds, std::string_view label, bool isOn, const ThemeState& state = {},
                          const TextStyle& style = kThemeLabel);

// What is taller than wide is drawn upright. Of these parts the empty ones aren't there.
struct ScrollBarParts {
  Rect up, thumb, down;
};
void DrawThemeScrollBar(const Rect& bounds, const ScrollBarParts& parts, int pressedPart, const ThemeState& state = {});
void DrawThemeSlider(const Rect& bounds, const Rect& thumb, const ThemeState& state = {});  // coloured up to the thumb

// How far something has come, from 0 to 1; or, when nobody knows, stripes, which each phase moves on. Their last phase
// is followed by the first.
void DrawThemeProgressBar(const Rect& bounds, double done, const ThemeState& state = {});
constexpr int kBusyPhases = 4;
void DrawThemeBusyBar(const Rect& bounds, int phase, const ThemeState& state = {});
// A frame around other controls, with its title on the upper edge.
void DrawThemeGroupBox(const Rect& bounds, std::string_view title, const ThemeState& state = {},
                       const TextStyle& style = kThemeLabel);

constexpr int kFocusRing = 3;  // so far it reaches beyond what it lies around
void DrawThemeFocusRing(const Rect& bounds);

// A push button. Its label is in UTF-8; the style's colour makes no difference. The character at the mark, which counts
// UTF-16 units, has a line below it: its key presses the button. -1: none has.
void DrawThemeButton(const Rect& bounds, std::string_view label, const ThemeState& state = {},
                     const TextStyle& style = kThemeLabel, int mark = -1);

// Tabs in a row along one edge, and the frame of the page that they belong to. With too many for the row the widest
// become narrower.
struct TabsLook {
  std::vector<std::string> captions{};
  enum Edge : uint8_t { kTop, kBottom, kRight, kLeft } edge = kTop;
  bool areSmall = false;
};
std::vector<Rect> GetThemeTabs(const Rect& bounds, const TabsLook& look, const TextStyle& style = kThemeLabel);
void DrawThemeTabs(const Rect& bounds, const TabsLook& look, int selected, int pressed, const ThemeState& state = {},
                   const TextStyle& style = kThemeLabel);  // from 1; 0: none

// A button that opens a menu, with its chosen item as label.
void DrawThemePopupButton(const Rect& bounds, std::string_view label, const ThemeState& state = {},
                          const TextStyle& style = kThemeLabel);
// The triangle that shows and hides something: to the right when closed (0), downwards when open (1).
void DrawThemeTriangle(const Rect& bounds, double open, const ThemeState& state = {});

// A button that can stay down. Its icon (null: none) and its label are in the middle, or from `left` on.
struct BevelLook {
  bool isOn = false;
  bool isRound = false;
  CGImageRef icon{};
  std::optional<int> left{};
};
void DrawThemeBevelButton(const Rect& bounds, std::string_view label, const BevelLook& look,
                          const ThemeState& state = {}, const TextStyle& style = kThemeLabel);

// The heading of a list's column, without its title. The arrow says how the list is sorted by it.
enum class SortArrow : uint8_t { kNone, kUp, kDown };
void DrawThemeHeading(const Rect& bounds, SortArrow arrow, const ThemeState& state = {});
// The button at the right end of a combo box, whose field lies over its first points.
constexpr int kBehindField = 5;
void DrawThemeComboArrow(const Rect& bounds, const ThemeState& state = {});

// Below a movie: a button, and how far it has come.
enum class MovieSign : uint8_t { kPlay, kPause, kBack, kOn, kSpeaker, kSilent, kStrip };
void DrawThemeMovieButton(const Rect& bounds, MovieSign sign, const ThemeState& state = {});
void DrawThemeMovieTime(const Rect& bounds, const Rect& thumb);

// ---- Dialogs ----

enum class ThemeSign : uint8_t { kStop, kNote, kCaution, kQuestion };
void DrawThemeSign(ThemeSign sign, int h, int v, int width, int height);  // its top left corner there

void DrawThemeWell(const Rect& bounds, const ThemeState& state);  // where something is typed
// The same in an application's colour. What is written on it keeps three points away from the bounds.
void DrawThemeField(const Rect& bounds, const RGBColor& face, bool hasSharpCorners, const ThemeState& state);
void DrawThemeListBox(const Rect& bounds);  // around the rows of a list
void DrawThemeLabel(const Rect& bounds, std::string_view label, const ThemeState& state, TextFlush flush);

// A row of a list of files. Focused: the keys go to the list.
struct ThemeFileRow {
  std::string_view name;  // in UTF-8
  bool isFolder = false, isSelected = false;
};
void DrawThemeFileRow(const Rect& bounds, const ThemeFileRow& row, const ThemeState& state);
void DrawThemeThumb(const Rect& bounds, const ThemeState& state);  // of a narrow scroll bar

// Where a colour is chosen: from the left to the right it gets stronger, from the bottom to the top lighter. The strip
// has all hues, which count from 0 to 1 and start at red.
void DrawThemeColorPlane(const Rect& bounds, double hue);
void DrawThemeHueStrip(const Rect& bounds);
void DrawThemeColorMark(const Rect& bounds, uint32_t color);  // a ring around what is chosen; 0x00RRGGBB
}  // namespace qz
