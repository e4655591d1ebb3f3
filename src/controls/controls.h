// Controls, as far as start-up and shutdown ask for them.
#pragma once

namespace qz {
void AppearanceSetup();  // finds out how native controls look
void AppearanceShutdown();
}  // namespace qz
