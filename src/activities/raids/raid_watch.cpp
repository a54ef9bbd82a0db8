/*
 * Turns reports about raid bosses into sightings and calculates countdowns from them. Enter loads
 * the sightings of a world, Observe merges each report into them and writes them back, and TimerOf
 * derives the phase for a given time without changing anything. Enter has to come before Observe,
 * because the world is part of the key under which the sightings are stored. Pins are read on
 * first use and are shared by all worlds.
 */
#include "activities/raids/raid_watch.h"

#include <algorithm>

#include "runtime/preferences.h"
#include "runtime/text_numbers.h"
#include "state/text_parts.h"

namespace orvessa {
namespace {

constexpr std::int64_t Day = 86400, Hour = 3600;

// Returns nothing unless the text consists of digits.
std::optional<std::int64_t> PlainNumber(std::string_view text) {
  // The test for empty text is needed because all_of is true for an empty range. Signs and spaces
  // are rejected as well.
  if (text.empty() || !std::ranges::all_of(text, IsAsciiDigit)) return std::nullopt;
  return ParseInteger<std::int64_t>(text);
}

// Gives 0, which the callers discard, for malformed text and for numbers above the int range. Thus
// 4294967297 does not wrap around to id 1.
int PlainId(std::string_view text) {
  const std::int64_t id = PlainNumber(text).value_or(0);
  return id <= std::numeric_limits<int>::max() ? int(id) : 0;
}

}  // namespace

// ---- Timers

std::int64_t RaidTimer::HudOrder() const {
  // The offsets keep the phases apart: a window with 600 seconds left gives 601 and precedes a
  // wait of 60 seconds, 3000000060. Adding 1 puts a window with 0 seconds left behind an overdue
  // boss.
  switch (phase) {
    case RaidPhase::Overdue: return 0;
    case RaidPhase::Window: return seconds + 1;
    case RaidPhase::Fighting: return 2'000'000'000;
    case RaidPhase::Waiting: return seconds + 3'000'000'000;
    case RaidPhase::Alive: return 9'000'000'000;
    default: return 10'000'000'000;
  }
}

// From one day on only full hours count: 90000 seconds give 1000025, and so does each value up to
// 93599. The offset keeps these keys apart from plain seconds, such as 25.
std::int64_t RaidTimer::TextKey() const {
  constexpr std::int64_t AboveAllSeconds = 1'000'000;
  return seconds >= Day ? seconds / Hour + AboveAllSeconds : seconds;
}

RaidTimer RaidWatch::TimerOf(const RaidBossEntry& boss, std::int64_t now) const {
  const RaidSighting* seen = Find(boss.id);
  if (!seen) return {};
  if (seen->state == RaidBossSpawn::Alive) return {RaidPhase::Alive};
  if (seen->state == RaidBossSpawn::Fighting) return {RaidPhase::Fighting};
  // The state need not be Dead, so a death loaded from storage also gives a countdown. With a
  // death between 1000 and 4600 and a respawn after 36000 to 50400 seconds, the window lasts from
  // 37000 to 55000. A wider death interval than allowed gives no countdown.
  if (seen->deadTo > 0 && boss.respawn > 0 && seen->deadTo - seen->deadFrom <= UncertainSeconds) {
    const std::int64_t earliest = seen->deadFrom + boss.EarliestRespawn(), latest = seen->deadTo + boss.LatestRespawn();
    if (now < earliest) return {RaidPhase::Waiting, earliest - now};
    if (now > latest) return {RaidPhase::Overdue};
    return {RaidPhase::Window, latest - now};
  }
  return {seen->deadTo > 0 || seen->state == RaidBossSpawn::Dead ? RaidPhase::Dead : RaidPhase::Unknown};
}

const RaidSighting* RaidWatch::Find(int bossId) const {
  const auto found = sightings.find(bossId);
  return found == sightings.end() ? nullptr : &found->second;
}

void RaidWatch::Observe(std::span<const RaidBossSpawn> spawns, const RaidCatalog* catalog, std::int64_t now) {
  for (const RaidBossSpawn& spawn : spawns) {
    // At the limit new bosses are skipped, but known ones are still updated.
    if (!sightings.contains(spawn.npcId) && std::ssize(sightings) >= SightingLimit) continue;
    RaidSighting& seen = sightings[spawn.npcId];
    seen.state = spawn.state;
    const RaidBossEntry* boss = catalog ? catalog->Find(spawn.npcId) : nullptr;
    if (spawn.state != RaidBossSpawn::Dead) {
      // Replaces the whole sighting, which also clears the times of an earlier death.
      seen = {spawn.state, now};
    } else if (spawn.deadAt > 0) {
      seen.deadFrom = seen.deadTo = spawn.deadAt;
    } else if (seen.deadTo == 0 && seen.aliveAt > 0) {
      // The death lies between the last living sighting and now. Later reports of the same death
      // skip this branch, so they do not widen the interval.
      seen.deadFrom = seen.aliveAt;
      seen.deadTo = now;
    } else if (seen.deadTo > 0 && boss && boss->respawn >= 1 && seen.deadTo + boss->LatestRespawn() < now) {
      // The boss must have returned and died again unobserved.
      seen.deadFrom += boss->EarliestRespawn();
      // For a death between 1000 and 4600, delays of 36000 to 50400 and a report at 60000, the new
      // interval is 37000 to 60000. At 23000 seconds it is too uncertain for a countdown.
      seen.deadTo = now;
    }
  }
  Prefs().Set(Key(), Written());
  Prefs().Save();
}

// ---- Stored data

std::string RaidWatch::Key() const { return Concat(SightingsKey, '.', world); }

void RaidWatch::Enter(int gameWorld) {
  if (world == gameWorld) return;
  world = gameWorld;
  if (!Prefs().Has(Key()) && Prefs().Has(SightingsKey)) {
    // Earlier versions did not distinguish worlds. The first world inherits their data.
    Prefs().Set(Key(), Prefs().GetText(SightingsKey));
    // Without the removal, the next world entered would inherit the same data.
    Prefs().Remove(SightingsKey);
    Prefs().Save();
  }
  sightings = Read(Prefs().GetText(Key()));
}

// Forgetting the world makes the next Enter read the stored times again, with each state back to
// NotReported.
void RaidWatch::Leave() {
  world = -1;
  sightings.clear();
}

std::map<int, RaidSighting> RaidWatch::Read(std::string_view text) {
  std::map<int, RaidSighting> read;
  for (const std::string_view entry : NonEmptyParts(text, ';')) {
    const auto fields = Split(entry, ':');
    if (fields.size() != 4 || PlainId(fields[0]) < 1) continue;
    const auto time = [&](std::size_t index) { return PlainNumber(fields[index]).value_or(0); };
    const std::int64_t from = time(2);
    // An unreadable time becomes 0, and the maximum keeps the end of the interval from preceding
    // its start.
    read[PlainId(fields[0])] = {RaidSighting::NotReported, time(1), from, std::max(from, time(3))};
    if (std::ssize(read) >= SightingLimit) break;
  }
  return read;
}

// Writes id, aliveAt, deadFrom and deadTo, as in "7:1000:1000:4600;". The state is not stored.
std::string RaidWatch::Written() const {
  std::string text;
  for (const auto& [id, seen] : sightings) {
    if (seen.aliveAt != 0 || seen.deadTo != 0)
      Append(text, Concat(id, ':', seen.aliveAt, ':', seen.deadFrom, ':', seen.deadTo, ';'));
  }
  return text;
}

const std::vector<int>& RaidWatch::Pins() {
  // The flag is set on the first call, so the preferences are read only once.
  if (std::exchange(pinsRead, true)) return pins;
  const std::string kept = Prefs().GetText(PinsKey);
  for (const std::string_view part : NonEmptyParts(kept, ',')) {
    const int id = PlainId(part);
    if (id > 0 && std::ssize(pins) < PinLimit && std::ranges::count(pins, id) == 0) pins.push_back(id);
  }
  return pins;
}

bool RaidWatch::IsPinned(int bossId) { return std::ranges::count(Pins(), bossId) > 0; }

bool RaidWatch::TogglePin(int bossId) {
  // This call also loads the stored pins, which must happen before the list is used directly
  // below.
  const bool pinned = IsPinned(bossId);
  if (!pinned && std::ssize(pins) >= PinLimit) return false;
  pinned ? void(std::erase(pins, bossId)) : pins.push_back(bossId);
  std::string text;
  for (const int id : pins) Append(text, text.empty() ? Concat(id) : Concat(',', id));
  Prefs().Set(PinsKey, text);
  Prefs().Save();
  return true;
}

}  // namespace orvessa
