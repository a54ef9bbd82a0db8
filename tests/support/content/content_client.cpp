/*
 * Joins a downloader and a release coordinator over one storage folder and runs content updates
 * with them. Each Start creates a new ContentUpdate and gives it ListEverything, which fills the
 * start-up set from the release's manifests; Update is the same call, awaited to its end. The
 * coordinator also receives RoleVersion, through which it reads a role's version from the manifest
 * bytes.
 */
#include "support/content/content_client.h"

#include "content/local/game_storage_paths.h"
#include "content/release/game_role_content.h"
#include "content/trust/signed_json.h"
#include "support/await.h"

namespace support {
namespace {

using namespace orvessa;

constexpr double PatienceSeconds = 400;

struct ListedManifest {
  std::vector<CatalogDeliveryFile> files;
};
void Fields(auto& json, ListedManifest& manifest) { json("files", manifest.files); }

// Content roles have a delivery index as their manifest, other roles a release JSON, so each needs
// its own decoder.
std::string RoleVersion(const std::string& role, ByteSpan manifest) {
  return ContentDeliveryIndex::IsContentRole(role) ? ContentDeliveryIndex::Decode(manifest, role).Version()
                                                   : GameReleaseJson::RoleVersion(manifest);
}

// The parameters are taken by value because the coroutine must own them across its suspensions.
Task<> ListEverything(GameRoleContent roles, GameSnapshot release, std::shared_ptr<GameStartupDownload> set,
                      CancelToken token, GameProgressSink) {
  for (const GameReleaseRole& role : release->Index().Roles()) {
    const auto add = [&](const std::vector<CatalogDeliveryFile>& files) {
      for (const CatalogDeliveryFile& file : files) {
        // Resources are keyed by role and path: file "hero/body.glb" of role "models" becomes
        // "models/hero/body.glb". The chunks are what gets downloaded, from the role's origin
        // path.
        set->AddResource(role.role + "/" + file.path, file.sha256);
        for (const CatalogChunkReference& chunk : file.chunks) set->Add(chunk.blob, role.originPath);
      }
    };
    // The two media banks add nothing to the set.
    if (role.role == TextureMediaBank.role || role.role == AudioMediaBank.role) continue;
    if (!ContentDeliveryIndex::IsContentRole(role.role)) {
      add(FromSignedJson<ListedManifest>(release->Role(role.role).Release().ManifestBytes()).files);
      continue;
    }
    const auto session = co_await roles.OpenContent(release, role.role, false, token);
    for (const ContentDeliveryJob& job : session->Jobs()) {
      set->Add(job.descriptor, role.originPath);
      // A job's files are known only from its index, so the index is fetched here, while the set
      // is still being filled. The index blob itself belongs to the set too.
      const auto index = co_await session->LoadJob(job.id, token);
      add(index->Files());
    }
  }
}

}  // namespace

DownloaderOptions ImpatientDownloads(HttpOptions http, double transferTimeout) {
  return {.transferTimeout = transferTimeout, .network = MakeHttpTransport(std::move(http)), .backoff = [](int) {
            return 0.0;
          }};
}

// `downloader` must stay declared before `coordinator`, whose initializer uses it: members are
// initialized in order of declaration.
ContentClient::ContentClient(const Uri& origin, const FilePath& storage, DownloaderOptions options)
    : downloader(
          std::make_shared<AssetBlobDownloader>(origin, storage / GameStoragePaths::AssetCache, std::move(options))),
      coordinator(std::make_shared<GameContentCoordinator>(
          downloader, storage / GameStoragePaths::ReleaseState, EquipmentReleaseKeyRotation::Deployed().current,
          GameReleaseCapabilities::WithGeometryOnlyRenderer(GameReleaseCapabilities::MediaBanksMinimumVersionCode),
          RoleVersion)) {}

Task<ContentUpdate::Result> ContentClient::Start(ContentUpdate::Options options, CancelToken token) const {
  return std::make_shared<ContentUpdate>(coordinator, std::bind_front(ListEverything, GameRoleContent(coordinator)))
      ->Run(std::move(options), token);
}

ContentUpdate::Result ContentClient::Update(ContentUpdate::Options options) const {
  return Await(Start(std::move(options)), PatienceSeconds);
}

}  // namespace support
