#pragma once

#include "activities/raids/raid_watch.h"
#include "engine/ui/controls/label.h"
#include "runtime/clock.h"
#include "ui/base.h"

namespace orvessa {

// Data shared by the raid window and the raid timers on the HUD.
class RaidTimers {
 public:
  static constexpr int ZoneLowSeconds = 300;
  static constexpr std::string_view ZoneOnHudKey = "mobile.raid.zone-hud";

  explicit RaidTimers(Clock& clock) : clock(clock) {}

  double Now() const { return clock.Now(); }
  std::int64_t UnixNow() const { return ToUnix(serverClock()); }
  int ZoneSeconds() const { return store.ActiveRemaining(Now()); }
  // True when the HUD shows the time left in a hunting zone.
  bool ZoneOnHud() const;
  void ToggleZoneOnHud();

  // The server's clock, which decides when bosses return. The clock of a PC may be wrong.
  std::function<UtcTicks()> serverClock = [this] { return clock.Utc(); };

  RaidStore store;
  RaidWatch watch;
  std::int64_t hudRevision = 0;  // changes when the HUD needs other rows

 private:
  Clock& clock;
};

// The elements of one boss. They are only updated when their content has changed.
struct RaidLiveRow {
  void Update(const RaidTimers& timers);

  const RaidBossEntry* boss;
  Ref<Element> element;  // has the class of the phase
  Ref<Label> time;
  Ref<Label> caption{}, name{};  // may be null
  std::optional<RaidPhase> phase{};
  std::int64_t shown = -1;
  bool nameFinal = false;
};

}  // namespace orvessa
