#include "values/Random.h"

#include <algorithm>
#include <cmath>
#include <ctime>

#include "qzruntime/runtime/backgroundTask.h"
#include "qzruntime/runtime/numbers.h"
#include "qzruntime/values/Random.h"

namespace qz {
namespace {
constexpr uint32_t kModulus = 100'000'000;

struct Random {
  RuntimeObject object;
  uint32_t state[55];
  int16_t index;  // written last
  double seed;
};
Random* Of(RuntimeObject* object) { return Instance<Random>(object); }

void InitializeState(Random* random) {
  double seed = random->seed;
  random->index = 55;
  random->state[0] = seed >= 2147483648.0
                         ? static_cast<uint32_t>(RuntimeCvtReal64ToSInt32(seed - 2147483648.0)) + (1u << 31)
                         : static_cast<uint32_t>(RuntimeCvtReal64ToSInt32(seed));
  for (int i = 1; i < 55; ++i) {  // in pieces of four digits, as the numbers were always made: the first is not reduced
    uint32_t p = random->state[i - 1], p1 = p / 10000, p0 = p % 10000, q1 = 3141, q0 = 5821;
    uint32_t product = ((p0 * q1 + p1 * q0) % 10000 * 10000 + p0 * q0) % kModulus;
    random->state[i] = (product + 1) % kModulus;
  }
}

// Marsaglia and Tsang's ziggurat: the bell curve under 128 layers of equal area, the tail below the first.
struct Ziggurat {
  static constexpr double kTail = 3.442619855899, kArea = 0.00991256303526217;
  double x[129], ratio[128];
  Ziggurat() {
    double f = std::exp(-0.5 * kTail * kTail);
    x[0] = kArea / f, x[1] = kTail, x[128] = 0;
    for (int i = 2; i < 128; ++i) {
      x[i] = std::sqrt(-2 * std::log(kArea / x[i - 1] + f));
      f = std::exp(-0.5 * x[i] * x[i]);
    }
    for (int i = 0; i < 128; ++i) ratio[i] = x[i + 1] / x[i];
  }
};

double LogOfNumber(RuntimeObject* random) {
  double number;
  do number = RandomNumber(random);
  while (number == 0);  // which has none
  return std::log(number);
}
}  // namespace

ObjectDefinition* RandomClass() {
  static ObjectDefinition* const definition = Define(
      {.name = "Random",
       .objectSize = sizeof(Random),
       .initializer = Code<RandomConstructor>(),
       .properties = {Field<RandomSeedSetter>("Seed As Double", QZ_FIELD(Random, seed))},
       .methods = {Method<RandomNumber>("Number() As Double"),
                   Method<RandomNumberLessThan>("LessThan(range As Integer) As Integer"),
                   Method<RandomNumberInRangeMinMax>("InRange(minRange As Integer, maxRange As Integer) As Integer"),
                   Method<RandomGaussian>("Gaussian() As Double"), Method<RandomizeSeed>("RandomizeSeed()")}});
  return definition;
}

QZ_EXPORT void RandomConstructor(RuntimeObject* random) {
  RandomizeSeed(random);
  InitializeState(Of(random));
}

QZ_EXPORT void RandomSeedSetter(RuntimeObject* random, intptr_t, double seed) {
  Of(random)->seed = seed;
  InitializeState(Of(random));
}

QZ_EXPORT void RandomizeSeed(RuntimeObject* random) {
  static int64_t last;  // so that two of one microsecond have different ones
  last = std::max(last + 1, static_cast<int64_t>(RuntimeMicroseconds()));
  Of(random)->seed = static_cast<double>((last ^ int64_t{time(nullptr)}) % 4'294'967'295);
}

QZ_EXPORT double RandomNumber(RuntimeObject* object) {
  Random* random = Of(object);
  int index = (random->index + 1) % 55;
  random->index = static_cast<int16_t>(index);
  random->state[index] = (random->state[(index + 23) % 55] + random->state[(index + 54) % 55]) % kModulus;
  return random->state[index] / double{kModulus};
}

QZ_EXPORT int32_t RandomNumberLessThan(RuntimeObject* random, int32_t range) {
  return static_cast<int32_t>(RandomNumber(random) * range);
}

QZ_EXPORT int32_t RandomNumberInRangeMinMax(RuntimeObject* random, int32_t minRange, int32_t maxRange) {
  int64_t width = int64_t{maxRange} + 1 - minRange;
  return static_cast<int32_t>(minRange + static_cast<int64_t>(RandomNumber(random) * static_cast<double>(width)));
}

QZ_EXPORT double RandomGaussian(RuntimeObject* random) {
  static const Ziggurat ziggurat;
  for (;;) {
    double u = 2 * RandomNumber(random) - 1;
    int i = static_cast<int>(RandomNumber(random) * 128);
    if (std::abs(u) < ziggurat.ratio[i]) return u * ziggurat.x[i];
    if (i == 0) {
      double t;
      do t = LogOfNumber(random) / Ziggurat::kTail;
      while (-2 * LogOfNumber(random) < t * t);
      return u < 0 ? t - Ziggurat::kTail : Ziggurat::kTail - t;
    }
    double y = u * ziggurat.x[i];
    double f0 = std::exp(-0.5 * (ziggurat.x[i] * ziggurat.x[i] - y * y));
    double f1 = std::exp(-0.5 * (ziggurat.x[i + 1] * ziggurat.x[i + 1] - y * y));
    if (f1 + RandomNumber(random) * (f0 - f1) < 1) return y;
  }
}
}  // namespace qz
