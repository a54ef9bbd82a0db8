#pragma once

#include <string>

#include "activities/raids/raid_watch.h"
#include "engine/ui/element.h"

namespace orvessa {

// "1:24:05", "32:10", or days and hours.
std::string RaidClock(std::int64_t seconds);
std::string RaidPhaseShort(const RaidTimer& timer);
std::string RaidPhaseCaption(RaidPhase phase);
// A span in the largest unit that names it.
std::string RaidHours(std::int64_t seconds);
// On the device's clock.
std::string RaidLocalTime(std::int64_t unixSeconds);
// The catalog's name for it, or the built-in one. `loading`: the catalog has not answered yet.
std::string RaidBossName(const RaidBossEntry& boss, bool& loading);
std::string RaidZoneName(int zoneId);
// The class that says the phase, and no other of its kind.
void ShowRaidPhase(engine::ui::Element& element, RaidPhase phase);

}  // namespace orvessa
