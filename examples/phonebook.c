/* A phone book in a Dictionary. It is packed into a MemoryBlock, enciphered and restored; then a winner is drawn,
 * always the same one for the same seed. Three of the functions are found by name, as plug-ins find them. */
#include <stdio.h>

#include "compiled.h"
#include "qzruntime/plugins/resolver.h"
#include "qzruntime/values/BlowFish.h"
#include "qzruntime/values/Dictionary.h"
#include "qzruntime/values/MemoryBlock.h"
#include "qzruntime/values/Random.h"
#include "qzruntime/values/variant.h"

/* Carries names and numbers from a dictionary into a flat block of bytes, enciphers and deciphers
   that block in place, and prints entries from it. Pack fixes the layout, and PrintEntry depends
   on it. Dictionary keys and values travel as variants, which Text and Int32ToVariant make.
   Whoever receives a string or an object here unlocks it after use. */
static RuntimeObject* New(const char* name) {
  stringStorage* text = Literal(name);
  RuntimeObject* made = RuntimeNewObject(RuntimeLookupClass(text));
  RuntimeUnlockString(text);
  return made;
}
/* The string is unlocked once the variant is made; the variant is left to the caller to unlock. */
static RuntimeObject* Text(const char* bytes) {
  stringStorage* text = Literal(bytes);
  RuntimeObject* variant = StringToVariant(text);
  RuntimeUnlockString(text);
  return variant;
}

static void Add(RuntimeObject* book, const char* name, int32_t number) {
  RuntimeObject *key = Text(name), *value = Int32ToVariant(number);
  dictionaryValueSetter(book, key, value);
  RuntimeUnlockObject(key);
  RuntimeUnlockObject(value);
}

/* Each entry takes 24 bytes: the number, then the name and a zero. */
enum { kEntry = 24 };

/* Entry i starts at byte i * 24, in the dictionary's own order: entry 2 has its number at 48 and
   its name at 52. A name may have at most 19 bytes, as its zero has to fit in the 20 after the
   number. */
static RuntimeObject* Pack(RuntimeObject* book) {
  RuntimeObject* block = newMemoryBlock(dictionaryCount(book, 0) * kEntry);
  for (int32_t i = 0; i < dictionaryCount(book, 0); ++i) {
    RuntimeObject *key = dictionaryKey(book, i), *value = dictionaryValueByIndex(book, i);
    stringStorage* name = VariantToString(key);
    memorySetLong(block, i * kEntry, VariantToInt32(value));
    memorySetCString(block, i * kEntry + 4, name);
    RuntimeUnlockString(name);
    RuntimeUnlockObject(key);
    RuntimeUnlockObject(value);
  }
  return block;
}

/* Expects a block that is not enciphered at the moment, with i counted from 0. */
static void PrintEntry(RuntimeObject* block, int32_t i) {
  stringStorage* name = memoryGetCString(block, i * kEntry + 4);
  printf("%s %d\n", CString(name), memoryGetLong(block, i * kEntry));
  RuntimeUnlockString(name);
}

int main(void) {
  RuntimeInit();
  RuntimeInitExternalClasses();
  RuntimeObject* book = New("Dictionary");
  Add(book, "Anna", 4711);
  Add(book, "Ben", 1234);
  Add(book, "Clara", 9876);
  Add(book, "ANNA", 4712); /* she has moved */

  RuntimeObject *block = Pack(book), *cipher = New("_Blowfish");
  stringStorage* key = Literal("open sesame");
  BlowfishInitialize(cipher, key);
  /* Blowfish works on units of 8 bytes, and entries of 24 leave no remainder. */
  BlowfishEncipherByBlock(cipher, block);
  printf("enciphered: %08x\n", (unsigned)memoryGetLong(block, 0));
  BlowfishDecipherByBlock(cipher, block);
  for (int32_t i = 0; i < dictionaryCount(book, 0); ++i) PrintEntry(block, i);

  RuntimeObject* random = New("Random");
  RandomSeedSetter(random, 0, 2026);
  printf("the winner: ");
  /* Entries are counted from 0, so a number below the count is a valid index. */
  PrintEntry(block, RandomNumberLessThan(random, dictionaryCount(book, 0)));

  double (*pow)(double, double) = (double (*)(double, double))ResolverPPC("RuntimePow");
  stringStorage* (*upper)(stringStorage*) = (stringStorage * (*)(stringStorage*)) ResolverPPC("StringUCase");
  /* The name is given in small letters, so the lookup has to ignore case. Each cast must match the
     function's real parameters, as the compiler can't check them. */
  void (*release)(stringStorage*) = (void (*)(stringStorage*))ResolverPPC("runtimeunlockstring");
  stringStorage* capitals = upper(key);
  /* Here pow is the pointer found above and gives 1024. A name that isn't found yields null, which
     selects the last words. */
  printf("%s %g %s\n", CString(capitals), pow(2, 10), ResolverPPC("NoSuchFunction") ? "?" : "and nothing else");
  release(capitals);

  release(key);
  RuntimeObject* all[] = {book, block, cipher, random};
  for (int i = 0; i < 4; ++i) RuntimeUnlockObject(all[i]);
  return RuntimeExit();
}
