// The language's NotePlayer.
#include "platform/sound/Notes.h"

#include <utility>

#include "controls/RuntimeControl.h"
#include "qzruntime/controls/RuntimeControl.h"
#include "qzruntime/system/sound.h"
#include "system/sound.h"

namespace qz {
namespace {
// The control stands first because the class derives from ControlClass(), so code that knows only
// controls finds its fields at the start of the object.
struct NotePlayer {
  RuntimeControl control;
  NoteChannel* channel;  // owned
  int32_t instrument;    // 0, until one is chosen
};
NotePlayer* Player(RuntimeObject* player) { return Instance<NotePlayer>(player); }
}  // namespace

ObjectDefinition* NotePlayerClass() {
  static ObjectDefinition* const definition = Define(
      {.name = "NotePlayer",
       .super = ControlClass(),
       .objectSize = sizeof(NotePlayer),
       .initializer = Code<RuntimeNotePlayerConstructor>(),
       .finalizer = Code<RuntimeNotePlayerDestructor>(),
       .properties = {Field<notePlayerInstrumentSetter>("Instrument As Integer", QZ_FIELD(NotePlayer, instrument))},
       .methods = {Method<notePlayerPlayNote>("PlayNote(pitch As Integer, velocity As Integer)")},
       .handlers = {Handler<NilCreatePane>(ControlHooks.CreatePane)}});
  return definition;
}

void NotePlayerTock() {}  // notes play by themselves

QZ_EXPORT void RuntimeNotePlayerConstructor(RuntimeObject* player) { Player(player)->channel = new NoteChannel; }
// Leaves null in place of the channel, so the setter and PlayNote, which both check for it, do
// nothing afterwards.
QZ_EXPORT void RuntimeNotePlayerDestructor(RuntimeObject* player) {
  delete std::exchange(Player(player)->channel, nullptr);
}
QZ_EXPORT void notePlayerInstrumentSetter(RuntimeObject* player, intptr_t, int32_t instrument) {
  // The exchange stores the new number and yields the old one, so the channel hears only of
  // changes: 5 after 0 reaches it, a second 5 doesn't.
  if (std::exchange(Player(player)->instrument, instrument) == instrument) return;
  // The number is stored by now, so the property reads back what was set even where there is no
  // channel.
  if (Player(player)->channel) Player(player)->channel->SetInstrument(instrument);
}
QZ_EXPORT void notePlayerPlayNote(RuntimeObject* player, int32_t pitch, int32_t velocity) {
  if (Player(player)->channel) Player(player)->channel->Play(pitch, velocity);
}
}  // namespace qz
