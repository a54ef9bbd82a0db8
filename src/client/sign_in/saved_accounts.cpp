/*
 * Keeps an in-memory snapshot of the saved accounts in step with the vault. Changes go to the
 * vault first, then to the remembered character classes, and then a reload replaces the snapshot.
 * Two flags, one for reading and one for saving, keep deletion and reset from overlapping with
 * other work, and failures of the changes end as notices for the player.
 */
#include "client/sign_in/saved_accounts.h"

#include <algorithm>

#include "client/sign_in/saved_account_vault.h"
#include "client/sign_in/saved_character_classes.h"
#include "protocol/localization.h"

namespace orvessa {

SavedAccounts::~SavedAccounts() {
  // Tasks stop before the vault is closed; Dispose() then waits for a device call that is still
  // running.
  StopTasks();
  if (vault) vault->Dispose();
}

void SavedAccounts::EnsureAccountVault() {
  if (std::exchange(vaultInitialized, true)) return;
  if (!device.vault) {
    saved.status = SavedAccountSnapshot::NoVault;
    return;
  }
  vault = std::make_shared<SavedAccountVault>(device.vault);
  ReloadSavedAccounts().Detach();
}

Task<> SavedAccounts::ReloadSavedAccounts() {
  if (!vault) co_return;
  memoryLoading = true;
  // Only the newest read may publish. If read 2 starts while read 1 is waiting, read 1 finds 1 !=
  // 2 and leaves, and memoryLoading stays true until read 2 is done.
  const std::int64_t generation = ++memoryReadGeneration;
  SavedAccountSnapshot read;
  try {
    read = co_await vault->Read();
    SavedCharacterClasses::Apply(read);
  } catch (const std::exception&) {
    // Leaves no accounts and a status that is not Ready(), so passwords and saving are refused
    // until a later read succeeds.
    read = {.status = SavedAccountSnapshot::Unavailable};
  }
  if (generation != memoryReadGeneration) co_return;
  saved = std::move(read);
  memoryLoading = false;
  ui.toolkitDirty = true;
}

Task<Secret> SavedAccounts::Password(const SavedAccount& account) {
  // Both id and endpoint must match the snapshot, so a password isn't requested for a server other
  // than the account's own.
  const bool known = std::ranges::any_of(saved.accounts, [&](const SavedAccount& other) {
    return other.id == account.id && other.endpoint == account.endpoint;
  });
  if (!vault || !saved.Ready() || !known) throw InvalidOperationError(L::T("Сохранённый аккаунт недоступен"));
  return vault->Password(account.id, account.endpoint);
}

Subscription SavedAccounts::BeginSaving() {
  memorySaving = true;
  // Cleared when the returned object is destroyed, so every way out of the calling coroutine,
  // including an exception, ends the saving state and redraws.
  return Subscription([this] {
    memorySaving = false;
    ui.toolkitDirty = true;
  });
}

Task<> SavedAccounts::StoreCharacters(std::string id, int world, std::vector<SavedCharacter> fresh) {
  // If the vault refuses, the exception skips the next two steps and the remembered classes stay
  // as they were.
  co_await vault->Characters(id, world, fresh);
  SavedCharacterClasses::Remember(id, world, fresh);
  co_await ReloadSavedAccounts();
}

Task<> SavedAccounts::RememberConfirmedAccount(AccountCredentials credentials, int world,
                                               std::vector<SavedCharacter> fresh,
                                               std::function<void(std::string)> stored) {
  if (!vault) co_return;
  // Begun before the check below, so that its early return also redraws and the notice appears.
  const Subscription saving = BeginSaving();
  if (!saved.Ready()) {
    memoryNotice = L::T("Вход подтверждён. Для сохранения сначала очисти недоступную память аккаунтов.");
    co_return;
  }
  try {
    const std::string id =
        co_await vault->SaveVerified(credentials.endpoint, credentials.user, std::move(credentials.secret));
    // Called before the characters are stored, so the caller has the id even if that step fails.
    stored(id);
    co_await StoreCharacters(id, world, std::move(fresh));
  } catch (const std::exception&) {
    memoryNotice = L::T("Вход выполнен, но аккаунт не сохранён. Проверь память аккаунтов.");
  }
}

Task<> SavedAccounts::RefreshRememberedCharacters(std::weak_ptr<GameSession> owner, std::string id, int world,
                                                  std::vector<SavedCharacter> fresh) {
  // A refresh that meets another saving is dropped, not queued.
  if (!vault || memorySaving) co_return;
  const Subscription saving = BeginSaving();
  try {
    co_await StoreCharacters(std::move(id), world, std::move(fresh));
  } catch (const std::exception&) {
    // The player may have left during the wait, and the notice would then concern a past session.
    // The null check matters: an expired owner locks to null, which would equal an absent session.
    if (client.session && client.session == owner.lock()) memoryNotice = L::T("Список персонажей в памяти не обновлён");
  }
}

Task<> SavedAccounts::DeleteSavedAccount(std::string id) {
  // Checked before BeginSaving(), which itself makes IsIdle() false.
  if (!vault || !IsIdle()) co_return;
  const Subscription saving = BeginSaving();
  try {
    co_await vault->Delete(id);
    SavedCharacterClasses::Forget(id);
    // Reached only after the vault has deleted the account; on failure the question stays open for
    // another try. A failed reload doesn't lead to the catch below, since ReloadSavedAccounts()
    // handles its own errors.
    memoryDeleteId.reset();
    memoryNotice = L::T("Аккаунт удалён с этого устройства");
    co_await ReloadSavedAccounts();
  } catch (const std::exception&) {
    memoryNotice = L::T("Не удалось удалить аккаунт");
  }
}

Task<> SavedAccounts::ResetSavedAccounts() {
  // Doesn't ask for Ready(), because a reset is the way out of a damaged store.
  if (!vault || !IsIdle()) co_return;
  const Subscription saving = BeginSaving();
  try {
    co_await vault->Reset();
    SavedCharacterClasses::Clear();
    memoryResetConfirm = false;
    memoryNotice = L::T("Память очищена. Аккаунт сохранится после успешного входа.");
    co_await ReloadSavedAccounts();
  } catch (const std::exception&) {
    memoryNotice = L::T("Не удалось очистить защищённую память");
  }
}

void SavedAccounts::CloseQuestions() {
  memoryDeleteId.reset();
  memoryResetConfirm = false;
}

}  // namespace orvessa
