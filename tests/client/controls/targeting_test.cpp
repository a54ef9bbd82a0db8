/*
 * Tests how a target is found, chosen, attacked and dropped, and how a skill is aimed at the
 * ground. The fixture places actors around the player by handing the client packets, and mutes the
 * server's answer to a choice, so that a test decides when Confirm or a refusal arrives. Between
 * the two a choice is pending, and many of the tests turn on what is allowed meanwhile. Reading
 * Sent empties it, so each check sees what was sent since the last one.
 */
#include "controls/control_features.h"
#include "controls/targeting/nearby_target_selection.h"
#include "engine/render/camera.h"
#include "hud/actions/basic_actions.h"
#include "hud/hud_features.h"
#include "sandbox/packets/actor_packets.h"
#include "sandbox/packets/combat_packets.h"
#include "sandbox/world/population.h"
#include "state/combat/combat_skill_cooldowns.h"
#include "support/client/window_rig.h"
#include "world/camera/game_camera.h"

namespace orvessa {
namespace {

using support::Wire;
using testing::ElementsAre;
using testing::IsEmpty;
using testing::SizeIs;
using testing::StartsWith;

constexpr const char *Action = "1F", *SelectOnly = "D0 FE00", *Attack = "01", *Move = "0F";
// In a packet these ids are little-endian: 0x101 appears as 01010000 and 0x102 as 02010000.
constexpr int First = 0x101, Second = 0x102;
constexpr KnownSkill Fire{.id = 7008, .level = 1};

// The test creates the actors itself, and answers the choice of a target in the server's place.
struct Targeting : testing::Test, WindowRig {
  Targeting() {
    // A static setting, so it is given a definite value here; otherwise a target chosen
    // automatically could mix with those of the test.
    CombatInteraction::AutoTargetNext.Set(false);
    Mute(Action);
  }

  const WorldEntity& Own() const { return *client.stores.world.Player(); }
  // Takes offsets from the player in server units. Returns once the actor has a figure in the
  // world, because tapping and ranking work on figures.
  void Put(sandbox::Actor actor, int id, int east, int south) {
    actor.body.objectId = id;
    actor.body.position = {Own().position.x + east, Own().position.y + south, Own().position.z};
    Receive(sandbox::InfoPacket(actor));
    Until([&] {
      clock.Advance(0.05);
      return features.actors.Avatar(id) != nullptr;
    });
  }
  void PutNpc(int kind, int id, int east, int south = 0) {
    // The square is a mere placeholder for the home: Put overwrites the position.
    Put(sandbox::Npc(id, *sample::FindNpc(kind), {sample::places::Square}), id, east, south);
  }
  void PutWolf(int id, int east, int south = 0) { PutNpc(sample::npcs::Wolf, id, east, south); }
  // Plays the server's answer that the choice of this actor stands.
  void Confirm(int id) { Receive(packets::OwnTarget(id, 0)); }
  void Kill(int id) { Receive(packets::Die({.objectId = id})); }
  Vec2 OnScreen(int id) const {
    // Aims slightly above the feet, at the body and not at the ground under it.
    return features.view.Orbit().View().ToScreen(features.actors.Avatar(id)->Position() + Vec3(0, 0.2f, 0));
  }

