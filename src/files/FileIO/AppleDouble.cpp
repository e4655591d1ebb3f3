// All numbers have their highest byte first.
//
//   offset  bytes
//       0   4      00051607
//       4   4      the version, 00020000
//       8  16      zeros
//      24   2      the number of entries, then for each
//       0   4      what it holds: 2 the resource fork, 9 Finder information
//       4   4      where it begins
//       8   4      its length
#include "files/FileIO/AppleDouble.h"

#include <algorithm>
#include <vector>

#include "platform/ByteOrder.h"

namespace qz {
namespace {
using namespace std::string_view_literals;

constexpr std::string_view kMagic = "\0\5\x16\7\0\2\0\0"sv;
constexpr size_t kHeader = 26, kEntrySize = 12;
constexpr uint32_t kResourceFork = 2;

// As other systems begin one: they expect both entries.
constexpr std::string_view kNewFile =
    "\0\5\x16\7\0\2\0\0\0\0\0\0\0\0\0\0\0\0\0\0\0\0\0\0"
    "\0\2"
    "\0\0\0\x09\0\0\0\x32\0\0\0\x20"
    "\0\0\0\x02\0\0\0\x52\0\0\0\0"
    "\0\0\0\0\0\0\0\0\0\0\0\0\0\0\0\0\0\0\0\0\0\0\0\0\0\0\0\0\0\0\0\0"sv;

struct Entry {
  uint32_t id, offset, length;
};

std::optional<std::vector<Entry>> ReadEntries(std::string_view file) {
  if (file.size() < kHeader || !IsAppleDouble(file)) return {};
  std::vector<Entry> entries(LoadBig<uint16_t>(file.data() + 24));
  if (file.size() < kHeader + kEntrySize * entries.size()) return {};
  const char* from = file.data() + kHeader;
  for (Entry& each : entries) {
    each = {LoadBig<uint32_t>(from), LoadBig<uint32_t>(from + 4), LoadBig<uint32_t>(from + 8)};
    if (each.offset > file.size() || each.length > file.size() - each.offset) return {};
    from += kEntrySize;
  }
  return entries;
}

auto FindIn(std::vector<Entry>& entries) {
  return std::ranges::find(entries, kResourceFork, [](const Entry& each) { return each.id; });
}
}  // namespace

bool IsAppleDouble(std::string_view beginning) { return beginning.starts_with(kMagic); }

std::optional<std::string_view> FindResourceFork(std::string_view file) {
  auto entries = ReadEntries(file);
  if (!entries) return {};
  auto fork = FindIn(*entries);
  if (fork == entries->end() || !fork->length) return {};
  return file.substr(fork->offset, fork->length);
}

std::optional<std::string> ReplaceResourceFork(std::string_view file, std::string_view fork) {
  std::string changed(file.empty() ? kNewFile : file);
  auto entries = ReadEntries(changed);
  if (!entries) return {};
  auto entry = FindIn(*entries);
  if (entry == entries->end()) {  // then everything moves to make room for one
    if (entries->size() == UINT16_MAX) return {};
    changed.insert(kHeader + kEntrySize * entries->size(), kEntrySize, '\0');
    for (Entry& each : *entries) each.offset += kEntrySize;
    entry = entries->insert(entries->end(), {kResourceFork, 0, 0});
  }

  // In its old place, unless another entry lies behind it.
  size_t end = kHeader + kEntrySize * entries->size();
  for (const Entry& each : *entries)
    if (&each != &*entry) end = std::max(end, size_t{each.offset} + each.length);
  changed.resize(std::max<size_t>(entry->offset, end));
  if (changed.size() + fork.size() > UINT32_MAX) return {};
  *entry = {kResourceFork, static_cast<uint32_t>(changed.size()), static_cast<uint32_t>(fork.size())};

  StoreBig<uint16_t>(&changed[24], static_cast<uint16_t>(entries->size()));
  char* to = &changed[kHeader];
  for (const Entry& each : *entries) {
    StoreBig<uint32_t>(to, each.id);
    StoreBig<uint32_t>(to + 4, each.offset);
    StoreBig<uint32_t>(to + 8, each.length);
    to += kEntrySize;
  }
  changed += fork;
  return changed;
}
}  // namespace qz
