/*
 * Moves text and raw bytes between strings and the current scrap, where content is kept by flavor.
 * PutStringOnClipboard converts the line ends if asked, lets PutText fill a fresh Scrap and makes
 * that the current one, so the former content goes; PutScrap adds one flavor instead. Reading
 * passes through Take, for GetScrap as for TextOf, which prefers the wide text to the plain one.
 */
#include "ui/clipboard.h"

#include <algorithm>
#include <cstring>

#include "strings/TextEncodingUtil.h"

namespace qz {
namespace {
constexpr OSType kWideText = "utxt"_type, kPlainText = "TEXT"_type;

// In place: what is left is never longer.
std::string WithCarriageReturns(std::string_view text, size_t unit) {
  // A unit of two bytes is a line end if its first byte is 0 and its second the character. Past
  // the end the answer is false, so looking one unit ahead is allowed.
  auto is = [&](size_t at, char end) {
    return at + unit <= text.size() && text[at + unit - 1] == end && (unit == 1 || !text[at]);
  };
  std::string converted;
  converted.reserve(text.size());
  for (size_t i = 0; i < text.size(); i += unit) {
    const bool isEnd = is(i, '\r') || is(i, '\n');
    // "\r\n" is one end: i moves to the "\n", and the loop steps over it.
    if (is(i, '\r') && is(i + unit, '\n')) i += unit;
    if (isEnd && unit == 2) converted += '\0';
    if (isEnd)
      converted += '\r';
    else
      converted += text.substr(i, unit);
  }
  return converted;
}

int32_t Take(const Scrap& scrap, string* data, OSType flavor) {
  const std::string found = scrap.Get(flavor);
  const size_t size = std::min(found.size(), kLongestText);
  // Where nothing is found, data keeps what it had.
  if (data && size) data->ConstructFromBuffer(found.data(), size);
  return static_cast<int32_t>(size);
}
}  // namespace

int32_t GetScrap(string* data, OSType flavor) { return Take(CurrentScrap(), data, flavor); }
void PutScrap(int32_t length, OSType flavor, const char* data) {
  // A null pointer is accepted only with length 0; a negative length does nothing.
  if (length >= 0 && (data || !length)) PutScrapFlavor(flavor, {data, static_cast<size_t>(length)});
}

bool IsTextOnClipboard() {
  const Scrap scrap = CurrentScrap();
  return scrap.HasContent(kPlainText) || scrap.HasContent(kWideText);
}

void PutText(Scrap& scrap, const string& text) {
  // The lambda holds its own copy of the text, as it may run long after PutText has returned.
  auto put = [&](OSType flavor, auto convert) {  // when somebody asks for it
    if (text.empty())
      scrap.Put(flavor, "");
    else
      scrap.Put(flavor, [text, convert] { return std::string(convert(text).Bytes()); });
  };
  put(kWideText, [](const string& from) { return from.GetUTF16String(); });
  put(kPlainText, [](const string& from) { return ConvertEncoding(from, GetSystemEncoding(), Unlabelled::kRead); });
}

string TextOf(const Scrap& scrap) {
  string text;
  const bool isWide = Take(scrap, &text, kWideText);
  if (isWide || Take(scrap, &text, kPlainText)) text.Label(isWide ? kUTF16 : GetSystemEncoding());
  return text;
}

void PutStringOnClipboard(string& text, bool convertLineEnds) {
  if (convertLineEnds)
    text = string(WithCarriageReturns(text.Bytes(), text.Encoding() == kUTF16 ? 2 : 1), text.Encoding());
  Scrap scrap;
  PutText(scrap, text);
  SetScrap(scrap);
}

string GetStringFromClipboard() { return TextOf(CurrentScrap()).GetUTF8String(); }
}  // namespace qz
