#include "runtime/fileresources.h"

#include <gtest/gtest.h>

namespace qz {
namespace {
TEST(FileResources, AreLookedUpWithinTheFile) {
  FILE* file = tmpfile();
  //                    two of them   the first     the second: behind the end
  fwrite("........\0\0\0\2\0\0\0\1\0\0\0\x20.data", 1, 25, file);
  fflush(file);
  EXPECT_EQ(FindInTable(fileno(file), 8, 1), 21u);
  for (int32_t index : {0, 2, 3, -1}) EXPECT_FALSE(FindInTable(fileno(file), 8, index)) << index;
  EXPECT_FALSE(FindInTable(fileno(file), 24, 1));
  EXPECT_FALSE(FindFileResource(1));
  fclose(file);
}
}  // namespace
}  // namespace qz
