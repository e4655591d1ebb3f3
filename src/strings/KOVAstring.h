// The language's text: a counted storage and a label that tells its encoding.
//
// Lengths and positions are bytes from 0. The empty text is a null storage and reads as ASCII. A storage never changes
// while it is shared. Lengths end at 2^31 - 1: what would be longer, or finds no memory, raises OutOfMemoryException
// and is the empty text.
#pragma once
#include <cstring>
#include <string_view>
#include <utility>

#include "platform/toolbox/CFString.h"
#include "qzruntime/strings/KOVAstring.h"
#include "runtime/memory.h"

namespace qz {
// The exported labels as constants.
constexpr uint32_t kMacRoman = 0;
constexpr uint32_t kUTF16 = 0x100;
constexpr uint32_t kASCII = 0x600;
constexpr uint32_t kUnknownEncoding = 0xFFFF;
constexpr uint32_t kUTF8 = 0x08000100;
constexpr uint32_t kUTF32 = 0x0C000100;

// Storages. All take null.
constexpr size_t kLongestText = 0x7FFFFFFF;
[[nodiscard]] stringStorage* NewStorage(size_t length);  // one reference, unlabelled, text bytes not set; null for 0
// The same in a block that has the room, with other bytes in front of the text.
stringStorage* MakeStorage(void* block, size_t front, size_t length);
constexpr size_t StorageSize(size_t length) { return sizeof(stringStorage) + length + 2; }
void DeleteStorage(stringStorage* storage);  // whose last reference is gone
inline char* Text(stringStorage* storage) { return reinterpret_cast<char*>(storage + 1) + 1; }  // to fill a new one

// The highest bits of the count are no references. They mark texts of which something is known that holds only as long
// as nobody writes to them in place, and nobody does, since they count as shared.
constexpr uint32_t kRemembered = 0x80000000;  // see remembered.h
constexpr uint32_t kCollected = 0x40000000;   // see collecting.h
constexpr uint32_t kTextMarks = kRemembered | kCollected;
inline stringStorage* AddReference(stringStorage* storage) {
  if (storage) ++storage->refCount;
  return storage;
}
inline void RemoveReference(stringStorage* storage) {
  if (storage && (--storage->refCount & ~kTextMarks) == 0) DeleteStorage(storage);
}
inline uint32_t Length(const stringStorage* storage) { return storage ? storage->length : 0; }
inline const char* CString(const stringStorage* storage) {
  return storage ? reinterpret_cast<const char*>(storage->text + 1) : "";
}
inline const unsigned char* PString(const stringStorage* storage) { return storage ? storage->text : kNullPString; }
inline std::string_view Bytes(const stringStorage* storage) { return {CString(storage), Length(storage)}; }
inline uint32_t EncodingOf(const stringStorage* storage) { return storage ? storage->encoding : kASCII; }

// The first text followed by the second, with a reference for the caller. Where the labels differ, texts that can't
// share their bytes are converted; the result is unlabelled where nobody knows how.
[[nodiscard]] stringStorage* AddTexts(stringStorage* first, stringStorage* second);

class string {
 public:
  string() = default;
  string(const string& other) : string(other.storage_) {}
  string(string&& other) noexcept : storage_(std::exchange(other.storage_, nullptr)) {}
  string(const char* literal) : string(std::string_view(literal), kASCII) {}  // a text of the library's own
  string(std::string_view bytes, uint32_t encoding);
  explicit string(stringStorage* borrowed) : storage_(AddReference(borrowed)) {}
  static string Adopt(stringStorage* owned) {  // takes over the caller's reference
    string made;
    made.storage_ = owned;
    return made;
  }
  ~string() { RemoveReference(storage_); }
  string& operator=(const string& other) {
    string(other).swap(*this);
    return *this;
  }
  string& operator=(string&& other) noexcept {
    string(std::move(other)).swap(*this);
    return *this;
  }
  void swap(string& other) noexcept { std::swap(storage_, other.storage_); }

  // Each replaces the text. The encoding is kEncodingUnknown until it is labelled, where nothing else is said.
  char* AllocateBuffer(size_t length);  // the bytes to fill; null for 0 and without memory
  void ConstructFromBuffer(const char* bytes, size_t length);
  void ConstructFromBuffer(const stringStorage* source);                    // its bytes without its label
  void ConstructFromWString(const wchar_t* characters, size_t count);       // UTF-16
  void ConstructFromUTF16String(const uint16_t* units, int64_t count);      // units in host order
  void ConstructFromCFString(CFStringRef source, uint32_t encoding = ~0u);  // ~0: UTF-8
  void ConstructFromHFSUniStr255(const HFSUniStr255* name);                 // UTF-8

  // Views into the storage, valid while this text holds it.
  const char* CString() const { return qz::CString(storage_); }
  const unsigned char* PString() const { return qz::PString(storage_); }  // shows the first 255 bytes
  std::string_view Bytes() const { return qz::Bytes(storage_); }
  uint32_t Length() const { return qz::Length(storage_); }
  bool empty() const { return Length() == 0; }
  uint32_t Encoding() const { return EncodingOf(storage_); }
  void Shorten(size_t length);     // while the storage is not shared; gives back what the rest took
  void Label(uint32_t encoding) {  // while the storage is not shared
    if (storage_) storage_->encoding = encoding;
  }

  stringStorage* storage() const { return storage_; }                             // borrowed
  stringStorage* ExtractStringStorage() const { return string(*this).Detach(); }  // with a reference for the caller
  stringStorage* Detach() { return std::exchange(storage_, nullptr); }  // the same; this text is empty afterwards

  CFStringRef CFString(uint32_t encoding = ~0u) const;  // the caller releases it; ~0: this text's own encoding
  // Read as EncodingToRead tells; in UTF-16 what nobody knows as ASCII. Bytes that are no UTF-8 in a text that is called
  // so, as an old file is when it comes through a text stream, are letters of the system's encoding. Where bytes have to
  // stay as they are, as in paths, ConvertEncoding to UTF-8 keeps them.
  string GetUTF8String() const;
  string GetUTF16String() const;
  bool ContainsOnlyASCII() const;

  string& operator+=(const string& added);
  string& operator+=(const char* bytes);  // keeps the label; an empty text becomes raw bytes
  char& MutableChar(int position);        // a byte to write; a shared text is copied first

  // Below, at or above 0. Texts of two known encodings are compared in one that holds both. The order is that of the
  // bytes' values, 0x80 and up behind ASCII, and a text comes before those that it begins.
  int Compare(const string& other) const;  // of names, without regard to case; comparison.h has the other meaning
  int CompareWithCase(const string& other) const;
  int CompareWithCase(const char* other) const;

 private:
  void Append(std::string_view bytes);  // to a text that isn't empty

  stringStorage* storage_ = nullptr;
};

string operator+(const string& first, const string& second);
string operator+(const string& text, char byte);  // one of 0x80 and up makes it raw bytes

// Bytes of a text, with its label; the whole text is shared, not copied.
string left(const string& text, int count);  // a negative count is the whole text
string mid(const string& text, int start);
string mid(const string& text, int start, int count);
string right(const string& text, int count);
string ltrim(const string& text);  // without leading spaces and tabs
string rtrim(const string& text);
string trim(const string& text);

string UnicodeChar(uint32_t codePoint, uint32_t encoding);
}  // namespace qz
