/* A plug-in with a class that others derive from, an interface, and a module. */
#include <math.h>

#include "qzruntime/plugins/plugin.h"

/* Registers a class whose scale changes through Resize, which then raises an event, along with an
   interface and a module of one function. KOVAPluginMain fills this struct before it registers
   anything, since Resize and Destruct call the host through it. */
static struct {
  __typeof__(&GetEventInstance) eventInstance;
  __typeof__(&KOVAUnlockString) unlockString;
} host;

/* The object owns a reference to name, which Destruct gives back. */
typedef struct Shape {
  stringStorage* name;
  double scale;
} Shape;
static KOVAclassDefinition shapeClass;

/* Resize multiplies, so a scale that began at 0 would stay 0 for good. */
static void Construct(RuntimeObject* self) { KOVA_DATA(Shape, self, &shapeClass)->scale = 1; }
static void Destruct(RuntimeObject* self) { host.unlockString(KOVA_DATA(Shape, self, &shapeClass)->name); }

/* Resize takes the first entry by its index, so an event added before it would be raised in its
   place. */
static KOVAevent events[] = {{"Resized(scale As Double)", NULL}};

static void Resize(RuntimeObject* self, double factor) {
  double* scale = &KOVA_DATA(Shape, self, &shapeClass)->scale;
  *scale *= factor;
  /* The cast must agree with the declaration in events: the object, then a double. Null means that
     there is no handler, and the call is left out. */
  void (*resized)(RuntimeObject*, double) = (void (*)(RuntimeObject*, double))host.eventInstance(self, events[0].event);
  /* Hands over the new scale and not the factor: resizing twice by 1.5 reports 1.5, then 2.25. */
  if (resized) resized(self, *scale);
}

/* Scale has no setter, so a program can change it only through Resize and the event isn't missed. */
static KOVAproperty properties[] = {
    {.name = "Name", .type = "String", .getter = KOVA_FIELD, .setter = KOVA_FIELD, .parameter = offsetof(Shape, name)},
    {.name = "Scale", .type = "Double", .getter = KOVA_FIELD, .parameter = offsetof(Shape, scale)}};
static KOVAmethodDefinition methods[] = {
    {.function = (RuntimeFunction)Resize, .declaration = "Resize(factor As Double)"}};
static KOVAclassDefinition shapeClass = {.version = kPluginVersion,
                                         .name = "Shape",
                                         .dataSize = sizeof(Shape),
                                         .constructor = Construct,
                                         .destructor = Destruct,
                                         .properties = properties,
                                         .propertyCount = 2,
                                         .methods = methods,
                                         .methodCount = 1,
                                         .events = events,
                                         .eventCount = 1};

/* An interface has only the declaration; the code comes from the class that implements it. */
static KOVAmethodDefinition measures[] = {{.function = KOVAnoImplementation, .declaration = "Area() As Double"}};
static KOVAinterfaceDefinition measurable = {kPluginVersion, "Measurable", measures, 1};

/* A module's function has no object, hence no self before the declared parameters. Sides of 3 and
   4 give 5. */
static double Diagonal(double width, double height) { return sqrt(width * width + height * height); }
static KOVAmethodDefinition functions[] = {
    {.function = (RuntimeFunction)Diagonal, .declaration = "Diagonal(width As Double, height As Double) As Double"}};
static KOVAmoduleDefinition geometry = {
    .version = kPluginVersion, .name = "Geometry", .methods = functions, .methodCount = 1};

void KOVAPluginMain(KOVAResolver resolve) {
  host.eventInstance = KOVA_FUNCTION(resolve, GetEventInstance);
  host.unlockString = KOVA_FUNCTION(resolve, KOVAUnlockString);
  KOVA_FUNCTION(resolve, RegisterPluginVersion)(kPluginVersion);
  KOVA_FUNCTION(resolve, PluginRegisterClass)(&shapeClass);
  KOVA_FUNCTION(resolve, PluginRegisterInterface)(&measurable);
  KOVA_FUNCTION(resolve, PluginRegisterModule)(&geometry);
}
