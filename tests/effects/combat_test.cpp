/*
 * Checks what a fight shows: skill effects, hits, lasting states, arrows and the glow of enchanted
 * weapons. The fixture sets up actors, skills and item tables, then hands cues to a
 * CombatVisualPool and moves its own clock, so each moment can be chosen exactly. After steps the
 * pool and names the layers that remain; Add goes past the cues to test admission alone. Files
 * count too: a component made with Small is loaded beforehand, while one that is only put must
 * first arrive. The weapon tests build on the same stage but drive WeaponEnchantEffects
 * themselves, one Begin, Visit and End for each frame.
 */
#include <gmock/gmock.h>

#include "actors/dressing/avatar_equipment.h"
#include "engine/render/camera.h"
#include "sample_game/items.h"
#include "settings/graphics/game_graphics_settings.h"
#include "support/effects/effect_stage.h"
#include "support/engine/engine_fixture.h"
#include "support/engine/near.h"
#include "support/engine/own_allocations.h"
#include "support/log_lines.h"

namespace orvessa {
namespace {

using EffectData::Binding;
using testing::ElementsAre;
using testing::IsEmpty;

constexpr int Wolf = 2, Stranger = 3, Bolt = 11, Blast = 12, Stun = 7;

class CombatEffects : public EngineFixture, protected EffectStage {
 protected:
  CombatEffects() {
    // The game's 100 units are one in the scene and X changes sign, so the wolf stands at (-7, 0,
    // 0) there.
    AddActor(Wolf, {700, 0, 0});
    AddActor(Stranger, {0, 300, 0});
    AddSkill(Bolt,
             {{.phase = 0, .component = Small("gather"), .scale = 1},
              {.phase = 1, .component = Small("flight"), .projectile = true, .scale = -1},
              {.phase = 2, .component = Small("impact"), .target = true, .scale = 1}},
             0.5f);
    // Unlike the parts of the bolt, this component is not loaded here, so Blast has to wait for
    // it.
    AddSkill(Blast, {{.phase = 1, .component = PutComponent("late", {Billboards()}), .scale = 1}});
    catalog.abnormals->push_back({Stun, Small("stars"), "", 1});
    items.shots.sets[0] = {
        .soulStick = Small("stick"), .soulBook = Small("book"), .spiritStick{}, .spiritBook{}, .atk{}, .atkCr{}};
    items.shots.sets[5].emplace().atk = Small("hit");
    UseLibrary();
  }

  std::string Small(std::string_view name) { return Loaded(name, {Billboards()}); }
  std::string Loaded(std::string_view name, std::vector<EffectData::Emitter> emitters) {
    Load(PutComponent(name, std::move(emitters), 1000));
    return ComponentAt(name);
  }
  // Advances the time, and returns the names of the effects that are then left.
  std::vector<std::string> After(double seconds) {
    // With zero seconds, new cues are taken up while the clock stands still.
    now += seconds;
    pool.Step(Frame(), presentation);
    return Names();
  }
  std::vector<std::string> Names() {
    std::vector<std::string> names;
    for (const EffectLayer& layer : layers.Groups()) names.push_back(layer.component->name);
    return names;
  }
  Vec3 PlaceOf(int index) {
    EffectLayer layer = *std::next(layers.Groups().begin(), index);
    return layer.Place(layers.Anchors(), layers.Frame()).position;
  }
  // Offers one layer straight to the admission and returns the reason for a refusal, empty if it
  // was let in. The code comes from the component's path, so the same component gets the same code
  // each time.
  EffectLayers::Reject Add(int actor, const std::string& component, LayerKind kind = LayerKind::Timed) {
    layers.Begin(Frame());
    return layers.Add({.source = Frame().Hold(actor),
                       .target = Frame().Hold(actor),
                       .kind = kind,
                       .code = int(TextHash32(component) % 9999),
                       .started = now,
                       .origin = now},
                      {.component = component, .scale = 1});
  }
  // Loads an effect that takes half of the allowed particles.
  std::string Half(std::string_view name) { return Loaded(name, std::vector(4, Billboards(64))); }
  // A miss carries no damage; any other hit carries 1.
  void Strike(int flags = 0, int grade = 0) {
    Tell(packets::Attack({player, {}, {}, {AttackHit(Wolf, flags == AttackHit::MissFlag ? 0 : 1, flags, grade)}}));
  }
  // Asks the same functions as the presentation, so the tests follow the player's attack time and
  // hold no number of their own.
  double HitSeconds() {
    return CombatPresentation::AttackHitSeconds(CombatPresentation::AttackSeconds(*world.Player()),
                                                AttackPresentationKind::Simple, 0);
  }
  void Wield(int item) {
    EquipmentAppearance::Ids ids{};
    ids[7] = item;
    world.Player()->equipment = std::make_shared<EquipmentAppearance>(ids, EquipmentAppearance::Ids{});
  }

