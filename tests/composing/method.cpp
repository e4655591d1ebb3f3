// An input method for tests: "method callbacks" lets the application draw what it composes, "method position" doesn't.
// "method late" does it too, and types what it is asked to give back. "method callbacks ends 3" ends when it hears the
// third message, while it is opened; "method callbacks stops 3" doesn't answer from then on.
//
// Letters are composed. A blank turns them into the Japanese for "Japan", Return types that, or the letters. '1' sends
// places that aren't there, '2' ends it; '3' keeps it from answering for a second, '4' for ever. It writes what it
// hears: "ready", "at X Y" for the caret, "key C", "reset".
#include <unistd.h>
#include <xcb-imdkit/encoding.h>
#include <xcb-imdkit/imdkit.h>

#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <string>
#include <vector>

namespace {
xcb_connection_t* connection;
bool draws;  // the application does
bool isLate;
std::string letters, owed;
xcb_im_input_context_t* owedTo;
bool isConverted;

std::string Text() { return isConverted ? "\u65E5\u672C" : letters; }

std::string ToCompound(const std::string& text) {
  size_t length = 0;
  char* compound = xcb_utf8_to_compound_text(text.c_str(), text.size(), &length);
  std::string bytes(compound, length);
  free(compound);
  return bytes;
}

void Draw(xcb_im_t* method, xcb_im_input_context_t* context, uint32_t first, uint32_t removed, const std::string& text,
          uint32_t caret, uint32_t look) {
  if (!draws) return;
  std::string bytes = ToCompound(text);
  std::vector<uint32_t> looks(isConverted ? 2 : text.size(), look);
  xcb_im_preedit_draw_fr_t change{};
  change.caret = caret;
  change.chg_first = first;
  change.chg_length = removed;
  change.status = text.empty() ? 3 : 0;  // neither text nor looks
  change.length_of_preedit_string = static_cast<uint16_t>(bytes.size());
  change.preedit_string = reinterpret_cast<uint8_t*>(bytes.data());
  change.feedback_array = {static_cast<uint32_t>(looks.size()), looks.data()};
  xcb_im_preedit_draw_callback(method, context, &change);
}

void Finish(xcb_im_t* method, xcb_im_input_context_t* context, uint32_t shown) {
  letters.clear();
  isConverted = false;
  Draw(method, context, 0, shown, "", 0, 0);
  if (draws) xcb_im_preedit_done_callback(method, context);
}

uint32_t SymbolOf(const xcb_key_press_event_t& key) {
  auto* mapping =
      xcb_get_keyboard_mapping_reply(connection, xcb_get_keyboard_mapping(connection, key.detail, 1), nullptr);
  const uint32_t symbol = mapping ? xcb_get_keyboard_mapping_keysyms(mapping)[0] : 0;
  free(mapping);
  return symbol;
}

// Whether the key was for the method.
bool Take(xcb_im_t* method, xcb_im_input_context_t* context, const xcb_key_press_event_t& key) {
  constexpr uint32_t kReturn = 0xFF0D;
  const uint32_t symbol = SymbolOf(key), shown = isConverted ? 2 : static_cast<uint32_t>(letters.size());
  if ((key.response_type & 127) != XCB_KEY_PRESS || key.state & XCB_MOD_MASK_CONTROL) return false;
  printf("key %c\n", symbol < 128 ? static_cast<char>(symbol) : '?');
  if (symbol >= 'a' && symbol <= 'z') {
    if (letters.empty() && draws) xcb_im_preedit_start_callback(method, context);
    const char letter = static_cast<char>(symbol);
    Draw(method, context, shown, 0, {letter}, shown + 1, XCB_XIM_UNDERLINE);
    letters += letter;
  } else if (symbol == '1') {
    letters += '1';
    Draw(method, context, 1000, 1000, "1", 1000, XCB_XIM_UNDERLINE);
  } else if (symbol == '2') {
    exit(EXIT_FAILURE);
  } else if (symbol == '3') {
    sleep(1);
  } else if (symbol == '4') {
    pause();
  } else if (letters.empty()) {
    return false;
  } else if (symbol == ' ') {
    isConverted = true;
    Draw(method, context, 0, shown, Text(), 1, XCB_XIM_REVERSE);
  } else if (symbol == kReturn) {
    const std::string text = ToCompound(Text());
    xcb_im_commit_string(method, context, XCB_XIM_LOOKUP_CHARS, text.data(), static_cast<uint32_t>(text.size()), 0);
    Finish(method, context, shown);
  }
  return true;
}

void Hear(xcb_im_t* method, xcb_im_client_t*, xcb_im_input_context_t* context, const xcb_im_packet_header_fr_t* header,
          void*, void* argument, void*) {
  switch (header->major_opcode) {
    case XCB_XIM_FORWARD_EVENT: {
      auto* key = static_cast<xcb_key_press_event_t*>(argument);
      if (!Take(method, context, *key)) xcb_im_forward_event(method, context, key);
      break;
    }
    case XCB_XIM_SET_IC_VALUES: {
      const xcb_point_t caret = xcb_im_input_context_get_preedit_attr(context)->spot_location;
      printf("at %d %d\n", caret.x, caret.y);
      break;
    }
    case XCB_XIM_RESET_IC: {
      printf("reset\n");
      const std::string text = isLate ? "" : ToCompound(Text());
      if (isLate) owed = ToCompound(Text()), owedTo = context;
      auto* answer = static_cast<xcb_im_reset_ic_reply_fr_t*>(argument);
      answer->byte_length_of_committed_string = static_cast<uint16_t>(text.size());
      answer->committed_string = reinterpret_cast<uint8_t*>(strdup(text.c_str()));  // which the library frees
      letters.clear();
      isConverted = false;
    }
  }
}
}  // namespace

