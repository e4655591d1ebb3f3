#include "qzruntime/application/globals.h"

#include "application/RuntimeMain.h"
#include "platform/toolbox/Gestalt.h"
#include "strings/KOVAstring.h"

using qz::operator""_type;

const int32_t gMacSystemVersion = *qz::Gestalt("sysv"_type);
const uint8_t gMacOSXAndUp = gMacSystemVersion >= 0x1000;
const uint8_t gUseCarbonFocusHandling = 0;
const uint8_t gAquaMenus = *qz::Gestalt("menu"_type) >> 1 & 1;
const RGBColor gColors[6] = {{65000, 65000, 65000}, {52428, 52428, 65535}, {60948, 60948, 65535},
                             {39336, 39336, 52428}, {45000, 45000, 55000}, {55000, 55000, 65000}};
int32_t gDrawOSXTextCoreGraphics = gAquaMenus;
FontStructure gSmallDialogFont;
stringStorage* gEllipsis;

namespace qz {
void InitGlobals() {
  gSmallDialogFont = {string("System").Detach(), 0, 0, 0, 11};
  gEllipsis = string("\u2026", kUTF8).Detach();
}
}  // namespace qz
