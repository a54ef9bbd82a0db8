/*
 * Builds a world on generated land and drives it frame by frame for the tests. The constructor
 * writes the land and gives the host its map jobs, either through a local server and a signed
 * release or straight from the folder. Entering fetches files, opens the world and releases the
 * player; after that, the shared player position steers both the camera and the streaming.
 */
#include "world_fixture.h"

#include "engine/device/device.h"
#include "engine/render/camera.h"
#include "engine/scene/scene.h"
#include "host/packaged_manifests.h"

namespace orvessa {

WorldFixture::WorldFixture(Source source, void (*writeLand)(const std::filesystem::path&)) {
  const FilePath land = site.source / "world";
  writeLand(land);
  engine.device.facts.memoryMb = 8192;
  engine.device.facts.isDevelopmentBuild = true;
  engine.scene.mainCamera = eye.Add<Camera>();
  world.emplace(engine, host, jobs, geometry, site.storage);

  if (source == Source::Delivered) {
    site.maker.PublishStandalone("world", {land});
    const auto downloader = std::make_shared<AssetBlobDownloader>(site.server.Origin(), site.cache, site.Downloads());
    const auto store = std::make_shared<AssetReleaseStore>(site.storage / "state", site.signer.PublicKey());
    host.content.regions = ContentJobs::RoleJobs(
        Await(ContentDeliverySession::Open("world", std::make_shared<ReleaseFetcher>(downloader), store, false, {})),
        Job::Maps);
    host.usesGameDelivery = true;
  } else {
    host.contentRoot = land;
    // Both branches have to fill the map jobs before the locations are loaded below.
    host.content.regions.jobs = UsableJobs(Await(ReadManifest(land, {})), Job::Maps);
  }
  host.content.contentUsesASTC = host.content.contentASTCYFlip = host.metadataReady = true;
  Await(world->index.LoadWorldLocations());
}

Task<> WorldFixture::Open(Vec3 position, CancelToken token, WorldHost::Surface surface) {
  // Set before the task is awaited, so that frames already follow the new place while it opens.
  player = position;
  return world->network.OpenNetworkWorld(position, token, {}, {}, surface);
}

void WorldFixture::Enter(Vec3 position) {
  Await(world->files.EnsureNetworkFiles(position, "", {}, {}));
  Await(Open(position));
  host.networkWorldPreparing = false;
}

void WorldFixture::PlayUntil(const std::function<bool()>& done) {
  StepUntil([&] {
    eye.SetPosition(player + Vec3(0, 1, 0));
    world->FollowNetworkPlayer(player);
    // The pump runs after the world has learnt the player's position and before done, so a request
    // made inside done takes effect in the next frame.
    world->pump.Update();
    return done();
  });
}

void WorldFixture::Settle() {
  const double since = world->stream.Now();
  // Rest alone is not enough: the pump may still be at rest from before the player moved, so one
  // interval of choosing must pass first.
  PlayUntil([&] { return world->stream.Now() - since > StreamPump::ChoiceSeconds && world->pump.IsAtRest(); });
}

int WorldFixture::WalkTo(Vec3 target, float stride) {
  int waited = 0;
  PlayUntil([&] {
    if (world->NetworkRegionChanged(player))
      EXPECT_TRUE(world->TrySeamlessRegionCrossing(player) || world->HoldRegionCrossing(player));
    EXPECT_TRUE(world->TryGround(player)) << world->DescribeNetworkGround(player);
    // Arrival is within one stride, not exactly at the target. Returning here also keeps a zero
    // vector from being normalized below.
    if (glm::distance(player, target) <= stride) return true;
    const Vec3 next = player + glm::normalize(target - player) * stride;
    world->RequestNetworkStreamCoverage(player, next);
    const std::optional<Vec3> grounded = world->NetworkGroundReady(next);
    // The step takes the height of the ground that was found. Without ground the player stays, and
    // the frame counts as waiting.
    player = grounded.value_or(player);
    waited += !grounded;
    return HasFailure();
  });
  return waited;
}

void WorldFixture::Close() {
  world->network.CloseNetworkWorld();
  // Imports and teardown go on after the world is closed, so callers that count objects need them
  // finished.
  StepUntil([&] {
    return host.pendingOperations == 0 && world->stream.teardown->Pending() == 0 && geometry.ImportCount() == 0;
  });
}

std::string WorldFixture::BlobOf(const std::string& job, const std::string& chunk) const {
  // The size of the literal includes its closing zero, which makes 6 and skips the hyphen too:
  // "world-20-18" gives the folder "20-18".
  const FilePath file = site.source / "world/maps" / job / job.substr(std::size("world")) / (chunk + ".glb");
  return support::HashOf(ReadFile(file, Mebibyte));
}

}  // namespace orvessa
