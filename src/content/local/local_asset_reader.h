#pragma once

#include <cstdint>
#include <string>
#include <string_view>

#include "content/cache/delivered_file.h"
#include "runtime/buffers.h"
#include "runtime/task.h"

namespace orvessa {

// A root of local assets is a folder, or a folder in an installation package: "jar:file://PACKAGE!/FOLDER".
struct LocalAssetLocation {
  // Returns the root in its normal form.
  static std::string Root(std::string_view root);
  // Accepts a path relative to a root: forward slashes, plain segments, and no characters with a special meaning in a
  // URI.
  static void Validate(std::string_view relative);
  static std::string URI(std::string_view root, std::string_view relative);
};

// Reads local assets of at most 32 MiB on a worker. Every failure lands in the task.
struct LocalAssetReader {
  static constexpr const char* ReadVerifySkippedCounter = "AssetLoad.ReadVerifySkipped";

  // Reads 1 to `limit` bytes, or exactly `limit` if `exact`.
  static Task<Bytes> Read(std::string root, std::string relative, std::int64_t limit, bool exact, CancelToken token);
  // The asset must be as long as `target`, which belongs to the task until it completes.
  static Task<> ReadInto(std::string root, std::string relative, std::span<Byte> target, CancelToken token);
  static Task<Bytes> ReadVerified(std::string root, DeclaredFile file, CancelToken token);
  // With `trustLedger` a file is not hashed again if the ledger lists it as unchanged before and after the read.
  static Task<PooledBuffer> ReadVerifiedPooled(std::string root, DeclaredFile file, CancelToken token,
                                               bool trustLedger = false);
  // The same into memory that the caller provides: `room` is called on the worker, after the size has been verified.
  static Task<> ReadVerifiedInto(std::string root, DeclaredFile file, std::function<std::span<Byte>(std::size_t)> room,
                                 CancelToken token, bool trustLedger = false);
};

}  // namespace orvessa
