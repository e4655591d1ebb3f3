/* Styled Unicode text for callers outside the library: styles and layouts by attribute, text in a box or at the pen,
 * the two forms of style data, and a menu of all fonts.
 *
 *   atsuStyle* style = atsuNewStyle();
 *   atsuSetFixedAttribute(style, 18 << 16, kATSUSizeTag);
 *   atsuTextLayout* layout = atsuNewTextLayout(text, 0, length, style);
 *   atsuSetPort(RuntimeGraphicsHandleGetter(graphics, kHandleTypeCGrafPtr), 0, 0);
 *   atsuDrawTextInBox(layout, &box);
 *   atsuDisposeTextLayout(layout);
 *   atsuDisposeStyle(style);
 *
 * Most functions answer a status: 0, or what went wrong. Offsets and lengths count units of UTF-16 in the machine's
 * order. A Fixed is a number times 65536, a Fract one times 2^30. Whoever makes something disposes of it; disposing of
 * null does nothing. */
#pragma once
#include "qzruntime/abi.h"

enum {
  kATSUParameterError = -50, /* something that is needed is missing */
  kATSUTextTooLong = -8785,
  kATSUNoFont = -8795,
  kATSUInvalidFont = -8796,
  kATSUInvalidSize = -8798, /* the tag's value has another size */
  kATSUInvalidTag = -8799
};

typedef struct atsuStyle atsuStyle;
typedef struct atsuTextLayout atsuTextLayout;
typedef struct atsuRect {
  int16_t top, left, bottom, right;
} atsuRect;
typedef struct atsuPoint { /* Fixed */
  int32_t x, y;
} atsuPoint;

/* ---- Attributes ---- */

/* Numbers above 65535 are the caller's own: they take a value of any size. What is marked * is kept, but nothing here
 * looks at it. */
enum {
  /* of layouts, and of single lines, which otherwise have the layout's */
  kATSULineWidthTag = 1,         /* Fixed; 0: as wide as the box */
  kATSULineRotationTag = 2,      /* Fixed, degrees against the clock */
  kATSULineDirectionTag = 3,     /* * byte; the text itself decides */
  kATSULineJustificationTag = 4, /* Fract: how much of the free room goes between the words */
  kATSULineFlushTag = 5,         /* Fract: how much of it is at the left */
  kATSULineBaselinesTag = 6,     /* * 128 bytes */
  kATSULineOptionsTag = 7,       /* 32 bits: kATSULastLineIsPlain or 0 */
  kATSULineAscentTag = 8,        /* Fixed; not set: the text's */
  kATSULineDescentTag = 9,

  /* of styles */
  kATSUBoldTag = 256, /* this and the next four: byte, 0 or 1 */
  kATSUItalicTag = 257,
  kATSUUnderlineTag = 258,
  kATSUCondensedTag = 259,
  kATSUExtendedTag = 260,
  kATSUFontTag = 261,                  /* 32 bits, see atsuFONDtoFontID */
  kATSUSizeTag = 262,                  /* Fixed */
  kATSUColorTag = 263,                 /* RGBColor */
  kATSUVerticalCharacterTag = 265,     /* 16 bits; 1: East Asian characters stand upright in a line that runs down */
  kATSUHangingInhibitTag = 271,        /* * Fract */
  kATSUBaselineClassTag = 274,         /* * 32 bits */
  kATSUPriorityJustificationTag = 275, /* * 80 bytes */
  kATSUNoCaretAngleTag = 277           /* * byte */
};

enum { kATSULastLineIsPlain = 0x20 }; /* it isn't justified */

QZ_EXPORT atsuStyle* atsuNewStyle(void);           /* nothing is set: the system font, 12 points, black */
QZ_EXPORT void atsuDisposeStyle(atsuStyle* style); /* layouts that use it go on doing so */

QZ_EXPORT int32_t atsuSetBooleanAttribute(atsuStyle* style, uint8_t value, uint32_t tag);
QZ_EXPORT int32_t atsuSetFixedAttribute(atsuStyle* style, int32_t value, uint32_t tag);
QZ_EXPORT int32_t atsuSetFractAttribute(atsuStyle* style, int32_t value, uint32_t tag);
QZ_EXPORT int32_t atsuSetIntAttribute(atsuStyle* style, int32_t value, uint32_t tag);
QZ_EXPORT int32_t atsuSetShortAttribute(atsuStyle* style, int16_t value, uint32_t tag);
QZ_EXPORT int32_t atsuSetPtrAttribute(atsuStyle* style, void* value, uint32_t tag); /* the pointer is the value */
QZ_EXPORT int32_t atsuSetColor(atsuStyle* style, RGBColor color);
QZ_EXPORT int32_t atsuSetBaselineClass(atsuStyle* style, uint32_t baselineClass);
QZ_EXPORT int32_t atsuSetPriorityJustOverride(atsuStyle* style, const void* record);

