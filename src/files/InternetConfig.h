// The system's settings for the Internet, and what the main loop does for files.
#pragma once

namespace qz {
void shutdownInternetConfig();
void FileSystemYield();  // what files have put off
}  // namespace qz
