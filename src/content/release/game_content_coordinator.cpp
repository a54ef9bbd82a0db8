/*
 * Takes a game release from the network to activation: it fetches the game envelope, decodes its
 * index, obtains the role releases that it names and hands the complete set to the store, first as
 * the candidate and later as the active release. `security` holds the minimum for each kind, while
 * `snapshots` holds whole releases, and a candidate must agree with both to be activated. `gate`
 * is held for a whole check or activation; `channelGate` covers just the choice of archives.
 * `lifetime` is both the stop signal for running work and the mark of a disposed object.
 */
#include "content/release/game_content_coordinator.h"

#include "content/profile_span.h"
#include "content/release/plain_game_release.h"
#include "content/transfer/asset_transport_policy.h"
#include "content/trust/release_names.h"
#include "protocol/localization.h"
#include "runtime/log.h"
#include "runtime/main_thread.h"

namespace orvessa {
namespace {

constexpr std::size_t KeyFolderDigits = 16;

const GameRoleSnapshot* RoleOf(const GameSnapshot& snapshot, const std::string& role) {
  // Asks Contains first because Role throws for an absent name. The pointer leads into the
  // snapshot and is valid only while that lives.
  return snapshot && snapshot->Index().Contains(role) ? &snapshot->Role(role) : nullptr;
}

std::int64_t EnvelopeBytesOf(const GameReleaseIndex& index) {
  std::int64_t total = 0;
  for (const GameReleaseRole& role : index.Roles()) total += role.envelopeBytes;
  return total;
}

}  // namespace

// A check that has found a game release whose roles are not known yet.
struct GameContentCoordinator::Check {
  // A reference into the frame of CheckForUpdate, which awaits the role tasks and so keeps the
  // index and this struct alive for them.
  const GameReleaseIndex& index;
  // Empty when the manifest does not carry its role envelopes itself.
  std::optional<std::map<std::string, Bytes>> inlineRoles;
  // `active` gives the lowest sequence for each role. `previous`, the candidate or else the active
  // release, supplies envelopes that have not changed.
  GameSnapshot active, previous;
  CancelToken token;
};

GameContentCoordinator::GameContentCoordinator(std::shared_ptr<AssetBlobDownloader> owner,
                                               const FilePath& privateStateRoot, const AssetReleaseKey& pinnedKey,
                                               GameReleaseCapabilities capabilities,
                                               RoleVersionDecoder decodeRoleVersion)
    : downloader(std::move(owner)), capabilities(capabilities) {
  if (!downloader) throw NullArgumentError("downloader");
  if (!IsHash(pinnedKey.keyId)) throw ArgumentError("Pinned release key ID required", "publicKey");
  // Each pinned key has its own folder, so the sequences and pointers of one key do not mix with
  // those of another.
  const FilePath keyRoot = privateStateRoot / ("key-" + pinnedKey.keyId.substr(0, KeyFolderDigits));
  releases = std::make_shared<ReleaseFetcher>(downloader);
  archives = std::make_shared<ChannelArchives>(downloader);
  security = std::make_shared<AssetReleaseStore>(keyRoot / "security", pinnedKey);
  snapshots =
      std::make_shared<GameActiveStore>(keyRoot / "game", pinnedKey, capabilities, std::move(decodeRoleVersion));
}

FilePath GameContentCoordinator::StateDirectoryForOrigin(const FilePath& privateStateRoot, const Uri& origin) {
  if (!AssetTransportPolicy::IsContentDirectory(origin)) {
    throw ArgumentError("Configured HTTPS content directory required", "configuredOrigin");
  }
  const FilePath root = FullPath(privateStateRoot);
  if (Uri::Parse(Deployment::Current().contentOrigin) == origin || AssetTransportPolicy::IsMigrationChannel(origin)) {
    return root;
  }
  // An address contains characters such as slashes that do not fit in one folder name; its hash in
  // hex does.
  return root / "channels" / FastSha256::Hash(AsBytes(origin.Text())).Hex();
}

Task<GameSnapshot> GameContentCoordinator::Active(CancelToken token) {
  ThrowIfDisposed();
  co_await ToWorker();
  const GameSnapshot active = co_await snapshots->Active(token);
  // Chooses archives only when none have been chosen yet. Otherwise reading the active release
  // would undo the choice that a check made for a newer candidate.
  ConfigureChannel(active, true);
  co_return active;
}

Task<GameSnapshot> GameContentCoordinator::UsableActive(CancelToken token) { return Usable(Active(token)); }

Task<GameSnapshot> GameContentCoordinator::Candidate(CancelToken token) {
  ThrowIfDisposed();
  const GameSnapshot candidate = co_await snapshots->Candidate(token);
  // A check can raise the floor and then fail on a role. With candidate 7 saved and game release 8
  // accepted that way, the floor is 8 and candidate 7 is no longer offered.
  if (!candidate || !co_await IsFloor(candidate, token)) co_return nullptr;
  co_return candidate;
}

Task<bool> GameContentCoordinator::IsInstalled(GameSnapshot candidate, std::string locale, CancelToken token) {
  co_await ToWorker();
  // A foreign or replaced candidate gives false and not an error, and its receipt is not looked
  // up.
  if (!co_await IsActive(candidate, token)) co_return false;
  co_return downloader->Installation().IsComplete(InstalledReleaseOf(*candidate, locale));
}

Task<bool> GameContentCoordinator::IsStartupReady(GameSnapshot candidate, std::string locale, CancelToken token) {
  co_await ToWorker();
  if (!co_await IsActive(candidate, token)) co_return false;
  co_return downloader->Installation().IsStartupComplete(InstalledReleaseOf(*candidate, locale));
}

Task<GameSnapshot> GameContentCoordinator::CheckForUpdate(CancelToken caller, GameProgressSink progress) {
  ThrowIfDisposed();
  // Either the caller or Dispose can cancel the work.
  const CancelSource linked(caller, lifetime.Token());
  const CancelToken token = linked.Token();
  const Permit turn = co_await gate.Acquire(token);
  co_await ToWorker();
  // Repeats the first test because Dispose may have run during the wait for the permit.
  ThrowIfDisposed();
  ReportTo(progress, {GameUpdateStage::CheckingRelease, L::T("Проверка версии ресурсов…")});

  // The release in use sets the minimum sequence, in case the stored one is damaged.
  const GameSnapshot active = co_await Usable(snapshots->Active(token));
  std::optional<ProfileSpan> span(std::in_place, "release", "fetch+accept game");
  const AuthenticatedAssetRelease game = co_await releases->UpdateReleaseWithEnvelope(
      std::string(GameKind), security, token, active ? active->Identity().Sequence() : 1);
  span->bytes = std::ssize(game.EnvelopeBytes());
  // Replacing the span destroys the old one first, which reports its duration, so each phase is
  // measured separately.
  span.emplace("release", "decode game index");
  const GameReleaseIndex index = GameReleaseIndex::Decode(game.Release().ManifestBytes(), capabilities);
  span.emplace("release", "previous snapshot");
  const GameSnapshot candidate = co_await Usable(snapshots->Candidate(token));
  span.reset();

  // Prefers the candidate, so a release that was saved but not yet activated is neither fetched by
  // role nor saved again.
  const GameSnapshot previous = candidate ? candidate : active;
  // Compares identities, not the bytes of the envelope, which anybody on the network path can re-encode. Storing
  // different bytes for the release in use would invalidate its receipt.
  if (previous && previous->Identity() == GameSnapshotIdentity(game.Release())) {
    ConfigureChannel(previous);
    ReportTo(progress, {GameUpdateStage::MetadataReady, L::T("Версия ресурсов не изменилась.")});
    co_return previous;
  }

  const Check check{index, PlainGameRelease::Roles(game.Release().ManifestBytes()), active, previous, token};
  const RoleReleases roles = co_await ObtainRoles(&check, progress);
  // Snapshot checks the complete set before anything is written, and gives it the owner mark that
  // SaveCandidate demands.
  const GameSnapshot saved = co_await snapshots->SaveCandidate(snapshots->Snapshot(game, index, roles), token);
  // Waits until the candidate is saved, so a failed check leaves the archives as they were.
  ConfigureChannel(saved);
  const std::int64_t bytes = EnvelopeBytesOf(index);
  const int count = static_cast<int>(roles.size());
  ReportTo(progress, {GameUpdateStage::MetadataReady,
                      L::T("Каталоги обновления проверены. Игровые файлы загружаются по необходимости."), bytes, bytes,
                      count, count});
  co_return saved;
}

Task<GameSnapshot> GameContentCoordinator::PrepareAndActivate(GameSnapshot candidate, Preparation prepare,
                                                              CancelToken caller, GameProgressSink progress) {
  if (!candidate || !prepare) throw NullArgumentError("candidate");
  // Must be read before the first co_await, after which the code may run on another thread.
  const bool calledOnMain = MainThread::IsCurrent();
  ThrowIfDisposed();
  const CancelSource linked(caller, lifetime.Token());
  const CancelToken token = linked.Token();
  const Permit turn = co_await gate.Acquire(token);
  co_await ToWorker();
  ThrowIfDisposed();
  Demand(Owns(candidate), "Foreign game candidate");
  // A check may have accepted a newer game release since the caller obtained this candidate.
  Demand(co_await IsFloor(candidate, token), "Game candidate is older than the authenticated security floor");

  ReportTo(progress, {GameUpdateStage::Preparing, L::T("Подготовка ресурсов выбранного персонажа и карты…")});
  if (calledOnMain) co_await ToMainThread();
  token.ThrowIfCancelled();
  // The permit is still held here, so no check can replace the candidate during the preparation.
  // For the same reason `prepare` must not await CheckForUpdate or PrepareAndActivate of this
  // object: they would wait for a permit that is released only after `prepare` returns.
  co_await prepare(candidate, token, progress);
  co_await ToWorker();
  // Stops the activation even when `prepare` ignored the cancellation and returned normally.
  token.ThrowIfCancelled();

  ReportTo(progress, {GameUpdateStage::Activating, L::T("Применение проверенной версии ресурсов…")});
  const GameSnapshot active = co_await snapshots->CommitCandidate(candidate, token);
  ConfigureChannel(active);
  ReportTo(progress, {GameUpdateStage::Active, L::T("Версия ресурсов применена")});
  co_return active;
}

void GameContentCoordinator::Dispose() {
  lifetime.Cancel();
  downloader->Dispose();
}

void GameContentCoordinator::ThrowIfDisposed() const {
  if (lifetime.IsCancelled()) throw DisposedError("GameContentCoordinator");
}

Task<GameSnapshot> GameContentCoordinator::Usable(Task<GameSnapshot> reading) {
  try {
    co_return co_await std::move(reading);
  } catch (const Error& error) {
    // Only damage and missing files become null, which lets a check continue as if nothing were
    // saved. Other errors pass through, since they do not show that the saved release is bad.
    if (!IsDamage(error) && !dynamic_cast<const NotFoundError*>(&error)) throw;
    LogWarning("OVRelease saved game release is unusable · ", error.Message());
    co_return nullptr;
  }
}

Task<bool> GameContentCoordinator::IsFloor(GameSnapshot snapshot, CancelToken token) {
  const auto floor = co_await security->Current(std::string(GameKind), token);
  // Demands the same identity, not just a sequence that is high enough. Without a stored floor the
  // answer is false.
  co_return floor ? GameSnapshotIdentity(*floor) == snapshot->Identity() : false;
}

Task<bool> GameContentCoordinator::IsActive(GameSnapshot snapshot, CancelToken token) {
  ThrowIfDisposed();
  if (!Owns(snapshot)) co_return false;
  // A damaged active release counts as not active, so callers get false instead of an error.
  const GameSnapshot active = co_await Usable(snapshots->Active(token));
  co_return active && active->Identity() == snapshot->Identity();
}

Task<RoleReleases> GameContentCoordinator::ObtainRoles(const Check* check, GameProgressSink progress) {
  const std::vector<GameReleaseRole>& references = check->index.Roles();
  // The names in the index are distinct and ObtainRole demands each one, so equal counts also rule
  // out surplus inline roles.
  Demand(!check->inlineRoles || check->inlineRoles->size() == references.size(), "Inline role count differs from game");
  RoleReleases roles;
  std::int64_t readyBytes = 0;
  for (const GameReleaseRole& reference : references) {
    // Reports before each role, with the sizes that the index declares. For envelopes of 300 and
    // 500 bytes it gives 0 of 800, then 300 of 800; CheckForUpdate reports 800 of 800 after
    // saving.
    ReportTo(progress,
             {GameUpdateStage::ReadingRoles, L::T("Каталог ресурсов: ") + reference.role, readyBytes,
              EnvelopeBytesOf(check->index), static_cast<int>(roles.size()), static_cast<int>(references.size())});
    AuthenticatedAssetRelease role = co_await ObtainRole(check, reference);
    // Applies to each source of a role, whether inline, reused or fetched.
    Demand(IsReleaseOf(role.Release(), reference),
           "Child release differs from the authenticated game snapshot: " + reference.role);
    roles.emplace(reference.role, std::move(role));
    readyBytes += reference.envelopeBytes;
  }
  co_return roles;
}

// Tries the sources from the nearest to the farthest: the envelope inside the game manifest, the
// same envelope in the previous snapshot, then the network.
Task<AuthenticatedAssetRelease> GameContentCoordinator::ObtainRole(const Check* check, GameReleaseRole reference) {
  const GameRoleSnapshot* inUse = RoleOf(check->active, reference.role);
  // Taken from the release in use and not from the candidate. A role that is new to the game
  // starts at 1.
  const std::uint64_t lowestSequence = inUse ? inUse->Reference().sequence : 1;
  if (check->inlineRoles) {
    const auto found = check->inlineRoles->find(reference.role);
    Demand(found != check->inlineRoles->end(), "Missing inline role");
    const Bytes& envelope = found->second;
    // Compares size and hash before Accept, so a wrong envelope cannot raise the stored minimum of
    // its role.
    Demand(
        std::ssize(envelope) == reference.envelopeBytes && FastSha256::Hash(envelope).Matches(reference.envelopeSha256),
        "Inline role bytes differ from game");
    AcceptedAssetRelease release = co_await security->Accept(reference.role, envelope, check->token, lowestSequence);
    co_return AuthenticatedAssetRelease(std::move(release), envelope);
  }
  const GameRoleSnapshot* known = RoleOf(check->previous, reference.role);
  // The same envelope hash and sequence mean the same bytes, already verified for that snapshot,
  // so nothing is downloaded.
  if (known && known->Reference().envelopeSha256 == reference.envelopeSha256 &&
      known->Reference().sequence == reference.sequence) {
    co_return known->Authenticated();
  }
  co_return co_await releases->UpdateImmutableRelease(reference.role, reference.originPath, reference.envelopeSha256,
                                                      reference.envelopeBytes, security, check->token, lowestSequence);
}

void GameContentCoordinator::ConfigureChannel(const GameSnapshot& snapshot, bool onlyFirst) {
  const std::lock_guard lock(channelGate);
  // Without a snapshot the current archives stay. An empty hash means that none have been chosen.
  if (!snapshot || (onlyFirst && !channelFileHash.empty())) return;
  const AuthenticatedAssetRelease& game = snapshot->Authenticated();
  if (game.FileSHA256() == channelFileHash) return;
  archives->UseChannelArchives(PlainGameRelease::Archives(game.Release().ManifestBytes()));
  // Set after the archives are in use, so that when choosing them throws, the next call tries
  // again.
  channelFileHash = game.FileSHA256();
}

InstalledRelease InstalledReleaseOf(const GameReleaseSnapshot& snapshot, std::string locale) {
  // The hash covers the envelope's bytes and not just its manifest, so two encodings of one
  // identity give different values.
  return {snapshot.Identity(), std::move(locale), snapshot.Authenticated().FileSHA256()};
}

}  // namespace orvessa
