/*
 * Implements the Sound class and keeps the list of what is playing. An object owns a SoundImp with
 * its settings and data, while the list holds the voices, tied to a SoundImp only by its number.
 * Playing reads the data if needed, makes a voice, stops the previous one and adds the new one to
 * the list. Ended voices stay listed until SoundKeeper removes them, which also happens on every
 * play and stop.
 */
#include "system/sound.h"

#include <algorithm>
#include <utility>
#include <vector>

#include "platform/sound/Notes.h"
#include "platform/sound/SampledSound.h"
#include "qzruntime/system/sound.h"
#include "runtime/ObjectModel/ObjectDefinitionConverter.h"
#include "system/speech.h"

namespace qz {
namespace {
// ---- What plays. A sound goes on when its object has died ----

struct SoundPlayer {
  int32_t soundID;
  std::shared_ptr<Voice> voice;
};
std::vector<SoundPlayer>& SoundPlayers() {
  // Never destroyed, so the list is still there for code that runs while the process exits.
  static auto& players = *new std::vector<SoundPlayer>;
  return players;
}
Voice* FindVoice(int32_t soundID) {  // null: it doesn't play
  const auto found = std::ranges::find(SoundPlayers(), soundID, &SoundPlayer::soundID);
  return found == SoundPlayers().end() ? nullptr : found->voice.get();
}

void SoundStop(int32_t soundID) {
  if (Voice* voice = FindVoice(soundID)) voice->Stop();
  SoundKeeper();
}

// ---- One sound ----

class SoundImp {
 public:
  SoundImp() = default;
  // Leaves out id_, so the copy draws a new number. Playing or stopping a clone therefore doesn't
  // touch the voice of the original.
  SoundImp(const SoundImp& other)
      : resourceID(other.resourceID), data(other.data), pan_(other.pan_), volume_(other.volume_) {}
  SoundImp& operator=(const SoundImp&) = delete;

  // A sound has one voice at a time, so playing again starts over. The old voice stops even if no
  // new one could be made. The loudness is set before the start, so the voice doesn't begin with a
  // wrong one.
  void Play(bool isLooping) {
    LoadData();
    const std::shared_ptr<Voice> voice = NewVoice(data, isLooping);
    SoundStop(id_);
    if (!voice) return;
    SetLoudness(*voice);
    SoundPlayers().push_back({id_, voice});
    StartVoice(voice);
  }
  void Stop() { SoundStop(id_); }
  bool IsPlaying() const {
    const Voice* voice = FindVoice(id_);
    // A voice that has ended may still be in the list, so finding it isn't enough.
    return voice && !voice->HasEnded();
  }

  int32_t Pan() const { return pan_; }
  int32_t Volume() const { return volume_; }
  void SetPan(int32_t pan) { Set(pan_, std::clamp(pan, -100, 100)); }
  void SetVolume(int32_t volume) { Set(volume_, std::clamp(volume, 0, 100)); }

  int32_t resourceID = 0;  // 0: none
  SoundHandle data;        // null: not read yet, or there is none

 private:
  // Stores the value first, because SetLoudness reads both fields. A voice that is already playing
  // follows at once.
  void Set(int32_t& field, int32_t value) {
    field = value;
    if (Voice* voice = FindVoice(id_)) SetLoudness(*voice);
  }
  void SetLoudness(Voice& voice) const {
    // Volume 100 becomes 256. Panning only lowers one side: volume 50 and pan 50 give 128 in all,
    // so 128 * 50 / 100 = 64 for the first side and 128 for the second. Pan -100 silences the
    // second.
    const int all = volume_ * 256 / 100;
    voice.SetLoudness(pan_ > 0 ? all * (100 - pan_) / 100 : all, pan_ < 0 ? all * (100 + pan_) / 100 : all);
  }

  void LoadData() {
    // A resource is read at the first play and then kept. If reading gave nothing, the next play
    // tries again.
    if (!data && resourceID) data = ReadSoundResource(resourceID);
  }

