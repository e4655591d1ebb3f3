/* A sound device for ALSA that takes its time, as one with a loudspeaker does, and notes when the first sample that
 * isn't silence would be heard. It tells the program, which has the two variables. */
#include <alsa/asoundlib.h>
#include <alsa/pcm_external.h>
#include <stdint.h>
#include <stdlib.h>
#include <sys/timerfd.h>
#include <time.h>
#include <unistd.h>

/* Plays nothing, but computes from the clock how far a real device would have come. Transfer
   counts the frames it is given and looks for the first loud one, whose time it writes to this
   variable; Pointer and Poll tell ALSA how much has been heard since Start. A timer stands in for
   the device's interrupts and wakes those who wait for room. The program sets the variable back to
   0 to listen again. */
extern volatile int64_t heardAt; /* in nanoseconds; 0: not yet, and only then it listens */

/* Samples from -50 to 50 still count as silence. */
enum { kNoise = 50 }; /* who rounds adds some */

typedef struct Stopwatch {
  snd_pcm_ioplug_t io;
  /* When playing began, in nanoseconds of the monotonic clock. */
  int64_t begun;
  /* Frames taken since the last Prepare, not bytes or samples. */
  uint64_t written;
} Stopwatch;

static int64_t Now(void) {
  struct timespec now;
  clock_gettime(CLOCK_MONOTONIC, &now);
  return now.tv_sec * 1000000000LL + now.tv_nsec;
}
/* Frames that have been played by now: half a second at 44,100 Hz makes 22,050. No more can be
   heard than was written, hence the limit. */
static uint64_t Heard(const Stopwatch* watch) {
  uint64_t heard = (uint64_t)(Now() - watch->begun) * watch->io.rate / 1000000000;
  return heard < watch->written ? heard : watch->written;
}

static int Start(snd_pcm_ioplug_t* io) {
  Stopwatch* watch = io->private_data;
  watch->begun = Now();
  /* Fires after a millisecond and then every millisecond. */
  struct itimerspec often = {{0, 1000000}, {0, 1000000}};
  return timerfd_settime(io->poll_fd, 0, &often, NULL);
}
static int Stop(snd_pcm_ioplug_t* io) {
  /* A first time of zero disarms the timer. */
  struct itimerspec never = {{0, 0}, {0, 0}};
  return timerfd_settime(io->poll_fd, 0, &never, NULL);
}
static int Prepare(snd_pcm_ioplug_t* io) {
  ((Stopwatch*)io->private_data)->written = 0;
  ((Stopwatch*)io->private_data)->begun = Now();
  return 0;
}
static snd_pcm_sframes_t Pointer(snd_pcm_ioplug_t* io) {
  if (io->state != SND_PCM_STATE_RUNNING) return 0;
  const uint64_t heard = Heard(io->private_data);
  /* The place in the ring buffer: 1,500 frames heard with a buffer of 1,024 give 476. When all
     that was written has been heard, the device has run dry, which ALSA knows as -EPIPE. */
  return heard < ((Stopwatch*)io->private_data)->written ? (snd_pcm_sframes_t)(heard % io->buffer_size) : -EPIPE;
}
static snd_pcm_sframes_t Transfer(snd_pcm_ioplug_t* io, const snd_pcm_channel_area_t* areas, snd_pcm_uframes_t offset,
                                  snd_pcm_uframes_t size) {
  Stopwatch* watch = io->private_data;
  /* ALSA gives first and step in bits. A frame of two 16-bit samples has a step of 32, so an
     offset of 10 frames is 40 bytes. */
  const int16_t* samples = (const int16_t*)((char*)areas->addr + (areas->first + areas->step * offset) / 8);
  /* Ends with the first loud sample, since heardAt is then set. Just the first channel of each
     pair is looked at. */
  for (snd_pcm_uframes_t i = 0; i < size && !heardAt; ++i)
    if (abs(samples[2 * i]) > kNoise) {
      /* Before Start, the earliest that playing can begin is now. */
      int64_t begun = io->state == SND_PCM_STATE_RUNNING ? watch->begun : Now();
      int64_t at = begun + (int64_t)(watch->written + i) * 1000000000 / io->rate;
      /* A sample that comes after its turn can't be heard before it is there. */
      heardAt = at > Now() ? at : Now();
    }
  /* After the loop, which needs the count of the frames before this block. */
  watch->written += size;
  return (snd_pcm_sframes_t)size;
}
static int Poll(snd_pcm_ioplug_t* io, struct pollfd* polled, unsigned count, unsigned short* events) {
  /* Reading takes the timer's ticks away; otherwise the descriptor would stay readable and the
     caller would wake again at once. It doesn't block, as the timer was made with TFD_NONBLOCK.
     Writing is then reported as possible if the buffer has room. */
  uint64_t ticks;
  (void)count, (void)!read(polled->fd, &ticks, sizeof ticks);
  *events = snd_pcm_ioplug_avail(io, (snd_pcm_uframes_t)(Heard(io->private_data) % io->buffer_size), io->appl_ptr)
                ? POLLOUT
                : 0;
  return 0;
}
static int Close(snd_pcm_ioplug_t* io) {
  /* The descriptor is stored within the block that is freed next, so it goes first. */
  close(io->poll_fd);
  free(io->private_data);
  return 0;
}

