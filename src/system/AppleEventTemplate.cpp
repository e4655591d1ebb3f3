#include "system/AppleEventTemplate.h"

#include <variant>

#include "files/FileIO/LineReader.h"
#include "files/FileIO/MemoryStreams.h"
#include "files/FileIO/fileTypes.h"
#include "qzruntime/system/AppleEventTemplate.h"
#include "runtime/ObjectModel/RuntimeObjectFoundation.h"
#include "runtime/stringmap.h"
#include "strings/bytetext.h"
#include "strings/numbertext.h"
#include "system/AppleEventObject.h"

namespace qz {
namespace {
using Placeholder = std::variant<string, int32_t, Object>;
struct AppleEventTemplate {
  RuntimeObject object;
  stringStorage* text;  // compiled code relies on its place
  StringMap<Placeholder>* placeholders;
};
static_assert(offsetof(AppleEventTemplate, text) == sizeof(RuntimeObject));

void Set(RuntimeObject* object, stringStorage* name, Placeholder value) {
  auto*& placeholders = Instance<AppleEventTemplate>(object)->placeholders;
  if (!placeholders) placeholders = new StringMap<Placeholder>;
  placeholders->Add(string(name), std::move(value));
}

std::string_view Trimmed(std::string_view text) {
  size_t first = text.find_first_not_of(" \t");
  if (first == text.npos) return {};
  return text.substr(first, text.find_last_not_of(" \t") - first + 1);
}
bool IsMarker(std::string_view text, std::string_view marker) { return ustrcmpi(text, marker) == 0; }
OSType CodeFrom(std::string_view letters) { return StringToMacType(string(letters.substr(0, 4), kUnknownEncoding)); }

// What stands between two marks at the ends; nothing where they aren't there.
std::optional<std::string_view> Between(std::string_view text, char first, char last) {
  if (!text.starts_with(first) || !text.ends_with(last)) return {};
  return text.size() < 2 ? std::string_view() : text.substr(1, text.size() - 2);
}

AEDesc NumberDescriptor(OSType type, int32_t value) {
  return type == "shor"_type ? AECreateNumber<int16_t>(type, static_cast<int16_t>(value))
                             : AECreateNumber<int32_t>(type, value);
}

// A text keeps its characters where the type is one of text; otherwise, and where it has no label, its bytes.
AEDesc TextAs(OSType type, const string& text) {
  const bool hasLabel = text.Encoding() != kUnknownEncoding;
  if (hasLabel && type == "TEXT"_type) return TextDescriptor(text);
  if (hasLabel && type == "utxt"_type) return AECreateDesc(type, text.GetUTF16String().Bytes());
  return AECreateDesc(type, text.Bytes());
}

class Parser {
 public:
  Parser(const AppleEventTemplate& source, LineReader& lines) : source_(source), lines_(lines) {}

  void Parse(AEDesc& target) {
    while (auto line = NextLine()) {
      std::string_view text = Trimmed(line->Bytes());
      if (text.empty()) continue;
      if (IsMarker(text, "}")) {
        if (records_.empty()) return;
        CloseRecord(target);
        continue;
      }
      const OSType keyword = CodeFrom(text);
      text = Trimmed(text.substr(std::min<size_t>(text.size(), 4)));
      const OSType type = CodeFrom(text);
      text = Trimmed(text.substr(std::min<size_t>(text.size(), 4)));
      if (IsMarker(text, "{"))
        records_.push_back({keyword, type, AECreateRecord()});
      else if (auto value = ReadValue(type, text))
        AEPutParam(Innermost(target), keyword, std::move(*value));
    }
    while (!records_.empty()) CloseRecord(target);
  }

 private:
  struct Open {
    OSType keyword, type;
    AEDesc record;
  };

  std::optional<string> NextLine() {
    return lines_.IsEOF() ? std::nullopt : std::optional(lines_.ReadLine(kUnknownEncoding));
  }
  AEDesc& Innermost(AEDesc& target) { return records_.empty() ? target : records_.back().record; }
  void CloseRecord(AEDesc& target) {
    Open closed = std::move(records_.back());
    records_.pop_back();
    if (auto value = AECoerceDesc(closed.record, closed.type))
      AEPutParam(Innermost(target), closed.keyword, std::move(*value));
  }

