#include "release/release_maker.h"

#include <algorithm>

#include "content/cache/cache_files.h"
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
  const int versionCode =
      banks ? Capabilities::MediaBanksMinimumVersionCode : Capabilities::FirstVersionCodeOf(rendererAbi);
  std::vector<std::string> references;
  std::ranges::transform(roles, std::back_inserter(references), RoleJson);
  std::string game =
      Concat(R"({"schema_version":1,"protocol":)", JsonQuote(GameReleaseIndex::Protocol), R"(,"min_apk_version_code":)",
             versionCode, R"(,"renderer_abi":)", rendererAbi, R"(,"catalog_abi":)", Capabilities::CatalogABI(),
             R"(,"texture_encoding":)", JsonQuote(GameReleaseIndex::TextureEncoding),
             R"(,"astc_y_flip":true,"roles":[)", Join(references, ","), "]}");
  // What no client would take is not published.
  GameReleaseIndex::Decode(AsBytes(game),
                           Capabilities(versionCode, rendererAbi, Capabilities::CatalogABI(), true, true));
  return game;
}

std::string ChannelArchiveJson(const DownloadArchive& archive) {
  std::vector<std::string> members;
  for (const UIBlob& member : archive.files)
    members.push_back(Concat("[", JsonQuote(member.sha256), ",", member.bytes, "]"));
  return Concat(R"({"path":)", JsonQuote(archive.path), R"(,"sha256":)", JsonQuote(archive.sha256), R"(,"bytes":)",
                archive.bytes, R"(,"unpacked_bytes":)", archive.unpackedBytes, R"(,"files":[)", Join(members, ","),
                "]}");
}

}  // namespace

GameSnapshotIdentity ReleaseMaker::PublishGame(const FilePath& source, const ReleaseOptions& options) const {
  const std::uint64_t sequence = SequenceFor(GameKind, options.sequence);
  std::vector<GameReleaseRole> references;
  std::vector<std::string> envelopes;
  BlobSources packed;
  for (const FileInfo& folder : ListFolder(source)) {
    const std::string name = folder.path.filename().string();
    if (!IsChildRole(name)) continue;
    ReleaseContent content = ReleaseContent::Of(name, folder.path);
    const std::optional<Role> unchanged = Unchanged(name, content);
    const Role role = unchanged ? *unchanged : PublishRole(name, content, sequence);
    references.push_back(role.reference);
    envelopes.emplace_back(AsText(role.envelope));
    if (!BankOf(name)) packed.merge(content.blobs);
  }

  std::string manifest = GameJson(references, options.rendererAbi);
  const bool channel = options.shape == ReleaseOptions::Shape::Channel;
  if (channel) {
    std::vector<std::string> archives;
    std::ranges::transform(PackArchives(packed, options), std::back_inserter(archives), ChannelArchiveJson);
    manifest = Concat(R"({"game":)", manifest, R"(,"roles":[)", Join(envelopes, ","), R"(],"archives":[)",
                      Join(archives, ","), "]}");
  }
  const GameSnapshotIdentity identity(FastSha256::Hash(AsBytes(manifest)).Hex(), sequence);
  if (options.shape == ReleaseOptions::Shape::Indexed) {
    const DownloadArchiveManifest index{1, identity.ManifestSHA256(), static_cast<std::int64_t>(sequence),
                                        PackArchives(packed, options)};
    Put(DownloadArchiveCatalog::IndexPath(identity), signer.PlainEnvelope(ArchiveIndexKind, sequence, ToJson(index)));
  }
  Put(ReleaseFileName(GameKind), channel ? signer.PlainEnvelope(GameKind, sequence, manifest)
                                         : signer.LegacyEnvelope(GameKind, sequence, manifest));
  return identity;
}

std::uint64_t ReleaseMaker::PublishStandalone(const std::string& kind, const FilePath& folder,
                                              std::optional<std::uint64_t> wanted) const {
  Demand(IsStoredReleaseKind(kind) && kind != GameKind, "No kind of a release of its own: " + kind);
  const std::uint64_t sequence = SequenceFor(kind, wanted);
  const ReleaseContent content = ReleaseContent::Of(kind, folder);
  PutBlobs("", content.blobs);
  Put(ReleaseFileName(kind), signer.LegacyEnvelope(kind, sequence, content.manifest));
  return sequence;
}

std::optional<SignedAssetEnvelope> ReleaseMaker::Published(std::string_view kind) const {
  const FilePath path = tree / ReleaseFileName(kind);
  if (!InfoOf(path)) return std::nullopt;
  return AssetEnvelopeJson::Decode(ReadFile(path, AssetEnvelopeJson::MaxEnvelopeBytes));
}

