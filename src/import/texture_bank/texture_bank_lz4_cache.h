#pragma once

#include <functional>

#include "measure/base.h"
#include "runtime/files.h"
#include "runtime/semaphore.h"
#include "runtime/task.h"

namespace orvessa {

// Cache that converts each payload once from gzip to LZ4, which is several times faster to read. For any thread.
class TextureBankLz4Cache final : public WorkerTasks {
 public:
  static constexpr std::string_view Magic = "OVZ4";
  static constexpr std::size_t HeaderBytes = 8;

  // Gives the verified gzip file.
  using Fetch = std::function<Task<FilePath>(CancelToken)>;

  // All functions except Ensure block.
  explicit TextureBankLz4Cache(const FilePath& cacheRoot);

  FilePath PathOf(std::string_view blobHash) const;
  // Makes the file unless one with the right header is there. The gzip file is deleted afterwards.
  Task<FilePath> Ensure(std::string blobHash, int rawBytes, Fetch fetchCompressed, CancelToken token);
  void Forget(std::string_view blobHash) const { DeleteFile(PathOf(blobHash)); }
  // Decodes a file, which must fill `target` exactly.
  static void Decode(const FilePath& path, std::span<Byte> target, const CancelToken& token);

 private:
  const FilePath root;
  KeyedLocks<std::string> gates;
};

}  // namespace orvessa