  static inline int32_t nextSoundID = 1;
  // Numbers aren't handed out again when an object dies, so a new sound can't stop a voice that
  // outlived its own object.
  const int32_t id_ = nextSoundID++;
  int32_t pan_ = 0, volume_ = 100;
};

struct SoundObject {
  RuntimeObject object;
  SoundImp* imp;  // owned
};
SoundImp* ImpOfSound(RuntimeObject* sound) { return sound ? Instance<SoundObject>(sound)->imp : nullptr; }
}  // namespace

ObjectDefinition* SoundClass() {
  static ObjectDefinition* const definition = Define(
      {.name = "Sound",
       .objectSize = sizeof(SoundObject),
       .initializer = Code<RuntimeSoundConstructor>(),
       .finalizer = Code<RuntimeSoundDestructor>(),
       .properties = {Property<SoundPanGetter, SoundPanSetter>("Pan As Integer"),
                      Property<SoundVolumeGetter, SoundVolumeSetter>("Volume As Integer")},
       .methods = {Method<soundPlay>("Play()"), Method<soundStop>("Stop()"), Method<soundPlayLooping>("PlayLooping()"),
                   Method<soundIsPlaying>("IsPlaying() As Boolean"), Method<SoundClone>("Clone() As Sound")}});
  return definition;
}

RuntimeObject* CreateSoundFromHandle(SoundHandle handle) {
  if (!handle) return nullptr;
  RuntimeObject* sound = CreateInstance(SoundClass());
  if (SoundImp* imp = ImpOfSound(sound)) imp->data = std::move(handle);
  return sound;
}
// Only notes the ID, so an object is made even if there is no such resource.
RuntimeObject* CreateSoundFromResID(int32_t id) {
  RuntimeObject* sound = CreateInstance(SoundClass());
  if (SoundImp* imp = ImpOfSound(sound)) imp->resourceID = id;
  return sound;
}
// Doesn't read the resource: for a sound made from an ID this is null until it has been played.
SoundHandle GetSoundHandle(RuntimeObject* sound) {
  const SoundImp* imp = ImpOfSound(sound);
  return imp ? imp->data : nullptr;
}

QZ_EXPORT void RuntimeSoundConstructor(RuntimeObject* sound) { Instance<SoundObject>(sound)->imp = new SoundImp; }
QZ_EXPORT void RuntimeSoundDestructor(RuntimeObject* sound) {
  delete std::exchange(Instance<SoundObject>(sound)->imp, nullptr);
}

QZ_EXPORT void soundPlay(RuntimeObject* sound) {
  if (SoundImp* imp = ImpOfSound(sound)) imp->Play(false);
}
QZ_EXPORT void soundPlayLooping(RuntimeObject* sound) {
  if (SoundImp* imp = ImpOfSound(sound)) imp->Play(true);
}
QZ_EXPORT void soundStop(RuntimeObject* sound) {
  if (SoundImp* imp = ImpOfSound(sound)) imp->Stop();
}
QZ_EXPORT uint8_t soundIsPlaying(RuntimeObject* sound) {
  const SoundImp* imp = ImpOfSound(sound);
  return imp && imp->IsPlaying();
}
QZ_EXPORT RuntimeObject* SoundClone(RuntimeObject* sound) {
  const SoundImp* imp = ImpOfSound(sound);
  RuntimeObject* clone = imp ? CreateInstance(SoundClass()) : nullptr;
  // CreateInstance has already given the clone a SoundImp through the constructor. It is deleted
  // here in favour of the copy.
  if (clone) delete std::exchange(Instance<SoundObject>(clone)->imp, new SoundImp(*imp));
  return clone;
}

QZ_EXPORT int32_t SoundPanGetter(RuntimeObject* sound, intptr_t) {
  const SoundImp* imp = ImpOfSound(sound);
  return imp ? imp->Pan() : 0;
}
QZ_EXPORT void SoundPanSetter(RuntimeObject* sound, intptr_t, int32_t pan) {
  if (SoundImp* imp = ImpOfSound(sound)) imp->SetPan(pan);
}
QZ_EXPORT int32_t SoundVolumeGetter(RuntimeObject* sound, intptr_t) {
  const SoundImp* imp = ImpOfSound(sound);
  return imp ? imp->Volume() : 0;
}
QZ_EXPORT void SoundVolumeSetter(RuntimeObject* sound, intptr_t, int32_t volume) {
  if (SoundImp* imp = ImpOfSound(sound)) imp->SetVolume(volume);
}

// ---- For the running application ----

void InitSounds() {}
void SoundKeeper() {
  std::erase_if(SoundPlayers(), [](const SoundPlayer& each) { return each.voice->HasEnded(); });
}
void StopAllSounds() {
  // Clearing the list only gives up its share of each voice, so the voices are told to stop first.
  for (SoundPlayer& each : SoundPlayers()) each.voice->Stop();
  SoundPlayers().clear();
  ForgetSpeech();
  StopNotes();
  StopMixer();
}
}  // namespace qz
