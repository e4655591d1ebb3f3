/*
 * Damages volumes, breaks off their changes and reads them while they are written, and checks that
 * healthy files can still be found. The volumes write through a LoggedFile into a FileLog, which
 * has the bytes in contents and the single writes in changes. So a test can alter the bytes or
 * replay only some of the writes, and open the result as a new volume. Worker supplies the states
 * that a crash is compared with, DamagedVolume the files that must outlast a damage, and ReadTree
 * collects what the root leads to.
 */
#include "files/VirtualVolumes/VHFS.h"

#include <gtest/gtest.h>

#include <map>
#include <random>
#include <set>

#include "files/VirtualVolumes/VFile.h"
#include "support/Alerts.h"
#include "support/LoggedFile.h"

namespace qz {
namespace {
constexpr uint32_t kRoot = VHFSVolume::kRoot;

std::unique_ptr<VHFSVolume> Open(FileLog& log) { return VHFSVolume::Open(std::make_unique<LoggedFile>(log), true); }

// Empties the file first, or a shorter text would keep the end of a longer one. A failed close
// counts as a failed write.
bool Write(VHFSVolume& volume, uint32_t number, const std::string& bytes) {
  auto file = volume.OpenFile(number);
  return file && file->SetLength(0) && file->WriteData(bytes.data(), static_cast<uint32_t>(bytes.size())) &&
         file->Close();
}
// Answers a word instead of an empty text if the file can't be opened or read, so a lost file
// doesn't pass for an empty one.
std::string Read(VHFSVolume& volume, uint32_t number) {
  auto file = volume.OpenFile(number);
  std::string bytes(file ? file->GetLength() : 0, '\0');
  return file && file->ReadData(bytes.data(), static_cast<uint32_t>(bytes.size()), nullptr) ? bytes : "unreadable";
}

// All files by their paths, "folder/name", with their contents.
using Tree = std::map<std::string, std::string>;
void ReadTree(VHFSVolume& volume, uint32_t folder, const std::string& path, Tree& tree) {
  for (const auto& child : VHFSVolume::Children(volume.ChildrenOf(folder))) {
    if (child->isFolder)
      ReadTree(volume, child->number, path + child->name + "/", tree);
    else
      EXPECT_TRUE(tree.emplace(path + child->name, Read(volume, child->number)).second) << "two are " << child->name;
  }
}
void ExtendAllIn(VHFSVolume& volume, uint32_t folder) {
  for (const auto& child : VHFSVolume::Children(volume.ChildrenOf(folder))) {
    ExtendAllIn(volume, child->number);
    auto file = volume.OpenFile(child->number);
    if (!file || !file->SeekFromStart(file->GetLength())) continue;  // not all of it was there when it was cut
    std::string more(2500, 'm');
    EXPECT_TRUE(file->WriteData(more.data(), 2500) && file->FlushToDisk());
  }
}
// Empties each folder before deleting it, since Delete refuses one that still has something in it.
// The first refusal ends the whole run.
bool DeleteAllIn(VHFSVolume& volume, uint32_t folder) {
  for (const auto& child : VHFSVolume::Children(volume.ChildrenOf(folder)))
    if (!DeleteAllIn(volume, child->number) || volume.Delete(child->number) != kNoFileError) return false;
  return true;
}

// Works on a volume by chance, and knows what must be in it.
class Worker {
 public:
  struct File {
    // Writing over a file gives it a new one, so equal identities in two states also mean equal
    // contents.
    int identity;  // stays when it is moved
    std::string contents;
  };
  struct State {
    size_t changes;  // of the volume's file until then
    std::map<std::string, File> files;
  };

