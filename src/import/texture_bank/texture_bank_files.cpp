/*
 * Reads the documents and payloads of a bank, either from a local folder or from an origin with a
 * disk cache. Both ways end in a rented buffer of `rawBytes` that holds the decompressed mip
 * chain. The local way verifies and unpacks the gzip blob on each read. The remote way first has
 * Prepare turn the blob into an LZ4 file, then decodes that file.
 */
#include "import/texture_bank/texture_bank_files.h"

#include "content/local/local_asset_reader.h"
#include "content/transfer/pinned_bank_documents.h"
#include "import/texture_bank/texture_bank_data.h"
#include "import/texture_bank/texture_bank_lz4_cache.h"

namespace orvessa {
namespace {

class LocalFiles final : public TextureBankFiles {
 public:
  explicit LocalFiles(std::string_view root) : root(LocalAssetLocation::Root(root)) {}

  Task<Bytes> Metadata(DeclaredFile file, CancelToken token) override {
    return LocalAssetReader::ReadVerified(root, std::move(file), std::move(token));
  }

  Task<PooledBuffer> ReadPayload(TextureBankTexture texture, CancelToken token) override {
    co_await ToWorker();
    // The reference stays valid across the awaits, because `texture` is a by-value parameter and
    // lives in the coroutine.
    const DeliveredFile& blob = texture.blob;
    const Bytes gzip = co_await LocalAssetReader::ReadVerified(root, {blob.path, blob.sha256, blob.bytes}, token);
    PooledBuffer chain = RentBuffer(texture.rawBytes);
    TextureBankData::DecodePayload(gzip, chain.Span(), token);
    co_return chain;
  }

 private:
  const std::string root;
};

class RemoteFiles final : public TextureBankFiles {
 public:
  RemoteFiles(Uri origin, const FilePath& cacheRoot, DownloaderOptions options)
      : documents(
            std::make_shared<PinnedBankDocuments>(TextureMediaBank, std::move(origin), cacheRoot, std::move(options))),
        lz4(std::make_shared<TextureBankLz4Cache>(documents->Root())) {}

  Task<Bytes> Metadata(DeclaredFile file, CancelToken token) override {
    return documents->Metadata(std::move(file), std::move(token));
  }

  // A damaged or missing cache file is created again, once.
  Task<PooledBuffer> ReadPayload(TextureBankTexture texture, CancelToken token) override {
    co_await ToWorker();
    PooledBuffer chain = RentBuffer(texture.rawBytes);
    // At most two rounds: the second starts with `rebuilt` set, and its error goes to the caller.
    // Both rounds decode into the same buffer, which a successful decode overwrites completely.
    for (bool rebuilt = false;; rebuilt = true) {
      try {
        TextureBankLz4Cache::Decode(co_await Prepare(texture, token), chain.Span(), token);
        co_return chain;
      } catch (const Error& error) {
        const std::exception_ptr kind = std::current_exception();
        // Other kinds of error say nothing about the cache file, so they leave at once without a
        // rebuild.
        if (rebuilt || !(ErrorAs<DataError>(kind) || ErrorAs<EndOfStreamError>(kind) || ErrorAs<NotFoundError>(kind)))
          throw;
        LogWarning("OVTextureBankCache rebuild · ", texture.object, " · ", ErrorName(error), " · ", error.Message());
        // Ensure accepts a file by its header, so a file with a damaged block would be accepted
        // again if it were not forgotten first.
        lz4->Forget(texture.blob.sha256);
      }
    }
  }

  bool SupportsPreparation() const override { return true; }

  Task<FilePath> Prepare(const TextureBankTexture& texture, const CancelToken& token) override {
    // The lambda owns copies of the pointer and the blob, since the download may run after the
    // caller's `texture` has gone.
    const auto fetch = [from = documents, blob = texture.blob](CancelToken stop) {
      return from->Payloads().Fetch(AssetBlobIdentity(blob), std::move(stop));
    };
    return lz4->Ensure(texture.blob.sha256, texture.rawBytes, fetch, token);
  }

  void Dispose() override { documents->Payloads().Dispose(); }

 private:
  // Must stay declared before `lz4`, whose initializer calls documents->Root().
  const std::shared_ptr<PinnedBankDocuments> documents;
  const std::shared_ptr<TextureBankLz4Cache> lz4;
};

}  // namespace

std::shared_ptr<TextureBankFiles> TextureBankFiles::Local(std::string_view bankRoot) {
  return std::make_shared<LocalFiles>(bankRoot);
}

std::shared_ptr<TextureBankFiles> TextureBankFiles::Remote(Uri bankRoot, const FilePath& cacheRoot,
                                                           DownloaderOptions options) {
  return std::make_shared<RemoteFiles>(std::move(bankRoot), cacheRoot, std::move(options));
}

}  // namespace orvessa
