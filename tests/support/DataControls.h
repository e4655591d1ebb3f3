// A DataControl that only notes what it is told.
#pragma once
#include <string>

#include "database/DataControl.h"

// "+4 !" for a control that was bound as that kind and filled; "-4 " for one that was let go.
inline std::string toldDataControls;
