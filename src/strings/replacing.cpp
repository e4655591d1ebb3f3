/*
 * Replaces the first match or all of them, by text or by bytes. Both ways end in Replace, which
 * collects the places of the matches first and then fills one buffer of the exact size.
 * ReplaceText brings the source and the replacement to one encoding before that, so the places it
 * gets are bytes of the converted text. The exported functions wrap their arguments as strings and
 * detach the result for the caller.
 */
#include "strings/replacing.h"

#include <algorithm>
#include <optional>

#include "runtime/SimpleVector.h"
#include "strings/StringUtils.h"
#include "strings/TextEncodingUtil.h"

namespace qz {
namespace {
enum class Which { kFirst, kAll };

// `next(start)` answers the first match at or behind a position, -1 when there is none.
template <class Next>
string Replace(const string& source, size_t matchLength, const string& replacement, Which which, Next next) {
  SimpleVector<uint32_t> places;
  uint32_t count = 0;
  // The search goes on behind each match, so matches never overlap: "aa" is found once in "aaa".
  for (int64_t place, start = 0; (place = next(start)) >= 0; start = place + matchLength) {
    places.Append(place);
    // A failed Append shows only in the number of items, which then lags behind the count.
    if (places.mQtyItems != ++count) return string();  // no memory
    if (which == Which::kFirst) break;
  }
  // Gives back the same storage, by which ReplaceText recognizes that nothing was found.
  if (places.empty()) return source;
  std::string_view text = source.Bytes(), inserted = replacement.Bytes();
  string result;
  // "a,b,c" with ", " for each comma needs 5 - 2 * 1 + 2 * 2 = 7 bytes. The subtraction can't wrap
  // around, as the matches lie apart within the text.
  char* to = result.AllocateBuffer(text.size() - count * matchLength + count * inserted.size());
  if (!to) return result;
  const char* end = to + result.Length();
  // Near the end of the buffer or of the source only the exact size is copied, as 16 bytes would
  // pass the end. There `begin` may equal the size of the text, hence data() + begin.
  auto copy = [&](std::string_view all, size_t begin, size_t size) {
    // 16 bytes at once are faster than a call for a few; what is too much is overwritten next.
    if (size <= 16 && end - to >= 16 && all.size() - begin >= 16)
      memcpy(to, &all[begin], 16);
    else
      memcpy(to, all.data() + begin, size);
    to += size;
  };
  size_t copied = 0;
  for (uint32_t place : places) {
    copy(text, copied, place - copied);
    copy(inserted, 0, inserted.size());
    copied = place + matchLength;
  }
  copy(text, copied, text.size() - copied);
  result.Label(source.Encoding());
  return result;
}

string ReplaceText(const string& source, const string& find, const string& replacement, Which which) {
  if (source.empty() || find.empty()) return source;
  if (NeedsUTF16(source.Encoding()))
    return ChangeAsUTF16(source, [&](const string& units) { return ReplaceText(units, find, replacement, which); });
  const bool isLabelled = source.Encoding() != kUnknownEncoding;
  // Optional, so that it can be replaced below when the text changes its encoding.
  std::optional<TextSearch> search(SearchFor(find, source));
  uint32_t encoding = source.Encoding() == kASCII ? kASCII : search->encoding();  // a C string keeps that where it can
  string text = source, inserted = replacement;
  // Unlabelled bytes take others as they are, but not the units of UTF-16 and its like.
  if (encoding == kUnknownEncoding && !ContainsASCII(inserted.Encoding()))
    encoding = EncodingToRead(source) == GetSystemEncoding() ? GetSystemEncoding() : kUTF8;
  if (!ConvertWhole(inserted, encoding)) {  // the source lacks one of its characters
    if (!IsTelling(source.Encoding())) text = string(source.Bytes(), EncodingToRead(source));
    TextPair both = ConvertToSameEncoding(text, replacement, Unlabelled::kRead);
    encoding = both.encoding;
    if (encoding == kUnknownEncoding) return string();  // no memory
    text = both.first;
    inserted = both.second;
    // The converted text has other bytes, so places and match length from the first search no
    // longer fit.
    search.emplace(text.Bytes(), encoding, find);
  }
  string result =
      Replace(text, search->matchLength(), inserted, which, [&](size_t start) { return search->Next(start); });
  // Without a match the caller gets the source with its own bytes and label, even if `text` was
  // converted.
  if (result.storage() == text.storage()) return source;
  // An unlabelled source gives an unlabelled result, whichever encoding it was read in.
  result.Label(isLabelled ? encoding : kUnknownEncoding);
  return result;
}

// Nothing is converted here: a match may begin within a character, and the inserted bytes take the
// source's label.
string ReplaceBytes(const string& source, const string& find, const string& replacement, Which which) {
  if (source.empty() || find.empty()) return source;
  return Replace(source, find.Length(), replacement, which, [&](size_t start) { return InStrB(start, source, find); });
}
}  // namespace

string replace(const string& source, const string& find, const string& replacement) {
  return ReplaceText(source, find, replacement, Which::kFirst);
}
string replaceAll(const string& source, const string& find, const string& replacement) {
  return ReplaceText(source, find, replacement, Which::kAll);
}
string replaceB(const string& source, const string& find, const string& replacement) {
  return ReplaceBytes(source, find, replacement, Which::kFirst);
}
string replaceAllB(const string& source, const string& find, const string& replacement) {
  return ReplaceBytes(source, find, replacement, Which::kAll);
}

QZ_EXPORT stringStorage* StringReplace(stringStorage* source, stringStorage* find, stringStorage* replacement) {
  return replace(string(source), string(find), string(replacement)).Detach();
}
QZ_EXPORT stringStorage* StringReplaceAll(stringStorage* source, stringStorage* find, stringStorage* replacement) {
  return replaceAll(string(source), string(find), string(replacement)).Detach();
}
QZ_EXPORT stringStorage* StringReplaceB(stringStorage* source, stringStorage* find, stringStorage* replacement) {
  return replaceB(string(source), string(find), string(replacement)).Detach();
}
QZ_EXPORT stringStorage* StringReplaceAllB(stringStorage* source, stringStorage* find, stringStorage* replacement) {
  return replaceAllB(string(source), string(find), string(replacement)).Detach();
}
}  // namespace qz
