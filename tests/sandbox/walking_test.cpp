/*
 * Drives a whole sandbox through a connected client: each test brings a player into the world,
 * then mixes console commands with the requests a client sends. Positions, targets and settings
 * are read back from the player's own stores, so the checks see what the client has been told and
 * not the server's inner state. For that reason CatchUp is awaited between a command and a check
 * that depends on it, while LiveUntil lets the world run until a condition holds. Where something
 * must not happen, a deadline on stage.clock ends the wait.
 */
#include "sample_game/cast.h"
#include "sample_game/footing.h"
#include "sample_game/items.h"
#include "sample_game/skills.h"
#include "sample_game/terrain.h"
#include "sandbox_stage.h"
#include "session/senders/action_senders.h"
#include "session/senders/automation_senders.h"
#include "session/senders/inventory_senders.h"
#include "session/senders/movement_senders.h"
#include "session/senders/world_senders.h"

namespace orvessa {
namespace {

TEST(SandboxWalking, ASkillForAPlaceIsCastWhereverOneCanComeNearIt) {
  // The quay case starts at y 149990 and aims at y 150100 + range, which is range + 110 away, so
  // the cast cannot begin where he stands and he has to come nearer first.
  const int range = sample::FindSkill(sample::skill::GroundFire)->range;
  const struct {
    const char *way, *from;
    WorldPosition place;
  } cases[] = {{"round a lamp post", "82100 147800", {83000, 147800, -3470}},
               {"off the quay", "83020 149990", {83020, 150100 + range, sample::WaterLevel}}};
  for (const auto& [way, from, place] : cases) {
    SCOPED_TRACE(way);
    SandboxStage stage(SandboxRoad::Direct, {.inhabitants = 0});
    stage.ReachWorld();
    stage.servers.RunCommand(Concat("teleport ", from));
    Await(stage.player.CatchUp());
    // Mana is read before the request. The wait below is the only check here: mana under this
    // value shows that the skill was really cast, whatever way he took to get near.
    const double mp = stage.player.Self().mp;
    senders::CastSkillAtGround(stage.player.Session(), sample::skill::GroundFire, place, false, false).Ignore();
    stage.LiveUntil([&] { return stage.player.Self().mp < mp; });
  }
}

TEST(SandboxWalking, NobodyIsSentIntoAHouse) {
  SandboxStage stage(SandboxRoad::Direct, {.inhabitants = 0});
  stage.ReachWorld();
  int houses = 0;
  // Tries ten points, x 80000 to 83600, along one line. A point that is not blocked is skipped,
  // because a teleport to it would prove nothing.
  for (int x = 80000; x < 84000; x += 400) {
    const int y = 148600;
    if (!sample::IsBlocked(x, y, sample::GroundZ(x, y))) continue;
    ++houses;
    stage.servers.RunCommand(Concat("teleport ", x, ' ', y));
    Await(stage.player.CatchUp());
    // This is where he ended up, which may differ from the x and y that were asked for.
    const WorldPosition& at = stage.player.Self().position;
    EXPECT_FALSE(sample::IsBlocked(at.x, at.y, at.z)) << x << ' ' << y;
  }
  // Without this the test would also pass if the line crossed no house and no teleport was tried.
  EXPECT_GT(houses, 0);
}

TEST(SandboxWalking, WhoHuntsOnTheQuayStaysThere) {
  constexpr int Attack = 2;
  SandboxStage stage;
  stage.ReachWorld();
  stage.servers.RunCommand("teleport quay");
  // The attack has to be registered for there to be a hunt at all: with pickup alone he takes no
  // target, as a later test shows.
  senders::RegisterAutoHuntAction(stage.player.Session(), 0, Attack, true).Ignore();
  senders::SetAutoPlay(stage.player.Session(), {.active = true, .pickup = true}).Ignore();
  Await(stage.player.CatchUp());
  // Read only after CatchUp, so that it is the height of the quay and not of the place he came
  // from.
  const int quay = stage.player.Self().position.z;
  // Ten minutes on the stage's clock. The wait ends early as soon as his height changes, so a fall
  // from the quay shows at once.
  const double end = stage.clock.Now() + 600;
  stage.LiveUntil([&] { return stage.clock.Now() > end || stage.player.Self().position.z != quay; });
  EXPECT_EQ(stage.player.Self().position.z, quay);
  // Keeps a player who merely stood still for the whole time from passing.
  EXPECT_GT(stage.log.Count("Мирта hits"), 20);
}

TEST(SandboxWalking, WhoSitsGetsUpToHuntOnceHeHasSomethingToHuntWith) {
  constexpr int Attack = 2;
  SandboxStage stage(SandboxRoad::Direct, {.inhabitants = 0});
  stage.ReachWorld();
  stage.servers.RunCommand("sit");
  // Asks for the hunt and returns what the client's store says afterwards, so a request that the
  // server turns down gives false.
  const auto hunts = [&] {
    senders::SetAutoPlay(stage.player.Session(), {.active = true}).Ignore();
    Await(stage.player.CatchUp());
    return stage.player.Stores().automation.Settings().active;
  };
  // Nothing is registered yet, so the request is refused and must not make him stand up either.
  EXPECT_FALSE(hunts());
  EXPECT_TRUE(stage.player.Self().sitting);
  senders::RegisterAutoHuntAction(stage.player.Session(), 0, Attack, true).Ignore();
  EXPECT_TRUE(hunts());
  EXPECT_FALSE(stage.player.Self().sitting);
}

TEST(SandboxWalking, WhoHasNothingToFightWithOnlyCollects) {
  SandboxStage stage;
  stage.ReachWorld();
  stage.servers.RunCommand("teleport quay");
  senders::SetAutoPlay(stage.player.Session(), {.active = true, .pickup = true}).Ignore();
  // That no target is taken can only be seen after some time, so he gets three seconds in which he
  // could have chosen one.
  const double end = stage.clock.Now() + 3;
  stage.LiveUntil([&] { return stage.clock.Now() > end; });
  EXPECT_TRUE(stage.player.Stores().automation.Settings().active);
  EXPECT_EQ(stage.player.Stores().TargetId(), 0);

  // A beast that he has chosen before does not keep him from it.
  const auto& world = stage.player.Stores().world;
  // What cannot be attacked counts as infinitely far away, so min_element finds the nearest beast
  // as long as one is in sight.
  const auto distance = [&](const auto& entry) {
    return entry.second->attackable ? HorizontalDistance(entry.second->position, stage.player.Self().position)
                                    : INFINITY;
  };
  const int beast = std::ranges::min_element(world.Entities(), {}, distance)->first;
  senders::SelectTargetOnly(stage.player.Session(), beast).Ignore();
  stage.servers.RunCommand(Concat("drop ", int(sample::item::FishingRod)));
  Await(stage.player.CatchUp());
  // Makes sure that the beast is still his target while the thing lies there; otherwise the
  // collecting below would not show what is meant.
  ASSERT_EQ(stage.player.Stores().TargetId(), beast);
  stage.LiveUntil([&] { return world.lifecycle.Drops().empty(); });
  // The ground would also be empty if the thing had simply vanished, so it must be found in his
  // bag, and only once.
  EXPECT_EQ(std::ranges::count(*stage.player.Stores().inventorySkills.Items(), int(sample::item::FishingRod),
                               [](const auto& entry) { return entry.second->itemId; }),
            1);
}

TEST(SandboxWalking, WhoCollectsLeavesWhatHeHasThrownAwayUntilHePicksItUpHimself) {
  SandboxStage stage(SandboxRoad::Direct, {.inhabitants = 0});
  stage.ReachWorld();
  GameSession& session = stage.player.Session();
  const auto& drops = stage.player.Stores().world.lifecycle.Drops();
  const auto& bag = stage.player.Stores().inventorySkills;
  // A copy, so that its count stays the one from before the drop. With more than two in the stack,
  // throwing away two leaves the rest under the same object id, and FindItem below still finds it.
  const InventoryItem stack = *std::ranges::find_if(*bag.Items(), [](const auto& entry) {
                                 return entry.second->count > 2 && !entry.second->equipped;
                               })->second;
  senders::DropInventoryItem(session, stack, 2, stage.player.Self().position).Ignore();
  // The first drop has to be on the ground before the second is made, or drops.begin() could be
  // the wrong one.
  stage.LiveUntil([&] { return drops.size() == 1; });
  const GroundItem thrown = drops.begin()->second;
  // This one does not come out of his bag, so he is expected to collect it while the thrown one
  // stays.
  stage.servers.RunCommand(Concat("drop ", int(sample::item::FishingRod)));
  stage.LiveUntil([&] { return drops.size() == 2; });

  senders::SetAutoPlay(session, {.active = true, .pickup = true}).Ignore();
  const double end = stage.clock.Now() + 10;
  stage.LiveUntil([&] { return stage.clock.Now() > end; });
  // One drop is left and it is the thrown one, so collecting did work and passed over just that.
  ASSERT_TRUE(drops.size() == 1 && drops.Contains(thrown.objectId));
  EXPECT_EQ(bag.FindItem(stack.objectId)->count, stack.count - 2);

  // An explicit request is not held back. A stack of 5 has gone to 3 and is 5 again after this.
  senders::PickUp(session, thrown, stage.player.Self().position).Ignore();
  stage.LiveUntil([&] { return drops.empty(); });
  EXPECT_EQ(bag.FindItem(stack.objectId)->count, stack.count);
}

TEST(SandboxWalking, WhoHuntsHasTimeToTalkToSomebody) {
  constexpr int Attack = 2;
  SandboxStage stage;
  stage.ReachWorld();
  stage.servers.RunCommand("teleport quay");
  senders::RegisterAutoHuntAction(stage.player.Session(), 0, Attack, true).Ignore();
  senders::SetAutoPlay(stage.player.Session(), {.active = true}).Ignore();
  // False both when he has no target and when the target is somebody who cannot be attacked.
  const auto facesBeast = [&] {
    const WorldEntity* target = stage.player.Stores().world.Find(stage.player.Stores().TargetId());
    return target && target->attackable;
  };
  stage.LiveUntil(facesBeast);
  stage.servers.RunCommand("target Корт");
  Await(stage.player.CatchUp());
  // For three seconds the hunt must leave him his chosen partner. The wait stops early if a beast
  // takes that place, and the check after it then fails.
  const double end = stage.clock.Now() + 3;
  stage.LiveUntil([&] { return facesBeast() || stage.clock.Now() > end; });
  EXPECT_FALSE(facesBeast());
  // The pause is not the end of the hunt: later he turns to a beast again by himself.
  stage.LiveUntil(facesBeast);

  stage.servers.RunCommand("target Мирта");
  Await(stage.player.CatchUp());
  ASSERT_FALSE(facesBeast());
  // The same three seconds, now with the opposite outcome: choosing himself earns no pause, so a
  // beast must be his target before they are over.
  const double soon = stage.clock.Now() + 3;
  stage.LiveUntil([&] { return facesBeast() || stage.clock.Now() > soon; });
  EXPECT_TRUE(facesBeast()) << "he has only chosen himself";
}

TEST(SandboxWalking, ABeastSwimsInTheWaterAndStandsNeitherOnItNorUnderIt) {
  SandboxStage stage(SandboxRoad::Direct, {.inhabitants = 0});
  stage.ReachWorld();
  // Looks the swimmer up anew on each call, because the pet is replaced halfway through. The
  // pointer belongs to the world store, and null means that no NPC is in the water.
  const auto swimmer = [&]() -> const WorldEntity* {
    for (const auto& [id, actor] : stage.player.Stores().world.Entities()) {
      if (actor->isNpc && actor->movementMedium == WorldEntity::WaterMedium) return actor.get();
    }
    return nullptr;
  };
  stage.servers.RunCommand("teleport 83020 149990");
  stage.servers.RunCommand("pet");
  stage.servers.RunCommand("walk 83020 150400");
  // Waits for a destination well beyond the quay's edge, since the first steps of the walk may
  // still be on land.
  stage.LiveUntil([&] { return swimmer() && swimmer()->destination.y > 150200; });
  EXPECT_LT(swimmer()->destination.z, sample::WaterLevel - 5);

  // The old pet goes first and the new one is called only after the teleport, so its depth comes
  // from being called in the water and not from having walked in.
  stage.servers.RunCommand("pet 0");
  stage.servers.RunCommand("teleport 83020 150400");
  stage.servers.RunCommand("pet");
  Await(stage.player.CatchUp());
  ASSERT_TRUE(swimmer()) << "one that is called into the water";
  EXPECT_LT(swimmer()->position.z, sample::WaterLevel - 5);
}

TEST(SandboxWalking, WhoGetsOffAFlyingMountSwimsOrStandsAsThePlaceHasIt) {
  SandboxStage stage(SandboxRoad::Direct, {.inhabitants = 0});
  stage.ReachWorld();
  // He is moved while still in the saddle and gets off there, so the medium has to be settled at
  // the dismount: water at sea, 0 on the quay.
  for (const auto& [place, medium] : {std::pair("83020 150400", WorldEntity::WaterMedium), {"quay", 0}}) {
    stage.servers.RunCommand(Concat("ride ", sample::npcs::GreatGull));
    stage.servers.RunCommand(Concat("teleport ", place));
    stage.servers.RunCommand("dismount");
    Await(stage.player.CatchUp());
    EXPECT_EQ(stage.player.Self().movementMedium, medium) << place;
  }
}

TEST(SandboxWalking, WhoLetsGoOfTheStickDoesNotTurnRound) {
  SandboxStage stage(SandboxRoad::Direct, {.inhabitants = 0});
  stage.ReachWorld();
  const WorldPosition from = stage.player.Self().position, to{from.x, from.y + 800, from.z};
  senders::Move(stage.player.Session(), to, from).Ignore();
  stage.LiveUntil([&] { return stage.player.Self().moving; });
  const int heading = stage.player.Self().heading;
  stage.clock.Advance(1);
  // The client shows him only 20 units along when he lets go. If the server already has him
  // further on, walking back to this spot would turn him round, and the heading must not show
  // that.
  const WorldPosition shown{from.x, from.y + 20, from.z};
  // A move whose target equals its origin is how the client says that he stops.
  senders::Move(stage.player.Session(), shown, shown).Ignore();
  stage.LiveUntil([&] { return !stage.player.Self().moving; });
  EXPECT_EQ(stage.player.Self().heading, heading);
  EXPECT_EQ(stage.player.Self().position, shown);
}

// The player walks from the pier onto the waiting ferry.
struct BoardingStage : SandboxStage {
  // The ferry is made to wait before he comes to the pier, and the pier is read after CatchUp. The
  // walk is sent last and not waited for, so each test chooses its own moment on the way aboard.
  BoardingStage() : SandboxStage(SandboxRoad::Direct, {.inhabitants = 0}) {
    ReachWorld();
    servers.RunCommand("ferry wait");
    servers.RunCommand("teleport 82550 151100 -3680");
    Await(player.CatchUp());
    pier = player.Self().position;
    senders::Move(player.Session(), {pier.x + 300, pier.y, sample::WaterLevel}, pier).Ignore();
  }

