// The desktop's session. Before it ends, its manager asks each program to save: a request to quit ("aevt" "quit"), as
// from a signal. An application that refuses keeps the user logged in. Nothing else is kept for the next session.
#pragma once

namespace qz {
// Where there is such a manager (SESSION_MANAGER), as soon as it answers. `hasConsented`: the application, to quit.
void JoinSession(bool (*hasConsented)());
void FollowSession();  // the event queue asks for it
void LeaveSession();   // when everything is saved: the session waits for it, and then ends the X server
// The session goes on after all, while the application still asks its user whether it may quit: whatever the answer is,
// it stays.
bool IsQuitWithdrawn();
}  // namespace qz
