/*
 * Merges favourite ids from the server, from the player's own changes and from an older list in
 * the preferences into one list without duplicates. Before the first server packet, Ids() fills it
 * from the older list; Apply() then rebuilds it and replays the changes. Add() dereferences the
 * optional list, so the list must exist before it is called.
 */
#include "activities/teleports/favorite_places.h"

#include <algorithm>

#include "runtime/preferences.h"
#include "runtime/text_numbers.h"
#include "state/text_parts.h"

namespace orvessa {

std::vector<int> FavoritePlaces::Legacy() {
  const std::string kept = Prefs().GetText(LegacyKey);
  std::vector<int> found;
  for (const std::string_view part : NonEmptyParts(kept, ',')) {
    // Text that is no number becomes 0 and is dropped, so "5,x,5,7" gives 5 and 7.
    const int id = ParseInteger<int>(part).value_or(0);
    if (id > 0 && std::ranges::count(found, id) == 0) found.push_back(id);
  }
  return found;
}

bool FavoritePlaces::Moved() const {
  return owner.character() != 0 && Prefs().GetInt(Concat(MovedKey, owner.character())) != 0;
}

const std::vector<int>& FavoritePlaces::Ids() {
  if (!ids) {
    ids.emplace();
    if (!Moved()) std::ranges::for_each(Legacy(), [this](int id) { Add(id); });
  }
  return *ids;
}

bool FavoritePlaces::Contains(int id) { return std::ranges::count(Ids(), id) > 0; }

void FavoritePlaces::Add(int id) {
  if (std::ssize(*ids) < Limit && std::ranges::count(*ids, id) == 0) ids->push_back(id);
}

bool FavoritePlaces::Toggle(int id) {
  // Contains() goes through Ids(), which creates the list that the lines below dereference.
  const bool on = !Contains(id);
  if (on && std::ssize(*ids) >= Limit) return false;
  on ? Add(id) : void(std::erase(*ids, id));
  ++revision;
  // An offline change stays out of `changes`, so the next server list replaces it.
  if (!owner.online()) return true;
  changes[id] = on;
  owner.send(id, on);
  return true;
}

bool FavoritePlaces::Apply(ByteSpan packet) {
  if (!server.Apply(packet)) return false;
  ids.emplace();
  for (const std::int32_t id : server.Ids()) {
    if (id > 0) Add(id);
  }
  // This runs before the replay and skips ids in `changes`, so an old favourite that the player
  // has just removed is not sent again.
  MoveLegacy();
  for (const auto& [id, on] : changes) on ? Add(id) : void(std::erase(*ids, id));
  ++revision;
  return true;
}

// The move is marked as done before anything is sent, so an interrupted move is not started again.
void FavoritePlaces::MoveLegacy() {
  if (owner.character() == 0 || !owner.online() || Moved() || !owner.catalogKnown()) return;
  Prefs().Set(Concat(MovedKey, owner.character()), 1);
  Prefs().Save();
  for (const int id : Legacy()) {
    if (std::ssize(*ids) >= Limit) return;
    if (std::ranges::count(*ids, id) > 0 || changes.contains(id) || !owner.listed(id)) continue;
    Add(id);
    owner.send(id, true);
  }
}

void FavoritePlaces::Reset() {
  server.Reset();
  ids.reset();
  changes.clear();
  ++revision;
}

}  // namespace orvessa
