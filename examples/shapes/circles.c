/* A plug-in whose class derives from one of another plug-in, which is loaded later. */
#include "qzruntime/plugins/plugin.h"

/* Registers a class that works out its area from its own radius and a scale that it inherits. The
   superclass is known by name alone, so its data is reached through getDouble and not through a
   struct. KOVAPluginMain must fetch that function before Area can run. */
static __typeof__(&KOVAGetPropValueDouble) getDouble;

typedef struct Circle {
  double radius;
} Circle;
/* Declared ahead because Area needs its address to find the object's data, while the full
   definition below needs Area. */
static KOVAclassDefinition circleClass;

static double Area(RuntimeObject* self) {
  double scale = 1; /* a property of the superclass, found by its name */
  getDouble(self, "Scale", &scale);
  /* A radius of 2 at a scale of 1.5 counts as 3, which gives an area of about 28.27. */
  double radius = KOVA_DATA(Circle, self, &circleClass)->radius * scale;
  return 3.14159265358979 * radius * radius;
}

static KOVAproperty properties[] = {{.name = "Radius",
                                     .type = "Double",
                                     .getter = KOVA_FIELD,
                                     .setter = KOVA_FIELD,
                                     .parameter = offsetof(Circle, radius)}};
static KOVAmethodDefinition methods[] = {{.function = (RuntimeFunction)Area, .declaration = "Area() As Double"}};
/* Promises Measurable, so the methods must include Area with the declaration that the interface
   has. */
static KOVAclassDefinition circleClass = {.version = kPluginVersion,
                                          .name = "Circle",
                                          .superclass = "Shape",
                                          .dataSize = sizeof(Circle),
                                          .properties = properties,
                                          .propertyCount = 1,
                                          .methods = methods,
                                          .methodCount = 1,
                                          .interfaces = "Measurable"};

void KOVAPluginMain(KOVAResolver resolve) {
  getDouble = KOVA_FUNCTION(resolve, KOVAGetPropValueDouble);
  KOVA_FUNCTION(resolve, RegisterPluginVersion)(kPluginVersion);
  KOVA_FUNCTION(resolve, PluginRegisterClass)(&circleClass);
}
