/*
 * Gives fonts their numbers and names, and turns a number with a face and a size into a font that
 * Pango can load. The one table, Families, starts with the old fonts and reads the installed ones
 * when a lookup misses, or when a list or a number from a file is asked for. DescribeFont hands a
 * family's name and substitute to Pango; loading, heights and the search for a font's script build
 * on it. The system font follows the display, so caches must go by FamilyOf, not by kSystemFont.
 */
#include "platform/toolbox/Fonts.h"

#include <fontconfig/fontconfig.h>
#include <hb.h>
#include <strings.h>

#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <iterator>
#include <map>
#include <optional>

#include "platform/display/Display.h"
#include "platform/drawing/GlyphRuns.h"
#include "platform/drawing/Port.h"
#include "platform/locale.h"
#include "platform/process.h"
#include "platform/toolbox/Script.h"

namespace qz {
namespace {
constexpr uint32_t kRoman = 0, kJapanese = 1, kTraditionalChinese = 2, kKorean = 3, kSimplifiedChinese = 25;
constexpr uint32_t kArabic = 4, kHebrew = 5, kGreek = 6, kCyrillic = 7, kThai = 21, kCentralEuropean = 29;
constexpr uint32_t kUnknownEncoding = 0xFFFF;
constexpr char kSans[] = "DejaVu Sans", kSerif[] = "DejaVu Serif", kMono[] = "DejaVu Sans Mono";
constexpr char kEastAsian[] = "Droid Sans Fallback", kHangul[] = "NanumGothic";

// Fonts that programs for the old system ask for, and what stands in where they aren't installed. Styled texts that
// such programs have saved hold the numbers; 0: one like any other font's.
struct OldFont {
  const char* name;
  const char* substitute;
  int16_t number = 0;
  uint32_t script = kRoman;
};
constexpr OldFont kOldFonts[] = {
    {"New York", kSerif, 2},
    {"Geneva", kSans, 3},
    {"Monaco", kMono, 4},
    {"Times", kSerif, 20},
    {"Helvetica", kSans, 21},
    {"Courier", kMono, 22},
    {"Symbol", kSans, kSymbolFont},
    {"Lucida Grande", kSans},
    {"Chicago", kSans},
    {"Charcoal", kSans},
    {"Arial", kSans},
    {"Helvetica Neue", kSans},
    {"Tahoma", kSans},
    {"Trebuchet MS", kSans},
    {"Verdana", kSans},
    {"Baskerville", kSerif},
    {"Georgia", kSerif},
    {"Palatino", kSerif},
    {"Times New Roman", kSerif},
    {"Andale Mono", kMono},
    {"Courier New", kMono},
    {"Zapf Dingbats", kSans},
    // Roles, by the names that they have on this system.
    {"Sans", kSans},
    {"Serif", kSerif},
    {"Monospace", kMono},
    {"Osaka", kEastAsian, 0, kJapanese},
    {"Hiragino Kaku Gothic Pro", kEastAsian, 0, kJapanese},
    {"Hiragino Mincho Pro", kEastAsian, 0, kJapanese},
    {"Apple LiGothic", kEastAsian, 0, kTraditionalChinese},
    {"AppleGothic", kHangul, 0, kKorean},
    {"STHeiti", kEastAsian, 0, kSimplifiedChinese},
    // What texts in these scripts are saved in.
    {"Geeza Pro", kSans, 0, kArabic},
    {"Arial Hebrew", kSans, 0, kHebrew},
    {"Geneva GR", kSans, 0, kGreek},
    {"Geneva CY", kSans, 0, kCyrillic},
    {"Thonburi", kSans, 0, kThai},
    {"Geneva CE", kSans, 0, kCentralEuropean},
};

struct IgnoreCase {
  using is_transparent = void;
  bool operator()(std::string_view a, std::string_view b) const {
    int order = strncasecmp(a.data(), b.data(), std::min(a.size(), b.size()));
    // Just the common length was compared, so the shorter name goes first: "Sans" before "Sans
    // Mono". Without this the map would take both for one key.
    return order ? order < 0 : a.size() < b.size();
  }
};

// Nothing erases an entry, and a map leaves it at its address. So At can hand out pointers,
// through which FontToScript writes the script.
struct Family {
  std::string name;
  std::string substitute;          // empty: it is installed
  std::optional<uint32_t> script;  // none: to be found out
  int16_t stored = 0;              // its number in files
};

// Made from the name, so that texts saved with it find their font again everywhere.
int16_t NumberOfName(std::string_view name) {
  // Example: "Aa" gives 65 * 31 + 97 = 2112 and so the number 1024 + 2112 = 3136. Results lie
  // between 1024 and 32766, so they are never negative. Files hold these numbers: with another
  // formula their texts would lose their fonts.
  uint32_t hash = 0;
  for (char letter : name) hash = hash * 31 + static_cast<uint8_t>(letter);
  constexpr int kFirst = 1024, kCount = 0x7FFF - kFirst;
  return static_cast<int16_t>(kFirst + hash % kCount);
}

struct DestroyPattern {
  void operator()(FcPattern* pattern) const { FcPatternDestroy(pattern); }
};

// The family in which the system writes: the desktop's, as soon as a display is open.
std::string SystemFamily() {
  const std::string described = DisplayFontName();
  FontDescription description(pango_font_description_from_string(described.c_str()));
  const char* wanted = pango_font_description_get_family(description.get());
  std::unique_ptr<FcPattern, DestroyPattern> pattern(FcPatternCreate());
  auto text = [](const char* name) { return FcValue{FcTypeString, {reinterpret_cast<const FcChar8*>(name)}}; };
  FcPatternAdd(pattern.get(), FC_FAMILY, text(wanted ? wanted : "system-ui"), true);
  FcPatternAddWeak(pattern.get(), FC_FAMILY, text(kSans), true);  // after what stands for a role, such as "Sans"
  FcConfigSubstitute(nullptr, pattern.get(), FcMatchPattern);
  FcDefaultSubstitute(pattern.get());
  FcResult result;
  std::unique_ptr<FcPattern, DestroyPattern> found(FcFontMatch(nullptr, pattern.get(), &result));
  FcChar8* family;
  if (!found || FcPatternGetString(found.get(), FC_FAMILY, 0, &family) != FcResultMatch) return kSans;
  // The text belongs to the found pattern, which goes when the function ends; the caller gets a
  // copy.
  return reinterpret_cast<const char*>(family);
}

// The old fonts are known at once; the installed ones are read when somebody asks for another name or number.
class Families {
 public:
  // These come first, so they keep their numbers when an installed font makes the same one. An
  // installed font with one of these names gets no second entry; DescribeFont still tries its name
  // before the substitute.
  Families() {
    for (const OldFont& font : kOldFonts) Add({font.name, font.substitute, font.script}, font.number);
  }

