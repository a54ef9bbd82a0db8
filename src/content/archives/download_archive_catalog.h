#pragma once

#include <cstdint>
#include <string>
#include <unordered_map>
#include <vector>

#include "content/cache/delivered_file.h"
#include "content/trust/game_snapshot_identity.h"

namespace orvessa {

// A zip file of blobs on the origin.
struct DownloadArchive {
  std::string path, sha256;
  std::int64_t bytes = 0, unpackedBytes = 0;
  std::vector<DeliveredFile> files;
};
void Fields(auto& json, DownloadArchive& archive) {
  json("path", archive.path);
  json("sha256", archive.sha256);
  json("bytes", archive.bytes);
  json("unpacked_bytes", archive.unpackedBytes);
  json("files", archive.files);
}

// The manifest of a separately signed list of archives.
struct DownloadArchiveManifest {
  int schemaVersion = 0;
  std::string gameManifestSha256;
  std::int64_t gameSequence = 0;
  std::vector<DownloadArchive> archives;
};
void Fields(auto& json, DownloadArchiveManifest& manifest) {
  json("schema_version", manifest.schemaVersion);
  json("game_manifest_sha256", manifest.gameManifestSha256);
  json("game_sequence", manifest.gameSequence);
  json("archives", manifest.archives);
}

// The validated archives of one game release. No blob is in two of them. Immutable.
class DownloadArchiveCatalog {
 public:
  static constexpr std::int64_t MaximumArchiveBytes = 256 * Mebibyte, MaximumUnpackedBytes = 128 * Mebibyte;
  static constexpr std::size_t MaximumArchiveFiles = 32'768, MaximumFiles = 250'000;

  // For the archives listed in the game release itself.
  explicit DownloadArchiveCatalog(std::vector<DownloadArchive> archives);
  // For a separately signed list, which must name that release.
  DownloadArchiveCatalog(DownloadArchiveManifest source, const GameSnapshotIdentity& identity);

  const std::vector<DownloadArchive>& Archives() const { return archives; }
  // The index of the archive that carries a blob; -1 when none does.
  int IndexOf(const std::string& blobPath) const;

  // Path of the separately signed list on the origin.
  static std::string IndexPath(const GameSnapshotIdentity& identity);

 private:
  std::vector<DownloadArchive> archives;
  std::unordered_map<std::string, int> members;
};

}  // namespace orvessa
