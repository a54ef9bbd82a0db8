/*
 * Checks the path from combat packets to what is shown. CombatStore decodes strikes, skills and
 * targets, WorldState takes the packets the store declines, and CombatPresentation then turns the
 * same packet into timed cues and into the visuals kept by each actor. The order matters, since
 * the presentation looks at the store and the world after the packet has been applied. The later
 * cases drive an actor's visuals and the effect stores directly, with times passed in or a manual
 * clock.
 */
#include <cmath>

#include "samples.h"
#include "state/combat/combat_presentation.h"
#include "state/combat/combat_store.h"

namespace orvessa {
namespace {

using namespace samples;
using namespace packets;
using enum CombatCueKind;
using testing::ElementsAre;
using testing::IsEmpty;

// Players of the samples attack once a second.
class Combat : public testing::Test {
 protected:
  using Due = std::tuple<CombatCueKind, int, double>;  // kind, target, time

  // Follows a packet all the way. received is when it came in and age how long ago that was, so
  // the presentation runs at their sum: received 10 with age 0.25 is seen at 10.25, while cue
  // times still count from 10.
  void Arrives(const Bytes& packet, double received = 10, double age = 0) {
    if (!combat.Apply(packet)) world.Apply(packet, received);
    EXPECT_TRUE(presentation.Observe(world, &combat, packet, received + age, age)) << Hex(packet);
  }
  static Bytes Strike(std::vector<AttackHit> hits, int attacker = Me) {
    return Attack({attacker, {}, {}, std::move(hits)});
  }
  // Drains the queue, so each call returns just the cues added since the last one.
  std::vector<Due> Cues() {
    std::vector<Due> all;
    while (const auto cue = presentation.TryCue()) all.emplace_back(cue->kind, cue->targetId, cue->started);
    return all;
  }
  ActorCombatPresentation& Visuals(int id) { return world.Find(id)->CombatVisuals(); }

