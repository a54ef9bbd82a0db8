/*
 * Keeps payloads on disk as LZ4 blocks, each behind a header with a magic text and the
 * decompressed size. Ensure returns the path of a matching file, or fetches the gzip blob and has
 * Recompress write one. Decode reads such a file back into a target of exactly the recorded size.
 * Ensure looks no further than the header, so damage in the block first shows in Decode, whose
 * caller must then forget the file and ask again.
 */
#include "import/texture_bank/texture_bank_lz4_cache.h"

#include "content/cache/cache_directory_guard.h"
#include "content/trust/sha256_digest.h"
#include "import/texture_bank/texture_bank_data.h"
#include "import/texture_bank/texture_bank_lz4.h"
#include "runtime/buffers.h"
#include "runtime/demand.h"
#include "runtime/file.h"

namespace orvessa {
namespace {

using Cache = TextureBankLz4Cache;

constexpr std::string_view DirectoryName = "lz4", LegacyRawDirectory = "raw";
constexpr std::string_view Linked = "Linked texture bank LZ4 cache";

constinit std::atomic<int> recompressed = 0;

bool HasHeader(ByteSpan file, std::size_t rawBytes) {
  // The magic is tested first; the callers ensure that the file is at least as long as the header.
  return AsText(file).starts_with(Cache::Magic) && ReadLittle<std::uint32_t>(file, Cache::Magic.size()) == rawBytes;
}

bool Matches(const FilePath& path, int rawBytes) {
  const std::optional<FileInfo> info = InfoOf(path);
  if (!info || info->link || info->folder || info->size <= std::int64_t{Cache::HeaderBytes}) return false;
  Byte header[Cache::HeaderBytes];
  try {
    return File(path, File::Mode::Read).Read(header) == sizeof header && HasHeader(header, rawBytes);
  } catch (const NotFoundError&) {
    // The file can disappear between InfoOf and the opening.
    return false;  // the file is created again
  }
}

// Converts the file and returns the new size.
std::size_t Recompress(const FilePath& gzip, const FilePath& path, int rawBytes, const CancelToken& token) {
  CacheDirectoryGuard::CheckAncestors(path.parent_path(), Linked);
  MakeFolders(path.parent_path());
  // The second buffer allows for the worst case: 1,000,000 raw bytes need up to 1,003,937 bytes
  // plus the header. Just the used part is written.
  const PooledBuffer chain = RentBuffer(rawBytes),
                     file = RentBuffer(Cache::HeaderBytes + TextureBankLz4::Bound(rawBytes));
  TextureBankData::DecodePayload(ReadFile(gzip, MaxBlobBytes), chain.Span(), token);
  std::ranges::copy(Cache::Magic, file.begin());
  WriteLittle<std::int32_t>(file.Span(), Cache::Magic.size(), rawBytes);
  const std::size_t size =
      Cache::HeaderBytes + TextureBankLz4::Compress(chain.Span(), file.Span().subspan(Cache::HeaderBytes));
  // Last chance to stop before the disk is touched with the result.
  token.ThrowIfCancelled();
  WriteFileSafely(path, file.Span().first(size));
  return size;
}

}  // namespace

TextureBankLz4Cache::TextureBankLz4Cache(const FilePath& cacheRoot)
    : root(std::filesystem::absolute(cacheRoot / DirectoryName)) {
  CacheDirectoryGuard::CheckAncestors(root, Linked);
  MakeFolders(root);
  std::error_code ignored;
  // Errors are ignored, as a leftover folder does not hinder this cache.
  std::filesystem::remove_all(cacheRoot / LegacyRawDirectory, ignored);
}

FilePath TextureBankLz4Cache::PathOf(std::string_view blobHash) const {
  // Checked first because the text becomes part of a path. A hash that begins with 3f is stored in
  // the folder 3f.
  Demand(IsHash(blobHash), "Invalid texture bank blob identity");
  return root / blobHash.substr(0, 2) / Concat(blobHash, ".lz4");
}

Task<FilePath> TextureBankLz4Cache::Ensure(std::string blobHash, int rawBytes, Fetch fetchCompressed,
                                           CancelToken token) {
  Demand(rawBytes >= 1 && rawBytes <= TextureBankData::MaximumPayloadBytes, "Invalid bounded bank ASTC payload");
  const FilePath path = PathOf(blobHash);
  co_await ToWorker();
  // A file that is already present is returned without waiting for the gate.
  if (Matches(path, rawBytes)) co_return path;
  const Permit turn = co_await gates.Acquire(blobHash, token);
  // Another caller may have created the file while this one waited. `turn` is held until the end,
  // so the same blob is not converted twice at once.
  if (Matches(path, rawBytes)) co_return path;

  Forget(blobHash);
  const FilePath gzip = co_await fetchCompressed(token);
  const std::size_t size = Recompress(gzip, path, rawBytes, token);
  std::error_code ignored;
  // The gzip file is no longer needed once the LZ4 file exists; failure to remove it does no harm
  // to the result.
  std::filesystem::remove(gzip, ignored);
  // Logs the conversions 1, 10, 100 and then every thousandth, to keep the log short.
  if (const int count = ++recompressed; count == 1 || count == 10 || count == 100 || count % 1000 == 0)
    LogInfo("OVTextureBankCache lz4 recompressed=", count, " last=", rawBytes, "B->", size, "B");
  co_return path;
}

void TextureBankLz4Cache::Decode(const FilePath& path, std::span<Byte> target, const CancelToken& token) {
  File source(path, File::Mode::Read);
  const std::size_t size = source.Size();
  // Bounds the size before a buffer is rented for it. A block cannot be longer than Bound for the
  // expected output.
  Demand(size > HeaderBytes && size <= HeaderBytes + TextureBankLz4::Bound(target.size()),
         "Texture bank LZ4 size is invalid");
  const PooledBuffer file = RentBuffer(size);
  if (source.Read(file.Span()) != size) throw EndOfStreamError("Texture bank LZ4 truncated");
  // Compares the recorded size with the target, so a file made for another size is refused before
  // decompression.
  Demand(HasHeader(file.Span(), target.size()), "Texture bank LZ4 header differs");
  token.ThrowIfCancelled();
  TextureBankLz4::Decompress(file.Span().subspan(HeaderBytes), target);
}

}  // namespace orvessa
