/* A hook of ALSA's configuration, for a sound device that takes its time to end: as many milliseconds as the variable
 * QZ_CLOSING says. Tells standard error when the device is opened once more meanwhile. It can't be opened while the
 * file that the variable QZ_DEVICE names isn't there. */
#define PIC /* for ALSA: it is loaded by name */
#include <alsa/asoundlib.h>
#include <stdatomic.h>
#include <stdio.h>
#include <stdlib.h>
#include <unistd.h>

static atomic_int opened;

static int Close(snd_pcm_hook_t* hook) {
  (void)hook;
  usleep((useconds_t)atoi(getenv("QZ_CLOSING")) * 1000);
  --opened;
  return 0;
}

int Hang(snd_pcm_t* device, snd_config_t* options) {
  (void)options;
  const char* file = getenv("QZ_DEVICE");
  if (file && access(file, F_OK) != 0) return -ENODEV;
  if (opened++) fputs("opened twice\n", stderr);
  snd_pcm_hook_t* hook;
  return snd_pcm_hook_add(&hook, device, SND_PCM_HOOK_TYPE_CLOSE, Close, NULL);
}
SND_DLSYM_BUILD_VERSION(Hang, SND_PCM_DLSYM_VERSION)
