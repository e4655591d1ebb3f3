/*
 * Cuts lines and texts out of a stream by way of a buffer. The bytes from next_ to end_ are read
 * but not yet delivered, and the stream itself stands at the place of end_, on which GetPosition
 * relies. ReadLine searches the buffer and calls Fill until a line ending or the end of the data
 * turns up; Read takes what is buffered and has ReadText fetch the rest straight from the stream.
 */
#include "files/FileIO/LineReader.h"

#include <algorithm>
#include <cstring>

#include "platform/toolbox/TextEncodingConverter.h"
#include "runtime/ObjectModel/RuntimeExceptionFoundation.h"

namespace qz {
string ReadText(RandomAccessMechanism& stream, uint64_t count, uint32_t encoding, std::string_view ahead) {
  char piece[4096];
  count = std::min<uint64_t>(count, kLongestText);
  // Cut to count, so that the subtraction below can't wrap.
  ahead = ahead.substr(0, count);
  uint64_t wanted = count - ahead.size();
  if (wanted > sizeof piece) {  // no memory for what isn't there
    uint64_t position = stream.GetPosition(), length = stream.GetLength();
    // If 10000 bytes are wanted and the stream has 500 left, room is made for 500.
    wanted = std::min(wanted, length > position ? length - position : 0);
  }

  string text;
  char* to = text.AllocateBuffer(ahead.size() + wanted);
  int32_t actual = 0;
  if (to) {
    std::copy(ahead.begin(), ahead.end(), to);
    stream.ReadData(to + ahead.size(), static_cast<uint32_t>(wanted), &actual);
    // The first read may bring less than was asked for; the loop below then tries for the rest.
    text.Shorten(ahead.size() + static_cast<size_t>(actual));
  } else if (ahead.size() + wanted) {
    return {};  // no memory
  }
  // The system doesn't know every length, and a file may grow.
  while (text.Length() < count) {
    size_t left = count - text.Length();
    if (!stream.ReadData(piece, static_cast<uint32_t>(std::min(left, sizeof piece)), &actual) || !actual) break;
    text += string({piece, static_cast<size_t>(actual)}, kUnknownEncoding);
    // Empty after something was appended means that memory ran out.
    if (text.empty()) return {};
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
  // Indexed by the encoding's format; entries left out have width 1. In big-endian UTF-16 a line
  // feed is 00 0A, so its place is 1, and in little-endian it is 0.
  static constexpr Unit kForms[16] = {{2, 1}, {}, {}, {4, 3}, {2, 1}, {2, 0}, {4, 3}, {4, 0}};
  return kForms[GetTextEncodingFormat(encoding)];
}

inline bool LineReader::IsAt(size_t place, char end, Unit unit) const {
  // The other bytes must be 0: U+010A in big-endian UTF-16 is 01 0A and no line feed, though its
  // second byte matches.
  if (place + unit.width > end_ || buffer_[place + unit.at] != end) return false;
  for (size_t i = 0; i < unit.width; ++i)
    if (i != unit.at && buffer_[place + i]) return false;
  return true;
}

[[gnu::always_inline]] inline size_t LineReader::FindLineEnd(size_t place, Unit unit) {
  if (unit.width == 1) {
    auto find = [&](char wanted, size_t& known) {
      // An earlier result still holds while it isn't behind place, and end_ stands for "none in
      // the buffer". Without this, a text with only line feeds would be searched to the end for a
      // carriage return at each line.
      if (known != kUnknown && known >= place) return;
      const void* found = memchr(buffer_.get() + place, wanted, end_ - place);
      known = found ? static_cast<size_t>(static_cast<const char*>(found) - buffer_.get()) : end_;
    };
    find('\r', carriageReturn_);
    find('\n', lineFeed_);
    return std::min(carriageReturn_, lineFeed_);
  }
  while (place + unit.width <= end_ && !IsAt(place, '\r', unit) && !IsAt(place, '\n', unit)) place += unit.width;
  return place;
}

bool LineReader::Fill() {
  size_t kept = Unread();
  if (kept + kPiece > room_) {
    // The first call has nothing to keep and makes room for 65536 bytes. Doubling leaves space for
    // later pieces without a new block.
    size_t room = 2 * (kept + kPiece);
    std::unique_ptr<char[]> larger(kept <= kLongestText ? new (std::nothrow) char[room] : nullptr);
    if (!larger) return RaiseOutOfMemory();
    if (kept) memcpy(larger.get(), buffer_.get() + next_, kept);
    buffer_ = std::move(larger);
    room_ = room;
  } else {
    // The regions may overlap, which memcpy doesn't allow.
    memmove(buffer_.get(), buffer_.get() + next_, kept);
  }
  next_ = 0;
  int32_t actual = 0;
  stream_.ReadData(buffer_.get() + kept, kPiece, &actual);
  end_ = kept + static_cast<size_t>(actual);
  // The unread bytes have moved to the front, so the remembered places no longer apply.
  carriageReturn_ = lineFeed_ = kUnknown;
  return actual > 0;
}

[[gnu::always_inline]] inline string LineReader::ReadLine(uint32_t encoding, Unit unit) {
  size_t end = Unread() ? FindLineEnd(next_, unit) : next_;
  while (end + unit.width > end_) {
    // Fill moves the line's start to the front of the buffer, so the distance is kept instead of
    // the place. The search goes on from there and skips what was already examined.
    size_t passed = end - next_;
    if (!Fill()) {  // the last line, perhaps with half a character
      end = end_;
      break;
    }
    end = FindLineEnd(next_ + passed, unit);
  }
  string line({buffer_.get() + next_, end - next_}, encoding);
  // next_ hasn't moved yet, so the line stays unread.
  if (line.empty() && end != next_) return line;  // no memory
  bool mayBePair = IsAt(end, '\r', unit);
  next_ = std::min(end + unit.width, end_);
  // A CR can be the last thing in the buffer with its LF still in the stream. Without another Fill
  // the LF would count as an empty line of its own.
  if (mayBePair && Unread() < unit.width) Fill();
  if (mayBePair && IsAt(next_, '\n', unit)) next_ += unit.width;
  return line;
}

string LineReader::ReadLine(uint32_t encoding) {
  Unit unit = UnitOf(encoding);
  return unit.width == 1 ? ReadLine(encoding, Unit()) : ReadLine(encoding, unit);  // the compiler makes both of it
}

string LineReader::Read(int32_t count, uint32_t encoding) {
  if (count <= 0) return {};
  std::string_view ahead(buffer_.get() + next_, Unread());
  auto wanted = static_cast<size_t>(count);
  string text =
      ahead.size() >= wanted ? string(ahead.substr(0, wanted), encoding) : ReadText(stream_, wanted, encoding, ahead);
  // Moves past the part that came from the buffer: with 10 bytes buffered and 100 wanted, by 10.
  // After a failure the buffered bytes stay unread.
  if (!text.empty()) next_ += std::min(ahead.size(), wanted);
  return text;
}
string LineReader::ReadAll(uint32_t encoding) { return Read(kLongestText, encoding); }

void LineReader::SetPosition(uint64_t position) {
  // What was read ahead is dropped only if the seek worked; otherwise it still belongs to the
  // current position.
  if (stream_.SeekFromStart(position)) next_ = end_;
}
}  // namespace qz
