// Text and binary streams beside the C library's, on a file of 100 MB in the folder for temporary files.
#include <unistd.h>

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
constexpr int64_t kSize = 100'000'000;
constexpr char kLine[] = "A line as people write them, with some words in it.\n";
constexpr int64_t kLineSize = sizeof kLine - 1, kLines = kSize / kLineSize, kNumbers = kSize / 4;

// The best of three passes over the whole file, for each piece of it.
template <class Pass>
double Measure100MB(Pass pass, int64_t pieces) {
  return std::min({Measure(pass, 1), Measure(pass, 1), Measure(pass, 1)}) / static_cast<double>(pieces);
}
}  // namespace

void BenchStreams() {
  std::string path = std::string(getenv("TMPDIR") ? getenv("TMPDIR") : "/tmp") + "/qzbench-" + std::to_string(getpid());
  stringStorage* pathText = NewText(path);
  RuntimeObject* item = RuntimeGetFolderItem(pathText, 1);
  stringStorage* line = NewText(kLine);
  auto withFile = [&](const char* mode, auto work) {
    return [&path, mode, work] {
      FILE* file = fopen(path.c_str(), mode);
      work(file);
      fclose(file);
    };
  };

  auto writeLines = [&] {
    RuntimeObject* stream = FolderItemCreateTextFile(item);
    for (int64_t i = 0; i < kLines; ++i) TextOutputStreamWrite(stream, line);
    RuntimeUnlockObject(stream);
  };
  auto fwriteLines = withFile("w", [](FILE* file) {
    for (int64_t i = 0; i < kLines; ++i) fwrite(kLine, 1, static_cast<size_t>(kLineSize), file);
  });
  Report("Write a line", Measure100MB(writeLines, kLines), "fwrite", Measure100MB(fwriteLines, kLines));

  auto readLines = [&] {
    RuntimeObject* stream = FolderItemOpenTextFile(item);
    while (!TextInputStreamEOF(stream)) RuntimeUnlockString(TextInputStreamReadLine(stream, nullptr));
    RuntimeUnlockObject(stream);
  };
  auto getLines = [&](auto keep) {
    return withFile("r", [keep](FILE* file) {
      char* text = nullptr;
      size_t room = 0;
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

  unlink(path.c_str());
  for (stringStorage* text : {line, pathText}) RuntimeUnlockString(text);
  RuntimeUnlockObject(item);
}