int main(int count, char** arguments) {
  setvbuf(stdout, nullptr, _IOLBF, 0);
  isLate = strcmp(arguments[1], "late") == 0;
  draws = isLate || strcmp(arguments[1], "callbacks") == 0;
  int screen = 0;
  connection = xcb_connect(nullptr, &screen);
  xcb_compound_text_init();
  xcb_screen_t* root = xcb_setup_roots_iterator(xcb_get_setup(connection)).data;
  const xcb_window_t window = xcb_generate_id(connection);
  xcb_create_window(connection, XCB_COPY_FROM_PARENT, window, root->root, 0, 0, 1, 1, 0, XCB_WINDOW_CLASS_INPUT_OUTPUT,
                    root->root_visual, 0, nullptr);
  constexpr uint32_t kCallbacks = 2, kPosition = 4, kNothing = 8, kNoStatus = 0x400;
  uint32_t styles[] = {(draws ? kCallbacks : kPosition) | kNoStatus, kNothing | kNoStatus};
  char compound[] = "COMPOUND_TEXT";
  char* encodings[] = {compound};
  const xcb_im_styles_t allStyles{2, styles};
  const xcb_im_encodings_t allEncodings{1, encodings};
  xcb_im_t* method = xcb_im_create(connection, screen, window, "qztest", XCB_IM_ALL_LOCALES, &allStyles, nullptr,
                                   nullptr, &allEncodings, 0, Hear, nullptr);
  if (!xcb_im_open_im(method)) return EXIT_FAILURE;
  printf("ready\n");
  const std::string last = count > 3 ? arguments[2] : "";
  int left = count > 3 ? atoi(arguments[3]) : 0;
  while (xcb_generic_event_t* event = xcb_wait_for_event(connection)) {
    if (--left == 0) last == "ends" ? exit(EXIT_FAILURE) : void(pause());
    xcb_im_filter_event(method, event);
    free(event);
    xcb_flush(connection);
    if (owed.empty()) continue;
    usleep(20'000);
    xcb_im_commit_string(method, owedTo, XCB_XIM_LOOKUP_CHARS, owed.data(), static_cast<uint32_t>(owed.size()), 0);
    owed.clear();
    xcb_flush(connection);
  }
}
