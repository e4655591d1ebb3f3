// Copying a file, walking a folder and deleting a tree, beside the system's tools. In the folder for temporary files.
#include <cstdio>
#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <string>
#include <vector>

#include "bench.h"
#include "files/FolderItem.h"
#include "qzruntime/files/FileIO/runFolderItem.h"
#include "runtime/ObjectModel/RuntimeObjectFoundation.h"
#include "runtime/memory.h"
#include "strings/KOVAstring.h"

namespace {
namespace fs = std::filesystem;

// Copying, walking, renaming and deleting are timed on real files below one new folder. BenchFiles
// makes that folder, passes it to the three benchmarks in turn and removes it with whatever they
// left. Work that uses up its input, such as deleting, goes to MeasurePrepared with a step that
// sets the input up again. The helper here wraps a path as a folder item that releases itself.
qz::Object At(const fs::path& path) { return qz::Object::Adopt(qz::NewFolderItem(path.string())); }

void BenchCopying(const fs::path& top) {
  fs::path from = top / "from", to = top / "to";
  std::string megabyte(1 << 20, 'x');
  std::ofstream file(from, std::ios::binary);
  for (int i = 0; i < 1000; ++i) file << megabyte;
  // Closing writes out what the stream still holds, so both copies start from the complete file of
  // 1000 MiB.
  file.close();

  qz::Object source = At(from), target = At(to);
  // Without this a later copy would find the target of an earlier one.
  auto makeRoom = [&] { fs::remove(to); };
  double ours = MeasurePrepared(makeRoom, [&] { FolderItemCopyFileTo(source.get(), target.get()); });
  std::string command = "cp " + from.string() + " " + to.string();
  // system() goes through a shell, so starting the shell and cp is part of this time.
  double theirs = MeasurePrepared(makeRoom, [&] { Keep(system(command.c_str())); });
  Report("CopyFileTo, 1 GB", ours, "cp", theirs);
  fs::remove(from);
  fs::remove(to);
}

constexpr int kFolders = 10, kFilesInEach = 1000;
void MakeFiles(const fs::path& folder, int count) {
  fs::create_directory(folder);
  // The stream is a temporary, so each file is closed before the next is opened.
  for (int i = 0; i < count; ++i) std::ofstream(folder / ("file " + std::to_string(i))) << i;
}

void ForgetFolders() {  // what was read before must not help
  size_t budget = qz::PurgeBudget();
  qz::SetPurgeBudget(0);
  // The old budget is put back at once, so the work that follows runs under the usual one.
  qz::SetPurgeBudget(budget);
}

void BenchWalking(const fs::path& top) {
  constexpr int kChildren = kFolders * kFilesInEach;
  MakeFiles(top / "wide", kChildren);
  qz::Object folder = At(top / "wide");
  auto walk = [&] {
    for (int32_t i = 1; i <= kChildren; ++i) RuntimeUnlockObject(FolderItemItem(folder.get(), i));
  };
  auto iterate = [&] {
    for (const fs::directory_entry& each : fs::directory_iterator(top / "wide")) Keep(each.path());
  };
  Report("Item, each of 10,000 files", MeasurePrepared(ForgetFolders, walk), "std::directory_iterator",
         Measure(iterate, 1));

  int round = 0;
  // round goes up after every renaming on either side, so no new name meets an existing one. Round
  // 0 gives 0 to 9999 and round 1 gives 10000 to 19999.
  auto newName = [&](int32_t i) { return std::to_string(round * kChildren + i); };
  auto rename = [&] {
    std::vector<qz::Object> files;
    for (int32_t i = 1; i <= kChildren; ++i) files.push_back(qz::Object::Adopt(FolderItemItem(folder.get(), i)));
    for (int32_t i = 0; i < kChildren; ++i) fileNameSetter(files[i].get(), 0, qz::string(newName(i).c_str()).storage());
    ++round;
  };
  auto renameTheirs = [&] {
    // The paths are collected first, because the standard leaves open whether a directory_iterator
    // sees changes made while it runs.
    std::vector<fs::path> files;
    for (const fs::directory_entry& each : fs::directory_iterator(top / "wide")) files.push_back(each.path());
    for (int32_t i = 0; i < kChildren; ++i) fs::rename(files[i], top / "wide" / newName(i));
    ++round;
  };
  double ours = MeasurePrepared(ForgetFolders, rename);
  Report("Name, each of 10,000 files", ours, "std::rename", Measure(renameTheirs, 1));
}

void Delete(RuntimeObject* item) {  // as an application does it: the language deletes no full folder
  std::vector<RuntimeObject*> children(static_cast<size_t>(fileCountGetter(item, 0)));
  // Items count from 1. They are all fetched before the first is deleted, as deleting would shift
  // the numbers of the rest.
  for (size_t i = 0; i < children.size(); ++i) children[i] = FolderItemTrueItem(item, static_cast<int32_t>(i) + 1);
  for (RuntimeObject* child : children) {
    Delete(child);
    RuntimeUnlockObject(child);
  }
  // By now the children are gone, so a folder is empty when its own turn comes.
  FolderItemDelete(item);
}
void BenchDeleting(const fs::path& top) {
  fs::path tree = top / "tree";
  auto makeTree = [&] {
    fs::create_directory(tree);
    for (int i = 0; i < kFolders; ++i) MakeFiles(tree / std::to_string(i), kFilesInEach);
  };
  qz::Object item = At(tree);
  double one = MeasurePrepared(makeTree, [&] { Delete(item.get()); });
  double whole = MeasurePrepared(makeTree, [&] { qz::ImpOf(item.get())->DeleteFolder(); });
  double theirs = MeasurePrepared(makeTree, [&] { fs::remove_all(tree); });
  Report("Delete, each of 10,000 files", one, "std::remove_all", theirs);
  Report("DeleteFolder, with 10,000 files", whole, "std::remove_all", theirs);
}
}  // namespace

void BenchFiles() {
  // mkdtemp replaces the six X in place, so the text must be writable, and afterwards it holds the
  // real path.
  std::string top = (fs::temp_directory_path() / "qzbench-XXXXXX").string();
  if (!mkdtemp(top.data())) return perror("mkdtemp");
  BenchCopying(top);
  BenchWalking(top);
  BenchDeleting(top);
  fs::remove_all(top);
}
