#pragma once

#include <algorithm>
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

#include "content/demand.h"
#include "content/trust/sha256_digest.h"
#include "runtime/cancel.h"
#include "runtime/file.h"
#include "runtime/files.h"

// What all caches and state folders do with their files. Everything here blocks.
namespace orvessa {

// The size of every buffer that streams content.
inline constexpr std::size_t TransferBufferBytes = Mebibyte;

// The refusal of links, in the words of one kind of tree.
struct LinkRule {
  const char* directoryError;
  const char* fileError;

  void CheckTree(const FilePath& directory) const;
  // What is at the path, when anything is.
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
  const char* truncated;  // an EndOfStreamError
  const char* grew;
};
// Fills `target` from a file or an archive's entry, which must end there.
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

// Of what is left to read.
Sha256Digest HashFile(File& file, const CancelToken& token);

// The disk or the system failed: the data may be good.
bool IsFileFailure(const Error& error);
// Such a failure may pass in a moment, unless the file is simply not there.
bool IsTransientFileFailure(const Error& error);
// The data itself is bad: reading it again will not help.
bool IsDamage(const Error& error);

// For work that may as well stay undone. False when the disk or the system failed it.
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
