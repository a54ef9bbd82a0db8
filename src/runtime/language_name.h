#pragma once

#include <string>
#include <string_view>

namespace runtime {

// "uk-UA" gives "Ukrainian". A language that nobody knows keeps its code.
std::string EnglishLanguageName(std::string_view tag);

}  // namespace runtime
