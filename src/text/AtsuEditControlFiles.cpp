// The text of an editor with its styles, for files and printers.
//
// A styled text file has the text, in the 8-bit encoding of the field's font, and beside it a resource "styl" 128
// (StyleData.h), whose places count bytes of that text. What the encoding lacks is saved as UTF-8, behind a mark that
// no style counts.
#include <algorithm>

#include "files/FileIO/ResourceForks.h"
#include "files/FileIO/fileTypes.h"
#include "files/FolderItem.h"
#include "platform/toolbox/TextEncodingConverter.h"
#include "qzruntime/files/FileIO/ResourceForks.h"
#include "strings/StringUtils.h"
#include "strings/TextEncodingUtil.h"
#include "text/AtsuEditControl.h"
#include "text/StyleData.h"
#include "text/StyledTextPrinter.h"

namespace qz {
namespace {
constexpr std::string_view kMark = "\xEF\xBB\xBF";
constexpr int32_t kStyleID = 128;

uint32_t EncodingOf(const FontStructure& font) {
  const uint32_t encoding = GetEncodingFromFont(string(font.name));
  return encoding == kUnknownEncoding ? kMacRoman : encoding;
}

size_t LengthIn(uint32_t encoding, std::u16string_view units) {
  const std::string_view bytes(reinterpret_cast<const char*>(units.data()), units.size() * 2);
  return ConvertText(bytes, kHostUTF16, encoding, nullptr, 0).value_or(bytes.size());
}

// The scrap of all the text, whose places count bytes of it in that encoding. A plain text has one colour.
std::string StylesIn(uint32_t encoding, const AtsuEdit& edit, const RGBColor* plainColor) {
  std::vector<StyleScrapEntry> entries = ReadStyleScrap(edit.GetTEStyl(0, edit.GetTextLength()));
  if (entries.empty()) return {};
  const std::u16string units = edit.GetUnicodeText(0, edit.GetTextLength());
  size_t byte = 0, unit = 0;
  for (StyleScrapEntry& entry : entries) {
    const auto next = static_cast<size_t>(entry.start);
    byte += LengthIn(encoding, std::u16string_view(units).substr(unit, next - unit));
    unit = next;
    entry.start = static_cast<int32_t>(byte);
    if (plainColor) entry.style.color = *plainColor;
  }
  return WriteStyleScrap(entries);
}

// The other way: how many units from the beginning make that many bytes. Less than a character's are left over.
size_t TakeBytes(size_t& bytes, uint32_t encoding, std::u16string_view units) {
  size_t unit = 0;
  for (size_t step = bytes; step && unit < units.size();) {
    const bool partsPair = unit + step < units.size() && IsFirstHalf(units[unit + step - 1]);
    const std::u16string_view part = units.substr(unit, step + partsPair);
    const size_t length = LengthIn(encoding, part);
    if (length > bytes) {
      step /= 2;
    } else {
      unit += part.size();
      step = bytes -= length;
    }
  }
  return unit;
}

// Brings the places of a scrap from bytes of the text in that encoding to units of the engine.
std::string CountUnits(std::string_view style, uint32_t encoding, std::u16string_view units) {
  std::vector<StyleScrapEntry> entries = ReadStyleScrap(style);
  size_t byte = 0, unit = 0, mark = FindParagraphMark(units, 0);
  size_t leftOut = units.starts_with(u'\uFEFF');  // by the engine, as the second half of each CR LF
  for (StyleScrapEntry& entry : entries) {
    size_t bytes = static_cast<size_t>(entry.start) - byte;
    unit += TakeBytes(bytes, encoding, units.substr(unit));
    byte = static_cast<size_t>(entry.start) - bytes;
    for (; mark + 1 < unit; mark = FindParagraphMark(units, mark + 1)) leftOut += units.substr(mark, 2) == u"\r\n";
    entry.start = static_cast<int32_t>(unit - std::min(unit, leftOut));
  }
  return WriteStyleScrap(entries);
}

// The places of the style count bytes of the text as it would be in the other encoding.
void Fill(UserEdit& edit, const string& text, const string& style, uint32_t countedIn) {
  const TextUnits units = ConvertStringToUnicode(text.Bytes(), text.Encoding());
  edit.DeleteText(0, edit.GetTextLength());
  edit.InsertUnicodeText(units);
  edit.ApplyTEStyl(CountUnits(style.Bytes(), countedIn, units.view), 0, -1);
  edit.SetSelection(0, 0);
  edit.ForgetHistory();
}
}  // namespace

string AtsuEditControl::GetTextStyle() {
  return {StylesIn(EncodingOf(font_), edit_, kind_.isStyled ? nullptr : &textColor_), kUnknownEncoding};
}

void AtsuEditControl::SetTextAndStyle(const string& text, const string& style) {
  const uint32_t ofFont = EncodingOf(font_);
  const bool isLabelled = text.Encoding() != kUnknownEncoding && text.Encoding() != kASCII;
  const string labelled = isLabelled ? text : string(text.Bytes(), ofFont);
  // What GetText gives in Unicode comes with the style that GetTextStyle gives.
  const bool isUnicode = IsUnicodeBase(GetTextEncodingBase(labelled.Encoding()));
  Fill(edit_, labelled, style, isUnicode ? ofFont : labelled.Encoding());
  TellAll();
}

// ---- Files ----

bool AtsuEditControl::loadFromFile(FolderItemImp& item) {
  if (!item.SystemPath()) return item.lastErrorCode = kAccessDeniedError, false;  // other volumes have no resources
  const std::unique_ptr<RandomAccessMechanism> file = item.OpenFile(true, false);
  if (!file) return false;
  const uint64_t length = file->GetLength();
  string text;
  int32_t got = 0;
  char* buffer = length < kLongestText ? text.AllocateBuffer(length) : nullptr;
  if (length && !buffer) return item.lastErrorCode = kNotEnoughMemoryError, false;
  if (length && !file->ReadData(buffer, static_cast<uint32_t>(length), &got))
    return item.lastErrorCode = FolderItemErrorFrom(file->lastError()), false;
  text.Shorten(static_cast<size_t>(got));
  const bool isUTF8 = text.Bytes().starts_with(kMark);
  if (isUTF8) text = mid(text, kMark.size());
  text.Label(isUTF8 ? kUTF8 : EncodingOf(font_));

  const Object fork = Object::Adopt(OpenResourceFork(*item.SystemPath()));
  const string type = "styl";
  string style;
  if (fork) style = string::Adopt(resourceForkGetResource(fork.get(), type.storage(), kStyleID));
  Fill(edit_, text, style, text.Encoding());
  TellAll();
  return true;
}

bool AtsuEditControl::saveToFile(FolderItemImp& item) {
  if (!item.SystemPath()) return item.lastErrorCode = kAccessDeniedError, false;
  const string unicode = GetText(kUTF8);
  string text = unicode;
  uint32_t encoding = EncodingOf(font_);
  std::string_view mark;
  if (!ConvertWhole(text, encoding) || text.Bytes().starts_with(kMark)) {
    text = unicode;
    encoding = kUTF8;
    mark = kMark;
  }
  const string style(StylesIn(encoding, edit_, kind_.isStyled ? nullptr : &textColor_), kUnknownEncoding);

  const char* type = FindFileType("styledText") || !FindFileType("text") ? "styledText" : "text";
  const std::unique_ptr<RandomAccessMechanism> file = item.CreateFile(type);
  if (!file) return false;
  // The styles are written when the old file has gone already: first of all there must be room for them, too.
  constexpr uint64_t kRoomForFork = 4096;
  const bool isSaved = file->SetLength(uint64_t{text.Length()} + style.Length() + kRoomForFork) && file->SetLength(0) &&
                       file->WriteData(mark.data(), static_cast<uint32_t>(mark.size())) &&
                       file->WriteData(text.CString(), text.Length()) && file->Close();
  if (!isSaved) return item.lastErrorCode = FolderItemErrorFrom(file->lastError()), false;
  if (style.empty()) return true;

  const Object errors = Object::Adopt(NewFolderItem(*item.SystemPath()));
  const Object fork = Object::Adopt(CreateResourceFork(*item.SystemPath(), errors.get()));
  if (fork) {
    resourceForkAddResource(fork.get(), style.storage(), string("styl").storage(), kStyleID, nullptr);
    resourceForkClose(fork.get());
  }
  item.lastErrorCode = ImpOf(errors.get())->lastErrorCode;
  return !item.lastErrorCode;
}

// ---- Pages ----

Object AtsuEditControl::getPrintingObject(RuntimeObject* graphics, int32_t width) {
  AtsuEdit::Part text = edit_.GetPart(0, edit_.GetTextLength());
  if (!kind_.isStyled)
    for (FlatStyleRun& run : text.styles) run.style.color = textColor_;
  return NewStyledTextPrinter(graphics, width, text);
}
}  // namespace qz
