#pragma once

#include <cstdint>
#include <map>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "data/tables/raid_catalog.h"
#include "state/raids/raid_store.h"

namespace orvessa {

// The observed state of a boss. Times are Unix seconds, 0: not known. The boss died between `deadFrom` and `deadTo`.
struct RaidSighting {
  static constexpr int NotReported = -1;  // not reported since the sign-in

  int state = NotReported;
  std::int64_t aliveAt = 0, deadFrom = 0, deadTo = 0;

  bool operator==(const RaidSighting&) const = default;
};

enum class RaidPhase { Unknown, Alive, Fighting, Dead, Waiting, Window, Overdue };

struct RaidTimer {
  // Order on the HUD: the next events come first.
  std::int64_t HudOrder() const;
  // Changes whenever the text of the countdown does.
  std::int64_t TextKey() const;

  RaidPhase phase = RaidPhase::Unknown;
  std::int64_t seconds = 0;  // for Waiting: until it may return; for Window: until it must have returned

  bool operator==(const RaidTimer&) const = default;
};

// Calculates when bosses return, from their observed deaths, and keeps the bosses pinned by the player. Both survive
// the sign-in. Observations belong to one game world.
class RaidWatch {
 public:
  static constexpr int PinLimit = 12, SightingLimit = 1100;
  static constexpr std::int64_t UncertainSeconds = 21600;  // greatest uncertainty for a countdown
  static constexpr std::string_view PinsKey = "mobile.raid.pins", SightingsKey = "mobile.raid.sightings";

  // Sets the player's world. Each world has its own observations.
  void Enter(int gameWorld);
  // Called after a disconnect. The stored times are kept.
  void Leave();

  void Observe(std::span<const RaidBossSpawn> spawns, const RaidCatalog* catalog, std::int64_t now);
  // Returns null for a boss that was never observed.
  const RaidSighting* Find(int bossId) const;
  RaidTimer TimerOf(const RaidBossEntry& boss, std::int64_t now) const;

  const std::vector<int>& Pins();
  bool IsPinned(int bossId);
  // Returns false when too many bosses are pinned already.
  bool TogglePin(int bossId);

 private:
  static std::map<int, RaidSighting> Read(std::string_view text);
  std::string Written() const;
  std::string Key() const;

  std::map<int, RaidSighting> sightings;
  int world = -1;  // -1: none
  std::vector<int> pins;
  bool pinsRead = false;
};

}  // namespace orvessa
