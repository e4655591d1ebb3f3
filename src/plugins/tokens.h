// See the public header.
#pragma once
#include "qzruntime/plugins/tokens.h"

namespace qz {
enum Keyword : int32_t {
  kSub = 258,
  kFunction = 259,
  kAs = 261,
  kInteger = 262,
  kString = 270,
  kSingle = 277,
  kDouble = 278,
  kByRef = 289,
  kBoolean = 290,
  kColor = 302,
  kByVal = 307,
  kConst = 309,  // reads as kByVal
  kExtends = 334,
  kAssigns = 335,
  kObject = 342
};

bool WasAnyTokenCut();  // since start_parse: it is longer than tokenbuf
}  // namespace qz
