#include "platform/datetexts.h"

#include <unicode/datefmt.h>
#include <unicode/dtfmtsym.h>
#include <unicode/gregocal.h>
#include <unicode/rbnf.h>
#include <unicode/uchar.h>
#include <unicode/utf8.h>

#include <bit>
#include <chrono>
#include <limits>
#include <map>
#include <memory>
#include <vector>

#include "platform/clock.h"
#include "platform/locale.h"

namespace qz {
namespace {
using namespace std::chrono;
constexpr sys_days k1904 = 1904y / January / 1;

struct Token {
  std::u32string word;         // empty for a number
  int number = 0, digits = 0;  // the number is right up to four digits
};

// Takes the next word or number off the text, and what is before it.
std::optional<Token> TakeToken(std::string_view& text) {
  Token token;
  while (!text.empty()) {
    int32_t length = 0;
    UChar32 character;
    U8_NEXT_OR_FFFD(text.data(), length, static_cast<int32_t>(text.size()), character);
    int digit = u_charDigitValue(character);
    bool isLetter = u_isalpha(character) || (U_GET_GC_MASK(character) & U_GC_M_MASK);
    isLetter |= character == '.' && !token.word.empty();  // one word: "ก.ค."
    if (!token.word.empty() ? !isLetter : token.digits && digit < 0) break;
    if (isLetter) token.word += static_cast<char32_t>(character);
    if (digit >= 0 && ++token.digits <= 4) token.number = token.number * 10 + digit;
    text.remove_prefix(length);
  }
  token.word.resize(token.word.find_last_not_of('.') + 1);
  if (token.word.empty() && !token.digits) return std::nullopt;
  return token;
}

icu::UnicodeString TextOf(sys_seconds moment, const icu::DateFormat& form) {
  icu::UnicodeString text;
  return form.format(static_cast<UDate>(milliseconds(moment.time_since_epoch()).count()), text);
}

int ThisYear() { return int(year_month_day(floor<days>(k1904 + seconds(Clock::DateTime()))).year()); }

int FullYear(const Token& year) {
  if (year.digits > 2) return year.number;
  int latest = ThisYear() + 20;
  return latest - (latest - year.number) % 100;
}

class DateLocale {
 public:
  explicit DateLocale(const std::string& name);
  std::string Write(sys_seconds moment, DateTextForm form) const;
  std::optional<sys_days> Read(std::string_view text) const;

 private:
  struct Word {
    unsigned months = 0;  // whose dates have this word, a bit each: all for a weekday; 0: unknown
    int name = 0;         // the month that is called so, or 0
  };
  static constexpr unsigned kAllMonths = 0x1FFE;

  // In the capitals of the language: Turkish has two letters I, and Greek ones have no accents.
  std::string Capitals(icu::UnicodeString text) const;
  std::vector<Token> TokensOf(const icu::UnicodeString& text) const;

  void LearnMonths();
  void LearnDates();
  void LearnOrdinals();
  void LearnOrder();
  Word MeaningOf(const std::u32string& word) const;
  std::optional<sys_days> Arrange(int month, std::vector<Token> numbers) const;

  static constexpr int kWithoutWeekday = kLongTime + 1;  // a long date, only to be read