  WorldPosition pier;
};

// The ferry takes him aboard before his client has heard of it.
TEST(SandboxWalking, WhoLetsGoOfTheStickAsHeStepsAboardStaysAboard) {
  BoardingStage stage;
  stage.LiveUntil([&] { return stage.player.Self().passenger.has_value(); });
  // A spot in world coordinates, 50 units from the pier, sent as an ordinary move although he is
  // already a passenger.
  const WorldPosition shown{stage.pier.x + 50, stage.pier.y, stage.pier.z};
  senders::Move(stage.player.Session(), shown, shown).Ignore();
  const auto live = [&](double seconds) {
    // The end is worked out once, when the inner lambda is made, and not at each check; otherwise
    // it would keep moving away.
    stage.LiveUntil([&, end = stage.clock.Now() + seconds] { return stage.clock.Now() > end; });
  };
  live(3);
  ASSERT_TRUE(stage.player.Self().passenger);
  const int ferry = stage.player.Self().passenger->vehicleId;
  // Places on deck are relative to the ferry, unlike the pier's coordinates.
  const WorldPosition middle{0, -100, 0};
  senders::MoveInVehicle(stage.player.Session(), ferry, middle, stage.player.Self().passenger->destination).Ignore();
  live(3);
  ASSERT_TRUE(stage.player.Self().passenger);
  EXPECT_EQ(stage.player.Self().passenger->destination, middle) << "he walks on the deck";
}

TEST(SandboxWalking, WhoLetsGoOfTheStickOnDeckDoesNotTurnRound) {
  BoardingStage stage;
  // A reference, so the later checks see each new state without asking again.
  const std::optional<PassengerState>& aboard = stage.player.Self().passenger;
  stage.LiveUntil([&] { return aboard && !aboard->IsMoving(stage.clock.Now()); });

  // He heads 400 units towards the bow, and the client shows him 20 units along when he lets go.
  const WorldPosition from = aboard->destination, bow{from.x, from.y - 400, 0}, shown{from.x, from.y - 20, 0};
  senders::MoveInVehicle(stage.player.Session(), aboard->vehicleId, bow, from).Ignore();
  Await(stage.player.CatchUp());
  ASSERT_EQ(aboard->destination, bow);
  const int heading = aboard->heading;
  stage.clock.Advance(1);
  senders::MoveInVehicle(stage.player.Session(), aboard->vehicleId, shown, shown).Ignore();
  Await(stage.player.CatchUp());
  EXPECT_EQ(aboard->heading, heading);
  EXPECT_EQ(aboard->origin, aboard->destination);
  // Unlike on land he is not set down where the client shows him. With from.y at 0, shown.y is -20
  // and he must stop below that, further along his way.
  EXPECT_LT(aboard->destination.y, shown.y);
}

TEST(SandboxWalking, WhoLetsGoOfTheStickInTheAirDoesNotStayThere) {
  for (const bool hasFallen : {false, true}) {  // when the server hears of it
    SandboxStage stage(SandboxRoad::Direct, {.inhabitants = 0});
    stage.ReachWorld();
    stage.servers.RunCommand("teleport 82500 150700 -3680");
    Await(stage.player.CatchUp());
    const WorldEntity& self = stage.player.Self();
    const WorldPosition pier = self.position;
    senders::Move(stage.player.Session(), {pier.x - 300, pier.y, sample::WaterLevel}, pier).Ignore();
    Await(stage.player.CatchUp());
    // Halfway along the fall: with a drop of 100 this spot hangs 50 above its end, where nobody
    // can stand.
    const WorldPosition to = self.destination, shown{(pier.x + to.x) / 2, pier.y, (pier.z + to.z) / 2};
    // The way must really lead down, or there would be no air to stop in.
    ASSERT_LT(to.z, pier.z - 50);
    // Without this half second the stop reaches the server before he has left the pier, and he
    // stays at its height. With it he is already falling and must end up swimming.
    if (hasFallen) stage.clock.Advance(0.5);
    senders::Move(stage.player.Session(), shown, shown).Ignore();
    Await(stage.player.CatchUp());
    // Four seconds let a fall that has begun come to its end.
    stage.LiveUntil([&, end = stage.clock.Now() + 4] { return stage.clock.Now() > end; });
    EXPECT_EQ(self.position.z, hasFallen ? sample::WaterLevel : pier.z);
    EXPECT_EQ(self.movementMedium, hasFallen ? WorldEntity::WaterMedium : 0);
  }
}

}  // namespace
}  // namespace orvessa
