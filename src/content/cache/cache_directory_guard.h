#pragma once

#include <string_view>

#include "measure/base.h"
#include "runtime/files.h"

namespace orvessa {

// No cache or state tree is written through a link: it could lead anywhere.
struct CacheDirectoryGuard {
  // DataError `linkError` when the directory or one above it is a link. What does not exist yet passes.
  // Under the flag dirCache a clean answer is remembered, process-wide, for two minutes.
  static void CheckAncestors(const FilePath& directory, std::string_view linkError);
};

}  // namespace orvessa