  // Path names no folders but these three and the root, and no step deletes them, so Place always
  // finds them. The first state is taken after they are made, and cuts are tested from there on.
  explicit Worker(uint32_t seed) : random_(seed) {
    VHFSVolume::Create(std::make_unique<LoggedFile>(log));
    volume_ = Open(log);
    for (const char* name : {"a", "b"}) volume_->Create(kRoot, name, "fold"_type);
    volume_->Create(volume_->Find(kRoot, "b"), "c", "fold"_type);
    Remember();
  }
  // Does one step on the volume and the same on files_, then remembers the result. Of eight
  // numbers one deletes, two move, four write, and one opens the volume again, but only every
  // fourth time or so. There are just 20 paths, so steps often meet a file that is already there.
  void Work() {
    std::string path = Path();
    auto [folder, name] = Place(path);
    uint32_t number = volume_->Find(folder, name);
    switch (random_() % 8) {
      case 0:
        EXPECT_TRUE(!number || volume_->Delete(number) == kNoFileError);
        files_.erase(path);
        break;
      case 1:
      case 2:
        if (number) Move(path, number);
        break;
      case 3:
        if (random_() % 4) break;
        // Closes the old volume first. The assignment alone would open the new one while the old
        // one still works on the same log.
        volume_.reset();
        volume_ = Open(log);
        break;
      default:
        EXPECT_TRUE(number || volume_->Create(folder, name, "TEXT"_type) == kNoFileError);
        files_[path] = {++lastIdentity_, std::string(random_() % 4000, static_cast<char>('a' + random_() % 26))};
        EXPECT_TRUE(Write(*volume_, volume_->Find(folder, name), files_[path].contents));
    }
    Remember();
  }

  FileLog log;
  std::vector<State> states;

 private:
  std::string Path() {
    const char* folders[] = {"", "a/", "b/", "b/c/"};
    return folders[random_() % 4] + std::to_string(random_() % 5);
  }
  // Looks the folders up from the root, one for each slash. For "b/c/3" it finds b in the root,
  // then c in b, and answers the number of c with the name "3".
  std::pair<uint32_t, std::string> Place(const std::string& path) {
    uint32_t folder = kRoot;
    size_t start = 0;
    for (size_t end; (end = path.find('/', start)) != std::string::npos; start = end + 1)
      folder = volume_->Find(folder, path.substr(start, end - start));
    return {folder, path.substr(start)};
  }
  // The target may be another file, which is then replaced, or the file itself. The entry is
  // copied before the erase, so that it can be put back in both cases.
  void Move(const std::string& from, uint32_t number) {
    std::string to = Path();
    auto [folder, name] = Place(to);
    EXPECT_EQ(volume_->Move(number, folder, name, true), kNoFileError);
    File moved = files_[from];
    files_.erase(from);
    files_[to] = moved;
  }
  void Remember() { states.push_back({log.changes.size(), files_}); }

