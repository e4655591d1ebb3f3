/*
 * Plays notes by queueing tasks for a thread of its own, which loads the font and carries them out
 * in order, while the mixer's thread fetches the samples through a NotesVoice. The channels share
 * one Synthesizer; its Work is also held by the thread and the voice, and so can outlive it. An
 * empty task, added when the Synthesizer goes, ends the thread. `asking` guards the queue,
 * `sounding` the voice and the rendering. The mixer's lock may be taken while `sounding` is held,
 * so the reverse must not happen.
 */
#include "platform/sound/Notes.h"

#include <fluidsynth.h>

#include <algorithm>
#include <bitset>
#include <condition_variable>
#include <cstdlib>
#include <deque>
#include <functional>
#include <mutex>
#include <utility>

#include "platform/libraryfunctions.h"
#include "platform/sound/Mixer.h"
#include "platform/sound/threads.h"

namespace qz {
namespace {
#define QZ_FLUID_FUNCTIONS(EACH)   \
  EACH(delete_fluid_settings)      \
  EACH(delete_fluid_synth)         \
  EACH(fluid_set_log_function)     \
  EACH(fluid_settings_setint)      \
  EACH(fluid_settings_setnum)      \
  EACH(fluid_synth_all_sounds_off) \
  EACH(fluid_synth_noteoff)        \
  EACH(fluid_synth_noteon)         \
  EACH(fluid_synth_program_change) \
  EACH(fluid_synth_sfload)         \
  EACH(fluid_synth_write_s16)      \
  EACH(new_fluid_settings)         \
  EACH(new_fluid_synth)
QZ_LIBRARY(Fluid, QZ_FLUID_FUNCTIONS, "libfluidsynth.so.3")

constexpr size_t kChannels = 256;
// These are 9, 25, 41 and so on, which leaves 240 of the 256 channels for instruments.
constexpr bool IsForDrums(size_t channel) { return channel % 16 == 9; }
constexpr double kGain = 0.6;
constexpr int kNoise = 2;           // by which it rounds
constexpr size_t kTail = kMixRate;  // so long it must have been silent to have ended
}  // namespace

// A thread loads the font and does what the channels ask: an instrument's samples may have to be read first.
class Synthesizer : public std::enable_shared_from_this<Synthesizer> {
 public:
  static std::shared_ptr<Synthesizer> Get() {
    std::shared_ptr<Synthesizer> found = Shared().lock();
    if (found) return found;
    found = std::make_shared<Synthesizer>();
    Shared() = found;
    // The thread gets `work_` and not the Synthesizer, which it would otherwise keep alive for
    // ever.
    StartThread([work = found->work_] { work->Run(); });
    return found;
  }
  static std::shared_ptr<Synthesizer> Find() { return Shared().lock(); }
  Synthesizer() : work_(std::make_shared<Work>()) {}
  ~Synthesizer() {
    Silence();
    // Whoever asks holds a reference to the Synthesizer, so nothing can come behind this task.
    work_->Add({});
  }

  // `taken_` has no lock, so channels must come and go on one thread.
  int TakeChannel() {  // -1: there is none left
    for (size_t i = 0; i < kChannels; ++i)
      if (!IsForDrums(i) && !taken_[i]) return taken_.set(i), static_cast<int>(i);
    return -1;
  }
  void GiveBack(int channel) {
    // The number is free at once, though the sound ends later: what its next owner asks comes
    // behind this task and finds the channel silent and reset.
    taken_.reset(static_cast<size_t>(channel));
    Ask([channel](const Fluid& fluid, fluid_synth_t* synth) {
      fluid.fluid_synth_all_sounds_off(synth, channel);
      fluid.fluid_synth_program_change(synth, channel, 0);
    });
  }

  using Task = std::function<void(const Fluid& fluid, fluid_synth_t* synth)>;
  void Ask(Task task) { work_->Add(std::move(task)); }
  void AskToPlay(Task task) {
    // The pointer is plain because the task lies in the queue of that same Work, and a shared one
    // would make a circle.
    Ask([work = work_.get(), task = std::move(task)](const Fluid& fluid, fluid_synth_t* synth) {
      const std::lock_guard lock(work->sounding);
      task(fluid, synth);
      work->WakeVoice();
    });
  }
  void Silence() {
    const std::lock_guard lock(work_->sounding);
    if (auto voice = std::exchange(work_->voice, nullptr)) voice->Stop();
  }

 private:
  static std::weak_ptr<Synthesizer>& Shared() {
    static auto& shared = *new std::weak_ptr<Synthesizer>;
    return shared;
  }

