#include "runtime/language_name.h"

#include <unicode/locid.h>
#include <unicode/unistr.h>

namespace runtime {

std::string EnglishLanguageName(std::string_view tag) {
  std::string name;
  if (tag.empty()) return name;
  icu::UnicodeString wide;
  icu::Locale::createCanonical(std::string(tag).c_str()).getDisplayLanguage(icu::Locale::getEnglish(), wide);
  return wide.toUTF8String(name);
}

}  // namespace runtime