  std::optional<AEDesc> ReadValue(OSType type, std::string_view text) {
    if (IsMarker(text, "$BINARY")) return AECreateDesc(type, ReadBinary());
    if (text.starts_with('$')) return Find(type, text.substr(1));
    if (auto letters = Between(text, '\'', '\'')) return AECreateNumber<uint32_t>(type, CodeFrom(*letters));
    if (auto bytes = Between(text, '"', '"')) return TextAs(type, {*bytes, source_.text->encoding});
    if (auto numbers = Between(text, '<', '>')) {
      size_t comma = std::min(numbers->find(','), numbers->size());
      std::string_view second = numbers->substr(std::min(comma + 1, numbers->size()));
      second = second.substr(0, second.find(','));
      char pair[4];
      StoreBig<uint16_t>(pair, static_cast<uint16_t>(uatol(numbers->substr(0, comma))));
      StoreBig<uint16_t>(pair + 2, static_cast<uint16_t>(uatol(second)));
      return AECreateDesc(type, {pair, sizeof pair});
    }
    if (text.empty()) return AECreateDesc(type);
    if (text.starts_with('#')) return NumberDescriptor(type, uatol(text.substr(1)));
    return {};
  }

  std::string ReadBinary() {
    auto digit = [](char letter) {  // small letters are none: stored templates rely on it
      return letter >= '0' && letter <= '9' ? letter - '0' : letter >= 'A' && letter <= 'F' ? letter - 'A' + 10 : 0;
    };
    std::string bytes;
    while (auto line = NextLine()) {
      std::string_view digits = Trimmed(line->Bytes());
      if (IsMarker(digits, "$END")) break;
      for (size_t i = 0; i < digits.size(); i += 2)
        bytes += static_cast<char>(digit(digits[i]) << 4 | (i + 1 < digits.size() ? digit(digits[i + 1]) : 0));
    }
    return bytes;
  }

  std::optional<AEDesc> Find(OSType type, std::string_view name) const {
    Placeholder found;
    string key(name, source_.text->encoding);
    if (!source_.placeholders || !source_.placeholders->Lookup(key, found)) return {};
    if (auto* text = std::get_if<string>(&found)) return TextAs(type, *text);
    if (auto* number = std::get_if<int32_t>(&found)) return NumberDescriptor(type, *number);
    return FileDescriptor(std::get<Object>(found).get());
  }

  const AppleEventTemplate& source_;
  LineReader& lines_;
  std::vector<Open> records_;  // each within the one before
};
}  // namespace

ObjectDefinition* AppleEventTemplateClass() {
  static ObjectDefinition* const definition = Define(
      {.name = "AppleEventTemplate",
       .objectSize = sizeof(AppleEventTemplate),
       .finalizer = Code<appleEventTemplateDestructor>(),
       .methods = {Method<nullptr, aeTemplateSetIntParam>("IntegerParam(Keyword As String) As Integer"),
                   Method<nullptr, aeTemplateSetStringParam>("StringParam(Keyword As String) As String"),
                   Method<nullptr, aeTemplateSetFolderItemParam>("FolderItemParam(Keyword As String) As FolderItem")}});
  return definition;
}

QZ_EXPORT void aeTemplateSetIntParam(RuntimeObject* object, stringStorage* name, int32_t value) {
  Set(object, name, value);
}
QZ_EXPORT void aeTemplateSetStringParam(RuntimeObject* object, stringStorage* name, stringStorage* value) {
  Set(object, name, string(value));
}
QZ_EXPORT void aeTemplateSetFolderItemParam(RuntimeObject* object, stringStorage* name, RuntimeObject* value) {
  Set(object, name, Object(value));
}

QZ_EXPORT void appleEventLoadFromTemplate(RuntimeObject* event, RuntimeObject* object) {
  AEDesc* target = DescriptorOf(event);
  if (!target || !object) return;
  const auto* source = Instance<AppleEventTemplate>(object);
  FilePtr file;
  file.Open(Bytes(source->text));
  LineReader lines(file);
  Parser(*source, lines).Parse(*target);
}

QZ_EXPORT void appleEventTemplateDestructor(RuntimeObject* object) {
  auto* fields = Instance<AppleEventTemplate>(object);
  RemoveReference(std::exchange(fields->text, nullptr));
  delete std::exchange(fields->placeholders, nullptr);  // may run the application's code
}
}  // namespace qz
