// What the language's Speak has queued.
#pragma once

namespace qz {
void ForgetSpeech();  // silences the text that is being spoken, too
}
