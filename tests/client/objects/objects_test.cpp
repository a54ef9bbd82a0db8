/*
 * Plays doors, items on the ground, fishing and ships through a client with windows. Most tests
 * hand the client raw server packets or sandbox commands, let the clock advance, and then look at
 * the screen, the world store or the packets that went out. Sent hands over what was sent since it
 * was last asked, so each check sees only new requests. A request that has to stay unanswered is
 * muted first.
 */
#include "engine/render/camera.h"
#include "objects/object_features.h"
#include "sample_game/items.h"
#include "sandbox/packets/movement_packets.h"
#include "session/senders/movement_senders.h"
#include "support/client/careful_player.h"
#include "support/client/window_rig.h"
#include "world/camera/game_camera.h"
#include "world/engine_position.h"

namespace orvessa {
namespace {

using support::Wire;
using testing::ElementsAre;
using testing::IsEmpty;
using testing::SizeIs;
using testing::StartsWith;

// Gives the hex text of the value as it travels, lowest byte first, ready to be joined into a
// packet: 901 becomes 85030000.
std::string Number(std::int32_t value) { return Hex(WireWriter().D(value).Bytes()); }

struct Objects : testing::Test {
  WorldPosition Here() const { return rig.client.stores.world.Player()->position; }
  int OwnId() const { return rig.client.stores.world.PlayerId(); }

