#pragma once

#include <atomic>
#include <cstdint>
#include <string>

namespace orvessa {

// Counters for documents that the banks and the roles had to read. Process-wide, for any thread; they never decrease.
struct BankMetadataStats {
  using Counter = std::atomic<std::int64_t>;

  static inline Counter textureResolves, textureMemoHits, texturePackageReads, texturePackageBytes;
  static inline Counter audioResolves, audioMemoHits, audioPackageReads, audioPackageBytes, audioTrackVerifies;
  static inline Counter jobDescriptorReads, jobDescriptorBytes, jobDescriptorRereads, jobDescriptorRereadBytes;

  // Descriptors that are read more than once show that the cache of jobs is too small.
  static void CountJobDescriptor(const std::string& sha256, std::int64_t bytes);
};

}  // namespace orvessa
