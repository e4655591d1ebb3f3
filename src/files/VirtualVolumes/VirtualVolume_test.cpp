/*
 * Works with volumes as a program in the language does, through the exported functions for items,
 * streams and dates, on real files in a test folder. The small helpers adopt the references that
 * those functions return, so a volume closes when the last Object that leads to it is released.
 * That is why many tests empty root and volume first: only then is the file really closed, and
 * opening it reads what was stored.
 */
#include "qzruntime/files/VirtualVolumes/VirtualVolume.h"

#include <fcntl.h>
#include <gtest/gtest.h>
#include <sys/file.h>
#include <sys/resource.h>

#include "application/RuntimeMain.h"
#include "files/FileIO/ResourceForks.h"
#include "files/FolderItem.h"
#include "qzruntime/files/FileIO/BinaryStream.h"
#include "qzruntime/files/FileIO/ResourceForks.h"
#include "qzruntime/files/FileIO/runFolderItem.h"
#include "qzruntime/values/DateImp/DateCommon.h"
#include "runtime/ObjectModel/RuntimeObjectFoundation.h"
#include "runtime/shutdown.h"
#include "support/InChild.h"
#include "support/TestFolder.h"

namespace qz {
namespace {
Object At(const std::string& path) { return Object::Adopt(NewFolderItem(path)); }
Object Create(const Object& file) { return Object::Adopt(FolderItemCreateVirtualVolume(file.get())); }
Object Open(const Object& file) { return Object::Adopt(FolderItemOpenAsVirtualVolume(file.get())); }
Object Root(const Object& volume) { return Object::Adopt(VirtVolRootGetter(volume.get(), 0)); }
// The item is only a place with a name; nothing needs to exist there yet.
Object Child(const Object& folder, std::string_view name) {
  return Object::Adopt(FolderTrueChild(folder.get(), string(name, kUTF8).storage()));
}
Object NewFolder(const Object& folder, std::string_view name) {
  Object made = Child(folder, name);
  FolderItemCreateAsFolder(made.get());
  return made;
}
std::string Take(stringStorage* text) { return std::string(string::Adopt(text).Bytes()); }
std::string PathOf(const Object& item) { return Take(fileAbsolutePathGetter(item.get(), 0)); }
int32_t ErrorOf(const Object& item) { return FolderItemGetLastError(item.get(), 0); }
bool Exists(const Object& item) { return fileExistsGetter(item.get(), 0); }

// The file stays open as long as the caller keeps the result. A call that ignores it closes the
// stream at the end of its statement.
Object Write(const Object& file, std::string_view bytes) {  // answers the open stream
  auto stream = Object::Adopt(FolderItemCreateBinaryFile(file.get(), nullptr));
  BinaryStreamWrite(stream.get(), string(bytes, kUTF8).storage());
  return stream;
}
std::string Read(const Object& file) {
  auto stream = Object::Adopt(FolderItemOpenBinaryFile(file.get(), false));
  return stream ? Take(BinaryStreamRead(stream.get(), 1'000'000, nullptr)) : "Nil";
}

class VirtualVolume : public testing::Test {
 protected:
  TestFolder folder;
  // Each member needs the one before it, so their order counts. They go in reverse, which releases
  // the volume before its folder.
  Object file = At(folder / "volume"), volume = Create(file), root = Root(volume);
};
}  // namespace

TEST_F(VirtualVolume, ItemsArePlacesInFolders) {
  EXPECT_EQ(PathOf(root), "/");
  EXPECT_FALSE(folderParentGetter(root.get(), 0));
  // The item for "Docs" is made before the folder is. It must find it nevertheless, as items look
  // their place up when they are asked.
  Object docs = Child(root, "Docs"), text = Child(NewFolder(root, "Docs"), "Grün.txt");
  EXPECT_TRUE(fileDirectoryGetter(docs.get(), 0));
  EXPECT_EQ(PathOf(text), "//Docs/Grün.txt");
  EXPECT_EQ(PathOf(Object::Adopt(folderParentGetter(text.get(), 0))), "//Docs");
  EXPECT_EQ(PathOf(Object::Adopt(folderParentGetter(docs.get(), 0))), "/");
  EXPECT_EQ(ErrorOf(NewFolder(root, "DOCS")), kInvalidNameError);

  EXPECT_FALSE(Exists(text));
  Write(text, "abc");
  // The ü is the same in both spellings; only the other letters change their case.
  EXPECT_EQ(Read(Child(docs, "GRüN.TXT")), "abc");
  EXPECT_EQ(Take(fileNameGetter(Object::Adopt(FolderItemItem(docs.get(), 1)).get(), 0)), "Grün.txt");
  EXPECT_EQ(fileSizeGetter(text.get(), 0), 3u);
  EXPECT_EQ(fileDirIDGetter(text.get(), 0), 3);

  auto created = Object::Adopt(folderGetCreation(text.get(), 0)),
       changed = Object::Adopt(folderGetModified(text.get(), 0));
  double before = dateTotalSecondsGetter(created.get(), 0);
  // Changes only the date object. The file gets the new time with the next line, and its creation
  // time must stay as it was.
  dateTotalSecondsSetter(changed.get(), 0, 1000);
  folderSetModified(text.get(), 0, changed.get());
  fileMacTypeSetter(text.get(), 0, string("TEXT").storage());
  EXPECT_EQ(dateTotalSecondsGetter(Object::Adopt(folderGetModified(text.get(), 0)).get(), 0), 1000);
  EXPECT_EQ(dateTotalSecondsGetter(Object::Adopt(folderGetCreation(text.get(), 0)).get(), 0), before);
  EXPECT_EQ(Take(fileMacTypeGetter(text.get(), 0)), "TEXT");
  EXPECT_EQ(Read(text), "abc");

  EXPECT_EQ(Object::Adopt(folderVirtVolGetter(text.get(), 0)).get(), volume.get());
  EXPECT_FALSE(folderVirtVolGetter(file.get(), 0));
}

TEST_F(VirtualVolume, KeepsTheNamesThatItTakes) {
  // A name has room for 223 bytes, so a "c" after 222 times "a" and a "b" is cut off. The ü takes
  // two bytes in UTF-8 and would be cut in half after the first, so all of it goes and 222 remain.
  std::string a222(222, 'a');
  struct {
    std::string name, stored;  // empty: refused
  } cases[] = {{a222 + "b", a222 + "b"},     {a222 + "bc", a222 + "b"},  {a222 + "ü", a222},
               {std::string("a\0b", 3), ""}, {std::string("\0", 1), ""}, {"", ""}};
  for (const auto& [name, stored] : cases) {
    Object item = Child(root, name);
    bool isMade = Object::Adopt(FolderItemCreateBinaryFile(item.get(), nullptr)).get();
    EXPECT_EQ(isMade, !stored.empty()) << name;
    EXPECT_EQ(ErrorOf(item), isMade ? 0 : kInvalidNameError);
    // Lets go of everything that holds the volume, so the name is then read from the file and not
    // from memory.
    root = volume = item = {};
    root = Root(volume = Open(file));
    EXPECT_EQ(Take(fileNameGetter(Object::Adopt(FolderItemItem(root.get(), 1)).get(), 0)), stored);  // or Nil's
    // The long name must lead to the shortened one too. This also empties the volume for the next
    // case.
    FolderItemDelete(Child(root, name).get());
    EXPECT_EQ(fileCountGetter(root.get(), 0), 0);
  }
}

TEST_F(VirtualVolume, ALongerFileHasItsRoom) {
  Object a = Child(root, "a");
  Write(a, "abc");
  auto stream = Object::Adopt(FolderItemOpenBinaryFile(a.get(), true));
  BinaryStreamSetLength(stream.get(), 0, 100'000);
  BinaryStreamSetPosition(stream.get(), 0, 99'999);
  BinaryStreamWrite(stream.get(), string("z").storage());
  EXPECT_FALSE(BinaryStreamHasError(stream.get()));
  stream = {};
  // The text has 3 bytes, the last one is "z", and the 99'996 between them must read as zeros.
  EXPECT_EQ(Read(a), "abc" + std::string(99'996, '\0') + "z");
}

TEST_F(VirtualVolume, GoesOnAfterTheDiskWasFull) {
  root = volume = {};
  // The limit on the size of files holds for a whole process, so it is set in a child.
  InChild([&] {
    rlimit limit{200'000, 200'000};
    setrlimit(RLIMIT_FSIZE, &limit);
    root = Root(Open(file));
    auto write = [&](const std::string& name) {
      Object stream = Write(Child(root, name), name);
      BinaryStreamClose(stream.get());
      return stream && !BinaryStreamHasError(stream.get());
    };
    // Closing is part of a write, as the lack of room may show only then. Each file takes at least
    // one block of 1024, and 200'000 bytes have room for 195 of them, so it must fail before 200.
    int count = 0;
    while (count < 1000 && write(std::to_string(count))) ++count;
    EXPECT_GT(count, 150);
    EXPECT_LT(count, 200);
    Object first = Child(root, "0");
    FolderItemDelete(first.get());
    EXPECT_EQ(ErrorOf(first), 0);
    EXPECT_TRUE(write("new"));
    root = {};
    root = Root(Open(file));
    // File "0" went and "new" came, so the count is the same. The file that found no room must not
    // have left an entry.
    EXPECT_EQ(fileCountGetter(root.get(), 0), count);
    for (int i = 1; i < count; ++i) EXPECT_EQ(Read(Child(root, std::to_string(i))), std::to_string(i));
    root = first = {};
  });
}

TEST_F(VirtualVolume, IsOpenOnce) {
  Write(Child(root, "a"), "abc");
  EXPECT_EQ(Open(At(folder / "volume")).get(), volume.get());
  // Another item for the same file. Creating a volume there would wipe the open one, so it is
  // refused and "a" must still be readable.
  Object again = At(folder / "volume");
  EXPECT_FALSE(Create(again));
  EXPECT_EQ(ErrorOf(again), kFileInUseError);
  EXPECT_EQ(Read(Child(root, "a")), "abc");
}

TEST_F(VirtualVolume, StaysOpenForItsStreams) {
  Object stream = Write(Child(root, "a"), "abc");
  root = volume = {};
  BinaryStreamWrite(stream.get(), string("def").storage());
  stream = {};
  EXPECT_EQ(Read(Child(Root(Open(file)), "a")), "abcdef");
}

TEST_F(VirtualVolume, IsReadWhileAnotherProgramWrites) {
  root = volume = {};
  std::string early = folder.Read("volume");
  Write(Child(Root(Open(file)), "a"), "abc");
  std::string late = folder.Read("volume");
  folder.Write("volume", early);
  // A flock belongs to the opened file, not to the process, so this second descriptor works like
  // another program. The volume can't get the file alone and is opened for reading only.
  int other = open((folder / "volume").c_str(), O_RDWR);
  ASSERT_EQ(flock(other, LOCK_EX), 0);
  root = Root(Open(file));
  Object a = Child(root, "a"), b = Child(root, "b");
  EXPECT_FALSE(Exists(a));
  // Stands for the other program's write. The open volume must see "a" now, without being opened
  // again.
  folder.Write("volume", late);
  EXPECT_EQ(Read(a), "abc");
  EXPECT_FALSE(FolderItemOpenBinaryFile(a.get(), true));
  EXPECT_EQ(ErrorOf(a), kAccessDeniedError);
  FolderItemDelete(a.get());
  EXPECT_EQ(ErrorOf(a), kAccessDeniedError);
  EXPECT_FALSE(FolderItemCreateBinaryFile(b.get(), nullptr));
  EXPECT_EQ(ErrorOf(b), kAccessDeniedError);
  for (const Object& each : {root, a, b}) EXPECT_FALSE(FolderItemIsCurrentlyWriteable(each.get(), 0));
  root = a = b = {};
  EXPECT_EQ(folder.Read("volume"), late);
  close(other);
}

TEST_F(VirtualVolume, IsNilWhereThereIsNone) {
  // Every write to /dev/full fails for lack of space, so not even an empty volume can be made
  // there.
  EXPECT_FALSE(Create(At("/dev/full")));
  EXPECT_FALSE(Open(At(folder / "none")));
  folder.Write("text", "VFSv, but no volume");
  EXPECT_FALSE(Open(At(folder / "text")));
  folder.Write("locked", "text");
  Object locked = At(folder / "locked");
  fileLockedSetter(locked.get(), 0, true);
  EXPECT_FALSE(Create(locked));
  EXPECT_EQ(folder.Read("locked"), "text");
}

TEST_F(VirtualVolume, MovesAndCopies) {
  Object one = Child(root, "one"), two = Child(root, "two"), sub = NewFolder(root, "sub"), disk = At(folder.path());
  Write(one, "1");
  Write(two, "2");
  // A copy never replaces a file, while the move onto the same place further down does.
  FolderItemCopyFileTo(one.get(), two.get());
  EXPECT_EQ(ErrorOf(one), kInvalidNameError);
  // Only the case differs, so this is a new name for the same file, and "one" still finds it.
  FolderItemMoveFileTo(one.get(), Child(root, "ONE").get());  // takes the new name
  EXPECT_EQ(Take(fileNameGetter(Object::Adopt(FolderItemItem(root.get(), 1)).get(), 0)), "ONE");
  FolderItemMoveFileTo(one.get(), two.get());
  EXPECT_EQ(ErrorOf(one), 0);
  EXPECT_FALSE(Exists(one));
  EXPECT_EQ(Read(two), "1");
  FolderItemMoveFileTo(two.get(), sub.get());
  Object inSub = Child(sub, "two");
  EXPECT_EQ(Read(inSub), "1");

  FolderItemMoveFileTo(sub.get(), disk.get());
  EXPECT_NE(ErrorOf(sub), 0);
  EXPECT_EQ(Read(inSub), "1");
  FolderItemMoveFileTo(sub.get(), sub.get());
  FolderItemMoveFileTo(sub.get(), Child(sub, "inner").get());
  EXPECT_EQ(ErrorOf(sub), kInvalidNameError);
  FolderItemDelete(sub.get());
  EXPECT_EQ(ErrorOf(sub), kFileInUseError);
  auto open = Object::Adopt(FolderItemOpenBinaryFile(inSub.get(), false));
  FolderItemMoveFileTo(inSub.get(), disk.get());
  EXPECT_EQ(ErrorOf(inSub), kFileInUseError);
  // A move to the disk is refused while the file is open, and must not leave a copy behind.
  EXPECT_FALSE(std::filesystem::exists(folder / "two"));
  open = {};
  FolderItemMoveFileTo(inSub.get(), disk.get());
  EXPECT_EQ(folder.Read("two"), "1");
  EXPECT_FALSE(Exists(inSub));
}

TEST_F(VirtualVolume, HasItsItemsInTheOrderOfAFolder) {
  Object disk = At(folder.path() + "/disk"), inVolume = NewFolder(root, "disk");
  FolderItemCreateAsFolder(disk.get());
  // Does the same to a folder on the disk and to one in the volume, so the real folder tells the
  // right order. Eight names less "a" leave seven; the first is compared and deleted in both until
  // none is left.
  for (const Object& each : {disk, inVolume}) {
    for (const char* name : {"backup 3", "Backup", "backup 1", "backup 4", "a", "backup 2", "é", "z"})
      Write(Child(each, name), name);
    FolderItemDelete(Child(each, "a").get());
  }
  auto nameOfFirst = [](const Object& item) {
    return Take(fileNameGetter(Object::Adopt(FolderItemItem(item.get(), 1)).get(), 0));
  };
  for (int count = 7; count > 0; --count) {
    EXPECT_EQ(fileCountGetter(inVolume.get(), 0), count);
    EXPECT_EQ(nameOfFirst(inVolume), nameOfFirst(disk));
    for (const Object& each : {disk, inVolume}) FolderItemDelete(Object::Adopt(FolderItemItem(each.get(), 1)).get());
  }
}

TEST_F(VirtualVolume, TakesNeitherFoldersNorResources) {
  std::filesystem::create_directory(folder / "sub");
  folder.Write("file", "text");
  Object file = At(folder / "file"), sub = At(folder / "sub");
  auto resources = Object::Adopt(CreateResourceFork(folder / "file"));
  resourceForkAddResource(resources.get(), string("data").storage(), string("TEXT").storage(), 1, nullptr);
  resourceForkClose(resources.get());
  // A volume takes neither a folder nor a resource fork, so a move, which deletes its source,
  // would lose something. It is refused, while a copy of the file may leave the resources out, as
  // the original keeps them.
  for (const Object& each : {file, sub}) {
    FolderItemMoveFileTo(each.get(), root.get());
    EXPECT_EQ(ErrorOf(each), kAccessDeniedError);
    EXPECT_TRUE(Exists(each));
  }
  EXPECT_EQ(fileCountGetter(root.get(), 0), 0);
  EXPECT_GT(fileRFSizeGetter(file.get(), 0), 0);
  FolderItemCopyFileTo(file.get(), root.get());
  EXPECT_EQ(Read(Child(root, "file")), "text");
}

TEST_F(VirtualVolume, NamesDontLeadOutOfAFolder) {
  std::filesystem::create_directory(folder / "inner");
  Object bad = Child(root, "::outside"), inner = At(folder / "inner");
  Write(bad, "1");
  // The volume takes this name, but on the disk it must not become a path. Only the volume and
  // "inner" may be in the folder afterwards.
  FolderItemCopyFileTo(bad.get(), inner.get());
  EXPECT_EQ(ErrorOf(bad), kInvalidNameError);
  EXPECT_EQ(folder.Count(), 2);
}

TEST_F(VirtualVolume, LiesInAnother) {
  Object innerFile = Child(root, "inner"), inner = Create(innerFile);
  ASSERT_TRUE(inner);
  // The name is written differently but leads to the same file number in the same open volume, so
  // it gives the same object.
  EXPECT_EQ(Open(Child(root, "INNER")).get(), inner.get());
  std::string big(300'000, 'x');
  Write(Child(Root(inner), "a"), big);
  FolderItemDelete(innerFile.get());
  EXPECT_EQ(ErrorOf(innerFile), kFileInUseError);
  inner = innerFile = root = volume = {};
  EXPECT_EQ(Read(Child(Root(Open(Child(Root(Open(file)), "inner"))), "a")), big);
}

TEST_F(VirtualVolume, HasAllWhenTheProgramEnds) {
  root = volume = {};
  // Detach gives the references away without releasing them, so the stream and the volume are
  // still open when the program ends. Shutdown alone has to store the text, and the parent then
  // reads it from the file.
  InChild([&] {
    Object open = Root(Open(file));
    (void)Write(Child(open, "a"), "abc").Detach();
    (void)open.Detach();
    Shutdown();
  });
  EXPECT_EQ(Read(Child(Root(Open(file)), "a")), "abc");
}
}  // namespace qz
