/* The functions behind the Random class, whose objects have numbers of their own: the same seed gives the same ones. */
#pragma once
#include "qzruntime/abi.h"

QZ_EXPORT double RandomNumber(RuntimeObject* random);                         /* from 0, below 1 */
QZ_EXPORT int32_t RandomNumberLessThan(RuntimeObject* random, int32_t range); /* from 0, below the range */
QZ_EXPORT int32_t RandomNumberInRangeMinMax(RuntimeObject* random, int32_t minRange,
                                            int32_t maxRange); /* both included */
QZ_EXPORT double RandomGaussian(RuntimeObject* random); /* normally distributed around 0, with a deviation of 1 */
QZ_EXPORT void RandomizeSeed(RuntimeObject* random);    /* a Seed from the clock; the numbers go on as they were */
QZ_EXPORT void RandomSeedSetter(RuntimeObject* random, intptr_t parameter, double seed);
QZ_EXPORT void RandomConstructor(RuntimeObject* random);
