// What is written in place of letters that an encoding lacks, so that as few as possible are lost there.
#pragma once
#include <unicode/ucnv.h>
#include <unicode/uset.h>

#include <memory>
#include <string>
#include <string_view>
#include <unordered_map>

namespace qz {
class Substitutes {
 public:
  // The converter, which can be null, knows characters that resemble others.
  Substitutes(USet* characters, UConverter* converter);

  // A letter together with its accents is one; what nothing can stand in for stays as it is. The text begins and ends
  // with whole letters.
  std::u16string Apply(std::u16string_view text);

  static size_t LastLetter(std::u16string_view text);  // where it begins

 private:
  using Units = std::u16string;

  bool HasAll(std::u16string_view text) const;
  const Units& Find(std::u16string_view letter);
  Units Choose(std::u16string_view letter) const;
  Units WithSeparateAccents(std::u16string_view letter) const;
  char16_t FindSimilar(char16_t character) const;  // the same one where there is none

  struct Close {
    void operator()(USet* set) const { uset_close(set); }
    void operator()(UConverter* converter) const { ucnv_close(converter); }
  };
  std::unique_ptr<USet, Close> characters_;
  std::unique_ptr<UConverter, Close> converter_;
  std::unordered_map<Units, Units> known_;
};
}  // namespace qz
