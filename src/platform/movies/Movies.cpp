#include "platform/toolbox/Movies.h"

#include <sys/stat.h>

#include <algorithm>
#include <atomic>
#include <cmath>
#include <future>
#include <mutex>
#include <utility>

#include "platform/drawing/Port.h"
#include "platform/movies/GStreamer.h"
#include "platform/sound/threads.h"
#include "platform/wait.h"

namespace qz {
namespace {
// With a file that doesn't tell its size. GStreamer loses an error now and then: another time it tells it. In all it is
// enough for a disk that has to start first.
constexpr GstClockTime kPatience[] = {GST_SECOND, 2 * GST_SECOND, 8 * GST_SECOND};
constexpr double kSecond = GST_SECOND;

// What GStreamer's threads leave for the main thread.
struct News {
  std::mutex mutex;
  Owned<GstSample> picture;  // the latest; under the lock, as is the next
  uint32_t changes = 0;
  std::atomic<bool> hasEnded = false, hasFailed = false;
  std::atomic<bool> isAwaited = false;  // the network is slower than the movie: it rests until enough has come

  void Take(GstSample* sample) {
    Owned<GstSample> taken(sample);
    if (!taken) return;
    {
      const std::lock_guard lock(mutex);
      picture.swap(taken);
      ++changes;
    }
    Wake();
  }
  Owned<GstSample> Picture() {  // null: there is none yet
    const std::lock_guard lock(mutex);
    if (picture) GStreamer()->gst_mini_object_ref(reinterpret_cast<GstMiniObject*>(picture.get()));
    return Owned<GstSample>(picture.get());
  }
};

GstFlowReturn TakeFirst(GstAppSink* sink, gpointer news) {
  static_cast<News*>(news)->Take(GStreamer()->gst_app_sink_pull_preroll(sink));
  return GST_FLOW_OK;
}
GstFlowReturn TakeNext(GstAppSink* sink, gpointer news) {
  static_cast<News*>(news)->Take(GStreamer()->gst_app_sink_pull_sample(sink));
  return GST_FLOW_OK;
}
GstBusSyncReply TakeMessage(GstBus*, GstMessage* taken, gpointer data) {
  const Owned<GstMessage> message(taken);
  News& news = *static_cast<News*>(data);
  if (GST_MESSAGE_TYPE(taken) == GST_MESSAGE_EOS) news.hasEnded = true;
  if (GST_MESSAGE_TYPE(taken) == GST_MESSAGE_ERROR) news.hasFailed = true;
  if (GST_MESSAGE_TYPE(taken) == GST_MESSAGE_BUFFERING) {
    gint percent = 0;
    GStreamer()->gst_message_parse_buffering(taken, &percent);
    if (news.isAwaited.exchange(percent < 100) != (percent < 100)) Wake();
  }
  if (GST_MESSAGE_TYPE(taken) & (GST_MESSAGE_EOS | GST_MESSAGE_ERROR | GST_MESSAGE_ASYNC_DONE)) Wake();
  return GST_BUS_DROP;
}

// What GStreamer plays. A thread that waits for a sound server which hangs keeps it.
struct Pipeline {
  News news;
  Owned<GstElement> player;
  std::mutex changing;
  std::atomic<GstState> wanted = GST_STATE_NULL;
};

class PlayedMovie final : public Movie {
 public:
  explicit PlayedMovie(const std::string& url) {
    player_.reset(gst_.gst_element_factory_make("playbin", nullptr));
    GstElement* sink = player_ ? gst_.gst_element_factory_make("appsink", nullptr) : nullptr;
    if (!sink) return;
    const Owned<GstCaps> pixels(gst_.gst_caps_from_string(G_BYTE_ORDER == G_LITTLE_ENDIAN
                                                              ? "video/x-raw,format=BGRx,pixel-aspect-ratio=1/1"
                                                              : "video/x-raw,format=xRGB,pixel-aspect-ratio=1/1"));
    gst_.g_object_set(sink, "caps", pixels.get(), "max-buffers", 2u, "drop", TRUE, "enable-last-sample", FALSE,
                      nullptr);
    GstAppSinkCallbacks callbacks = {};
    callbacks.new_preroll = TakeFirst;
    callbacks.new_sample = TakeNext;
    gst_.gst_app_sink_set_callbacks(reinterpret_cast<GstAppSink*>(sink), &callbacks, &news_, nullptr);
    constexpr int kFlags = 0x213;  // pictures, sound, its volume, and whole pictures where the file has halves
    gst_.g_object_set(player_.get(), "uri", url.c_str(), "video-sink", sink, "flags", kFlags, nullptr);
    // Some sound devices take everything at once.
    const Owned<GstClock> clock(gst_.gst_system_clock_obtain());
    gst_.gst_pipeline_use_clock(reinterpret_cast<GstPipeline*>(player_.get()), clock.get());
    const Owned<GstBus> bus(gst_.gst_element_get_bus(player_.get()));
    gst_.gst_bus_set_sync_handler(bus.get(), TakeMessage, &news_, nullptr);
    isOpen_ = gst_.gst_element_set_state(player_.get(), GST_STATE_PAUSED) != GST_STATE_CHANGE_FAILURE;
  }
  ~PlayedMovie() override {
    if (player_) SetState(GST_STATE_NULL);  // its threads have ended then
  }

