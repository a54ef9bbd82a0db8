/*
 * Checks when the effects of actors and of placed sites appear, and which of them yield when
 * emitters or particles run short. The fixture loads small components, fills the effect tables and
 * shows the player; After() then advances the clock and updates the markers, whose state the tests
 * read back. The site tests reuse that fixture but drive their own WorldEmitters with Tick() from
 * a chosen viewpoint.
 */
#include <gmock/gmock.h>

#include "effects/emitters/world_emitters.h"
#include "effects/markers/actor_event_visual.h"
#include "effects/markers/actor_markers.h"
#include "settings/graphics/game_graphics_settings.h"
#include "support/effects/effect_stage.h"
#include "support/engine/engine_fixture.h"
#include "support/engine/near.h"

namespace orvessa {
namespace {

class Markers : public EngineFixture, protected EffectStage {
 protected:
  Markers() {
    items.hero = items.levelUp = Loaded("glow", {Billboards(1, 3)});
    items.cubics = {{1, Loaded("large", std::vector(30, Billboards()))}};
    catalog.abnormals->push_back({4, items.hero, "", -1});
    UseLibrary();
    Show(player);
  }
  std::string Loaded(std::string_view name, std::vector<EffectData::Emitter> emitters) {
    Load(PutComponent(name, std::move(emitters)));
    return ComponentAt(name);
  }
  // The seconds add to a shared clock, so successive calls give intervals and not absolute times.
  // The result can be null, as it is before the player has anything to show.
  const ActorEventVisual* After(double seconds) {
    markers.Update(world, now += seconds);
    return markers.Of(player);
  }

