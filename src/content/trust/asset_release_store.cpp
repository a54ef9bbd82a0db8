/*
 * Keeps one envelope file per kind under the root and decides whether a new envelope may take its
 * place. Both public calls pass through InTurn, which holds the gate of the root from the first
 * look at the file until the result is ready, so reading, comparing and writing form one step
 * among the stores of this process. Stored bytes get no credit for having been accepted before:
 * ReadStored verifies them with the same pinned key as new ones.
 */
#include "content/trust/asset_release_store.h"

#include <algorithm>

#include "content/cache/cache_files.h"
#include "content/trust/release_names.h"
#include "runtime/semaphore.h"
#include "runtime/text_numbers.h"

namespace orvessa {
namespace {

constexpr LinkRule StateLinks{"Release state cannot contain directory links",
                              "Release state cannot contain file links"};
constexpr SizeWording StoredSize{"Stored release exceeds limit", "Stored release truncated",
                                 "Stored release changed size"};

// Shared by the whole process and keyed by the root's path text, so two store objects on one
// folder meet at the same gate. The object is never destroyed, so a task that is still running at
// exit can use it.
KeyedLocks<std::string>& RootGates() {
  static auto* gates = new KeyedLocks<std::string>;
  return *gates;
}

}  // namespace

AssetReleaseStore::AssetReleaseStore(const FilePath& privateStateRoot, const AssetReleaseKey& pinnedKey)
    : root(FullPath(privateStateRoot)), verifier(pinnedKey) {
  StateLinks.MakeFolder(root);
}

// The permit lives in the coroutine until work returns, so work must finish its file access before
// it returns. The token is tested again because the wait for the gate may have been long.
template <class F>
Task<std::invoke_result_t<F>> AssetReleaseStore::InTurn(std::string kind, CancelToken token, F work) {
  Demand(IsStoredReleaseKind(kind), "Unknown release role");
  const Permit turn = co_await RootGates().Acquire(root.string(), token);
  co_await ToWorker();
  token.ThrowIfCancelled();
  co_return work();
}

Task<std::optional<AcceptedAssetRelease>> AssetReleaseStore::Current(std::string kind, CancelToken token) {
  return InTurn(kind, token, [this, kind]() -> std::optional<AcceptedAssetRelease> {
    const auto stored = ReadStored(CheckedPath(kind), kind);
    if (!stored) return std::nullopt;
    return stored->Release();
  });
}

Task<AcceptedAssetRelease> AssetReleaseStore::Accept(std::string kind, Bytes envelope, CancelToken token,
                                                     std::uint64_t lowestSequence) {
  Demand(!envelope.empty() && std::ssize(envelope) <= AssetEnvelopeJson::MaxEnvelopeBytes,
         "Invalid release envelope size");
  return InTurn(kind, token, [this, kind, envelope = std::move(envelope), lowestSequence, token] {
    return Replace(kind, envelope, lowestSequence, token);
  });
}

std::string AssetReleaseStore::FileName(std::string_view kind) { return Concat(kind, ".release"); }

FilePath AssetReleaseStore::CheckedPath(std::string_view kind) const {
  StateLinks.CheckTree(root);
  FilePath path = root / FileName(kind);
  StateLinks.CheckFile(path);
  return path;
}

std::optional<AuthenticatedAssetRelease> AssetReleaseStore::ReadStored(const FilePath& path,
                                                                       std::string_view kind) const {
  // A missing file is an empty result, while a file that is present but fails to verify throws.
  // Replace relies on this difference.
  if (!InfoOf(path)) return std::nullopt;
  Bytes bytes = ReadBounded(path, AssetEnvelopeJson::MaxEnvelopeBytes, StoredSize);
  AcceptedAssetRelease release = verifier.Open(bytes, kind);
  return AuthenticatedAssetRelease(std::move(release), std::move(bytes));
}

AcceptedAssetRelease AssetReleaseStore::Replace(std::string_view kind, const Bytes& envelope,
                                                std::uint64_t lowestSequence, const CancelToken& token) const {
  const FilePath path = CheckedPath(kind);
  std::optional<AuthenticatedAssetRelease> stored;
  try {
    stored = ReadStored(path, kind);
  } catch (const Error& error) {
    // Damage counts as having no stored release. Other failures go to the caller, since treating
    // them the same way would drop the sequence floor of a release that may be intact.
    if (!IsDamage(error)) throw;
  }
  if (stored) {
    const AcceptedAssetRelease& release = stored->Release();
    if (stored->EnvelopeBytes() == envelope && release.Sequence() >= lowestSequence) return release;
    // With 7 stored and 1 asked for, the floor becomes 7. An equal sequence still passes it, which
    // is why the manifest hashes are compared below.
    lowestSequence = std::max(lowestSequence, release.Sequence());
  }

  AcceptedAssetRelease incoming = verifier.Open(envelope, kind, lowestSequence);
  Demand(!stored || incoming.Sequence() != stored->Release().Sequence() ||
             incoming.ManifestHash() == stored->Release().ManifestHash(),
         "Release sequence reused for different content");
  token.ThrowIfCancelled();
  StateLinks.CheckFile(path);
  WriteFileSafely(path, envelope);
  return incoming;
}

}  // namespace orvessa
