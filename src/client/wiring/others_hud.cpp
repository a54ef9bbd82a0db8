/*
 * Creates the HUD for other players and connects its observation bar to the combat world. The bar
 * asks for a status, which is refreshed from the observation store at each request, and its two
 * buttons call back into the combat world. The HUD, the controls and the windows must exist first.
 */
#include "client/wiring/others_hud.h"

#include "activities/olympiad/combat_world.h"
#include "client/client_features.h"
#include "controls/control_features.h"
#include "hud/others_hud.h"
#include "windows/game_windows.h"

namespace orvessa {
namespace {

// Fills the HUD's view of an observation. The fighters are copied only when they have changed.
const ObservationStatus& StatusOf(const CombatWorld& world, ObservationStatus& status) {
  using Exit = ObservationStatus::Exit;
  const ObservationStore& seen = world.Observation();
  // The kind is converted directly, so the values of the two enumerations have to stay in step.
  status.kind = ObservationStatus::Kind(seen.Kind());
  status.inMatch = seen.InMatch();
  status.arena = world.arena;
  // A pending exit wins over a failed one, so a new attempt hides the earlier failure.
  status.exit = world.ExitPending() ? Exit::Pending : world.ExitFailed() ? Exit::Failed : Exit::NotAsked;
  status.viewYaw = seen.ViewYaw();
  status.viewPitch = seen.ViewPitch();
  status.revision = seen.Revision();
  // exchange stores the new revision and returns the old one. With 4 stored and 5 seen, 4 differs
  // from 5 and the fighters are copied; the next call compares 5 with 5 and returns here.
  if (std::exchange(status.fighterRevision, seen.FighterRevision()) == seen.FighterRevision()) return status;
  for (std::size_t side = 0; side < status.fighters.size(); ++side) {
    // The loop runs over the HUD's sides, so the store must hold at least as many fighters.
    const OlympiadFighter& fighter = seen.Fighters()[side];
    status.fighters[side] = {fighter.objectId, fighter.classId, fighter.hp,  fighter.maxHp,
                             fighter.cp,       fighter.maxCp,   fighter.name};
  }
  return status;
}

void WireObservation(Observation& hud, CombatWorld& world) {
  // The status lives inside the function and is reused, which keeps the fighters between calls.
  // The returned reference shows new values after the next call.
  hud.status = [&world, status = ObservationStatus()]() mutable -> const ObservationStatus& {
    return StatusOf(world, status);
  };
  // Leaving is a task; it is detached because the button does not wait for it.
  hud.bar.leaveObservation = [&world] { world.LeaveObservation().Detach(); };
  hud.bar.dismissObservation = [&world] { world.DismissObservation(); };
}

}  // namespace

void WireOthersHud(ClientFeatures& f) {
  f.othersHud = std::make_unique<OthersHud>(*f.hud, f.controls->movement);
  f.othersHud->Join(f.packets, f.uiPass);
  WireObservation(f.othersHud->observation, f.windows->Get<CombatWorld>());
}

}  // namespace orvessa
