/* Makes films of the kinds that phones and browsers record. */
#include <gst/gst.h>

void MakeFilm(const char* pipeline) { /* as gst-launch would */
  gst_init(NULL, NULL);
  GstElement* maker = gst_parse_launch(pipeline, NULL);
  gst_element_set_state(maker, GST_STATE_PLAYING);
  GstBus* bus = gst_element_get_bus(maker);
  gst_message_unref(gst_bus_timed_pop_filtered(bus, GST_CLOCK_TIME_NONE, GST_MESSAGE_EOS | GST_MESSAGE_ERROR));
  gst_object_unref(bus);
  gst_element_set_state(maker, GST_STATE_NULL);
  gst_object_unref(maker);
}