QZ_EXPORT int32_t atsuSetBooleanLayoutControl(atsuTextLayout* layout, uint8_t value, uint32_t tag);
QZ_EXPORT int32_t atsuSetFixedLayoutControl(atsuTextLayout* layout, int32_t value, uint32_t tag);
QZ_EXPORT int32_t atsuSetFractLayoutControl(atsuTextLayout* layout, int32_t value, uint32_t tag);
QZ_EXPORT int32_t atsuSetShortLayoutControl(atsuTextLayout* layout, int16_t value, uint32_t tag);
QZ_EXPORT int32_t atsuSetPtrLayoutControl(atsuTextLayout* layout, void* value, uint32_t tag);
QZ_EXPORT int32_t atsuSetLayoutBaselineValues(atsuTextLayout* layout, const void* record);
QZ_EXPORT int32_t atsuSetLayoutOptions(atsuTextLayout* layout, uint32_t options);
QZ_EXPORT int32_t atsuSetLayoutLineSpan(atsuTextLayout* layout, int32_t ascent, int32_t descent);

QZ_EXPORT int32_t atsuSetFixedLineControl(atsuTextLayout* layout, uint32_t lineStart, int32_t value, uint32_t tag);
QZ_EXPORT int32_t atsuSetFractLineControl(atsuTextLayout* layout, uint32_t lineStart, int32_t value, uint32_t tag);
QZ_EXPORT int32_t atsuSetLineBaselineValues(atsuTextLayout* layout, uint32_t lineStart, const void* record);
QZ_EXPORT int32_t atsuSetLineOptions(atsuTextLayout* layout, uint32_t lineStart, uint32_t options);
QZ_EXPORT int32_t atsuSetLineSpan(atsuTextLayout* layout, uint32_t lineStart, int32_t ascent, int32_t descent);

/* `size` is the room there. What was never set is no failure: the caller's variable stays as it is. */
QZ_EXPORT int32_t atsuGetOneAttribute(atsuStyle* style, uint32_t tag, uint32_t size, void* value);
QZ_EXPORT int32_t atsuGetOneLayoutControl(atsuTextLayout* layout, uint32_t tag, uint32_t size, void* value);
QZ_EXPORT int32_t atsuGetOneLineControl(atsuTextLayout* layout, uint32_t lineStart, uint32_t tag, uint32_t size,
                                        void* value);
QZ_EXPORT int32_t atsuGetLayoutLineSpan(atsuTextLayout* layout, int32_t* ascent, int32_t* descent);
QZ_EXPORT int32_t atsuGetLineSpan(atsuTextLayout* layout, uint32_t lineStart, int32_t* ascent, int32_t* descent);

/* Faces are sums of these; other bits are dropped. */
enum {
  kFacePlain = 0,
  kFaceBold = 1,
  kFaceItalic = 2,
  kFaceUnderline = 4,
  kFaceCondensed = 0x20,
  kFaceExtended = 0x40
};
QZ_EXPORT int32_t atsuSetQDStyleBits(atsuStyle* style, uint8_t face);
QZ_EXPORT int32_t atsuGetQDStyleBits(atsuStyle* style, uint8_t* face);

/* ---- Ports: the number that RuntimeGraphicsHandleGetter(graphics, kHandleTypeCGrafPtr) answers ---- */

/* Makes it the current one, with the text settings of the Graphics object, and puts the pen there. Call it before each
 * drawing. Places count from the corner of the window's content, also for the Graphics of a control. */
QZ_EXPORT int32_t atsuSetPort(int32_t port, int16_t h, int16_t v);
QZ_EXPORT void atsuGetPen(int16_t* h, int16_t* v);

/* Font, size, face and colour as the port has them; 0 stands for the current one. */
QZ_EXPORT int32_t atsuSetStyleFromGrafPtr(atsuStyle* style, int32_t port, uint8_t clearFirst);

/* ---- Fonts: a family in one of the faces that it was designed in ---- */

