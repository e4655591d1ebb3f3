// The language's PrinterSetup: paper, orientation, scaling and resolution of what is printed.
#pragma once
#include "platform/toolbox/Printing.h"
#include "runtime/ObjectModel/ObjectDefinition.h"

namespace qz {
ObjectDefinition* PrinterSetupClass();
PageFormat FormatOf(RuntimeObject* setup);  // as it is now
}  // namespace qz
