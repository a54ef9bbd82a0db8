/*
 * Publishes signed releases into a folder tree. A game release names its roles by hash and
 * sequence: a role whose manifest has not changed is reused from the last release, and any other
 * is signed and written to a scope of its own. Other kinds get one signed file each. Files are
 * written before the envelope that leads to them, so a reader does not find a release whose parts
 * are still on their way. The published envelopes are read back to choose sequences and find what
 * is unchanged, so the tree also serves as the memory between runs.
 */
#include "release/release_maker.h"

#include <algorithm>

#include "content/cache/cache_files.h"
#include "content/delivery/content_delivery_records.h"
#include "content/release/game_release_snapshot.h"
#include "content/release/media_bank.h"
#include "content/release/plain_game_release.h"
#include "content/trust/release_names.h"
#include "runtime/base64.h"
#include "runtime/json.h"
#include "runtime/text.h"
#include "runtime/zip.h"

namespace orvessa {
namespace {

// Null means that the role has no bank. Its blobs then go to its own scope and into the archives.
const MediaBank* BankOf(std::string_view role) {
  return role == TextureMediaBank.role ? &TextureMediaBank : role == AudioMediaBank.role ? &AudioMediaBank : nullptr;
}

std::string RoleJson(const GameReleaseRole& role) {
  return Concat(R"({"role":)", JsonQuote(role.role), R"(,"version":)", JsonQuote(role.version), R"(,"origin_path":)",
                JsonQuote(role.originPath), R"(,"manifest_sha256":)", JsonQuote(role.manifestSha256),
                R"(,"envelope_sha256":)", JsonQuote(role.envelopeSha256), R"(,"sequence":)", role.sequence,
                R"(,"envelope_bytes":)", role.envelopeBytes, "}");
}

std::string GameJson(const std::vector<GameReleaseRole>& roles, int rendererAbi) {
  using Capabilities = GameReleaseCapabilities;
  const bool banks = std::ranges::any_of(roles, [](const GameReleaseRole& role) { return BankOf(role.role); });
  // A role with a media bank decides the lowest client version by itself; otherwise the renderer
  // does. The check at the end decodes the game with this same version, as the oldest client that
  // it admits.
  const int versionCode =
      banks ? Capabilities::MediaBanksMinimumVersionCode : Capabilities::FirstVersionCodeOf(rendererAbi);
  std::vector<std::string> references;
  std::ranges::transform(roles, std::back_inserter(references), RoleJson);
  std::string game =
      Concat(R"({"schema_version":1,"protocol":)", JsonQuote(GameReleaseIndex::Protocol), R"(,"min_apk_version_code":)",
             versionCode, R"(,"renderer_abi":)", rendererAbi, R"(,"catalog_abi":)", Capabilities::CatalogABI(),
             R"(,"texture_encoding":)", JsonQuote(GameReleaseIndex::TextureEncoding),
             R"(,"astc_y_flip":true,"roles":[)", Join(references, ","), "]}");
  // Throws if no client would accept the release.
  GameReleaseIndex::Decode(AsBytes(game),
                           Capabilities(versionCode, rendererAbi, Capabilities::CatalogABI(), true, true));
  return game;
}

std::string ChannelArchiveJson(const DownloadArchive& archive) {
  std::vector<std::string> members;
  for (const DeliveredFile& member : archive.files)
    members.push_back(Concat("[", JsonQuote(member.sha256), ",", member.bytes, "]"));
  return Concat(R"({"path":)", JsonQuote(archive.path), R"(,"sha256":)", JsonQuote(archive.sha256), R"(,"bytes":)",
                archive.bytes, R"(,"unpacked_bytes":)", archive.unpackedBytes, R"(,"files":[)", Join(members, ","),
                "]}");
}

}  // namespace

std::map<std::string, std::uint64_t> ReleaseMaker::PublishAll(const FilePath& source,
                                                              const ReleaseOptions& options) const {
  SourceFolders roles, others;
  for (const FileInfo& folder : ListFolder(source)) {
    const std::string kind = folder.path.filename().string();
    if (kind.starts_with('.') || !std::filesystem::is_directory(folder.path)) continue;  // also takes links to folders
    Demand(IsStoredReleaseKind(kind) && kind != GameKind, Concat("No kind of content: ", folder.path));
    (IsChildRole(kind) ? roles : others)[kind] = PartsOf(folder.path);
  }
  Demand(!roles.empty() || !others.empty(), Concat("No content in ", source));

  // Nothing is released when something is refused: the game checks its own roles.
  for (const auto& [kind, folders] : others) ReleaseContent::Of(kind, folders);
  std::map<std::string, std::uint64_t> sequences;
  // The game goes first: if one of its roles is refused, no standalone kind has been written yet.
  if (!roles.empty()) sequences[std::string(GameKind)] = PublishGame(roles, options).Sequence();
  for (const auto& [kind, folders] : others) sequences[kind] = PublishStandalone(kind, folders, options);
  return sequences;
}

GameSnapshotIdentity ReleaseMaker::PublishGame(const FilePath& source, const ReleaseOptions& options) const {
  SourceFolders roles;
  for (const FileInfo& folder : ListFolder(source)) {
    // Folders with other names are passed over here, while PublishAll publishes them on their own
    // or refuses them.
    if (const std::string name = folder.path.filename().string(); IsChildRole(name)) roles[name] = PartsOf(folder.path);
  }
  return PublishGame(roles, options);
}

GameSnapshotIdentity ReleaseMaker::PublishGame(const SourceFolders& roles, const ReleaseOptions& options) const {
  // Checked before anything else, because the loop below already writes roles to the tree.
  for (const std::string_view name : GameReleaseIndex::RequiredRoles)
    Demand(roles.contains(std::string(name)),
           Concat("A game release needs a folder \"", name, "\", and there is none"));
  const std::uint64_t sequence = SequenceFor(GameKind, options);
  std::vector<GameReleaseRole> references;
  std::vector<std::string> envelopes;
  BlobSources packed;
  for (const auto& [name, folders] : roles) {
    ReleaseContent content = ReleaseContent::Of(name, folders);
    // A reused role keeps its earlier sequence and envelope, while a new one takes the sequence of
    // this game release. One game can therefore hold roles with different sequences.
    const std::optional<Role> unchanged = Unchanged(name, content);
    const Role role = unchanged ? *unchanged : PublishRole(name, content, sequence);
    references.push_back(role.reference);
    envelopes.emplace_back(AsText(role.envelope));
    // Has to follow PublishRole, because merge moves the blobs out of `content`. A blob that
    // another role has brought already stays behind, so each is packed once. Those of banks are
    // not packed at all.
    if (!BankOf(name)) packed.merge(content.blobs);
  }

  std::string manifest = GameJson(references, options.rendererAbi);
  const bool channel = options.shape == ReleaseOptions::Shape::Channel;
  if (channel) {
    std::vector<std::string> archives;
    // The archives are part of a channel's manifest, so they are packed before it is hashed. An
    // indexed release packs them further down instead, because its index names that hash.
    std::ranges::transform(PackArchives(packed, options), std::back_inserter(archives), ChannelArchiveJson);
    manifest = Concat(R"({"game":)", manifest, R"(,"roles":[)", Join(envelopes, ","), R"(],"archives":[)",
                      Join(archives, ","), "]}");
  }
  const GameSnapshotIdentity identity(FastSha256::Hash(AsBytes(manifest)).Hex(), sequence);
  // Equal text means that each role was reused, because a role published just now would carry the
  // new sequence and change the text. With `onlyIfChanged` the old envelope stays, and the caller
  // gets the sequence that it has.
  if (const auto last = PublishedAs(GameKind, manifest); last && options.onlyIfChanged)
    return {identity.ManifestSHA256(), *last};
  if (options.shape == ReleaseOptions::Shape::Indexed) {
    const DownloadArchiveManifest index{1, identity.ManifestSHA256(), static_cast<std::int64_t>(sequence),
                                        PackArchives(packed, options)};
    Put(DownloadArchiveCatalog::IndexPath(identity), signer.PlainEnvelope(ArchiveIndexKind, sequence, ToJson(index)));
  }
  // Written last, because this file leads to all the others. Until it is replaced, readers still
  // find the previous release.
  Put(ReleaseFileName(GameKind), channel ? signer.PlainEnvelope(GameKind, sequence, manifest)
                                         : signer.LegacyEnvelope(GameKind, sequence, manifest));
  return identity;
}

std::uint64_t ReleaseMaker::PublishStandalone(const std::string& kind, const std::vector<FilePath>& folders,
                                              const ReleaseOptions& options) const {
  Demand(IsStoredReleaseKind(kind) && kind != GameKind, "No kind of a release of its own: " + kind);
  const std::uint64_t sequence = SequenceFor(kind, options);
  const ReleaseContent content = ReleaseContent::Of(kind, folders);
  // Compares only after the content is cut, because the manifest with all its hashes is what shows
  // a change.
  if (const auto last = PublishedAs(kind, content.manifest); last && options.onlyIfChanged) return *last;
  // The empty folder puts the blobs directly below the tree, where the standalone kinds share
  // equal ones.
  PutBlobs("", content.blobs);
  Put(ReleaseFileName(kind), signer.LegacyEnvelope(kind, sequence, content.manifest));
  return sequence;
}

void ReleaseMaker::DeleteOldScopes() const {
  // Goes by the game that is published now, so it belongs after PublishGame. Without a game signed
  // with the current key there are no roles, and nothing is deleted.
  for (const GameReleaseRole& role : PublishedRoles()) {
    // A scope is ROLE/VERSION/SEQUENCE/ below a common folder.
    const FilePath scope = (tree / role.originPath).parent_path();
    // For a scope that ends in ui/v2/7, the first round keeps 7 and removes the other sequences of
    // v2, and the second keeps v2 and removes the other versions of ui.
    for (const FilePath& kept : {scope, scope.parent_path()}) {
      for (const FileInfo& other : ListFolder(kept.parent_path())) {
        if (other.path != kept) std::filesystem::remove_all(other.path);
      }
    }
  }
}

std::optional<SignedAssetEnvelope> ReleaseMaker::Published(std::string_view kind) const {
  const FilePath path = tree / ReleaseFileName(kind);
  if (!InfoOf(path)) return std::nullopt;
  try {
    return AssetEnvelopeJson::Decode(ReadFile(path, AssetEnvelopeJson::MaxEnvelopeBytes));
  } catch (const DataError& error) {
    // A damaged file stops the release. If it counted as absent, SequenceFor would forget the last
    // sequence and could choose one that clients have already passed.
    throw DataError(Concat(path, " is damaged: ", error.Message()));
  }
}

std::optional<std::uint64_t> ReleaseMaker::PublishedAs(std::string_view kind, std::string_view manifest) const {
  const auto last = Published(kind);
  // The key counts as well as the text: after a change of key, the same manifest has to be signed
  // again.
  if (!last || last->keyId != signer.PublicKey().keyId || AsText(FromBase64(last->manifestBase64)) != manifest)
    return std::nullopt;
  return last->sequence;
}

std::vector<GameReleaseRole> ReleaseMaker::PublishedRoles() const {
  const auto game = Published(GameKind);
  // Without roles from the current key, Unchanged finds nothing to reuse, so each role is signed
  // again.
  if (!game || game->keyId != signer.PublicKey().keyId) return {};
  const Bytes manifest = FromBase64(game->manifestBase64);
  return GameReleaseJson::Decode(PlainGameRelease::GameBytes(manifest)).roles;
}

std::uint64_t ReleaseMaker::SequenceFor(std::string_view kind, const ReleaseOptions& options) const {
  const auto last = Published(kind);
  const std::uint64_t lowest =
      std::max(last ? last->sequence + 1 : 1, EquipmentReleaseKeyRotation::FirstOfCurrentKey(kind));
  // After sequence 41 the lowest is 42, unless the current key starts higher. A `leastSequence` of
  // 1000 then gives 1000. A `sequence` in the options takes precedence over that, so 50 stays 50,
  // but 41 is refused.
  const std::uint64_t sequence = options.sequence.value_or(std::max(lowest, options.leastSequence));
  Demand(sequence >= lowest, Concat("Clients would refuse a sequence below ", lowest, " for ", kind));
  return sequence;
}

// Returns the published role if its content has not changed, with its files repaired. Only that of the latest game
// release can be reused, because clients reject the sequence of an earlier one.
std::optional<ReleaseMaker::Role> ReleaseMaker::Unchanged(const std::string& name,
                                                          const ReleaseContent& content) const {
  const std::vector<GameReleaseRole> roles = PublishedRoles();
  const auto role = std::ranges::find(roles, name, &GameReleaseRole::role);
  if (role == roles.end() || !FastSha256::Hash(AsBytes(content.manifest)).Matches(role->manifestSha256))
    return std::nullopt;
  // The game names this envelope by its hash, so only the very same bytes can be reused. If the
  // file is missing or differs, the role is published anew with a new sequence.
  const FilePath envelope = tree / role->originPath / ReleaseFileName(name);
  if (!InfoOf(envelope)) return std::nullopt;
  Role published{*role, ReadFile(envelope, AssetEnvelopeJson::MaxEnvelopeBytes)};
  if (!FastSha256::Hash(published.envelope).Matches(role->envelopeSha256)) return std::nullopt;
  // Writes to the scope of the earlier release, because the reference that is reused still points
  // there.
  PutFiles(name, content, role->originPath);
  return published;
}

ReleaseMaker::Role ReleaseMaker::PublishRole(const std::string& name, const ReleaseContent& content,
                                             std::uint64_t sequence) const {
  const ByteSpan manifest = AsBytes(content.manifest);
  // The sequence is part of the scope, so a new release does not write over the files of the one
  // that clients are still fetching.
  const std::string version = GameReleaseJson::RoleVersion(manifest), scope = ScopePrefix(name, version, sequence);
  PutFiles(name, content, scope);
  Bytes envelope = signer.LegacyEnvelope(name, sequence, content.manifest);
  Put(scope + ReleaseFileName(name), envelope);
  // The braces matter: they evaluate from left to right, so the hash and size of the envelope are
  // taken before it is moved into the result.
  return {{name, version, scope, FastSha256::Hash(manifest).Hex(), FastSha256::Hash(envelope).Hex(), sequence,
           std::ssize(envelope)},
          std::move(envelope)};
}

void ReleaseMaker::PutFiles(const std::string& name, const ReleaseContent& content, const std::string& scope) const {
  const MediaBank* bank = BankOf(name);
  // All the versions of a bank share one folder, so a blob that an earlier version brought is not
  // written again. Other roles keep their blobs in their own scope.
  PutBlobs(bank ? std::string(bank->originFolder) : scope, content.blobs);
  if (!bank) return;
  for (const auto& [path, file] : content.packages)
    Put(Concat(bank->originFolder, path), ReadFile(file, ContentChunkBytes));
  const ByteSpan manifest = AsBytes(content.manifest);
  // The manifest of a bank is also stored under its version, after the blobs and packages that it
  // belongs to.
  Put(Concat(bank->originFolder, GameReleaseJson::RoleVersion(manifest), ".json"), manifest);
}

std::vector<DownloadArchive> ReleaseMaker::PackArchives(const BlobSources& blobs, const ReleaseOptions& options) const {
  std::vector<DownloadArchive> archives;
  for (const auto& [hash, source] : blobs) {
    // Fills one archive after another in the order of the hashes. With a limit of 100 bytes, blobs
    // of 60, 30 and 20 give one archive of 90 and one of 20. A blob above the limit still gets an
    // archive, which it has to itself.
    if (archives.empty() || archives.back().files.size() == DownloadArchiveCatalog::MaximumArchiveFiles ||
        archives.back().unpackedBytes + source.blob.bytes > options.archiveBytes) {
      archives.emplace_back();
    }
    archives.back().files.push_back(source.blob);
    archives.back().unpackedBytes += source.blob.bytes;
  }
  for (int number = 1; DownloadArchive & archive : archives) {
    std::vector<ZipSource> members;
    // Reads the blobs of one archive at a time, so the pieces of source files are not all in
    // memory at once. Read also checks their hashes again.
    for (const DeliveredFile& member : archive.files) members.push_back({member.path, blobs.at(member.sha256).Read()});
    const Bytes zip = MakeZip(members);
    archive.sha256 = FastSha256::Hash(zip).Hex();
    archive.bytes = std::ssize(zip);
    // Archives of a channel are numbered from 1 and so keep their paths from release to release.
    // Otherwise the path comes from the hash of the ZIP file, which is why it is set only after
    // packing.
    archive.path =
        options.shape == ReleaseOptions::Shape::Channel ? StableArchivePath(number++) : PackArchivePath(archive.sha256);
    Put(archive.path, zip);
  }
  return DownloadArchiveCatalog(std::move(archives)).Archives();
}

void ReleaseMaker::PutBlobs(const std::string& folder, const BlobSources& blobs) const {
  for (const auto& [hash, source] : blobs) {
    const FilePath path = tree / (folder + source.blob.path);
    const auto info = InfoOf(path);
    // The size is compared first, because that needs no reading. A file of the right size with
    // wrong bytes is caught by its hash and written again, while a whole one is left alone without
    // opening its source.
    const bool whole = info && info->size == source.blob.bytes &&
                       FastSha256::Hash(ReadFile(path, source.blob.bytes)).Matches(source.blob.sha256);
    if (!whole) Put(folder + source.blob.path, source.Read());
  }
}

// A server may be reading the tree, so it never sees half a file. What is there already keeps its timestamp, by which
// servers and copying programs know an unchanged file.
void ReleaseMaker::Put(const std::string& relative, ByteSpan content) const {
  const FilePath path = tree / relative, temporary = WithSuffix(path, ".tmp");
  const auto info = InfoOf(path);
  if (info && info->size == std::ssize(content) && std::ranges::equal(ReadFile(path, info->size), content)) return;
  MakeFolders(path.parent_path());
  // A run that was interrupted may have left this file behind, and CreateNew needs the name to be
  // free.
  DeleteFile(temporary);
  // The File is a temporary object that ends with this statement, before the move. The new file
  // lies beside its target, so the move stays within one folder.
  File(temporary, File::Mode::CreateNew).Write(content);
  MoveFile(temporary, path, Existing::Replace);
}

}  // namespace orvessa
