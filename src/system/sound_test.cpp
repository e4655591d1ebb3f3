#include "system/sound.h"

#include <gtest/gtest.h>

#include <filesystem>

#include "files/FileIO/runFileAccess.h"
#include "files/FolderItem.h"
#include "platform/ByteOrder.h"
#include "platform/sound/Notes.h"
#include "platform/sound/SampledSound.h"
#include "platform/toolbox/Resources.h"
#include "qzruntime/files/FileIO/ResourceForks.h"
#include "qzruntime/files/FileIO/runFolderItem.h"
#include "qzruntime/system/sound.h"
#include "qzruntime/values/variant.h"
#include "runtime/ObjectModel/ObjectDefinitionConverter.h"
#include "strings/KOVAstring.h"
#include "support/Environment.h"
#include "support/Heard.h"
#include "support/InVolume.h"

namespace qz {
namespace {
using namespace std::chrono_literals;

std::string Big16(int value) { return {static_cast<char>(value >> 8), static_cast<char>(value)}; }
std::string Big32(uint32_t value) { return Big16(static_cast<int>(value >> 16)) + Big16(value & 0xFFFF); }

// A resource as others write it: format 2, unsigned bytes.
std::string Bytes(std::string_view samples, uint32_t rate = kMixRate, uint32_t length = 0) {
  return Big16(2) + Big16(0) + Big16(2) + Big16(0x2E) + Big16(0) + Big32(256) + Big16(0x8051) + Big16(0) + Big32(22) +
         Big32(0) + Big32(length ? length : static_cast<uint32_t>(samples.size())) + Big32(rate << 16) + Big32(0) +
         Big32(0) + std::string("\0\x3C", 2) + std::string(samples);
}
Samples Tone(double pitch, double seconds, int channels = 1, double rate = kMixRate) {
  Samples tone{.channels = channels, .rate = rate};
  for (int i = 0; i < seconds * rate; ++i)
    for (int j = 0; j < channels; ++j)
      tone.values.push_back(static_cast<int16_t>(10000 * std::sin(2 * std::numbers::pi * pitch * (i + 0.5) / rate)));
  return tone;
}
Object NewSound(std::string resource) {
  return Object::Adopt(CreateSoundFromHandle(std::make_shared<const std::string>(std::move(resource))));
}
std::string WaveFile(const Samples& samples) {
  std::string file = "RIFF____WAVEfmt \x10___\1_________________data____";
  const auto bytes = static_cast<uint32_t>(2 * samples.values.size());
  StoreLittle<uint32_t>(&file[4], bytes + 36);
  StoreLittle<uint32_t>(&file[16], 16);
  StoreLittle<uint16_t>(&file[20], 1);
  StoreLittle<uint16_t>(&file[22], static_cast<uint16_t>(samples.channels));
  StoreLittle<uint32_t>(&file[24], static_cast<uint32_t>(samples.rate));
  StoreLittle<uint32_t>(&file[28], static_cast<uint32_t>(samples.rate) * 2);
  StoreLittle<uint16_t>(&file[32], static_cast<uint16_t>(2 * samples.channels));
  StoreLittle<uint16_t>(&file[34], 16);
  file.replace(36, 4, "data");
  StoreLittle<uint32_t>(&file[40], bytes);
  for (int16_t each : samples.values) {
    char value[2];
    StoreLittle<int16_t>(value, each);
    file.append(value, 2);
  }
  return file;
}

TEST(Sound, IsParsedAsFarAsItsDataGo) {
  const std::string whole = Bytes("abcd");
  for (size_t i = 0; i < whole.size(); ++i) {  // each beginning
    const auto sound = ParseSoundResource(std::string_view(whole).substr(0, i));
    EXPECT_EQ(sound ? sound->Length() : 0, i > whole.size() - 4 ? i - (whole.size() - 4) : 0) << i;
  }
  EXPECT_EQ(ParseSoundResource(Bytes("abcd", kMixRate, 0xFFFFFFFF))->samples, "abcd");
  EXPECT_FALSE(ParseSoundResource(Bytes("abcd", 0)));

  std::string made = ToSoundResource(Tone(440, 0.01, 2, 22050));
  const auto sound = ParseSoundResource(made);
  ASSERT_TRUE(sound);
  EXPECT_EQ(sound->channels, 2);
  EXPECT_EQ(sound->bits, 16);
  EXPECT_EQ(sound->rate, 22050);
  EXPECT_EQ(sound->Length(), 221u);
  const auto high = ParseSoundResource(ToSoundResource(Tone(440, 0.01, 2, 96000)));
  EXPECT_EQ(high->rate, 48000);  // what the form can't hold
  EXPECT_EQ(high->Length(), 480u);
  for (size_t at = 0; at < 84; ++at)  // whatever is damaged
    for (int byte : {0, 1, 0x7F, 0x80, 0xFF}) {
      std::string damaged = made;
      damaged[at] = static_cast<char>(byte);
      if (const auto found = ParseSoundResource(damaged)) {
        EXPECT_LE(found->samples.end(), damaged.data() + damaged.size());
      }
    }
}

TEST(Sound, IsWrittenAsItComes) {
  const Samples tone = Tone(440, 0.01, 2, 192000);
  SoundWriter writer(0);
  writer.Begin(2, 192000);
  std::span<const int16_t> rest = tone.values;
  for (size_t size = 1; !rest.empty(); ++size) {  // also half a sample
    const size_t length = std::min(size, rest.size());
    EXPECT_TRUE(writer.Add(rest.first(length)));
    rest = rest.subspan(length);
  }
  const std::string made = writer.Finish();
  EXPECT_EQ(made, ToSoundResource(tone));
  EXPECT_EQ(ParseSoundResource(made)->Length(), 480u);
  EXPECT_EQ(ParseSoundResource(made)->rate, 48000);

  // Most of a recording follows a few words in mono.
  SoundWriter changing(0);
  changing.Begin(1, 22050);
  changing.Add(std::vector<int16_t>(20));
  changing.Begin(2, 44100);
  changing.Add(std::vector<int16_t>(980));
  const std::string changed = changing.Finish();
  EXPECT_EQ(ParseSoundResource(changed)->Length(), 500u);
  EXPECT_EQ(ParseSoundResource(changed)->rate, 44100);

  // However it goes on, a small file has no more than minutes.
  for (double rate : {44100.0, 1e9}) {
    SoundWriter endless(100);
    endless.Begin(1, rate);
    const std::vector<int16_t> megabyte(1 << 19);
    int count = 0;
    while (count < 1000 && endless.Add(megabyte)) ++count;
    EXPECT_EQ(count, 128) << rate;
    EXPECT_EQ(endless.Finish(), "");
  }
}

TEST(Sound, IsHeardAsLoudAsItShall) {
  struct {
    int volume, pan, left, right;  // of 256
  } cases[] = {{100, 0, 256, 256},  {50, -50, 128, 64}, {50, 50, 64, 128},
               {150, -150, 256, 0}, {33, 1, 83, 84},    {0, 0, 0, 0}};
  for (auto& c : cases) {
    const std::string samples(1000, '\xC0');
    const auto heard = WithoutSilence(Hear([&] {
      const Object sound = NewSound(Bytes(samples));
      SoundVolumeSetter(sound.get(), 0, c.volume);
      SoundPanSetter(sound.get(), 0, c.pan);
      soundPlay(sound.get());
      EXPECT_TRUE(soundIsPlaying(sound.get()));
      WaitUntilTrue([&] { return !soundIsPlaying(sound.get()); });  // without any pass of the main loop
    }));
    EXPECT_EQ(heard.size(), c.volume ? samples.size() : 0);
    for (StereoSample each : heard) {
      ASSERT_EQ(each.left, 0x4000 * c.left >> 8) << c.volume << ", " << c.pan;
      ASSERT_EQ(each.right, 0x4000 * c.right >> 8) << c.volume << ", " << c.pan;
    }
  }
}

TEST(Sound, KeepsItsPitchAndLength) {
  for (double rate : {11025.0, 22254.5, 44100.0, 48000.0}) {
    const auto heard = WithoutSilence(Hear([&] {
      const Object sound = NewSound(ToSoundResource(Tone(440, 0.3, 2, rate)));
      soundPlay(sound.get());
      WaitUntilTrue([&] { return !soundIsPlaying(sound.get()); });
    }));
    EXPECT_NEAR(static_cast<double>(heard.size()) / kMixRate, 0.3, 0.001);
    EXPECT_GT(Strength(heard, 440), 0.99) << rate;
  }
}

TEST(Sound, PlaysOnAfterItsObject) {
  Hear([](const TestFolder& folder) {
    const auto heard = [&] { return WithoutSilence(HeardIn(folder)); };
    {
      const Object sound = NewSound(Bytes(std::string(441, '\x90'), 4410));  // a tenth of a second
      soundPlayLooping(sound.get());
      WaitUntilTrue([&] { return heard().size() > kMixRate / 4; });
      EXPECT_TRUE(soundIsPlaying(sound.get()));
      soundPlay(sound.get());  // begins anew, and ends the loop
    }
    WaitUntilTrue([&] {  // it has faded at its end, and nothing follows
      const auto before = heard();
      std::this_thread::sleep_for(200ms);
      return !before.empty() && before.back().left < 0x1000 && heard().size() == before.size();
    });
  });
}

TEST(Sound, IsMixedAndLimited) {
  const auto heard = WithoutSilence(Hear([](const TestFolder& folder) {
    const Object one = NewSound(Bytes(std::string(400000, '\xFF'))), other = Object::Adopt(SoundClone(one.get()));
    EXPECT_EQ(GetSoundHandle(one.get()), GetSoundHandle(other.get()));
    soundPlay(one.get());
    soundPlay(other.get());
    const auto endsWith = [&](int value) {
      const auto heard = HeardIn(folder);
      return !heard.empty() && heard.back().left == value;
    };
    WaitUntilTrue([&] { return endsWith(INT16_MAX); });
    EXPECT_TRUE(soundIsPlaying(other.get()));
    soundStop(one.get());
    EXPECT_FALSE(soundIsPlaying(one.get()));
    WaitUntilTrue([&] { return endsWith(0x7F00); });
  }));
  EXPECT_EQ(std::count_if(heard.begin(), heard.end(), [](auto each) { return each.left < 0; }), 0);
}

std::string HangingDevice(const std::string& slave) {
  return "pcm.!default { type hooks; slave.pcm " + slave +
         "; hooks.0 { type hanging } }\n"
         "pcm_hook_type.hanging { install Hang; lib \"" +
         (std::filesystem::read_symlink("/proc/self/exe").parent_path() / "libhanging.so").string() + "\" }\n";
}

TEST(Sound, WaitsForNoDeviceThatHangs) {
  struct {
    const char* closing;  // it begins a second after the first sound
    Clock::Span next;     // when the second one is played
    const char* errors;
  } cases[] = {{"300", 1100ms, ""}, {"60000", 2s, "opened twice\n"}};
  for (auto& c : cases) {
    const TestFolder folder;
    const std::string config = folder.Write("asoundrc", HangingDevice("{ type null }"));
    const Ended ended = InChild([&] {
      setenv("ALSA_CONFIG_PATH", config.c_str(), 1);
      setenv("QZ_CLOSING", c.closing, 1);
      const Object sound = NewSound(Bytes("abcd"));
      const auto play = [&] {
        const Clock::Span begun = Clock::Now();
        soundPlay(sound.get());
        EXPECT_LT(Clock::Now() - begun, 1s);
        WaitUntilTrue([&] { return !soundIsPlaying(sound.get()); });
      };
      play();
      std::this_thread::sleep_for(c.next);
      play();
      const Clock::Span begun = Clock::Now();
      StopMixer();
      EXPECT_LT(Clock::Now() - begun, 5s);
    });
    EXPECT_EQ(ended.status, 0) << ended.output;
    EXPECT_EQ(ended.errors, c.errors);
  }
}

TEST(Sound, ComesBackWithItsDevice) {
  const TestFolder folder;
  const std::string config = folder.Write(
      "asoundrc",
      HangingDevice("{ type file; slave.pcm { type null }; format raw; file \"" + folder / "heard" + "\" }"));
  const Ended ended = InChild([&] {
    setenv("ALSA_CONFIG_PATH", config.c_str(), 1);
    setenv("QZ_CLOSING", "0", 1);
    setenv("QZ_DEVICE", (folder / "device").c_str(), 1);
    const Object sound = NewSound(Bytes(std::string(441, '\x90'), 4410));
    soundPlayLooping(sound.get());
    std::this_thread::sleep_for(100ms);
    EXPECT_EQ(folder.Read("heard"), "");
    folder.Write("device", "");
    WaitUntilTrue([&] { return !folder.Read("heard").empty(); });  // while it goes on
    soundStop(sound.get());
    StopMixer();
  });
  EXPECT_EQ(ended.status, 0) << ended.output;
}

TEST(Sound, ComesFromResourcesAndFiles) {
  const Ended ended = InChild([] {
    ResourceFile& resources = ApplicationResources();
    resources.Put("snd "_type, 128, 0, "", Bytes("\x90\x90\x90\x90"));
    resources.Put("WAVE"_type, 129, 0, "", WaveFile(Tone(440, 0.1)));
    resources.Put("WAVE"_type, 130, 0, "", "no sound");
    for (auto [id, bytes] : {std::pair(128, 4u), {129, 2 * 4410u}, {130, 0u}, {131, 0u}}) {
      const Object sound = Object::Adopt(CreateSoundFromResID(id)), clone = Object::Adopt(SoundClone(sound.get()));
      EXPECT_EQ(GetSoundHandle(sound.get()), nullptr);  // read when it plays
      soundPlay(clone.get());
      EXPECT_EQ(soundIsPlaying(clone.get()), bytes > 0) << id;
      const SoundHandle handle = GetSoundHandle(clone.get());
      const auto found = handle ? ParseSoundResource(*handle) : std::nullopt;
      EXPECT_EQ(found ? found->samples.size() : 0, bytes) << id;
    }
    const Object all = Object::Adopt(CreateInstance(ResourceForkClass()));
    for (auto [id, isThere] : {std::pair(128, true), {129, true}, {131, false}})
      EXPECT_EQ(Object::Adopt(resourceForkGetSound(all.get(), id)).get() != nullptr, isThere) << id;
    StopAllSounds();
  });
  EXPECT_EQ(ended.status, 0) << ended.errors;

  const TestFolder folder;
  const std::string path = folder.Write("tone.wav", WaveFile(Tone(440, 0.1, 2, 22050)));
  const Object file = Object::Adopt(NewFolderItem(path));
  auto read = [](const Object& item) {
    const Object sound = Object::Adopt(FolderItemOpenSound(item.get()));
    const SoundHandle handle = GetSoundHandle(sound.get());
    return handle ? ParseSoundResource(*handle)->samples.size() : 0;
  };
  EXPECT_EQ(read(file), 2 * 2 * 2205u);
  const Object packed = InVolume(folder, file);
  EXPECT_EQ(read(packed), 2 * 2 * 2205u);
  const Object fork = Object::Adopt(folderCreateResourceFork(file.get(), string("text").storage()));
  if (fork) {  // the resource comes first
    resourceForkAddResource(fork.get(), string(Bytes("abcd"), kUnknownEncoding).storage(), string("snd ").storage(), 5,
                            nullptr);
    resourceForkClose(fork.get());
    EXPECT_EQ(read(file), 4u);
  }
  folder.Write("tone.wav", "no sound");
}

TEST(NotePlayer, PlaysTheNoteUntilItIsEnded) {
  const auto note = WithoutSilence(Hear([](const TestFolder& folder) {
    const Object player = Object::Adopt(CreateInstance(NotePlayerClass()));
    notePlayerInstrumentSetter(player.get(), 0, 74);  // a flute
    notePlayerPlayNote(player.get(), 69, 100);
    WaitUntilTrue([&] { return WithoutSilence(HeardIn(folder)).size() > kMixRate / 2u; });
    notePlayerPlayNote(player.get(), 69, 0);
    WaitUntilTrue([&] {  // it fades
      const auto heard = HeardIn(folder);
      const auto isLoud = [](StereoSample each) { return std::abs(each.left) >= 100; };
      return std::find_if(heard.rbegin(), heard.rend(), isLoud) - heard.rbegin() > kMixRate / 10;
    });
    StopNotes();
  }));
  ASSERT_GT(note.size(), kMixRate / 2u);
  EXPECT_GT(Strength({note.begin(), note.begin() + kMixRate / 2}, 440), 0.3);
}

TEST(NotePlayer, MayFollowAnotherAtOnce) {
  const Ended ended = InChild([] {
    for (int i = 0; i < 1000; ++i) {
      const Object player = Object::Adopt(CreateInstance(NotePlayerClass()));
      notePlayerPlayNote(player.get(), 69, 100);
      if (i % 10 == 0) std::this_thread::sleep_for(1ms);
    }
  });
  EXPECT_EQ(ended.status, 0) << ended.errors;
}

TEST(Speech, SpeaksOneTextAfterTheOther) {
  const auto finish = [] {
    while (IsSpeechPending()) {
      HandleMacPendingSpeech();
      std::this_thread::sleep_for(1ms);
    }
  };
  const auto say = [&](std::initializer_list<const char*> texts, bool interrupts = false) {
    for (const char* each : texts)
      RuntimeSpeak(Object::Adopt(StringToVariant(string(each).storage())).get(), interrupts);
    finish();
  };
  const auto speak = [&](std::initializer_list<const char*> texts, const char* language, bool interrupts = false) {
    return WithoutSilence(Hear([&] {
             const Environment chosen("LC_ALL", language);
             say(texts, interrupts);
           }))
        .size();
  };
  const size_t hello = speak({"Hello world"}, "en_GB");
  EXPECT_GT(hello, kMixRate / 2u);
  EXPECT_NEAR(static_cast<double>(speak({"Hello world", "Hello world", ""}, "en_GB")), 2.0 * hello, 0.5 * kMixRate);
  EXPECT_NEAR(static_cast<double>(speak({"A very long text that nobody will hear", "Hello world", ""}, "en_GB", true)),
              hello, 0.1 * kMixRate);
  EXPECT_GT(speak({"[[1]]"}, "en_GB"), kMixRate / 5u);        // not as the program's own sign
  EXPECT_GT(speak({"Hello world"}, "xx_XX"), kMixRate / 2u);  // a language that it doesn't know

  for (auto [language, text] : {std::pair("en_GB", "12.5"), std::pair("de_DE", "12,5")}) {
    const auto number = WithoutSilence(Hear([&] {
      const Environment chosen("LC_ALL", language);
      RuntimeSpeak(Object::Adopt(DoubleToVariant(12.5)).get(), false);
      finish();
    }));
    EXPECT_EQ(number.size(), speak({text}, language)) << "as it is written there";
  }

  const char* const german = "Achtundzwanzig";
  const auto afterFailure = WithoutSilence(Hear([&] {
    const Environment chosen("LC_ALL", "de_DE");
    {
      const Environment none("PATH", "/nowhere");
      say({"Hallo"});
    }
    say({german});
  }));
  EXPECT_NE(speak({german}, "en_GB"), afterFailure.size());
  EXPECT_EQ(speak({german}, "de_DE"), afterFailure.size());  // its voice isn't given up for that

  const Environment none("PATH", "/nowhere");
  EXPECT_EQ(speak({"Hello", "world"}, "en_GB"), 0u);
}
}  // namespace
}  // namespace qz
