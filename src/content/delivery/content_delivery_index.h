#pragma once

#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

#include "content/delivery/content_delivery_records.h"

namespace orvessa {

// The validated manifest of a role that is delivered in jobs. Immutable.
class ContentDeliveryIndex {
 public:
  static constexpr std::size_t MaxJobs = 32'768;
  static constexpr std::int64_t MaxFileBytes = 512 * Mebibyte;

  ContentDeliveryIndex(ContentDeliveryManifest manifest, std::string_view expectedRole);
  // Reads the verified manifest of a role's release.
  static ContentDeliveryIndex Decode(ByteSpan manifest, std::string_view expectedRole);

  const std::string& Role() const { return role; }
  const std::string& Version() const { return version; }
  const std::vector<ContentDeliveryJob>& Jobs() const { return jobs; }
  const ContentDeliveryJob& Job(const std::string& id) const;

  // "models", "world" and "collision".
  static bool IsContentRole(std::string_view role);
  // Whether a role may have jobs of a kind.
  static bool Kind(std::string_view kind, std::string_view role);
  // True for a relative path with forward slashes that stays below its root.
  static bool SafePath(std::string_view path);
  // With `blobs`, every chunk must be one of them.
  static void ValidateFile(const CatalogDeliveryFile& file, const BlobTable* blobs = nullptr);

 private:
  std::string role, version;
  std::vector<ContentDeliveryJob> jobs;
  std::unordered_map<std::string, std::size_t> places;
};

}  // namespace orvessa
