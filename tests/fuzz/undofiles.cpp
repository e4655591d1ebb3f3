// Damage to the undo file of a database that a killed program has left half changed: again and again a place, as 3
// bytes, and the byte that is put there. Behind the file's end lies the database's mark. Its checksum is right again.
#include <fcntl.h>
#include <unistd.h>

#include <fstream>
#include <iterator>

#include "database/file/TableCursor.h"
#include "database/file/UndoFile.h"
#include "platform/files.h"
#include "platform/saving.h"

namespace qz::database {
namespace {
// Gives a file's bytes and removes its name; the open stream can still read them.
std::string Take(const std::string& path) {
  std::ifstream file(path, std::ios::binary);
  remove(path.c_str());
  return {std::istreambuf_iterator<char>(file), {}};
}
// Puts a dot before the file's name and "-undo" behind it: "/tmp/data" becomes "/tmp/.data-undo".
std::string UndoPathFor(std::string database) { return database.insert(database.rfind('/') + 1, ".") + "-undo"; }

struct Killed {
  std::string database, undo;
};
const Killed& LeftBehind() {
  static const Killed left = [] {
    int32_t error = 0;
    const std::string path = MakeTemporaryFile("database", error);
    auto tables = Tables::Create(path, error);
    tables->CreateTable("people", {{0, FieldType::kLong, false, "id"}, {0, FieldType::kText, true, "data"}}, {0});
    for (int i = 0; i < 30; ++i)
      tables->Insert("people",
                     {{"id", string(std::to_string(i), kASCII)}, {"data", string(std::string(600, 'x'), kASCII)}});
    (void)tables->Commit();
    tables.reset();

    // The file is opened again without Tables, so that a change can be started here and never
    // finished.
    const int file = open(path.c_str(), O_RDWR | O_CLOEXEC);
    std::string header(kHeaderSize, '\0');
    if (ReadAt(file, header.data(), header.size(), 0)) abort();
    // Made before the two writes below, while the file still has its old contents.
    auto undo = UndoFile::Make(file, header, {0, 2, 3}, 0, error);
    // The length 4 is needed because the literal starts with a zero byte. These four bytes go to
    // 12, bytes 16 to 19 are written back as they were, and the mark begins at 20.
    WriteAt(file, std::string("\0\0\0\1", 4) + header.substr(16, 4) + undo->Mark(), 12);
    // This is the half-done change: block 2 is lost unless the undo file brings it back.
    WriteAt(file, std::string(kBlockSize, 'x'), OffsetOf(2));
    undo.reset();
    close(file);
    return Killed{Take(path), Take(UndoPathFor(path))};
  }();
  return left;
}
}  // namespace

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  // Copies, so that the damage of one input does not reach the next.
  auto [bytes, undo] = LeftBehind();
  const bool isDamaged = size >= 4;
  for (; size >= 4; data += 4, size -= 4) {
    // With an undo file of 1000 bytes, place 999 is its last byte and place 1003 is byte 3 of the
    // mark in the database.
    const size_t place = (data[0] << 16 | data[1] << 8 | data[2]) % (undo.size() + kMarkSize);
    (place < undo.size() ? undo[place] : bytes[kMarkAt + place - undo.size()]) = static_cast<char>(data[3]);
  }
  // Summed after the damage, since a wrong checksum would give it away before the rest is looked
  // at. This also overwrites damage to the checksum's own 32 bytes.
  Sha256 sum;
  sum.Add(undo);
  bytes.replace(kMarkAt + 12, 32, sum.Result());

  int32_t error = 0;
  const std::string path = MakeTemporaryFile("database", error);
  std::ofstream(path, std::ios::binary) << bytes;
  std::ofstream(UndoPathFor(path), std::ios::binary) << undo;
  int rows = 0;
  if (auto tables = Tables::Open(path, error)) {
    if (auto table = tables->Find("people"))
      for (TableCursor cursor(*tables, table, {}); cursor.Next();) ++rows;
  }
  // Without damage all 30 rows must be back. With damage any number will do, or a database that
  // does not open.
  if (!isDamaged && rows != 30) abort();
  remove(path.c_str());
  remove(UndoPathFor(path).c_str());
  return 0;
}
}  // namespace qz::database
