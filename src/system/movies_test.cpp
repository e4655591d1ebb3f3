#include "system/movies.h"

#include "files/FolderItem.h"
#include "platform/files.h"
#include "platform/sound/SampledSound.h"
#include "platform/toolbox/Resources.h"
#include "platform/wait.h"
#include "qzruntime/files/FileIO/runFolderItem.h"
#include "qzruntime/system/movies.h"
#include "qzruntime/system/sound.h"
#include "runtime/shutdown.h"
#include "support/Clip.h"
#include "support/ControlWindow.h"
#include "support/Environment.h"
#include "support/InChild.h"
#include "support/InVolume.h"
#include "support/Subclass.h"
#include "support/TestFolder.h"
#include "system/sound.h"

namespace qz {
namespace {
constexpr uint32_t kRed = 0xFF0000, kGreen = 0x00FF00, kBlue = 0x0000FF;

std::vector<uint32_t> Colors(std::initializer_list<std::pair<uint32_t, int>> parts) {
  std::vector<uint32_t> colors;
  for (auto [color, count] : parts) colors.insert(colors.end(), static_cast<size_t>(count), color);
  return colors;
}

// GStreamer's threads stay until the process ends.
void InOwnProcess(const std::function<void()>& run) {
  const Ended ended = InChild(run);
  EXPECT_EQ(ended.status, 0) << ended.output;
  EXPECT_EQ(ended.errors, "");
}

TEST(Movie, IsReadUntilItsSizeIsKnown) {
  InOwnProcess([] {
    EXPECT_TRUE(IsQuicktimeLoaded() && IsQT25Installed() && IsQT30Installed());
    const TestFolder folder;
    const std::string film = MakeClip(64, 48, 25, Colors({{kRed, 5}}));
    folder.Write("film.avi", film);
    folder.Write("text.avi", "This is no film.");
    folder.Write("half.avi", film.substr(0, 100));
    auto open = [&](const char* name) {
      return Object::Adopt(FolderItemOpenMovie(Object::Adopt(NewFolderItem(folder / name)).get()));
    };
    EXPECT_FALSE(open("text.avi"));
    EXPECT_FALSE(open("half.avi"));
    EXPECT_FALSE(open("none.avi"));
    const Object movie = open("film.avi");
    ASSERT_TRUE(movie);
    EXPECT_EQ(movieWidthGetter(movie.get(), 0), 64);
    EXPECT_EQ(movieHeightGetter(movie.get(), 0), 48);
    EXPECT_EQ(movieBaseWidthGetter(movie.get(), 0), 64);
    const MovieRef loaded = GetMovieObjectMovie(movie.get()).movie;
    EXPECT_EQ(Movie::Find(movieHandleGetter(movie.get(), 0)), loaded.get());
    loaded->SetBox({0, 0, 10, 20});
    EXPECT_EQ(movieWidthGetter(movie.get(), 0), 20);
    EXPECT_EQ(movieBaseWidthGetter(movie.get(), 0), 64);
  });
}

TEST(Movie, IsPassedOnByPlugins) {
  InOwnProcess([] {
    EXPECT_TRUE(KOVAenterMovies());
    const TestFolder folder;
    auto open = [&](const char* name, int width) {
      folder.Write(name, MakeClip(width, 48, 25, Colors({{kRed, 5}})));
      return Object::Adopt(FolderItemOpenMovie(Object::Adopt(NewFolderItem(folder / name)).get()));
    };
    const Object small = open("small.avi", 64), large = open("large.avi", 96);
    const Object made = Object::Adopt(buildMovie(getMovieMovie(small.get()), 0, 0));
    EXPECT_EQ(movieWidthGetter(made.get(), 0), 64);
    KOVASetMovieMovie(made.get(), getMovieMovie(large.get()));
    EXPECT_EQ(movieWidthGetter(made.get(), 0), 96);
    EXPECT_EQ(movieWidthGetter(small.get(), 0), 64);
    void *const first = getMovieMovie(small.get()), *const second = getMovieMovie(large.get());
    KOVASetMovieMovie(made.get(), nullptr);
    KOVASetMovieMovie(small.get(), second);
    KOVASetMovieMovie(large.get(), first);  // which no object has at this moment
    EXPECT_EQ(movieWidthGetter(small.get(), 0), 96);
    EXPECT_EQ(movieWidthGetter(large.get(), 0), 64);
    EXPECT_FALSE(getMovieMovie(nullptr));
    const Object empty = Object::Adopt(buildMovie(nullptr, 0, 0));
    ASSERT_TRUE(empty);
    EXPECT_FALSE(getMovieMovie(empty.get()));
    EXPECT_EQ(movieWidthGetter(empty.get(), 0), 0);
    KOVASetMovieMovie(empty.get(), second);
    EXPECT_EQ(movieWidthGetter(empty.get(), 0), 96);

    int32_t error = 0;
    const int16_t file = OpenFork(folder.Write("open", ""), Access::kReadWrite, Sharing::kShared, error);
    ASSERT_GE(DescriptorOf(file), 0);
    Object last = Object::Adopt(buildMovie(second, file, 0));
    KOVASetMovieMovie(last.get(), nullptr);
    last = {};
    EXPECT_LT(DescriptorOf(file), 0) << "its file closes with it, also without a movie";
    markMovieDirty(nullptr);
  });
}

TEST(Movie, ComesFromResources) {
  InOwnProcess([] {
    const TestFolder folder;
    const std::string film = MakeClip(64, 48, 25, Colors({{kRed, 5}}));
    ApplicationResources().Put("moov"_type, 128, 0, "", film);
    ApplicationResources().Put("MoVA"_type, 129, 0, "", folder.Write("film.avi", film));
    ApplicationResources().Put("MoVA"_type, 130, 0, "", film);
    EXPECT_FALSE(Object::Adopt(RuntimeGetMovieFromResource(127)));
    const Object movie = Object::Adopt(RuntimeGetMovieFromResource(128));
    ASSERT_TRUE(movie);
    EXPECT_EQ(movieWidthGetter(movie.get(), 0), 64);
    EXPECT_EQ(movieHandleGetter(movie.get(), 0), 0);  // measuring it leaves it unloaded
    EXPECT_TRUE(Instance<MovieObject>(movie.get())->file->SystemPath()->ends_with(".avi"));
    const Object copy = Object::Adopt(buildMovie(getMovieMovie(movie.get()), 0, 0));
    EXPECT_EQ(movieWidthGetter(copy.get(), 0), 64);
    for (auto [id, width] : {std::pair(129, 64), {130, 0}, {131, 0}}) {
      const Object named = Object::Adopt(CreateInstance(MovieClass()));
      Instance<MovieObject>(named.get())->source = id;
      LoadMovieObject(named.get());
      EXPECT_EQ(movieHandleGetter(named.get(), 0) != 0, width > 0) << id;
      EXPECT_EQ(movieWidthGetter(named.get(), 0), width) << id;
    }
  });
}

TEST(Movie, OfAnAddressIsntWaitedFor) {
  InOwnProcess([] {
    const TestFolder folder;
    const std::string url = "file://" + folder.Write("film.avi", MakeClip(64, 48, 25, Colors({{kRed, 5}})));
    EXPECT_FALSE(Object::Adopt(openURLMovie(string("nobody:knows").storage())));
    EXPECT_FALSE(Object::Adopt(openURLMovie(nullptr)));
    const Object movie = Object::Adopt(openURLMovie(string(url, kUTF8).storage()));
    ASSERT_TRUE(movie);
    for (int i = 0; i < 100 && !movieWidthGetter(movie.get(), 0); ++i)
      WaitUntil(Clock::Now() + std::chrono::seconds(1));
    EXPECT_EQ(movieWidthGetter(movie.get(), 0), 64);
  });
}

TEST(Movie, HasASoundThatCanBePlayedAlone) {
  InOwnProcess([] {
    const TestFolder folder;
    std::vector<int16_t> sound(44100 / 5, 1000);
    const std::string path = folder.Write("film.avi", MakeClip(64, 48, 25, Colors({{kRed, 5}}), sound));
    const Object made = Object::Adopt(FolderItemOpenSound(Object::Adopt(NewFolderItem(path)).get()));
    ASSERT_TRUE(made);
    const SoundHandle handle = GetSoundHandle(made.get());
    const auto found = ParseSoundResource(*handle);
    EXPECT_EQ(found->Length(), sound.size());
    EXPECT_EQ(found->rate, 44100);
    folder.Write("film.avi", MakeClip(64, 48, 25, Colors({{kRed, 5}})));
    EXPECT_FALSE(Object::Adopt(FolderItemOpenSound(Object::Adopt(NewFolderItem(path)).get())));
  });
}

TEST(Movie, ComesOutOfAVirtualVolume) {
  const TestFolder temporary, folder;
  const Environment place("TMPDIR", temporary.path().c_str());
  InOwnProcess([&] {
    const std::string film =
        folder.Write("film.avi", MakeClip(64, 48, 25, Colors({{kRed, 5}}), std::vector<int16_t>(44100 / 5, 1000)));
    const Object packed = InVolume(folder, Object::Adopt(NewFolderItem(film)));
    std::filesystem::remove(film);
    Object movie = Object::Adopt(FolderItemOpenMovie(packed.get()));
    const Object sound = Object::Adopt(FolderItemOpenSound(packed.get())),
                 other = Object::Adopt(FolderItemOpenMovie(packed.get()));
    EXPECT_EQ(movie ? movieWidthGetter(movie.get(), 0) : 0, 64);
    EXPECT_TRUE(sound && other);
    EXPECT_EQ(temporary.Count(), 2);
    movie = {};
    EXPECT_EQ(temporary.Count(), 1) << "its copy goes with it";
    runShutdownAll();
    EXPECT_EQ(temporary.Count(), 0) << "and all others with the application";
  });
}
}  // namespace
}  // namespace qz
