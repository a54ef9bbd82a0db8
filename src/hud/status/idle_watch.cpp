/*
 * Works out each frame how long ago the player last acted or was hit and turns that into a frame
 * rate cap.
 */
#include "hud/status/idle_watch.h"

#include "controls/targeting/combat_interaction.h"
#include "engine/input/input.h"
#include "measure/game_performance.h"
#include "settings/graphics/game_graphics_settings.h"
#include "settings/power/battery_saver_policy.h"

namespace orvessa {

int IdleWatch::IdleFrameRateCap() {
  const double now = c.Now();
  const Input& input = c.engine.input;
  const WorldEntity* player = c.client.InWorld() ? c.Player() : nullptr;
  const int id = player ? player->objectId : 0;
  const bool same = std::exchange(playerId, id) == id && player;
  // Health is compared only for the same character; a switch to one with less health would
  // otherwise pass for a hit.
  if (same && player->hp < hp) hitAt = now;
  if (player) hp = player->hp;
  const bool touched =
      !input.Touches().empty() || input.Held(Key::Any) || input.Pressed(Key::Any) || input.Wheel() != 0;
  if (touched || !same || player->moving || c.combat.IsAttacking(id) || c.combat.IsCasting(id)) activityAt = now;

  // The times above are kept up even when no cap applies, so idleness is already known when an
  // exemption ends.
  if (!GameGraphicsSettings::IdleSaver() || c.client.preparingWorld || GamePerformance::IsRecording() ||
      (exempt && exempt()))
    return std::numeric_limits<int>::max();
  const bool idle =
      now - activityAt >= BatterySaverPolicy::IdleSeconds && now - hitAt >= BatterySaverPolicy::HitQuietSeconds;
  return BatterySaverPolicy::FrameRateCap(c.engine.HasFocus(), idle);
}

}  // namespace orvessa
