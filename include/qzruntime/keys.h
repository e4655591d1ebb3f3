/* The keyboard in numbers: modifiers, the characters of keys that type none, and where each key is.
 *
 * Names are those of the old Mac, whose Command key, which menu shortcuts have, is the Control key here. */
#pragma once

/* ---- Modifiers. Events of plug-ins have sums of them ---- */

enum {
  kCommandKey = 0x100, /* the Control key */
  kShiftKey = 0x200,
  kAlphaLock = 0x400,  /* Caps Lock */
  kOptionKey = 0x800,  /* Alt */
  kControlKey = 0x1000 /* Super */
};

/* ---- What KeyDown events get from keys that type no letter, digit or sign: a text of one such character ---- */

enum {
  kCharHome = 1,
  kCharEnter = 3, /* of the keypad */
  kCharEnd = 4,
  kCharHelp = 5, /* or Insert */
  kCharBackspace = 8,
  kCharTab = 9,
  kCharPageUp = 11,
  kCharPageDown = 12,
  kCharReturn = 13,
  kCharFunctionKey = 16, /* any of them */
  kCharEscape = 27,      /* also Clear */
  kCharLeft = 28,
  kCharRight = 29,
  kCharUp = 30,
  kCharDown = 31,
  kCharDelete = 127 /* forwards */
};

/* ---- Key codes: where a key is ---- */

enum {
  kKeyA = 0,
  kKeyB = 11,
  kKeyC = 8,
  kKeyD = 2,
  kKeyE = 14,
  kKeyF = 3,
  kKeyG = 5,
  kKeyH = 4,
  kKeyI = 34,
  kKeyJ = 38,
  kKeyK = 40,
  kKeyL = 37,
  kKeyM = 46,
  kKeyN = 45,
  kKeyO = 31,
  kKeyP = 35,
  kKeyQ = 12,
  kKeyR = 15,
  kKeyS = 1,
  kKeyT = 17,
  kKeyU = 32,
  kKeyV = 9,
  kKeyW = 13,
  kKeyX = 7,
  kKeyY = 16,
  kKeyZ = 6,
  kKey0 = 29,
  kKey1 = 18,
  kKey2 = 19,
  kKey3 = 20,
  kKey4 = 21,
  kKey5 = 23,
  kKey6 = 22,
  kKey7 = 26,
  kKey8 = 28,
  kKey9 = 25,
  kKeyBackquote = 50,
  kKeyMinus = 27,
  kKeyEquals = 24,
  kKeyLeftBracket = 33,
  kKeyRightBracket = 30,
  kKeyBackslash = 42,
  kKeySemicolon = 41,
  kKeyQuote = 39,
  kKeyComma = 43,
  kKeyPeriod = 47,
  kKeySlash = 44,
  kKeySection = 10,
  kKeySpace = 49,
  kKeyReturn = 36,
  kKeyTab = 48,
  kKeyBackspace = 51,
  kKeyDelete = 117, /* forwards */
  kKeyEscape = 53,
  kKeyHelp = 114, /* or Insert */
  kKeyHome = 115,
  kKeyEnd = 119,
  kKeyPageUp = 116,
  kKeyPageDown = 121,
  kKeyLeft = 123,
  kKeyRight = 124,
  kKeyDown = 125,
  kKeyUp = 126,
  kKeyF1 = 122,
  kKeyF2 = 120,
  kKeyF3 = 99,
  kKeyF4 = 118,
  kKeyF5 = 96,
  kKeyF6 = 97,
  kKeyF7 = 98,
  kKeyF8 = 100,
  kKeyF9 = 101,
  kKeyF10 = 109,
  kKeyF11 = 103,
  kKeyF12 = 111,
  kKeyF13 = 105,
  kKeyF14 = 107,
  kKeyF15 = 113,
  kKeyKeypad0 = 82,
  kKeyKeypad1 = 83,
  kKeyKeypad2 = 84,
  kKeyKeypad3 = 85,
  kKeyKeypad4 = 86,
  kKeyKeypad5 = 87,
  kKeyKeypad6 = 88,
  kKeyKeypad7 = 89,
  kKeyKeypad8 = 91,
  kKeyKeypad9 = 92,
  kKeyKeypadPoint = 65,
  kKeyKeypadTimes = 67,
  kKeyKeypadPlus = 69,
  kKeyKeypadMinus = 78,
  kKeyKeypadDivide = 75,
  kKeyKeypadEquals = 81,
  kKeyKeypadEnter = 76,
  kKeyKeypadClear = 71,
  kKeyCommand = 55, /* Control on most keyboards here */
  kKeyShift = 56,
  kKeyCapsLock = 57,
  kKeyOption = 58,  /* Alt */
  kKeyControl = 59, /* Super */
  kKeyRightShift = 60,
  kKeyRightOption = 61, /* Alt at the right, or AltGr */
  kKeyRightControl = 62 /* Super at the right */
};
