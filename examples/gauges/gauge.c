/* A plug-in with a control: a gauge that the user sets by mouse and keys, and whose needle follows by and by. And with
 * a function that makes a picture of its own pixels. */
#include <math.h>
#include <stdlib.h>

#include "qzruntime/graphics/RuntimeGraphics.h"
#include "qzruntime/plugins/controls.h"

/* The functions of the library that it uses. Their names here are those there. */
#define USED(use)                                                                                            \
  use(GetEventInstance) use(KOVABuildPictureFromBuffer) use(KOVAGetControlFocus) use(KOVAGetControlGraphics) \
      use(KOVAInvalidateControl) use(KOVASetControlFocus) use(KOVAUnlockObject) use(PluginGetControlBounds)  \
          use(RuntimeGraphicsDrawLine) use(RuntimeGraphicsDrawRect) use(RuntimeGraphicsFillOval)             \
              use(RuntimeGraphicsFillRect) use(graphicsForeColorSetter) use(graphicsPenWidthSetter)
/* Keeps a chosen value and a needle that trails behind it, and calls the host library through
   pointers in one table. The list USED makes both the table's members and the lookups in
   KOVAPluginMain, so a function added there gets both; nothing else here may run before they are
   filled. Mouse and keys end in Set, which stores the value and raises Changed. Idle then moves
   the needle step by step and raises Arrived, while Redraw paints both numbers from the control's
   data. Dusk stands apart and shares only the table. */
struct Library {
#define DECLARE(function) __typeof__(&function) function;
  USED(DECLARE)
};
static struct Library library;

typedef struct Gauge {
  int32_t value; /* 0 to 100 */
  int32_t shown; /* where the needle is on its way there */
} Gauge;
/* Declared ahead of its initialiser near the end, because the handlers need its address to find
   their data and the initialiser in turn needs the handlers. */
static KOVAcontrol gauge;
/* The order counts: Set raises events[0] and Idle events[1]. */
static KOVAevent events[] = {{.declaration = "Changed(value As Integer)"}, {.declaration = "Arrived()"}};

/* Clamps first, so that Right at 100 asks for 101, gets 100 and ends without a redraw or an event.
   The value is stored before Changed is raised, so a handler that reads it finds the new one. */
static void Set(RuntimeObject* self, int32_t value) {
  Gauge* data = KOVA_DATA(Gauge, self, &gauge);
  value = value < 0 ? 0 : value > 100 ? 100 : value;
  if (value == data->value) return;
  data->value = value;
  library.KOVAInvalidateControl(self);
  void (*changed)(RuntimeObject*, int32_t) =
      (void (*)(RuntimeObject*, int32_t))library.GetEventInstance(self, events[0].event);
  if (changed) changed(self, value);
}

/* ---- Drawing ---- */

enum { kEdge = 10 }; /* beside the scale */

static KOVArect BoundsOf(RuntimeObject* self) {
  KOVArect bounds;
  library.PluginGetControlBounds(self, &bounds);
  return bounds;
}

static void Redraw(RuntimeObject* self) {
  const Gauge* data = KOVA_DATA(Gauge, self, &gauge);
  const KOVArect bounds = BoundsOf(self);
  const int32_t width = bounds.right - bounds.left, height = bounds.bottom - bounds.top;
  /* A control 320 wide and 40 high has a scale 300 long around the height 20. Drawing starts at 0,
     0 in the control, so only the differences of the bounds matter here. */
  const int32_t length = width - 2 * kEdge, middle = height / 2;
  RuntimeObject* graphics = library.KOVAGetControlGraphics(self);
  if (!graphics) return;
  library.graphicsForeColorSetter(graphics, 0, 0xFFFFFF);
  library.RuntimeGraphicsFillRect(graphics, 0, 0, width, height);
  library.graphicsForeColorSetter(graphics, 0, library.KOVAGetControlFocus(self) ? 0x3070C0 : 0xB0B0B0);
  library.RuntimeGraphicsDrawRect(graphics, 0, 0, width, height);
  library.graphicsForeColorSetter(graphics, 0, 0xE4E4E4);
  library.RuntimeGraphicsFillRect(graphics, kEdge, middle - 3, length, 6);
  library.graphicsForeColorSetter(graphics, 0, 0x60A060);
  /* Multiplying before dividing keeps the whole-number result exact to the pixel: 300 * 37 / 100
     is 111, while 37 / 100 would be 0. */
  library.RuntimeGraphicsFillRect(graphics, kEdge, middle - 3, length * data->value / 100, 6);
  library.graphicsForeColorSetter(graphics, 0, 0x808080);
  /* Eleven marks for ten steps; 0, 5 and 10 are longer, as mark % 5 is 0 there. */
  for (int32_t mark = 0; mark <= 10; ++mark) {
    const int32_t x = kEdge + length * mark / 10;
    library.RuntimeGraphicsDrawLine(graphics, x, middle + 7, x, middle + (mark % 5 ? 10 : 14));
  }
  library.graphicsForeColorSetter(graphics, 0, 0xC04030);
  /* Less 5, half the oval's width, so that its centre is on the value. It comes last to lie over
     the bar. */
  library.RuntimeGraphicsFillOval(graphics, kEdge + length * data->shown / 100 - 5, middle - 5, 10, 10);
  library.KOVAUnlockObject(graphics);
}

/* ---- What the user does ---- */

