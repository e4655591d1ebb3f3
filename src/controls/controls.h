// Controls, as far as start-up and shutdown ask for them.
#pragma once

namespace qz {
void CreateControlClasses();  // registers the built-in ones
void AppearanceSetup();       // finds out how native controls look
void AppearanceShutdown();
}  // namespace qz