  ActorMarkers markers{actors, assets};
  WorldEntity& own = *world.Player();
};

TEST_F(Markers, AHeroShinesWhileHeLivesAndEffectsAreOn) {
  EXPECT_FALSE(After(0));
  own.hero = true;
  EXPECT_TRUE(After(0)->HeroVisible());
  own.dead = true;
  EXPECT_FALSE(After(0)->HeroVisible());
  own.dead = false;
  GameGraphicsSettings::SetEffects(EffectsQuality::Off);
  EXPECT_FALSE(After(0)->HeroVisible());
  EXPECT_EQ(markers.ActiveEmitters(), 0);
}

TEST_F(Markers, ANewLevelLastsAsLongAsItsEffect) {
  // The level still shows after 2.9 seconds but not after 3.1. The second round proves that a new
  // revision starts it afresh.
  for (int level = 0; level < 2; ++level) {
    own.levelUpStarted = now;
    ++own.levelUpRevision;
    EXPECT_TRUE(After(1)->LevelVisible());
    EXPECT_TRUE(After(1.9)->LevelVisible());
    EXPECT_FALSE(After(0.2)->LevelVisible());
  }
}

TEST_F(Markers, TheDieLandsWithItsNumberUp) {
  own.dicePosition = {100, 0, 0};
  for (own.diceNumber = 1; own.diceNumber <= 6; ++own.diceNumber) {
    own.diceStarted = now;
    ++own.diceRevision;
    EXPECT_TRUE(Near(After(0.55)->Die()->Position(), {-1, 0.75f, 0}));
    const SceneObject& die = *After(0.6)->Die();
    // At 1.15 seconds the pips above 0.27 are those of the upper face, so their count is the
    // number thrown.
    EXPECT_EQ(std::ranges::count_if(die.Children(), [](const SceneObject* pip) { return pip->Position().y > 0.27f; }),
              own.diceNumber);
    EXPECT_FALSE(After(2.9)->DiceVisible());
  }
}

TEST_F(Markers, TheSeventhCorpseWaitsForAGlow) {
  for (int id = 1; id <= 7; ++id) {
    AddActor(id).dead = true;
    world.Find(id)->CombatVisuals().Died(now, false, true);
    Show(id);
  }
  After(0);
  EXPECT_TRUE(markers.Of(6)->SpoilVisible());
  EXPECT_FALSE(markers.Of(7)->SpoilVisible());
  // Moving the shown actor out keeps it alive after its entry is gone, so its glow has to be freed
  // by the removal and not by its destruction.
  const ShownActor fading = std::move(*actors.Find(1));
  actors.visible.Remove(1);
  actors.ActorRemoved.Raise(1);
  After(0);
  EXPECT_TRUE(markers.Of(7)->SpoilVisible());
  EXPECT_EQ(markers.ActiveEmitters(), 6);
}

TEST_F(Markers, ACubicGetsAllItsEmittersOrWaits) {
  EXPECT_FALSE(markers.MakeCubic(2, 0));
  auto first = markers.MakeCubic(1, 0), second = markers.MakeCubic(1, 1);
  // Emitters are claimed by Sample() and not by MakeCubic(): the second cubic is refused while the
  // first holds 30, and the same object succeeds once those are given back.
  EXPECT_TRUE(first->Sample({}, {}, 1, now));
  EXPECT_FALSE(second->Sample({}, {}, 1, now));
  EXPECT_EQ(markers.ActiveEmitters(), 30);
  first.reset();
  EXPECT_TRUE(second->Sample({}, {}, 1, now));
}

using Sites = Markers;

TEST_F(Sites, BeginAtNinetyMetresAndEndAtAHundredAndTen) {
  const std::string smoke = PutComponent("smoke", {Billboards(8, 4)});
  WorldEmitters emitters(*assets, {{{"a", smoke, {}}, {"flat", smoke, {}, {}, 0}}});
  EXPECT_EQ(emitters.Sites(), 1);
  const auto at = [&](float metres) { return emitters.Tick({metres, 0, 0}, nullptr, now), emitters.ActiveSites(); };
  at(150);
  // Once the workers are idle no read can be pending, so a count of zero means that 150 metres is
  // too far even for loading.
  StepUntil(WorkersAreIdle);
  EXPECT_EQ(Reads(smoke + ".json"), 0);
  StepUntil([&] { return at(130), !assets->IsLoading(smoke); });
  EXPECT_EQ(at(95), 0);
  EXPECT_EQ(at(89), 1);
  EXPECT_EQ(emitters.VisibleParticles(), 8);  // as if it had long been running
  // The site did not begin at 95 metres but goes on at 109: between the two limits the state
  // before decides, which prevents flicker.
  EXPECT_EQ(at(109), 1);
  EXPECT_EQ(at(110.1f), 0);
}

TEST_F(Sites, TheNearerOneWinsWhicheverBudgetIsShort) {
  // When particles are short, the farther site gets back those that are left.
  const std::tuple<const char*, std::vector<EffectData::Emitter>, int, int> cases[] = {
      {"emitters", std::vector(21, Billboards()), 1, 40}, {"particles", std::vector(3, Billboards(512)), 2, 1536}};
  // The near effect needs 20 emitters and 40 particles. With 21 more emitters the sum of 41 is too
  // many, so the far site yields. With three emitters of 512 both run, and the far one is left
  // 1536 - 40 = 1496 particles.
  for (const auto& [name, records, sites, particles] : cases) {
    WorldEmitters emitters(*assets, {{{"far", Loaded(name, records), {5000, 0, 0}}},
                                     {{9, Loaded("near", std::vector(20, Billboards(2))), 0}}});
    emitters.Tick({}, nullptr, now);
    emitters.Npc(1, 9, {});
    emitters.Tick({}, nullptr, now);
    EXPECT_EQ(std::pair(emitters.ActiveSites(), emitters.VisibleParticles()), std::pair(sites, particles)) << name;
    emitters.Tick({}, nullptr, now += 2);  // the NPC is not reported any more
    EXPECT_EQ(emitters.ActiveSites(), 1) << name;
    EXPECT_NE(emitters.VisibleParticles(), 40) << name;
  }
  WorldEmitters emitters(*assets, {{{"too large", Loaded("41", std::vector(41, Billboards())), {}}}});
  emitters.Tick({}, nullptr, now);
  EXPECT_EQ(emitters.ActiveSites(), 0);
}

}  // namespace
}  // namespace orvessa
