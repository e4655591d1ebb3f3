// Text and binary streams beside the C library's, on a file of 100 MB in the folder for temporary files.
#include <fcntl.h>
#include <unistd.h>

#include <chrono>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <string>

#include "bench.h"
#include "qzruntime/files/FileIO/BinaryStream.h"
#include "qzruntime/files/FileIO/TextStreams.h"
#include "qzruntime/files/FileIO/runFolderItem.h"
#include "qzruntime/runtime/ObjectModel/RuntimeObjectFoundation.h"
#include "qzruntime/strings/RuntimeStringFoundation.h"

namespace {
// Writes and reads one temporary file through the runtime's streams and through the C library,
// first by lines, then by 4 bytes, and last as small files and a log. The steps build on each
// other: the lines written are those read next, and the numbers go over the same file. BenchSaving
// comes at the end, since it replaces the big file by a small one. Opening and closing belong to
// each time, so buffered data is counted, too.
constexpr int64_t kSize = 100'000'000;
constexpr char kLine[] = "A line as people write them, with some words in it.\n";
// The line has 52 bytes without the terminating zero, which makes 1,923,076 lines and 25,000,000
// numbers.
constexpr int64_t kLineSize = sizeof kLine - 1, kLines = kSize / kLineSize, kNumbers = kSize / 4;

// The best of three passes over the whole file, for each piece of it.
template <class Pass>
double Measure100MB(Pass pass, int64_t pieces) {
  return std::min({Measure(pass, 1), Measure(pass, 1), Measure(pass, 1)}) / static_cast<double>(pieces);
}

// Small files over old ones, and lines to a log that others may write to. Ours and theirs take turns, since the disk
// has other work too.
void BenchSaving(RuntimeObject* item, const std::string& path, stringStorage* line) {
  constexpr int kFiles = 1000, kLogLines = 10'000;
  auto save = [&] {
    RuntimeObject* stream = FolderItemCreateTextFile(item);
    TextOutputStreamWriteLine(stream, line);
    // Releasing the stream ends its use of the file, so that is part of saving.
    RuntimeUnlockObject(stream);
  };
  auto saveBySystem = [&] {
    std::string made = path + ".new";
    // O_EXCL wants a name that isn't taken. The rename below frees it for the next round.
    int file = open(made.c_str(), O_WRONLY | O_CREAT | O_EXCL | O_CLOEXEC, 0644);
    Keep(write(file, kLine, sizeof kLine - 1));
    // The data must be on the disk before the rename, or after a crash the name could stand for a
    // file without its content. With the rename, others see either the old file or the whole new
    // one.
    fdatasync(file);
    close(file);
    rename(made.c_str(), path.c_str());
  };
  auto log = [&] {
    RuntimeObject* stream = FolderItemAppendTextFile(item);
    for (int i = 0; i < kLogLines; ++i) TextOutputStreamWriteLine(stream, line);
    RuntimeUnlockObject(stream);
  };
  auto logBySystem = [&] {
    // O_APPEND puts each write at the end as it is at that moment, also when others have added
    // lines in between.
    int file = open(path.c_str(), O_WRONLY | O_APPEND | O_CLOEXEC);
    for (int i = 0; i < kLogLines; ++i) dprintf(file, "%s\r", kLine);
    close(file);
  };
  // Adds the nanoseconds of one call to a total, so that two kinds of work can alternate and still
  // have a sum each.
  auto add = [](double& total, auto work) {
    auto start = std::chrono::steady_clock::now();
    work();
    total += std::chrono::duration<double, std::nano>(std::chrono::steady_clock::now() - start).count();
  };
  double ours = 0, theirs = 0;
  for (int i = 0; i < kFiles; ++i) add(ours, save), add(theirs, saveBySystem);
  Report("Save a small file", ours / kFiles, "write, fdatasync, rename", theirs / kFiles);
  ours = theirs = 0;
  // Ten rounds of 10,000 lines for each side, hence both divisions below.
  for (int i = 0; i < 10; ++i) add(ours, log), add(theirs, logBySystem);
  Report("Line to a shared log", ours / 10 / kLogLines, "dprintf", theirs / 10 / kLogLines);
}
}  // namespace

