#pragma once

#include <algorithm>
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

#include "content/byte_sizes.h"
#include "content/trust/sha256_digest.h"
#include "runtime/cancel.h"
#include "runtime/demand.h"
#include "runtime/file.h"
#include "runtime/files.h"

// File operations shared by all caches and state folders. All functions block.
namespace orvessa {

// The size of every buffer that streams content.
inline constexpr std::size_t TransferBufferBytes = Mebibyte;

// Check that rejects links, with the messages for one kind of folder.
struct LinkRule {
  const char* directoryError;
  const char* fileError;

  void CheckTree(const FilePath& directory) const;
  // Returns the file's properties, or nothing when there is no file.
  std::optional<FileInfo> CheckFile(const FilePath& path) const;
  void MakeFolder(const FilePath& directory) const;
};

inline constexpr LinkRule CacheLinks{"Asset cache cannot contain directory links",
                                     "Asset cache cannot contain file links"};

// Absolute, without dot segments or a closing separator. Links are not resolved.
FilePath FullPath(const FilePath& path);
FilePath WithSuffix(FilePath path, std::string_view suffix);
// Whether `path` lies below `root`; both are full paths.
bool IsBelow(const FilePath& path, const FilePath& root);
// 0 for a file that does not exist.
std::int64_t SizeOf(const FilePath& path);

struct SizeWording {
  const char* size;
  const char* truncated;  // message of an EndOfStreamError
  const char* grew;
};
// Fills `target` from a file or an archive entry, which must have exactly that length.
template <class Source>
void ReadWhole(Source& source, std::span<Byte> target, const SizeWording& wording, const CancelToken& token = {}) {
  while (!target.empty()) {
    token.ThrowIfCancelled();
    const std::size_t count = source.Read(target.first(std::min(target.size(), TransferBufferBytes)));
    if (count == 0) throw EndOfStreamError(wording.truncated);
    target = target.subspan(count);
  }
  Byte beyond[1];
  Demand(source.Read(beyond) == 0, wording.grew);
}
// A whole file of 1 to `maximum` bytes.
Bytes ReadBounded(const FilePath& path, std::int64_t maximum, const SizeWording& wording);

// Returns the hash of the file's remaining content.
Sha256Digest HashFile(File& file, const CancelToken& token);

// True when the disk or the system has failed, so that the data may be intact.
bool IsFileFailure(const Error& error);
// True for a file failure that may be temporary; false when the file does not exist.
bool IsTransientFileFailure(const Error& error);
// True when the data itself is damaged, so that reading it again will not help.
bool IsDamage(const Error& error);

// Runs optional work. Returns false when it failed because of the disk or the system.
template <class F>
bool IgnoringDiskFaults(F work) {
  try {
    work();
    return true;
  } catch (const Error& error) {
    if (!IsFileFailure(error)) throw;
    return false;
  }
}

}  // namespace orvessa
