/*
 * Replaces the line endings of a text, whichever of the three kinds they are, and provides the
 * EndOfLine class with its properties and operators. Lines cuts a text at its endings, in units of
 * one or two bytes. Replace goes through it twice, first to measure and then to copy, and
 * ReplaceLineEndings picks the width once text and ending share an encoding. The class definition
 * ties declarations to the exported functions below it, which build on the same few constant
 * endings.
 */
#include "strings/lineendings.h"

#include "qzruntime/strings/lineendings.h"
#include "runtime/ObjectModel/ObjectDefinitionConverter.h"
#include "strings/TextEncodingUtil.h"

namespace qz {
namespace {
// Made at the first call and never destroyed, so it can still be used while the program ends.
const string& MacEnding() {
  static auto& ending = *new string("\r");
  return ending;
}

// Characters of a unit's width: bytes, or those of big-endian UTF-16.
template <size_t width>
class Lines {
 public:
  // Keeps only a view; the text has to outlive it.
  explicit Lines(std::string_view text) : rest_(text) {}
  // Answers what comes before the next line ending, and passes both. False: this was the last line.
  bool Next(std::string_view& line) {
    // Steps by whole units and may pass the end: 5 bytes of UTF-16 take it to 6. substr then
    // clips, so the odd byte stays in the last line.
    size_t end = 0;
    while (end < rest_.size() && !Is(end, '\r') && !Is(end, '\n')) end += width;
    line = rest_.substr(0, end);
    if (end >= rest_.size()) return false;
    // "\r\n" is one ending, but "\n\r" is two. In "a\r\nb" `end` is 1 and three bytes go, which
    // leaves "b".
    bool isPair = Is(end, '\r') && Is(end + width, '\n');
    rest_.remove_prefix(end + width * (isPair ? 2 : 1));
    return true;
  }

 private:
  bool Is(size_t at, char wanted) const {
    if (at + width > rest_.size()) return false;
    // The high byte must be zero, or U+0D0A would pass for a line feed.
    return rest_[at + width - 1] == wanted && (width == 1 || rest_[at] == 0);
  }
  std::string_view rest_;
};

template <size_t width>
string Replace(const string& source, std::string_view ending) {
  size_t length = 0;
  std::string_view line;
  Lines<width> measured(source.Bytes());
  while (measured.Next(line)) length += line.size() + ending.size();
  // Next fills `line` also when it answers false, so the last line is counted here and copied
  // after the second loop.
  length += line.size();
  string made;
  // Exactly what was measured: "a\r\nb" with "\n" takes (1 + 1) + 1 = 3 bytes. Both passes must
  // therefore find the same lines, as append checks no bounds.
  char* to = made.AllocateBuffer(length);
  if (!to) return {};
  auto append = [&](std::string_view bytes) { to = std::copy(bytes.begin(), bytes.end(), to); };
  Lines<width> lines(source.Bytes());
  while (lines.Next(line)) append(line), append(ending);
  append(line);
  made.Label(source.Encoding());
  return made;
}

string ReplaceLineEndings(const string& source, const string& ending) {
  if (source.empty()) return source;
  // An ASCII ending fits such a text as it is, so nothing is converted and the source keeps its
  // label.
  if (ContainsASCII(source.Encoding()) && ending.ContainsOnlyASCII()) return Replace<1>(source, ending.Bytes());
  if (NeedsUTF16(source.Encoding()))
    return ChangeAsUTF16(source, [&](const string& units) { return ReplaceLineEndings(units, ending); });
  TextPair both = ConvertToSameEncoding(source, ending, Unlabelled::kRead);
  // The width has to match the common encoding, as bytes 0x0D and 0x0A also occur inside of UTF-16
  // units.
  auto replace = both.kind == TextKind::kUTF16 ? Replace<2> : Replace<1>;
  return replace(both.first, both.second.Bytes());
}
}  // namespace

QZ_EXPORT stringStorage* RuntimeReplaceLineEndings(stringStorage* source, stringStorage* ending) {
  return ReplaceLineEndings(string(source), string(ending)).Detach();
}

ObjectDefinition* EndOfLineClass() {
  // Built once; all instances share it.
  static ObjectDefinition* const definition = Define(
      {.name = "EndOfLine",
       .properties = {Property<getMacEndOfLine>("Macintosh As String"),
                      Property<getWin32EndOfLine>("Windows As String"), Property<getUNIXEndOfLine>("UNIX As String")},
       .methods = {Method<RuntimeEndOfLineConvert>("Operator_Convert() As String"),
                   Method<RuntimeEndOfLineAdd>("Operator_Add(value As String) As String"),
                   Method<RuntimeEndOfLineAddRight>("Operator_AddRight(value As String) As String"),
                   Method<RuntimeEndOfLineCompare>("Operator_Compare(value As String) As Integer")},
       .entryPoints = {Code<RuntimeEndOfLine>()}});
  return definition;
}

QZ_EXPORT RuntimeObject* RuntimeGetEndOfLineObject() { return CreateInstance(EndOfLineClass()); }
QZ_EXPORT stringStorage* RuntimeEndOfLine() { return string("\r").Detach(); }

QZ_EXPORT stringStorage* getMacEndOfLine(RuntimeObject*, intptr_t) { return MacEnding().ExtractStringStorage(); }
QZ_EXPORT stringStorage* getWin32EndOfLine(RuntimeObject*, intptr_t) {
  static auto& ending = *new string("\r\n");
  return ending.ExtractStringStorage();
}
QZ_EXPORT stringStorage* getUNIXEndOfLine(RuntimeObject*, intptr_t) {
  static auto& ending = *new string("\n");
  return ending.ExtractStringStorage();
}

QZ_EXPORT stringStorage* RuntimeEndOfLineConvert(RuntimeObject*) { return RuntimeEndOfLine(); }
// The object stands on the left here and on the right in AddRight, so the ending comes first here
// and last there.
QZ_EXPORT stringStorage* RuntimeEndOfLineAdd(RuntimeObject*, stringStorage* text) {
  return (MacEnding() + string(text)).Detach();
}
QZ_EXPORT stringStorage* RuntimeEndOfLineAddRight(RuntimeObject*, stringStorage* text) {
  return (string(text) + MacEnding()).Detach();
}
QZ_EXPORT int32_t RuntimeEndOfLineCompare(RuntimeObject*, stringStorage* text) {
  return MacEnding().CompareWithCase(string(text));
}
}  // namespace qz
