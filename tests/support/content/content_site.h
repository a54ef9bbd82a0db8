#pragma once

#include <set>
#include <string>

#include "release/release_maker.h"
#include "support/content/content_client.h"
#include "support/content/release_server.h"
#include "support/temp_folder.h"

namespace support {

// Bytes that do not compress, always the same for one seed.
runtime::Bytes Noise(std::size_t size, std::uint64_t seed);
std::string HashOf(runtime::ByteSpan bytes);
orvessa::DeliveredFile BlobOf(runtime::ByteSpan bytes);
// The files at any depth, as relative paths. None for a missing folder.
std::set<std::string> FilesIn(const runtime::FilePath& folder);

// A publisher with its source files, its server, and the storage of one device.
class ContentSite {
 public:
  // Writes one file for each role that a game release needs. Another edition has other bytes in all of them.
  void WriteRequiredRoles(int edition = 0) const;
  // `path` begins with the role, such as "models/".
  void WriteSource(const std::string& path, runtime::ByteSpan content) const;
  orvessa::GameSnapshotIdentity Publish(const orvessa::ReleaseOptions& options = {}) const;

  // These write straight into the published tree, and read from it.
  void Offer(const std::string& path, runtime::ByteSpan content) const;
  orvessa::DeliveredFile OfferBlob(runtime::ByteSpan content) const;
  runtime::Bytes Offered(const std::string& path) const;

  orvessa::DownloaderOptions Downloads(double transferTimeout = 120) const;
  ContentClient NewClient(double transferTimeout = 120) const;

  const TempFolder folder;
  const runtime::FilePath source = folder / "source", tree = folder / "tree", storage = folder / "storage";
  const runtime::FilePath cache = storage / "GameAssetCache";
  const orvessa::ReleaseSigner signer = orvessa::ReleaseSigner::Development();
  const orvessa::ReleaseMaker maker{tree, signer};
  ReleaseServer server{tree};
};

}  // namespace support