void BenchStreams() {
  // The process number keeps runs at the same time apart.
  std::string path = std::string(getenv("TMPDIR") ? getenv("TMPDIR") : "/tmp") + "/qzbench-" + std::to_string(getpid());
  stringStorage* pathText = NewText(path);
  RuntimeObject* item = RuntimeGetFolderItem(pathText, 1);
  stringStorage* line = NewText(kLine);
  // Makes a function that opens the file, does the work and closes it. The path is held by
  // reference, so the result must not outlive this function.
  auto withFile = [&](const char* mode, auto work) {
    return [&path, mode, work] {
      FILE* file = fopen(path.c_str(), mode);
      work(file);
      fclose(file);
    };
  };

  auto writeLines = [&] {
    RuntimeObject* stream = FolderItemCreateTextFile(item);
    // Write, not WriteLine, as the text has its own line end.
    for (int64_t i = 0; i < kLines; ++i) TextOutputStreamWrite(stream, line);
    RuntimeUnlockObject(stream);
  };
  auto fwriteLines = withFile("w", [](FILE* file) {
    for (int64_t i = 0; i < kLines; ++i) fwrite(kLine, 1, static_cast<size_t>(kLineSize), file);
    // What is still in the buffer of stdio is unknown to the system, so it has to be handed over
    // before the sync.
    fflush(file);
    fdatasync(fileno(file));  // as ours, which replaces no old file before
  });
  Report("Write a line", Measure100MB(writeLines, kLines), "fwrite, fdatasync", Measure100MB(fwriteLines, kLines));

  auto readLines = [&] {
    RuntimeObject* stream = FolderItemOpenTextFile(item);
    while (!TextInputStreamEOF(stream)) RuntimeUnlockString(TextInputStreamReadLine(stream, nullptr));
    RuntimeUnlockObject(stream);
  };
  // Takes what is to be done with each line, so that the same loop serves with and without making
  // a string of it.
  auto getLines = [&](auto keep) {
    return withFile("r", [keep](FILE* file) {
      char* text = nullptr;
      size_t room = 0;
      // At the end getline returns -1, which becomes 0 and ends the loop. A line has at least one
      // character, so 0 can't come earlier. The buffer is used again for each line and freed once
      // after the last.
      while (ssize_t length = std::max<ssize_t>(getline(&text, &room, file), 0))
        keep(text, static_cast<size_t>(length));
      free(text);
    });
  };
  double ours = Measure100MB(readLines, kLines);
  auto look = getLines([](const char* text, size_t) { Keep(text); });
  auto make = getLines([](const char* text, size_t length) { Keep(std::string(text, length)); });
  Report("Read a line", ours, "getline", Measure100MB(look, kLines));
  Report("Read a line", ours, "getline, std::string", Measure100MB(make, kLines));  // ours makes a text of it, too

  auto writeNumbers = [&] {
    RuntimeObject* stream = FolderItemOpenBinaryFile(item, 1);
    for (int64_t i = 0; i < kNumbers; ++i) BinaryStreamWriteLong(stream, static_cast<int32_t>(i));
    RuntimeUnlockObject(stream);
  };
  // "r+" writes over the file that is there and doesn't empty it first, as "w" would.
  auto fwriteNumbers = withFile("r+", [](FILE* file) {
    for (int64_t i = 0; i < kNumbers; ++i) {
      auto number = static_cast<int32_t>(i);
      fwrite(&number, 4, 1, file);
    }
  });
  Report("Write 4 bytes", Measure100MB(writeNumbers, kNumbers), "fwrite", Measure100MB(fwriteNumbers, kNumbers));

  auto readNumbers = [&] {
    RuntimeObject* stream = FolderItemOpenBinaryFile(item, 0);
    for (int64_t i = 0; i < kNumbers; ++i) Keep(BinaryStreamReadLong(stream));
    RuntimeUnlockObject(stream);
  };
  auto freadNumbers = withFile("r", [](FILE* file) {
    int32_t number;
    for (int64_t i = 0; i < kNumbers; ++i) Keep(fread(&number, 4, 1, file));
  });
  Report("Read 4 bytes", Measure100MB(readNumbers, kNumbers), "fread", Measure100MB(freadNumbers, kNumbers));

  // The small files take the place of the big one, so nothing after this may count on its content.
  BenchSaving(item, path, line);
  unlink(path.c_str());
  for (stringStorage* text : {line, pathText}) RuntimeUnlockString(text);
  RuntimeUnlockObject(item);
}