/* `intrinsic` (which may be null) gets the part of the face that the font has by design; the rest is left to the style.
 * Family numbers are those of this run of the program. */
QZ_EXPORT int32_t atsuFONDtoFontID(int16_t family, int16_t face, uint32_t* font, int16_t* intrinsic);

enum { kFontNameFamily = 1, kFontNameStyle = 2, kFontNameUnique = 3, kFontNameFull = 4 };
/* The system knows one of each, in UTF-8; it counts as a Macintosh
 * (1), Roman (0) and English (0) name, whatever was wished for. Platform, script and language: -1 is any. `name` and
 * `nameLength` may be null. */
QZ_EXPORT int32_t atsuFindBestFontName(uint32_t font, uint32_t kind, int32_t* platform, int32_t* script,
                                       int32_t* language, uint32_t maximumLength, char* name, uint32_t* nameLength,
                                       uint32_t* index);

/* ---- Layouts: one paragraph ---- */

/* Over a part of a text, which is copied. Its offsets stay those of the whole text. */
QZ_EXPORT atsuTextLayout* atsuNewTextLayout(const uint16_t* text, uint32_t offset, uint32_t length, atsuStyle* style);
QZ_EXPORT void atsuDisposeTextLayout(atsuTextLayout* layout);
QZ_EXPORT int32_t atsuSetRunStyle(atsuTextLayout* layout, uint32_t offset, uint32_t length, atsuStyle* style);
QZ_EXPORT void atsuGetTextLocation(atsuTextLayout* layout, uint32_t* offset, uint32_t* length);

/* Breaks it into lines, which it remembers, and draws them into the current port from the top on, or from the right for
 * a rotation of -90 degrees; for others nothing. All lines are as high as the highest. What has no room goes on beyond
 * the box. */
QZ_EXPORT int32_t atsuDrawTextInBox(atsuTextLayout* layout, const atsuRect* box);

/* The same for a text in the current port's style. A character that the font lacks always comes from another one. */
enum { kJustifyDefault = 0 /* as people here write */, kJustifyCenter = 1, kJustifyRight = -1, kJustifyLeft = -2 };
enum { kTextHorizontal = 0, kTextFromTopDown = 1 }; /* the orientation */
QZ_EXPORT int32_t atsuTextBox(const uint16_t* text, uint32_t length, const atsuRect* box, int16_t justification,
                              int32_t justificationFactor, int16_t orientation, uint8_t matchFonts);

/* In the current port's style from its pen on, which moves to the end. */
QZ_EXPORT int32_t atsuDrawText(const uint16_t* text, uint32_t offset, uint32_t length);

/* Where the corners of the text would be, drawn from (x, y) on in the layout's rotation. */
QZ_EXPORT int32_t atsuMeasureRotatedTextImage(atsuTextLayout* layout, uint32_t offset, uint32_t length, int32_t x,
                                              int32_t y, atsuPoint* topLeft, atsuPoint* topRight,
                                              atsuPoint* bottomRight, atsuPoint* bottomLeft);

/* A new layout over a part of the text, with its styles, lines and controls. Offset -1: from the start; length -1: all.
 * wholeLines: with all of the lines that it touches. */
QZ_EXPORT int32_t atsuCloneTextLayout(atsuTextLayout* layout, int32_t offset, int32_t length, uint8_t wholeLines,
                                      atsuTextLayout** clone);

/* ---- A text at a place of a port ---- */

/* Always horizontal. The context is always null. Start -1: from the beginning; length -1: to the end. */
QZ_EXPORT int32_t RenderUniChars(const uint16_t* text, uint32_t length, int32_t port, void* context, atsuStyle* style,
                                 int32_t x, int32_t y); /* x, y: where its baseline begins */
QZ_EXPORT int32_t RenderLayout(atsuTextLayout* layout, uint32_t start, uint32_t length, int32_t port, void* context,
                               int32_t x, int32_t y);
/* Fixed, all but `before` counted away from the place where it would be drawn. What isn't wanted can be null. */
QZ_EXPORT int32_t GetTypographicBounds(atsuTextLayout* layout, uint32_t start, uint32_t length, int32_t* before,
                                       int32_t* after, int32_t* ascent, int32_t* descent);

/* Makes the layout where the variable holds null. */
QZ_EXPORT int32_t SetLayoutTextAndStyle(atsuTextLayout** layout, const uint16_t* text, uint32_t length,
                                        atsuStyle* style);
