/*
 * Opens a model catalog from a pinned hash and loads the file list of single models on request.
 * Trust runs down a chain: the hash pins the catalog, the catalog pins the bank index and every
 * descriptor, and each file is verified before it is parsed. Load lets one caller through at a
 * time and caches the result.
 */
#include "models/catalogs/local_model_catalog.h"

#include "content/trust/sha256_digest.h"
#include "content/trust/signed_json.h"
#include "runtime/demand.h"

namespace orvessa {

Task<std::shared_ptr<LocalModelCatalog>> LocalModelCatalog::Open(std::string expectedHash, CatalogReader readCatalog,
                                                                 CatalogReader readBank, CancelToken token) {
  using Index = ModelCatalogIndex;
  if (!IsHash(expectedHash) || !readCatalog || !readBank)
    throw ArgumentError("Pinned local model catalog dependencies");
  co_await ToWorker();
  const auto catalog = FromSignedJson<ModelCatalogManifest>(
      co_await ReadPinned(readCatalog, "model-catalog.json", expectedHash, Index::MaxIndexBytes, token));
  const ModelCatalogFile& pin = catalog.bankIndex;
  Index::Validate(pin, Index::MaxBankIndexBytes);
  Demand(pin.path == Index::BankIndexPath, "Model bank path");
  const Bytes banks = co_await readBank(pin.path, pin.bytes, true, token);
  Index::Verify(banks, pin, Index::MaxBankIndexBytes);
  token.ThrowIfCancelled();
  co_return std::make_shared<LocalModelCatalog>(Index(catalog, FromSignedJson<ModelBankManifest>(banks)), readCatalog);
}

Task<Snapshot<ModelCatalogSelection>> LocalModelCatalog::Load(std::string id, CancelToken token) {
  // An unknown id fails here, before any waiting or reading.
  const ModelCatalogFile& pin = index.Descriptor(id);
  const Permit alone = co_await gate.Acquire(token);
  token.ThrowIfCancelled();
  // Looked up after the gate, so a caller that waited gets what the one before it loaded.
  if (auto cached = cache.TryGet(id)) co_return cached;

  const Bytes bytes = co_await read(pin.path, pin.bytes, true, token);
  ModelCatalogIndex::Verify(bytes, pin, ModelCatalogIndex::MaxDescriptorBytes);
  const auto selection =
      std::make_shared<const ModelCatalogSelection>(index.Select(id, FromSignedJson<ModelCatalogDescriptor>(bytes)));
  token.ThrowIfCancelled();
  // Select refuses a cost above MaxDescriptorBytes, which is also the byte limit of this cache.
  cache.Put(id, selection, selection->metadataBytes);
  co_return selection;
}

}  // namespace orvessa
