#pragma once

#include <string>
#include <string_view>

#include "measure/base.h"
#include "runtime/cancel.h"

namespace orvessa {

// The tokens of a strict JSON text, for the two readers of geometry documents. Each fault is a DataError.
class GeometryJsonScanner {
 public:
  static constexpr std::size_t MostBytes = 8 << 20;
  static constexpr int DeepestLevel = 64, MostValues = 1'000'000;

  // What a reader calls each fault.
  struct Wording {
    const char *complexity, *truncated, *malformed;
    const char *cutString, *control, *cutEscape, *badEscape, *cutUnicode, *badUnicode, *surrogate;
    const char *cutNumber, *badNumber, *fraction, *exponent;
  };

  GeometryJsonScanner(std::string_view text, const Wording& wording, CancelToken token = {})
      : text(text), wording(wording), token(std::move(token)) {}

  // Counts a value, and gives its first byte.
  char BeginValue(int level);
  // These three pass over white space first.
  bool AtEnd();
  bool Take(char sign);
  void Expect(char sign);
  bool Word(std::string_view word);
  std::string String();
  // As it is written.
  std::string_view Number();
  std::string_view Rest() const { return text.substr(at); }

 private:
  bool Next(std::string_view oneOf);
  bool Digits();
  char32_t Escape();
  char32_t Unit();
  void CopySequence(std::string& to);

  std::string_view text;
  const Wording& wording;
  CancelToken token;
  std::size_t at = 0;
  int values = 0;
};

}  // namespace orvessa
