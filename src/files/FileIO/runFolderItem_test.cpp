/*
 * Drives the runtime's folder items, and the plug-in records made from them, against real files,
 * and checks both what the calls return and what ends up on disk. Apart from the temporary-item
 * and special-folder tests, each test makes its files in a TestFolder of its own. The helpers
 * settle ownership: an Object keeps a returned reference, get() lends it to a call, and Take and
 * the pointer form of NameOf use one up. Failure shows in four ways that the tests keep apart: a
 * nil result, an error number on the item, an alert, or an exception, whose class name Caught
 * returns.
 */
#include "qzruntime/files/FileIO/runFolderItem.h"

#include <gtest/gtest.h>
#include <sys/stat.h>
#include <sys/xattr.h>

#include "files/FileIO/FSSpecs.h"
#include "files/FolderItem.h"
#include "files/FolderItemImp/FolderItemImp.h"
#include "platform/files.h"
#include "platform/process.h"
#include "qzruntime/files/FileIO/BinaryStream.h"
#include "qzruntime/files/FileIO/FolderItemSpecs.h"
#include "qzruntime/files/FileIO/Permissions.h"
#include "qzruntime/files/FileIO/SpecialFolder.h"
#include "qzruntime/files/FileIO/TextStreams.h"
#include "qzruntime/files/FileIO/fileTypes.h"
#include "qzruntime/values/DateImp/DateCommon.h"
#include "runtime/ObjectModel/ExceptionClasses.h"
#include "runtime/ObjectModel/ObjectDefinitionConverter.h"
#include "support/Alerts.h"
#include "support/Caught.h"
#include "support/Subclass.h"
#include "support/TestFolder.h"