  CombatInteraction& combat = features.controls->combat;
  GroundAim& aim = features.controls->aim;
};

TEST_F(Targeting, TheNearbyAreRankedByDistanceAndViewAndTheNextTargetGoesRound) {
  PutWolf(3001, -140);
  PutWolf(3002, -200);
  PutWolf(3003, 500);
  PutWolf(3004, 0, 310);
  PutWolf(3005, 850);
  PutWolf(3006, 1250);
  PutNpc(sample::npcs::Guard, 3007, 150);
  NearbyTargetSelection nearby;
  const auto ranked = [&] {
    // East is -x in the engine, while it is +x in server units.
    nearby.Select(client.stores.world, features.actors, /*east*/ {-1, 0, 0});
    std::vector<int> ids;
    for (int rank = 0; rank < nearby.Count(); ++rank) ids.push_back(nearby.IdAt(rank));
    return ids;
  };
  // Distance alone does not decide: 3003, 500 ahead, comes before 3002, 200 behind. The guard is
  // absent though he stands near, and the list ends after four, which is why 3005 turns up only
  // when 3001 dies.
  EXPECT_THAT(ranked(), ElementsAre(3001, 3003, 3002, 3004));
  Kill(3001);
  EXPECT_THAT(ranked(), ElementsAre(3003, 3002, 3004, 3005));

  // Starts from 0, that is, without a target.
  std::vector<int> round{0};
  const auto inSight = [](int id) { return id != 3004; };
  while (round.size() < 5)
    round.push_back(CombatTargeting::Next(client.stores.world, features.actors, round.back(), inSight));
  // Here distance alone gives the order: 200, 500, 850, and round again. 3004 is out of sight, and
  // 3006, at 1250, is too far to take part.
  EXPECT_THAT(round, ElementsAre(0, 3002, 3003, 3005, 3002));
}

TEST_F(Targeting, ATapChoosesALivingActorAtOnceAndACorpseTheThirdTime) {
  PutWolf(First, 200);
  Play("face 0 20");
  combat.Tap(OnScreen(First));
  EXPECT_THAT(Sent(), ElementsAre(StartsWith(Wire("1F 01010000"))));
  // Refuses the choice, so that nothing is pending when the taps on the corpse begin.
  Receive(packets::ActionFailed());

  Kill(First);
  // A living actor is taken at the first tap, but a corpse ignores two and is chosen by the third.
  for (const bool third : {false, false, true}) {
    combat.Tap(OnScreen(First));
    EXPECT_EQ(combat.Selecting(), third);
  }
}

TEST_F(Targeting, ATapPassesThoseInTheFog) {
  constexpr float ClearAir = 100, Fog = 2;
  sandbox::Actor noFigure = sandbox::Npc(First, *sample::FindNpc(sample::npcs::Wolf), {sample::places::Square});
  // Changes the template so that the pass also covers an actor without an ordinary figure.
  noFigure.body.templateId = 1;
  Play("face 0 20");
  for (int id = First; const sandbox::Actor& actor : {sandbox::CrowdMember(0), noFigure}) {
    // The round before ended in fog, so the view is cleared before the next actor is placed.
    features.view.Orbit().View().farPlane = ClearAir;
    Put(actor, id, 3000, 0);
    for (const auto& [sight, picked] : {std::pair(ClearAir, id), {Fog, 0}}) {
      features.view.Orbit().View().farPlane = sight;
      EXPECT_EQ(combat.ActorAt(OnScreen(id)), picked);
    }
    // Removes this actor and moves on to the next id, so the two do not cover each other.
    Receive(packets::DeleteObject(id++));
  }
}

TEST_F(Targeting, InAHeapOfCorpsesTheNearestTakesTheTaps) {
  PutWolf(First, 200);
  // Only 6 units behind the first, so a tap can meet either. All three must count for the same
  // corpse, or the third would choose nothing.
  PutWolf(Second, 206);
  Kill(First), Kill(Second);
  Play("face 0 20");
  for (const bool third : {false, false, true}) {
    combat.Tap(OnScreen(First));
    EXPECT_EQ(combat.Selecting(), third);
  }
}

TEST_F(Targeting, ARayMeetsTheVeryShapeOfTheNearestFigure) {
  Put(sandbox::CrowdMember(0), First, 200, 0);
  Put(sandbox::CrowdMember(0), Second, 300, 0);
  // An avatar may exist before its body, and the ray is tested against the body's shape.
  Until([&] {
    clock.Advance(0.05);
    return features.actors.Find(First)->body && features.actors.Find(Second)->body;
  });
  const Vec3 feet = features.actors.Avatar(First)->Position(), east{-1, 0, 0};
  // One metre west of the first, looking east: both are in line and the nearer one wins. The next
  // ray comes from beyond the second and looks back, so the order is reversed.
  EXPECT_EQ(combat.picking.PickTarget({feet + Vec3(1, 0.3f, 0), east}), First);
  EXPECT_EQ(combat.picking.PickTarget({feet + Vec3(-3, 0.3f, 0), -east}), Second);
  EXPECT_EQ(combat.picking.PickTarget({feet + Vec3(1, 0.44f, 0.09f), east}), 0) << "beside the head, within the box";
}

TEST_F(Targeting, ATapAboveASeatMissesIt) {
  const auto& entities = client.stores.world.Entities();
  const auto isSeat = [](const auto& entry) { return entry.second->door && entry.second->name == "Стул"; };
  // The seat belongs to the world and is not placed by the test. Its entity comes first and its
  // figure later, hence two waits.
  Until([&] {
    clock.Advance(0.05);
    return std::ranges::any_of(entities, isSeat);
  });
  const int seat = std::ranges::find_if(entities, isSeat)->first;
  Until([&] {
    clock.Advance(0.05);
    return features.actors.Avatar(seat) != nullptr;
  });
  const Vec3 foot = features.actors.Avatar(seat)->Position(), east{-1, 0, 0};
  EXPECT_EQ(combat.picking.PickTarget({foot + Vec3(2, 0.5f, 0), east}), seat);
  // The same ray, 0.6 higher, passes over the seat.
  EXPECT_EQ(combat.picking.PickTarget({foot + Vec3(2, 1.1f, 0), east}), 0);
}

TEST_F(Targeting, AChoiceThatIsNotAnsweredHoldsUpOthersForThreeSecondsAndSaysSo) {
  PutWolf(First, 200);
  PutWolf(Second, 300);
  combat.Select(First);
  Advance(2.9);
  // At 2.9 seconds the first choice still blocks, so this one is dropped.
  combat.Select(Second);
  EXPECT_THAT(Sent(Action), SizeIs(1));
  Advance(0.2);
  EXPECT_TRUE(Sees("Нет подтверждения выбора цели"));
  combat.Select(Second);
  // A single packet, which shows that the dropped choice was not kept and sent later.
  EXPECT_THAT(Sent(Action), ElementsAre(StartsWith(Wire("1F 02010000"))));
  Advance(2.6);
  EXPECT_FALSE(Sees("#combat-notice"));
}

TEST_F(Targeting, AHastySecondTapFollowsAPlayerOnceHeIsConfirmedButOnlyChoosesAMonster) {
  Put(sandbox::CrowdMember(0), First, 200, 0);
  PutWolf(Second, 300);
  // The number is how many requests the two quick choices cause: a second one follows the player,
  // while the wolf gets just the first.
  for (const auto& [id, requests] : {std::pair(First, 2), std::pair(Second, 1)}) {
    combat.Select(id);
    Settle();
    combat.Select(id);
    Confirm(id);
    EXPECT_THAT(Sent(Action), SizeIs(requests));
    // Answers the player's second request too, so that nothing is pending when the next round
    // begins.
    Confirm(id);
  }
}

TEST_F(Targeting, AnAttackFromTheListWaitsForTheChoiceAndIsDroppedByARefusal) {
  PutWolf(First, 80);
  combat.AttackNearbyNpc(First);
  Receive(packets::ActionFailed());
  // A confirmation that comes after the refusal must not bring the attack back to life.
  Confirm(First);
  EXPECT_THAT(Sent(Attack), IsEmpty());

  PutWolf(Second, 90);
  combat.AttackNearbyNpc(Second);
  EXPECT_THAT(Sent(Attack), IsEmpty());
  Confirm(Second);
  EXPECT_THAT(Sent(Attack), ElementsAre(StartsWith(Wire("01 02010000"))));
  EXPECT_TRUE(combat.Engaged(Second));
  // Without any further blow, the fight counts as over by now.
  Advance(8.1);
  EXPECT_FALSE(combat.Engaged(Second));
}

TEST_F(Targeting, WhileATargetIsBeingSelectedNothingIsAskedOfTheOneBefore) {
  constexpr int Trade = 3;
  Put(sandbox::CrowdMember(0), First, 100, 50);
  PutWolf(Second, 200);
  Confirm(First);
  combat.Select(Second);
  player.Wait(0.2);
  // The first target is confirmed and the second still pending, so the button must offer no attack
  // on either.
  EXPECT_TRUE(player.Get("#hud-primary-action")->HasClass("hud-attack-idle"));
  Tap("#hud-primary-action");
  features.hud->Actions().ExecuteBasicAction(Trade).Wait();
  // The tap and the trade must have been dropped, not saved up for the moment of the confirmation.
  Confirm(Second);
  EXPECT_THAT(Sent(Attack), IsEmpty());
  EXPECT_THAT(Sent("1A"), IsEmpty());
}

TEST_F(Targeting, AFriendIsAttackedOnlyByForceAndAMerchantOpensHisStore) {
  PutNpc(sample::npcs::Guard, First, 80);
  Confirm(First);
  for (const bool force : {false, true}) {
    combat.forceAttack = force;
    combat.Attack();
    // `force` serves as the expected count: none without it, one packet with it.
    EXPECT_THAT(Sent(Attack), SizeIs(force));
  }

  combat.forceAttack = false;
  int opened = 0;
  // Stands in for the opening of the store and notes whose it was.
  combat.privateStoreInteraction = [&](int id) {
    opened = id;
    return Task<>::Done();
  };
  sandbox::Actor merchant = sandbox::CrowdMember(0);
  merchant.body.operationType = StoreOperation::Sell;
  Put(merchant, Second, 200, 0);
  Confirm(Second);
  combat.Attack();
  EXPECT_EQ(opened, Second);
  EXPECT_THAT(Sent(Attack), IsEmpty());
}

TEST_F(Targeting, WhoStrikesHimBecomesHisTargetUnlessHeHasOne) {
  Mute(SelectOnly);
  PutWolf(First, 80);
  PutWolf(Second, 90);
  // Reports a hit for 1 damage by the wolf on the victim, as the server would.
  const auto bite = [&](int wolf, int victim) { Receive(packets::Attack({wolf, {}, {}, {AttackHit(victim, 1)}})); };
  bite(First, Second);
  bite(Second, Own().objectId);
  Confirm(Second);
  bite(First, Own().objectId);
  // The first bite struck someone else, and the last came when he already had a target. That
  // leaves the second wolf's.
  EXPECT_THAT(Sent(SelectOnly), ElementsAre(Wire("D0 FE00 02010000 0000")));
}

TEST_F(Targeting, AMonsterThatWasDismissedIsNotChosenAgainForThreeSeconds) {
  Mute(SelectOnly);
  PutWolf(First, 200);
  Confirm(First);
  // Switched on after the confirmation, so that the one thing left to trigger a choice is the
  // dismissal.
  CombatInteraction::AutoTargetNext.Set(true);
  combat.Clear();
  Settle();
  ASSERT_EQ(combat.TargetId(), 0);
  Advance(2);
  EXPECT_THAT(Sent(SelectOnly), IsEmpty());
  // 3.1 seconds after the dismissal the wolf may be chosen again, and it is.
  Advance(1.1);
  EXPECT_THAT(Sent(SelectOnly), ElementsAre(Wire("D0 FE00 01010000 0000")));
}

TEST_F(Targeting, AKillClosesTheTargetOnlyWhenAskedToAndACorpseCanStillBeChosen) {
  for (const auto& [id, closes] : {std::pair(First, false), std::pair(Second, true)}) {
    CombatInteraction::CloseTargetOnKill.Set(closes);
    PutWolf(id, 200);
    Confirm(id);
    Kill(id);
    Advance(3);
    EXPECT_EQ(combat.TargetId(), closes ? 0 : id);
  }
  // The first wolf died in the earlier round and is still lying there; a confirmed choice of it
  // counts.
  Confirm(First);
  EXPECT_EQ(combat.TargetId(), First);
}

TEST_F(Targeting, TheOwnCastLastsUntilItsTimeOrItsCancellationAndAShotIsNone) {
  const int own = Own().objectId;
  Receive(packets::SkillUse({own, own, 1177, 1, 1500, -1, 4000}));
  // Takes no time to cast and must not displace the cast that is running.
  Receive(packets::SkillUse({own, own, 2039, 1, 0, -1, 0}));
  Advance(1.4);
  EXPECT_TRUE(combat.CastingOwn());
  // Of the 4 seconds, 1.4 have passed; the remaining 2.6 are given as 3.
  EXPECT_EQ(client.stores.cooldowns.Remaining(1177, -1, clock.Now()), 3);
  // Comes before the 1.5 seconds are up, so it is the cancellation that ends the cast.
  Receive(packets::SkillCancel(own));
  EXPECT_FALSE(combat.CastingOwn() || client.stores.cooldowns.OwnCasting(clock.Now()));
}

TEST_F(Targeting, WhileAimingATapMovesTheRingAndTwoConfirmationsCastOnce) {
  Play("face 0 40");
  ASSERT_TRUE(aim.BeginGroundAim(Fire));
  // Makes the ground flat at the height of the ring, which exists only after the aim has begun.
  // The height is copied into the function, so it stays put when the ring moves.
  world.ground.floor = [height = aim.Point()->y](Vec3) { return height; };
  const std::optional<Vec3> before = aim.Point();
  combat.Tap({400, 400});
  // While he aims, a tap belongs to the ring: it moves, and he does not walk.
  EXPECT_NE(aim.Point(), before);
  EXPECT_THAT(Sent(Move), IsEmpty());
  aim.ConfirmGroundAim();
  aim.ConfirmGroundAim();
  EXPECT_THAT(Sent("D0"), SizeIs(1));
  EXPECT_FALSE(aim.Point() || Sees("#ground-aim-bar"));
}

TEST_F(Targeting, AnAimCanBeCastOrDroppedAtOnce) {
  aim.BeginGroundAim(Fire);
  player.Frame();
  player.Tap("#ground-aim-cast");
  EXPECT_THAT(Sent("D0"), SizeIs(1));
  aim.BeginGroundAim(Fire);
  // Pressed without a frame in between: the aim must be open to cancelling from the moment it
  // begins.
  player.PressKey(Key::Escape);
  EXPECT_FALSE(aim.Point());
}

TEST_F(Targeting, ACastThatCouldNotBeSentSaysSo) {
  aim.BeginGroundAim(Fire);
  const CancelSource withdrawn;
  const auto confirm = [&] {
    // Cancels the request from within, just before the confirmation, so the send finds its token
    // already withdrawn. The aim must then close with a notice and without a packet.
    withdrawn.Cancel();
    aim.ConfirmGroundAim();
    return Task<bool>::Done(true);
  };
  GameSession::WithMacroRequest(confirm, withdrawn.Token()).Ignore();
  EXPECT_THAT(Sent("D0"), IsEmpty());
  EXPECT_TRUE(Sees("Не удалось отправить действие"));
  EXPECT_FALSE(aim.Point());
}

TEST_F(Targeting, TheEndOfAnEarlierSendLeavesANewerAimAlone) {
  aim.BeginGroundAim(Fire);
  aim.ConfirmGroundAim();
  aim.EndGroundAim();
  // The new aim opens right after the cast was sent. When that send completes, it must end its own
  // aim and leave this one usable.
  aim.BeginGroundAim(Fire);
  EXPECT_THAT(Sent("D0"), SizeIs(1));
  EXPECT_TRUE(aim.Point() && Enabled("#ground-aim-cast"));
}

}  // namespace
}  // namespace orvessa
