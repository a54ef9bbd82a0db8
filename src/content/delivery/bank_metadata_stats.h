#pragma once

#include <atomic>
#include <cstdint>
#include <string>

namespace orvessa {

// How often the banks and the roles had to read their documents. Process-wide, for any thread; the counters only grow.
struct BankMetadataStats {
  using Counter = std::atomic<std::int64_t>;

  static inline Counter textureResolves, textureMemoHits, texturePackageReads, texturePackageBytes;
  static inline Counter audioResolves, audioMemoHits, audioPackageReads, audioPackageBytes, audioTrackVerifies;
  static inline Counter jobDescriptorReads, jobDescriptorBytes, jobDescriptorRereads, jobDescriptorRereadBytes;

  // A descriptor that is read twice says that the cache of jobs is too small.
  static void CountJobDescriptor(const std::string& sha256, std::int64_t bytes);
};

}  // namespace orvessa