static void Drag(RuntimeObject* self, int32_t x, int32_t y) {
  (void)y;
  const KOVArect bounds = BoundsOf(self);
  const int32_t length = bounds.right - bounds.left - 2 * kEdge;
  /* Here x counts from the same origin as the bounds. With left 20 and length 300, x = 180 gives
     100 * 150 / 300 = 50. Beyond the ends the result is below 0 or above 100, and Set clamps it.
     The test also keeps the division from a length of 0. */
  if (length > 0) Set(self, (int32_t)lround(100.0 * (x - bounds.left - kEdge) / length));
}
static uint8_t Click(RuntimeObject* self, int32_t x, int32_t y, int32_t modifiers) {
  (void)modifiers;
  library.KOVASetControlFocus(self, 1);
  /* The press itself already sets the value, before the mouse moves. */
  Drag(self, x, y);
  return 1; /* so that it hears of the drag */
}

/* A digit jumps to its ten, so 7 gives 70 and 9 gives 90; the arrows go by one. Returns 1 for
   these keys even when the value stays as it was, and 0 for the others, which it leaves unused. */
static uint8_t KeyPress(RuntimeObject* self, int32_t character, int32_t key, int32_t modifiers) {
  (void)key, (void)modifiers;
  const int32_t value = KOVA_DATA(Gauge, self, &gauge)->value;
  if (character >= '0' && character <= '9')
    Set(self, 10 * (character - '0'));
  else if (character == kCharLeft || character == kCharRight)
    Set(self, value + (character == kCharLeft ? -1 : 1));
  else
    return 0;
  return 1;
}

/* The border's colour depends on the focus, so gaining and losing it both need a redraw. */
static void FocusHasChanged(RuntimeObject* self) { library.KOVAInvalidateControl(self); }

static void Idle(RuntimeObject* self) {
  Gauge* data = KOVA_DATA(Gauge, self, &gauge);
  const int32_t way = data->value - data->shown;
  if (!way) return;
  /* At most 15 a call, and the last step is just what remains: from 0 to 50 the needle stops at
     15, 30, 45 and 50. It can't overshoot, so the two become equal and Arrived is raised once; the
     next call returns early. */
  data->shown += abs(way) < 15 ? way : way > 0 ? 15 : -15;
  library.KOVAInvalidateControl(self);
  void (*arrived)(RuntimeObject*) = (void (*)(RuntimeObject*))library.GetEventInstance(self, events[1].event);
  if (arrived && data->shown == data->value) arrived(self);
}

/* ---- A picture ---- */

static RuntimeObject* Dusk(int32_t width, int32_t height) {
  /* The limits keep the size at 3 * 4095 * 4095 bytes or less, which fits the unsigned product. A
     size outside them gives null, as does a failed allocation. */
  uint8_t* pixels = width > 0 && height > 0 && width < 4096 && height < 4096 ? malloc(3u * width * height) : NULL;
  if (!pixels) return NULL;
  uint8_t* next = pixels;
  for (int32_t y = 0; y < height; ++y)
    for (int32_t x = 0; x < width; ++x) {
      /* It is 1 at 70 % of the width and 65 % of the height and fades with distance: in a picture
         160 high it falls to 1/e at 32 pixels. The colours below blend towards the sun by it and
         stay within a byte. */
      const double sun = exp(-(pow(x - width * 0.7, 2) + pow(y - height * 0.65, 2)) / (height * height * 0.04));
      const double down = (double)y / height;
      *next++ = (uint8_t)(40 + 190 * down + (255 - 40 - 190 * down) * sun);
      *next++ = (uint8_t)(50 + 70 * down + (235 - 50 - 70 * down) * sun);
      *next++ = (uint8_t)(110 - 30 * down + 90 * sun);
    }
  RuntimeObject* picture = library.KOVABuildPictureFromBuffer(width, height, kPixelsRGB, pixels, 3 * width);
  /* The buffer belongs to this function and is freed whether or not a picture came of it. */
  free(pixels);
  return picture;
}

/* ---- The records ---- */

static KOVAproperty properties[] = {{.name = "Value",
                                     .type = "Integer",
                                     .flags = kPropertyInvalidates,
                                     .getter = KOVA_FIELD,
                                     .setter = KOVA_FIELD,
                                     .parameter = offsetof(Gauge, value)}};
static KOVAcontrolBehaviour behaviour = {.redraw = Redraw,
                                         .click = Click,
                                         .mouseDrag = Drag,
                                         .keyPress = KeyPress,
                                         .gainedFocus = FocusHasChanged,
                                         .lostFocus = FocusHasChanged,
                                         .idle = Idle};
/* The counts must match the arrays above, and dataSize must cover the whole Gauge that the
   handlers read. */
static KOVAcontrol gauge = {.version = kPluginVersion,
                            .name = "Gauge",
                            .dataSize = sizeof(Gauge),
                            .flags = kControlTakesFocus,
                            .properties = properties,
                            .propertyCount = 1,
                            .events = events,
                            .eventCount = 2,
                            .behaviour = &behaviour};
/* A program finds the function by this very text, so a change here must be made in the caller's
   lookup too. */
static KOVAmethodDefinition dusk = {.function = (RuntimeFunction)Dusk,
                                    .declaration = "Dusk(width As Integer, height As Integer) As Picture"};

void KOVAPluginMain(KOVAResolver resolve) {
#define FIND(function) library.function = KOVA_FUNCTION(resolve, function);
  /* Fills the table before anything is registered, so that no handler can meet an empty pointer. */
  USED(FIND)
  KOVA_FUNCTION(resolve, RegisterPluginVersion)(kPluginVersion);
  KOVA_FUNCTION(resolve, PluginRegisterControl)(&gauge);
  KOVA_FUNCTION(resolve, PluginRegisterMethod)(&dusk);
}
