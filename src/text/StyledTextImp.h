// What holds the runs behind a StyledText object: a store of its own (StyledTextBaseImp.h), or an edit field, whose
// text is then read and changed directly. The language classes (MTStyledText.h) only ever talk to this.
//
// A run is a piece of the text in one style. Indexes count from 0. Positions and lengths are characters of the whole
// text, as the language's Len counts them. A negative start or length is a range of nothing: reading it answers false,
// 0 or the empty text.
#pragma once
#include <cstddef>
#include <cstdint>
#include <memory>

#include "qzruntime/layout.h"
#include "runtime/ObjectModel/RuntimeObjectFoundation.h"
#include "strings/KOVAstring.h"

namespace qz {
// An instance of the language's StyleRun.
struct StyleRunData {
  RuntimeObject object;
  uint8_t bold, italic, underline;
  uint32_t color;  // 0x00RRGGBB
  stringStorage* font;
  int32_t size;  // in points; 0: nobody chose one
  stringStorage* text;
};

enum ParagraphAlignment : int32_t {
  kAlignDefault = kAlignmentDefault,
  kAlignLeft = kAlignmentLeft,
  kAlignCenter = kAlignmentCenter,
  kAlignRight = kAlignmentRight
};

class StyledTextImp {
 public:
  virtual ~StyledTextImp() = default;

  virtual void SetBoldRange(int32_t start, int32_t length, bool value) = 0;
  virtual void SetItalicRange(int32_t start, int32_t length, bool value) = 0;
  virtual void SetUnderlineRange(int32_t start, int32_t length, bool value) = 0;
  virtual void SetFontRange(int32_t start, int32_t length, const string& font) = 0;
  virtual void SetSizeRange(int32_t start, int32_t length, int32_t size) = 0;
  virtual void SetColorRange(int32_t start, int32_t length, uint32_t color) = 0;

  // Where the runs disagree, `mixed` (which may be null) becomes true, and the answer is true, the empty text, -1 or
  // 0xFFFFFFFF; in an edit field black.
  virtual bool GetBoldRange(int32_t start, int32_t length, bool* mixed) = 0;
  virtual bool GetItalicRange(int32_t start, int32_t length, bool* mixed) = 0;
  virtual bool GetUnderlineRange(int32_t start, int32_t length, bool* mixed) = 0;
  virtual string GetFontRange(int32_t start, int32_t length, bool* mixed) = 0;
  virtual int32_t GetSizeRange(int32_t start, int32_t length, bool* mixed) = 0;
  virtual uint32_t GetColorRange(int32_t start, int32_t length, bool* mixed) = 0;

  // Runs go in and out as copies. An index where there is no run raises OutOfBoundsException; InsertStyleRun takes the
  // count too, and appends.
  virtual int32_t StyleRunCount() = 0;
  virtual Object GetStyleRun(int32_t index) = 0;  // a StyleRun
  virtual void InsertStyleRun(const StyleRunData& run, int32_t index) = 0;
  virtual void AppendStyleRun(const StyleRunData& run) = 0;
  virtual void RemoveStyleRun(int32_t index) = 0;
  virtual Object MakeTextRangeForStyle(int32_t index) = 0;  // a Range

  virtual int32_t GetAlignmentRange(int32_t start, int32_t length) = 0;  // ParagraphAlignment, of where it starts
  virtual void SetAlignmentRange(int32_t start, int32_t length, int32_t alignment) = 0;

  // The application has inserted, appended or removed a run. An edit field tells its TextChange event, which may close
  // the window: nothing of this object is touched afterwards.
  virtual void StyleRunsChanged() {}

  // Another text has taken the place of all of it: nothing from before comes back by Undo.
  virtual void HasBegunAnew() {}

  // A store of its own with the same runs, for a StyledText that goes on without this one.
  virtual std::unique_ptr<StyledTextImp> Copy() = 0;

  // The texts of all runs, and one plain run in place of all. These go over the runs; who has the whole text at hand
  // does better. As long as the text stays the same, so should the storage: what is known of it is kept.
  virtual string Text();
  virtual void SetText(const string& text);  // without StyleRunsChanged
};
}  // namespace qz
