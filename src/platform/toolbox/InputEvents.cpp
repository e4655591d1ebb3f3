/*
 * Turns each input of the display into the events that the toolbox knows, of which there may be
 * none, one or several. MakeInputEvents first follows the application's coming and going, then
 * reports changed modifiers, and then lets one of the Add functions make the event proper; this is
 * also the order in which they are delivered. What an input can't tell alone is kept between
 * calls: the held modifiers, the keys that are down, the last click and whether the application is
 * in front. Inputs must therefore come in the order in which they happened, and each only once.
 */
#include "platform/toolbox/InputEvents.h"

#include <algorithm>
#include <cstdlib>
#include <string_view>

#include "platform/toolbox/TextEncodingConverter.h"

namespace qz {
namespace {
constexpr uint32_t kMacRoman = 0, kUTF8 = 0x08000100;

// ---- Keys ----

struct Key {
  // The number that X11 gives the key's symbol; for Latin-1 characters it is the character itself.
  uint32_t keysym;
  uint8_t code;
  char character;  // 0: what it types
};
// Looked up before any other rule in FindKey. Several symbols may share a code, as Home and the
// keypad's Home do. Modifiers are here so that GetKeys can tell them, although AddKey makes no key
// event for them.
constexpr Key kKeys[] = {
    {0xFF08, kKeyBackspace, keychar::kBackspace},
    {0xFF09, kKeyTab, keychar::kTab},
    {0xFE20, kKeyTab, keychar::kTab},  // with Shift
    {0xFF0D, kKeyReturn, keychar::kReturn},
    {0xFF1B, kKeyEscape, keychar::kEscape},
    {0xFF50, kKeyHome, keychar::kHome},
    {0xFF51, kKeyLeft, keychar::kLeft},
    {0xFF52, kKeyUp, keychar::kUp},
    {0xFF53, kKeyRight, keychar::kRight},
    {0xFF54, kKeyDown, keychar::kDown},
    {0xFF55, kKeyPageUp, keychar::kPageUp},
    {0xFF56, kKeyPageDown, keychar::kPageDown},
    {0xFF57, kKeyEnd, keychar::kEnd},
    {0xFF63, kKeyHelp, keychar::kHelp},  // Insert, where the old keyboards have Help
    {0xFF6A, kKeyHelp, keychar::kHelp},
    {0xFF0B, kKeyKeypadClear, keychar::kEscape},  // Clear
    {0xFFFF, kKeyDelete, keychar::kDelete},
    {0xFF8D, kKeyKeypadEnter, keychar::kEnter},  // KP_Enter
    {0xFF95, kKeyHome, keychar::kHome},          // KP_Home
    {0xFF96, kKeyLeft, keychar::kLeft},          // KP_Left
    {0xFF97, kKeyUp, keychar::kUp},              // KP_Up
    {0xFF98, kKeyRight, keychar::kRight},        // KP_Right
    {0xFF99, kKeyDown, keychar::kDown},          // KP_Down
    {0xFF9A, kKeyPageUp, keychar::kPageUp},      // KP_Page_Up
    {0xFF9B, kKeyPageDown, keychar::kPageDown},  // KP_Page_Down
    {0xFF9C, kKeyEnd, keychar::kEnd},            // KP_End
    {0xFF9E, kKeyHelp, keychar::kHelp},          // KP_Insert
    {0xFF9F, kKeyDelete, keychar::kDelete},      // KP_Delete
    {0xFFAA, kKeyKeypadTimes, 0},                // KP_Multiply
    {0xFFAB, kKeyKeypadPlus, 0},                 // KP_Add
    {0xFFAC, kKeyKeypadPoint, 0},                // KP_Separator
    {0xFFAD, kKeyKeypadMinus, 0},                // KP_Subtract
    {0xFFAE, kKeyKeypadPoint, 0},                // KP_Decimal
    {0xFFAF, kKeyKeypadDivide, 0},               // KP_Divide
    {0xFFBD, kKeyKeypadEquals, 0},               // KP_Equal
    {0xFFE1, kKeyShift, 0},                      // Shift
    {0xFFE2, kKeyRightShift, 0},                 // at the right
    {0xFFE3, kKeyCommand, 0},                    // Control, which is Command here
    {0xFFE4, kKeyCommand, 0},                    //
    {0xFFE5, kKeyCapsLock, 0},                   // Caps_Lock
    {0xFFE7, kKeyOption, 0},                     // Meta, often on the same key as Alt
    {0xFFE9, kKeyOption, 0},                     // Alt, which is Option here
    {0xFFEA, kKeyRightOption, 0},                //
    {0xFFEB, kKeyControl, 0},                    // Super, which is Control here
    {0xFFEC, kKeyRightControl, 0},               //
    {0xFE03, kKeyRightOption, 0},                // AltGr
};
// The place of a letter, digit or sign on a US keyboard is its code.
constexpr std::string_view kPlaces =
    "asdfhgzxcv\xA7"
    "bqweryt123465=97-80]ou[ip\rlj'k;\\,/nm.\t `";
// In the order of their symbols, as FindKey uses the distance from F1 as the index.
constexpr uint8_t kFunctionKeys[] = {kKeyF1, kKeyF2,  kKeyF3,  kKeyF4,  kKeyF5,  kKeyF6,  kKeyF7, kKeyF8,
                                     kKeyF9, kKeyF10, kKeyF11, kKeyF12, kKeyF13, kKeyF14, kKeyF15};
// Likewise by the distance from the keypad's 0.
constexpr uint8_t kKeypadDigits[] = {kKeyKeypad0, kKeyKeypad1, kKeyKeypad2, kKeyKeypad3, kKeyKeypad4,
                                     kKeyKeypad5, kKeyKeypad6, kKeyKeypad7, kKeyKeypad8, kKeyKeypad9};

// Tries the table, then the function keys, then the keypad's digits, and last the place on a US
// keyboard. What is found nowhere, such as é or a capital letter, gets kNoSuchKey.
Key FindKey(uint32_t keysym) {
  auto known = std::find_if(std::begin(kKeys), std::end(kKeys), [&](const Key& key) { return key.keysym == keysym; });
  if (known != std::end(kKeys)) return *known;
  constexpr uint32_t kF1 = 0xFFBE, kKeypad0 = 0xFFB0;
  // Unsigned, so a symbol below F1 wraps round to a huge number and one comparison checks both
  // ends. F5 is 0xFFC2, 4 after F1, and so gets the fifth code.
  if (keysym - kF1 < std::size(kFunctionKeys)) return {keysym, kFunctionKeys[keysym - kF1], keychar::kFunctionKey};
  if (keysym - kKeypad0 < std::size(kKeypadDigits)) return {keysym, kKeypadDigits[keysym - kKeypad0], 0};
  // Without the limit the cast would cut 0x161 down to 0x61 and find the letter a.
  size_t place = keysym < 0x100 ? kPlaces.find(static_cast<char>(keysym)) : kPlaces.npos;
  return {keysym, place == kPlaces.npos ? kNoSuchKey : static_cast<uint8_t>(place), 0};
}

// By which GetKeys knows it. Where only another script is set up, most signs have no code, but their places have.
uint8_t CodeOfDownKey(uint32_t keysym, uint32_t place) {
  const uint8_t code = FindKey(keysym).code;
  // A key that types й has no code of its own; with q as its place it gets 12.
  return code == kNoSuchKey ? FindKey(place).code : code;
}

KeyMap CodesOf(const Display::DownKeys& keys) {
  KeyMap codes;
  for (const auto& [keysym, place] : keys) codes.set(CodeOfDownKey(keysym, place));
  return codes;
}

// Shift and the like, and what chooses another meaning for keys: the locks, AltGr, the keyboard's groups.
bool IsModifierKey(uint32_t keysym) {
  constexpr uint32_t kModeSwitch = 0xFF7E, kNumLock = 0xFF7F;
  return (keysym >= 0xFFE1 && keysym <= 0xFFEE) || (keysym >= 0xFE01 && keysym <= 0xFE13) || keysym == kModeSwitch ||
         keysym == kNumLock;
}

// In Mac Roman; 0 for what it lacks. A command is the Latin letter on the key, whatever script that types.
char ToCharacter(const Input& input, const Key& key) {
  // Return, the arrows and their like have a fixed character, whatever text comes with them.
  if (key.character) return key.character;
  char character = 0;
  ConvertText(input.text, kUTF8, kMacRoman, &character, 1, 0);
  bool isCommand = input.held & Input::kControl;
  // With й on the q key, Command gives q, so that shortcuts work; without Command the answer stays
  // 0. Above 0x7F the symbol would be no Mac Roman character.
  return !character && isCommand && input.key < 0x80 ? static_cast<char>(input.key) : character;
}

// ---- What came before ----

uint32_t lastHeld;
// Follows the presses and releases that pass through AddKey. A kKeysDown input replaces it as a
// whole, and it is emptied when the application goes to the back.
KeyMap keysDown;

// The latest press. A count of 0 means that there is none to follow.
struct Click {
  Frame* frame = nullptr;
  int button = 0, x = 0, y = 0;
  Clock::Span time{};
  uint32_t count = 0;
} lastClick;

// Must run once for each press, as it replaces what it compares with. The distance is measured
// from the press just before, not from the first of the series, so a hand that drifts by up to 4
// each time goes on counting.
uint32_t CountClick(const Input& input) {
  constexpr int kNear = 4;
  // GetDblTime is in sixtieths of a second: 30 would give 500 ms. Multiplying before dividing
  // keeps the fraction.
  const Clock::Span kDoubleClickTime = Clock::Span(std::chrono::seconds(GetDblTime())) / 60;
  bool follows = lastClick.count && input.frame == lastClick.frame && input.button == lastClick.button &&
                 abs(input.x - lastClick.x) <= kNear && abs(input.y - lastClick.y) <= kNear &&
                 input.time - lastClick.time < kDoubleClickTime;
  lastClick = {input.frame, input.button, input.x, input.y, input.time, follows ? lastClick.count + 1 : 1};
  return lastClick.count;
}

// Starts in the back. FollowApplication alone changes it.
enum { kInBack, kInFront, kLeaving } application;  // kLeaving: unless another of its frames becomes active at once

// ---- Events ----

class Events {
 public:
  // Keeps a reference, so the input must outlive this object.
  explicit Events(const Input& input) : input_(input) {}
  // The reference stays good when more events are added: the vector holds pointers, and only these
  // move when it grows.
  SystemEvent& Add(EventTypeSpec type) {
    made.push_back(std::make_unique<SystemEvent>(type, input_.time));
    return *made.back();
  }
  std::vector<EventRef> made;

