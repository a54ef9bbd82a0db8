#pragma once

#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "client/sign_in/saved_account.h"

namespace orvessa {

// The classes of saved characters, which a vault need not store. They are kept in one preference, as rows of
// "account|world|object id|class id". Main thread.
class SavedCharacterClasses {
 public:
  static constexpr std::string_view Preference = "mobile.auth.character-classes";
  static constexpr char RowSeparator = ';', FieldSeparator = '|';
  static constexpr std::size_t MaximumRows = 1120;

  static std::vector<std::string> Rows();
  // If there are more than MaximumRows, drops the oldest, which come first.
  static void Save(std::vector<std::string> rows);
  // Replaces the rows of one world of the account.
  static void Remember(std::string_view account, int world, std::span<const SavedCharacter> fresh);
  static void Forget(std::string_view account);
  static void Clear();
  // Sets the class of every character, or -1 if it is unknown.
  static void Apply(SavedAccountSnapshot& snapshot);
};

}  // namespace orvessa