QZ_EXPORT int32_t SetATSUIStyleFromPort(int32_t port, atsuStyle* style);

/* Encoding -1: that of the current port's font. Control characters of the old system's encodings become the signs that
 * its fonts have for them, but for tabs and line ends, and a character that is cut off at the end is left out. */
enum { kNoMemoryForText = -108, kTextNotConverted = -8739 };
/* Answers how many units there are, or one of these. The buffer (null at first; free() it in the end) grows where it
 * must; its length counts units. */
QZ_EXPORT int32_t StuffUniChars(const char* bytes, int32_t length, uint16_t** buffer, int32_t* bufferLength,
                                uint32_t encoding);
/* In UTF-8. Null: it is empty, or nobody can convert it. */
QZ_EXPORT stringStorage* TextToCFStr(const char* bytes, int32_t offset, int32_t length, uint32_t encoding);

/* ---- Blocks of bytes, which functions resize ---- */

typedef struct atsuHandle atsuHandle;
QZ_EXPORT atsuHandle* atsuNewHandle(const void* bytes, uint32_t size); /* a copy; null bytes: zeros */
QZ_EXPORT void atsuDisposeHandle(atsuHandle* handle);
QZ_EXPORT uint32_t atsuGetHandleSize(atsuHandle* handle);
QZ_EXPORT void* atsuGetHandleBytes(atsuHandle* handle); /* valid until a function resizes it */

/* ---- Style data, as files and the clipboard keep it ---- */

/* UTF-16 in the machine's order, with flattened style runs ("ustl"), into text whose encoding changes with its fonts
 * and a scrap ("styl") that says where; and back. Both kinds of style data are big-endian. Without style runs the text
 * is plain; without a place for the scrap, or without a scrap, the other text is UTF-8. A scrap holds 1600 entries and
 * 32000 bytes of text: of more the beginning is converted, and the answer is kATSUTextTooLong. */
QZ_EXPORT int32_t ATSUConvertToTEStyledText(atsuHandle* unicodeText, atsuHandle* styleRuns, atsuHandle* text,
                                            atsuHandle* scrap);
QZ_EXPORT int32_t ATSUConvertFromTEStyledText(atsuHandle* text, atsuHandle* scrap, atsuHandle* unicodeText,
                                              atsuHandle* styleRuns);

/* ---- A menu of all fonts ---- */

typedef struct atsuMenu atsuMenu; /* with its submenus, each of which has an ID. Items count from 1 */
QZ_EXPORT atsuMenu* atsuNewMenu(int16_t id, const char* title);
QZ_EXPORT void atsuDisposeMenu(atsuMenu* menu);
QZ_EXPORT int16_t atsuCountMenuItems(atsuMenu* menu, int16_t menuID);
QZ_EXPORT stringStorage* atsuGetMenuItemText(atsuMenu* menu, int16_t menuID, int16_t item);
QZ_EXPORT int16_t atsuGetSubmenuID(atsuMenu* menu, int16_t item); /* 0: the item has none */
/* Shows it there on the screen until the user has chosen, and answers the item; 0: none. */
QZ_EXPORT int16_t atsuPopUpMenu(atsuMenu* menu, int16_t h, int16_t v, int16_t* menuID);

enum { kFontAsItIs = 32767 };
typedef struct FontMenuCookieEntry {
  int16_t menuID, item;
  uint32_t font;
  int16_t instance; /* kFontAsItIs */
} FontMenuCookieEntry;

/* Appends an item for each family. One of several fonts gets a submenu; their IDs count from the first one. The cookie,
 * a block of entries, tells the font of each item. */
QZ_EXPORT int32_t atsuAppendFontMenu(atsuMenu* menu, int16_t firstSubmenuID, int16_t* submenuCount,
                                     atsuHandle** cookie);
QZ_EXPORT uint32_t atsuGetFontForFontMenuItem(int16_t menuID, int16_t item, atsuHandle* cookie, int16_t* instance);
QZ_EXPORT int32_t atsuDisposeFontMenuLookupCookie(atsuHandle* cookie);

/* Fonts have no named instances of their own here: those of a variable font count as its faces. So the instance is
 * kFontAsItIs, or negative to leave it as it is; any other is kATSUInvalidFont. */
QZ_EXPORT int32_t atsuSetStyleFontInstance(atsuStyle* style, uint32_t font, int16_t instance);
QZ_EXPORT int32_t atsuGetStyleFontInstance(atsuStyle* style, uint32_t* font, int16_t* instance);
