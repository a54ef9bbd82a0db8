/*
 * Keeps the accounts and their characters in memory, checks new characters and times deletions.
 * Characters from the options and those made by players both get their id in Add, but only the
 * latter are checked, in Create. Deletion is lazy: a deadline is noted, and the next List removes
 * what is due and numbers the rest. Accounts are added only in the constructor, so pointers to
 * them stay good afterwards, while a pointer to a character lasts only until its account's vector
 * changes.
 */
#include "sandbox/server/roster.h"

#include <algorithm>

#include "runtime/numbers.h"
#include "runtime/text.h"
#include "sandbox/packets/character_packets.h"
#include "state/lobby/character_lobby_requests.h"

namespace orvessa::sandbox {
namespace {

using Stats = std::array<int, CharacterTemplate::StatCount>;

constexpr CharacterTemplate Kind(int race, int classId, Stats stats) {
  return {race, classId, stats, {10, 10, 10, 10, 10, 10}, {70, 70, 70, 70, 70, 70}};
}

constexpr CharacterTemplate Kinds[] = {
    Kind(0, 0, {42, 32, 40, 20, 16, 24}),  Kind(0, 10, {20, 24, 26, 42, 24, 38}), Kind(1, 18, {36, 40, 34, 22, 18, 24}),
    Kind(1, 25, {18, 28, 24, 38, 28, 38}), Kind(2, 31, {44, 36, 30, 24, 16, 24}), Kind(2, 38, {22, 26, 22, 46, 22, 36}),
    Kind(3, 44, {44, 26, 48, 16, 14, 26}), Kind(3, 49, {28, 22, 32, 32, 18, 42}), Kind(4, 53, {40, 28, 46, 20, 14, 26}),
};

// At Unix time 1,750,000,000 Create gives at least id 1,000,000,000, and an int holds up to
// 2,147,483,647.
constexpr std::int64_t UnixTimeOfFirstId = 750'000'000;  // leaves enough ids for decades

// Judges whole code points, so a letter of several bytes counts as one. Spaces, punctuation and
// the empty name are refused.
bool IsPlainName(std::string_view name) {
  for (const char32_t c : CodePoints(name)) {
    if (!IsLetter(c) && !IsDigit(c)) return false;
  }
  return !name.empty();
}

}  // namespace

Roster::Roster(const SandboxOptions& options)
    : clock(*options.clock), maximumSlots(options.maximumSlots), creationLocked(options.creationLocked) {
  for (const SandboxAccount& given : options.accounts) {
    accounts.push_back({given.login, given.password, {}});
    for (const CharacterSlot& character : given.characters) Add(accounts.back(), character);
  }
}

std::span<const CharacterTemplate> Roster::Templates() { return Kinds; }

Account& Roster::First() {
  if (accounts.empty()) throw InvalidOperationError("The sandbox has no account");
  return accounts.front();
}

Account* Roster::Find(std::string_view login) {
  const auto found = std::ranges::find_if(accounts, [login](Account& a) { return EqualsNoCase(a.login, login); });
  return found == accounts.end() ? nullptr : &*found;
}

// Changes the account although the roster is const. If the first of three characters is due, the
// other two move from slots 1 and 2 to 0 and 1.
std::vector<CharacterSlot> Roster::List(Account& account) const {
  const double now = clock.Now();
  std::erase_if(account.characters, [now](const Character& c) { return c.deleteAt && *c.deleteAt <= now; });
  std::vector<CharacterSlot> slots;
  for (const Character& character : account.characters) {
    CharacterSlot& slot = slots.emplace_back(character.record);
    slot.slot = static_cast<int>(slots.size()) - 1;
    // Zero means no deletion, so a character with 0.3 seconds left, which would round to 0, is
    // shown with 1.
    slot.deleteSeconds = character.deleteAt ? std::max(1, RoundTo<int>(*character.deleteAt - now)) : 0;
  }
  return slots;
}

Bytes Roster::ListPacket(Account& account) const {
  return packets::CharacterList(List(account), maximumSlots, creationLocked);
}

Character* Roster::At(Account& account, int slot) {
  return slot >= 0 && slot < std::ssize(account.characters) ? &account.characters[slot] : nullptr;
}

// Returns nothing on success. The first failed check gives the reason, so a full account hears
// NoRoom even if the name is taken too.
std::optional<Roster::Refusal> Roster::Create(Account& account, CharacterSlot character) {
  const auto* kind = std::ranges::find(Kinds, character.classId, &CharacterTemplate::classId);
  if (kind == std::end(Kinds) || kind->race != character.race) return NoSuchKind;
  if (creationLocked) return CreationClosed;
  if (std::ssize(account.characters) >= maximumSlots) return NoRoom;
  if (Length16(character.name) > CharacterLobbyRequests::MaxNameLength) return NameTooLong;
  if (!IsPlainName(character.name)) return NameForbidden;
  if (IsTaken(character.name)) return NameTaken;
  // Ids increase across restarts: clients store settings by id, and a new character must not get those of an old one.
  nextObjectId = std::max<std::int64_t>(nextObjectId, ToUnix(clock.Utc()) - UnixTimeOfFirstId);
  Add(account, std::move(character));
  return {};
}

// Turns the seconds left in the record into a deadline on the clock; 0 leaves the character
// without one.
void Roster::Add(Account& account, CharacterSlot character) {
  character.objectId = nextObjectId++;
  const int seconds = character.deleteSeconds;
  account.characters.push_back({std::move(character), {}});
  if (seconds > 0) account.characters.back().deleteAt = clock.Now() + seconds;
}

// Looks through all accounts and ignores case. A character in deletion keeps its name until List
// removes it.
bool Roster::IsTaken(std::string_view name) const {
  for (const Account& account : accounts) {
    for (const Character& character : account.characters) {
      if (EqualsNoCase(character.record.name, name)) return true;
    }
  }
  return false;
}

}  // namespace orvessa::sandbox
