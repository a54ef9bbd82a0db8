#pragma once

#include <memory>
#include <string>

#include "content/cache/delivered_file.h"
#include "runtime/task.h"

namespace orvessa {

// Keeps the large buffers that GLB files are read into, so that a burst of imports does not allocate one for each.
// Process-wide, any thread.
struct GlbReadBuffers {
  static constexpr std::size_t MinimumPooledBytes = 256 * Kibibyte, Granularity = Mebibyte;

  // Returns a buffer of exactly that size, with old content. It is returned when its last owner releases it.
  static std::shared_ptr<Bytes> Rent(std::size_t bytes);
  // Reads a declared file into such a buffer; a file that a ledger lists as unchanged is not hashed again.
  static Task<SharedBytes> ReadVerified(std::string root, DeclaredFile file, CancelToken token);

  // Sets the limits for the device's memory. Initially they are those of the smallest device.
  static void SizeFor(int deviceMegabytes);
  static int RetainedBuffers();
  static void Clear();
};

}  // namespace orvessa