  int16_t Find(std::string_view name) {
    auto found = numbers_.find(name);
    if (found == numbers_.end() && !name.empty()) {
      Installed();
      found = numbers_.find(name);
    }
    return found == numbers_.end() ? 0 : found->second;
  }

  // Roles are resolved first: the system font to a number that depends on the display, the
  // application font to Geneva's. Null means that no font has the number, even with the installed
  // ones read.
  Family* At(int16_t number) {
    if (number == kSystemFont) number = System();
    if (number == kApplicationFont) number = Find("Geneva");
    auto found = families_.find(number);
    if (found == families_.end()) {
      Installed();
      found = families_.find(number);
    }
    return found == families_.end() ? nullptr : &found->second;
  }

  // The number to write into a file. A font that got a negative number after a clash is saved with
  // the one that its name makes, which doesn't depend on the other fonts here. An unknown number
  // goes through unchanged.
  int16_t Stored(int16_t number) {
    if (number == kSystemFont || number == kApplicationFont) return number;  // roles, in files too
    const Family* family = At(number);
    return family ? family->stored : number;
  }
  int16_t FindStored(int16_t stored) {
    if (stored == kSystemFont || stored == kApplicationFont) return stored;
    // All fonts must be known before the lookup, as one that is read later may take over a shared
    // number.
    Installed();
    auto found = storedNumbers_.find(stored);
    if (found != storedNumbers_.end()) return found->second;
    // Such a number was given out after a clash and means nothing in a file: -32768 would show
    // whichever font happened to get it here. Others stay as they are, so that saving the text
    // again keeps them.
    return families_.contains(stored) ? int16_t{kApplicationFont} : stored;
  }

