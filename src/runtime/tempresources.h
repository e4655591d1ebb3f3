// A scratch resource file: while it is the current one, resources made at run time don't go to the application's own.
// It begins empty and is deleted at shutdown.
#pragma once

namespace qz {
// Makes it the current resource file, and first creates it where there is none; or the application's file again.
// Without a place for it the application's file stays current.
void UseTempResFile(bool use = true);
bool CurrentlyUsingTempResFile();
bool HaveTempResFile();
void ShutdownTemporaryResources();
}  // namespace qz