  std::mt19937 random_;
  std::unique_ptr<VHFSVolume> volume_;
  std::map<std::string, File> files_;
  int lastIdentity_ = 0;
};

// A file that stayed as it is from the one state to the other must be at one of the places that it had meanwhile. A
// name that all of them have must be there, whoever has it.
void ExpectWhatStayed(const Tree& found, const std::vector<Worker::State>& states, size_t first, size_t last) {
  // Say file 7 is at "a/1" in one state and at "b/1" in the next: its contents must be at one of
  // the two. If "a/1" was written over instead, identity 7 ends and hasStayed becomes false, so
  // the contents may be gone. But isTaken stays true, so some file must have the name.
  for (const auto& [path, file] : states[first].files) {
    bool isThere = false, hasStayed = true, isTaken = true;
    for (size_t i = first; i <= last; ++i) {
      isTaken &= states[i].files.contains(path);
      auto same = std::find_if(states[i].files.begin(), states[i].files.end(),
                               [&](const auto& each) { return each.second.identity == file.identity; });
      hasStayed &= same != states[i].files.end();
      if (same == states[i].files.end()) continue;
      auto there = found.find(same->first);
      isThere |= there != found.end() && there->second == file.contents;
    }
    EXPECT_TRUE(isThere || !hasStayed) << path;
    EXPECT_TRUE(found.contains(path) || !isTaken) << path;
  }
}
}  // namespace

TEST(VHFSVolume, HasTheFormat) {
  FileLog log;
  EXPECT_TRUE(VHFSVolume::Create(std::make_unique<LoggedFile>(log)));
  // These are 48 bytes at the front and two blocks of 1024, the root's and the map's.
  ASSERT_EQ(log.contents.size(), 2096u);
  // The literal is split after \x14 because the B that follows is a hex digit too and would join
  // the escape. The length is given because the text has zero bytes in it.
  EXPECT_EQ(log.contents.substr(36, 12), std::string_view("\0\0\0\3\0\0\0\x14"
                                                          "BlkE",
                                                          12));
  // The root's record is 28 bytes into its block, at 48 + 28 = 76, with the type 8 bytes further
  // on and the folder after 12. The map begins at the same place of the second block, 48 + 1024 +
  // 28 = 1100.
  EXPECT_EQ(log.contents.substr(76, 16), std::string_view("\x40\x10\0\0\0\0\0\0fold\0\0\0\0", 16));
  EXPECT_EQ(log.contents.substr(1100, 20), std::string_view("BMap\0\0\0\1\0\0\0\x30\0\0\0\2\0\0\0\0", 20));
}

TEST(VHFSVolume, RefusesWhatWouldLoseFiles) {
  FileLog log;
  VHFSVolume::Create(std::make_unique<LoggedFile>(log));
  auto volume = Open(log);
  auto make = [&](uint32_t folder, const char* name, OSType type) {
    EXPECT_EQ(volume->Create(folder, name, type), kNoFileError) << name;
    return volume->Find(folder, name);
  };
  uint32_t outer = make(kRoot, "Outer", "fold"_type), inner = make(outer, "Inner", "fold"_type);
  uint32_t one = make(inner, "one", "TEXT"_type), two = make(kRoot, "two", "TEXT"_type);
  EXPECT_TRUE(Write(*volume, one, "1"));
  EXPECT_EQ(volume->Create(inner, "ONE", "TEXT"_type), kNameIsTaken);
  EXPECT_EQ(volume->Create(one, "x", "TEXT"_type), kFolderNotFound);
  EXPECT_EQ(volume->Create(inner, "", "TEXT"_type), kBadName);
  // A folder within itself, or within one of its own folders, could no longer be reached from the
  // root, nor could its files.
  EXPECT_EQ(volume->Move(outer, inner, "x", true), kBadName);
  EXPECT_EQ(volume->Move(outer, outer, "x", true), kBadName);
  EXPECT_EQ(volume->Move(two, kRoot, "outer", true), kNameIsTaken);
  EXPECT_EQ(volume->Delete(outer), kFileIsBusy);
  EXPECT_EQ(volume->Delete(kRoot), kFileIsBusy);
  {
    auto open = volume->OpenFile(one);
    EXPECT_EQ(volume->Delete(one), kFileIsBusy);
    EXPECT_EQ(volume->Move(two, inner, "one", true), kFileIsBusy);
  }
  EXPECT_EQ(volume->Move(one, inner, "One", true), kNoFileError);  // onto itself
  EXPECT_EQ(Read(*volume, volume->Find(inner, "one")), "1");
  EXPECT_EQ(volume->Move(two, inner, "one", true), kNoFileError);
  // The replaced file is gone from the list, and the moved one has its name but keeps its own
  // number.
  ASSERT_EQ(volume->ChildrenOf(inner).size(), 1u);
  EXPECT_EQ((*volume->ChildrenOf(inner).begin())->number, two);
  EXPECT_TRUE(DeleteAllIn(*volume, kRoot));
}

// Older versions kept the stored map while they worked. After a crash it calls blocks free that a new file has.
TEST(VHFSVolume, AMapThatLacksFilesHidesNone) {
  FileLog log;
  VHFSVolume::Create(std::make_unique<LoggedFile>(log));
  auto volume = Open(log);
  for (const char* name : {"a", "b"}) volume->Create(kRoot, name, "TEXT"_type);
  volume->Delete(volume->Find(kRoot, "a"));
  volume.reset();
  size_t map = log.contents.find("BMap"), length = 8 + 12 * 4;  // file 1, the root, the free block, "b"
  std::string old = log.contents.substr(map, length);
  volume = Open(log);
  volume->Create(kRoot, "c", "TEXT"_type);
  EXPECT_TRUE(Write(*volume, volume->Find(kRoot, "c"), "new"));
  volume.reset();
  // The old bytes can go back only if the new map is at the same place, and they test something
  // only if the map has changed since.
  ASSERT_EQ(log.contents.find("BMap"), map);
  ASSERT_NE(log.contents.substr(map, length), old);
  log.contents.replace(map, length, old);
  volume = Open(log);
  EXPECT_EQ(Read(*volume, volume->Find(kRoot, "c")), "new");
  EXPECT_EQ(volume->ChildrenOf(kRoot).size(), 2u);
}

namespace {
// A volume with files in folders, of which any part can be damaged.
class DamagedVolume {
 public:
  // The fixed seed makes the same volume in each run. At 5, 13, 21 and 29 a new folder is made
  // within the last one and takes the files from there on, and each seventh file from 3 on is
  // deleted again, between others that stay. Unless isClosed, the bytes are taken from the open
  // volume, as a killed program would leave them.
  explicit DamagedVolume(bool isClosed) {
    FileLog log;
    VHFSVolume::Create(std::make_unique<LoggedFile>(log));
    auto volume = Open(log);
    std::mt19937 random(1);
    uint32_t folder = kRoot;
    for (int i = 0; i < 30; ++i) {
      std::string name = std::to_string(i);
      if (i % 8 == 5) {
        volume->Create(folder, "folder " + name, "fold"_type);
        folder = volume->Find(folder, "folder " + name);
      }
      volume->Create(folder, name, "TEXT"_type);
      uint32_t number = volume->Find(folder, name);
      // The number in front makes each text unlike all others, so Check knows a file by its
      // contents, wherever it turns up.
      files_[number] = name + std::string(random() % 5000, 'x');
      EXPECT_TRUE(Write(*volume, number, files_[number]));
      if (i % 7 == 3 && volume->Delete(number) == kNoFileError) files_.erase(number);
    }
    if (isClosed) volume.reset();
    sound = log.contents;
  }

