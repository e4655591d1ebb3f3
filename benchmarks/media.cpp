// Sounds beside OpenAL Soft, both through the same device, and a film beside GStreamer's own player. It runs on an X
// server of its own.
#include <AL/al.h>
#include <AL/alc.h>
#include <AL/alext.h>
#include <gst/gst.h>
#include <sys/resource.h>

#include <cmath>
#include <fstream>
#include <thread>

#include "../examples/compiled.h"
#include "application/mainloop.h"
#include "bench.h"
#include "files/FolderItem.h"
#include "ownwindow.h"
#include "platform/process.h"
#include "platform/sound/SampledSound.h"
#include "qzruntime/application/RuntimeMain.h"
#include "qzruntime/controls/RuntimeControl.h"
#include "qzruntime/files/FileIO/runFolderItem.h"
#include "qzruntime/system/movies.h"
#include "qzruntime/system/sound.h"
#include "runtime/ObjectModel/ObjectDefinitionConverter.h"
#include "system/sound.h"

extern "C" {
// Exported under its plain C name so that a library loaded later can find it. It is volatile
// because the loop in MeasureStart waits for a change that is made elsewhere.
__attribute__((visibility("default"))) volatile int64_t heardAt;  // stopwatch.c
}

namespace {
using namespace qz;
using namespace std::chrono_literals;

// MeasureStart subtracts this from heardAt, so both must be taken from the same clock in the same
// unit.
int64_t Now() { return std::chrono::steady_clock::now().time_since_epoch().count(); }

// Ten seconds of a sine that is raised by 600: its values lie between 100 and 1100 and are never
// zero, so the very first sample already differs from silence.
Samples Tone() {
  Samples tone;
  for (int i = 0; i < 10 * kMixRate; ++i) tone.values.push_back(static_cast<int16_t>(500 * std::sin(i / 20.0) + 600));
  return tone;
}

// ---- OpenAL ----

ALuint NewSource(const Samples& samples) {
  // Needs a current context. The size is given in bytes, two for each sample of 16 bits.
  ALuint buffer, source;
  alGenBuffers(1, &buffer);
  alBufferData(buffer, AL_FORMAT_MONO16, samples.values.data(), static_cast<ALsizei>(2 * samples.values.size()),
               kMixRate);
  alGenSources(1, &source);
  alSourcei(source, AL_BUFFER, static_cast<ALint>(buffer));
  return source;
}

// ---- Until it is heard ----

template <class Play, class Stop>
double MeasureStart(Play play, Stop stop) {  // the usual one of several, since luck decides where a period begins
  std::vector<double> times;
  for (int run = 0; run < 21; ++run) {
    // Pauses from 150 to 290 ms, a different one in each run, let the starts fall on different
    // places within the device's period.
    std::this_thread::sleep_for(std::chrono::milliseconds(150 + 7 * run));
    // Cleared after the pause, so that whatever the previous run still set in the meantime does
    // not count.
    heardAt = 0;
    const int64_t begun = Now();
    play();
    while (!heardAt) std::this_thread::sleep_for(1ms);
    // The other side notes the time itself, so sleeping for a millisecond between two looks does
    // not blur the result.
    times.push_back(static_cast<double>(heardAt - begun));
    stop();
  }
  // Puts the eleventh smallest of the 21 times at index 10, which is the median; the rest need not
  // be sorted.
  std::nth_element(times.begin(), times.begin() + 10, times.end());
  return times[10];
}

void BenchStart(const Samples& tone) {
  ALCdevice* device = alcOpenDevice(nullptr);
  ALCcontext* context = alcCreateContext(device, nullptr);
  alcMakeContextCurrent(context);
  const ALuint source = NewSource(tone);
  const double theirs = MeasureStart([&] { alSourcePlay(source); }, [&] { alSourceStop(source); });
  // A context should not be current when it is destroyed, and a device can be closed only after
  // its contexts are gone. OpenAL is thus out of the way before our own sound starts.
  alcMakeContextCurrent(nullptr);
  alcDestroyContext(context);
  alcCloseDevice(device);

  const auto sound =
      qz::Object::Adopt(CreateSoundFromHandle(std::make_shared<const std::string>(ToSoundResource(tone))));
  const double ours = MeasureStart([&] { soundPlay(sound.get()); }, [&] { soundStop(sound.get()); });
  Report("from Play to the first sample that is heard", ours, "OpenAL Soft", theirs);
  // The first sound goes on playing at volume 0, so the output is already running while its clone
  // is started and stopped.
  soundPlay(sound.get());
  const auto other = qz::Object::Adopt(SoundClone(sound.get()));
  SoundVolumeSetter(sound.get(), 0, 0);
  Report("the same while another sound plays",
         MeasureStart([&] { soundPlay(other.get()); }, [&] { soundStop(other.get()); }), "OpenAL Soft", theirs);
  soundStop(sound.get());
}

// ---- Many at once ----

void BenchMixing(const Samples& tone) {
  // One second of sound, counted in stereo frames.
  constexpr int kSounds = 32, kSamples = kMixRate;
  std::vector<StereoSample> mixed(kSamples);
  std::vector<std::shared_ptr<Voice>> voices;
  std::vector<Voice*> all;
  const auto resource = std::make_shared<const std::string>(ToSoundResource(tone));
  const double ours = MeasurePrepared(
      [&] {
        // Fresh voices for each run, so that it begins at the start of the tone. Both lists are
        // cleared together because `all` holds bare pointers to what `voices` owns; growing
        // `voices` moves the shared pointers but not the voices themselves.
        voices.clear(), all.clear();
        for (int i = 0; i < kSounds; ++i) all.push_back(voices.emplace_back(NewVoice(resource, true)).get());
      },
      [&] { MixVoices(all.data(), all.size(), mixed.data(), mixed.size()); });

  // A loopback device renders into memory when asked, as fast as it can, where an ordinary one
  // would keep pace with the hardware. These functions belong to an extension and have to be
  // fetched by name.
  const auto open =
      reinterpret_cast<LPALCLOOPBACKOPENDEVICESOFT>(alcGetProcAddress(nullptr, "alcLoopbackOpenDeviceSOFT"));
  const auto render = reinterpret_cast<LPALCRENDERSAMPLESSOFT>(alcGetProcAddress(nullptr, "alcRenderSamplesSOFT"));
  ALCdevice* device = open(nullptr);
  // Pairs of a key and its value, ended by a zero.
  const ALCint format[] = {
      ALC_FORMAT_CHANNELS_SOFT, ALC_STEREO_SOFT, ALC_FORMAT_TYPE_SOFT, ALC_SHORT_SOFT, ALC_FREQUENCY, kMixRate, 0};
  ALCcontext* context = alcCreateContext(device, format);
  alcMakeContextCurrent(context);
  for (int i = 0; i < kSounds; ++i) {
    const ALuint source = NewSource(tone);
    // Every run renders one more second from the same sources. Without looping the tone of ten
    // seconds would end after ten runs, and later ones would mix nothing.
    alSourcei(source, AL_LOOPING, AL_TRUE);
    alSourcePlay(source);
  }
  const double theirs = MeasurePrepared([] {}, [&] { render(device, mixed.data(), kSamples); });
  Report("32 sounds at once, for a second", ours, "OpenAL Soft", theirs);
  alcMakeContextCurrent(nullptr);
  alcDestroyContext(context);
  alcCloseDevice(device);
}

// ---- A film ----

double ProcessorTime() {
  // User and system time of the whole process, so threads that decode or draw in the background
  // are counted too. One second and 500,000 microseconds make 1.5e9 nanoseconds.
  rusage used;
  getrusage(RUSAGE_SELF, &used);
  const auto nanoseconds = [](const timeval& time) { return time.tv_sec * 1e9 + time.tv_usec * 1e3; };
  return nanoseconds(used.ru_utime) + nanoseconds(used.ru_stime);
}

// Takes over the caller's reference to the pipeline. The wait has no time limit and ends with the
// stream or with an error; it polls the bus and needs no main loop.
void RunUntilEnd(GstElement* pipeline) {
  gst_element_set_state(pipeline, GST_STATE_PLAYING);
  GstBus* bus = gst_element_get_bus(pipeline);
  GstMessage* end =
      gst_bus_timed_pop_filtered(bus, GST_CLOCK_TIME_NONE, GstMessageType(GST_MESSAGE_EOS | GST_MESSAGE_ERROR));
  gst_message_unref(end);
  gst_object_unref(bus);
  // GStreamer requires an element to be back in the state NULL before its last reference is
  // dropped.
  gst_element_set_state(pipeline, GST_STATE_NULL);
  gst_object_unref(pipeline);
}

// Set by the Stop event of the player and watched by BenchFilm while it passes events.
bool hasStopped;

void BenchFilm() {
  const std::string path = "/tmp/bench-" + std::to_string(getpid()) + ".webm";
  gst_init(nullptr, nullptr);
  // 120 frames at 30 a second make the four seconds named in the report. The call returns after
  // the end of the stream has reached the file sink, so the film is complete before it is opened.
  RunUntilEnd(gst_parse_launch(
      ("videotestsrc pattern=ball num-buffers=120 ! video/x-raw,width=1280,height=720,framerate=30/1 ! "
       "vp8enc deadline=1 cpu-used=8 ! webmmux ! filesink location=" +
       path)
          .c_str(),
      nullptr));

  RuntimeObject* window = OpenOwn(Subclass("Cinema", "Window", 0));
  // Window and player have the size of the film, 1280 by 720, so the picture fits without scaling.
  WindowMove(window, 0, 0, 1280, 720);
  RuntimeClass* playerClass = Subclass("Player", "MoviePlayer", 0);
  On(playerClass, "Stop", [](RuntimeObject*) { hasStopped = true; });
  RuntimeObject* player = WindowAllocateObject(window, playerClass);
  RuntimeControlMove(player, 0, 0, 1280, 720);
  Set(player, "Visible", true);
  Set(player, "Enabled", true);
  const auto film = qz::Object::Adopt(FolderItemOpenMovie(qz::Object::Adopt(NewFolderItem(path)).get()));
  Set(player, "Movie", film.get());
  WindowAddControl(window, string("Player").storage(), player);
  RuntimeShowWindow(window);
  UntilDrawn();

  double ours = 1e300, theirs = 1e300;
  // The two take turns and the least of three runs counts, which evens out what else the process
  // and the machine are doing.
  for (int run = 0; run < 3; ++run) {
    double begun = ProcessorTime();
    hasStopped = false;
    RuntimeMediaPlay(player);
    while (!hasStopped) ModalEvents(true);
    ours = std::min(ours, ProcessorTime() - begun);

    GstElement* peer = gst_element_factory_make("playbin", nullptr);
    g_object_set(peer, "uri", ("file://" + path).c_str(), nullptr);
    // Taken after the element has been made and given its address, so that this part is left out;
    // starting the pipeline and taking it down are included.
    begun = ProcessorTime();
    RunUntilEnd(peer);
    theirs = std::min(theirs, ProcessorTime() - begun);
  }
  remove(path.c_str());
  Report("a film of 720 lines, processor time for four seconds", ours, "playbin", theirs);
  RuntimeUnlockObject(player);
  Close(window);
}
}  // namespace

int main() {
  const std::string folder = ExecutablePath().substr(0, ExecutablePath().rfind('/'));
  const std::string config = "/tmp/bench-" + std::to_string(getpid()) + ".conf";
  // The temporary stream is closed at the end of this statement, so the configuration is on disk
  // before ALSA reads it. It makes the library beside the executable the default output.
  std::ofstream(config) << "pcm_type.stopwatch { lib \"" << folder
                        << "/libstopwatch.so\" }\npcm.!default { type stopwatch }\n";
  setenv("ALSA_CONFIG_PATH", config.c_str(), 1);
  // Holds OpenAL Soft to ALSA, so that its sound passes through the same default output as ours.
  // Both variables must be set before a device is opened.
  setenv("ALSOFT_DRIVERS", "alsa", 1);
  RuntimeInit();
  RuntimeInitExternalClasses();
  const Samples tone = Tone();
  BenchStart(tone);
  BenchMixing(tone);
  // The film is made without a sound track, so the configuration has served its purpose here.
  remove(config.c_str());
  BenchFilm();
}
