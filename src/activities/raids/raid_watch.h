#pragma once

#include <cstdint>
#include <map>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "data/tables/raid_catalog.h"
#include "state/raids/raid_state.h"

namespace orvessa {

// What the client has seen of a boss. Times are Unix seconds, 0 for not known; it died between the last two.
struct RaidSighting {
  static constexpr int NotReported = -1;  // since the sign-in

  int state = NotReported;
  std::int64_t aliveAt = 0, deadFrom = 0, deadTo = 0;

  bool operator==(const RaidSighting&) const = default;
};

enum class RaidPhase { Unknown, Alive, Fighting, Dead, Waiting, Window, Overdue };

struct RaidTimer {
  // For the eye: whatever is next comes first.
  std::int64_t HudOrder() const;
  // Changes when the text of the countdown does.
  std::int64_t TextKey() const;

  RaidPhase phase = RaidPhase::Unknown;
  std::int64_t seconds = 0;  // until it may come back, or until it must have; of these two phases alone

  bool operator==(const RaidTimer&) const = default;
};

// When the bosses come back, reckoned from what was seen of them, and which the player wants on his screen. Both
// outlive the sign-in; what was seen belongs to one game world.
class RaidWatch {
 public:
  static constexpr int PinLimit = 12, SightingLimit = 1100;
  static constexpr std::int64_t UncertainSeconds = 21600;  // the widest time of death that still gives a countdown
  static constexpr std::string_view PinsKey = "mobile.raid.pins", SightingsKey = "mobile.raid.sightings";

  // The world that the player is in, and the host of its login server. Another one has other sightings.
  void Enter(std::string_view loginHost, int gameWorld);
  // After a disconnect: the times are kept.
  void Leave();

  void Observe(std::span<const RaidBossSpawn> spawns, const RaidCatalog* catalog, std::int64_t now);
  // Null for a boss that was never seen.
  const RaidSighting* Find(int bossId) const;
  RaidTimer TimerOf(const RaidBossEntry& boss, std::int64_t now) const;

  const std::vector<int>& Pins();
  bool IsPinned(int bossId);
  // False when there are too many already.
  bool TogglePin(int bossId);

 private:
  static std::map<int, RaidSighting> Read(std::string_view text);
  std::string Written() const;
  std::string Key() const;

  std::map<int, RaidSighting> sightings;
  std::string host;
  int world = -1;  // -1: none
  std::vector<int> pins;
  bool pinsRead = false;
};

}  // namespace orvessa
