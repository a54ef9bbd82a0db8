/*
 * Counts descriptor reads and their bytes, and counts a read again as a reread when its hash is
 * already in a process-wide set.
 */
#include "content/delivery/bank_metadata_stats.h"

#include <mutex>
#include <unordered_set>

namespace orvessa {

void BankMetadataStats::CountJobDescriptor(const std::string& sha256, std::int64_t bytes) {
  constexpr std::size_t MaxRemembered = 8192;
  static std::mutex gate;
  static auto* descriptorsRead = new std::unordered_set<std::string>;

  ++jobDescriptorReads;
  jobDescriptorBytes += bytes;
  const std::lock_guard lock(gate);
  if (!descriptorsRead->insert(sha256).second) {
    ++jobDescriptorRereads;
    jobDescriptorRereadBytes += bytes;
  }
  // Bounds the memory; afterwards, the next read of a forgotten hash counts as its first.
  if (descriptorsRead->size() > MaxRemembered) descriptorsRead->clear();
}

}  // namespace orvessa
