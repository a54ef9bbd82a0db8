#pragma once

#include <memory>
#include <string>

#include "content/cache/ui_blob.h"
#include "runtime/task.h"

namespace orvessa {

// Keeps the large buffers that GLB files are read into, so that a burst of imports does not allocate one for each.
// Process-wide, any thread.
struct GlbReadBuffers {
  static constexpr std::size_t MinimumPooledBytes = 256 * Kibibyte, Granularity = Mebibyte;

  // Of exactly that size, with old content. It comes back when its last holder lets go.
  static std::shared_ptr<Bytes> Rent(std::size_t bytes);
  // A declared file in such a buffer; one that a ledger knows as unchanged is not hashed again.
  static Task<SharedBytes> ReadVerified(std::string root, ProfileMipFile file, CancelToken token);

  // At first the limits are those of the smallest device.
  static void SizeFor(int deviceMegabytes);
  static int RetainedBuffers();
  static void Clear();
};

}  // namespace orvessa
