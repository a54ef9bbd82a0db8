/*
 * Keeps game releases on disk as folders of verified envelopes, with two pointer files that name
 * the active and the candidate folder. Saving writes the envelopes, reads the folder back through
 * the verifier and then writes the candidate pointer. Committing repeats the read and points the
 * active pointer at the same folder, so both name it afterwards. These tasks and the pointer reads
 * hold the one permit of `gate`, which guards the pointer files and `lastRead`, and do their file
 * work on a worker.
 */
#include "content/release/game_active_store.h"

#include "content/cache/cache_files.h"
#include "content/profile_span.h"
#include "content/split.h"
#include "content/trust/asset_release_store.h"
#include "content/trust/release_names.h"

namespace orvessa {
namespace {

constexpr const char *ActivePointer = "active.ptr", *CandidatePointer = "candidate.ptr";
constexpr std::int64_t MaxPointerBytes = 128;
constexpr LinkRule StateLinks{"Game state cannot contain directory links", "Game state cannot contain file links"};
constexpr SizeWording StateSize{"Game state file exceeds bound", "Game state truncated", "Game state changed size"};

}  // namespace

GameActiveStore::GameActiveStore(const FilePath& privateRoot, AssetReleaseKey pinnedKey,
                                 GameReleaseCapabilities capabilities, RoleVersionDecoder decoder)
    : root(FullPath(privateRoot)),
      key(std::move(pinnedKey)),
      verifier(key),
      capabilities(capabilities),
      decodeRoleVersion(std::move(decoder)) {
  // Tests the member, because the parameter has already been moved from.
  if (!decodeRoleVersion) throw NullArgumentError("decodeRoleVersion");
  StateLinks.MakeFolder(root);
}

Task<GameSnapshot> GameActiveStore::Active(CancelToken token) { return Follow(ActivePointer, token); }

Task<GameSnapshot> GameActiveStore::Candidate(CancelToken token) { return Follow(CandidatePointer, token); }

GameSnapshot GameActiveStore::Snapshot(AuthenticatedAssetRelease game, GameReleaseIndex index,
                                       const RoleReleases& roles) const {
  // The store's own `mark` goes into new and read-back snapshots alike, so Owns accepts both and
  // rejects those of another store, even one on the same folder. The snapshot shares the mark, so
  // its address cannot be reused while the snapshot lives.
  return std::make_shared<const GameReleaseSnapshot>(mark, std::move(game), std::move(index), roles, decodeRoleVersion);
}

Task<GameSnapshot> GameActiveStore::SaveCandidate(GameSnapshot snapshot, CancelToken token) {
  Demand(Owns(snapshot), "Foreign game candidate");
  const Permit turn = co_await gate.Acquire(token);
  co_await ToWorker();
  StateLinks.CheckTree(root);
  const auto envelopes = std::make_shared<AssetReleaseStore>(FolderOf(snapshot->Identity()), key);
  co_await envelopes->Accept(std::string(GameKind), snapshot->Authenticated().EnvelopeBytes(), token);
  for (const GameReleaseRole& reference : snapshot->Index().Roles()) {
    co_await envelopes->Accept(reference.role, snapshot->Role(reference.role).Authenticated().EnvelopeBytes(), token);
  }
  // Comes last, so a failure while writing envelopes leaves the old candidate pointer in place.
  co_return PointTo(CandidatePointer, snapshot->Identity(), token);
}

Task<GameSnapshot> GameActiveStore::CommitCandidate(GameSnapshot snapshot, CancelToken token) {
  Demand(Owns(snapshot), "Foreign game snapshot");
  const Permit turn = co_await gate.Acquire(token);
  co_await ToWorker();
  // An absent pointer differs from every identity and so fails here too. The permit is held until
  // the active pointer is written, so SaveCandidate cannot replace the candidate in between.
  Demand(Pointer(CandidatePointer) == snapshot->Identity(), "Prepared game candidate was superseded");
  co_return PointTo(ActivePointer, snapshot->Identity(), token);
}

Task<GameSnapshot> GameActiveStore::Follow(const char* pointer, CancelToken token) {
  const Permit turn = co_await gate.Acquire(token);
  co_await ToWorker();
  const auto identity = Pointer(pointer);
  if (!identity) co_return nullptr;
  // The pointer file is read on each call, but the envelopes are verified again only when it names
  // another identity. Both pointers share this one entry.
  if (!lastRead || lastRead->Identity() != identity) lastRead = ReadSnapshot(*identity, token);
  co_return lastRead;
}

std::optional<GameSnapshotIdentity> GameActiveStore::Pointer(const char* name) const {
  StateLinks.CheckTree(root);
  if (!StateLinks.CheckFile(root / name)) return std::nullopt;
  const Bytes bytes = ReadBounded(root / name, MaxPointerBytes, StateSize);
  // The newline proves that the text is complete: a sequence 123 cut to 12 would still parse, but
  // would name another release.
  Demand(bytes.back() == '\n', "Truncated game pointer");
  const auto pieces = SplitExactly<2>(AsText(bytes).substr(0, bytes.size() - 1), '/');
  const auto sequence = pieces ? ParseSequence((*pieces)[1]) : std::nullopt;
  Demand(sequence.has_value(), "Invalid game pointer");
  return GameSnapshotIdentity(std::string((*pieces)[0]), *sequence);
}

GameSnapshot GameActiveStore::PointTo(const char* name, const GameSnapshotIdentity& identity,
                                      const CancelToken& token) {
  lastRead = ReadSnapshot(identity, token);
  // Last chance to cancel. `lastRead` may already hold a snapshot that no pointer names, which is
  // harmless because Follow compares identities.
  token.ThrowIfCancelled();
  StateLinks.CheckTree(root);
  StateLinks.CheckFile(root / name);
  WriteFileSafely(root / name, identity.ToString() + "\n");
  return lastRead;
}

FilePath GameActiveStore::FolderOf(const GameSnapshotIdentity& identity) const {
  return root / "snapshots" / identity.ToString();
}

GameSnapshot GameActiveStore::ReadSnapshot(const GameSnapshotIdentity& identity, const CancelToken& token) const {
  const ProfileSpan span("release", "read snapshot");
  const FilePath folder = FolderOf(identity);
  StateLinks.CheckTree(folder);
  if (!InfoOf(folder)) throw NotFoundError("Committed game snapshot directory is absent");
  const auto read = [&](std::string_view kind) {
    token.ThrowIfCancelled();
    const FilePath path = folder / AssetReleaseStore::FileName(kind);
    StateLinks.CheckFile(path);
    Bytes envelope = ReadBounded(path, AssetEnvelopeJson::MaxEnvelopeBytes, StateSize);
    AcceptedAssetRelease release = verifier.Open(envelope, kind);
    return AuthenticatedAssetRelease(std::move(release), std::move(envelope));
  };

  AuthenticatedAssetRelease game = read(GameKind);
  // A folder's name proves nothing about its contents, so the identity is taken from the verified
  // release and compared with the pointer.
  Demand(GameSnapshotIdentity(game.Release()) == identity, "Game pointer and authenticated snapshot differ");
  GameReleaseIndex index = GameReleaseIndex::Decode(game.Release().ManifestBytes(), capabilities);
  RoleReleases roles;
  // The verified index decides which role files are read; other files in the folder are ignored.
  for (const GameReleaseRole& reference : index.Roles()) roles.emplace(reference.role, read(reference.role));
  token.ThrowIfCancelled();
  return Snapshot(std::move(game), std::move(index), roles);
}

}  // namespace orvessa
