#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "client/sign_in/saved_account.h"
#include "engine/device/device.h"
#include "runtime/crypto.h"
#include "runtime/task.h"
#include "session/client_state.h"
#include "ui/ui_state.h"

namespace orvessa {

class SavedAccountVault;

struct AccountCredentials {
  std::string endpoint, user;
  Secret secret;
};

// The accounts that this device remembers, and all that reads or changes them. Except for Password no task fails:
// what goes wrong ends in `memoryNotice`, and never touches the sign-in.
class SavedAccounts final : public MainTasks {
 public:
  SavedAccounts(engine::Device& device, ClientState& client, UiState& ui) : device(device), client(client), ui(ui) {}
  ~SavedAccounts();

  // The first call opens the device's vault, if it has one, and begins to read it.
  void EnsureAccountVault();
  bool HasVault() const { return vault != nullptr; }
  const SavedAccountSnapshot& Saved() const { return saved; }
  bool MemoryLoading() const { return memoryLoading; }
  bool MemorySaving() const { return memorySaving; }
  // Neither the vault nor a sign-in is at work, so either may start.
  bool IsIdle() const { return !memoryLoading && !memorySaving && !client.busy; }

  Task<> ReloadSavedAccounts();
  // Fails with a text for the player.
  Task<Secret> Password(const SavedAccount& account);
  // `stored` hears the account's id as soon as it has one.
  Task<> RememberConfirmedAccount(AccountCredentials credentials, int world, std::vector<SavedCharacter> fresh,
                                  std::function<void(std::string)> stored);
  Task<> RefreshRememberedCharacters(std::weak_ptr<GameSession> owner, std::string id, int world,
                                     std::vector<SavedCharacter> fresh);
  Task<> DeleteSavedAccount(std::string id);
  Task<> ResetSavedAccounts();

  // ---- What the tab of the accounts shows beside them
  std::string memoryNotice;
  std::optional<std::string> memoryDeleteId;  // the account about which it asks
  bool memoryResetConfirm = false;
  void CloseQuestions();

 private:
  Task<> StoreCharacters(std::string id, int world, std::vector<SavedCharacter> fresh);
  [[nodiscard]] Subscription BeginSaving();

  engine::Device& device;
  ClientState& client;
  UiState& ui;

  std::shared_ptr<SavedAccountVault> vault;
  SavedAccountSnapshot saved;
  bool vaultInitialized = false, memoryLoading = false, memorySaving = false;
  std::int64_t memoryReadGeneration = 0;
};

}  // namespace orvessa
