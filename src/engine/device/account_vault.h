#pragma once

#include <string>

#include "engine/base.h"
#include "runtime/crypto.h"

namespace engine {

/// Accounts that the player has signed in with, and their passwords. The calls may block: make them from one serial
/// worker. Ids are hexadecimal.
class AccountVault {
 public:
  virtual ~AccountVault() = default;

  /// JSON without secrets: {"status": "ready", "accounts": [{"id", "endpoint", "login", "characters": […]}]}.
  /// With another status only Reset works.
  virtual std::string Snapshot() = 0;
  /// The password of the account, or empty unless it belongs to that endpoint.
  virtual Secret Password(const std::string& id, const std::string& endpoint) = 0;
  /// Saves an account whose password has proved right, and returns its id, which stays the same for the same endpoint
  /// and user.
  virtual std::string SaveVerified(const std::string& endpoint, const std::string& user, Secret password) = 0;
  /// Replaces the account's characters on one world by {"characters": […]}. False when there is no such account.
  virtual bool SaveCharacters(const std::string& id, int world, const std::string& json) = 0;
  virtual void Delete(const std::string& id) = 0;
  virtual void Reset() = 0;
};

}  // namespace engine
