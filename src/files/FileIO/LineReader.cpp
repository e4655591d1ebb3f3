#include "files/FileIO/LineReader.h"

#include <algorithm>
#include <cstring>

#include "files/FileIO/MemoryStreams.h"
#include "platform/toolbox/TextEncodingConverter.h"

namespace qz {
string ReadText(RandomAccessMechanism& stream, uint64_t count, uint32_t encoding, std::string_view ahead) {
  count = std::min<uint64_t>(count, kLongestText);
  ahead = ahead.substr(0, count);
  uint64_t position = stream.GetPosition(), length = stream.GetLength();
  uint64_t known = std::min(count - ahead.size(), length > position ? length - position : 0);

  string text;
  size_t got = ahead.size();
  if (char* to = text.AllocateBuffer(ahead.size() + known)) {
    std::copy(ahead.begin(), ahead.end(), to);
    int32_t actual = 0;
    stream.ReadData(to + ahead.size(), static_cast<uint32_t>(known), &actual);
    got += static_cast<size_t>(actual);
  } else if (ahead.size() + known) {
    return {};  // no memory
  }
  if (got < ahead.size() + known) {
    text.Shorten(got);
  } else if (got < count && !stream.IsEOF()) {  // longer than it says: the system doesn't know every length
    FileHandle rest;
    char piece[4096];
    for (int32_t actual = 0; got < count && stream.ReadData(piece, sizeof piece, &actual) && actual;)
      if (got += static_cast<size_t>(actual); !rest.WriteData(piece, static_cast<uint32_t>(actual))) break;
    text += rest.Extract();
  }
  text.Label(encoding);
  return text;
}

// Bytes of one character, and which of them holds a line ending; the others are 0 then.
struct LineReader::Unit {
  size_t width = 1, at = 0;
};
inline LineReader::Unit LineReader::UnitOf(uint32_t encoding) {
  if (!IsUnicodeBase(GetTextEncodingBase(encoding))) return {};
  static constexpr Unit kForms[16] = {{2, 1}, {}, {}, {4, 3}, {2, 1}, {2, 0}, {4, 3}, {4, 0}};
  return kForms[GetTextEncodingFormat(encoding)];
}

inline bool LineReader::IsAt(size_t place, char end, Unit unit) const {
  if (place + unit.width > end_ || buffer_[place + unit.at] != end) return false;
  for (size_t i = 0; i < unit.width; ++i)
    if (i != unit.at && buffer_[place + i]) return false;
  return true;
}

inline size_t LineReader::FindLineEnd(Unit unit) {
  if (unit.width == 1) {
    auto find = [&](char wanted, size_t& known) {
      if (known != kUnknown && known >= next_) return;
      const void* found = memchr(buffer_.get() + next_, wanted, Unread());
      known = found ? static_cast<size_t>(static_cast<const char*>(found) - buffer_.get()) : end_;
    };
    find('\r', carriageReturn_);
    find('\n', lineFeed_);
    return std::min(carriageReturn_, lineFeed_);
  }
  size_t place = next_;
  while (place + unit.width <= end_ && !IsAt(place, '\r', unit) && !IsAt(place, '\n', unit)) place += unit.width;
  return place;
}

bool LineReader::Fill() {
  if (!buffer_) buffer_.reset(new (std::nothrow) char[kSize]);
  if (!buffer_) return false;
  size_t kept = Unread();
  memmove(buffer_.get(), buffer_.get() + next_, kept);
  next_ = 0;
  int32_t actual = 0;
  stream_.ReadData(buffer_.get() + kept, static_cast<uint32_t>(kSize - kept), &actual);
  end_ = kept + static_cast<size_t>(actual);
  carriageReturn_ = lineFeed_ = kUnknown;
  return actual > 0;
}

// Steps over the line ending at that place.
inline void LineReader::Pass(size_t end, Unit unit) {
  bool isPair = IsAt(end, '\r', unit);
  next_ = end + unit.width;
  if (!isPair) return;
  if (Unread() < unit.width) Fill();
  if (IsAt(next_, '\n', unit)) next_ += unit.width;
}

string LineReader::ReadLine(uint32_t encoding) {
  Unit unit = UnitOf(encoding);
  size_t end = Unread() ? FindLineEnd(unit) : next_;
  if (end + unit.width <= end_) [[likely]] {
    string line({buffer_.get() + next_, end - next_}, encoding);
    Pass(end, unit);
    return line;
  }
  FileHandle longLine;  // what the buffer doesn't hold at once
  for (;;) {
    longLine.WriteData(buffer_.get() + next_, static_cast<uint32_t>(end - next_));
    next_ = end;
    bool isFound = end + unit.width <= end_;
    if (isFound) Pass(end, unit);
    if (!isFound && Fill()) {
      end = FindLineEnd(unit);
      continue;
    }
    if (!isFound) {  // the last line, perhaps with half a character
      longLine.WriteData(buffer_.get() + next_, static_cast<uint32_t>(Unread()));
      next_ = end_;
    }
    string line = longLine.Extract();
    line.Label(encoding);
    return line;
  }
}

string LineReader::Read(int32_t count, uint32_t encoding) {
  if (count <= 0) return {};
  std::string_view ahead(buffer_.get() + next_, Unread());
  auto wanted = static_cast<size_t>(count);
  if (ahead.size() >= wanted) {
    next_ += wanted;
    return string(ahead.substr(0, wanted), encoding);
  }
  next_ = end_;
  return ReadText(stream_, wanted, encoding, ahead);
}
string LineReader::ReadAll(uint32_t encoding) { return Read(kLongestText, encoding); }

bool LineReader::IsEOF() { return !Unread() && !Fill(); }

void LineReader::SetPosition(uint64_t position) {
  if (stream_.SeekFromStart(position)) next_ = end_;
}
}  // namespace qz
