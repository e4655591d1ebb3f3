/* The functions behind the Random class, whose objects have numbers of their own: the same seed gives the same ones.
 *
 * Each new object has a seed by chance, which a game can read, save and set again. It is a Double with a fraction: an
 * Integer keeps enough of it for all numbers but those in ranges above 100,000,000. */
#pragma once
#include "qzruntime/abi.h"

QZ_EXPORT double RandomNumber(RuntimeObject* random);                         /* from 0, below 1 */
QZ_EXPORT int32_t RandomNumberLessThan(RuntimeObject* random, int32_t range); /* from 0, below the range */
QZ_EXPORT int32_t RandomNumberInRangeMinMax(RuntimeObject* random, int32_t minRange,
                                            int32_t maxRange); /* both included */
QZ_EXPORT double RandomGaussian(RuntimeObject* random); /* normally distributed around 0, with a deviation of 1 */
QZ_EXPORT void RandomizeSeed(RuntimeObject* random);    /* another Seed by chance; the numbers go on as they were */
QZ_EXPORT void RandomSeedSetter(RuntimeObject* random, intptr_t parameter, double seed);
QZ_EXPORT void RandomConstructor(RuntimeObject* random);