  struct Work : std::enable_shared_from_this<Work> {
    void Add(Task task) {  // an empty one is the last
      const std::lock_guard lock(asking);
      tasks.push_back(std::move(task));
      asked.notify_one();
    }
    Task Next() {
      std::unique_lock lock(asking);
      asked.wait(lock, [this] { return !tasks.empty(); });
      Task task = std::move(tasks.front());
      tasks.pop_front();
      return task;
    }
    bool IsReleased() {  // nobody would hear it any more
      const std::lock_guard lock(asking);
      return !tasks.empty() && !tasks.back();
    }
    void Run() {
      // The library can't bear that one synthesizer ends while another one loads the same font.
      static auto& running = *new std::mutex;
      const std::lock_guard turn(running);
      // The last channel may have gone while this thread waited for its turn; then no font needs
      // loading.
      if (IsReleased()) return;
      const Fluid* fluid = Fluid::Get();
      fluid_settings_t* settings = fluid ? NewSettings(*fluid) : nullptr;
      synth = settings ? fluid->new_fluid_synth(settings) : nullptr;
      const bool hasFont = synth && (fluid->fluid_synth_sfload(synth, "/usr/share/sounds/sf2/default-GM.sf2", 1) >= 0 ||
                                     fluid->fluid_synth_sfload(synth, "/usr/share/sounds/sf3/default-GM.sf3", 1) >= 0);
      // Without a font the tasks are still taken out, and dropped, until the empty one comes.
      while (const Task task = Next())
        if (hasFont) task(*fluid, synth);
      // The mixer's thread may be rendering just now. Afterwards Read finds `synth` null and
      // answers 0. The settings go last, since the synthesizer uses them until it is deleted.
      const std::lock_guard lock(sounding);
      voice = nullptr;
      if (synth) fluid->delete_fluid_synth(std::exchange(synth, nullptr));
      if (settings) fluid->delete_fluid_settings(settings);
    }
    static fluid_settings_t* NewSettings(const Fluid& fluid) {
      for (int level = FLUID_PANIC; level < LAST_LOG_LEVEL; ++level)
        fluid.fluid_set_log_function(level, nullptr, nullptr);
      fluid_settings_t* settings = fluid.new_fluid_settings();
      if (!settings) return nullptr;
      fluid.fluid_settings_setnum(settings, "synth.sample-rate", kMixRate);
      fluid.fluid_settings_setnum(settings, "synth.gain", kGain);
      fluid.fluid_settings_setint(settings, "synth.midi-channels", kChannels);
      fluid.fluid_settings_setint(settings, "synth.dynamic-sample-loading", 1);  // the others stay in the file
      return settings;
    }

    // Needs `sounding` held. A voice that has ended is not read again by the mixer, so a new one
    // takes its place.
    void WakeVoice() {
      if (voice && !voice->HasEnded()) return;
      voice = std::make_shared<NotesVoice>(shared_from_this());
      StartVoice(voice);
    }

    std::mutex asking, sounding;
    std::condition_variable asked;
    std::deque<Task> tasks;          // under `asking`
    fluid_synth_t* synth = nullptr;  // these under `sounding`, once it plays
    std::shared_ptr<Voice> voice;
  };

  class NotesVoice final : public Voice {
   public:
    explicit NotesVoice(std::shared_ptr<Work> work) : work_(std::move(work)) {}

   private:
    size_t Read(StereoSample* to, size_t count) override {
      const std::lock_guard lock(work_->sounding);
      // After Silence and another note, the mixer may still be reading the old voice. Only the
      // current one may render, or the two would split one stream of samples between them.
      if (!work_->synth || work_->voice.get() != this) return 0;
      const Fluid* fluid = Fluid::Get();
      // Both sides go into one array: left to the 16-bit places 0, 2, 4, right to 1, 3, 5.
      fluid->fluid_synth_write_s16(work_->synth, static_cast<int>(count), to, 0, 2, to, 1, 2);
      const bool isHeard = std::any_of(to, to + count, [](StereoSample each) {
        return std::max(std::abs(each.left), std::abs(each.right)) > kNoise;
      });
      // With pieces of 512, the 87th silent one in a row reaches 44544 and so passes kTail.
      silent_ = isHeard ? 0 : silent_ + count;
      if (silent_ < kTail) return count;
      // This also breaks the circle in which Work and voice hold each other. The mixer has its own
      // reference, so `this` stays valid.
      work_->voice = nullptr;  // the next note has another one
      return 0;
    }
    const std::shared_ptr<Work> work_;
    size_t silent_ = 0;
  };

  const std::shared_ptr<Work> work_;
  std::bitset<kChannels> taken_;
};

// `synthesizer_` must be declared before `number_`, which is taken from it. With no channel left
// the number is -1, and the other methods do nothing.
NoteChannel::NoteChannel() : synthesizer_(Synthesizer::Get()), number_(synthesizer_->TakeChannel()) {}
NoteChannel::~NoteChannel() {
  if (number_ >= 0) synthesizer_->GiveBack(number_);
}

void NoteChannel::SetInstrument(int instrument) {
  if (number_ < 0 || instrument < 1 || instrument > 128) return;
  // Asks without waking a voice, since a change of instrument alone makes no sound. The library
  // counts from 0.
  synthesizer_->Ask([=, channel = number_](const Fluid& fluid, fluid_synth_t* synth) {
    fluid.fluid_synth_program_change(synth, channel, instrument - 1);
  });
}

void NoteChannel::Play(int pitch, int velocity) {
  if (number_ < 0 || pitch < 0 || pitch > 127 || velocity < 0) return;
  // Copies are captured and not the channel, which may be gone when the task runs.
  synthesizer_->AskToPlay([=, channel = number_](const Fluid& fluid, fluid_synth_t* synth) {
    velocity ? fluid.fluid_synth_noteon(synth, channel, pitch, std::min(velocity, 127))
             : fluid.fluid_synth_noteoff(synth, channel, pitch);
  });
}

void StopNotes() {
  // Find and not Get: stopping must not start a thread and load a font.
  if (const auto synthesizer = Synthesizer::Find()) synthesizer->Silence();
}
}  // namespace qz
