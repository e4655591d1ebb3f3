// Files in a virtual volume beside blobs in SQLite, each with a transaction of its own: both are on the disk when the
// next one begins. In the folder for temporary files.
#include <sqlite3.h>

#include <chrono>
#include <cstdio>
#include <cstdlib>
#include <filesystem>
#include <string>

#include "bench.h"
#include "qzruntime/files/FileIO/BinaryStream.h"
#include "qzruntime/files/FileIO/runFolderItem.h"
#include "qzruntime/files/VirtualVolumes/VirtualVolume.h"
#include "qzruntime/runtime/ObjectModel/RuntimeObjectFoundation.h"

namespace {
// Has the same Write and Read as Database, so that the generic functions in Compare can take
// either.
class Volume {
 public:
  explicit Volume(const std::string& path) {
    stringStorage* text = NewText(path, kEncodingUTF8);
    RuntimeObject* file = RuntimeGetFolderItem(text, 1);
    RuntimeObject* volume = FolderItemCreateVirtualVolume(file);
    // Only the root is kept; each file is later found from it. The other references are given up
    // at once.
    root_ = VirtVolRootGetter(volume, 0);
    for (RuntimeObject* each : {file, volume}) RuntimeUnlockObject(each);
    RuntimeUnlockString(text);
  }
  ~Volume() { RuntimeUnlockObject(root_); }

  // Finds, creates, writes and closes within one call, so each file is a piece of work of its own,
  // as each INSERT is in Database.
  void Write(const std::string& name, const std::string& bytes) {
    RuntimeObject* file = Find(name);
    RuntimeObject* stream = FolderItemCreateBinaryFile(file, nullptr);
    stringStorage* text = NewText(bytes);
    BinaryStreamWrite(stream, text);
    BinaryStreamClose(stream);
    RuntimeUnlockString(text);
    for (RuntimeObject* each : {stream, file}) RuntimeUnlockObject(each);
  }
  size_t Read(const std::string& name, size_t size) {
    RuntimeObject* file = Find(name);
    RuntimeObject* stream = FolderItemOpenBinaryFile(file, 0);
    stringStorage* text = BinaryStreamRead(stream, static_cast<int32_t>(size), nullptr);
    // The length is taken first, because unlocking may free the string.
    size_t got = text->length;
    RuntimeUnlockString(text);
    for (RuntimeObject* each : {stream, file}) RuntimeUnlockObject(each);
    return got;
  }

 private:
  // The caller gets a reference to the file and must unlock it.
  RuntimeObject* Find(const std::string& name) {
    stringStorage* text = NewText(name, kEncodingUTF8);
    RuntimeObject* file = FolderChild(root_, text);
    RuntimeUnlockString(text);
    return file;
  }
  RuntimeObject* root_;
};

class Database {
 public:
  // Expects a path where no database exists yet, as the table is created without a check. NOCASE
  // lets \"FILE 7\" find \"file 7\", which the reading in Compare needs. The statements are
  // prepared last, since that fails while the table is missing.
  explicit Database(const std::string& path) {
    sqlite3_open(path.c_str(), &database_);
    sqlite3_exec(database_,
                 "PRAGMA journal_mode = WAL;"  // its fastest that loses nothing
                 "CREATE TABLE files(name TEXT PRIMARY KEY COLLATE NOCASE, bytes BLOB)",
                 nullptr, nullptr, nullptr);
    sqlite3_prepare_v2(database_, "INSERT INTO files VALUES(?, ?)", -1, &insert_, nullptr);
    sqlite3_prepare_v2(database_, "SELECT bytes FROM files WHERE name = ?", -1, &select_, nullptr);
  }
  // The statements go first: sqlite3_close refuses while one is left.
  ~Database() {
    sqlite3_finalize(insert_);
    sqlite3_finalize(select_);
    sqlite3_close(database_);
  }