  // Asks again when the display is another one than at the last call. The former system font keeps
  // its entry and its number.
  int16_t System() {
    const Display* display = OpenedDisplay();
    if (system_ && display == asked_) return system_;
    const std::string name = SystemFamily();
    if (!numbers_.contains(name)) Add({name, {}, {}}, 0);
    asked_ = display;
    return system_ = numbers_.find(name)->second;
  }

  const std::vector<std::string>& Installed() {
    if (isRead_) return installed_;
    isRead_ = true;
    PangoFontFamily** families;
    int count;
    pango_font_map_list_families(pango_context_get_font_map(TextContext()), &families, &count);
    for (int i = 0; i < count; ++i) {
      std::string_view name = pango_font_family_get_name(families[i]);
      // Pango lists these roles among the families. Sans, Serif and Monospace can still be found,
      // through the table of old fonts.
      constexpr std::string_view kRoles[] = {"Cursive", "Fantasy", "Monospace", "Sans", "Serif", "System-ui"};
      if (std::find(std::begin(kRoles), std::end(kRoles), name) == std::end(kRoles)) installed_.emplace_back(name);
    }
    g_free(families);
    std::sort(installed_.begin(), installed_.end(), IgnoreCase());
    for (const std::string& name : installed_)
      if (!numbers_.contains(name)) Add({name, {}, {}}, 0);
    // Comes last, so that a translated name can't take the place of a family that is really called
    // so.
    AddLocalNames();
    return installed_;
  }

 private:
  // Decides which of two fonts gets a number that both have in files: one without a substitute
  // first, then by name. The order of adding must not matter, since the system font may be added
  // before the others.
  static bool ComesBefore(const Family& a, const Family& b) {
    if (a.substitute.empty() != b.substitute.empty()) return a.substitute.empty();
    return IgnoreCase()(a.name, b.name);
  }

  // The name must be new to numbers_: emplace would keep the old number there, while families_ got
  // a second entry. A number of 0 asks for the one made from the name.
  void Add(Family family, int16_t number) {
    family.stored = number ? number : NumberOfName(family.name);
    if (!number) number = family.stored;
    // After a clash the first free number from -32768 upwards is taken. It holds for this process;
    // family.stored goes into files.
    for (int16_t next = INT16_MIN; families_.contains(number); ++next) number = next;  // names never make those
    auto [shared, isFirst] = storedNumbers_.emplace(family.stored, number);
    // Example: "BB" was added first and has 3136. "Aa" makes 3136 too and gets -32768, but its
    // name comes first, so 3136 in a file now leads to -32768.
    if (!isFirst && ComesBefore(family, families_.at(shared->second))) shared->second = number;
    numbers_.emplace(family.name, number);
    families_.emplace(number, std::move(family));
  }

  void AddLocalNames() {
    for (const FcSetName set : {FcSetSystem, FcSetApplication}) {
      const FcFontSet* fonts = FcConfigGetFonts(nullptr, set);
      for (int i = 0; fonts && i < fonts->nfont; ++i) AddLocalNames(fonts->fonts[i]);
    }
  }
  // Lets a font be found by its names in other languages too. They lead to the same number, so
  // GetFontName goes on giving the one name.
  void AddLocalNames(FcPattern* font) {
    auto textOf = [font](const char* property, int i) -> std::string_view {  // empty behind the last one
      FcChar8* text;
      const bool isThere = FcPatternGetString(font, property, i, &text) == FcResultMatch;
      return isThere ? reinterpret_cast<const char*>(text) : "";
    };
    const auto family = numbers_.find(textOf(FC_FAMILY, 0));
    if (family == numbers_.end()) return;
    const std::string_view language = textOf(FC_FAMILYLANG, 0);
    // A further name in the language of the first is no translation and is left out. emplace
    // doesn't touch a name that is already there.
    for (int i = 1; !textOf(FC_FAMILY, i).empty(); ++i)
      if (textOf(FC_FAMILYLANG, i) != language) numbers_.emplace(textOf(FC_FAMILY, i), family->second);
  }

