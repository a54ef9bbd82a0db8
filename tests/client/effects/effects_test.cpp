/*
 * Runs a fight in a full client whose effects release cannot be fetched, and then lets the release
 * come. The test waits for a failed load, drives the player by commands, and checks that the
 * layers and markers stay empty. After the network recovers it waits for the lasting visuals and
 * then for fresh particles, and it ends by disconnecting, which must take the visuals down again.
 */
#include <gmock/gmock.h>

#include "effects/combat/combat_visual_pool.h"
#include "effects/effect_features.h"
#include "effects/markers/actor_event_visual.h"
#include "support/client/lossy_network.h"
#include "support/client/window_rig.h"

namespace orvessa {
namespace {

// The whole client, with a content server that has lost the effects.
class WithoutEffectBank : public testing::Test {
 protected:
  // Runs frames until `done` holds, and advances the clock with them.
  void LiveUntil(const std::function<bool()>& done) {
    // The comma expression moves the clock by 0.02 s after a check in which `done` failed, then
    // yields false so that Until goes on.
    rig.Until([&] { return done() || (rig.clock.Advance(0.02), false); });
  }
  const EffectLayers& Layers() const { return effects.combat.Pool()->SourceEffects().layers; }

  // Declared before the rig, whose initializer uses it.
  const std::shared_ptr<LossyNetwork> network = std::make_shared<LossyNetwork>("effects.release.json");
  WindowRig rig{{.configureHost = LossyNetwork::Delivering(network), .sampleGame = true}};
  const EffectFeatures& effects = *rig.features.effects;
  const WorldState& world = rig.client.stores.world;
};

TEST_F(WithoutEffectBank, TheFightGoesOnAndWhatLastsIsShownWhenTheBankComes) {
  LiveUntil([&] { return effects.bank.Failures() > 0; });
  for (const char* command : {"wear 9101", "enchant 12", "hero", "cubics 1", "level", "dummy 55", "perform 1177"})
    rig.Command(command);
  const WorldEntity& boar = *world.Find(rig.client.stores.TargetId());
  LiveUntil([&] { return boar.hp < boar.maxHp && effects.markers.Of(world.PlayerId()); });
  const ActorEventVisual& own = *effects.markers.Of(world.PlayerId());
  EXPECT_EQ(effects.bank.Bank(), nullptr);
  EXPECT_THAT(Layers().Groups(), testing::IsEmpty());
  EXPECT_EQ(effects.markers.ActiveEmitters(), 0);
  EXPECT_FALSE(own.HeroVisible());

  network->Lose({});
  LiveUntil([&] { return own.HeroVisible() && effects.combat.Pool()->Weapons()->ActiveEmitters() > 0; });
  // The lasting visuals have come by themselves; the particles are asked for with a new command.
  rig.Command("perform 1177");
  LiveUntil([&] { return Layers().VisibleParticles() > 0; });

  rig.Disconnect();
  EXPECT_EQ(effects.combat.Pool(), nullptr);
  LiveUntil([&] { return effects.markers.ActiveEmitters() == 0; });
}

}  // namespace
}  // namespace orvessa