  bool IsOpen() const { return isOpen_; }
  bool WaitUntilRead(const std::string& path) {  // false: it holds no movie
    path_ = path;
    for (GstClockTime patience : kPatience) {
      const auto result = gst_.gst_element_get_state(player_.get(), nullptr, nullptr, patience);
      if (result != GST_STATE_CHANGE_ASYNC) return result == GST_STATE_CHANGE_SUCCESS;
      gst_.gst_element_set_state(player_.get(), GST_STATE_NULL);
      gst_.gst_element_set_state(player_.get(), GST_STATE_PAUSED);
    }
    return false;
  }

  // ---- The picture ----

  Rect NaturalBox() const override {
    const Owned<GstSample> picture = news_.Picture();
    const Format format = FormatOf(picture.get());
    return {0, 0, ToCoordinate(format.height), ToCoordinate(format.width)};
  }
  uint32_t Changes() const override {
    const std::lock_guard lock(news_.mutex);
    return news_.changes;
  }

  void Draw(const Rect& bounds) const override {
    const Owned<GstSample> picture = news_.Picture();
    const Format format = FormatOf(picture.get());
    cairo_t* painter = format.width ? GetPort()->Painter() : nullptr;
    GstBuffer* buffer = painter && !EmptyRect(bounds) ? gst_.gst_sample_get_buffer(picture.get()) : nullptr;
    GstMapInfo bytes;
    if (!buffer || !gst_.gst_buffer_map(buffer, &bytes, GST_MAP_READ)) return;
    if (bytes.size >= size_t(format.width) * size_t(format.height) * 4) {
      const Surface pixels(cairo_image_surface_create_for_data(bytes.data, CAIRO_FORMAT_RGB24, format.width,
                                                               format.height, 4 * format.width));
      Paint(painter, pixels.get(), format, bounds);
      cairo_surface_finish(pixels.get());
    }
    gst_.gst_buffer_unmap(buffer, &bytes);
    GetPort()->Touch(bounds);
  }

  // ---- Time ----

  double Duration() const override {
    gint64 length = 0;
    return gst_.gst_element_query_duration(player_.get(), GST_FORMAT_TIME, &length) && length > 0 ? length / kSecond
                                                                                                  : 0;
  }
  double Time() const override {
    gint64 time = 0;
    if (isAtEnd_) return Duration();
    if (gst_.gst_element_query_position(player_.get(), GST_FORMAT_TIME, &time)) time_ = time / kSecond;
    return time_;
  }
  void SetTime(double time) override {
    isAtEnd_ = false;
    Seek(std::clamp(time, 0.0, std::max(Duration(), 0.0)), 1);
  }
  void Step(int pictures) override {
    const Owned<GstSample> picture = news_.Picture();
    SetTime(Time() + pictures * FormatOf(picture.get()).seconds);
  }

  double Rate() const override { return rate_; }
  void SetRate(double rate) override {
    if (news_.hasFailed) StartAnew();
    if (rate && std::exchange(isAtEnd_, false)) Seek(0, 1);
    rate_ = rate;
    SetPlaying(rate != 0 && !news_.isAwaited);
  }
  void SetLooping(bool loops) override { loops_ = loops; }
  void SetPalindrome(bool turns) override { turns_ = turns; }
  void SetMuted(bool muted) override {
    isMuted_ = muted;
    gst_.g_object_set(player_.get(), "mute", gboolean{muted}, nullptr);
  }
  bool IsMuted() const override { return isMuted_; }

  void Idle() override {
    if (news_.hasFailed) StartAnew();
    if (const bool plays = rate_ != 0 && !news_.isAwaited; plays != isPlaying_) SetPlaying(plays);
    if (!news_.hasEnded.exchange(false)) return;
    const bool wasBackwards = direction_ < 0;
    if (!loops_ && !turns_) {
      isAtEnd_ = !wasBackwards;
      if (wasBackwards) Seek(0, 1);
      SetResting();
    } else if (!turns_ || wasBackwards || !Seek(Duration(), -1)) {
      Seek(0, 1);
    }
  }

 private:
  struct Format {
    int width = 0, height = 0;
    double seconds = 0;  // that a picture is seen
  };
  Format FormatOf(GstSample* picture) const {
    Format format;
    GstCaps* caps = picture ? gst_.gst_sample_get_caps(picture) : nullptr;
    const GstStructure* fields = caps ? gst_.gst_caps_get_structure(caps, 0) : nullptr;
    int pictures = 0, seconds = 0;
    if (!fields || !gst_.gst_structure_get_int(fields, "width", &format.width) ||
        !gst_.gst_structure_get_int(fields, "height", &format.height))
      return {};
    const bool isEven = gst_.gst_structure_get_fraction(fields, "framerate", &pictures, &seconds) && pictures > 0;
    format.seconds = isEven ? double(seconds) / pictures : 0.04;
    return format;
  }

