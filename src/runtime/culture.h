#pragma once

#include <memory>
#include <string>
#include <string_view>

#include "runtime/text_numbers.h"

namespace runtime {

struct NumberSymbols {
  std::string point = ".";
  std::string group = ",";
  std::string percentBefore;
  std::string percentAfter = " %";
};

// The way in which a language writes numbers and sorts names. Cultures exist as long as the program, and can be used on
// any thread.
class Culture {
 public:
  // For text in files and logs, and for servers.
  static const Culture& Invariant();
  // The culture of the device, as set by the program: "ru" before that, and after a reset.
  static const Culture& Current();
  static void SetCurrent(std::string_view tag);
  // The culture of a tag such as "ru" or "en-US". An empty tag means Invariant.
  static const Culture& Of(std::string_view tag);

  ~Culture();

  const std::string& Tag() const { return tag; }
  const NumberSymbols& Symbols() const { return symbols; }

  // F2 N0 P1    fixed decimals; the same in groups of three; percent
  // D4 X2 x2    at least so many digits; hexadecimal, negative numbers as the bits of their type
  // 0.## #,0    0 is always a digit, # only when there is one; also 0% and 0E0
  // +0;-0;0     for positive, negative, zero. Any other character stands for itself
  // The shortest decimal that names the number is rounded half away from zero; what rounds to zero has no minus.
  // An empty format gives that shortest form. Texts and truth values ignore the format. FormatError for a bad one.
  std::string Number(const Value& value, std::string_view format = {}) const;
  // Below, at or above zero: to sort names.
  int Compare(std::string_view a, std::string_view b) const;

 private:
  explicit Culture(std::string tag);

  struct Collation;
  std::string tag;
  NumberSymbols symbols;
  std::unique_ptr<Collation> collation;
};

}  // namespace runtime
