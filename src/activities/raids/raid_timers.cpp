/*
 * Keeps the preference for the zone's row on the HUD and renews a boss's row, touching its texts
 * only when the phase or the time's TextKey changes, or while the name is still loading.
 */
#include "activities/raids/raid_timers.h"

#include "activities/raids/raid_texts.h"
#include "runtime/preferences.h"

namespace orvessa {

// Without a stored choice the zone is shown.
bool RaidTimers::ZoneOnHud() const { return Prefs().GetInt(ZoneOnHudKey, 1) != 0; }

void RaidTimers::ToggleZoneOnHud() {
  Prefs().Set(ZoneOnHudKey, int(!ZoneOnHud()));
  Prefs().Save();
  // RaidHud compares this number on its next tick and rebuilds its rows.
  ++hudRevision;
}

void RaidLiveRow::Update(const RaidTimers& timers) {
  const RaidTimer timer = timers.watch.TimerOf(*boss, timers.UnixNow());
  if (phase != timer.phase) {
    phase = timer.phase;
    // Forces the time text to be written for the new phase.
    shown = -1;
    ShowRaidPhase(*element, timer.phase);
    if (caption) caption->SetText(RaidPhaseCaption(timer.phase));
  }
  if (std::exchange(shown, timer.TextKey()) != timer.TextKey()) time->SetText(RaidPhaseShort(timer));
  if (!name || nameFinal) return;
  bool loading = false;
  name->SetText(RaidBossName(*boss, loading));
  nameFinal = !loading;
}

}  // namespace orvessa
