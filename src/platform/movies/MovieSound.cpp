#include <gst/audio/audio-format.h>
#include <sys/stat.h>

#include "platform/movies/GStreamer.h"
#include "platform/sound/SampledSound.h"

namespace qz {
namespace {
// False: so many turns of 10 ms brought no news.
bool ReadSound(const GStreamerFunctions* gst, const std::string& path, int patience, SoundWriter& writer) {
  const Owned<GstElement> reader(gst->gst_parse_launch(
      "uridecodebin name=file caps=audio/x-raw expose-all-streams=false ! audioconvert ! "
      "appsink name=samples sync=false caps=audio/x-raw,format=" GST_AUDIO_NE(S16) ",layout=interleaved,channels=[1,2]",
      nullptr));
  if (!reader) return true;
  auto* pipeline = reinterpret_cast<GstBin*>(reader.get());
  const Owned<GstElement> file(gst->gst_bin_get_by_name(pipeline, "file"));
  const Owned<GstElement> sink(gst->gst_bin_get_by_name(pipeline, "samples"));
  gst->g_object_set(file.get(), "uri", ToURL(path).c_str(), nullptr);
  gst->gst_element_set_state(reader.get(), GST_STATE_PLAYING);

  const Owned<GstBus> bus(gst->gst_element_get_bus(reader.get()));
  auto* const output = reinterpret_cast<GstAppSink*>(sink.get());
  int turns = 0;
  for (; turns < patience && !gst->gst_app_sink_is_eos(output); ++turns) {
    const Owned<GstSample> piece(gst->gst_app_sink_try_pull_sample(output, 10 * GST_MSECOND));
    if (!piece) {
      const Owned<GstMessage> end(
          gst->gst_bus_timed_pop_filtered(bus.get(), 0, GstMessageType(GST_MESSAGE_ERROR | GST_MESSAGE_EOS)));
      if (end) break;
      continue;
    }
    turns = 0;
    const GstStructure* format = gst->gst_caps_get_structure(gst->gst_sample_get_caps(piece.get()), 0);
    int channels = 1, rate = kMixRate;
    gst->gst_structure_get_int(format, "channels", &channels);
    gst->gst_structure_get_int(format, "rate", &rate);
    writer.Begin(channels, rate);
    GstMapInfo bytes;
    GstBuffer* buffer = gst->gst_sample_get_buffer(piece.get());
    if (!buffer || !gst->gst_buffer_map(buffer, &bytes, GST_MAP_READ)) continue;
    const bool isAdded = writer.Add({reinterpret_cast<const int16_t*>(bytes.data), bytes.size / sizeof(int16_t)});
    gst->gst_buffer_unmap(buffer, &bytes);
    if (!isAdded) break;
  }
  gst->gst_element_set_state(reader.get(), GST_STATE_NULL);
  return turns < patience;
}
}  // namespace

std::string ReadMovieSound(const std::string& path) {
  const GStreamerFunctions* gst = GStreamer();
  struct stat file;
  if (!gst || stat(path.c_str(), &file) != 0) return {};
  const SoundWriter empty(static_cast<uint64_t>(file.st_size));
  SoundWriter writer = empty;
  for (int patience : {100, 200, 800})  // it loses an error now and then
    if (ReadSound(gst, path, patience, writer = empty)) break;
  return writer.Finish();
}
}  // namespace qz
