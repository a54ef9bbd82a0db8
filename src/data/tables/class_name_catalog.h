#pragma once

#include <string>

namespace orvessa {

// The names of the characters' classes, from a built-in table that is read on first use. Main thread.
class ClassNameCatalog {
 public:
  // Makes CharacterLobby::ClassName use this catalog first.
  static void Register();
  // Undoes Register and forgets the table.
  static void Reset();

  // Returns the name in the player's language; empty for a class that the table does not contain.
  static std::string Name(int id);
};

}  // namespace orvessa
