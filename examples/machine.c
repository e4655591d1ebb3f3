/* What an application learns of the machine, and where it keeps a password: the next run finds it. "machine FOLDER"
 * also leaves a picture of each kind of window there. */
#include <stdio.h>

#include "compiled.h"
#include "picturefile.h"
#include "qzruntime/system/Keyboard.h"
#include "qzruntime/system/MTKeyChain.h"
#include "qzruntime/system/NetworkInterface.h"
#include "qzruntime/system/RunSystem.h"
#include "qzruntime/system/screens.h"
#include "qzruntime/system/systemlog.h"
#include "qzruntime/system/windowframes.h"

/* Prints what the runtime tells of the screens, the keyboard, the environment and the network,
   then looks for a password in the key chain and stores one if the search fails. main gets one
   system object, lends it to the steps that need it and unlocks it at the end. Print unlocks the
   text it is given, so a fresh result can go straight into it, but not a string that is still
   needed. A failure to save the window pictures makes main return 1. */
static void Print(const char* name, stringStorage* text) {
  printf("%s: %s\n", name, CString(text));
  RuntimeUnlockString(text);
}

static void PrintScreens(void) {
  for (int32_t i = 0; i < getScreenCount(); ++i) {
    RuntimeObject* screen = getScreen(i);
    printf("screen %d: %d x %d at %d, %d\n", i, screenWidthGetter(screen, 0), screenHeightGetter(screen, 0),
           screenLeftGetter(screen, 0), screenTopGetter(screen, 0));
    RuntimeUnlockObject(screen);
  }
}

static void PrintKeyboard(RuntimeObject* system) {
  RuntimeObject* keyboard = getKeyboardObject();
  /* The answer about Shift holds for the moment of the call. */
  printf("keyboard: script %d, Shift is %s\n", systemGetKeyScript(system, 0),
         asyncModifierKeyGetter(keyboard, 0x200) ? "down" : "up");
  Print("key 0", keyboardKeyName(keyboard, 0));
  Print("key 53", keyboardKeyName(keyboard, 53));
  RuntimeUnlockObject(keyboard);
}

static void PrintInterfaces(RuntimeObject* system) {
  for (int32_t i = 0; i < SystemGetNetworkInterfaceCount(system, 0); ++i) {
    RuntimeObject* each = GetNetworkInterfaceObject(system, i);
    Print("interface", SystemGetMACAddress(each, 0));
    Print("its address", SystemGetIPAddress(each, 0));
    RuntimeUnlockObject(each);
  }
}

/* The password of the last run, or a new one. */
static void RememberPassword(RuntimeObject* system) {
  stringStorage *className = Literal("KeyChainItem"), *service = Literal("machine"), *account = Literal("anna"),
                *password = Literal("swordfish");
  RuntimeObject* item = RuntimeNewObject(RuntimeLookupClass(className));
  /* These two attributes say which password is meant. The search and the storing use the same
     item, so that the next run looks for what this one has stored. */
  KeyChainItemAttributeSetter(item, 'svce', service);
  KeyChainItemAttributeSetter(item, 'acct', account);

  /* missing is there for the search alone; other takes what goes wrong with the key chain itself
     or with the storing. After a call the code looks at caught to see whether an exception came. */
  RuntimeHandler missing, other; /* Try ... Catch, one in the other */
  RuntimeOpenHandler(&other);
  RuntimeObject* keyChain = systemGetDefaultKeyChain(system, 0);
  if (!other.caught) {
    RuntimeOpenHandler(&missing);
    stringStorage* found = KeyChainFindPassword(keyChain, &item);
    /* Closed before the password is added, so that an exception from the adding goes to other and
       isn't taken for a failed search. */
    RuntimeCloseHandler(&missing);
    if (!missing.caught) {
      Print("password", found);
    } else {
      KeyChainAddPassword(keyChain, item, password);
      /* Looked at a second time, because the adding may have failed since the first test. */
      if (!other.caught) puts("password: a new one is stored");
    }
    /* A caught exception is the code's to unlock; caught is null if the search went well. */
    RuntimeUnlockObject(missing.caught);
  }
  RuntimeCloseHandler(&other);
  /* The name of the exception's class serves as the message. */
  if (other.caught) printf("password: %s\n", CString(other.caught->runtimeClass->name));
  RuntimeUnlockObject(other.caught), RuntimeUnlockObject(keyChain), RuntimeUnlockObject(item);
  RuntimeUnlockString(className), RuntimeUnlockString(service), RuntimeUnlockString(account);
  RuntimeUnlockString(password);
}

static int SaveFrames(RuntimeObject* system, const char* folder) {
  /* The place of a name is the frame number given to SystemDrawWindow. A further name needs a
     higher limit in the loop as well. */
  static const char* const names[] = {"document", "movable-modal",   "modal", "floating", "plain", "shadowed",
                                      "rounded",  "global-floating", "sheet", "metal",    "drawer"};
  int isDone = 1;
  for (int32_t frame = 0; frame < 11; ++frame) {
    char file[1000];
    snprintf(file, sizeof file, "%s/%s.jpg", folder, names[frame]);
    stringStorage* title = Literal(names[frame]);
    RuntimeObject* picture = SystemDrawWindow(system, title, 300, 150, frame, 1, 1, 1, 1, NULL, 0, 0x5B7793);
    /* A picture that fails doesn't stop the others, but leaves isDone at 0. The & works on bits,
       so success has to be told by an odd number such as 1. */
    isDone &= SavePicture(picture, file);
    RuntimeUnlockObject(picture);
    RuntimeUnlockString(title);
  }
  printf(isDone ? "see %s\n" : "%s can't be written to\n", folder);
  return isDone;
}

int main(int count, char** words) {
  RuntimeInit();
  RuntimeInitExternalClasses();
  RuntimeObject* system = getSystemObject();
  PrintScreens();
  PrintKeyboard(system);
  stringStorage *name = Literal("LANG"), *message = Literal("looked at the machine");
  Print("LANG", SystemGetEnvVariable(system, name));
  PrintInterfaces(system);
  SystemLogger(system, 1006, message);
  RememberPassword(system);
  /* Without a folder the first half is true, SaveFrames isn't called, and the run counts as done. */
  const int isDone = count < 2 || SaveFrames(system, words[1]);
  RuntimeUnlockString(name), RuntimeUnlockString(message), RuntimeUnlockObject(system);
  return isDone ? RuntimeExit() : 1;
}
