#pragma once

#include <cstdint>
#include <optional>
#include <string>

#include "content/trust/asset_manifest_verifier.h"
#include "runtime/files.h"
#include "runtime/task.h"

namespace orvessa {

// Keeps the last accepted envelope of each kind, so that an older or replayed publication never replaces a newer one
// and a sequence is never used for other content. All stores of one folder take turns.
class AssetReleaseStore final : public WorkerTasks {
 public:
  AssetReleaseStore(const FilePath& privateStateRoot, const AssetReleaseKey& pinnedKey);

  // The stored release, verified again. A damaged one is an error.
  Task<std::optional<AcceptedAssetRelease>> Current(std::string kind, CancelToken token);
  // Verifies and stores an envelope. A damaged stored envelope is replaced, and its minimum sequence is lost with it,
  // so a caller that knows a release in use must pass its sequence as `lowestSequence`.
  Task<AcceptedAssetRelease> Accept(std::string kind, Bytes envelope, CancelToken token,
                                    std::uint64_t lowestSequence = 1);

  // Returns the file in which a store keeps a kind, relative to its root.
  static std::string FileName(std::string_view kind);

 private:
  template <class F>
  Task<std::invoke_result_t<F>> InTurn(std::string kind, CancelToken token, F work);
  FilePath CheckedPath(std::string_view kind) const;
  std::optional<AuthenticatedAssetRelease> ReadStored(const FilePath& path, std::string_view kind) const;
  AcceptedAssetRelease Replace(std::string_view kind, const Bytes& envelope, std::uint64_t lowestSequence,
                               const CancelToken& token) const;

  FilePath root;
  AssetManifestVerifier verifier;
};

}  // namespace orvessa
