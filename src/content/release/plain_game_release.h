#pragma once

#include <map>
#include <optional>
#include <string>

#include "content/archives/download_archive_catalog.h"
#include "runtime/collections.h"

namespace orvessa {

// The manifest of a game release is either the game release document, or a plain release: that document, the envelopes
// of its roles and the list of its archives in one. Spans point into the given bytes.
struct PlainGameRelease {
  struct Members {
    ByteSpan game, roles, archives;
  };

  // None, here and below, for a release that is not plain.
  static std::optional<Members> Parts(ByteSpan manifest);
  // The game release document of both shapes.
  static ByteSpan GameBytes(ByteSpan manifest);
  // Each role's envelope in its canonical form, not verified yet.
  static std::optional<std::map<std::string, Bytes>> Roles(ByteSpan manifest);
  static Snapshot<DownloadArchiveCatalog> Archives(ByteSpan manifest);
};

}  // namespace orvessa
