// What the base class does for items of any kind, here for some that are nothing but memory.
#include "files/FolderItemImp/FolderItemImp.h"

#include <gtest/gtest.h>

#include <map>

#include "files/FileIO/MemoryStreams.h"
#include "support/TestFolder.h"

namespace qz {
namespace {
struct Node {
  std::map<std::string, std::shared_ptr<Node>> children;
  bool isFolder = false, isProtected = false;
  std::string contents;
};

class MemoryItem : public FolderItemImp {
 public:
  explicit MemoryItem(std::shared_ptr<Node> root) : names_{"/"}, root_(std::move(root)) {}
  FolderItemRef Clone() const override { return FolderItemRef(new MemoryItem(*this)); }
  bool IsVirtual() const override { return true; }
  bool Exists() override { return Find() != nullptr; }
  bool IsDirectory() override { return Find() && Find()->isFolder; }
  string GetName() override { return string(names_.back(), kUTF8); }
  FolderItemRef GetParent() override {
    if (names_.size() == 1) return nullptr;
    auto parent = std::make_unique<MemoryItem>(*this);
    parent->names_.pop_back();
    return parent;
  }
  int32_t GetChildCount() override { return static_cast<int32_t>(Find()->children.size()); }
  FolderItemRef GetChildByIndex(int32_t index, int32_t) override {
    return GetChildByName(string(std::next(Find()->children.begin(), index)->first, kUTF8), 0);
  }
  FolderItemRef GetChildByName(const string& name, int32_t) override {
    auto child = std::make_unique<MemoryItem>(*this);
    child->names_.emplace_back(name.Bytes());
    return child;
  }
  std::unique_ptr<RandomAccessMechanism> OpenFile(bool, bool) override {
    if (!Find() || Find()->isFolder) return nullptr;
    auto stream = std::make_unique<FilePtr>();
    stream->Open(Find()->contents);
    return stream;
  }
  std::unique_ptr<RandomAccessMechanism> CreateFile(const string&) override {
    Around().children[names_.back()] = std::make_shared<Node>();
    return std::make_unique<Writer>(Find());
  }
  bool DeleteFile() override {
    if (!Find() || Find()->isProtected || !Find()->children.empty()) return !(lastErrorCode = kFileInUseError);
    return Around().children.erase(names_.back()) > 0;
  }
  std::shared_ptr<Node> Find() { return names_.size() == 1 ? root_ : Find(names_.size()); }

 private:
  struct Writer : FilePtr {
    explicit Writer(std::shared_ptr<Node> node) : node(std::move(node)) {}
    bool WriteData(const void* bytes, uint32_t count) override {
      node->contents.append(static_cast<const char*>(bytes), count);
      return node->contents != "unwritable" || Fail(1);
    }
    std::shared_ptr<Node> node;
  };
  std::shared_ptr<Node> Find(size_t depth) {
    std::shared_ptr<Node> found = root_;
    for (size_t i = 1; found && i < depth; ++i) {
      auto child = found->children.find(names_[i]);
      found = child == found->children.end() ? nullptr : child->second;
    }
    return found;
  }
  Node& Around() { return *Find(names_.size() - 1); }

  std::vector<std::string> names_;  // from the root on
  std::shared_ptr<Node> root_;
};

std::shared_ptr<Node> Folder(std::map<std::string, std::shared_ptr<Node>> children) {
  return std::make_shared<Node>(Node{std::move(children), true, false, {}});
}
std::shared_ptr<Node> File(std::string contents, bool isProtected = false) {
  return std::make_shared<Node>(Node{{}, false, isProtected, std::move(contents)});
}
}  // namespace

TEST(FolderItemImp, URLsNameAllFolders) {
  MemoryItem root(Folder({{"a b", Folder({{"~", File("")}})}}));
  FolderItemRef folder = root.GetChildByName("a b", 0);
  EXPECT_EQ(folder->GetURL().Bytes(), "file:///a%20b/");
  EXPECT_EQ(folder->GetChildByName("~", 0)->GetURL().Bytes(), "file:///a%20b/%7E");
}

TEST(FolderItemImp, CopiesBetweenKinds) {
  TestFolder disk;
  std::string contents(200'000, 'x');
  MemoryItem root(Folder({{"file", File(contents)}, {"empty", File("")}, {"bad", File("unwritable")}}));
  FolderItemRef folder = FolderItemImp::NewFromSystemPath(disk.path());
  EXPECT_TRUE(root.GetChildByName("file", 0)->CopyFileTo(*folder));
  EXPECT_EQ(disk.Read("file"), contents);
  EXPECT_TRUE(root.GetChildByName("empty", 0)->MoveFileTo(*folder));
  EXPECT_EQ(root.GetChildCount(), 2);

  FolderItemRef file = folder->GetChildByName("file", 0);
  EXPECT_FALSE(file->CopyFileTo(root));  // the name is taken
  EXPECT_EQ(file->lastErrorCode, kInvalidNameError);
  EXPECT_TRUE(file->MoveFileTo(*root.GetChildByName("new", 0)));
  EXPECT_EQ(root.Find()->children["new"]->contents, contents);
  EXPECT_EQ(disk.Count(), 1);

  FolderItemRef bad = root.GetChildByName("bad", 0);
  EXPECT_FALSE(bad->MoveFileTo(*root.GetChildByName("half", 0)));
  EXPECT_TRUE(bad->MoveFileTo(*bad));
  EXPECT_TRUE(bad->Exists());
  EXPECT_EQ(root.GetChildCount(), 3);
}

TEST(FolderItemImp, DeleteFolderGoesOnAfterAFailure) {
  MemoryItem root(Folder({{"f", Folder({{"a", File("")}, {"b", File("", true)}, {"c", Folder({{"d", File("")}})}})}}));
  FolderItemRef folder = root.GetChildByName("f", 0);
  EXPECT_FALSE(folder->DeleteFolder());
  EXPECT_EQ(folder->lastErrorCode, kFileInUseError);
  EXPECT_EQ(folder->GetChildCount(), 1);
  EXPECT_FALSE(folder->GetChildByName("b", 0)->DeleteFolder());
  root.Find()->children["f"]->children["b"]->isProtected = false;
  EXPECT_TRUE(folder->DeleteFolder());
  EXPECT_EQ(root.GetChildCount(), 0);
}

TEST(FolderItemImp, IsWriteableLeavesNoTrace) {
  MemoryItem root(Folder({{"$$TestFile$$", File("a")}, {"$$TestFile$$0", File("b")}}));
  EXPECT_TRUE(root.IsWriteable());
  EXPECT_TRUE(root.GetChildByName("new", 0)->IsWriteable());
  EXPECT_TRUE(root.GetChildByName("$$TestFile$$", 0)->IsWriteable());
  EXPECT_EQ(root.GetChildCount(), 2);
  EXPECT_EQ(root.Find()->children["$$TestFile$$"]->contents, "a");
}
}  // namespace qz
