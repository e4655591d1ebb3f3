#include "platform/datetexts.h"

#include <unicode/datefmt.h>
#include <unicode/dtfmtsym.h>
#include <unicode/gregocal.h>
#include <unicode/uchar.h>
#include <unicode/utf8.h>

#include <chrono>
#include <cstdlib>
#include <limits>
#include <map>
#include <memory>
#include <vector>

#include "platform/clock.h"

namespace qz {
namespace {
using namespace std::chrono;
constexpr sys_days k1904 = 1904y / January / 1;

struct Token {
  std::u32string word;         // without case; empty for a number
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
    if (!token.word.empty() ? !isLetter : token.digits && digit < 0) break;
    if (isLetter) token.word += u_foldCase(character, U_FOLD_CASE_DEFAULT);
    if (digit >= 0 && ++token.digits <= 4) token.number = token.number * 10 + digit;
    text.remove_prefix(length);
  }
  if (token.word.empty() && !token.digits) return std::nullopt;
  return token;
}

std::vector<Token> TokensOf(std::string_view text) {
  std::vector<Token> tokens;
  while (auto token = TakeToken(text)) tokens.push_back(*token);
  return tokens;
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
  void LearnMonths(const icu::Locale& locale);
  void LearnOtherWords();
  std::optional<int> MeaningOf(const std::u32string& word) const;
  std::optional<sys_days> Arrange(int month, std::vector<Token> numbers) const;

  std::unique_ptr<icu::DateFormat> forms_[kLongTime + 1];
  std::map<std::u32string, int> words_;  // the month's number, or 0 for other words of a date
  bool yearFirst_, monthFirst_;
};

DateLocale::DateLocale(const std::string& name) {
  using icu::DateFormat;
  icu::Locale locale((name + "@calendar=gregorian").c_str());
  if (locale.isBogus()) locale = icu::Locale::getUS();  // ICU crashes on it
  UErrorCode error = U_ZERO_ERROR;
  forms_[kShortDate].reset(DateFormat::createDateInstance(DateFormat::kShort, locale));
  forms_[kLongDate].reset(DateFormat::createDateInstance(DateFormat::kFull, locale));
  forms_[kAbbreviatedDate].reset(DateFormat::createInstanceForSkeleton("yMMMEd", locale, error));
  forms_[kShortTime].reset(DateFormat::createTimeInstance(DateFormat::kShort, locale));
  forms_[kLongTime].reset(DateFormat::createTimeInstance(DateFormat::kMedium, locale));
  icu::GregorianCalendar calendar(*icu::TimeZone::getGMT(), locale, error);
  calendar.setGregorianChange(std::numeric_limits<double>::lowest(), error);
  for (auto& form : forms_) form->setCalendar(calendar);

  LearnMonths(locale);
  LearnOtherWords();
  std::vector<Token> order = TokensOf(Write(sys_days(2003y / November / 22), kShortDate));
  yearFirst_ = order[0].number % 100 == 3;
  monthFirst_ = order[yearFirst_].number == 11;
}

void DateLocale::LearnMonths(const icu::Locale& locale) {
  using Symbols = icu::DateFormatSymbols;
  UErrorCode error = U_ZERO_ERROR;
  Symbols symbols(locale, error);
  for (auto context : {Symbols::FORMAT, Symbols::STANDALONE})
    for (auto width : {Symbols::WIDE, Symbols::ABBREVIATED}) {
      int32_t count;
      const icu::UnicodeString* names = symbols.getMonths(count, context, width);
      for (int month = 1; month <= count; ++month) {
        std::string name;
        std::vector<Token> tokens = TokensOf(names[month - 1].toUTF8String(name));
        if (tokens.size() == 1 && !tokens[0].digits) words_.emplace(tokens[0].word, month);
      }
    }
}

void DateLocale::LearnOtherWords() {
  for (sys_days day = k1904; day < k1904 + days(366); day += days(5))  // meets every weekday and month
    for (DateTextForm form : {kLongDate, kAbbreviatedDate})
      for (const Token& token : TokensOf(Write(day, form)))
        if (!token.digits) words_.emplace(token.word, 0);
}

std::string DateLocale::Write(sys_seconds moment, DateTextForm form) const {
  icu::UnicodeString text;
  forms_[form]->format(static_cast<UDate>(milliseconds(moment.time_since_epoch()).count()), text);
  text.findAndReplace(u"\u202F", u" ");  // a narrow space that older encodings lack
  std::string bytes;
  return text.toUTF8String(bytes);
}

std::optional<int> DateLocale::MeaningOf(const std::u32string& word) const {
  auto found = words_.lower_bound(word);
  if (found == words_.end() || !found->first.starts_with(word)) return std::nullopt;
  if (found->first != word && word.size() < 3) return std::nullopt;
  return found->second;
}

std::optional<sys_days> DateLocale::Read(std::string_view text) const {
  int month = 0;
  std::vector<Token> numbers;
  while (auto token = TakeToken(text)) {
    if (token->digits) {
      if (text.starts_with(':')) break;  // a time of day
      if (token->digits > 4 || numbers.size() == 3) return std::nullopt;
      numbers.push_back(*token);
    } else {
      std::optional<int> meaning = MeaningOf(token->word);
      if (!meaning) return std::nullopt;
      if (*meaning) month = *meaning;  // the last one: in Spanish "mar" is Tuesday too
    }
  }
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
  bool yearFirst = numbers.front().digits > 2 || (yearFirst_ && numbers.back().digits <= 2);
  int year = count == 3 ? FullYear(take(yearFirst)) : ThisYear();
  if (!month) month = take(monthFirst_ || yearFirst).number;
  int day = numbers.front().number;
  if (month > 12 || day > 31) return std::nullopt;  // what doesn't fit a byte would wrap
  year_month_day date = std::chrono::year(year) / month / day;
  if (!date.ok()) return std::nullopt;
  return date;
}

const DateLocale& UserLocale() {
  std::string name;
  for (const char* variable : {"LC_ALL", "LC_TIME", "LANG"})
    if (const char* value = getenv(variable); value && *value) {
      name = value;
      break;
    }
  name.resize(std::min(name.size(), name.find_first_of(".@")));
  if (name.empty() || name == "C" || name == "POSIX") name = "en_US";
  static auto& known = *new std::map<std::string, DateLocale>;
  return known.try_emplace(name, name).first->second;
}
}  // namespace

std::string DateText(int64_t moment, DateTextForm form) { return UserLocale().Write(k1904 + seconds(moment), form); }

std::optional<int64_t> ReadDate(std::string_view text) {
  std::optional<sys_days> day = UserLocale().Read(text);
  if (!day) return std::nullopt;
  return seconds(*day - k1904).count();
}
}  // namespace qz
