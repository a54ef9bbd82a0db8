#pragma once

#include "import/pacing/texture_upload_scheduler.h"

namespace orvessa {

// Limits the memory that images use between reading and the end of their upload. Process-wide, main thread.
struct ASTCImageReadQueue {
  // A read needs the slot of its mip chain, so these limits apply to reads as well.
  static constexpr int MaximumBufferedChains = 8;
  static constexpr std::int64_t MaximumReservedBytes = 64 << 20;

  struct Counts {
    int reads = 0, chains = 0;
    std::int64_t reservedBytes = 0, peakBytes = 0;
    bool operator==(const Counts&) const = default;
  };

  // Starts reading all levels of the texture, on another thread.
  using Read = std::function<Task<PooledBuffer>(CancelToken)>;

  static Counts State();
  // Slots are assigned by priority; bytes in the order of the requests.
  static Task<Owned<Texture>> Run(std::int64_t reservation, Read read, TextureOptions options, SharedBoost boost,
                                  CancelToken token);
};

}  // namespace orvessa
