/*
 * Provides link checks, path helpers, bounded reads and hashing for the caches and state folders.
 * It also sorts errors into failures of the disk and damage to the data, so that callers can
 * decide whether the data may still be good.
 */
#include "content/cache/cache_files.h"

#include "content/cache/cache_directory_guard.h"
#include "runtime/buffers.h"

namespace orvessa {
namespace {

// Small enough to be hashed while it is still in the processor's cache.
constexpr std::size_t HashStepBytes = 128 * Kibibyte;

template <class... Kinds>
bool IsOneOf(const Error& error) {
  return (dynamic_cast<const Kinds*>(&error) || ...);
}

}  // namespace

void LinkRule::CheckTree(const FilePath& directory) const {
  CacheDirectoryGuard::CheckAncestors(directory, directoryError);
}

std::optional<FileInfo> LinkRule::CheckFile(const FilePath& path) const {
  auto info = InfoOf(path);
  Demand(!info || !info->link, fileError);
  return info;
}

void LinkRule::MakeFolder(const FilePath& directory) const {
  // Checked before, so that no folder is created through a link, and again after, because folders
  // that did not exist passed the first check unseen.
  CheckTree(directory);
  MakeFolders(directory);
  CheckTree(directory);
}

FilePath FullPath(const FilePath& path) {
  const FilePath full = std::filesystem::absolute(path).lexically_normal();
  // A closing separator leaves an empty file name: "/a/packs/" becomes "/a/packs", while "/" stays
  // "/".
  return full.has_filename() ? full : full.parent_path();
}

FilePath WithSuffix(FilePath path, std::string_view suffix) { return path += suffix; }

bool IsBelow(const FilePath& path, const FilePath& root) {
  const std::string &inner = path.native(), &outer = root.native();
  // The separator test keeps "/a/cache2" from counting as below "/a/cache". The root is not below
  // itself.
  return inner.size() > outer.size() && inner.starts_with(outer) && inner[outer.size()] == '/';
}

std::int64_t SizeOf(const FilePath& path) {
  const auto info = InfoOf(path);
  return info ? info->size : 0;
}

Bytes ReadBounded(const FilePath& path, std::int64_t maximum, const SizeWording& wording) {
  File file(path, File::Mode::Read);
  // The size limits the allocation; ReadWhole then reports a file that shrinks or grows after this
  // point.
  const std::int64_t size = file.Size();
  Demand(size >= 1 && size <= maximum, wording.size);
  Bytes bytes(size);
  ReadWhole(file, bytes, wording);
  return bytes;
}

Sha256Digest HashFile(File& file, const CancelToken& token) {
  PooledBuffer buffer = RentBuffer(HashStepBytes);
  FastSha256 hash;
  while (const std::size_t count = file.Read(buffer.Span())) {
    token.ThrowIfCancelled();
    hash.Append(buffer.Span().first(count));
  }
  return hash.Finish();
}

bool IsFileFailure(const Error& error) { return IsOneOf<IoError, AccessError>(error); }

bool IsTransientFileFailure(const Error& error) { return IsFileFailure(error) && !IsOneOf<NotFoundError>(error); }

bool IsDamage(const Error& error) { return IsOneOf<DataError, CryptoError, EndOfStreamError>(error); }

}  // namespace orvessa
