/* What an application asks of its user's desktop. */
#pragma once
#include "qzruntime/abi.h"

QZ_EXPORT void RuntimeBeep(void);

/* Opens it with the user's application for it. Only texts that begin with a scheme ("https:") are opened. */
QZ_EXPORT void GlobalShowURL(stringStorage* url);
QZ_EXPORT void LaunchURL(stringStorage* url);
