#pragma once

#include <cstdint>
#include <map>
#include <string>
#include <string_view>
#include <vector>

#include "content/cache/delivered_file.h"
#include "runtime/files.h"

namespace orvessa {

// The location of a blob's bytes. Pieces of source files stay on the disk until they are written.
struct BlobSource {
  DeliveredFile blob;
  FilePath file;  // empty: `made` holds them
  std::int64_t offset = 0;
  Bytes made;

  Bytes Read() const;
};
using BlobSources = std::map<std::string, BlobSource>;  // by hash

// The folders that hold the source of a kind: its own, or those in it that have a manifest each.
std::vector<FilePath> PartsOf(const FilePath& kind);

// The source of one release kind, cut and hashed. Equal files give equal content.
struct ReleaseContent {
  std::string manifest;
  BlobSources blobs;
  std::map<std::string, FilePath> packages;  // the documents "packages/…" of a bank, which are fetched by that path

  // The jobs of a role may come from several folders.
  static ReleaseContent Of(std::string_view kind, const std::vector<FilePath>& folders);
};

}  // namespace orvessa