  void Write(const std::string& name, const std::string& bytes) {
    Bind(insert_, name);
    // SQLITE_STATIC makes no copy, so the bytes and the name must last until the step is done;
    // both belong to the caller of Write.
    sqlite3_bind_blob(insert_, 2, bytes.data(), static_cast<int>(bytes.size()), SQLITE_STATIC);
    // No transaction is open, so SQLite wraps this INSERT in one and commits it by itself.
    sqlite3_step(insert_);
    // Makes the statement ready to run again; the next call replaces the values bound to it.
    sqlite3_reset(insert_);
  }
  // The size isn't needed here and stands only to match Volume's Read.
  size_t Read(const std::string& name, size_t) {
    Bind(select_, name);
    sqlite3_step(select_);
    // Copied before the reset, after which the pointer to the blob is no longer valid. Volume's
    // Read makes a string of the bytes too.
    std::string bytes(static_cast<const char*>(sqlite3_column_blob(select_, 0)),
                      static_cast<size_t>(sqlite3_column_bytes(select_, 0)));
    sqlite3_reset(select_);
    return bytes.size();
  }

 private:
  static void Bind(sqlite3_stmt* statement, const std::string& name) {
    sqlite3_bind_text(statement, 1, name.data(), static_cast<int>(name.size()), SQLITE_STATIC);
  }
  sqlite3* database_ = nullptr;
  sqlite3_stmt *insert_ = nullptr, *select_ = nullptr;
};

// Both in turn: waiting for the disk takes most of the time, and that changes.
template <class Ours, class Theirs>
void Compare(const char* name, int count, Ours ours, Theirs theirs) {
  // Sums in nanoseconds over all the files, so the report is for the whole count and not for one
  // file.
  double taken[2] = {};
  auto time = [](auto& work, int i, double& taken) {
    auto start = std::chrono::steady_clock::now();
    work(i);
    taken += std::chrono::duration<double, std::nano>(std::chrono::steady_clock::now() - start).count();
  };
  // File i is handled by ours and then by SQLite before the next begins, so a slow spell of the
  // disk falls on both.
  for (int i = 0; i < count; ++i) {
    time(ours, i, taken[0]);
    time(theirs, i, taken[1]);
  }
  Report(name, taken[0], "SQLite", taken[1]);
}

// Five arguments select this function, and the four in its own calls select the template above.
// Writing must come first, because reading looks for the same files.
void Compare(const char* writing, const char* reading, const std::string& top, int count, size_t size) {
  std::string bytes(size, 'x');
  Volume volume(top + "/volume");
  Database database(top + "/database");
  // Takes either store and returns the work for file i. The work refers to the store and the
  // bytes, so it mustn't outlive this function.
  auto write = [&](auto& store) { return [&](int i) { store.Write("file " + std::to_string(i), bytes); }; };
  auto read = [&](auto& store) {
    return [&](int i) {
      // Asks in capitals for names written in small letters, so both must find a name whatever its
      // case. A wrong length ends the program.
      if (store.Read("FILE " + std::to_string(i), size) != size) abort();
    };
  };
  Compare(writing, count, write(volume), write(database));
  Compare(reading, count, read(volume), read(database));
}
}  // namespace

void BenchVolumes() {
  std::string top = (std::filesystem::temp_directory_path() / "qzbench-XXXXXX").string();
  // mkdtemp replaces the X's in the string itself, so top is the real name afterwards.
  if (!mkdtemp(top.data())) return perror("mkdtemp");
  // A folder for each size, so that both comparisons start with a new volume and a new database.
  for (const char* part : {"/small", "/large"}) std::filesystem::create_directory(top + part);
  Compare("VirtualVolume, writing 10,000 files of 1 KB", "VirtualVolume, finding and reading them", top + "/small",
          10'000, 1024);
  // 100 << 20 is 104,857,600 bytes, within the int that sqlite3_bind_blob takes. With a count of
  // 1, each time is that of a single file.
  Compare("VirtualVolume, writing a file of 100 MB", "VirtualVolume, reading it", top + "/large", 1, 100 << 20);
  // By now the volumes and databases are closed, as they were local to Compare.
  std::filesystem::remove_all(top);
}
