// Reads texts and lines from a stream, which it reads ahead of them.
//
// A line ends at CR, LF or CR LF, in characters of the encoding's width. The end is no part of the line.
#pragma once
#include <memory>
#include <string_view>

#include "files/FileIO/RandomAccessMechanism.h"

namespace qz {
// The next `count` bytes, or as many as there are: `ahead`, and what follows from the stream.
string ReadText(RandomAccessMechanism& stream, uint64_t count, uint32_t encoding, std::string_view ahead = {});

class LineReader {
 public:
  explicit LineReader(RandomAccessMechanism& stream) : stream_(stream) {}

  string ReadLine(uint32_t encoding);
  string Read(int32_t count, uint32_t encoding);
  string ReadAll(uint32_t encoding);
  bool IsEOF() { return !Unread() && !Fill(); }
  uint64_t GetPosition() { return stream_.GetPosition() - Unread(); }  // of what comes next
  void SetPosition(uint64_t position);

 private:
  struct Unit;  // of the encoding's characters
  static Unit UnitOf(uint32_t encoding);
  string ReadLine(uint32_t encoding, Unit unit);
  size_t Unread() const { return end_ - next_; }
  bool Fill();                                  // keeps what is unread; false: nothing came
  size_t FindLineEnd(size_t place, Unit unit);  // from there on; or where whole units end
  bool IsAt(size_t place, char end, Unit unit) const;

  static constexpr uint32_t kPiece = 32768;  // how much is read at once
  RandomAccessMechanism& stream_;
  std::unique_ptr<char[]> buffer_;
  size_t room_ = 0, next_ = 0, end_ = 0;
  static constexpr size_t kUnknown = SIZE_MAX;
  size_t carriageReturn_ = kUnknown, lineFeed_ = kUnknown;  // where the next ones are: each byte is looked at once
};
}  // namespace qz
