#pragma once

#include <map>
#include <optional>
#include <string>

#include "content/archives/download_archive_catalog.h"
#include "runtime/collections.h"

namespace orvessa {

// Reader for the two forms of a game release manifest: the game release document alone, or a plain release, which
// combines that document, the envelopes of its roles and the list of its archives. Spans point into the given bytes.
struct PlainGameRelease {
  struct Members {
    ByteSpan game, roles, archives;
  };

  // This and the functions below return none or null for a release that is not plain.
  static std::optional<Members> Parts(ByteSpan manifest);
  // The game release document of both shapes.
  static ByteSpan GameBytes(ByteSpan manifest);
  // Each role's envelope in its canonical form, not verified yet.
  static std::optional<std::map<std::string, Bytes>> Roles(ByteSpan manifest);
  static Snapshot<DownloadArchiveCatalog> Archives(ByteSpan manifest);
};

}  // namespace orvessa
