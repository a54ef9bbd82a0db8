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

// The accounts saved on this device, with all operations on them. Only the task of Password can fail: any other failure
// ends up in `memoryNotice`, and never affects the sign-in.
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
  // True when neither the vault nor a sign-in is busy, so either may start.
  bool IsIdle() const { return !memoryLoading && !memorySaving && !client.busy; }

  Task<> ReloadSavedAccounts();
  // Fails with a text for the player.
  Task<Secret> Password(const SavedAccount& account);
  // `stored` is called with the account's id as soon as there is one.
  Task<> RememberConfirmedAccount(AccountCredentials credentials, int world, std::vector<SavedCharacter> fresh,
                                  std::function<void(std::string)> stored);
  Task<> RefreshRememberedCharacters(std::weak_ptr<GameSession> owner, std::string id, int world,
                                     std::vector<SavedCharacter> fresh);
  Task<> DeleteSavedAccount(std::string id);
  Task<> ResetSavedAccounts();

  // ---- What the accounts' tab shows besides the accounts
  std::string memoryNotice;
  std::optional<std::string> memoryDeleteId;  // account whose deletion has to be confirmed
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
