#pragma once

#include <string>

namespace orvessa {

// The names of the characters' classes, from a built-in table that is read at the first question. Main thread.
class ClassNameCatalog {
 public:
  // From now on CharacterLobby::ClassName asks here first.
  static void Register();
  // Undoes Register and forgets the table.
  static void Reset();

  // In the player's language; empty for a class that the table lacks.
  static std::string Name(int id);
};

}  // namespace orvessa
