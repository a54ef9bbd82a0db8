#pragma once

#include <string>

#include "activities/raids/raid_watch.h"
#include "engine/ui/element.h"

namespace orvessa {

// Returns a countdown as text: "1:24:05", "32:10", or days and hours.
std::string RaidClock(std::int64_t seconds);
std::string RaidPhaseShort(const RaidTimer& timer);
std::string RaidPhaseCaption(RaidPhase phase);
// Returns a time span in its largest unit.
std::string RaidHours(std::int64_t seconds);
// Returns a time in the device's time zone.
std::string RaidLocalTime(std::int64_t unixSeconds);
// Returns the name from the catalog, or the built-in one. Sets `loading` while the catalog has not answered yet.
std::string RaidBossName(const RaidBossEntry& boss, bool& loading);
std::string RaidZoneName(int zoneId);
// Gives the element the class of the phase, and removes those of the others.
void ShowRaidPhase(engine::ui::Element& element, RaidPhase phase);

}  // namespace orvessa
