#pragma once

#include <string>
#include <string_view>

#include "runtime/bytes.h"
#include "runtime/errors.h"
#include "runtime/text.h"

namespace support {

// Bytes as a test writes them: pairs of hexadecimal digits, with blanks anywhere between the pairs. A text in single
// quotes stands for its 16-bit units and a zero unit: "49 'Да' 03000000".
inline runtime::Bytes FromHex(std::string_view text) {
  runtime::Bytes bytes;
  for (text = runtime::TrimStart(text); !text.empty(); text = runtime::TrimStart(text)) {
    if (const std::size_t end = text.find('\'', 1); text[0] == '\'' && end != text.npos) {
      for (const char16_t unit : runtime::ToUtf16(text.substr(1, end - 1)) + u'\0')
        bytes.insert(bytes.end(), {runtime::Byte(unit), runtime::Byte(unit >> 8)});
      text.remove_prefix(end + 1);
      continue;
    }
    const char* pairEnd = text.data() + std::min<std::size_t>(2, text.size());
    if (text.size() < 2 || std::from_chars(text.data(), pairEnd, bytes.emplace_back(), 16).ptr != pairEnd)
      throw runtime::FormatError("No byte at: " + std::string(text));
    text.remove_prefix(2);
  }
  return bytes;
}

// The same bytes as runtime::Hex writes them, to compare with what was sent.
inline std::string Wire(std::string_view text) { return runtime::Hex(FromHex(text)); }

}  // namespace support
