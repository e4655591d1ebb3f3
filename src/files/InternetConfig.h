// The system's settings for the Internet.
#pragma once

namespace qz {
void shutdownInternetConfig();
}
