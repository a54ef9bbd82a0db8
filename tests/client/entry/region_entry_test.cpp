/*
 * Tests what happens when the server moves a player who is already in the world: the client opens
 * the region at the new place, covers the wait with the loading screen and then reports the
 * arrival. The fixture enters the world first, so a test begins with one opening counted and the
 * packets of the entry out of the way. Tests then steer the rig's world through its held, failure
 * and ground settings, send a teleport, run frames with Until and look at the openings, the
 * packets and the screen.
 */
#include <gtest/gtest.h>

#include "entry_rig.h"
#include "sandbox/packets/movement_packets.h"
#include "world/engine_position.h"

namespace orvessa {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;

// Packet ids in hex, the form in which Sent filters and lists them.
constexpr const char *Appearing = "3a", *StopMoving = "33";

class RegionEntryTest : public testing::Test, public EntryRig {
 protected:
  explicit RegionEntryTest(const RigOptions& options = {}) : EntryRig(options) {
    Enter();
    // Taken and dropped, so that the tests see only what is sent after the entry.
    Sent();
    Mute(StopMoving);  // the servers know nothing of these teleports, and would answer with the old place
  }

  void Teleport(WorldPosition to, std::optional<int> who = {}) {
    Receive(WireWriter()
                .C(0x22)
                .D(who.value_or(client.stores.world.PlayerId()))
                .D(to.x)
                .D(to.y)
                .D(to.z)
                .D(0)
                .D(0)
                .D(0)
                .Bytes());
  }
  // The player can be in the world while the loading screen still covers it, so both are awaited.
  void AwaitArrival() {
    Until([&] { return client.InWorld() && !Sees(".entering-progress"); });
  }

  Vec3 Figure() { return features.actors.Find(client.stores.world.PlayerId())->position; }

