#pragma once

#include <memory>
#include <mutex>
#include <string>
#include <vector>

#include "client/sign_in/saved_account.h"
#include "engine/device/account_vault.h"
#include "runtime/semaphore.h"
#include "settings/base.h"

namespace orvessa {

// Asynchronous access to the device's vault, whose calls block. They run on a worker, one at a time, in the order in
// which they were made. Every failure becomes an InvalidOperationError with a text for the player, since the device's
// own message might quote a password. Create with make_shared.
class SavedAccountVault final : public WorkerTasks {
 public:
  explicit SavedAccountVault(std::shared_ptr<AccountVault> device) : device(std::move(device)) {}

  Task<SavedAccountSnapshot> Read();
  // Returns an empty secret unless the account belongs to that endpoint.
  Task<Secret> Password(std::string id, std::string endpoint);
  // Returns the account's id.
  Task<std::string> SaveVerified(std::string endpoint, std::string user, Secret secret);
  Task<> Characters(std::string id, int world, std::vector<SavedCharacter> characters);
  Task<> Delete(std::string id);
  Task<> Reset();
  // Waits for the call that is running. All later calls fail.
  void Dispose();

 private:
  template <class T, class F>
  Task<T> Run(F call);

  Semaphore turns{1};
  std::mutex gate;
  std::shared_ptr<AccountVault> device;
};

}  // namespace orvessa
