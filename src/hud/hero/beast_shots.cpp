/*
 * Once a second at most, checks whether the companion's shots are in automatic use and, if not,
 * asks the server to switch on a kind that the bag holds. Soul and spirit shots are handled
 * separately, each with its own time before which no request is repeated. The setting is stored
 * per character, and switching it off also ends the automatic use of all three kinds.
 */
#include "hud/hero/beast_shots.h"

#include <algorithm>

#include "runtime/log.h"
#include "runtime/preferences.h"
#include "session/senders/automation_senders.h"

namespace orvessa {
namespace {

constexpr int SoulShot = 6645, SpiritShot = 6646, BlessedSpiritShot = 6647, SoulGroup = 2, SpiritGroup = 3;
constexpr double CheckSeconds = 1, RepeatSeconds = 10;

// Writes into `key`, to reuse its memory.
const std::string& BeastShotsKey(std::string& key, int character) {
  key = "mobile.beastshots.";
  Append(key, character);
  return key;
}

}  // namespace

bool BeastShots::BeastShotsAuto() const {
  return Prefs().GetInt(BeastShotsKey(key, c.Stores().world.PlayerId()), 1) != 0;
}

void BeastShots::SetBeastShotsAuto(bool on) {
  Prefs().Set(BeastShotsKey(key, c.Stores().world.PlayerId()), int(on));
  Prefs().Save();
  // The setting is stored first, so SyncBeastShots does not switch the shots on again meanwhile.
  // Switching on needs no request here, since the next check sends it.
  if (!on) DisableBeastShots().Detach();
}

void BeastShots::SyncBeastShots(const PetInfo& pet) {
  if (c.Now() < nextCheck || !c.Session() || pet.dead || c.Stores().inventorySkills.SnapshotPending()) return;
  nextCheck = c.Now() + CheckSeconds;
  if (!BeastShotsAuto()) return;
  Want({SoulShot}, nextSoulRequest);
  // The order is the preference: blessed shots are requested before plain ones if the bag has
  // both. If either is in use already, neither is requested.
  Want({BlessedSpiritShot, SpiritShot}, nextSpiritRequest);
}

// Requests the first of these kinds that is in the bag, unless one of them is in use already.
void BeastShots::Want(std::initializer_list<int> kinds, double& notBefore) {
  const InventorySkillsStore& bag = c.Stores().inventorySkills;
  if (c.Now() < notBefore || std::ranges::any_of(kinds, [&](int id) { return bag.IsShotAutomatic(id); })) return;
  for (const int id : kinds) {
    for (const auto& [objectId, item] : *bag.Items()) {
      if (item->itemId != id || item->count < 1) continue;
      // Set before the request is sent, so a failed one is also repeated only after RepeatSeconds.
      // With no shots in the bag it stays unchanged, and newly gained ones are noticed at the next
      // check.
      notBefore = c.Now() + RepeatSeconds;
      return RequestBeastShot(id, true).Detach();
    }
  }
}

Task<> BeastShots::DisableBeastShots() {
  for (const int id : {SoulShot, SpiritShot, BlessedSpiritShot}) {
    // Requests go out one after another, and each kind is checked only when its turn comes.
    if (c.Stores().inventorySkills.IsShotAutomatic(id)) co_await RequestBeastShot(id, false);
  }
}

Task<> BeastShots::RequestBeastShot(int itemId, bool enabled) {
  if (!c.Session()) co_return;
  try {
    co_await senders::SetAutomaticShot(*c.Session(), itemId, itemId == SoulShot ? SoulGroup : SpiritGroup, enabled);
  } catch (const std::exception& error) {
    LogWarning("OVSummon beast shot request failed · ", ErrorName(error));
  }
}

}  // namespace orvessa
