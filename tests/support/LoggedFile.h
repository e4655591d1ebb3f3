// A file in memory that remembers each change, so that a test can see what a crash at any moment leaves:
//
//   FileLog log;
//   WriteWhatever(std::make_unique<LoggedFile>(log));
//   for (size_t cut = 0; cut <= log.changes.size(); ++cut) Check(log.After(cut));
#pragma once
#include <algorithm>
#include <cstring>
#include <map>
#include <random>
#include <string>
#include <vector>

#include "files/FileIO/RandomAccessMechanism.h"

struct FileLog {
  struct Change {
    uint64_t position;
    std::string bytes;  // none: the file got that length
  };
  static void Apply(const Change& change, std::string& to) {
    size_t end = change.position + change.bytes.size();
    if (change.bytes.empty() || end > to.size()) to.resize(end);
    change.bytes.copy(&to[change.position], change.bytes.size());
  }

  // What is there when the process dies after so many changes.
  std::string After(size_t cut) const {
    std::string found;
    for (size_t i = 0; i < cut; ++i) Apply(changes[i], found);
    return found;
  }
  // When the power goes. Each sector of the disk is as it was at some moment since the last flush.
  std::string AfterPowerCut(size_t cut, std::mt19937& random) const {
    constexpr size_t kSector = 512;
    size_t flushed = FlushedBefore(cut);
    std::string found = After(flushed);
    std::map<size_t, size_t> moments;
    for (size_t i = flushed; i < cut; ++i) {
      const auto& [position, bytes] = changes[i];
      if (bytes.empty() || position + bytes.size() > found.size()) found.resize(position + bytes.size());
      for (size_t at = position, end = position + bytes.size(); at < end;) {
        size_t sector = at / kSector, next = std::min(end, (sector + 1) * kSector);
        size_t moment = moments.try_emplace(sector, flushed + random() % (cut - flushed + 1)).first->second;
        if (i < moment) bytes.copy(&found[at], next - at, at - position);
        at = next;
      }
    }
    return found;
  }
  size_t FlushedBefore(size_t cut) const {
    auto behind = std::upper_bound(flushes.begin(), flushes.end(), cut);
    return behind == flushes.begin() ? 0 : behind[-1];
  }

  std::string contents;
  std::vector<Change> changes = {};
  std::vector<size_t> flushes = {};  // how many changes there were
};

class LoggedFile : public qz::RandomAccessMechanism {
 public:
  explicit LoggedFile(FileLog& log) : log_(log) {}
  bool ReadData(void* buffer, uint32_t count, int32_t* actual) override {
    size_t got = std::min<size_t>(count, log_.contents.size() - position_);
    memcpy(buffer, log_.contents.data() + position_, got);
    position_ += got;
    if (actual) *actual = static_cast<int32_t>(got);
    return true;
  }
  bool WriteData(const void* buffer, uint32_t count) override {
    if (!count) return true;
    Change({position_, std::string(static_cast<const char*>(buffer), count)});
    position_ += count;
    return true;
  }
  bool Close() override { return true; }
  bool IsEOF() override { return position_ == log_.contents.size(); }
  bool SeekFromStart(uint64_t position) override {
    if (position > log_.contents.size()) return false;
    position_ = position;
    return true;
  }
  uint64_t GetLength() override { return log_.contents.size(); }
  bool SetLength(uint64_t length) override {
    Change({length, {}});
    return true;
  }
  uint64_t GetPosition() override { return position_; }
  uint64_t ChangeMark() override { return log_.changes.size(); }
  bool FlushToDisk() override {
    log_.flushes.push_back(log_.changes.size());
    return true;
  }

 private:
  void Change(FileLog::Change change) {
    FileLog::Apply(change, log_.contents);
    log_.changes.push_back(std::move(change));
  }

  FileLog& log_;
  size_t position_ = 0;
};
