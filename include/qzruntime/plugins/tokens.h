/* A tokenizer of the language. It reads one text at a time, which stays the caller's.
 *
 *   start_parse("Area() As Double");
 *   for (int32_t token; (token = yylex()) != -1;) puts(tokenbuf);
 *
 * A program may have functions and data of these names itself: the library doesn't use them.
 *
 * A token is the code of a single character, or one of these. Names of keywords, in any case, are 257 and above. */
#pragma once
#include "qzruntime/abi.h"

enum {
  kTokenEnd = -1,
  kTokenIf = 257,       /* the first keyword */
  kTokenRem = 283,      /* every comment */
  kTokenContinue = 344, /* the last one */
  kTokenIdentifier = 400,
  kTokenInteger = 401, /* 12, &HFF, &O17, &B101 */
  kTokenString = 402,
  kTokenColonEquals = 403,
  kTokenGreaterOrEqual = 404,
  kTokenLessOrEqual = 405,
  kTokenNotEqual = 406,
  kTokenThreeDots = 407,
  kTokenTwoDots = 408,
  kTokenFloating = 409,   /* also an integer beyond 32 bits */
  kTokenColor = 410,      /* &CFF8000 */
  kTokenOpenString = 601, /* the closing quote is missing */
  kTokenLongColor = 602   /* more than six digits */
};

QZ_EXPORT char tokenbuf[2048]; /* the text of the last token; longer names are cut */

QZ_EXPORT void start_parse(const char* text);
QZ_EXPORT int32_t yylex(void);               /* the next token; a comment is the end */
QZ_EXPORT int32_t yylex_ex(void);            /* the same, but a comment is kTokenRem */
QZ_EXPORT void putback_token(int32_t token); /* which comes next then */
QZ_EXPORT void skip_to_parse_end(void);

/* Bytes of the text; 0 is its end. Up to two can be put back, in the order in which they come again. */
QZ_EXPORT int32_t nextchar(void);
QZ_EXPORT void putback(int32_t character);
QZ_EXPORT uint8_t SpaceBeforeNextToken(void);

/* Positions in the text, from 0. */
QZ_EXPORT int32_t get_token_pos(void);
QZ_EXPORT void last_token_span(int32_t* start, int32_t* end); /* from its first character to the one behind it */

QZ_EXPORT uint8_t IsKeyword(const char* word);
QZ_EXPORT int32_t numberValue(const char* text); /* of an integer or colour token */
