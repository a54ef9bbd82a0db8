#pragma once

#include <string>
#include <string_view>

#include "runtime/bytes.h"

namespace runtime {

std::string ToBase64(ByteSpan bytes);
// Takes only what ToBase64 gives: blanks, missing padding and spare bits that are set are a FormatError.
Bytes FromBase64(std::string_view text);

}  // namespace runtime
