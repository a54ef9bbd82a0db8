#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "measure/base.h"
#include "ui/auth/saved_character.h"

namespace orvessa {

// An account that a server has once accepted on this device. Its password stays in the vault.
struct SavedAccount {
  std::string id;
  std::string endpoint;  // "host:port" of the login server
  std::string login;
  std::vector<SavedCharacter> characters;
};

struct SavedAccountSnapshot {
  // Any other status means that the store is damaged.
  static constexpr char Usable[] = "ready", KeyMissing[] = "key_missing", Unavailable[] = "unavailable",
                        NoVault[] = "android_only";

  std::string status = Usable;
  std::vector<SavedAccount> accounts;

  bool Ready() const { return status == Usable; }
};

}  // namespace orvessa