  WorldState world = PopulatedWorld();
  CombatStore combat{Me};
  CombatPresentation presentation;
};

TEST_F(Combat, EventsArriveWithEveryValue) {
  const ServerAttack attack{Me, {1, 2, 3}, {4, 5, 6}, {{Wolf, 70, 13, 5}, {Other, 80, 2, 1}}};
  const ServerSkillUse use{Me, Wolf, 1177, 2, 4000, -1, 6000, {1, 2, 3}, {4, 5, 6}};
  const ServerSkillLaunch launch{Me, 1177, 2, {Wolf, Other}};
  EXPECT_EQ(Attack(attack).size(), 51 + 16);
  EXPECT_EQ(SkillUse(use).size(), 73);
  for (const Bytes& packet : {Attack(attack), SkillUse(use), SkillLaunch(launch)}) Arrives(packet);
  EXPECT_EQ(combat.LastAttack(), attack);
  EXPECT_EQ(combat.skills.LastUse(), use);
  EXPECT_EQ(combat.skills.LastLaunch(), launch);
  const CombatCue cue = presentation.TryCue().value();
  // The flags 13 are 1 + 4 + 8 and must yield three things: miss, critical and soulshot. The 5
  // after them is the shot's grade.
  EXPECT_TRUE(cue.miss && cue.critical && cue.shot == ShotVisualKind::Soulshot && cue.shotGrade == 5);
  // The cue holds its target weakly and must not keep a deleted actor alive.
  EXPECT_EQ(cue.targetEntity.lock().get(), world.Find(Wolf));
  Arrives(DeleteObject(Wolf));
  EXPECT_TRUE(cue.targetEntity.expired());
}

TEST_F(Combat, WrongEventsAreRefusedByName) {
  const Bytes strike = Strike({{Wolf, 1}}), use = SkillUse({Me, Me, 1, 1});
  // A packet the store does not take goes on to the presentation, so either of them may be the one
  // that refuses.
  ExpectRefusals([&](ByteSpan packet) { combat.Apply(packet) || presentation.Observe(world, &combat, packet, 1, 0); },
                 {
                     {Longer(strike), "Modern attack hit count/length mismatch"},
                     {With(strike, 17, 16), "Invalid modern attack hit"},
                     {With(strike, 9, 1), "?Unsupported modern attack header"},
                     {With(use, 17, 0), "Invalid server skill use"},
                     {With<Byte>(use, 45, 1), "?Unsupported ground skill payload"},
                     {With(use, 69, 0), "?Unsupported skill action marker"},
                     {Longer(SkillLaunch({Me, 1, 1})), "Invalid skill launch length/header"},
                     {SkillLaunch({Me, 1, 1, {0}}), "Invalid skill launch target"},
                     {SkillCancel(0), "Invalid cancelled skill caster"},
                     {OwnTarget(0, 0), "Invalid target"},
                     {Gauge({Me, 0, 2, 1}), "Invalid Main520 combat gauge"},
                     {AttackStance(0, true), "Invalid attack stance actor"},
                     {Longer(AbnormalVisuals(Me, {1})), "Abnormal visual count/length mismatch"},
                     {With(AbnormalVisuals(Me, {}), 7, 1), "?Unsupported abnormal actor/transformation"},
                 });
}

TEST_F(Combat, TheTargetFollowsTheServer) {
  ConfirmedTarget& target = combat.target;
  combat.Apply(TargetSelected(Other, Wolf, {}));
  EXPECT_FALSE(target.CanAttack(world));
  combat.Apply(OwnTarget(Wolf, -2));
  combat.Apply(TargetSelected(Me, Wolf, {}));
  combat.Apply(TargetRemoved(Other, {}));
  // Selecting the target that is already confirmed is no change, and another player's removal is
  // not ours, so the revision stays at 1.
  EXPECT_EQ(std::tuple(target.ObjectId(), target.LevelDifference(), target.Revision()), std::tuple(Wolf, -2, 1));
  EXPECT_TRUE(target.CanAttack(world));
  for (const int id : {Me, Wolf}) {
    Arrives(Die({id}));
    EXPECT_FALSE(target.CanAttack(world));
    Arrives(Revive(id));
  }
  Arrives(DeleteObject(Wolf));
  EXPECT_FALSE(target.CanAttack(world));
  // Deletion stops attacks at once, but the store learns of it, and clears the id, when it is
  // shown the world.
  combat.Observe(world);
  EXPECT_EQ(target.ObjectId(), 0);
  combat.Apply(OwnTarget(Other, 0, true));
  EXPECT_FALSE(target.CanAttack(world));
  combat.Apply(TargetRemoved(Me, {}));
  EXPECT_EQ(target.ObjectId(), 0);
}

TEST_F(Combat, HitsLandWhereTheKindOfSwingPutsThem) {
  // A swing takes one second and lands halfway, at 10.5, whatever the packet's age. Actor 999 is
  // not in the world and gets no cue.
  Arrives(Strike({{Wolf, 1}, {999, 1}, {Other, 1}}), 10, 0.25);
  EXPECT_THAT(Cues(), ElementsAre(Due{AttackImpact, Wolf, 10.5}, Due{AttackImpact, Other, 10.5}));
  presentation.bowAttacker = [](const WorldEntity& actor) { return actor.objectId == Me; };
  // Two hits on one target are two blows, a quarter and a half second in, even for a bow attacker.
  // A single bow hit lands after the full second.
  Arrives(Strike({{Wolf, 1}, {Wolf, 1}}));
  EXPECT_THAT(Cues(), ElementsAre(Due{AttackImpact, Wolf, 10.25}, Due{AttackImpact, Wolf, 10.5}));
  EXPECT_EQ(Visuals(Me).attackDuration, 0.75);
  Arrives(Strike({{Wolf, 1}}));
  EXPECT_THAT(Cues(), ElementsAre(Due{AttackImpact, Wolf, 11}));
  // The blow was due at 21 and is seen at 21.4: too late for a cue, yet the swing itself is still
  // recorded.
  Arrives(Strike({{Wolf, 1}}), 20, 1.4);
  EXPECT_THAT(Cues(), IsEmpty());
  EXPECT_EQ(Visuals(Me).attackStarted, 20);

  WorldEntity actor;
  // Speed 300 gives 500 / 300 s cut to whole milliseconds. By the same sum 250 would be 2.0, and
  // the NPC takes 0.3 longer. 9000 would be 0.055 and is raised to 0.1.
  for (const auto& [speed, npc, seconds] :
       {std::tuple{0, true, 0.65}, {250, true, 2.3}, {300, false, 1.666}, {9000, false, 0.1}}) {
    actor.physicalAttackSpeed = speed, actor.isNpc = npc;
    EXPECT_DOUBLE_EQ(CombatPresentation::AttackSeconds(actor), seconds);
  }
}

TEST_F(Combat, AFloodDropsTheOldestCues) {
  // Of 20 hits 16 become cues, so four strikes fill the queue's 64 places and the next one pushes
  // out the oldest. That leaves 15 cues of the first strike, indices 0 to 14, and puts the newest
  // at 63.
  for (int second = 0; second < 4; ++second) Arrives(Strike(std::vector(20, AttackHit(Wolf, 1))), second);
  Arrives(Strike({{Other, 1}}));
  EXPECT_EQ(presentation.DroppedCues(), 1);
  const auto cues = Cues();
  ASSERT_EQ(cues.size(), 64);
  EXPECT_EQ(std::tie(cues[14], cues[15], cues[63]),
            std::tuple(Due{AttackImpact, Wolf, 0.5}, Due{AttackImpact, Wolf, 1.5}, Due{AttackImpact, Other, 10.5}));
}

TEST_F(Combat, EachEventIsPresentedOnceAlsoFromANewStore) {
  const Bytes strike = Strike({{Wolf, 1}});
  Arrives(strike);
  EXPECT_FALSE(presentation.Observe(world, &combat, strike, 10, 0));
  combat = CombatStore(Me);  // at the same address, and about to reach the same revision
  EXPECT_FALSE(presentation.Observe(world, &combat, strike, 10, 0));
  Arrives(strike);
  // One cue from each store. Were events told apart by store address and revision alone, the
  // second strike would pass for the first.
  EXPECT_EQ(presentation.PendingCues(), 2);
}

TEST_F(Combat, InstantSkillsAndShotsAreShownOnceAndOnlyInTime) {
  const Bytes buff = SkillUse({Me, Me, 78, 1}), launch = SkillLaunch({Me, 78, 1, {Me, Other}});
  // A skill without cast time is released at once, so the launch half a second later repeats it
  // for Me and adds just Other. After a full second, as at 21, the launch counts as new and both
  // targets are shown: three cues.
  Arrives(buff, 10);
  Arrives(launch, 10.5);
  EXPECT_THAT(Cues(), ElementsAre(Due{SkillRelease, Me, 10}, Due{SkillRelease, Other, 10.5}));
  Arrives(buff, 20);
  Arrives(launch, 21);
  EXPECT_EQ(Cues().size(), 3);

  // A charge seen 0.4 s late is still shown, 0.5 s is too late, and one with a cast time shows
  // nothing at its start.
  Arrives(SkillUse({Me, Me, 2039, 1}), 30, 0.4);
  Arrives(SkillUse({Me, Me, 2039, 1}), 31, 0.5);
  Arrives(SkillUse({Me, Me, 2039, 1, 500}), 32);
  Arrives(SkillLaunch({Me, 2039, 1, {Me}}), 32, 1);
  EXPECT_THAT(Cues(), ElementsAre(Due{ShotCharge, Me, 30}));
  EXPECT_TRUE(Visuals(Me).castLaunched);
}

TEST_F(Combat, ATimedCastIsNotTakenForTheEchoOfAnInstantOne) {
  Arrives(SkillUse({Me, Me, 78, 1}), 10);
  // The timed use must wipe the memory of the instant one, or the launch at 10.5 would be dropped
  // as its echo.
  Arrives(SkillUse({Me, Me, 78, 1, 250}), 10.25);
  Arrives(SkillLaunch({Me, 78, 1, {Me}}), 10.5);
  EXPECT_THAT(Cues(), ElementsAre(Due{SkillRelease, Me, 10}, Due{SkillRelease, Me, 10.5}));
}

TEST_F(Combat, WhoeverAimsAtAnActorThatLeavesStops) {
  // DeleteObject has to come last, because the other two leave Wolf in the world to be aimed at
  // again.
  for (const Bytes& leaves : {Teleport(Wolf, {}, 0), Die({Wolf, 0, true}), DeleteObject(Wolf)}) {
    Arrives(SkillUse({Other, Wolf, 1177, 1, 4000}));
    Arrives(Strike({{Wolf, 1}}));
    ASSERT_TRUE(Visuals(Other).IsCasting(10.5) && Visuals(Me).IsAttacking(10.5));
    Arrives(leaves);
    EXPECT_FALSE(Visuals(Other).IsCasting(10.5) || Visuals(Me).IsAttacking(10.5));
  }
  // An attacker who has turned to another target goes on.
  Arrives(Strike({{998, 1}}));
  Arrives(Strike({{999, 1}}));
  Arrives(DeleteObject(998));
  EXPECT_TRUE(Visuals(Me).IsAttacking(10.5));
}

TEST_F(Combat, AVictimStandsUntilItsLastBlowHasLanded) {
  Visuals(Wolf).HoldForImpact(6);
  // An earlier time must not shorten the hold: death shows at 6, not at 5.
  Visuals(Wolf).HoldForImpact(5);
  Arrives(Die({Wolf, 0, true}), 4);
  EXPECT_TRUE(!Visuals(Wolf).DeathShown(5.9) && Visuals(Wolf).DeathShown(6) && Visuals(Wolf).sweepable);
  Arrives(Strike({{Me, 1}}, Wolf));
  EXPECT_THAT(Cues(), IsEmpty());
  Arrives(Revive(Wolf));
  EXPECT_FALSE(Visuals(Wolf).sweepable || Visuals(Wolf).ImpactPending(0));
  EXPECT_EQ(Visuals(Wolf).lifetimeRevision, 2);
}

TEST_F(Combat, GaugesGoOnWhereTheServersAre) {
  const ActorCombatPresentation& mine = Visuals(Me);
  Arrives(Gauge({Other, CombatGauge::Cast, 1000, 3000}));
  EXPECT_FALSE(Visuals(Other).TryProgress(10, false));
  EXPECT_FALSE(mine.TryProgress(10, false)) << "the gauge of another player";
  Arrives(Gauge({Me, CombatGauge::Bow, 1000, 4000}));
  Arrives(Gauge({Me, CombatGauge::Breath, 30000, 60000}));
  Arrives(Strike({{Wolf, 1}}));
  // The gauge has 1000 of 4000 ms left, so 0.75 is done, and neither the breath gauge nor the
  // strike replaces it. Breath tells what is left: 15 of 60 s at 25.
  EXPECT_EQ(mine.TryProgress(10, false).value().fraction, 0.75f);
  EXPECT_EQ(mine.TryBreath(25), 0.25f);
  Arrives(AttackStance(Me, false));
  EXPECT_FALSE(mine.TryProgress(10, true));
  for (const CombatGauge hidden : {CombatGauge{Me, 3, 500, 1000}, {Me, 0, 0, 1000}}) {
    Arrives(Gauge(hidden));
    EXPECT_FALSE(mine.TryProgress(9.9, false));
  }
}

TEST(ActorCombat, ACastTimesItsPoseShotAndImpact) {
  ActorCombatPresentation actor;
  actor.Attack(0, 1, Wolf, AttackPresentationKind::Simple);
  EXPECT_EQ(actor.FitAttackAnimation(0.8, 2), 0.4);
  EXPECT_TRUE(actor.IsAttacking(0.5) && !actor.IsAttackAnimating(0.5));
  actor.Cast({Me, Wolf, 7, 1, 2000}, 5);
  EXPECT_FALSE(actor.IsAttacking(0.5));
  // Calls that name skill 8 must not touch the cast of skill 7, which runs from 5 to 7.
  actor.Launched(8);
  actor.CancelCast(8);
  actor.SetCastShotDelay(7, 3);
  actor.HoldCastPose(7, 9);
  EXPECT_TRUE(actor.IsCastCharging(6) && actor.IsCastPosing(8.9) && !actor.IsCasting(7));
  EXPECT_EQ(actor.ShotDelay(7, 6), 0);
  actor.Launched(7);
  EXPECT_EQ(actor.ShotDelay(7, 6), 1.5);
  // The impact belongs to the cast's end at 7 and is given for one second after it; at 8.01 there
  // is none, told by NaN.
  EXPECT_EQ(actor.ImpactTime(7, 8), 7);
  EXPECT_TRUE(std::isnan(actor.ImpactTime(7, 8.01)));
  actor.CancelCast(actor.AnySkill);
  EXPECT_FALSE(actor.IsCastPosing(8.9));
  EXPECT_EQ(actor.animationRevision, 3);
}

TEST(Effects, TheServersCountdownIsNoChange) {
  ManualClock clock;
  PlayerEffectsStore store(clock);
  const auto list = [](int seconds) {
    return PlayerEffects({{1204, 2, 1, 3, seconds}, {1068, 1, 0, 4, -1}, {1040, 1, 0, 5, 39940 + seconds}});
  };
  const auto remaining = [&] {
    std::vector<int> all;
    for (const PlayerEffect& effect : *store.Effects()) all.push_back(effect.RemainingSeconds(store.Now()));
    return all;
  };
  store.Apply(list(60), 0.25);
  EXPECT_THAT(remaining(), ElementsAre(60, -1, 40000));
  clock.Advance(10);
  // The clock has already brought 60 down to 49.75. The server's 51 is near enough to count as the
  // same list, while 52 is 2.25 s off and raises the revision.
  store.Apply(list(51), 0);
  EXPECT_EQ(store.Revision(), 1);
  store.Apply(list(52), 0);
  store.Apply(ShortBuff({2031, 1, 0, 0, 15}), 1);
  // The cut packet is recognised but changes nothing, so the short buff stays, with 15 less its
  // age of 1.
  EXPECT_TRUE(store.Apply(Shorter(ShortBuff({})), 0));
  EXPECT_THAT(remaining(), ElementsAre(14, 52, -1, 39992));
  clock.Advance(100);
  store.Apply(ShortBuff({}), 0);
  store.Apply(ShortBuff({}), 0);
  EXPECT_THAT(remaining(), ElementsAre(0, -1, 39892));
  EXPECT_EQ(store.Revision(), 4);
  ExpectRefusals([&](ByteSpan p) { store.Apply(p, 0); },
                 {{With(list(60), -4, 30000), "Invalid extended effect duration"},
                  {With<std::uint16_t>(list(60), 15, 0x8000), "Invalid effect duration"},
                  {With(list(60), 3, 0), "Invalid effect skill"},
                  {With<Byte>(list(60), 1, 4), "Invalid player effect count"}});
}

TEST(Effects, ThePartyIsBounded) {
  PartyEffectsStore party;
  const EffectList buffs{{1204, 2, 0, 3, -1}};
  for (int id = 1; id <= 64; ++id) party.Apply(PartyEffects(0, id, buffs), 0);
  // The effects are the same, so the new kind raises no revision. That also leaves id 1 the oldest
  // of the 64, and it is the one to go when 65 comes, though it was heard from last.
  party.Apply(PartyEffects(2, 1, buffs), 0);
  EXPECT_EQ(std::tuple(party.TryGet(1)->kind, party.TryGet(1)->revision, party.Revision()), std::tuple(2, 1, 64));
  party.Apply(PartyEffects(0, 65, buffs), 0);
  EXPECT_TRUE(party.TryGet(65) && !party.TryGet(1));
  party.Reset();
  party.Reset();
  EXPECT_EQ(party.Revision(), 66);
}

TEST(Effects, PenaltiesAreClampedAndShownAsEffects) {
  PlayerConditionsStore store;
  const auto penalties = [&](const Bytes& packet) {
    EXPECT_TRUE(store.Apply(packet));
    EffectList all;
    store.AppendPenalties(all);
    return all;
  };
  const auto both = ElementsAre(PlayerEffect::Condition(4267, 1), PlayerEffect::Condition(4270, 4));
  // 7 and 9 are held to 4, so the third packet shows the same as the first. The shortened one is
  // accepted but its zeros are not taken over, and the revision stays at 1.
  EXPECT_THAT(penalties(Conditions(7, false, 9, true)), both);
  EXPECT_THAT(penalties(Shorter(Conditions(0, false, 0, false))), both);
  EXPECT_THAT(penalties(Longer(Conditions(4, false, 4, true))), both);
  EXPECT_TRUE(store.ChatBlocked() && store.Revision() == 1);
  EXPECT_THAT(penalties(Conditions(-3, false, 0, false)), IsEmpty());
}

}  // namespace
}  // namespace orvessa