namespace qz {
namespace {
using std::filesystem::exists;

// In At(path).get() the item lives only until the end of the full expression, so keep the Object
// in a variable when the item is needed again, for instance to read its last error.
Object At(const std::string& path) { return Object::Adopt(NewFolderItem(path)); }
// Uses up the reference it is given. The bytes are copied into the result before the adopted
// string goes away.
std::string Take(stringStorage* text) { return std::string(string::Adopt(text).Bytes()); }
// "Nil" means there is no object, while an empty result means an object without a name. Tests rely
// on the difference.
std::string NameOf(const Object& item) { return item ? Take(fileNameGetter(item.get(), 0)) : "Nil"; }
// Takes over the reference, so pass only a fresh result. Passing item.get() of a living Object
// would release a reference that the Object still holds.
std::string NameOf(RuntimeObject* owned) { return NameOf(Object::Adopt(owned)); }
struct Text : string {  // for one call
  using string::string;
  // Lends the storage and keeps ownership, so the pointer is good until the temporary ends with
  // the full expression around the call.
  operator stringStorage*() const { return storage(); }
};
int32_t ErrorOf(const Object& item) { return FolderItemGetLastError(item.get(), 0); }

RuntimeClass* Photo() {  // as an application declares it: Class Photo Inherits FolderItem
  // The static makes the class once. Tests compare class pointers, so a second Subclass call would
  // break them.
  static RuntimeClass* const photo = Subclass("Photo", FolderItemClass());
  return photo;
}

// Runs each row through both lookups and the constructor, which must agree on what a valid path is
// but report a bad one differently: the lookups return nil, the constructor raises.
TEST(FolderItem, FindsPathsOfEachType) {
  TestFolder folder;
  folder.Write("a b", "");
  // Type 0 takes colon-separated paths, 1 shell paths with escapes, 2 URLs, and 3 is no type at
  // all. The "new" row shows that a file needn't exist to get an item. The row with an embedded
  // zero states its length, 3, as the literal would otherwise end after "a".
  struct {
    std::string path;
    int32_t type;
    std::string_view want;
  } cases[] = {{Take(fileAbsolutePathGetter(At(folder / "a b").get(), 0)), 0, "a b"},
               {folder / "a\\ b", 1, "a b"},
               {"file://" + folder / "a%20b", 2, "a b"},
               {"file://" + folder / "new", 2, "new"},
               {folder / "a b", 3, "Nil"},
               {"no such volume:a:b", 0, "Nil"},
               {{"a\0b", 3}, 0, "Nil"},
               {"file://host/a", 2, "Nil"}};
  for (auto& each : cases) {
    string path(each.path, kUTF8);
    EXPECT_EQ(NameOf(RuntimeGetFolderItem(path.storage(), each.type)), each.want) << each.path;
    EXPECT_EQ(NameOf(RuntimeGetTrueFolderItem(path.storage(), each.type)), each.want) << each.path;
    // A new object for each row, so that a failed constructor can't be hidden by what an earlier
    // row left in it.
    auto item = Object::Adopt(CreateInstance(FolderItemClass()));
    EXPECT_EQ(Caught([&] { FolderItemPathCtor(item.get(), path.storage(), each.type); }),
              each.want == "Nil" ? "UnsupportedFormatException" : "");
    // After a failed constructor the object itself is still there, so its name is empty and not
    // "Nil".
    EXPECT_EQ(NameOf(item), each.want == "Nil" ? "" : each.want);
  }
  // A relative shell path is the exception among the lookups: it raises where other bad paths give
  // nil.
  EXPECT_EQ(Caught([] { RuntimeGetFolderItem(Text("a/b"), 1); }), "UnsupportedFormatException");
}

TEST(FolderItem, ShowsWhatIsAroundItInItsOwnClass) {
  TestFolder folder;
  folder.Write("one", "");
  folder.Write("two", "");
  auto item = Object::Adopt(RuntimeNewObject(Photo()));
  // The instance is a Photo, but the item it copies is a plain FolderItem, so the classes checked
  // below can only come from the instance.
  FolderItemCopyCtor(item.get(), At(folder.path()).get());
  ASSERT_EQ(fileCountGetter(item.get(), 0), 2);
  EXPECT_EQ(NameOf(FolderItemItem(item.get(), 1)), "one");
  // Positions count from 1, so with two files 0 and 3 lie just outside. INT32_MIN is there because
  // subtracting 1 from it before the range check would overflow.
  for (int32_t index : {0, 3, -1, INT32_MIN}) EXPECT_FALSE(FolderItemItem(item.get(), index)) << index;
  // The list holds raw references, one from each way to reach another item: by position, by name
  // (of a file that doesn't exist), upwards, and by folder code.
  for (RuntimeObject* found : {FolderItemItem(item.get(), 2), FolderChild(item.get(), Text("new")),
                               folderParentGetter(item.get(), 0), folderFindFolder(item.get(), "temp"_type)}) {
    ASSERT_TRUE(found);
    EXPECT_EQ(RuntimeClassOf(found), Photo());
    // No Object owns these, so the loop has to release them itself.
    RuntimeUnlockObject(found);
  }
}

TEST(FolderItem, FollowsAliasesUnlessAskedForThem) {
  TestFolder folder;
  // Write makes the target first and returns its path for the link. By name "alias" comes before
  // "target", which is why position 1 below is the alias.
  std::filesystem::create_symlink(folder.Write("target", "12345"), folder / "alias");
  Object item = At(folder.path());
  RuntimeObject* self = item.get();
  EXPECT_EQ(NameOf(FolderChild(self, Text("alias"))), "target");
  EXPECT_EQ(NameOf(FolderTrueChild(self, Text("alias"))), "alias");
  EXPECT_EQ(NameOf(FolderItemItem(self, 1)), "target");
  EXPECT_EQ(NameOf(FolderItemTrueItem(self, 1)), "alias");
  // The path has to come from the true item, since the ordinary one would already give the
  // target's path. Both lookups then start from the same text and differ only in whether they
  // follow it.
  string path = string::Adopt(fileAbsolutePathGetter(Object::Adopt(FolderItemTrueItem(self, 1)).get(), 0));
  EXPECT_EQ(NameOf(RuntimeGetFolderItem(path.storage(), 0)), "target");
  EXPECT_EQ(NameOf(RuntimeGetTrueFolderItem(path.storage(), 0)), "alias");
}

TEST(FolderItem, IsFoundAgainAfterItWasRenamed) {
  TestFolder folder;
  Object item = At(folder.Write("before", "")), parent = At(folder.path());
  // Taken before the rename, so the info can't contain the new name, and finding "after" takes
  // more than the stored name.
  string info = string::Adopt(FolderItemGetSaveInfo(item.get(), parent.get(), 0));
  fileNameSetter(item.get(), 0, Text("after"));
  EXPECT_TRUE(exists(folder / "after"));
  EXPECT_EQ(NameOf(RuntimeGetTrueFolderItem(info.storage(), 0)), "after");
  EXPECT_EQ(NameOf(FolderItemGetRelative(parent.get(), info.storage())), "after");
  // The info also works without a folder to start from.
  EXPECT_EQ(NameOf(FolderItemGetRelative(nullptr, info.storage())), "after");
}

TEST(FolderItem, TypesHaveFourLetters) {
  TestFolder folder;
  Object item = At(folder.Write("file", ""));
  // The order of the rows matters. "ab" is padded with spaces to four, "abcdef" is cut to "abcd",
  // and the empty text changes nothing, so the last row expects what the second one left.
  struct {
    const char *text, *want;
  } cases[] = {{"ab", "ab  "}, {"abcdef", "abcd"}, {"", "abcd"}};
  for (auto& each : cases) {
    fileMacTypeSetter(item.get(), 0, Text(each.text));
    fileMacCreatorSetter(item.get(), 0, Text(each.text));
    EXPECT_EQ(Take(fileMacTypeGetter(item.get(), 0)), each.want);
    EXPECT_EQ(Take(fileMacCreatorGetter(item.get(), 0)), each.want);
  }
}

TEST(FolderItem, TellsDates) {
  TestFolder folder;
  Object item = At(folder.Write("file", ""));
  auto date = Object::Adopt(folderGetModified(item.get(), 0));
  // 3e9 is more than 2147483647, so a total squeezed into a signed 32-bit number on its way to the
  // file and back would show.
  dateTotalSecondsSetter(date.get(), 0, 3e9);
  folderSetModified(item.get(), 0, date.get());
  folderSetCreation(item.get(), 0, date.get());
  // Setting nil must leave the date alone. It comes after the real date so that the check below
  // would notice a change.
  folderSetModified(item.get(), 0, nullptr);
  EXPECT_EQ(dateTotalSecondsGetter(Object::Adopt(folderGetModified(item.get(), 0)).get(), 0), 3e9);
  EXPECT_EQ(dateTotalSecondsGetter(Object::Adopt(folderGetCreation(item.get(), 0)).get(), 0), 3e9);
}

TEST(FolderItem, AppendsAndCreatesOnlyWhatIsMissing) {
  TestFolder folder;
  // Tells whether a stream could be opened. Nothing closes it explicitly: its last reference goes
  // when the lambda returns, and the reads below expect the text in the file by then.
  auto append = [&](const std::string& name) {
    auto stream = Object::Adopt(FolderItemAppendTextFile(At(folder / name).get()));
    if (stream) TextOutputStreamWrite(stream.get(), Text("end"));
    return bool(stream);
  };
  folder.Write("old", "begin ");
  folder.Write("locked", "begin ");
  fileLockedSetter(At(folder / "locked").get(), 0, true);
  std::filesystem::create_directory(folder / "folder");
  EXPECT_TRUE(append("old"));
  EXPECT_TRUE(append("new"));
  EXPECT_FALSE(append("locked"));
  EXPECT_FALSE(append("folder"));  // can't be opened either, but isn't missing
  EXPECT_EQ(folder.Read("old"), "begin end");
  EXPECT_EQ(folder.Read("new"), "end");
  EXPECT_TRUE(std::filesystem::is_directory(folder / "folder"));
  // Kept in a variable because the error is stored on the item that was asked. A second At for the
  // same path would be another object.
  Object locked = At(folder / "locked");
  EXPECT_FALSE(FolderItemCreateTextFile(locked.get()));
  EXPECT_EQ(ErrorOf(locked), kAccessDeniedError);
  EXPECT_FALSE(FolderItemCreateBinaryFile(locked.get(), Text("text")));
  // Creating replaces contents, so this shows that the refused calls didn't empty the file first.
  EXPECT_EQ(folder.Read("locked"), "begin ");
}

TEST(FolderItem, SeveralWritersShareALog) {
  TestFolder folder;
  Object log = At(folder.Write("log", "0"));
  // Both streams are open before anything is written, when the file is one byte long. If each kept
  // its own position, "2" would land at offset 1, on top of "1". The expected "01234" needs every
  // write to go to the current end.
  Object writers[] = {Object::Adopt(FolderItemAppendTextFile(log.get())),
                      Object::Adopt(FolderItemAppendTextFile(log.get()))};
  for (const char* text : {"1", "2", "3", "4"}) {
    // The digit's character code picks the writer: '1' is 49 and gives 1, '2' is 50 and gives 0,
    // so the two take turns.
    TextOutputStreamWrite(writers[*text % 2].get(), Text(text));
    // Without a flush after each text, buffering could change the order in the file.
    TextOutputStreamFlush(writers[*text % 2].get());
  }
  EXPECT_EQ(folder.Read("log"), "01234");
}

TEST(FolderItem, ReadsAndReplacesFiles) {
  TestFolder folder;
  Object item = At(folder.Write("file", "12345"));
  // Not every file system keeps extended attributes. Where setting one fails, the later check
  // expects -1 instead of the 3 bytes of "red".
  bool hasTags = setxattr((folder / "file").c_str(), "user.tags", "red", 3, 0) == 0;
  EXPECT_EQ(fileSizeGetter(item.get(), 0), 5u);
  auto reading = Object::Adopt(FolderItemOpenBinaryFile(item.get(), false));
  // Asking for 9 bytes of a 5-byte file gives the 5 there are.
  EXPECT_EQ(Take(BinaryStreamRead(reading.get(), 9, nullptr)), "12345");
  BinaryStreamClose(reading.get());
  // Creating over an existing file drops the old contents, so the result is "new" and not "new45",
  // but attributes set by others survive.
  auto writing = Object::Adopt(FolderItemCreateBinaryFile(item.get(), Text("text")));
  BinaryStreamWrite(writing.get(), Text("new"));
  BinaryStreamClose(writing.get());
  EXPECT_EQ(folder.Read("file"), "new");
  EXPECT_EQ(getxattr((folder / "file").c_str(), "user.tags", nullptr, 0), hasTags ? 3 : -1) << "the user's own stay";
  EXPECT_EQ(Take(fileMacTypeGetter(item.get(), 0)), "TEXT");
  auto lines = Object::Adopt(FolderItemOpenTextFile(item.get()));
  EXPECT_EQ(Take(TextInputStreamReadLine(lines.get(), nullptr)), "new");
  EXPECT_FALSE(FolderItemOpenTextFile(At(folder / "missing").get()));
}

TEST(FolderItem, CreatesResourcesBesideTheData) {
  TestFolder folder;
  // Links the name "sheet" to the type "calc", which the file created below must then carry. The
  // registration outlives the test's objects, hence the matching call at the end.
  RuntimeRegisterFileType(Text("sheet"), nullptr, string("calc").storage(), nullptr);
  Object item = At(folder.Write("file", "data")), missing = At(folder / "new");
  EXPECT_FALSE(folderOpenResourceFork(item.get()));
  EXPECT_FALSE(folderCreateResourceFork(item.get(), Text("text")));  // isn't registered
  // The adopted result is a temporary, so this reference is released before the next line opens
  // the same fork.
  EXPECT_TRUE(Object::Adopt(folderCreateResourceFork(item.get(), Text("sheet"))));
  EXPECT_TRUE(Object::Adopt(folderOpenResourceFork(item.get())));
  EXPECT_TRUE(Object::Adopt(folderCreateResourceFork(missing.get(), Text("sheet"))));
  EXPECT_EQ(folder.Read("file"), "data");
  EXPECT_EQ(Take(fileMacTypeGetter(missing.get(), 0)), "calc");
  RuntimeDeregisterFileType(Text("sheet"));
}

TEST(FolderItem, CopiesMovesAndDeletes) {
  TestFolder folder;
  Object item = At(folder.Write("file", "1")), target = At(folder / "folder"), copy = At(folder / "copy");
  FolderItemCreateAsFolder(target.get());
  FolderItemCopyFileTo(item.get(), copy.get());
  // The second copy finds the name taken and must fail rather than overwrite. The error lands on
  // the source item, not on the destination.
  FolderItemCopyFileTo(item.get(), copy.get());
  EXPECT_EQ(ErrorOf(item), kInvalidNameError);
  // Moving onto an existing folder puts the file inside it under its own name, hence "folder/file"
  // below. The success also clears the error left by the copy.
  FolderItemMoveFileTo(item.get(), target.get());
  EXPECT_EQ(ErrorOf(item), 0);
  FolderItemDelete(copy.get());
  // The folder now holds the moved file, so deleting it has to fail and leave the contents alone.
  FolderItemDelete(target.get());
  EXPECT_NE(ErrorOf(target), 0);
  EXPECT_EQ(folder.Count(), 1);
  EXPECT_EQ(folder.Read("folder/file"), "1");
  EXPECT_EQ(Caught([&] { FolderItemCopyFileTo(item.get(), nullptr); }), "NilObjectException");
  EXPECT_EQ(Caught([&] { FolderItemMoveFileTo(item.get(), nullptr); }), "NilObjectException");
}

TEST(FolderItem, WithoutAnImplementationReadsAsNothing) {
  // CreateInstance runs no FolderItem constructor, so the object has no mImp. Getters answer with
  // empty values and no alert, actions raise an alert and carry on, and the calls at the end
  // throw.
  auto item = Object::Adopt(CreateInstance(FolderItemClass()));
  TestFolder folder;
  Object other = At(folder.Write("file", ""));
  EXPECT_EQ(Take(fileMacTypeGetter(item.get(), 0)) + NameOf(item), "");
  EXPECT_FALSE(folderGetCreation(item.get(), 0));
  EXPECT_EQ(ErrorOf(item), 0);
  EXPECT_TRUE(TakeAlerts().empty());
  fileNameSetter(item.get(), 0, Text("new"));
  FolderItemDelete(item.get());
  FolderItemCopyFileTo(other.get(), item.get());
  // The list was empty just before the three actions, so it holds one alert for each, in the order
  // of the calls. The last names the destination because the source, other, is complete.
  auto alerts = TakeAlerts();
  ASSERT_EQ(alerts.size(), 3u);
  EXPECT_NE(alerts[0].find("entry->mImp"), std::string::npos);
  EXPECT_NE(alerts[2].find("destination->mImp"), std::string::npos);
  EXPECT_EQ(Caught([&] { FolderItemSetLastError(item.get(), 0, 1); }), "NilObjectException");
  EXPECT_EQ(Caught([&] { FolderItemCopyCtor(item.get(), item.get()); }), "NilObjectException");
  EXPECT_EQ(Caught([&] { FolderItemGetRelative(item.get(), nullptr); }), "NilObjectException");
}

TEST(FolderItem, TemporaryOnesAreNew) {
  // Both are held before either is deleted. Otherwise the second could rightly get the first one's
  // name again.
  Object one = Object::Adopt(getTemporaryFolderItem()), two = Object::Adopt(getTemporaryFolderItem());
  EXPECT_TRUE(NameOf(one).starts_with("Temp"));
  EXPECT_NE(NameOf(one), NameOf(two));
  // std::ref keeps the list from copying the Objects. These files lie outside any TestFolder, so
  // the test has to delete them itself.
  for (Object& each : {std::ref(one), std::ref(two)}) {
    EXPECT_TRUE(fileExistsGetter(each.get(), 0));
    FolderItemDelete(each.get());
  }
}

// ---- For plug-ins ----

TEST(FolderItemSpecs, NameTheSameFile) {
  TestFolder folder;
  // The name field of a classic FSSpec holds at most 63 bytes, so a name of 200 can't fit there
  // whole, yet must come back complete.
  std::string longName(200, 'n');
  for (const std::string& name : {std::string("short"), longName}) {
    Object item = At(folder.Write(name, ""));
    FSSpec specification;
    ASSERT_TRUE(KOVAFSSpecFromFolderItem(&specification, item.get()));
    EXPECT_EQ(NameOf(FolderItemFromFSSpec(&specification)), name);
  }
  EXPECT_FALSE(FolderItemFromFSSpec(nullptr));
  FSSpec untouched{};
  EXPECT_FALSE(KOVAFSSpecFromFolderItem(&untouched, nullptr));
  // A living object of the wrong class: the functions have to check the class before they treat it
  // as a folder item.
  auto other = Object::Adopt(CreateInstance(PermissionsClass()));  // plug-ins pass any object
  EXPECT_FALSE(KOVAFSSpecFromFolderItem(&untouched, other.get()));
  EXPECT_FALSE(KOVApathFromFolderItem(other.get()));
}

TEST(FolderItemSpecs, FindParents) {
  TestFolder folder;
  FSSpec item, parent, own;
  ASSERT_TRUE(KOVAFSSpecFromFolderItem(&item, At(folder / "new").get()));
  ASSERT_TRUE(KOVAFSSpecFromFolderItem(&own, At(folder.path()).get()));
  EXPECT_EQ(GetFSParent(&item, &parent), 0);
  // Compares whole records, so two ways to the same folder must fill every byte alike, unused ones
  // included.
  EXPECT_EQ(memcmp(&parent, &own, sizeof own), 0);
  // Input and output are the same record here, so GetFSParent must finish reading before it
  // writes. The call that fails at the top must leave the record as it was, because the next check
  // uses it as the volume. The limit turns an endless climb into a failure.
  for (int depth = 0; GetFSParent(&parent, &parent) == 0; ++depth) ASSERT_LT(depth, 100);
  EXPECT_EQ(NameOf(FolderItemFromFSSpec(&parent)), NameOf(getVolume(0)));
  EXPECT_EQ(GetFSParent(&parent, &item), -43);
  EXPECT_EQ(GetFSParent(nullptr, &item), -50);
}

TEST(FolderItemSpecs, PathsOfBytesFollowAliases) {
  TestFolder folder;
  std::filesystem::create_symlink(folder.Write("targ\xC3\xA9t", ""), folder / "alias");
  // A folder's path ends with its separator, so a name can be appended directly.
  std::string top = Take(KOVApathFromFolderItem(At(folder.path()).get()));
  EXPECT_EQ(NameOf(FolderItemFromPath((top + "alias").c_str())), "targ\xC3\xA9t");
  EXPECT_FALSE(FolderItemFromPath("no such volume:a"));
}

TEST(FolderItemSpecs, ReferencesNameWhatExists) {
  TestFolder folder;
  FSRef reference, parent;
  HFSUniStr255 name;
  ASSERT_TRUE(KOVAFSRefFromFolderItem(At(folder.path()).get(), &parent, nullptr));
  Object missing = At(folder / "n\xC3\xA9w");
  EXPECT_FALSE(KOVAFSRefFromFolderItem(missing.get(), &reference, nullptr));
  // An FSRef can only stand for something that exists. For a missing item the reference is its
  // parent's and the name is handed over separately; without a place for the name, the call above
  // has to fail.
  ASSERT_TRUE(KOVAFSRefFromFolderItem(missing.get(), &reference, &name));
  EXPECT_EQ(memcmp(&reference, &parent, sizeof parent), 0);
  // Counted in UTF-16 units: the name is 4 bytes in UTF-8 but 3 units here, with the accented
  // letter as the single unit 0xE9.
  EXPECT_EQ(name.length, 3);
  EXPECT_EQ(name.unicode[1], 0xE9);
  EXPECT_EQ(NameOf(KOVAFolderItemFromParentFSRef(&reference, &name)), "n\xC3\xA9w");
  EXPECT_FALSE(KOVAFSRefFromFolderItem(nullptr, &reference, &name));
}

TEST(FolderItemSpecs, PathsFitTheirBuffer) {
  TestFolder folder;
  char buffer[1025];
  // A guard just past the 1024 bytes a path may use. It must still be there after the path that
  // was too long.
  buffer[1024] = '!';
  std::string path = folder.path();
  // Each pass goes 100 bytes deeper, and the loop ends after the first path that doesn't fit, so
  // both outcomes are tested.
  for (bool fits = true; fits; path += "/" + std::string(99, 'x')) {
    std::filesystem::create_directory(path);
    Object item = At(path);
    std::string want = Take(KOVApathFromFolderItem(item.get()));
    // The ending zero needs a byte too, so 1023 bytes is the longest path that fits.
    fits = want.size() < 1024;
    EXPECT_EQ(KOVAPathFromFolderItem(buffer, item.get()), fits);
    if (fits) {
      EXPECT_EQ(buffer, want);
    }
  }
  EXPECT_EQ(buffer[1024], '!');
  EXPECT_FALSE(KOVAPathFromFolderItem(buffer, nullptr));
}

// ---- The classes beside it ----

TEST(Permissions, AreBitsOfTheMode) {
  TestFolder folder;
  Object item = At(folder.Write("file", "")), permissions = Object::Adopt(CreateInstance(PermissionsClass()));
  PermissionsCtor(permissions.get(), 0644);
  // Looks the bit up through the class's own property table, so a wrong name or parameter there
  // fails as well as a wrong getter. An unknown name is reported and not just read as false.
  auto get = [&](std::string_view name) {
    for (const InstanceVariable& each : PermissionsClass()->properties)
      if (each.name == name) return PermissionsGetter(permissions.get(), each.parameter) != 0;
    ADD_FAILURE() << name;
    return false;
  };
  EXPECT_TRUE(get("OwnerRead") && get("OwnerWrite") && get("GroupRead") && get("OthersRead"));
  EXPECT_FALSE(get("OwnerExecute") || get("GroupWrite") || get("OthersWrite") || get("StickyBit"));
  // One call can change several bits: 0644 with 0100 set is 0744, and clearing 0044 leaves 0700.
  PermissionsSetter(permissions.get(), 0100, true);
  PermissionsSetter(permissions.get(), 0044, false);
  FolderItemSetPermissionsClass(item.get(), permissions.get());
  EXPECT_EQ(FolderItemGetPermissions(item.get()), 0700);
  EXPECT_EQ(Caught([&] { FolderItemSetPermissionsClass(item.get(), nullptr); }), "NilObjectException");
}

TEST(SpecialFolder, HasNamesAndCodes) {
  auto folders = Object::Adopt(systemGetSpecialFoldersClass());
  auto path = [](RuntimeObject* owned) { return Take(FileShellPathGetter(Object::Adopt(owned).get(), 0)); };
  EXPECT_EQ(path(GetSpecialFolder(folders.get(), 1034)), "/etc");
  std::string preferences = path(GetSpecialFolder(folders.get(), 1006));
  // Needed first, since the comparisons below would also hold if every way gave an empty path.
  EXPECT_NE(preferences, "");
  EXPECT_EQ(path(GetSpecialFolderFromCode(folders.get(), Text("pref"))), preferences);
  EXPECT_EQ(path(getPreferencesFolder()), preferences);
  EXPECT_FALSE(GetSpecialFolderFromCode(folders.get(), nullptr));
  EXPECT_FALSE(GetSpecialFolder(folders.get(), 1027));
}

TEST(SpecialFolder, VolumesBeginWithTheSystems) {
  int32_t count = getVolumeCount();
  ASSERT_GE(count, 1);
  EXPECT_EQ(Take(FileShellPathGetter(Object::Adopt(getVolume(0)).get(), 0)), "/");
  // Volumes count from 0, unlike the items of a folder, so the count itself is the first number
  // out of range.
  EXPECT_FALSE(getVolume(count));
  EXPECT_FALSE(getVolume(-1));
}

TEST(FolderItemSpecs, AnswerPathsAndBytes) {
  TestFolder folder;
  FSSpec file, own, missing;
  ASSERT_TRUE(KOVAFSSpecFromFolderItem(&file, At(folder.Write("ten", "0123456789")).get()));
  ASSERT_TRUE(KOVAFSSpecFromFolderItem(&own, At(folder.path()).get()));
  ASSERT_TRUE(KOVAFSSpecFromFolderItem(&missing, At(folder / "missing").get()));
  const std::string top = Take(KOVApathFromFolderItem(At(folder.path()).get()));
  // Detach leaves the reference to path, so the first call has an old value to replace. The
  // failing call for the missing file sets path to nil, so none is left to release at the end.
  stringStorage* path = string("before").Detach();
  EXPECT_EQ(GetFullPath(&file, &path), 0);
  EXPECT_EQ(std::string(Bytes(path)), top + "ten");
  EXPECT_EQ(GetFullPath(&own, &path), 0);
  EXPECT_EQ(std::string(Bytes(path)), top);
  EXPECT_EQ(GetFullPath(&missing, &path), -43);
  EXPECT_EQ(path, nullptr);
  EXPECT_EQ(GetFullPath(nullptr, &path), -50);

  // 7 gives "789". 10 is the very end and still gives a handle, with no bytes in it, while 11
  // gives none.
  for (int32_t offset : {0, 7, 10}) {
    DataHandle* data = ReadFileIntoHandle(&file, offset);
    ASSERT_TRUE(data) << offset;
    EXPECT_EQ(std::string(static_cast<char*>(data->bytes), static_cast<size_t>(data->length)),
              std::string("0123456789").substr(static_cast<size_t>(offset)));
    // The caller owns two blocks. The bytes go first, as their address is stored in the other.
    free(data->bytes);
    free(data);
  }
  EXPECT_FALSE(ReadFileIntoHandle(&file, 11));
  EXPECT_FALSE(ReadFileIntoHandle(&file, -1));
  EXPECT_FALSE(ReadFileIntoHandle(&own, 0));
  EXPECT_FALSE(ReadFileIntoHandle(&missing, 0));

  // The bytes are only read, which makes the cast on a literal acceptable. The broken handle
  // claims 3 bytes but has none.
  const DataHandle made{const_cast<char*>("new"), 3}, broken{nullptr, 3};
  EXPECT_TRUE(WriteHandleToFile(&file, "Lgr2"_type, "TEXT"_type, 0, &made));
  // These refused calls come after the good one and pass zeros as codes, so the size, creator and
  // type checked below also show that they changed nothing.
  EXPECT_FALSE(WriteHandleToFile(&file, 0, 0, 0, &broken) || WriteHandleToFile(&file, 0, 0, 0, nullptr) ||
               WriteHandleToFile(&own, 0, 0, 0, &made));
  const std::string where = PathOf(file).value();
  EXPECT_EQ(std::filesystem::file_size(where), 3u);
  EXPECT_EQ(ReadAttributes(where).creator, "Lgr2"_type);
  EXPECT_EQ(ReadAttributes(where).type, "TEXT"_type);
  EXPECT_EQ(PathOf(*GetAppFSSpec()), ExecutablePath());
}
}  // namespace
}  // namespace qz