  static void Paint(cairo_t* painter, cairo_surface_t* pixels, const Format& format, const Rect& bounds) {
    const int width = bounds.right - bounds.left, height = bounds.bottom - bounds.top;
    cairo_save(painter);
    cairo_translate(painter, bounds.left, bounds.top);
    cairo_rectangle(painter, 0, 0, width, height);
    cairo_scale(painter, double(width) / format.width, double(height) / format.height);
    cairo_set_source_surface(painter, pixels, 0, 0);
    cairo_pattern_set_filter(cairo_get_source(painter), CAIRO_FILTER_BILINEAR);
    cairo_pattern_set_extend(cairo_get_source(painter), CAIRO_EXTEND_PAD);  // so that no edge is half transparent
    cairo_fill(painter);
    cairo_restore(painter);
  }

  // After an error all other requests may wait for ever. The next time that it plays, it is read from the beginning.
  void StartAnew() {
    SetState(GST_STATE_NULL);
    news_.hasFailed = news_.hasEnded = news_.isAwaited = isAtEnd_ = isPlaying_ = false;
    rate_ = time_ = 0;
    direction_ = 1;
  }

  // GStreamer waits for the sound server. When that hangs, another thread goes on waiting, so that the application can
  // end. The state that is wanted last comes last.
  GstStateChangeReturn SetState(GstState state) {
    static auto& changes = *new std::atomic<int>(0);
    const auto patience = std::chrono::seconds(changes++ ? 0 : 1);  // one wait is enough for all movies
    pipeline_->wanted = state;
    const auto result = std::make_shared<std::promise<GstStateChangeReturn>>();
    auto change = [pipeline = pipeline_, result]() mutable {
      std::unique_lock lock(pipeline->changing);
      const auto changed = GStreamer()->gst_element_set_state(pipeline->player.get(), pipeline->wanted);
      lock.unlock();
      pipeline.reset();  // before the main thread goes on, which may be about to end the process
      --changes;
      result->set_value(changed);
    };
    if (!StartThread(change)) change();
    std::future<GstStateChangeReturn> changed = result->get_future();
    return changed.wait_for(patience) == std::future_status::ready ? changed.get() : GST_STATE_CHANGE_ASYNC;
  }

  bool Seek(double time, int direction) {  // false: it can't go there, or not backwards
    if (news_.hasFailed) return false;
    const auto place = static_cast<gint64>(time * kSecond);
    const bool isForward = direction > 0;
    const bool goes = gst_.gst_element_seek(player_.get(), direction, GST_FORMAT_TIME,
                                            GstSeekFlags(GST_SEEK_FLAG_FLUSH | GST_SEEK_FLAG_ACCURATE),
                                            GST_SEEK_TYPE_SET, isForward ? place : 0,
                                            isForward ? GST_SEEK_TYPE_NONE : GST_SEEK_TYPE_SET, isForward ? -1 : place);
    if (goes) direction_ = direction, time_ = time;
    return goes;
  }
  void SetResting() {
    rate_ = 0;
    SetPlaying(false);
  }
  void SetPlaying(bool plays) {
    isPlaying_ = plays;
    if (SetState(plays ? GST_STATE_PLAYING : GST_STATE_PAUSED) != GST_STATE_CHANGE_FAILURE) return;
    news_.hasFailed = true;
    Wake();
  }

  const GStreamerFunctions& gst_ = *GStreamer();
  const std::shared_ptr<Pipeline> pipeline_ = std::make_shared<Pipeline>();
  News& news_ = pipeline_->news;
  Owned<GstElement>& player_ = pipeline_->player;
  bool isOpen_ = false;
  double rate_ = 0;
  mutable double time_ = 0;  // when it was asked last
  int direction_ = 1;
  bool isPlaying_ = false;  // as GStreamer was told last
  bool isAtEnd_ = false, loops_ = false, turns_ = false, isMuted_ = false;
};
}  // namespace

bool CanPlayMovies() { return GStreamerFunctions::Get(); }

MovieRef OpenMovieFile(const std::string& path) {
  struct stat file;
  if (!GStreamer() || stat(path.c_str(), &file) != 0 || !S_ISREG(file.st_mode)) return nullptr;
  auto movie = std::make_shared<PlayedMovie>(ToURL(path));
  return movie->IsOpen() && movie->WaitUntilRead(path) ? movie : nullptr;
}

MovieRef OpenMovieURL(const std::string& url) {
  if (!GStreamer()) return nullptr;
  char* protocol = GStreamer()->gst_uri_get_protocol(url.c_str());
  const bool isKnown = protocol && GStreamer()->gst_uri_protocol_is_supported(GST_URI_SRC, protocol);
  GStreamer()->g_free(protocol);
  auto movie = isKnown ? std::make_shared<PlayedMovie>(url) : nullptr;
  return movie && movie->IsOpen() ? movie : nullptr;
}
}  // namespace qz