  icu::Locale locale_;
  std::unique_ptr<icu::DateFormat> forms_[kWithoutWeekday + 1];
  std::map<std::u32string, Word> words_;
  bool yearFirst_, monthFirst_;  // of a date in numbers; the month also comes first behind a year
};

DateLocale::DateLocale(const std::string& name) : locale_((name + "@calendar=gregorian").c_str()) {
  using icu::DateFormat;
  if (locale_.isBogus()) locale_ = icu::Locale::getUS();  // ICU crashes on it
  UErrorCode error = U_ZERO_ERROR;
  forms_[kShortDate].reset(DateFormat::createDateInstance(DateFormat::kShort, locale_));
  forms_[kLongDate].reset(DateFormat::createDateInstance(DateFormat::kFull, locale_));
  forms_[kAbbreviatedDate].reset(DateFormat::createInstanceForSkeleton("yMMMEd", locale_, error));
  forms_[kShortTime].reset(DateFormat::createTimeInstance(DateFormat::kShort, locale_));
  forms_[kLongTime].reset(DateFormat::createTimeInstance(DateFormat::kMedium, locale_));
  forms_[kWithoutWeekday].reset(DateFormat::createDateInstance(DateFormat::kLong, locale_));
  icu::GregorianCalendar calendar(*icu::TimeZone::getGMT(), locale_, error);
  calendar.setGregorianChange(std::numeric_limits<double>::lowest(), error);
  for (auto& form : forms_) form->setCalendar(calendar);

  LearnMonths();
  LearnDates();
  LearnOrdinals();
  LearnOrder();
}

std::string DateLocale::Capitals(icu::UnicodeString text) const {
  std::string bytes;
  return text.toUpper(locale_).toUTF8String(bytes);
}

std::vector<Token> DateLocale::TokensOf(const icu::UnicodeString& text) const {
  std::vector<Token> tokens;
  const std::string capitals = Capitals(text);
  for (std::string_view rest = capitals; auto token = TakeToken(rest);) tokens.push_back(*token);
  return tokens;
}

void DateLocale::LearnMonths() {
  using Symbols = icu::DateFormatSymbols;
  UErrorCode error = U_ZERO_ERROR;
  Symbols symbols(locale_, error);
  for (auto context : {Symbols::FORMAT, Symbols::STANDALONE})
    for (auto width : {Symbols::WIDE, Symbols::ABBREVIATED}) {
      int32_t count;
      const icu::UnicodeString* names = symbols.getMonths(count, context, width);
      for (int month = 1; month <= count; ++month) {
        std::vector<Token> tokens = TokensOf(names[month - 1]);
        if (tokens.size() == 1 && !tokens[0].digits) words_[tokens[0].word] = {1u << month, month};
      }
    }
}

void DateLocale::LearnDates() {
  for (unsigned month = 1; month <= 12; ++month)
    for (unsigned day = 1; day <= 7; ++day)  // with every weekday
      for (int form : {int{kShortDate}, int{kLongDate}, int{kAbbreviatedDate}, kWithoutWeekday})
        for (const Token& token : TokensOf(TextOf(sys_days(2004y / month / day), *forms_[form])))
          if (!token.digits) words_[token.word].months |= 1u << month;
}

void DateLocale::LearnOrdinals() {  // "1er", "7th"
  UErrorCode error = U_ZERO_ERROR;
  icu::RuleBasedNumberFormat ordinals(icu::URBNF_ORDINAL, locale_, error);
  if (U_FAILURE(error)) return;
  for (int32_t day = 1; day <= 31; ++day) {
    icu::UnicodeString text;
    for (const Token& token : TokensOf(ordinals.format(day, text)))
      if (!token.digits) words_.try_emplace(token.word, kAllMonths);
  }
}

void DateLocale::LearnOrder() {
  constexpr sys_days kDay = 2003y / November / 22;
  const std::vector<Token> order = TokensOf(TextOf(kDay, *forms_[kShortDate]));
  yearFirst_ = order[0].number % 100 == 3;
  monthFirst_ = order[0].number == 11;
  if (!yearFirst_) return;
  UErrorCode error = U_ZERO_ERROR;  // Sweden writes "2003-11-22", but "22/11 2003"
  std::unique_ptr<icu::DateFormat> form(icu::DateFormat::createInstanceForSkeleton("Md", locale_, error));
  monthFirst_ = !form || TokensOf(TextOf(kDay, *form))[0].number == 11;
}

std::string DateLocale::Write(sys_seconds moment, DateTextForm form) const {
  icu::UnicodeString text = TextOf(moment, *forms_[form]);
  text.findAndReplace(u"\u202F", u" ");  // a narrow space that older encodings lack
  std::string bytes;
  return text.toUTF8String(bytes);
}

DateLocale::Word DateLocale::MeaningOf(const std::u32string& word) const {
  Word meaning;
  for (auto known = words_.lower_bound(word); known != words_.end() && known->first.starts_with(word); ++known) {
    if (known->first == word) return known->second;
    bool isAmbiguous = meaning.months && meaning.months != known->second.months;
    if (word.size() < 3 || isAmbiguous) return {};
    meaning = known->second;
  }
  return meaning;
}

std::optional<sys_days> DateLocale::Read(std::string_view date) const {
  const std::string capitals = Capitals(icu::UnicodeString::fromUTF8(date));
  std::string_view text = capitals;
  unsigned months = kAllMonths;
  int month = 0;
  std::vector<Token> numbers;
  while (auto token = TakeToken(text)) {
    if (token->digits) {
      if (text.starts_with(':')) break;  // a time of day
      if (token->digits > 4 || numbers.size() == 3) return std::nullopt;
      numbers.push_back(*token);
    } else {
      Word word = MeaningOf(token->word);
      if (!word.months) return std::nullopt;
      months &= word.months;
      if (word.name) month = word.name;
    }
  }
  // Together the words tell the month: "كانون" begins the names of two. Where they don't, one is its name: in Spanish
  // "mar" is Tuesday too.
  if (std::has_single_bit(months)) month = std::countr_zero(months);
  if (!month && months != kAllMonths) return std::nullopt;
  return Arrange(month, numbers);
}

std::optional<sys_days> DateLocale::Arrange(int month, std::vector<Token> numbers) const {
  size_t count = numbers.size() + (month != 0);
  if (numbers.empty() || count < 2 || count > 3) return std::nullopt;
  auto take = [&](bool first) {
    auto place = first ? numbers.begin() : numbers.end() - 1;
    Token taken = *place;
    numbers.erase(place);
    return taken;
  };
  bool yearFirst = count == 3 && (numbers.front().digits > 2 || (yearFirst_ && numbers.back().digits <= 2));
  int year = count == 3 ? FullYear(take(yearFirst)) : ThisYear();
  if (!month) month = take(monthFirst_ || yearFirst).number;
  int day = numbers.front().number;
  if (month > 12 || day > 31) return std::nullopt;  // what doesn't fit a byte would wrap
  year_month_day date = std::chrono::year(year) / month / day;
  if (!date.ok()) return std::nullopt;
  return date;
}

const DateLocale& UserLocale() {
  std::string name = UserLocaleName("LC_TIME");
  static auto& known = *new std::map<std::string, DateLocale>;
  return known.try_emplace(name, name).first->second;
}
}  // namespace

std::string SeparatorIn(DateTextForm form) {
  std::string text = DateText(0, form), found;
  bool behindNumber = false;
  for (int32_t at = 0, begin = 0; begin < static_cast<int32_t>(text.size()); begin = at) {
    UChar32 character;
    U8_NEXT_OR_FFFD(text.data(), at, static_cast<int32_t>(text.size()), character);
    if (u_charDigitValue(character) >= 0) {
      if (!found.empty()) break;
      behindNumber = true;
    } else if (behindNumber && !u_hasBinaryProperty(character, UCHAR_BIDI_CONTROL)) {
      found.append(text, begin, at - begin);
    }
  }
  return found;
}

std::string DateText(int64_t moment, DateTextForm form) { return UserLocale().Write(k1904 + seconds(moment), form); }

std::optional<int64_t> ReadDate(std::string_view text) {
  std::optional<sys_days> day = UserLocale().Read(text);
  if (!day) return std::nullopt;
  return seconds(*day - k1904).count();
}
}  // namespace qz
