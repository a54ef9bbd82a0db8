#pragma once

namespace runtime {

// Unicode's simple case folding: signs that differ only in case give the same one. Unlike ToUpper it holds above
// U+FFFF, and takes the Kelvin sign to k.
char32_t FoldCase(char32_t sign);

}  // namespace runtime
