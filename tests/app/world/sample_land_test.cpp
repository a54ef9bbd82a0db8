/*
 * Plays on the sample land with a sandbox server and a signed-in client, and checks how the world
 * streams while the player walks, teleports, meets a damaged pack or lands where there is no map.
 * Commands go to the server, and the tests then wait for the client to follow. The constructor
 * returns only when both sides agree that the player is in the world.
 */
#include <gmock/gmock.h>

#include "content/delivery/content_delivery_session.h"
#include "engine/render/frame/stage.h"
#include "host/host_world.h"
#include "measure/perf_flags.h"
#include "sample_game/places.h"
#include "support/client/signing_in.h"
#include "world/engine_position.h"

namespace orvessa {
namespace {

namespace places = sample::places;
using testing::HasSubstr;
using testing::IsEmpty;

// A base class, not a member, so that the servers exist before ClientRig and outlive it.
struct Servers {
  SandboxServers servers{{.inhabitants = 0}};
};

// The whole application on the delivered sample land, with its packs.
class SampleLandTest : public testing::Test, public Servers, public ClientRig {
 protected:
  SampleLandTest() : ClientRig({.sampleGame = true}) {
    Until([&] { return features.host.GameContentReady(); });
    SignInTo(*this, servers);
    Play("tap .lobby-enter");
    Until([&] { return client.InWorld() && servers.PlayersInWorld() == 1; });
  }

  void Teleport(sample::Point to) {
    servers.RunCommand(Concat("teleport ", to.x, ' ', to.y, ' ', to.z));
    Play(Concat("at ", to.x, ' ', to.y));
  }
  Vec3 Figure() { return features.actors.Avatar(client.stores.world.PlayerId())->Position(); }
  void WalkOnGroundUntil(int x, const std::function<bool()>& done) {
    servers.RunCommand(Concat("walk ", x, ' ', places::BorderStone.y));
    Until([&] {
      EXPECT_TRUE(client.InWorld());
      EXPECT_NEAR(world.TryGround(Figure()).value_or(0), Figure().y, 0.1) << world.DescribeNetworkGround(Figure());
      // A failed expectation ends the wait, which would otherwise repeat it at every step.
      return done() || HasFailure();
    });
  }

  HostWorld& world = features.host.Streaming();
};

TEST_F(SampleLandTest, BetweenAPackAndChunksOneWalksBothWaysWithoutALoadingScreen) {
  Teleport(places::BorderStone);
  Play("loaded");
  EXPECT_TRUE(world.stream.main->pack);
  // The border of the two jobs lies between x 65400 and 65700. The eastern side comes as a pack,
  // the western as chunks, and a single "open" line in the log covers both crossings.
  WalkOnGroundUntil(65400, [&] { return world.stream.main->job == "world-21-22"; });
  EXPECT_FALSE(world.stream.main->pack);
  WalkOnGroundUntil(65700, [&] { return world.stream.main->job == "world-22-22"; });
  EXPECT_EQ(log.Count("OVWorldTiming open"), 1);
  EXPECT_THAT(log.All(LogLevel::Error), IsEmpty());
}

TEST_F(SampleLandTest, TeleportsThereAndBackLeaveNothingBehind) {
  PerfFlags::Set("mergeinview", 0);  // or a far chunk is merged only if it happens to come while the view has no holes
  const auto thereAndBack = [&] {
    for (const sample::Point& place : {places::Square, places::SnowCamp}) Teleport(place);
    Play("loaded");
    const Holdings& held = Stage::Current().holdings;
    return std::array<std::int64_t, 5>{LiveObjectCount(), held.meshes, held.textures, held.arrays, held.materials};
  };
  // The first round fills what is kept on purpose. The second gives the numbers that the third
  // must repeat exactly.
  thereAndBack();
  const auto second = thereAndBack();
  EXPECT_EQ(thereAndBack(), second);
}

TEST_F(SampleLandTest, ADamagedPackIsFetchedAgain) {
  // Moves away from the square first, so that the return has to read the pack from disk again.
  Teleport(places::SnowCamp);
  const FilePath pack = world.stream.Session()->Root() / "maps/world-22-22/22_22/pack/region.ovr";
  Bytes content = ReadFile(pack, 512 * Mebibyte);
  content.resize(content.size() / 2);
  WriteFileSafely(pack, content);
  Teleport(places::Square);
  EXPECT_TRUE(world.stream.main->pack);
}

TEST_F(SampleLandTest, WhereTheReleaseHasNoMapThePlayerCanLookForANewerOne) {
  // Moves the player to (0, 0, 0), which lies in area 20_18, for which the release has no map.
  Receive(WireWriter().C(0x22).D(client.stores.world.PlayerId()).D(0).D(0).D(0).D(0).D(0).D(0).Bytes());
  Play("see Область 20_18 отсутствует\n tap #catalog-refresh\n see Каталог карт актуален");
  EXPECT_THAT(client.worldLoadError, HasSubstr("\nОбласть 20_18"));
  // The failed load must clear both flags, and the teleport then shows that the session can still
  // load a world.
  EXPECT_FALSE(client.busy || client.preparingWorld);
  Teleport(places::Square);
  EXPECT_EQ(log.Count("OVWorldRegion failed"), 1);
}

TEST_F(SampleLandTest, LeavingTheWorldToLookForAMapKeepsTheReason) {
  Receive(WireWriter().C(0x22).D(client.stores.world.PlayerId()).D(0).D(0).D(0).D(0).D(0).D(0).Bytes());
  Play("see Область 20_18 отсутствует");
  // This way the session and the world are given up, so the reason has to survive in the client's
  // message.
  const Task<> refresh = features.regionRecovery.refreshMissingWorldRegion(true);
  Until([&] { return refresh.IsCompleted(); });
  EXPECT_FALSE(client.session || world.stream.main || client.busy || client.preparingWorld);
  EXPECT_THAT(client.message, HasSubstr("\nОбласть 20_18"));
}

}  // namespace
}  // namespace orvessa