  support::LogLines log;
  // 24 is the most arrows the pool keeps at once. The two references below point into the pool and
  // must come after it.
  CombatVisualPool pool{*assets, 24, true};
  EffectLayers& layers = pool.SourceEffects().layers;
  const BowArrows& arrows = pool.Arrows();
};

TEST_F(CombatEffects, ABoltGathersFliesAndStrikesWhenTheCastEnds) {
  const double hits = now + 1.5;
  Use(player, Wolf, Bolt, 1500);
  EXPECT_THAT(After(1.1), ElementsAre("gather"));
  Launch(player, Wolf, Bolt);
  EXPECT_THAT(After(0), ElementsAre("gather", "flight", "impact"));
  // The launch comes at 1.1 s of a cast of 1.5 s. The impact is admitted at once but starts at 1.5
  // s, when the cast ends.
  EXPECT_NEAR(layers.Groups().back().started, hits, 1e-5);
  EXPECT_NEAR(world.Find(Wolf)->combatVisuals->impactHoldUntil, hits, 1e-5);
  EXPECT_THAT(After(0.3), ElementsAre("flight", "impact"));
  // The flight lasts from 1.1 s to 1.5 s; at 1.4 s it has covered 0.3 of 0.4 s, three quarters of
  // the way.
  EXPECT_NEAR(PlaceOf(0).x, -7 * 0.75f, 1e-3f);
  // The impact is already in the list but not yet seen, so the one particle is the flight's.
  EXPECT_EQ(layers.VisibleParticles(), 1);
  EXPECT_THAT(After(0.11), ElementsAre("impact"));
  EXPECT_TRUE(Near(PlaceOf(0), {-7, 0.23f, 0}));
  EXPECT_THAT(After(2), IsEmpty());
  // All that was taken from the budget has been given back; a leak here would in time shut out new
  // effects.
  EXPECT_EQ(layers.Admitted(), EmitterPool::Amount());
}

TEST_F(CombatEffects, WithoutACastTheFlightFollowsTheSpeed) {
  for (const auto& [distance, seconds] : {std::pair(2000, 2.f), std::pair(4000, 3.f)}) {
    world.Find(Wolf)->position.x = distance;
    Launch(player, Wolf, Bolt);
    After(0);
    // With no cast end to aim at, the time comes from the distance: 2000 units take 2 s and 4000
    // take 3 s.
    EXPECT_NEAR(layers.Groups().back().flight, seconds, 0.01f);
    // Clears the layers, so that the last group in the next round is the new one.
    After(10);
  }
}

TEST_F(CombatEffects, ABrokenCastAndALateCueShowNothing) {
  Use(player, Wolf, Bolt, 1500);
  After(0.1);
  Tell(packets::SkillCancel(player));
  EXPECT_THAT(After(0.01), IsEmpty());
  // The launch belongs to a cast that was broken off, so it must not start the flight.
  Launch(player, Wolf, Bolt);
  EXPECT_THAT(After(0.9), IsEmpty());
}

TEST_F(CombatEffects, TheKillingBlowIsSeenButNothingOfAnEarlierLife) {
  WorldEntity& wolf = *world.Find(Wolf);
  Launch(player, Wolf, Bolt);
  wolf.dead = true;
  // The death is dated 0.3 s back, before the launch is drawn, and the blow is still shown; only
  // Revived ends it.
  wolf.CombatVisuals().Died(now - 0.3, false, false);
  EXPECT_THAT(After(0), ElementsAre("flight", "impact"));
  wolf.dead = false;
  wolf.CombatVisuals().Revived();
  EXPECT_THAT(After(0.01), IsEmpty());
}

TEST_F(CombatEffects, AStageWaitsForItsComponentAndAnEmitterForItsTexture) {
  EffectData::Emitter record = Billboards();
  // Gives the record a texture of its own and then replaces the fixture's "late" by one that uses
  // it, so both files are missing after the reset.
  PutPicture(record.texture += "-late");
  PutComponent("late", {record});
  assets->files.Reset();
  Launch(player, Wolf, Blast);
  EXPECT_THAT(After(0), IsEmpty());
  // A cue is given up when its component comes too late, and the loss is logged once, not at each
  // step.
  EXPECT_THAT(After(0.6), IsEmpty());
  EXPECT_EQ(
      log.Count("OVSkillFx layer not shown · skill=12 · SkillEffects/components/late · reason=expired broken=False"),
      1);
  EXPECT_EQ(layers.Lost().lastLost, "12 · late");

  const double launched = now;
  Launch(player, Wolf, Blast);
  After(0.2);
  Publish();
  // After(0) keeps the effect clock still while the files arrive, so the wait cannot expire.
  StepUntil([&] { return After(0), layers.VisibleParticles() == 1; });
  // A late stage keeps the time of its launch and does not begin anew when its files are there.
  EXPECT_EQ(layers.Groups().front().started, launched);
}

TEST_F(CombatEffects, WhatMattersLessMakesRoom) {
  const std::string a = Half("a"), b = Half("b"), c = Half("c");
  // Being selected raises the wolf above the stranger. Two halves fill the budget, so the player's
  // own layer drives out the stranger's and leaves the wolf's.
  selected = Wolf;
  Add(Wolf, a);
  Add(Stranger, b);
  EXPECT_EQ(Add(player, c), "");
  EXPECT_THAT(Names(), ElementsAre("a", "c"));
  EXPECT_EQ(Add(Stranger, b, LayerKind::Abnormal), "budget");
  now += 0.1;
  EXPECT_EQ(Add(Wolf, b), "");  // replaces the older one of its own rank
  EXPECT_THAT(Names(), ElementsAre("c", "b"));

  // The wolf's layer is gone and half the budget is free, yet the stranger's state was refused 0.1
  // s ago and is not tried again so soon. At 0.21 s it gets in.
  layers.RemoveEarlier(*world.Find(Wolf), layers.Groups().back().code, now + 1);
  EXPECT_EQ(Add(Stranger, b, LayerKind::Abnormal), "budget");  // deferred, though there is room
  now += 0.11;
  EXPECT_EQ(Add(Stranger, b, LayerKind::Abnormal), "");
}

TEST_F(CombatEffects, AFadingLayerOfThePlayerGoesBeforeALiveOneOfAStranger) {
  Add(player, Half("a"));
  now += 1.5;
  Add(Stranger, Half("b"));
  After(0.6);
  // The player's first layer is 2.1 s old by now and the stranger's 0.6 s. The fading one gives
  // way, although its owner ranks higher.
  Add(player, Half("c"));
  EXPECT_THAT(Names(), ElementsAre("b", "c"));
}

TEST_F(CombatEffects, WhatCanNeverFitEvictsNobody) {
  Add(Stranger, Half("a"));
  // Ten emitters of 100 particles exceed the whole budget, so removing the stranger's layer would
  // gain nothing and it must stay.
  EXPECT_EQ(Add(player, Loaded("many", std::vector(10, Billboards(100)))), "budget");
  EffectData::Emitter beam = Billboards(64);
  beam.beam.emplace();
  // Three emitters of 64 particles would fit by themselves; the points and sheets of their beams
  // are what makes them too large.
  std::tie(beam.beam->lowPoints, beam.beam->highPoints, beam.beam->sheets) = std::tuple(64, 64, 8);
  EXPECT_EQ(Add(player, Loaded("wide", {beam, beam, beam})), "budget");
  EXPECT_THAT(Names(), ElementsAre("a"));

  beam.texture += "-missing";
  // The missing texture is found at the first try; from then on the component is refused as
  // broken.
  EXPECT_EQ(Add(player, Loaded("bare", {beam})), "unusable");
  EXPECT_EQ(Add(player, ComponentAt("bare")), "broken");
}

TEST_F(CombatEffects, AdmissionGoesByTheSettingAndTheDistance) {
  using enum EffectsQuality;
  const std::tuple<EffectsQuality, int, bool, bool> cases[] = {
      {All, 63, false, true},  {All, 65, false, false}, {All, 95, true, true}, {All, 97, true, false},
      {Mine, 1, false, false}, {Mine, 1, true, true},   {Off, 1, true, false}};
  for (const auto& [quality, metres, chosen, admitted] : cases) {
    GameGraphicsSettings::SetEffects(quality);
    world.Find(Wolf)->position.x = metres * 100;
    selected = chosen ? Wolf : 0;
    now += 1;
    EXPECT_EQ(Add(Wolf, ComponentAt("stars")), admitted ? "" : "admission") << metres;
  }
}

TEST_F(CombatEffects, AStateIsShownWhileItLastsAlsoUnderANearCamera) {
  const Owned<SceneObject> eye(SceneObject::Create("eye"));
  eye->SetLocal({{0, 0.6f, 2}, Turn({20, 0, 0})});
  camera = &eye->Add<Camera>();
  const std::uint16_t states[] = {Stun};
  world.Find(Stranger)->CombatVisuals().SetAbnormalEffects(states);
  world.Find(Wolf)->CombatVisuals().SetAbnormalEffects(states);  // out of sight
  After(0);
  // The state outlives the effect's own length for as long as it is set.
  EXPECT_THAT(After(60.5), ElementsAre("stars"));
  EXPECT_EQ(layers.VisibleParticles(), 1);
  world.Find(Stranger)->CombatVisuals().SetAbnormalEffects({});
  // When the state ends its layer fades, so it is still there after 0.1 s and gone a second later.
  EXPECT_THAT(After(0.1), ElementsAre("stars"));
  EXPECT_THAT(After(1), IsEmpty());
}

TEST_F(CombatEffects, ANewChargeAndANewHitReplaceTheOld) {
  for (int i = 0; i < 2; ++i) {
    Use(player, player, 2039, 0);
    EXPECT_THAT(After(0.1), ElementsAre("book"));
  }
  items.weaponTypes.assign(4, EffectData::WeaponShotType{1, 1});
  After(5);
  for (int i = 0; i < 2; ++i, After(0.1)) Strike(AttackHit::SoulshotFlag | AttackHit::CriticalFlag, 7);
  // Both strikes have landed by now, 0.1 s apart, and one layer is left. The set has no critical
  // effect of its own, so the critical hit shows the plain one.
  EXPECT_THAT(After(HitSeconds()), ElementsAre("hit"));

  After(5);
  UseLibrary();
  // A new pool starts without layers, so the description holds nothing but this charge.
  CombatVisualPool other(*assets, 24, true);
  Wield(sample::item::TwinBlades);
  Use(player, player, 2039, 0);
  other.Step(Frame(), presentation);
  // Twin blades give two layers with a code each; under a common code the second would replace the
  // first.
  EXPECT_THAT(other.SourceEffects().layers.DescribeGroups(),
              testing::ContainsRegex("^kind=1 code=-16 .*;kind=1 code=-17 .*slots=1;$"));
}

TEST_F(CombatEffects, AnchorsFollowBonesHeadingAndCylinder) {
  using enum EffectAnchors::Socket;
  for (const auto& [bone, socket] : {std::pair("Bip01 L HAND", LeftHand),
                                     {"Weapon_R_Bone", RightHand},
                                     {"E_BONE", Overhead},
                                     {"Cape_bone", Location},
                                     {"eye", Head},
                                     {"R_Foot", Feet},
                                     {"Neck", Upper}})
    EXPECT_EQ(EffectAnchors::BoneSocket(bone), socket) << bone;
  After(0);
  WorldEntity& wolf = *world.Find(Wolf);
  wolf.heading = 16384;
  wolf.collisionHeight = 30;
  // A heading of 16384 is a quarter turn: the 100 units ahead end up as 1 along Z instead of along
  // X.
  EXPECT_TRUE(Near(layers.Anchors().Point(wolf, {.offset = {100, 0, 0}, .bone = "foot"}).position, {-7, 0, 1}));
  // With cylinder, offsets count in the body's own sizes. One up is the top, twice the half height
  // of 30, so 0.6.
  EXPECT_TRUE(Near(layers.Anchors().Point(wolf, {.cylinder = true, .offset = {1, 0, 1}}).position, {-7, 0.6f, 0.12f}));
  EXPECT_TRUE(Near(layers.Anchors().Point(wolf, {.attach = 20}).position, {-7, 0.2875f, 0}));
  EXPECT_FALSE(EffectAnchors::ServerHalfHeight(wolf, 0.15f));
}

TEST_F(CombatEffects, AnArrowLandsOnTimeSticksAndGoesWithTheAvatar) {
  Wield(sample::item::Bow);
  SceneObject& wolf = Show(Wolf);
  Strike();
  After(HitSeconds() - 0.26);
  // The arrow is known from the strike on but is drawn only for its flight, the last quarter of a
  // second before the hit.
  EXPECT_EQ(std::pair(arrows.ActiveArrows(), arrows.ActiveRenderers()), std::pair(1, 0));
  After(0.135);
  ASSERT_EQ(arrows.ActiveRenderers(), 3);
  // 0.125 s before the hit half of that flight is done, so the tip is halfway to -7.
  EXPECT_NEAR(arrows.Line(0).points[1].x, -3.5f, 0.01f);
  wolf.SetPosition({-7, 0, 2});
  After(7.625);
  // The wolf was moved before the hit. 7.5 s after it the arrow still sticks to him at his new
  // place, already half faded.
  EXPECT_TRUE(Near(arrows.Line(0).points[1], {-6.95f, 0.96f, 2}, 0.01f));
  EXPECT_NEAR(arrows.Line(0).Block()->Vector(PropertyId("_BaseColor")).a, 0.5f, 0.01f);
  // Showing the wolf again replaces the avatar that the arrow was stuck in, so the arrow goes with
  // it.
  Show(Wolf);
  After(0);
  EXPECT_EQ(arrows.ActiveArrows(), 0);
  EXPECT_FALSE(arrows.Line(0).IsEnabled());

  Strike(AttackHit::MissFlag);
  After(HitSeconds() + 0.1);
  // After a miss the arrow flies on past the wolf at -7 and is gone about 0.2 s after the moment
  // of the hit.
  EXPECT_LT(arrows.Line(0).points[1].x, -9);
  After(0.11);
  EXPECT_EQ(arrows.ActiveArrows(), 0);
  for (int i = 0; i < 25; ++i) Strike();
  After(HitSeconds());
  EXPECT_EQ(std::pair(arrows.ActiveArrows(), arrows.ActiveRenderers()), std::pair(24, 24));
}

TEST_F(CombatEffects, AFightThatMerelyRunsAllocatesNothing) {
  const std::uint16_t states[] = {Stun};
  Wield(sample::item::Bow);
  Strike();
  for (int id = 100; id < 200; ++id) {  // more than there is room for
    AddActor(id).CombatVisuals().SetAbnormalEffects(states);
    Use(id, Wolf, Bolt, 20'000);
  }
  // Lets lists and buffers grow to their size first; only the steps after that are counted.
  for (int i = 0; i < 3; ++i) After(1);
  const OwnAllocations allocations;
  for (int i = 0; i < 50; ++i) {
    now += 0.05;
    // Steps the pool directly, because After would allocate its list of names and spoil the count.
    pool.Step(Frame(), presentation);
  }
  EXPECT_EQ(allocations.Count(), 0);
  // A hundred actors want effects, but the emitters stop at 64. The casts of 20 s outlast the
  // measured time.
  EXPECT_EQ(layers.ActiveEmitters(), 64);
  EXPECT_EQ(arrows.ActiveRenderers(), 3);
}

TEST_F(CombatEffects, WithoutABankTheFightGoesOnUnadorned) {
  EffectStage bare;
  // The stage knows the skills but has no files for their components, so each cue waits in vain.
  bare.catalog = catalog;
  bare.UseLibrary();
  bare.AddActor(Wolf);
  CombatVisualPool unadorned(*bare.assets, 24, true);
  bare.Use(bare.player, Wolf, Bolt, 1500);
  for (int frame = 0; frame < 40; ++frame, bare.now += 0.1, Step()) {
    if (frame == 11) bare.Launch(bare.player, Wolf, Bolt);
    unadorned.Step(bare.Frame(), bare.presentation);
    EXPECT_THAT(unadorned.SourceEffects().layers.Groups(), IsEmpty());
  }
  // Over 40 frames the lost layers leave two lines in the log, not one for each frame.
  EXPECT_EQ(log.Count("reason=expired"), 2);
  EXPECT_THAT(log.All(LogLevel::Error), IsEmpty());
}

class EnchantedWeapons : public CombatEffects, protected IWeaponModels {
 protected:
  static constexpr int Sword = 500;

  EnchantedWeapons() {
    // One row of seven values for each of 30 levels; 255 in the last row becomes a red of 1 at
    // level 30.
    std::vector<float> colors(7 * 30, 0), parameters(2 * 21, 0);
    colors[7 * 29] = 255;
    // The parameters are two rows of 21, one for each flow: the 10 becomes the first one's Y
    // offset, the 2 at 21 + 9 the second one's scale.
    parameters[7] = 10;
    parameters[21 + 9] = 2;
    items.enchant = {{{{{7, Small("right"), Small("left"), Small("augmented")}}}},
                     {Sword, 0, 0, 1, 0},
                     {{10, 7, colors}},
                     parameters,
                     {}};
    items.variation = {{1, 2, 0, 6, 3}, {100, 1, 200, 2}, {3}, {Small("options")}};
    blade->Add<MeshRenderer>().mesh = mesh;
    Wield(Sword);
  }
  int Generation() const override { return 1; }
  // There is only a right-hand model; for the left the answer is null.
  SceneObject* WeaponModel(bool left) const override { return left ? nullptr : blade.Get(); }
  // Plays one frame in which the given number of actors carry the same blade. It works on a copy,
  // so the player's own weapon level stays as it was.
  void Visit(WeaponEnchantEffects& weapons, int level, int actors = 1) {
    weapons.Begin();
    WorldEntity actor = *world.Player();
    actor.weaponEnchant = level;
    for (actor.objectId = 1; actor.objectId <= actors; ++actor.objectId)
      weapons.Visit(actor, *blade, *this, now, nullptr);
    weapons.End();
  }

  const Owned<Mesh> mesh = Mesh::Create(MeshData::Cube(), false);
  const Owned<SceneObject> blade{SceneObject::Create("blade")};
};

TEST_F(EnchantedWeapons, TheTablesChooseTheFlow) {
  const EnchantTables tables(items);
  // The flow begins at level 7 and only for a weapon in the table: Sword + 1 has none even at 20.
  // An augmented weapon has its own flow. The options depend on the first of the two numbers,
  // where 199 counts but 99 and 200 do not.
  const std::pair<EnchantTables::Weapon, std::string> cases[] = {{{Sword, 6}, ""},
                                                                 {{Sword, 7}, "right"},
                                                                 {{Sword + 1, 20}, ""},
                                                                 {{Sword, 7, 1, 0}, "augmented"},
                                                                 {{Sword, 0, 199, 200}, "options"},
                                                                 {{Sword, 0, 99, 200}, ""},
                                                                 {{Sword, 0, 200, 200}, ""}};
  for (const auto& [weapon, flow] : cases) {
    const auto look = tables.LookOf(weapon);
    EXPECT_EQ(look ? look->first.component : "", flow.empty() ? "" : ComponentAt(flow));
  }
  const EnchantTables::Look look = tables.LookOf({Sword, 30}).value();
  EXPECT_EQ(std::tuple(look.first.offset.y, look.second.scale, look.radiance->first.r), std::tuple(10.f, 2.f, 1.f));
  EXPECT_EQ(look.second.component, ComponentAt("left"));
}

TEST_F(EnchantedWeapons, FlowAndShellComeWithTheirLevelsForSixAtMost) {
  WeaponEnchantEffects weapons(*assets, items);
  // The flow is there from 7, the shell from 10. Level 45 lies past the 30 rows of colours and
  // still gets both, and going back to 0 removes them.
  for (const auto& [level, emitters, shells] : {std::tuple(6, 0, 0), {9, 1, 0}, {45, 1, 1}, {10, 1, 1}, {0, 0, 0}}) {
    Visit(weapons, level);
    EXPECT_EQ(std::pair(weapons.ActiveEmitters(), blade->ChildCount()), std::pair(emitters, shells)) << level;
  }
  Visit(weapons, 10, 7);
  EXPECT_EQ(weapons.ActiveWeapons(), 6);
  // Nobody is visited, so End must take away what the last frame left behind.
  Visit(weapons, 10, 0);
  EXPECT_EQ(weapons.ActiveEmitters() + blade->ChildCount(), 0);
}

TEST_F(EnchantedWeapons, ABowThatBendsTakesItsShellAlong) {
  SceneObject& limb = SceneObject::Create("limb", blade.Get());
  auto& bending = limb.Add<SkinnedRenderer>();
  bending.mesh = mesh;
  bending.bones = {limb};
  WeaponEnchantEffects weapons(*assets, items);
  Visit(weapons, 10);
  std::vector<SkinnedRenderer*> skins;
  limb.Collect(skins, Include::Everything);
  ASSERT_EQ(skins.size(), 2u);
  // The shell is a second skinned renderer on the same bones, so it bends with the limb and needs
  // no update of its own.
  EXPECT_EQ(skins[1]->bones, bending.bones);
  EXPECT_EQ(skins[1]->materials.at(0)->name, "Weapon enchant radiance");
}

TEST_F(EnchantedWeapons, AFlowThatIsLateStillComes) {
  EffectData::Emitter record = Billboards();
  PutPicture(record.texture += "-late");
  // The tables are changed before the effects are built from them. One emitter of the new flow has
  // its picture, the other still waits for one.
  items.enchant.groups[0].levels[0].rh = PutComponent("slow", {Billboards(), record});
  assets->files.Reset();
  WeaponEnchantEffects weapons(*assets, items);
  Visit(weapons, 7);
  EXPECT_EQ(weapons.ActiveEmitters(), 0);
  Publish();
  StepUntil([&] { return Visit(weapons, 7), weapons.ActiveEmitters() >= 2; });
  // A further visit finds the flow complete and must not add its two emitters again.
  Visit(weapons, 7);
  EXPECT_EQ(weapons.ActiveEmitters(), 2);
}

}  // namespace
}  // namespace orvessa