std::uint64_t ReleaseMaker::SequenceFor(std::string_view kind, std::optional<std::uint64_t> wanted) const {
  const auto last = Published(kind);
  const std::uint64_t lowest =
      std::max(last ? last->sequence + 1 : 1, EquipmentReleaseKeyRotation::FirstOfCurrentKey(kind));
  Demand(wanted.value_or(lowest) >= lowest, Concat("Clients would refuse a sequence below ", lowest, " for ", kind));
  return wanted.value_or(lowest);
}

// Only the role of the latest game release may stay: that of an earlier one is below the clients' floor.
std::optional<ReleaseMaker::Role> ReleaseMaker::Unchanged(const std::string& name,
                                                          const ReleaseContent& content) const {
  const auto game = Published(GameKind);
  if (!game || game->keyId != signer.PublicKey().keyId) return std::nullopt;
  const Bytes manifest = FromBase64(game->manifestBase64);
  const std::vector<GameReleaseRole> roles = GameReleaseJson::Decode(PlainGameRelease::GameBytes(manifest)).roles;
  const auto role = std::ranges::find(roles, name, &GameReleaseRole::role);
  if (role == roles.end() || !FastSha256::Hash(AsBytes(content.manifest)).Matches(role->manifestSha256))
    return std::nullopt;
  return Role{*role, ReadFile(tree / role->originPath / ReleaseFileName(name), AssetEnvelopeJson::MaxEnvelopeBytes)};
}

ReleaseMaker::Role ReleaseMaker::PublishRole(const std::string& name, const ReleaseContent& content,
                                             std::uint64_t sequence) const {
  const ByteSpan manifest = AsBytes(content.manifest);
  Demand(GameReleaseJson::RoleVersion(manifest) == content.version,
         R"(The manifest needs "version": "@version": )" + name);
  const std::string scope = ScopePrefix(name, content.version, sequence);
  const MediaBank* bank = BankOf(name);
  PutBlobs(bank ? std::string(bank->originFolder) : scope, content.blobs);
  if (bank) Put(Concat(bank->originFolder, content.version, ".json"), manifest);
  Bytes envelope = signer.LegacyEnvelope(name, sequence, content.manifest);
  Put(scope + ReleaseFileName(name), envelope);
  return {{name, content.version, scope, FastSha256::Hash(manifest).Hex(), FastSha256::Hash(envelope).Hex(), sequence,
           std::ssize(envelope)},
          std::move(envelope)};
}

std::vector<DownloadArchive> ReleaseMaker::PackArchives(const BlobSources& blobs, const ReleaseOptions& options) const {
  std::vector<DownloadArchive> archives;
  for (const auto& [hash, source] : blobs) {
    if (archives.empty() || archives.back().files.size() == DownloadArchiveCatalog::MaximumArchiveFiles ||
        archives.back().unpackedBytes + source.blob.bytes > options.archiveBytes) {
      archives.emplace_back();
    }
    archives.back().files.push_back(source.blob);
    archives.back().unpackedBytes += source.blob.bytes;
  }
  for (int number = 1; DownloadArchive & archive : archives) {
    std::vector<ZipSource> members;
    for (const UIBlob& member : archive.files) members.push_back({member.path, blobs.at(member.sha256).Read()});
    const Bytes zip = MakeZip(members);
    archive.sha256 = FastSha256::Hash(zip).Hex();
    archive.bytes = std::ssize(zip);
    archive.path =
        options.shape == ReleaseOptions::Shape::Channel ? StableArchivePath(number++) : PackArchivePath(archive.sha256);
    Put(archive.path, zip);
  }
  return DownloadArchiveCatalog(std::move(archives)).Archives();
}

void ReleaseMaker::PutBlobs(const std::string& folder, const BlobSources& blobs) const {
  for (const auto& [hash, source] : blobs) Put(folder + source.blob.path, source.Read());
}

// A server may be reading the tree, so it never sees half a file. A tree that a crash has hurt is simply made again.
void ReleaseMaker::Put(const std::string& relative, ByteSpan content) const {
  const FilePath path = tree / relative, temporary = WithSuffix(path, ".tmp");
  MakeFolders(path.parent_path());
  DeleteFile(temporary);
  File(temporary, File::Mode::CreateNew).Write(content);
  MoveFile(temporary, path, Existing::Replace);
}

}  // namespace orvessa
