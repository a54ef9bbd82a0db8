#pragma once

#include "import/pacing/texture_upload_scheduler.h"

namespace orvessa {

// Bounds the memory that images hold between their read and the end of their upload. Process-wide, main thread.
struct ASTCImageReadQueue {
  // A read needs its chain's slot, so these bound the reads, too.
  static constexpr int MaximumBufferedChains = 8;
  static constexpr std::int64_t MaximumReservedBytes = 64 << 20;

  struct Counts {
    int reads = 0, chains = 0;
    std::int64_t reservedBytes = 0, peakBytes = 0;
    bool operator==(const Counts&) const = default;
  };

  // Starts reading all levels of the texture, elsewhere.
  using Read = std::function<Task<PooledBuffer>(CancelToken)>;

  static Counts State();
  // Slots go by priority; bytes in the order of asking.
  static Task<Owned<Texture>> Run(std::int64_t reservation, Read read, TextureOptions options, SharedBoost boost,
                                  CancelToken token);
};

}  // namespace orvessa
