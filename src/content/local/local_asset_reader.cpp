/*
 * Turns a root and a relative path into a checked URI and reads the asset on a worker through
 * PackedAssetReader. LocalAssetLocation normalizes roots and builds the URIs; the CheckedUri
 * overloads add the limits on size, hash and path before anything is opened. The verified reads
 * also compare the content with its declared hash. ReadVerifiedPooled only supplies memory to
 * ReadVerifiedInto, which may skip the hash when the ledger vouches for the file.
 */
#include "content/local/local_asset_reader.h"

#include "content/cache/verified_file_index.h"
#include "content/local/packed_asset_reader.h"
#include "content/split.h"
#include "measure/game_performance.h"
#include "runtime/uri.h"

namespace orvessa {
namespace {

using namespace std::string_view_literals;

bool InPackage(std::string_view root) { return root.starts_with(PackedAssetReader::PackagePrefix); }

bool IsRelativeWithout(std::string_view path, std::string_view forbidden) {
  return !path.empty() && !path.starts_with('/') && path.find_first_of(forbidden) == path.npos;
}

std::string PackageRoot(std::string_view root) {
  const std::size_t separator = root.find("!/");
  if (separator == root.npos || root.find_first_of("?#") != root.npos) throw ArgumentError("Invalid APK asset root");
  const std::size_t start = "jar:"sv.size();
  const auto package = Uri::Parse(root.substr(start, separator - start));
  if (!package || !package->File() || !package->UserInfo().empty()) throw ArgumentError("Invalid APK file root");
  const std::size_t folder = separator + "!/"sv.size();
  while (root.size() > folder && root.ends_with('/')) root.remove_suffix(1);
  LocalAssetLocation::Validate(root.substr(folder));
  return std::string(root);
}

std::string CheckedUri(std::string_view root, std::string_view relative, std::int64_t limit) {
  Demand(limit >= 1 && limit <= MaxBlobBytes && IsRelativeWithout(relative, ":\\"),
         "Invalid local asset path or byte limit");
  Demand(HasPlainSegments(relative), "Asset path escapes local root");
  return LocalAssetLocation::URI(root, relative);
}

// The declared size is also the limit of the read.
std::string CheckedUri(std::string_view root, const DeclaredFile& file) {
  Demand(file.bytes >= 1 && file.bytes <= MaxBlobBytes && IsHash(file.sha256),
         "Bounded verified asset reference required");
  return CheckedUri(root, file.path, file.bytes);
}

}  // namespace

std::string LocalAssetLocation::Root(std::string_view root) {
  if (root.empty()) throw ArgumentError("Local asset root required");
  if (InPackage(root)) return PackageRoot(root);
  if (root.find("://") != root.npos) throw ArgumentError("Filesystem/APK root required");
  return FullPath(root).string();
}

void LocalAssetLocation::Validate(std::string_view relative) {
  // The literal contains a NUL, so it needs the `sv` suffix: converted from a plain C string, the
  // view would end there and "?", "#" and "%" would be let through.
  Demand(IsRelativeWithout(relative, ":\\\0?#%"sv), "Invalid local asset relative path");
  Demand(HasPlainSegments(relative), "Asset path escapes root");
}

std::string LocalAssetLocation::URI(std::string_view root, std::string_view relative) {
  Validate(relative);
  std::string uri = Root(root);
  if (!InPackage(uri)) return Uri::OfFile(FilePath(uri) / relative).Text();
  // Encodes each segment by itself, so that the slashes between them survive: "icons/a b.png" adds
  // "/icons/a%20b.png". The package reader decodes the name again.
  for (const FilePath& segment : FilePath(relative)) uri += "/" + PercentEncode(segment.native());
  return uri;
}

Task<Bytes> LocalAssetReader::Read(std::string root, std::string relative, std::int64_t limit, bool exact,
                                   CancelToken token) {
  return RunOnWorker([=] { return PackedAssetReader::Read(CheckedUri(root, relative, limit), limit, exact, token); });
}

Task<> LocalAssetReader::ReadInto(std::string root, std::string relative, std::span<Byte> target, CancelToken token) {
  // Only the span is copied into the task, not its memory. Its length serves as the limit, so an
  // empty target is refused.
  return RunOnWorker(
      [=] { PackedAssetReader::ReadInto(CheckedUri(root, relative, std::ssize(target)), target, token); });
}

Task<Bytes> LocalAssetReader::ReadVerified(std::string root, DeclaredFile file, CancelToken token) {
  return RunOnWorker([=] {
    Bytes bytes = PackedAssetReader::Read(CheckedUri(root, file), file.bytes, true, token);
    token.ThrowIfCancelled();
    VerifyBytes(bytes, DeliveredFile::Of(file.sha256, file.bytes));
    return bytes;
  });
}

Task<PooledBuffer> LocalAssetReader::ReadVerifiedPooled(std::string root, DeclaredFile file, CancelToken token,
                                                        bool trustLedger) {
  PooledBuffer buffer;
  // Capturing the local buffer by reference works because this coroutine stays suspended, with its
  // frame alive, until the read is over. The buffer is returned only if the read did not throw.
  const auto rent = [&buffer](std::size_t bytes) { return (buffer = RentBuffer(bytes)).Span(); };
  co_await ReadVerifiedInto(std::move(root), std::move(file), rent, std::move(token), trustLedger);
  co_return buffer;
}

// `room` must return exactly as many bytes as it is asked for, since the length of the span is the
// size demanded of the asset. After a failure that memory may hold partial or unverified content,
// so the caller must not use it.
Task<> LocalAssetReader::ReadVerifiedInto(std::string root, DeclaredFile file,
                                          std::function<std::span<Byte>(std::size_t)> room, CancelToken token,
                                          bool trustLedger) {
  const bool skipped = co_await RunOnWorker([&] {
    const std::string uri = CheckedUri(root, file);
    const auto known = [&] {
      // The ledger is asked only about plain files; assets in a package are hashed on every read.
      return trustLedger && !InPackage(root) &&
             VerifiedFileIndex::KnownByLedger(FilePath(root) / file.path, file.sha256, file.bytes, token);
    };
    const std::span<Byte> buffer = room(file.bytes);
    const bool knownBefore = known();
    PackedAssetReader::ReadInto(uri, buffer, token);
    token.ThrowIfCancelled();
    // Asking again after the read catches a file that was changed meanwhile. If either answer is
    // no, the bytes just read are hashed.
    if (knownBefore && known()) return true;
    VerifyBytes(buffer, DeliveredFile::Of(file.sha256, file.bytes));
    return false;
  });
  if (skipped) GamePerformance::Increment(ReadVerifySkippedCounter);
}

}  // namespace orvessa