  WindowRig rig;
  // Refers into rig, so it has to be declared after it.
  ObjectFeatures& objects = *rig.features.objects;
};

// ---- Doors

// Describes a door two metres wide and high, across the server's y.
std::string DoorAt(int id, WorldPosition at) {
  // Lengths are in server units, a hundred to the metre.
  return Concat(R"({"id":)", id, R"(,"x":)", at.x, R"(,"y":)", at.y, R"(,"z":)", at.z, R"(,"centerX":)", at.x,
                R"(,"centerY":)", at.y, R"(,"baseZ":)", at.z, R"(,"width":200,"depth":10,"height":200,)",
                R"("original":{"moveTime":1,"grades":["","","","","","",""],"scale":{"x":1,"y":1,"z":1}}})");
}

// The door's object id is the same as its permanent id.
std::string DoorPacket(int id, bool closed) {
  return Concat("9f", Number(id), Number(id), "01000000 01000000 01000000", Number(closed),
                "00000000 64000000 64000000 00000000 00000000");
}

TEST_F(Objects, OnlyAShutDoorNearbyHoldsTheCameraBack) {
  const WorldPosition here = Here();
  objects.doors.catalog = ServerDoorCatalog::Parse(Concat(
      R"({"schema":1,"native_schema":1,"doors":[)", DoorAt(901, {here.x, here.y + 200, here.z}), ',',
      DoorAt(902, {here.x, here.y + 24'900, here.z}), ',', DoorAt(903, {here.x, here.y + 25'100, here.z}), "]}"));
  // Doors 902 and 903 lie on either side of 25,000 units: the nearer gets an actor, the farther
  // none. Door 904 has a packet but no entry in the catalog, which is logged and otherwise passed
  // over.
  for (const int id : {901, 902, 903, 904}) rig.Receive(DoorPacket(id, true));
  EXPECT_TRUE(rig.features.actors.Find(902));
  EXPECT_FALSE(rig.features.actors.Find(903));
  EXPECT_EQ(rig.log.Count("Missing server door definition: 904"), 1);

  // The server's y runs along the engine's z, so door 901, 200 units further in y, stands two
  // metres ahead of this eye.
  const Vec3 eye = EnginePosition(here) + Vec3(0, 1, 0), beyond = eye + Vec3(0, 0, 4);
  const auto limit = [&] { return rig.features.view.Orbit().actorLimit(eye, {0, 0, 1}, 4, 0.1f); };
  // The camera stops 0.2 m short of the middle of the shut door. Once the door is open, the full 4
  // m that were asked for come back.
  EXPECT_NEAR(limit(), 1.8f, 0.01f);
  EXPECT_TRUE(objects.doors.ClosedDoorBlocks(eye, beyond, 0));
  EXPECT_FALSE(objects.doors.ClosedDoorBlocks(eye, beyond, 901)) << "it does not hide its own name";
  rig.Receive(DoorPacket(901, false));
  EXPECT_EQ(limit(), 4);
  EXPECT_FALSE(objects.doors.ClosedDoorBlocks(eye, beyond, 0));
}

TEST_F(Objects, ADoorsQuestionIsAnsweredOnceOrLapses) {
  // The third number, 88130000, is 5000 with its lowest byte first: the milliseconds for which the
  // question stands.
  constexpr std::string_view OpenWithinFiveSeconds = "f3 74040000 00000000 88130000 85030000";
  rig.Receive(OpenWithinFiveSeconds);
  EXPECT_TRUE(rig.Sees("Открыть дверь?"));
  rig.Tap("#door-accept");
  // The answer repeats the first and last numbers of the question, with 1 between them for yes.
  EXPECT_THAT(rig.Sent("c6"), ElementsAre(Wire("c6 74040000 01000000 85030000")));
  EXPECT_FALSE(rig.Sees("#door-confirmation"));

  // The second question comes at 4 s and is still there at 8 s, which it would not be if it had
  // kept the first one's limit of 5 s. Another 1.5 s brings its own age to 5.5 s, and it goes.
  for (int asked = 0; asked < 2; ++asked) {
    rig.Receive(OpenWithinFiveSeconds);
    rig.Advance(4);
    EXPECT_TRUE(rig.Sees("#door-confirmation")) << "each question has its own time";
  }
  rig.Advance(1.5);
  EXPECT_FALSE(rig.Sees("#door-confirmation"));

  // A time of zero does not mean at once or for ever: such a question lapses somewhere between 29
  // and 31 s.
  rig.Receive("f3 75040000 00000000 00000000 85030000");
  rig.Advance(29);
  EXPECT_TRUE(rig.Sees("Закрыть дверь?"));
  rig.Advance(2);
  EXPECT_FALSE(rig.Sees("#door-confirmation"));
  // A question that lapses is not answered with a no; nothing is sent.
  EXPECT_THAT(rig.Sent("c6"), IsEmpty());
}

TEST_F(Objects, ADoorsQuestionThatCameOutBehindAWindowIsReadAnew) {
  rig.Receive("f3 74040000 00000000 30750000 85030000");
  rig.Open(GameWindowKind::Friends);
  LookAtScreen(rig.player);
  rig.windows.Close();
  rig.player.Frame();
  // One frame after the Friends window has gone, a tap may still have been meant for that window,
  // so it must not answer the question that came out from behind it. The next tap counts.
  rig.player.Tap("#door-accept");
  EXPECT_THAT(rig.Sent("c6"), IsEmpty());
  rig.Tap("#door-accept");
  EXPECT_THAT(rig.Sent("c6"), SizeIs(1));
}

// ---- Items on the ground

TEST_F(Objects, OneThingIsPickedUpAtATimeUntilTheServerRefusesOrStaysSilent) {
  for (int i = 0; i < 2; ++i) rig.Command("drop 57 10");
  rig.Mute("1f");
  const auto& drops = rig.client.stores.world.lifecycle.Drops();
  const int item = drops.begin()->first, other = std::next(drops.begin())->first;
  GroundPickup& pickup = objects.groundItems.pickup;
  // Tries to pick up one item and returns the requests that this sent. PickGroundItem returns true
  // even when another item is still awaited and nothing goes out.
  const auto pickUp = [&](int id) {
    EXPECT_TRUE(pickup.PickGroundItem(id));
    rig.Advance(0.1);
    return rig.Sent("1f");
  };
  EXPECT_THAT(pickUp(item), ElementsAre(StartsWith("1f" + Number(item))));
  EXPECT_THAT(pickUp(other), IsEmpty());

  // The server's refusal ends the wait, so the same item can be asked for again at once.
  rig.Receive("1f 00000000");
  EXPECT_THAT(pickUp(item), SizeIs(1));
  // Silence ends the wait after about ten seconds. The other item is tried 9.1 s after the request
  // and gets nothing; the next try, at 10.2 s, is sent.
  rig.Advance(9);
  EXPECT_THAT(pickUp(other), IsEmpty());
  rig.Advance(1);
  EXPECT_THAT(pickUp(item), SizeIs(1));

  // The last request is still open here, and losing the connection has to forget it.
  rig.Disconnect();
  EXPECT_EQ(pickup.Pending(), 0);
}

// ---- Fishing

TEST_F(Objects, FishingIsOfferedAtTheWaterAndAskedForOnce) {
  constexpr std::string_view AtTheWater = "fe 7c01 01", Request = "d0 0501";
  rig.Mute(Request);
  EXPECT_FALSE(rig.Sees("#fishing-context"));
  rig.Receive(AtTheWater);
  rig.Tap("#fishing-toggle");
  // Goes past the button, which is disabled by now, to show that the feature itself holds back a
  // second request.
  objects.fishing.RequestFishing(true).Detach();
  EXPECT_THAT(rig.Sent(Request), ElementsAre(Wire("d0 0501 01")));
  EXPECT_FALSE(rig.Enabled("#fishing-toggle"));

  rig.Advance(9);
  EXPECT_FALSE(rig.Sees("#fishing-context")) << "neither the request nor the word about the water is good any more";
  // The failure of the first request can be read only when the panel is back, and that takes a new
  // word about the water.
  rig.Receive(AtTheWater);
  EXPECT_TRUE(rig.Sees("Подтверждение не получено"));

  const auto cast = [&](int id) { rig.Receive(Concat("fe 1e00", Number(id), "00 00000000 00000000 00000000 00")); };
  rig.Tap("#fishing-toggle");
  // Someone else's cast must not pass for the answer to the player's own request.
  cast(OwnId() + 1);
  EXPECT_TRUE(rig.Sees("Запрос на рыбалку отправлен серверу"));
  cast(OwnId());
  EXPECT_TRUE(rig.Sees("Леска заброшена"));
  rig.Advance(6);
  rig.Tap("Завершить");
  EXPECT_THAT(rig.Sent(Request), ElementsAre(Wire("d0 0501 01"), Wire("d0 0501 00")));
}

// ---- Ships

TEST_F(Objects, HeAsksToBoardWhenHeHasReachedTheShipInTime) {
  constexpr int Ship = 905;
  rig.Mute("75");
  const Camera& camera = rig.features.view.Orbit().View();
  const auto tapShipAhead = [&] {
    // Flattens the camera's direction to the ground and puts the ship 15 m along it, 3 m lower, so
    // that it is in view but too far away to board.
    const Vec3 deck = EnginePosition(Here()) + Unit(camera.Owner().Forward() * Vec3(1, 0, 1)) * 15.0f - Vec3(0, 3, 0);
    rig.Receive(packets::VehicleInfo(Ship, ToServer(deck), 0));
    EXPECT_TRUE(objects.ships.TryVehicleTap(camera.ToScreen(deck - Vec3(0, 0.2f, 0))));
    EXPECT_THAT(rig.Sent("75"), ElementsAre(StartsWith("75" + Number(Ship))));
  };
  // Brings the ship to the player instead of walking him there.
  const auto boardsBesideIt = [&] {
    rig.Receive(packets::VehicleInfo(Ship, Here(), 0));
    return rig.Sent("53");
  };
  tapShipAhead();
  // The wish to board lasts about thirty seconds: after 29 s the ship's arrival still leads to a
  // request, after 31 s it no longer does.
  rig.Advance(29);
  EXPECT_THAT(rig.Sent("53"), IsEmpty());
  EXPECT_THAT(boardsBesideIt(), ElementsAre(StartsWith("53" + Number(Ship))));

  tapShipAhead();
  rig.Advance(31);
  EXPECT_THAT(boardsBesideIt(), IsEmpty());
}

TEST_F(Objects, TheCameraStaysOutsideAShip) {
  // Looks straight up from the player. A ship 2 m above him cuts the 4 m short, and one 20 m above
  // does not.
  const auto limit = [&] { return rig.features.view.Orbit().actorLimit(EnginePosition(Here()), {0, 1, 0}, 4, 0.1f); };
  const auto moor = [&](int above) {
    rig.Receive(packets::VehicleInfo(905, {Here().x, Here().y, Here().z + above}, 0));
  };
  moor(200);
  EXPECT_NEAR(limit(), 1.4f, 0.05f);
  moor(2000);
  EXPECT_EQ(limit(), 4);
}

TEST_F(Objects, TheFerrySaysOnItsPierThatItWillLeave) {
  // Takes the first vehicle in the world, so there must be one. Both loops let time advance after
  // the teleport before they ask.
  const auto sails = [&] { return rig.client.stores.world.Vehicles().begin()->second.moving; };
  rig.Command("teleport pier");
  const double start = rig.clock.Now();
  while (!rig.Sees("Паром отчалит через 10 секунд")) {
    rig.Advance(1);
    // The ferry must not leave before it has said so.
    ASSERT_FALSE(sails());
  }
  const double told = rig.clock.Now();
  EXPECT_GT(told, start + 60);
  while (!sails()) rig.Advance(1);
  // The loops move in steps of a second, hence the tolerance of 2.
  EXPECT_NEAR(rig.clock.Now() - told, 10, 2);
}

TEST_F(Objects, WhoWalksAgainstTheFerryStepsAboardAndNoOrderToWalkLosesHim) {
  const WorldEntity& player = *rig.client.stores.world.Player();
  rig.Command("ferry wait");
  rig.Command("teleport 82550 151000 -3680");
  rig.Command("walk 82610 151000");
  rig.Advance(3);
  EXPECT_FALSE(player.passenger) << "he is still on the pier";
  rig.Command("walk 82800 151000");
  rig.Advance(3);
  ASSERT_TRUE(player.passenger);
  EXPECT_GT(player.position.z, -3700);

  rig.Command("walk 82550 151000");  // as if he had set out before he was taken aboard
  rig.Advance(3);
  // Reads the vehicle from the passenger state, so the walk order before it must have left him
  // aboard.
  senders::LeaveVehicle(*rig.client.session, player.passenger->vehicleId, {82550, 151000, -3680}).Detach();
  rig.Advance(1);
  EXPECT_FALSE(player.passenger);
}

TEST_F(Objects, WhoBoardsOutOfTheWaterStandsOnTheDeckAndFishesOnlyFromThePier) {
  rig.Command("ferry wait");
  rig.Command("teleport pier");
  // Advances the clock by a second at each look, because the word about the water comes only with
  // time.
  rig.Until([&] { return rig.Advance(1), rig.Sees("#fishing-context"); });
  rig.Command("teleport 82640 151300");
  rig.Advance(10);
  EXPECT_EQ(rig.client.stores.world.Player()->movementMedium, WorldEntity::WaterMedium);
  EXPECT_FALSE(rig.Sees("#fishing-context"));

  const int ferry = rig.client.stores.world.Vehicles().begin()->first;
  // The place is given relative to the ship, not to the world.
  senders::BoardVehicle(*rig.client.session, ferry, {-200, -300, 0}).Detach();
  rig.Advance(10);
  EXPECT_TRUE(rig.client.stores.world.Player()->passenger);
  // The water he swam in must be forgotten once he is on deck, or he would go on swimming there.
  EXPECT_EQ(rig.client.stores.world.Player()->movementMedium, 0);
  EXPECT_FALSE(rig.Sees("#fishing-context"));
}

}  // namespace
}  // namespace orvessa
