#include "runtime/case_fold.h"

#include <unicode/uchar.h>

namespace runtime {

char32_t FoldCase(char32_t sign) {
  if (sign >= 0x80) return static_cast<char32_t>(u_foldCase(static_cast<UChar32>(sign), U_FOLD_CASE_DEFAULT));
  return sign >= 'A' && sign <= 'Z' ? sign - 'A' + 'a' : sign;
}

}  // namespace runtime
