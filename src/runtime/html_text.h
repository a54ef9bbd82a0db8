#pragma once

#include <string>
#include <string_view>

namespace runtime {

// Replaces "&amp;", "&#38;" and "&#x26;", once. Unknown names and numbers that are no character stay as they are.
std::string DecodeHtmlReferences(std::string_view text);

}  // namespace runtime
