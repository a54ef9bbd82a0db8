#pragma once

#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "sandbox/sandbox_options.h"
#include "state/lobby/character_template.h"

namespace orvessa::sandbox {

struct Character {
  CharacterSlot record;
  std::optional<double> deleteAt;
};

struct Account {
  const std::string login, password;
  std::vector<Character> characters;
};

// The accounts and their characters. A slot is a character's place in the list that was made last.
class Roster {
 public:
  static constexpr int DeletionSeconds = 7 * 24 * 3600;

  // The reasons for refusing a new character.
  enum Refusal { NoSuchKind, NoRoom, NameTaken, NameTooLong, NameForbidden, CreationClosed };

  explicit Roster(const SandboxOptions& options);

  static std::span<const CharacterTemplate> Templates();

  Account& First();
  Account* Find(std::string_view login);
  // Lists the characters, and first removes those whose deletion is due.
  std::vector<CharacterSlot> List(Account& account) const;
  Bytes ListPacket(Account& account) const;
  static Character* At(Account& account, int slot);

  std::optional<Refusal> Create(Account& account, CharacterSlot character);
  void BeginDeletion(Character& character) const { character.deleteAt = clock.Now() + DeletionSeconds; }

 private:
  void Add(Account& account, CharacterSlot character);
  bool IsTaken(std::string_view name) const;

  Clock& clock;
  const int maximumSlots;
  const bool creationLocked;
  std::vector<Account> accounts;
  int nextObjectId = 1001;
};

}  // namespace orvessa::sandbox
