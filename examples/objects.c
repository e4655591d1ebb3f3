/* What the compiler makes of a small application:
 *
 *   Class Animal                          Class Dog Inherits Animal
 *     Sub Constructor ...                   Sub Constructor ...
 *     Sub Destructor ...                    Sub Destructor ...
 *
 *   Sub Main
 *     Dim pet As New Dog(7, "Rex")
 *     Print pet
 *     Try
 *       Feed
 *     Catch error As NilObjectException
 *       Print "caught"
 *     End Try
 */
#include <stddef.h>
#include <stdio.h>

#include "qzruntime/application/RuntimeMain.h"
#include "qzruntime/runtime/ObjectModel/RuntimeExceptionFoundation.h"
#include "qzruntime/runtime/ObjectModel/RuntimeObjectFoundation.h"
#include "qzruntime/strings/RuntimeStringFoundation.h"

/* A subclass's fields follow its superclass's. */
typedef struct Animal {
  RuntimeObject object;
  int32_t age;
} Animal;
typedef struct Dog {
  Animal animal;
  stringStorage* name;
} Dog;

static void AnimalConstructor(RuntimeObject* self) { (void)self, puts("Animal constructor"); }
static void AnimalDestructor(RuntimeObject* self) { (void)self, puts("Animal destructor"); }
static void AnimalFinalizer(RuntimeObject* self) { (void)self, puts("Animal finalizer"); }
static void DogConstructor(RuntimeObject* self) { (void)self, puts("Dog constructor"); }
static void DogDestructor(RuntimeObject* self) { (void)self, puts("Dog destructor"); }
static void DogFinalizer(RuntimeObject* self) {
  puts("Dog finalizer");
  RuntimeUnlockString(((Dog*)self)->name);
}

/* A text literal of the application. */
static stringStorage* Literal(const char* text, int32_t length) { return RuntimeGetStructureContents(text, length); }

static RuntimeClass* NewClass(RuntimeClass* super, const char* name, int32_t nameLength, size_t instanceSize) {
  RuntimeClass* made = RuntimeNewClass(super, 0, 0, 0, 0, 0);
  made->name = Literal(name, nameLength);
  made->instanceSize = (int32_t)instanceSize;
  return made;
}

/* Uses Nil. The exception leaves this function at once and goes on to its caller. */
static void Feed(void) {
  RuntimeHandler h;
  RuntimeOpenHandler(&h);
  RuntimeNilObject();
  if (h.caught) goto leave;
  puts("never reached");
leave:
  RuntimeCloseHandler(&h);
  if (h.caught) {
    RuntimeReraiseException(h.caught);
    RuntimeUnlockObject(h.caught);
  }
}

static void FeedAll(void) {
  RuntimeHandler h;
  RuntimeOpenHandler(&h);
  Feed();
  if (h.caught) goto leave;
  puts("never reached");
leave:
  RuntimeCloseHandler(&h);
  if (h.caught) {
    RuntimeReraiseException(h.caught);
    RuntimeUnlockObject(h.caught);
  }
}

int main(void) {
  RuntimeInit();
  RuntimeInitExternalClasses();

  RuntimeClass* animalClass = NewClass(NULL, "Animal", 6, sizeof(Animal));
  animalClass->constructor = AnimalConstructor;
  animalClass->destructor = AnimalDestructor;
  animalClass->finalizer = AnimalFinalizer;
  RuntimeClass* dogClass = NewClass(animalClass, "Dog", 3, sizeof(Dog));
  dogClass->constructor = DogConstructor;
  dogClass->destructor = DogDestructor;
  dogClass->finalizer = DogFinalizer;

  Dog* pet = (Dog*)RuntimeNewObject(dogClass);
  pet->animal.age = 7;
  pet->name = Literal("Rex", 3);
  printf("%d %s\n", pet->animal.age, (const char*)pet->name->text + 1);
  RuntimeUnlockObject(&pet->animal.object);

  RuntimeHandler h;
  RuntimeOpenHandler(&h);
  FeedAll();
  RuntimeCloseHandler(&h);
  if (h.caught) {
    printf("caught a %s\n", (const char*)RuntimeClassOf(h.caught)->name->text + 1);
    RuntimeUnlockObject(h.caught);
  }
  return RuntimeExit();
}
