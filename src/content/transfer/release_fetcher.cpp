/*
 * Brings release envelopes from the origin into a store. Every request goes through FetchRelease,
 * which waits for its turn, sends a single request, bounds the body and hands the bytes to the
 * store. A pin adds a folder and an exact size and hash to that path; without one, the store alone
 * judges the envelope. A downloaded release reaches the caller only after the store has accepted
 * it.
 */
#include "content/transfer/release_fetcher.h"

#include "content/transfer/asset_headers.h"
#include "content/transfer/transfer_retry.h"
#include "content/trust/release_names.h"

namespace orvessa {
namespace {

constexpr std::int64_t Limit = AssetEnvelopeJson::MaxEnvelopeBytes;
constexpr const char* TooLong = "Release envelope exceeds limit";

}  // namespace

Task<AcceptedAssetRelease> ReleaseFetcher::UpdateRelease(std::string kind, std::shared_ptr<AssetReleaseStore> store,
                                                         CancelToken token) {
  co_return (co_await UpdateReleaseWithEnvelope(std::move(kind), std::move(store), token)).Release();
}

Task<std::optional<AcceptedAssetRelease>> ReleaseFetcher::Latest(std::string kind,
                                                                 std::shared_ptr<AssetReleaseStore> store, bool offline,
                                                                 CancelToken token) {
  // Offline, neither the gate nor the network is used, and the result may be empty. Online, a
  // failure is thrown; the stored release does not take its place.
  if (offline) co_return co_await store->Current(kind, token);
  co_return co_await UpdateRelease(kind, store, token);
}

Task<AuthenticatedAssetRelease> ReleaseFetcher::UpdateReleaseWithEnvelope(std::string kind,
                                                                          std::shared_ptr<AssetReleaseStore> store,
                                                                          CancelToken token,
                                                                          std::uint64_t lowestSequence) {
  return FetchRelease(std::move(kind), std::nullopt, std::move(store), token, lowestSequence);
}

Task<AuthenticatedAssetRelease> ReleaseFetcher::UpdateImmutableRelease(
    std::string kind, std::string scopePrefix, std::string envelopeSha256, std::int64_t envelopeBytes,
    std::shared_ptr<AssetReleaseStore> store, CancelToken token, std::uint64_t lowestSequence) {
  // This method is not a coroutine, so a bad argument throws at the call itself and not through
  // the returned task.
  ValidateScopePrefix(scopePrefix);
  // The slash after the kind matters: for "ui", the prefix "releases/ui/" passes, but a folder
  // that merely begins with "ui" does not.
  Demand(scopePrefix.starts_with("releases/" + kind + "/") && IsHash(envelopeSha256) && envelopeBytes >= 1 &&
             envelopeBytes <= Limit,
         "Invalid immutable role release identity");
  Pin pin{std::move(scopePrefix), std::move(envelopeSha256), envelopeBytes};
  return FetchRelease(std::move(kind), std::move(pin), std::move(store), token, lowestSequence);
}

Task<AuthenticatedAssetRelease> ReleaseFetcher::FetchRelease(std::string kind, std::optional<Pin> pin,
                                                             std::shared_ptr<AssetReleaseStore> store,
                                                             CancelToken token, std::uint64_t lowestSequence) {
  if (!store) throw NullArgumentError("store");
  Demand(IsStoredReleaseKind(kind), "Unknown release role");
  // The permit is held until this coroutine ends, so the store's Accept is covered too and two
  // updates through this fetcher cannot interleave.
  const Permit turn = co_await gate.Acquire(token);
  co_await ToWorker();
  // Tested after both waits, since the downloader may have been disposed of in the meantime.
  downloader->ThrowIfDisposed();

  // The transport's deadline bounds the whole transfer, and tells the failure report when it passes.
  AssetHttpTransport& transport = downloader->Transport();
  const HttpResponse response =
      co_await transport.Send(transport.RequestFor((pin ? pin->scope : "") + ReleaseFileName(kind)), token);
  // This error keeps the status as a number, which is what TransientTransfer reads.
  if (response.status != HttpOk) throw AssetHttpStatusError(response.status);
  Demand(!response.headers.Has("Content-Range"), "Invalid release response status, origin or encoding");
  // The length is optional. If a pin says 900 bytes, a declared 901 fails before the body is read;
  // if none is declared, the checks on the body decide.
  if (const auto length = response.length)
    Demand(length >= 1 && length <= Limit && (!pin || length == pin->bytes), TooLong);
  Bytes envelope = co_await ReadBody(response.body, Limit, TooLong, token);
  Demand(!envelope.empty(), "Truncated release envelope");
  // Compares the raw bytes before the store sees them, so another envelope is refused even if its
  // signature is valid. The hash is computed only when the size matches.
  Demand(!pin || (std::ssize(envelope) == pin->bytes && FastSha256::Hash(envelope).Matches(pin->sha256)),
         "Immutable release envelope size/hash differs from aggregate");

  AcceptedAssetRelease release = co_await store->Accept(kind, envelope, token, lowestSequence);
  co_return AuthenticatedAssetRelease(std::move(release), std::move(envelope));
}

}  // namespace orvessa
