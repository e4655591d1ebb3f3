// A library with 10,000 functions, to look for one by its name: manyfunctions0000 to manyfunctions9999.
#define ONE(digits) \
  extern "C" __attribute__((visibility("default"))) void manyfunctions##digits() {}
// Every level pastes one more digit onto its prefix: THOUSAND(3) reaches HUNDRED(30), TEN(300) and
// ONE(3000). The digits are joined as tokens and not reckoned as numbers, so THOUSAND(0) keeps its
// leading zeros and begins with manyfunctions0000.
#define TEN(d) ONE(d##0) ONE(d##1) ONE(d##2) ONE(d##3) ONE(d##4) ONE(d##5) ONE(d##6) ONE(d##7) ONE(d##8) ONE(d##9)
#define HUNDRED(d) TEN(d##0) TEN(d##1) TEN(d##2) TEN(d##3) TEN(d##4) TEN(d##5) TEN(d##6) TEN(d##7) TEN(d##8) TEN(d##9)
#define THOUSAND(d) \
  HUNDRED(d##0)     \
  HUNDRED(d##1)     \
  HUNDRED(d##2) HUNDRED(d##3) HUNDRED(d##4) HUNDRED(d##5) HUNDRED(d##6) HUNDRED(d##7) HUNDRED(d##8) HUNDRED(d##9)
THOUSAND(0)
THOUSAND(1)
THOUSAND(2) THOUSAND(3) THOUSAND(4) THOUSAND(5) THOUSAND(6) THOUSAND(7) THOUSAND(8) THOUSAND(9)

    __attribute__((visibility("default"))) void ManyFunctions() {}
