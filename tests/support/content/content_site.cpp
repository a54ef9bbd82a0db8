/*
 * Runs a small publisher and one device inside a temporary folder. Sources written under "source"
 * become a release in "tree" through Publish, while Offer and OfferBlob change the tree directly,
 * past the release maker. Clients from NewClient load from the server into the same storage, so a
 * later client finds what an earlier one left.
 */
#include "support/content/content_site.h"

#include <algorithm>
#include <cstring>
#include <random>

namespace support {

using namespace orvessa;

Bytes Noise(std::size_t size, std::uint64_t seed) {
  std::mt19937_64 random(seed);
  Bytes bytes(size);
  Byte* const first = bytes.data();
  // Fills eight bytes at a time and cuts the last word to fit: 20 bytes take 8, 8 and 4.
  for (std::size_t at = 0; at < size; at += sizeof seed) {
    const std::uint64_t word = random();
    std::memcpy(first + at, &word, std::min(sizeof word, size - at));
  }
  return bytes;
}

std::string HashOf(ByteSpan bytes) { return FastSha256::Hash(bytes).Hex(); }

DeliveredFile BlobOf(ByteSpan bytes) { return DeliveredFile::Of(HashOf(bytes), std::ssize(bytes)); }

std::set<std::string> FilesIn(const FilePath& folder) {
  std::set<std::string> paths;
  if (!InfoOf(folder)) return paths;
  for (const FileInfo& info : ListFolder(folder, true)) {
    // Folders are left out, so an empty one leaves no trace in the result.
    if (!info.folder) paths.insert(info.path.lexically_relative(folder).string());
  }
  return paths;
}

void ContentSite::WriteRequiredRoles(int edition) const {
  // Editions lie 100 seeds apart so that their files never share one: edition 0 uses 1000001 to
  // 1000004, edition 1 uses 1000101 to 1000104. More than 100 paths would make them overlap.
  std::uint64_t seed = 1'000'000 + 100 * edition;
  for (const char* path :
       {"world/maps/town/ground.bin", "models/models/hero/body.glb", "catalog/items.db", "ui/icons.bin"}) {
    WriteSource(path, Noise(4000, ++seed));
  }
}

void ContentSite::WriteSource(const std::string& path, ByteSpan content) const {
  folder.Write("source/" + path, content);
}

GameSnapshotIdentity ContentSite::Publish(const ReleaseOptions& options) const {
  return maker.PublishGame(source, options);
}

void ContentSite::Offer(const std::string& path, ByteSpan content) const { folder.Write("tree/" + path, content); }

DeliveredFile ContentSite::OfferBlob(ByteSpan content) const {
  // The path is derived from the hash and size, so the content is stored where a client looks for
  // that blob.
  DeliveredFile blob = BlobOf(content);
  Offer(blob.path, content);
  return blob;
}

Bytes ContentSite::Offered(const std::string& path) const { return ToBytes(folder.ReadText("tree/" + path)); }

DownloaderOptions ContentSite::Downloads(double transferTimeout) const {
  return ImpatientDownloads(server.ClientOptions(), transferTimeout);
}

ContentClient ContentSite::NewClient(double transferTimeout) const {
  return {server.Origin(), storage, Downloads(transferTimeout)};
}

}  // namespace support