  std::string sound;
  static constexpr size_t kFirst = 48, kBlock = 1024;  // the root's, and all others

  // Files without a block between these places must be there, also after somebody has worked on.
  void Check(const std::string& damaged, size_t from, size_t to, bool isClosed) const {
    // Files are let off if a block with their number, 4 bytes into it, overlaps the damage. Damage
    // from 4096 to 8192 touches the five blocks from 3120 to 7216; the next one begins at 8240,
    // behind it.
    std::map<uint32_t, std::string> wanted = files_;
    for (size_t at = kFirst; at < sound.size(); at += kBlock)
      if (at < to && at + kBlock > from) wanted.erase(LoadBig<uint32_t>(&sound[at + 4]));
    FileLog log{.contents = damaged};
    auto volume = Open(log);
    // The first round looks at what the damage left. Then a large file is written and deleted: if
    // a healthy block was wrongly held to be free, it may be overwritten now, and the second round
    // misses its file.
    for (bool hasWorked : {false, true}) {
      ASSERT_TRUE(volume);
      Tree tree;
      ReadTree(*volume, kRoot, "", tree);
      std::set<std::string> found;
      for (const auto& [path, contents] : tree) found.insert(contents);
      for (const auto& [number, contents] : wanted)
        EXPECT_TRUE(found.contains(contents)) << number << " is lost; somebody has worked: " << hasWorked;
      // Closing could write as well, so the changes are looked at after it. Only a volume that was
      // closed before the damage must stay untouched by mere reading.
      volume.reset();
      EXPECT_TRUE(!isClosed || hasWorked || log.changes.empty()) << "looking has changed something";
      volume = Open(log);
      volume->Create(kRoot, "new", "TEXT"_type);
      Write(*volume, volume->Find(kRoot, "new"), std::string(20'000, 'n'));
      volume->Delete(volume->Find(kRoot, "new"));
      volume.reset();
      volume = Open(log);
    }
  }

 private:
  std::map<uint32_t, std::string> files_;
};
}  // namespace

TEST(VHFSVolume, DamageTakesNoNeighbours) {
  for (bool isClosed : {true, false}) {
    DamagedVolume volume(isClosed);
    const std::string& sound = volume.sound;
    auto check = [&](const char* what, size_t at, const std::string& bytes) {
      SCOPED_TRACE(testing::Message() << what << " at " << at << ", closed: " << isClosed);
      volume.Check(std::string(sound).replace(at, bytes.size(), bytes), at, at + bytes.size(), isClosed);
    };
    std::string garbage(4096, '\0');
    for (std::mt19937 random(2); char& each : garbage) each = static_cast<char>(random());
    for (size_t at = 0; at < sound.size() && !HasFailure(); at += 4096) {
      size_t size = std::min<size_t>(4096, sound.size() - at);
      check("zeros", at, std::string(size, '\0'));
      check("garbage", at, garbage.substr(0, size));
    }
    // The missing piece grows by about a third each time: 1, 2, 3, 5, 7, 10, 14 bytes and so on,
    // to half of the volume. Opening may write here, so Check gets false even for a closed one.
    for (size_t missing = 1; missing < sound.size() / 2 && !HasFailure(); missing += 1 + missing / 3) {
      SCOPED_TRACE(testing::Message() << "without the last " << missing << ", closed: " << isClosed);
      size_t end = sound.size() - missing;
      volume.Check(sound.substr(0, end), end, sound.size(), false);
    }
    // Spoils one field at a time in every fifth block. Only the file of that block is let off, so
    // a wrong number, length or place must not harm the files elsewhere.
    for (size_t start = volume.kFirst; start < sound.size() && !HasFailure(); start += 5 * volume.kBlock) {
      for (size_t field : {0, 4, 8}) check("a number", start + field, std::string("\0\0\7\7", 4));
      for (size_t field : {12, 20}) {
        for (double value : {0.0, 40.0, 2048.0, 5000.5, 1e300}) {
          char bytes[8];
          StoreBig<double>(bytes, value);
          check("a length or place", start + field, std::string(bytes, 8));
        }
      }
    }
  }
}

// Each number that tells where something is, wrong. All healthy files must be there, whatever is done next.
TEST(VHFSVolume, AWrongNumberHidesNothingElse) {
  FileLog log;
  VHFSVolume::Create(std::make_unique<LoggedFile>(log));
  auto volume = Open(log);
  volume->Create(kRoot, "dir", "fold"_type);
  uint32_t dir = volume->Find(kRoot, "dir");
  volume->Create(kRoot, "text", "TEXT"_type);
  volume->Create(dir, "in", "fold"_type);
  volume->Create(dir, "a", "TEXT"_type);
  volume->Create(dir, "b", "TEXT"_type);
  volume->Create(volume->Find(dir, "in"), "c", "TEXT"_type);
  // Numbers are given in the order of creation, so these are text, in, a, b and c. One of them is
  // a folder, therefore the results aren't checked.
  for (uint32_t number = dir + 1; number <= dir + 5; ++number)
    Write(*volume, number, "contents " + std::to_string(number));
  volume.reset();
  // Finds the first block that has the number and answers the place 28 bytes into it. The search
  // has no end of its own, so the number must exist.
  auto placeOf = [&](uint32_t number) {  // of its record
    for (size_t at = DamagedVolume::kFirst;; at += DamagedVolume::kBlock)
      if (LoadBig<uint32_t>(&log.contents[at + 4]) == number) return at + 28;
  };
  uint32_t text = dir + 1, in = dir + 2, a = dir + 3, b = dir + 4, c = dir + 5, nobody = dir + 6, far = 0x07070707;
  struct {
    const char* what;
    size_t place;
    std::vector<uint32_t> values;
  } cases[] = {{"the folder's type", placeOf(dir) + 8, {0, "TEXT"_type}},
               {"the folder's folder", placeOf(dir) + 12, {0, text, in, a, nobody, far}},
               {"how many it lists", placeOf(dir) + 256, {0, 1, 2, 4, far}},
               {"what it lists first", placeOf(dir) + 260, {0, kRoot, dir, text, b, c, nobody, far}},
               {"the root's type", placeOf(kRoot) + 8, {0, "TEXT"_type}},
               {"how many the root lists", placeOf(kRoot) + 256, {0, 1, 3, far}},
               {"a file's folder", placeOf(a) + 12, {0, text, in, b, nobody, far}}};
  for (const auto& [what, place, values] : cases) {
    for (uint32_t value : values) {
      SCOPED_TRACE(testing::Message() << what << " is " << value);
      FileLog damaged{.contents = log.contents};
      StoreBig<uint32_t>(&damaged.contents[place], value);
      std::string killed;
      auto check = [&](const char* when) {
        Tree tree;
        ReadTree(*volume, kRoot, "", tree);
        std::set<std::string> found;
        for (const auto& [path, contents] : tree) found.insert(contents);
        for (uint32_t number : {text, a, b, c})
          EXPECT_TRUE(found.contains("contents " + std::to_string(number))) << number << " is lost " << when;
        EXPECT_TRUE(volume->canWrite());
        TakeAlerts();  // that a list is longer than its folder
      };
      volume = Open(damaged);
      ASSERT_TRUE(volume);
      check("at once");
      EXPECT_TRUE(damaged.changes.empty());
      volume = Open(damaged);
      EXPECT_EQ(volume->Create(kRoot, "new", "TEXT"_type), kNoFileError);  // nobody has looked
      check("after a change");
      // Copied while the volume is still open, these are the bytes that a killed program would
      // leave. The log itself goes on to a regular close.
      killed = damaged.contents;
      volume.reset();
      volume = Open(damaged);
      check("when it was closed");
      FileLog left{.contents = killed};
      volume = Open(left);
      check("after a crash");
      // The variable outlives this round's logs, so the volume has to let go of them here.
      volume.reset();
    }
  }
}

// A page of the disk went to the wrong place. While the volume is open its map isn't valid, but still tells the right
// one of two blocks that begin the same file.
TEST(VHFSVolume, ACopyOfAFilesBeginIsNotTheFile) {
  FileLog log;
  VHFSVolume::Create(std::make_unique<LoggedFile>(log));
  auto volume = Open(log);
  for (int i = 0; i < 20; ++i) {
    volume->Create(kRoot, std::to_string(i), "TEXT"_type);
    Write(*volume, volume->Find(kRoot, std::to_string(i)), std::string(700, static_cast<char>('a' + i)));
  }
  volume.reset();
  // The two pages are 8192 bytes apart, eight whole blocks, so the copied blocks lie exactly where
  // blocks begin and look as genuine as their originals.
  log.contents.replace(4096, 4096, std::string(log.contents, 12288, 4096));
  volume = Open(log);
  EXPECT_EQ(volume->Create(kRoot, "new", "TEXT"_type), kNoFileError);
  FileLog left{.contents = log.contents};
  volume = Open(left);
  for (int i = 8; i < 20; ++i)
    EXPECT_EQ(Read(*volume, volume->Find(kRoot, std::to_string(i))), std::string(700, static_cast<char>('a' + i))) << i;
}

// Whoever is killed while he mends a volume leaves one that can be mended.
TEST(VHFSVolume, MendingCanBreakOff) {
  DamagedVolume volume(false);
  std::string left = volume.sound.substr(0, volume.sound.size() - 700);
  left.replace(8192, 4096, std::string(4096, '\0'));
  FileLog log{.contents = left};
  ASSERT_TRUE(Open(log));
  EXPECT_GT(log.changes.size(), 5u);
  for (size_t cut = 0; cut <= log.changes.size(); ++cut) {
    SCOPED_TRACE(cut);
    std::string half = left;
    for (size_t i = 0; i < cut; ++i) FileLog::Apply(log.changes[i], half);
    // Opening mends the volume too, so it works on a copy, and Check below still starts from the
    // half mended bytes.
    FileLog again{.contents = half};
    EXPECT_TRUE(Open(again)->canWrite());
    volume.Check(half, 8192, 12288 + 1024, false);
  }
}

TEST(VHFSVolume, IsReadWhileAnotherProgramWrites) {
  Clock::Test clock;
  FileLog log;
  VHFSVolume::Create(std::make_unique<LoggedFile>(log));
  auto writer = Open(log);
  auto write = [&](const char* name, const std::string& contents) {
    writer->Create(kRoot, name, "TEXT"_type);
    EXPECT_TRUE(Write(*writer, writer->Find(kRoot, name), contents));
  };
  std::string old(300'000, 'o'), other(300'000, 'x');
  write("a", old);
  write("b", old);
  auto reader = VHFSVolume::Open(std::make_unique<LoggedFile>(log), false);
  auto stream = reader->OpenFile(reader->Find(kRoot, "a"));
  std::string got(1000, '\0');
  EXPECT_TRUE(stream->ReadData(got.data(), 1000, nullptr));
  writer->Delete(writer->Find(kRoot, "a"));
  write("c", other);  // where "a" was
  // This is the rest of the 300'000 bytes after the first 1000. Their place belongs to "c" by now,
  // so the read must fail, and no byte of the new file may get into the buffer.
  got.assign(299'000, '\0');
  EXPECT_FALSE(stream->ReadData(got.data(), 299'000, nullptr));
  EXPECT_EQ(got.find('x'), std::string::npos);

  Tree tree;
  // The reader isn't opened again. It has to notice by itself what the writer has done, here and
  // after the changes below.
  ReadTree(*reader, kRoot, "", tree);
  EXPECT_EQ(tree, (Tree{{"b", old}, {"c", other}}));
  write("a", "again");
  EXPECT_EQ(Read(*reader, reader->Find(kRoot, "A")), "again");
  writer->Move(writer->Find(kRoot, "c"), kRoot, "b", true);
  EXPECT_EQ(Read(*reader, reader->Find(kRoot, "b")), other);
  EXPECT_EQ(reader->ChildrenOf(kRoot).size(), 2u);
}

TEST(VHFSVolume, ACrashLosesNothingThatWasClosed) {
  for (uint32_t seed = 0; seed < 3; ++seed) {
    Worker worker(seed);
    for (int i = 0; i < 60; ++i) worker.Work();
    std::mt19937 random(seed);
    size_t first = 0, last = 0;  // states around the cut
    for (size_t cut = worker.states[0].changes; cut <= worker.log.changes.size(); ++cut) {
      while (worker.states[last].changes < cut) ++last;
      for (bool isPowerOn : {true, false}) {
        // A killed program loses no write that it has made. When the power fails, only what was
        // flushed before the cut is sure to be there.
        size_t sure = isPowerOn ? cut : worker.log.FlushedBefore(cut);
        if (sure < worker.states[0].changes) continue;
        // The states around the cut: last is the first one with at least cut changes, first the
        // latest with no more than sure. With states at 10, 14 and 20 changes, a cut at 17 gives
        // 14 and 20; if only 12 are sure, first goes back to 10. The check above keeps it from
        // running past the beginning.
        for (first = last; worker.states[first].changes > sure;) --first;
        FileLog left;
        left.contents = isPowerOn ? worker.log.After(cut) : worker.log.AfterPowerCut(cut, random);
        SCOPED_TRACE(testing::Message() << "seed " << seed << ", " << cut << " changes, power on: " << isPowerOn);
        auto volume = Open(left);
        ASSERT_TRUE(volume);
        volume->Create(kRoot, "new", "TEXT"_type);  // takes what is free
        EXPECT_TRUE(Write(*volume, volume->Find(kRoot, "new"), std::string(20'000, 'n')));
        // The second look is at the volume as it was stored, so an error that the open one hides
        // in memory comes out.
        for (int opening = 0; opening < 2; ++opening) {
          Tree found;
          ReadTree(*volume, kRoot, "", found);
          ExpectWhatStayed(found, worker.states, first, last);
          volume.reset();
          volume = Open(left);
          ASSERT_TRUE(volume);
        }
        ExtendAllIn(*volume, kRoot);
        EXPECT_TRUE(DeleteAllIn(*volume, kRoot));
        if (testing::Test::HasFailure()) return;
      }
    }
  }
}
}  // namespace qz
