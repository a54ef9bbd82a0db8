#pragma once

#include <string>
#include <vector>

#include "runtime/clock.h"
#include "state/lobby/character_slot.h"

namespace orvessa {

// The square of the harbour town, where everybody begins.
inline constexpr WorldPosition SandboxSquare{82550, 148200, -3470};

// A character for an account's list, with the points of its level. The servers give it its id and its slot.
CharacterSlot SandboxCharacter(std::string name, int level, int race = 0, int sex = 0, int classId = 0);

struct SandboxAccount {
  // The default account: five characters, the last being deleted. Without a password it gets a random one.
  static SandboxAccount Own(std::string password = {});

  std::string login;
  std::string password;
  std::vector<CharacterSlot> characters;
};

// A row of the world list. All rows lead to the same characters and the same place; the tunnel serves the first only.
struct SandboxWorld {
  // Three: an open one, a full one, and one that is down.
  static std::vector<SandboxWorld> Several();

  int id = 1;
  bool up = true;
  int players = 12;
  int maximumPlayers = 500;
};

struct SandboxOptions {
  static const int AllInhabitants;

  std::vector<SandboxAccount> accounts{SandboxAccount::Own()};
  std::vector<SandboxWorld> worlds{SandboxWorld()};
  int maximumSlots = 7;
  bool creationLocked = false;
  int inhabitants = AllInhabitants;  // the actors that walk, fight and talk
  Clock* clock = &Clock::System();   // must outlive the servers
};

}  // namespace orvessa
