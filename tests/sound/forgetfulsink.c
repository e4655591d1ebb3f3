/* Where GStreamer's films are heard: a sound device that tells in each round, soon after its start, that centuries have
 * passed, and stays there; or one that counts how long it has rested before it starts, and never goes back. Its server
 * can be another one from then on: a film that plays on with the old one waits for itself. */
#include <gst/audio/audio.h>

static int asked; /* for its time, since it started */
static GstClockTime rested, told;
static gboolean waits; /* for itself, as soon as it plays */
static GstClockTime (*tell)(GstClock* clock, gpointer sink);
static GstStateChangeReturn (*change)(GstElement* sink, GstStateChange step);
static int servers; /* that have ended */
static int* heard;  /* pieces of sound, with the server that is there */
static GstCaps* (*tellFormats)(GstBaseSink* sink, GstCaps* filter);

static GstClockTime Tell(GstClock* clock, gpointer sink) {
  if (!rested) return asked++ ? GST_CLOCK_TIME_NONE / 8 : tell(clock, sink);
  const GstClockTime time = tell(clock, sink);
  if (!time) told = rested;
  return MAX(time, told);
}
static GstStateChangeReturn Change(GstElement* sink, GstStateChange step) {
  if (step == GST_STATE_CHANGE_PAUSED_TO_PLAYING) asked = 0;
  return change(sink, step);
}

static void Begin(GTypeInstance* its, gpointer itsClass) {
  (void)itsClass;
  GstAudioClock* clock = (GstAudioClock*)GST_AUDIO_BASE_SINK(its)->provided_clock;
  tell = clock->func, clock->func = Tell;
  g_object_set_data(G_OBJECT(its), "server", GINT_TO_POINTER(servers));
}
static gboolean HasServer(gpointer sink) { return g_object_get_data(sink, "server") == GINT_TO_POINTER(servers); }
static GstCaps* TellFormats(GstBaseSink* sink, GstCaps* filter) {
  if (!HasServer(sink)) GST_ELEMENT_ERROR(sink, RESOURCE, FAILED, ("The sound server has ended."), (NULL));
  return tellFormats(sink, filter);
}
static gboolean Do(GstAudioSink* sink) { return sink != NULL; }
static gboolean Prepare(GstAudioSink* sink, GstAudioRingBufferSpec* format) { return sink && format; }
static guint Delay(GstAudioSink* sink) { return sink == NULL; }
static gint Write(GstAudioSink* sink, gpointer samples, guint size) {
  (void)samples;
  while (waits || !HasServer(sink)) GST_OBJECT_LOCK(sink);
  if (heard) ++*heard;
  g_usleep(size * G_GUINT64_CONSTANT(1000000) / (2 * 44100));
  return (gint)size;
}
static void Describe(gpointer itsClass, gpointer data) {
  (void)data;
  GstAudioSinkClass* its = itsClass;
  its->open = its->unprepare = its->close = Do;
  its->prepare = Prepare, its->write = Write, its->delay = Delay;
  tellFormats = GST_BASE_SINK_CLASS(itsClass)->get_caps;
  GST_BASE_SINK_CLASS(itsClass)->get_caps = TellFormats;
  change = GST_ELEMENT_CLASS(itsClass)->change_state;
  GST_ELEMENT_CLASS(itsClass)->change_state = Change;
  gst_element_class_set_static_metadata(itsClass, "Forgetful", "Sink/Audio", "Forgets the time", "Tests");
  gst_element_class_add_pad_template(
      itsClass,
      gst_pad_template_new(
          "sink", GST_PAD_SINK, GST_PAD_ALWAYS,
          gst_caps_from_string("audio/x-raw,format=" GST_AUDIO_NE(S16) ",layout=interleaved,channels=1,rate=44100")));
}

void WaitForItself(void) { waits = TRUE; }
void RestartServer(int* pieces) {
  ++servers;
  heard = pieces;
}

void UseForgetfulSink(int seconds) { /* for the films that are opened from now on. 0: it doesn't count its rest */
  rested = (GstClockTime)seconds * GST_SECOND;
  const GType type = g_type_register_static_simple(GST_TYPE_AUDIO_SINK, "ForgetfulSink", sizeof(GstAudioSinkClass),
                                                   Describe, sizeof(GstAudioSink), Begin, (GTypeFlags)0);
  gst_element_register(NULL, "forgetfulsink", GST_RANK_PRIMARY + 100, type);
}
