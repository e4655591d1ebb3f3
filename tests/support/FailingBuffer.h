// A file in memory whose n-th read, write or flush fails; the others work. So a test finds out whether each failure is
// noticed:
//
//   for (int n = 1;; ++n) {
//     FailingBuffer buffer("contents", n);
//     std::istream file(&buffer);
//     bool read = ReadWhatever(file);
//     if (!buffer.failed()) break;
//     EXPECT_FALSE(read);
//   }
#pragma once
#include <algorithm>
#include <cstring>
#include <ios>
#include <streambuf>
#include <string>

class FailingBuffer : public std::streambuf {
 public:
  explicit FailingBuffer(std::string contents = {}, int failing = 0) : contents_(std::move(contents)), left_(failing) {}
  const std::string& contents() const { return contents_; }
  bool failed() const { return failed_; }

 private:
  bool Fails() {
    bool now = --left_ == 0;
    failed_ |= now;
    return now;
  }

  // A stream that reads from a real file gets an exception too, and sets its badbit.
  std::streamsize xsgetn(char* to, std::streamsize count) override {
    if (Fails()) throw std::ios_base::failure("read");
    count = std::clamp<std::streamsize>(contents_.size() - position_, 0, count);
    memcpy(to, contents_.data() + position_, count);
    position_ += count;
    return count;
  }
  int_type underflow() override {
    char byte;
    if (xsgetn(&byte, 1) == 0) return traits_type::eof();
    --position_;
    return traits_type::to_int_type(byte);
  }
  int_type uflow() override {
    char byte;
    return xsgetn(&byte, 1) ? traits_type::to_int_type(byte) : traits_type::eof();
  }

  std::streamsize xsputn(const char* from, std::streamsize count) override {
    if (Fails()) return 0;
    contents_.resize(std::max<size_t>(contents_.size(), position_ + count));
    memcpy(contents_.data() + position_, from, count);
    position_ += count;
    return count;
  }
  int_type overflow(int_type byte) override {
    char written = traits_type::to_char_type(byte);
    return xsputn(&written, 1) ? traits_type::not_eof(byte) : traits_type::eof();
  }
  int sync() override { return Fails() ? -1 : 0; }

  // One position for reading and writing, as files have it.
  pos_type seekoff(off_type offset, std::ios_base::seekdir from, std::ios_base::openmode) override {
    if (from == std::ios_base::cur) offset += position_;
    if (from == std::ios_base::end) offset += contents_.size();
    if (offset < 0) return pos_type(off_type(-1));
    return position_ = offset;
  }
  pos_type seekpos(pos_type position, std::ios_base::openmode mode) override {
    return seekoff(position, std::ios_base::beg, mode);
  }

  std::string contents_;
  off_type position_ = 0;
  int left_;
  bool failed_ = false;
};
