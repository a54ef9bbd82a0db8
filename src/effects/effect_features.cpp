/*
 * Connects the visual effects with the actors, the world's glows and the content host, and runs
 * them once a frame. The constructor creates the shared assets first, because bank, markers and
 * combat are built on them, and then sets the callbacks that lead to the markers and the glows.
 * Update runs its steps one by one in a fixed order.
 */
#include "effects/effect_features.h"

#include "actors/actor_features.h"
#include "effects/skills/effect_assets.h"
#include "engine/engine.h"
#include "host/content_host.h"
#include "measure/game_performance.h"
#include "measure/run_step.h"
#include "session/client_state.h"
#include "world/sky/world_glows.h"

namespace orvessa {

EffectFeatures::EffectFeatures(Engine& engine, const ClientState& client, ActorFeatures& actors, ContentHost& host,
                               WorldGlows& glows)
    : client(client),
      actors(actors),
      host(host),
      assets(std::make_shared<EffectAssets>(client.clock)),
      bank(assets->files, client.clock, host.paths.PersistentRoot()),
      markers(actors.state, assets),
      combat(engine.scene, client, actors.state, *assets) {
  actors.attachments.sources.makeCubic = std::bind_front(&ActorMarkers::MakeCubic, &markers);
  assets->glowsWanted = std::bind_front(&WorldGlows::Wanted, &glows);
  assets->reportGlow = [&glows](const GlowOffer& glow) {
    glows.Report(glow.colorSum, glow.weight, glow.positionSum, glow.extent, glow.texture, glow.brighten);
  };
}

EffectFeatures::~EffectFeatures() {
  // The callback is bound to the markers, which are destroyed right after this body, while the
  // actors are only referred to and may outlive them.
  actors.attachments.sources.makeCubic = nullptr;
  assets->glowsWanted = nullptr;
}

void EffectFeatures::Preload() { assets->Preload(); }

void EffectFeatures::Reset() { combat.ResetCombatVisuals(); }

void EffectFeatures::RequestBank() {
  assets->textures.UseBank(host.State().content.gameTextureBank);
  // The texture bank is passed on at each call, but the effect bank is requested only with a
  // release source and a session.
  if (const std::optional<ReleaseSource>& source = host.GameDelivery(); source && client.session)
    bank.RequestEffectBank(*source, host.configuration.Settings().network);
}

void EffectFeatures::Update() {
  RunStep("markers", [&] { markers.Update(client.stores.world, client.clock.Now()); });
  RunStep("combat visuals", [&] { combat.UpdateCombatVisuals(); });
  RunStep("world emitters", [&] {
    const auto scope = GamePerformance::Measure("World.Emitters");
    combat.UpdateWorldEmitters();
  });
}

}  // namespace orvessa
