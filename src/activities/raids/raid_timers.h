#pragma once

#include "activities/raids/raid_watch.h"
#include "engine/ui/controls/label.h"
#include "runtime/clock.h"
#include "ui/base.h"

namespace orvessa {

// What the window of the raids and their timers on the HUD have in common.
class RaidTimers {
 public:
  static constexpr int ZoneLowSeconds = 300;
  static constexpr std::string_view ZoneOnHudKey = "mobile.raid.zone-hud";

  explicit RaidTimers(Clock& clock) : clock(clock) {}

  double Now() const { return clock.Now(); }
  std::int64_t UnixNow() const { return ToUnix(serverClock()); }
  int ZoneSeconds() const { return state.ActiveRemaining(Now()); }
  // Whether the HUD shows the time that is left in a hunting zone.
  bool ZoneOnHud() const;
  void ToggleZoneOnHud();

  // By which the bosses come back. The clock of a PC may be wrong.
  std::function<UtcTicks()> serverClock = [this] { return clock.Utc(); };

  MainRaidState state;
  RaidWatch watch;
  std::int64_t hudRevision = 0;  // other rows belong on the HUD

 private:
  Clock& clock;
};

// The elements that follow one boss. They are written only when what they show has changed.
struct RaidLiveRow {
  void Update(const RaidTimers& timers);

  const RaidBossEntry* boss;
  Ref<Element> element;  // has the class of the phase
  Ref<Label> time;
  Ref<Label> caption{}, name{};  // may be none
  std::optional<RaidPhase> phase{};
  std::int64_t shown = -1;
  bool nameFinal = false;
};

}  // namespace orvessa