SND_PCM_PLUGIN_DEFINE_FUNC(stopwatch) {
  (void)root, (void)conf;
  /* Static, because ALSA calls through it long after this function has returned. */
  static const snd_pcm_ioplug_callback_t callbacks = {.start = Start,
                                                      .stop = Stop,
                                                      .pointer = Pointer,
                                                      .transfer = Transfer,
                                                      .prepare = Prepare,
                                                      .poll_revents = Poll,
                                                      .close = Close};
  Stopwatch* watch = calloc(1, sizeof *watch);
  watch->io.version = SND_PCM_IOPLUG_VERSION;
  watch->io.name = "stopwatch";
  watch->io.callback = &callbacks;
  watch->io.private_data = watch;
  watch->io.poll_fd = timerfd_create(CLOCK_MONOTONIC, TFD_NONBLOCK);
  /* The timer becomes readable, while the program waits to write; Poll translates the one into the
     other. */
  watch->io.poll_events = POLLIN;
  int error = snd_pcm_ioplug_create(&watch->io, name, stream, mode);
  /* Transfer relies on these: interleaved 16-bit samples, and two channels as set below. */
  const unsigned accesses[] = {SND_PCM_ACCESS_RW_INTERLEAVED, SND_PCM_ACCESS_MMAP_INTERLEAVED},
                 format = SND_PCM_FORMAT_S16;
  if (!error) error = snd_pcm_ioplug_set_param_list(&watch->io, SND_PCM_IOPLUG_HW_ACCESS, 2, accesses);
  if (!error) error = snd_pcm_ioplug_set_param_list(&watch->io, SND_PCM_IOPLUG_HW_FORMAT, 1, &format);
  if (!error) error = snd_pcm_ioplug_set_param_minmax(&watch->io, SND_PCM_IOPLUG_HW_CHANNELS, 2, 2);
  if (!error) error = snd_pcm_ioplug_set_param_minmax(&watch->io, SND_PCM_IOPLUG_HW_RATE, 44100, 44100);
  if (!error) error = snd_pcm_ioplug_set_param_minmax(&watch->io, SND_PCM_IOPLUG_HW_PERIOD_BYTES, 256, 1 << 16);
  if (!error) error = snd_pcm_ioplug_set_param_minmax(&watch->io, SND_PCM_IOPLUG_HW_PERIODS, 2, 64);
  *pcmp = watch->io.pcm;
  return error;
}
SND_PCM_PLUGIN_SYMBOL(stopwatch);