 private:
  const Input& input_;
};

void AddMouse(const Input& input, Events& events) {
  auto add = [&](EventTypeSpec type) -> SystemEvent& {
    SystemEvent& event = events.Add(type);
    // The vertical coordinate comes first in a Point.
    event.Set("mloc"_type, Point{static_cast<int16_t>(input.y), static_cast<int16_t>(input.x)});
    event.Set("kmod"_type, EventModifiers(input.held));
    event.Set("fram"_type, input.frame);
    if (input.pen) event.Set("tpen"_type, *input.pen);
    return event;
  };
  if (input.kind == Input::kDown || input.kind == Input::kUp) {
    SystemEvent& event = add(input.kind == Input::kDown ? kMousePressed : kMouseReleased);
    event.Set("mbtn"_type, static_cast<uint16_t>(input.button));
    event.Set("acti"_type, input.activates);
    // A release repeats the count of the last press, so both halves of a double click say 2.
    event.Set("ccnt"_type, input.kind == Input::kDown ? CountClick(input) : lastClick.count);
  } else if (input.kind == Input::kMove) {
    // A move is a drag when the display says that a button is down; the input itself isn't asked.
    add(OpenedDisplay()->Mouse().buttons ? kMouseDragged : kMouseMoved);
  } else {
    // One event for each axis that turned, the horizontal one first; an axis with 0 lines makes
    // none.
    for (uint16_t isVertical : {0, 1}) {
      int32_t lines = isVertical ? input.wheelY : input.wheelX;
      if (!lines) continue;
      SystemEvent& event = add(kMouseWheel);
      event.Set("mwax"_type, isVertical);
      event.Set("mwdl"_type, lines);
    }
  }
}

// Anything that is neither a move over the frame nor a drop counts as leaving, so the caller must
// pass only the three kinds of drag.
void AddDrag(const Input& input, Events& events) {
  SystemEvent& event = events.Add(input.kind == Input::kDragOver ? kDragMoved
                                  : input.kind == Input::kDrop   ? kDragDropped
                                                                 : kDragLeft);
  event.Set("mloc"_type, Point{ToCoordinate(input.y), ToCoordinate(input.x)});
  event.Set("fram"_type, input.frame);
}

void AddKey(const Input& input, Events& events) {
  Key key = FindKey(input.key);
  // Before the return below, so that GetKeys also knows Shift and the other modifiers. Press and
  // release find their bit in the same way, or a key could stay down.
  keysDown.set(CodeOfDownKey(input.key, input.place), input.kind == Input::kKey);
  if (IsModifierKey(input.key)) return;
  SystemEvent& event = events.Add(input.kind == Input::kKeyUp ? kKeyReleased
                                  : input.repeated            ? kKeyRepeated
                                                              : kKeyPressed);
  event.Set("kcod"_type, uint32_t{key.code});
  event.Set("kchr"_type, ToCharacter(input, key));
  // The text in full, even where Mac Roman lacks it: й is kept here while the character above is
  // 0. Keys with a fixed character give that one, as Return gives "\r".
  event.Set("kuni"_type, key.character ? std::u16string(1, key.character) : ToUTF16(input.text));
  event.Set("kmod"_type, EventModifiers(input.held));
  event.Set("fram"_type, input.frame);
}

// For text that comes without a key, as from an input method. Empty text means that only the
// unfinished part has changed, and without one an empty ComposedText is sent.
void AddText(const Input& input, Events& events) {
  if (input.text.empty()) {
    SystemEvent& event = events.Add(kComposingChanged);
    event.Set("tscp"_type, input.composed.value_or(ComposedText{}));
    event.Set("fram"_type, input.frame);
    return;
  }
  // Code 0 and no modifiers. It travels inside the text event and isn't delivered as a key press
  // itself.
  auto key = std::make_shared<SystemEvent>(kKeyPressed, input.time);  // as if there were one
  key->Set("kcod"_type, uint32_t{0});
  key->Set("kmod"_type, uint32_t{0});
  SystemEvent& event = events.Add(kTextEntered);
  event.Set("tstx"_type, ToUTF16(input.text));
  event.Set("tske"_type, std::move(key));
  if (input.composed) event.Set("tscp"_type, *input.composed);
  event.Set("fram"_type, input.frame);
}

// An input that isn't in the table makes no event. Only the two changes of bounds have attributes.
void AddChangeOfWindow(const Input& input, Events& events) {
  struct Change {
    Input::Kind input;
    EventTypeSpec event;
    uint32_t attributes;
  };
  static constexpr Change kChanges[] = {
      {Input::kActivated, kWindowActivated, 0},
      {Input::kDeactivated, kWindowDeactivated, 0},
      {Input::kMoved, kWindowBoundsChanged, kBoundsChangeUserDrag | kBoundsChangeOriginChanged},
      {Input::kSized, kWindowBoundsChanged, kBoundsChangeUserResize | kBoundsChangeSizeChanged},
      {Input::kCollapsed, kWindowCollapsed, 0},
      {Input::kExpanded, kWindowExpanded, 0},
      {Input::kMaximised, kWindowMaximised, 0},
      {Input::kRestored, kWindowRestored, 0},
      {Input::kCloseBox, kWindowCloseBox, 0},
      {Input::kZoomBox, kWindowZoomBox, 0}};
  for (const Change& change : kChanges) {
    if (change.input != input.kind) continue;
    SystemEvent& event = events.Add(change.event);
    event.Set("fram"_type, input.frame);
    // A frame can also move while it is sized, as when its left edge is dragged; then the origin's
    // flag is added to those of the size.
    const uint32_t moved = input.moves * kBoundsChangeOriginChanged;
    if (change.attributes) event.Set("attr"_type, change.attributes | moved);
  }
}

// Changing between two frames of the application gives a deactivation and then an activation,
// which must not look like leaving it. So a deactivation only sets kLeaving: an activation right
// after it goes silently back to kInFront, and any other input makes the departure real.
void FollowApplication(const Input& input, Events& events) {
  if (input.kind == Input::kActivated) {
    if (application == kInBack) events.Add(kApplicationActivated);
    application = kInFront;
  } else if (application == kLeaving) {
    events.Add(kApplicationDeactivated);
    application = kInBack;
    keysDown.reset();  // their release goes elsewhere
  }
  if (input.kind == Input::kDeactivated && application == kInFront) application = kLeaving;
}
}  // namespace

// The PC's Control acts as Command, Alt as Option and Super as Control: Alt and Super together
// give kOptionKey | kControlKey.
uint32_t EventModifiers(uint32_t held) {
  return (held & Input::kControl ? kCommandKey : 0) | (held & Input::kShift ? kShiftKey : 0) |
         (held & Input::kCapsLock ? kAlphaLock : 0) | (held & Input::kAlt ? kOptionKey : 0) |
         (held & Input::kSuper ? kControlKey : 0);
}

// A new frame may get the address of a dead one, and CountClick, which compares addresses, would
// take its first click for a second.
void ForgetClicks(const Frame* frame) {
  if (lastClick.frame == frame) lastClick = {};
}

// Our own record misses what is typed into other applications, so the display is asked when the
// keys go elsewhere. If it can't tell, or there is no display, the record has to do.
KeyMap KeysDown() {
  Display* display = OpenedDisplay();
  const bool areElsewhere = display && (application == kInBack || !display->HasKeys());
  const auto keys = areElsewhere ? display->KeysDown() : std::nullopt;
  return keys ? CodesOf(*keys) : keysDown;
}
// Through unsigned char, so that the sign 0xA7 doesn't become a huge number. Codes past the end of
// the table give 0.
char32_t CharacterOfKey(uint32_t code) {
  return code < kPlaces.size() ? static_cast<unsigned char>(kPlaces[code]) : U'\0';
}
// A character above 0xFF becomes 0, which has no place in the table, and so has no code.
std::optional<uint8_t> KeyCodeOf(char32_t character) {
  const uint8_t code = FindKey(character < 0x100 ? character : 0).code;
  return code == kNoSuchKey ? std::nullopt : std::optional(code);
}
// True while leaving too, as another frame may still take over.
bool IsFrontProcess() { return application != kInBack; }

std::vector<EventRef> MakeInputEvents(const Input& input) {
  // Only corrects the record. It returns before FollowApplication, so it doesn't count as the
  // input that ends kLeaving.
  if (input.kind == Input::kKeysDown) return keysDown = CodesOf(input.keysDown), std::vector<EventRef>();
  Events events(input);
  FollowApplication(input, events);
  // Relies on the order of the kinds in Input: those from kDown to kKeyUp tell what is held. For
  // the others held isn't looked at, or they would seem to release every modifier.
  bool tellsHeld = input.kind >= Input::kDown && input.kind <= Input::kKeyUp;
  // Added before the key or click, so that whoever follows the modifiers knows them by the time it
  // comes.
  if (tellsHeld && input.held != lastHeld) {
    lastHeld = input.held;
    events.Add(kModifiersChanged).Set("kmod"_type, EventModifiers(input.held));
  }
  switch (input.kind) {
    case Input::kDown:
    case Input::kUp:
    case Input::kMove:
    case Input::kWheel:
      AddMouse(input, events);
      break;
    case Input::kKey:
    case Input::kKeyUp:
      AddKey(input, events);
      break;
    case Input::kText:
      AddText(input, events);
      break;
    case Input::kDragOver:
    case Input::kDragLeave:
    case Input::kDrop:
      AddDrag(input, events);
      break;
    case Input::kPen:
      events.Add(kTabletPen).Set("tpen"_type, input.pen.value_or(Pen{}));
      break;
    default:
      AddChangeOfWindow(input, events);
  }
  // A member isn't moved out by a plain return, so it has to be said.
  return std::move(events.made);
}
}  // namespace qz
