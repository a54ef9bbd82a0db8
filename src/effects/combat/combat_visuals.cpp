/*
 * Drives two sets of effects from the client's state: the session's combat visuals and the
 * emitters of the world. Each update takes a fresh EffectFrame of world, actors, time, target and
 * camera, and builds its pool or emitters when they are first needed. The resets drop running
 * effects, and the combat pool is built again by the next update that finds a session.
 */
#include "effects/combat/combat_visuals.h"

#include "actors/actor_state.h"
#include "effects/combat/combat_visual_pool.h"
#include "effects/emitters/world_emitters.h"
#include "engine/render/camera.h"
#include "engine/scene/scene.h"
#include "session/client_state.h"
#include "session/game_session.h"
#include "settings/graphics/game_graphics_settings.h"
#include "state/combat/combat_presentation.h"

namespace orvessa {

CombatVisuals::CombatVisuals(const Scene& scene, const ClientState& client, const ActorState& actors,
                             EffectAssets& assets)
    : scene(scene), client(client), actors(actors), assets(assets) {}

CombatVisuals::~CombatVisuals() = default;

EffectFrame CombatVisuals::Frame() const {
  return {&client.stores.world, &actors, client.clock.Now(), client.stores.TargetId(), scene.mainCamera.Get()};
}

void CombatVisuals::UpdateCombatVisuals() {
  if (!client.session) return;
  if (!pool) pool = std::make_unique<CombatVisualPool>(assets, RendererBudget, /*sourceAssets=*/true);
  pool->StepSelected(Frame(), client.session->Presentation(), &actors.window);
}

void CombatVisuals::UpdateWorldEmitters() {
  const EffectFrame frame = Frame();
  const WorldEntity* player = frame.world->Player();
  if (!player) return;
  const bool on = GameGraphicsSettings::EffectiveEffects() != EffectsQuality::Off;
  // The flag turns true only in a call that goes on to create the emitters, so the pointer is set
  // when the effects are switched off.
  if (std::exchange(worldEmittersOn, on) && !on) worldEmitters->Reset();
  if (!on) return;
  if (!worldEmitters) worldEmitters = std::make_unique<WorldEmitters>(assets, WorldEmitterTables::BuiltIn());
  for (const auto& [id, actor] : frame.world->Entities()) {
    if (actor->isNpc && !actor->dead && worldEmitters->HasNpcEmitter(actor->templateId))
      worldEmitters->Npc(id, actor->templateId, frame.Body(*actor));
  }
  worldEmitters->Tick(frame.Body(*player), frame.camera, frame.now);
}

void CombatVisuals::ResetCombatVisuals() {
  if (worldEmitters) worldEmitters->Reset();
  ResetCombatVisualPool();
  // The actors' timers are reset together with the world's store.
  if (client.session) client.session->Presentation().Reset(nullptr);
}

void CombatVisuals::ResetCombatVisualPool() {
  pool.reset();
  // Waiting cues go with the pool, so that the next pool does not start with them.
  if (client.session) client.session->Presentation().DiscardCues();
}

}  // namespace orvessa