  const WorldPosition snow{82000, -115000, -1000}, isle{82300, 167600, -3650};
};

// With graphics, the loading screen stays until the driver is ready, and the player stands still behind it.
struct DrawnRegionEntryTest : RegionEntryTest {
  DrawnRegionEntryTest() : RegionEntryTest({.graphics = Graphics::Offscreen, .width = 800, .height = 360}) {}
};

TEST_F(RegionEntryTest, TheServerHearsOfTheArrivalOnceAndOnlyAtTheLastPlace) {
  // A teleport of someone else must leave the player where he is.
  Teleport(snow, 12345);
  EXPECT_TRUE(client.InWorld());

  world.held = true;
  Teleport(snow);
  // The entry was the first opening, so this is the second. It is still held when the next
  // teleport comes, and must not be reported to the server.
  Until([&] { return world.openings == 2 && Sees("#world-load-fill"); });
  Teleport(isle);
  Until([&] { return world.openings == 3; });
  EXPECT_THAT(Sent(Appearing), IsEmpty());
  world.held = false;
  AwaitArrival();
  EXPECT_EQ(world.openedAt, EnginePosition(isle));
  EXPECT_THAT(Sent(Appearing), ElementsAre(Appearing));
  EXPECT_FALSE(client.busy || world.preparing);
  EXPECT_EQ(log.Count("OVWorldRegion failed"), 0);
}

TEST_F(RegionEntryTest, AShortTeleportShowsNoLoadingScreen) {
  world.ground.reusable = true;
  Teleport(snow);
  Until([&] {
    EXPECT_FALSE(Sees(".entering-progress"));
    return client.InWorld();
  });
  // Reusable ground needs no second opening; the one counted is the entry's.
  EXPECT_EQ(world.openings, 1);
  EXPECT_THAT(Sent(Appearing), ElementsAre(Appearing));
}

TEST_F(RegionEntryTest, AFailureIsShownAndTheRetryStillTellsTheServer) {
  world.failure = std::make_exception_ptr(IoError("Диск полон"));
  Teleport(snow);
  Until([&] { return Sees("Диск полон"); });
  player.Tap("#world-load-leave");
  EXPECT_TRUE(client.session) << "the button came up under a finger that was on a tip of the loading screen";
  EXPECT_THAT(Sent(Appearing), IsEmpty());
  world.failure = nullptr;
  Play("tap #world-load-retry");
  AwaitArrival();
  EXPECT_THAT(Sent(Appearing), ElementsAre(Appearing));
}

TEST_F(RegionEntryTest, NobodyIsPutWhereThereIsNoGround) {
  world.ground.floor = [](Vec3) { return std::nullopt; };
  Teleport(snow);
  Play("see ещё нет загруженной поверхности");
  // One opening for the entry and three for the teleport, which is tried again before it is given
  // up.
  EXPECT_EQ(world.openings, 1 + 3);
  EXPECT_FALSE(client.InWorld());
}

TEST_F(RegionEntryTest, GroundThatIsRefusedAtTheArrivalFailsIt) {
  world.ground.reusable = true;
  // The working floor is kept so that the retry below can succeed.
  const auto floor = std::exchange(world.ground.floor, [](Vec3) { return std::nullopt; });
  Teleport(snow);
  Play("see Под персонажем ещё нет загруженной поверхности");
  EXPECT_THAT(Sent(Appearing), IsEmpty());
  world.ground.floor = floor;
  Play("tap #world-load-retry");
  AwaitArrival();
  EXPECT_THAT(Sent(Appearing), ElementsAre(Appearing));
}

TEST_F(RegionEntryTest, TheLobbyIsUsableAfterATeleportOnTheWayBackToIt) {
  world.held = true;
  const Task<bool> returned = client.session->ReturnToCharacters();
  Teleport(snow);
  Until([&] { return returned.IsCompleted(); });
  world.held = false;
  Enter();
}

TEST_F(RegionEntryTest, ALoadThatThePauseEndedStartsAgainOnReturn) {
  world.failure = std::make_exception_ptr(CancelledError());
  Teleport(snow);
  Until([&] { return client.regionRetryOnResume; });
  world.failure = nullptr;
  // One step while paused lets the client notice the pause, so that the next change is a return.
  engine.SetPaused(true);
  engine.Step();
  engine.SetPaused(false);
  AwaitArrival();
  EXPECT_EQ(world.openedAt, EnginePosition(snow));
}

TEST_F(RegionEntryTest, LeavingInTheMiddleEndsItQuietly) {
  world.held = true;
  Teleport(snow);
  Until([&] { return world.openings == 2; });
  features.signIn.SignOut();
  AwaitSignInScreen();
  EXPECT_THAT(client.worldLoadError, IsEmpty());
  // The gate has to be given back, or the next load would find it taken.
  EXPECT_EQ(features.worldMapGate.Free(), 1);
  EXPECT_EQ(log.Count("OVWorldRegion failed"), 0);
}

TEST_F(RegionEntryTest, WhoIsHighAboveTheGroundOfTheNextRegionEntersItAtOnce) {
  client.stores.world.Player()->movementMedium = WorldEntity::WaterMedium;
  world.ground.floor = [](Vec3) { return -42; };
  world.ground.left = true;
  engine.Step();
  EXPECT_FALSE(world.ground.left);
  EXPECT_EQ(world.openings, 1);
}

TEST_F(DrawnRegionEntryTest, TheFigureOfASwimmerArrivesWithHim) {
  client.stores.world.Player()->movementMedium = WorldEntity::WaterMedium;
  Teleport(snow);
  Until([&] { return client.InWorld(); });
  EXPECT_EQ(Figure(), EnginePosition(snow)) << "the next region is loaded where the figure is";
  AwaitArrival();
}

TEST_F(DrawnRegionEntryTest, WhatTheServerSaysBeforeTheWorldIsSeenCounts) {
  Teleport(snow);
  Until([&] { return client.InWorld(); });
  // Comes while the loading screen may still be up, and must not be dropped for that.
  Receive(packets::StopMove(client.stores.world.PlayerId(), isle, 0));
  Until([&] { return Figure() == EnginePosition(isle); });
}

}  // namespace
}  // namespace orvessa