  std::map<int16_t, Family> families_;
  std::map<std::string, int16_t, IgnoreCase> numbers_;
  std::map<int16_t, int16_t> storedNumbers_;  // from those in files
  std::vector<std::string> installed_;
  bool isRead_ = false;
  int16_t system_ = 0;  // to be found out
  const Display* asked_ = nullptr;
};

// Made at the first use and never destroyed, so it is still there for code that runs while the
// process ends.
Families& AllFamilies() {
  static auto& families = *new Families;
  return families;
}

bool HasFonts() {
  const FcFontSet* installed = FcConfigGetFonts(nullptr, FcSetSystem);
  const FcFontSet* own = FcConfigGetFonts(nullptr, FcSetApplication);
  return (installed && installed->nfont > 0) || (own && own->nfont > 0);
}

// The one East Asian script that the font is made for; fonts for all of them, and all others, count as Roman.
uint32_t ScriptOf(PangoFont* font) {
  constexpr struct {
    std::string_view language;
    uint32_t script;
  } kLanguages[] = {{"ja", kJapanese},
                    {"ko", kKorean},
                    {"zh-cn", kSimplifiedChinese},
                    {"zh-sg", kSimplifiedChinese},
                    {"zh-hk", kTraditionalChinese},
                    {"zh-tw", kTraditionalChinese}};
  // Example: zh-cn and zh-sg together are still Simplified Chinese, while ja and ko together give
  // Roman.
  uint32_t script = kRoman;
  for (PangoLanguage** known = pango_font_get_languages(font); known && *known; ++known)
    for (auto& language : kLanguages)
      if (pango_language_to_string(*known) == language.language) {
        if (script != kRoman && script != language.script) return kRoman;
        script = language.script;
      }
  return script;
}
}  // namespace

int16_t GetFNum(std::string_view name) { return AllFamilies().Find(name); }

std::string GetFontName(int16_t font) {
  Family* family = AllFamilies().At(font);
  return family ? family->name : std::string();
}

int16_t StoredFontNumber(int16_t font) { return AllFamilies().Stored(font); }
int16_t FontOfStoredNumber(int16_t number) { return AllFamilies().FindStored(number); }

uint32_t FontToScript(int16_t font) {
  // Texts without a label are read in this font's script, also in applications that never show a font.
  if (font == kSystemFont || font == kApplicationFont) return GetApplicationTextEncoding();
  Family* family = AllFamilies().At(font);
  if (!family) return kRoman;
  // Found out once by loading the font, then kept. The pointer stays valid although LoadFont looks
  // into the same table and may add to it.
  if (!family->script) family->script = ScriptOf(LoadFont(font, 0, IntToFixed(12)).get());
  return *family->script;
}

uint32_t FontScript() {
  GrafPtr port = PortInUse();
  return FontToScript(port ? port->text.font : int16_t{kSystemFont});
}

// The roles match as beginnings and in any case, so "SmallSystem.UTF8" is one too.
uint32_t FontNameToEncoding(std::string_view fontName) {
  // Roles, not fonts. Each application asks for them, also one without windows: no look at the installed fonts.
  for (std::string_view role : {"System", "SmallSystem"})
    if (fontName.size() >= role.size() && !strncasecmp(fontName.data(), role.data(), role.size()))
      return kUnknownEncoding;
  int16_t font = GetFNum(fontName);
  return font ? FontToScript(font) : kUnknownEncoding;
}

const std::vector<std::string>& GetFontFamilies() { return AllFamilies().Installed(); }

// Gives at most one face for each combination of bold and italic, the one nearest to the usual
// weight and width. For an old font that isn't installed, these are the substitute's faces.
std::vector<FontFace> GetFontFaces(int16_t font) {
  std::vector<FontFace> found;
  const Family* known = AllFamilies().At(font);
  if (!known) return found;
  PangoFontMap* map = pango_context_get_font_map(TextContext());
  PangoFontFamily* family = pango_font_map_get_family(map, known->name.c_str());
  if (!family) family = pango_font_map_get_family(map, known->substitute.c_str());
  if (!family) return found;
  std::map<uint8_t, int> distances;  // from what the face is asked for by
  PangoFontFace** faces;
  int count;
  pango_font_family_list_faces(family, &faces, &count);
  for (int i = 0; i < count; ++i) {
    if (pango_font_face_is_synthesized(faces[i])) continue;
    const FontDescription style(pango_font_face_describe(faces[i]));
    const int weight = pango_font_description_get_weight(style.get());
    const bool isBold = weight >= PANGO_WEIGHT_SEMIBOLD;
    const bool isItalic = pango_font_description_get_style(style.get()) != PANGO_STYLE_NORMAL;
    const auto face = static_cast<uint8_t>((isBold ? kBold : 0) | (isItalic ? kItalic : 0));
    // Example: Light (300) is 100 away from Normal (400), and Semibold (600) is 100 away from Bold
    // (700). One step in width counts 1000, more than the weights can make up for, so a condensed
    // face stays only where there is none of normal width.
    const int distance = std::abs(weight - (isBold ? PANGO_WEIGHT_BOLD : PANGO_WEIGHT_NORMAL)) +
                         1000 * std::abs(pango_font_description_get_stretch(style.get()) - PANGO_STRETCH_NORMAL);
    auto [nearest, isFirst] = distances.try_emplace(face, distance);
    if (!isFirst && distance >= nearest->second) continue;
    nearest->second = distance;
    std::erase_if(found, [&](const FontFace& other) { return other.face == face; });
    found.push_back({face, pango_font_face_get_face_name(faces[i])});
  }
  g_free(faces);
  return found;
}

// Returns the table's full size even if room is smaller, and copies no more than room. So a caller
// may first ask for the size with a null buffer and no room. A font that isn't installed or lacks
// the table gives 0.
size_t ATSFontGetTable(int16_t font, OSType table, char* buffer, size_t room) {
  const std::string name = GetFontName(font);
  FcPattern* wanted = FcPatternBuild(nullptr, FC_FAMILY, FcTypeString, name.c_str(), nullptr);
  FcObjectSet* asked = FcObjectSetBuild(FC_FILE, FC_INDEX, nullptr);
  // A list, unlike a match, offers no other font for a missing family, so a substitute's table
  // can't pass for Geneva's.
  FcFontSet* faces = FcFontList(nullptr, wanted, asked);
  FcChar8* file;
  int index;
  size_t size = 0;
  if (faces->nfont > 0 && FcPatternGetString(faces->fonts[0], FC_FILE, 0, &file) == FcResultMatch &&
      FcPatternGetInteger(faces->fonts[0], FC_INDEX, 0, &index) == FcResultMatch) {
    hb_blob_t* whole = hb_blob_create_from_file(reinterpret_cast<const char*>(file));
    hb_face_t* face = hb_face_create(whole, static_cast<unsigned>(index));
    hb_blob_t* part = hb_face_reference_table(face, table);
    size = hb_blob_get_length(part);
    std::copy_n(hb_blob_get_data(part, nullptr), std::min(size, room), buffer);
    hb_blob_destroy(part);
    hb_face_destroy(face);
    hb_blob_destroy(whole);
  }
  FcFontSetDestroy(faces);
  FcObjectSetDestroy(asked);
  FcPatternDestroy(wanted);
  return size;
}

ThemeFontInfo GetThemeFont(ThemeFont font) {
  return {GetFontName(kSystemFont), font == ThemeFont::kSystem ? kSystemFontSize : kSmallSystemFontSize, 0};
}

PangoContext* TextContext() {
  static PangoContext* const shared = [] {
    PangoContext* context = pango_font_map_create_context(pango_cairo_font_map_new());
    // Whole points, so that a text is as wide on every screen as in memory.
    cairo_font_options_t* options = cairo_font_options_create();
    cairo_font_options_set_antialias(options, CAIRO_ANTIALIAS_GRAY);
    cairo_font_options_set_hint_style(options, CAIRO_HINT_STYLE_SLIGHT);
    cairo_font_options_set_hint_metrics(options, CAIRO_HINT_METRICS_ON);
    pango_cairo_context_set_font_options(context, options);
    cairo_font_options_destroy(options);
    // Chinese and Japanese share characters, but write them differently.
    pango_context_set_language(context, pango_language_from_string(UserLocaleName("LC_CTYPE").c_str()));
    return context;
  }();
  return shared;
}

FontDescription DescribeFont(int16_t font, uint8_t face, Fixed size) {
  if (!HasFonts())  // pango would end the process without a word
    EndProcess("This program writes text, but no font is installed. The package fonts-dejavu-core has one.");
  Family* family = AllFamilies().At(font);
  // An unknown number is written in the system font, for which System makes an entry if there is
  // none.
  if (!family) family = AllFamilies().At(kSystemFont);
  constexpr Fixed kLargest = IntToFixed(INT16_MAX);  // a much larger font fails, and with it the painter for ever
  size = size > 0 ? std::min(size, kLargest) : IntToFixed(12);
  // Such as "Geneva,DejaVu Sans": Pango tries them in this order, so an installed Geneva goes
  // before its substitute.
  std::string names = family->substitute.empty() ? family->name : family->name + "," + family->substitute;
  FontDescription description(pango_font_description_new());
  pango_font_description_set_family(description.get(), names.c_str());
  pango_font_description_set_absolute_size(description.get(), Points(size) * PANGO_SCALE);
  if (face & kBold) pango_font_description_set_weight(description.get(), PANGO_WEIGHT_BOLD);
  if (face & kItalic) pango_font_description_set_style(description.get(), PANGO_STYLE_ITALIC);
  return description;
}

// For the keys of caches: the system font may change with the display, while other numbers, also
// the application font's, stay with one family.
int16_t FamilyOf(int16_t font) { return font == kSystemFont ? AllFamilies().System() : font; }

Font LoadFont(int16_t font, uint8_t face, Fixed size) {
  return Font(pango_context_load_font(TextContext(), DescribeFont(font, face, size).get()));
}

// Pango lends its scaled font. The result takes a reference of its own and so may outlive the
// PangoFont.
ScaledFont ScaledFontOf(PangoFont* font) {
  return ScaledFont(cairo_scaled_font_reference(pango_cairo_font_get_scaled_font(PANGO_CAIRO_FONT(font))));
}

FontHeights HeightsOf(PangoFont* font) {
  cairo_font_extents_t extents;
  cairo_scaled_font_extents(pango_cairo_font_get_scaled_font(PANGO_CAIRO_FONT(font)), &extents);
  return {static_cast<Fixed>(extents.ascent * IntToFixed(1)), static_cast<Fixed>(extents.descent * IntToFixed(1))};
}

FontHeights HeightsOf(int16_t font, uint8_t face, Fixed size) {
  static auto& known = *new std::map<std::tuple<int16_t, uint8_t, Fixed>, FontHeights>;
  // DescribeFont heeds just these two, so faces that differ in others share an entry.
  face &= kBold | kItalic;
  constexpr size_t kMostKept = 1000;
  // Emptied before the insertion, as the new entry must last until it is returned.
  if (known.size() >= kMostKept) known.clear();
  auto [entry, isNew] = known.try_emplace({FamilyOf(font), face, size});
  if (isNew) entry->second = HeightsOf(LoadFont(font, face, size).get());
  return entry->second;
}

// 1 for extended, -1 for condensed, and 0 for neither or both.
Fixed ExtraWidth(uint8_t face) { return IntToFixed(!!(face & kExtend) - !!(face & kCondense)); }
Fixed TabWidth(Fixed size) { return 2 * size; }
}  // namespace qz
