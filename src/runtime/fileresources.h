// The numbered resources that the compiler appends to the application's own file: movies, sounds, databases.
//
// The resource 'MTRf' 128 says where they are: a 32-bit offset in the file. There lies
//
//   offset  0   how many there are
//           4   for each the offset of its data, counted from behind this table
//
// all big-endian.
#pragma once
#include <cstdint>
#include <optional>

namespace qz {
struct FileResource {
  int descriptor;  // of the application's file, open for reading as long as the process runs
  uint64_t offset;
};
std::optional<FileResource> FindFileResource(int32_t index);  // from 1

std::optional<uint64_t> FindInTable(int descriptor, uint32_t table, int32_t index);  // the same in any file
}  // namespace qz
