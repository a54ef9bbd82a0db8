#pragma once

#include <string_view>

#include "measure/base.h"
#include "runtime/files.h"

namespace orvessa {

// Prevents writing to a cache or state folder through a link, which could lead anywhere.
struct CacheDirectoryGuard {
  // Throws DataError with the text `linkError` when the directory or one above it is a link. Directories that do not
  // exist yet are accepted. With the flag dirCache a successful check is remembered, process-wide, for two minutes.
  static void CheckAncestors(const FilePath& directory, std::string_view linkError);
};

}  // namespace orvessa
