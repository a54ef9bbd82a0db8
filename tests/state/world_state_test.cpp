/*
 * Checks how a world of actors, ground items, doors and ships changes as server packets are
 * applied to it, and how three smaller packet readers behave. The tests on the fixture begin with
 * the player, another actor and a wolf; Take applies a packet and demands that it is accepted,
 * while Refuses expects an error with a given name. State carries over from packet to packet
 * within a test, so their order and times matter. The Extensions tests need no world: for weather
 * and routes, false means a packet of another kind, and an exception a malformed one.
 */
#include <limits>

#include "samples.h"
#include "state/world/compass_zone.h"
#include "support/allocations.h"

namespace orvessa {
namespace {

using namespace samples;
using namespace packets;
using P = WorldPosition;

class World : public testing::Test {
 protected:
  void Take(const Bytes& packet, double now = 1) { ASSERT_TRUE(world.Apply(packet, now)) << Hex(packet); }
  // The cases run one after another on the same world at time 1, so a packet that is accepted by
  // mistake also affects the cases after it.
  void Refuses(const std::vector<Refusal>& cases) {
    ExpectRefusals([&](ByteSpan packet) { world.Apply(packet, 1); }, cases);
  }

  // Must be declared before the references below, which are bound to actors inside it during
  // construction. A test that deletes an actor must not use its reference afterwards.
  WorldState world = PopulatedWorld();
  WorldEntity &me = *world.Player(), &other = *world.Find(Other), &wolf = *world.Find(Wolf);
};

TEST_F(World, MovementsStartCorrectAndStopAnActor) {
  // Reads the wolf anew at each call, so that every comparison also covers what a packet must
  // leave alone, such as the route revision, which stays 1 throughout.
  const auto state = [&] {
    return std::tuple(wolf.position, wolf.destination, wolf.moving, wolf.heading, wolf.routeRevision);
  };
  Take(MoveToLocation(Wolf, {100, 0, 0}, {1, 2, 3}));
  EXPECT_EQ(state(), std::tuple(P{1, 2, 3}, P{100, 0, 0}, true, 4000, 1));
  Take(ValidateLocation(Wolf, {50, 0, 0}, 7));
  EXPECT_EQ(state(), std::tuple(P{50, 0, 0}, P{100, 0, 0}, true, 7, 1));
  Take(StopMove(Wolf, {60, 0, 0}, 8));
  EXPECT_EQ(state(), std::tuple(P{60, 0, 0}, P{60, 0, 0}, false, 8, 1));
  // The wolf stops 40 short of its target. The distance is measured on the ground, without the
  // height: (60, 80) is 100 away, so it goes 60/100 of the way on all three axes, to (36, 48,
  // 600).
  Take(MoveToTarget(Wolf, Me, 40, {}, {60, 80, 1000}));
  EXPECT_EQ(state(), std::tuple(P{}, P{36, 48, 600}, true, 8, 1));
  // A range of 150 is more than the distance of 100, so the wolf is near enough already and its
  // destination is where it stands.
  Take(MoveToTarget(Wolf, Me, 150, {}, {60, 80, 0}));
  EXPECT_EQ(wolf.destination, P{});
  Take(MoveToLocation(Wolf, {5, 5, 5}, {5, 5, 5}));
  EXPECT_EQ(state(), std::tuple(P{5, 5, 5}, P{5, 5, 5}, false, 8, 1));
  EXPECT_EQ(wolf.positionRevision, 7);

  Take(StartRotation(Wolf, 9, -1, 30));
  EXPECT_EQ(wolf.rotation, (WorldRotationState{true, -1, 30, 1}));
  Take(StopRotation(Wolf, 10, 40));
  EXPECT_EQ(wolf.rotation, (WorldRotationState{false, 0, 40, 2}));
  EXPECT_EQ(state(), std::tuple(P{5, 5, 5}, P{5, 5, 5}, false, 10, 1));

  Take(Die({Wolf}));
  // The packet is still accepted, but a dead actor does not start to walk.
  Take(MoveToLocation(Wolf, {100, 0, 0}, {}));
  EXPECT_FALSE(wolf.moving);
}

TEST_F(World, AMovementPacketAllocatesNothing) {
  // Built before the counter starts, because the packets themselves allocate. The last one names
  // an actor that the world does not know, and must be taken too.
  const Bytes all[] = {MoveToLocation(Wolf, {9, 9, 9}, {}),
                       MoveToTarget(Wolf, Me, 4, {}, {90, 0, 0}),
                       StopMove(Me, {}, 1),
                       ValidateLocation(Other, {}, 2),
                       StopRotation(Me, 1, 2),
                       StopMove(999, {}, 1)};
  const support::Allocations allocations;
  int taken = 0;
  // The movement is asked for right after its own packet, before the next one replaces it. The sum
  // of 6 proves that no packet was skipped, which would also allocate nothing.
  for (const Bytes& packet : all) taken += world.Apply(packet, 1) && world.TryLastMovement(packet);
  EXPECT_EQ(allocations.Count(), 0);
  EXPECT_EQ(taken, 6);
}

TEST_F(World, TheLastMovementBelongsToOnePacketOnly) {
  Bytes packet = StopMove(Wolf, {1, 2, 3}, 4);
  Take(packet);
  EXPECT_EQ(world.TryLastMovement(packet).value().origin, (P{1, 2, 3}));
  // A copy with equal bytes lies at another address and does not count as the same packet. Below,
  // the same address with one changed byte does not either: both the place and the content must
  // match.
  EXPECT_FALSE(world.TryLastMovement(Bytes(packet)));
  ++packet[1];  // the buffer holds the next packet
  EXPECT_FALSE(world.TryLastMovement(packet));
}

TEST_F(World, OnlySomePacketsAddTheirActor) {
  // These are accepted for the unknown actor 9 and ship without adding either. Otherwise the three
  // actors of the fixture would become more.
  for (const Bytes& packet :
       {StopMove(9, {}, 0), StartRotation(9, 0, 0, 0), RotationEnd(9, 0), SocialAction(9, 1), SocialAction(9, 2122),
        WaitType(9, 0, {}), MoveType(9, true), Relation(Player(9)), Title(9, ""), ChairSit(9, 1),
        FlyToLocation(9, {}, {}, 0), Ride(9, 0, 0, {}), Dice(9, 1, 1, {}), Cubics(9, {}, 0), GetOnVehicle(9, Ship, {}),
        VehiclePosition(Ship, {}, 0), PickUp(9, 10, {}), StoreSign({9})}) {
    Take(packet);
  }
  EXPECT_EQ(world.Entities().size(), 3);
  EXPECT_TRUE(world.Vehicles().empty());
  for (const Bytes& packet :
       {StatusUpdate(9, {}), Die({9}), Revive(9), Teleport(9, {}, 0), InventoryWeight(9, 1, 2), DoorBinding(9, 1)}) {
    Take(packet);
    EXPECT_TRUE(world.Find(9)) << Hex(packet);
    // Removes the actor again, so that the next packet has to add it by itself.
    Take(DeleteObject(9));
    EXPECT_FALSE(world.Find(9));
  }
  // An unknown kind of packet gives false, not an exception; so does a known one that is not for
  // the world's state.
  for (const Bytes& packet : {Bytes{0x99}, Bytes{0xFE}, Bytes{0xFE, 0x01, 0x7F}, SkillCancel(Me)})
    EXPECT_FALSE(world.Apply(packet, 1));
}

TEST_F(World, AFullWorldRefusesNewActorsAndChangesNothing) {
  for (std::int32_t id = 1000; world.Entities().size() < 10000; ++id) world.Entity(id);
  // Copies to compare with afterwards: a refused death or pet must not leave half of its changes
  // in these stores while the actor is missing.
  const WorldLifecycle lifecycle = world.lifecycle;
  const PetStore pet = world.pet;
  for (const Bytes& packet :
       {NpcInfo(Npc(9)), StatusUpdate(9, {}), Die({9}), Teleport(9, {1, 1, 1}, 0), packets::PetInfo(Pet())}) {
    Refuses({{packet, "World entity limit"}});
  }
  EXPECT_TRUE(world.lifecycle == lifecycle && world.pet == pet);
  // An actor that exists already can die in a full world. Deleting it leaves 9999, and the first
  // pet takes the last place, so the second one fits only because the first makes room.
  Take(Die({Wolf}));
  Take(DeleteObject(Wolf));
  Take(packets::PetInfo(Pet()));
  Take(packets::PetInfo(Pet(401)));  // replaces the first pet
  EXPECT_TRUE(world.Find(401));
}

TEST_F(World, ASignWaitsForItsOwnerAndGoesWithTheStore) {
  WorldEntity seller = Player(9);
  seller.operationType = StoreOperation::Buy;
  Take(StoreSign({9, true, false, "Старое"}));
  // The newer sign replaces the one that is still waiting, so the seller appears with this title.
  Take(StoreSign({9, true, false, "Куплю руду"}));
  Take(CharInfo(seller));
  const WorldEntity& got = *world.Find(9);
  EXPECT_TRUE(got.HasPrivateStore() && got.sitting);
  EXPECT_EQ(got.PrivateStoreLabel() + ": " + got.PrivateStoreTitle(), "Покупка: Куплю руду");
  // Standing up closes the store: the sign and its title go together with the sitting posture.
  Take(WaitType(9, Posture::Stand, {}));
  EXPECT_FALSE(got.HasStoreSign() || got.sitting);
  EXPECT_EQ(got.privateStoreBuyTitle, "");

  // An actor that a status has made exists before its info; the sign that waited must not replace a newer one.
  Take(StoreSign({10, false, false, "Старое"}));
  Take(StatusUpdate(10, {}));
  Take(StoreSign({10, false, false, "Новое"}));
  Take(CharInfo(Player(10)));
  EXPECT_EQ(world.Find(10)->PrivateStoreTitle(), "Новое");

  // Exactly 10000 signs may wait for unknown owners. A second sign of owner 1000 replaces his
  // first and needs no new place, but owner 11000 is one too many.
  for (std::int32_t id = 1000; id < 11000; ++id) Take(StoreSign({id}));
  Take(StoreSign({1000}));
  Refuses({{StoreSign({11000}), "World store title limit"}});
}

TEST_F(World, PosturesAndGesturesReplaceEachOther) {
  Take(ChairSit(Me, 77));
  EXPECT_TRUE(me.sitting && me.chairId == 77);
  // Getting up remembers that it was from a chair, although the chair itself is cleared to 0. The
  // revision is 2 because sitting down was the first action.
  Take(WaitType(Me, Posture::Stand, {1, 1, 1}), 5);
  EXPECT_EQ(
      std::tuple(me.sitting, me.chairId, me.actionFromChair, me.postureAction, me.actionStarted, me.actionRevision),
      std::tuple(false, 0, true, 1, 5, 2));
  Take(SocialAction(Me, 3));
  // A level-up leaves gesture 3 in place. It starts at 6, and the longer packet at 7 does not
  // start it again.
  Take(SocialAction(Me, 2122), 6);
  Take(Longer(SocialAction(Me, 2122)), 7);
  EXPECT_EQ(std::tuple(me.socialActionId, me.postureAction, me.socialEchoes, me.levelUpStarted),
            std::tuple(3, -1, 2, 6));

  // Set directly, without a fake death before it: the end of a fake death must not revive such an
  // actor, and a flight must not move him. Once the FakeDeath posture has come, its end does clear
  // the flag.
  me.dead = true;
  Take(WaitType(Me, Posture::FakeDeathEnds, {}));
  EXPECT_TRUE(me.dead);
  Take(FlyToLocation(Me, {9, 9, 9}, {}, 0));
  EXPECT_EQ(me.position, P{});
  Take(WaitType(Me, Posture::FakeDeath, {}));
  Take(WaitType(Me, Posture::FakeDeathEnds, {}));
  EXPECT_FALSE(me.dead);

  Take(FlyToLocation(Me, {9, 9, 9}, {}, 2));
  EXPECT_EQ(std::pair(me.position, me.specialAction), std::pair(P{9, 9, 9}, ActorSpecialAction::None));
  Take(FlyToLocation(Me, {}, {}, 1));
  EXPECT_EQ(me.specialAction, ActorSpecialAction::Knockback);
}

TEST_F(World, MountsAndCubicsCountOnlyRealChanges) {
  // The repeated mount keeps revision 1, while another mount and getting off (npc 0) each add one.
  for (const auto& [npc, type, revision] : {std::tuple{12526, 1, 1}, {12526, 1, 1}, {12621, 2, 2}, {0, 0, 3}}) {
    Take(Ride(Other, 0, npc, {}));
    EXPECT_EQ(std::tuple(other.mountNpcId, other.mountType, other.mountRevision), std::tuple(npc, type, revision));
  }
  // The order of the cubics counts: {2, 1} after {1, 2} is a change, and so is a new agathion with
  // the same cubics.
  for (const auto& [ids, agathion, revision] :
       {std::tuple{IdList{1, 2}, 0, 1}, {{1, 2}, 0, 1}, {{2, 1}, 0, 2}, {{2, 1}, 5, 3}}) {
    Take(Cubics(Other, ids, agathion));
    EXPECT_EQ(other.cubicRevision, revision);
  }
}

TEST_F(World, DeathRevivalAndTeleportReachTheActor) {
  // A question about a door is kept apart from the ordinary ones in the lifecycle. The wolf's
  // death leaves it open; the player's own death closes it.
  Take(Confirmation({1141}, 5000, Gate));
  EXPECT_EQ(world.doorConfirmation, (DoorConfirmation{1141, Gate, 5000}));
  EXPECT_FALSE(world.lifecycle.Confirmation());
  Take(Die({Wolf}));
  EXPECT_TRUE(world.doorConfirmation);

  const DeathOptions death{Me, 0b011001, false, true};
  Take(Die(death));
  EXPECT_TRUE(me.dead && !world.doorConfirmation);
  EXPECT_EQ(*world.lifecycle.Deaths().Find(Me), death);
  // The mask has bits 0, 3 and 4 set, yet only types 0 and 3 are allowed. Types outside the range,
  // such as -1, give false.
  for (int type = -1; type <= 5; ++type) EXPECT_EQ(death.Allows(type), type == 0 || type == 3) << type;

  Take(Revive(Me));
  EXPECT_FALSE(me.dead || world.lifecycle.Deaths().Contains(Me));
  EXPECT_EQ(me.specialAction, ActorSpecialAction::Revive);
  // Boards first, to show that a teleport takes the player off the ship. Otherwise the deck would
  // go on deciding his position.
  Take(GetOnVehicle(Me, Ship, {}));
  Take(Teleport(Me, {4, 5, 6}, 77));
  EXPECT_EQ(std::tuple(me.position, me.destination, me.heading, me.passenger.has_value()),
            std::tuple(P{4, 5, 6}, P{4, 5, 6}, 77, false));
}

TEST_F(World, ItemsLieOnTheGroundUntilTheyArePickedUp) {
  // The quantity of five billion does not fit in 32 bits, so it would come back changed if it were
  // cut short anywhere.
  const GroundItem lying{700, 57, 0, 3, 5'000'000'000, true, false, {1, 2, 3}},
      dropped{701, 2, Wolf, 4, 1, false, true};
  Take(ItemOnGround(lying));
  Take(ItemOnGround(dropped));
  EXPECT_EQ(world.lifecycle.Drops(), (OrderedMap<std::int32_t, GroundItem>{{700, lying}, {701, dropped}}));
  // Whoever sits takes the item without the special action of picking up; the player, who stands,
  // shows it. The item disappears in both cases.
  Take(WaitType(Other, Posture::Sit, {}));
  Take(PickUp(Other, 700, {}));
  Take(PickUp(Me, 701, {}));
  EXPECT_TRUE(world.lifecycle.Drops().empty());
  EXPECT_EQ(other.specialAction, ActorSpecialAction::None);
  EXPECT_EQ(me.specialAction, ActorSpecialAction::PickUp);
}

TEST_F(World, DismissingAnOldQuestionKeepsTheNewOne) {
  const orvessa::SystemMessage message{1510, {{.text = "Аэлин"}}};
  Take(Confirmation({1139}, 0, 0));
  // Keeps the first question while the second replaces it, as a caller does who answers late.
  // Dismissing it must compare the two and leave the newer one, with revision 2, open.
  const auto old = world.lifecycle.Confirmation();
  Take(Confirmation(message, 30000, Other));
  world.lifecycle.DismissConfirmation(old);
  const auto open = world.lifecycle.Confirmation();
  ASSERT_TRUE(open);
  EXPECT_EQ(std::tuple(open->message, open->milliseconds, open->requesterId, open->revision),
            std::tuple(message, 30000, Other, 2));
  world.lifecycle.DismissConfirmation(open);
  EXPECT_FALSE(world.lifecycle.Confirmation());
}

TEST_F(World, ADoorCountsItsOpeningsAndClosings) {
  DoorPacket door{.objectId = Gate, .permanentId = 24, .meshIndex = 2, .closed = true, .enemy = true};
  Take(StaticObject(door), 1);
  // Repeats the closed state. The last two values of DoorState are the time of the last change and
  // the number of changes, so they stay 1 and 1 here; opening the door at 3 makes them 3 and 2.
  Take(DoorStatus(door), 2);
  const WorldEntity& gate = *world.Find(Gate);
  EXPECT_EQ(gate.door, (DoorState{24, 2, 0, 1, true, true, true, true, false, 1, 1}));
  EXPECT_TRUE(gate.attackable && !gate.dead);
  door.closed = false, door.maxHp = 1000, door.damageGrade = 6;
  Take(DoorStatus(door), 3);
  EXPECT_EQ(gate.door, (DoorState{24, 2, 6, 1, true, false, true, true, false, 3, 2}));
  EXPECT_TRUE(gate.dead);
  // Binding the gate to another permanent id forgets everything known about the former door, down
  // to its revision.
  Take(DoorBinding(Gate, 25));
  EXPECT_EQ(gate.door, DoorState{25});
}

TEST_F(World, WrongEventsAreRefusedByName) {
  // Each packet is wrong in one respect. With overwrites a value at an offset, counted from the
  // end if it is negative. Packets for the unknown actor 9 are checked just as strictly as others.
  Refuses({
      {{}, "Empty actor packet"},
      {StopMove(0, {}, 0), "Invalid movement object"},
      {Longer(StopMove(Me, {}, 0)), "Unexpected trailing bytes"},
      {MoveToTarget(Me, Wolf, -1, {}, {}), "Invalid movement target/range"},
      {With<Byte>(ValidateLocation(Me, {}, 0), -1, 0), "ValidateLocation heading marker"},
      {With(StopRotation(Me, 0, 0), -4, 1), "StopRotation reserved field"},
      {SocialAction(Me, -1), "SocialAction fields"},
      {With(SocialAction(Me, 2122), -4, 1), "Level-up event"},
      {WaitType(9, 4, {}), "ChangeWaitType fields"},
      {With<Byte>(Relation(me), 1, 1), "RelationChanged update mask"},
      {With<Byte>(Relation(me), -1, 3), "RelationChanged fields"},
      {Title(0, ""), "Actor action identity"},
      {ChairSit(Me, 0), "ChairSit static identity"},
      {FlyToLocation(Me, {}, {}, 4), "FlyToLocation fields"},
      {With(Ride(Me, 1, 0, {}), 5, 1), "Ride fields"},
      {Dice(Me, 1, 7, {}), "Dice fields"},
      {Cubics(9, {1, 2, 1}, 0), "Duplicate cubic"},
      {Cubics(Me, {}, -1), "Agathion identity"},
      {InventoryWeight(Me, -1, 0), "ExUserInfoInvenWeight fields"},
      {ItemOnGround({700, 57}), "Invalid ground quantity"},
      {With<Byte>(ItemOnGround({700, 57, 0, 0, 1}), -2, 1), "?Unsupported ground special abilities"},
      {With(Teleport(Me, {}, 0), 17, 2), "Invalid teleport mode/reserved field"},
      {Confirmation({5, {{SystemMessageArgument::Castle}}}, 0, 0), "?Unsupported confirmation argument"},
      {Confirmation({1140, {{}}}, 0, 0), "Door confirmation parameters"},
      {StaticObject({.objectId = Gate, .permanentId = 1, .damageGrade = 7}), "Door fields"},
      {VehicleRunState(Ship, 3), "Vehicle state"},
      {GetOnVehicle(Me, 0, {}), "Passenger fields"},
  });
}

TEST_F(World, AShipCarriesItsPassengers) {
  Take(VehicleInfo(Ship, {1000, 0, 0}, 49152), 0);  // the deck's axes are the world's
  Take(GetOnVehicle(Me, Ship, {10, 20, 5}), 0);
  EXPECT_EQ(me.position, (P{1010, 20, 5}));
  Take(VehicleDeparture(Ship, 100, 0, {1500, 0, 0}), 0);  // east: the deck's X points north
  // After 2.5 seconds at 100 the ship is at x = 1250. Turned east, it maps the deck's (10, 20) to
  // (-20, 10), which puts the passenger at (1230, 10).
  world.AdvancePassengers(2.5);
  EXPECT_EQ(me.position, (P{1230, 10, 5}));
  EXPECT_EQ(world.Vehicles().Find(Ship)->ToLocal(me.position, 2.5), (P{10, 20, 5}));

  Take(MoveOnDeck(Me, Ship, {360, 20, 5}, {10, 20, 5}), 10);  // at 175 a second
  // Puts him back to the start of his walk without stopping it. The 350 units at 175 a second now
  // take from 11 to 13: at 12 he is at 10 + 175 = 185 on the deck, and at 13 he arrives at 360.
  Take(PositionOnDeck(Me, Ship, {10, 20, 5}, 3), 11);         // he has not come as far as his client thought
  world.AdvancePassengers(12);
  EXPECT_EQ(std::pair(me.position, me.moving), std::pair(P{1480, 185, 5}, true));
  world.AdvancePassengers(13);
  EXPECT_EQ(std::pair(me.position, me.moving), std::pair(P{1480, 360, 5}, false));

  // Getting off a ship that he is not on changes nothing.
  Take(GetOffVehicle(Me, Ship + 1, {}));
  EXPECT_TRUE(me.passenger);
  Take(GetOffVehicle(Me, Ship, {7, 7, 7}));
  world.AdvancePassengers(14);
  EXPECT_EQ(me.position, (P{7, 7, 7}));
}

TEST_F(World, ASunkenShipSetsDownOnlyThoseWhoAreStillOnIt) {
  Take(VehicleInfo(Ship, {1000, 0, 0}, 49152));
  Take(VehicleInfo(Ship + 1, {2000, 0, 0}, 49152));
  Take(GetOnVehicle(Me, Ship, {1, 0, 0}));
  Take(GetOnVehicle(Other, Ship, {2, 0, 0}));
  // After so many changes the index of riders is rebuilt.
  for (int vehicle = 10000; vehicle < 15000; ++vehicle) Take(GetOnVehicle(Wolf, vehicle, {}));
  // Other changes ships before the first one sinks, so deleting it must set down only the player,
  // at 1000 + 1, and leave Other at 2000 + 3.
  Take(GetOnVehicle(Other, Ship + 1, {3, 0, 0}));
  Take(DeleteObject(Ship));
  EXPECT_EQ(std::tuple(me.passenger.has_value(), me.position, me.destination),
            std::tuple(false, P{1001, 0, 0}, P{1001, 0, 0}));
  EXPECT_EQ(std::pair(other.passenger.value().vehicleId, other.position), std::pair(Ship + 1, P{2003, 0, 0}));

  // Together with the second ship, which is still there, these 255 make 256 vehicles, and one more
  // is refused.
  for (int id = 1000; id < 1255; ++id) Take(VehicleInfo(id, {}, 0));
  Refuses({{VehicleInfo(2000, {}, 0), "Vehicle limit"}});
}

TEST_F(World, APassengerBeyondTheCoordinatesIsRefusedWithItsPacket) {
  constexpr std::int32_t Far = std::numeric_limits<std::int32_t>::max();
  // The ship's height of 1 is enough to push a passenger at the largest deck height over the limit
  // of 32 bits.
  Take(VehicleInfo(Ship, {0, 0, 1}, 0));
  EXPECT_THROW(world.Apply(GetOnVehicle(Me, Ship, {0, 0, Far}), 1), OverflowError);
  EXPECT_FALSE(me.passenger);
  Take(GetOnVehicle(Me, Ship, {0, 0, 1}));
  EXPECT_THROW(world.Apply(MoveOnDeck(Me, Ship, {0, 0, Far}, {}), 1), OverflowError);
  // The ship itself would stay within the range, but the passenger stands 1 above it and would
  // not.
  EXPECT_THROW(world.Apply(VehicleDeparture(Ship, Far, 0, {0, 0, Far}), 1), OverflowError);
  // Long enough for any accepted journey to show. He is still at 1 + 1 = 2, so neither refused
  // movement has left a trace.
  world.AdvancePassengers(1e6);
  EXPECT_EQ(me.position, (P{0, 0, 2}));
}

TEST(Extensions, AForecastIsTakenWholeOrNotAtAll) {
  WeatherTimeline timeline;
  const Bytes packet = Weather(Forecast());
  // A head of 33 bytes, whose last one counts the segments, and two segments of 16. Offsets 37 and
  // 39 below therefore lie in the first segment.
  EXPECT_EQ(packet.size(), 33 + 2 * 16);
  EXPECT_FALSE(WeatherProtocol::TryRead(With<Byte>(packet, 3, 2), timeline));
  ASSERT_TRUE(WeatherProtocol::TryRead(packet, timeline));
  EXPECT_EQ(timeline, Forecast());
  ExpectRefusals([&](ByteSpan p) { WeatherProtocol::TryRead(p, timeline); },
                 {{With(packet, 20, 1.01f), "Weather winter out of range"},
                  {With(packet, 28, -1.0f), "Weather snowfall out of range"},
                  {With<Byte>(packet, 32, 65), "Too many weather segments"},
                  {With<Byte>(packet, 37, 31), "Weather segments not contiguous"},
                  {With<Byte>(packet, 39, 9), "Bad weather segment"}});
}

TEST(Extensions, ARouteHasOneTo256Points) {
  MoveRoute route;
  ASSERT_TRUE(MoveRouteProtocol::TryRead(Route({1, 2, 3}, std::vector(256, P{4, 5, 6})), route));
  EXPECT_EQ(std::tuple(route.goal, route.count, route.points[255]), std::tuple(P{1, 2, 3}, 256, P{4, 5, 6}));
  // The kind of packet is checked before the number of points: this route is empty too, yet it
  // gives false instead of the exception below.
  EXPECT_FALSE(MoveRouteProtocol::TryRead(With<Byte>(Route({}, {}), 3, 2), route));
  ExpectRefusals(
      [&](ByteSpan p) { MoveRouteProtocol::TryRead(p, route); },
      {{Route({}, {}), "Bad move route point count"}, {Route({}, std::vector<P>(257)), "Bad move route point count"}});
}

TEST(Extensions, TheCompassCountsOnlyNewZones) {
  CompassZoneStore compass;
  // The longer packet is taken without an error but ignored, so the code stays 11. The repeated
  // zone does not raise the revision.
  for (const Bytes& packet : {CompassZone(11), CompassZone(11), Longer(CompassZone(14))})
    EXPECT_TRUE(compass.Apply(packet));
  EXPECT_EQ(compass.Code(), 11);
  EXPECT_EQ(compass.Revision(), 1);
}

}  // namespace
}  // namespace orvessa
