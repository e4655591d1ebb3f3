// Printing, as far as the shutdown asks for it.
#pragma once

namespace qz {
void ShutdownPrinter();  // ends the job and the session
}
