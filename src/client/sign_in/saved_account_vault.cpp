/*
 * Passes each operation through Run(), which queues it, moves to a worker, calls the blocking
 * device vault and replaces whatever it throws with one general error. Results cross as plain text
 * or JSON, which is parsed and built here.
 */
#include "client/sign_in/saved_account_vault.h"

#include "protocol/localization.h"
#include "runtime/json.h"

namespace orvessa {

void Fields(auto& json, SavedAccount& account) {
  json("id", account.id);
  json("endpoint", account.endpoint);
  json("login", account.login);
  json("characters", account.characters);
}

namespace {

struct Listing {
  std::string status = SavedAccountSnapshot::Usable;
  std::optional<std::vector<SavedAccount>> accounts;
};

void Fields(auto& json, Listing& listing) {
  json("status", listing.status);
  json("accounts", listing.accounts);
}

}  // namespace

template <class T, class F>
Task<T> SavedAccountVault::Run(F call) {
  // Taken before the move to a worker, so waiting calls don't occupy one, and held until the
  // coroutine ends.
  const Permit turn = co_await turns.Acquire();
  co_await ToWorker();
  try {
    // Keeps Dispose() from dropping the device in the middle of a call. The error for a dropped
    // device is also replaced below.
    const std::lock_guard lock(gate);
    if (!device) throw DisposedError("SavedAccountVault");
    co_return call(*device);
  } catch (const std::exception&) {
    throw InvalidOperationError(L::T("Не удалось открыть защищённую память аккаунтов"));
  }
}

Task<SavedAccountSnapshot> SavedAccountVault::Read() {
  const std::string text = co_await Run<std::string>([](AccountVault& vault) { return vault.Snapshot(); });
  // A blank answer gives a Listing without accounts and so fails below, whereas an empty list is a
  // valid result.
  Listing listing = IsBlank(text) ? Listing() : FromJson<Listing>(text);
  if (!listing.accounts) throw InvalidOperationError(L::T("Защищённая память недоступна"));
  co_return SavedAccountSnapshot{std::move(listing.status), std::move(*listing.accounts)};
}

Task<Secret> SavedAccountVault::Password(std::string id, std::string endpoint) {
  return Run<Secret>([=](AccountVault& vault) { return vault.Password(id, endpoint); });
}

Task<std::string> SavedAccountVault::SaveVerified(std::string endpoint, std::string user, Secret secret) {
  // Mutable because the secret is moved out, so this call can run only once.
  return Run<std::string>([endpoint, user, secret = std::move(secret)](AccountVault& vault) mutable {
    return vault.SaveVerified(endpoint, user, std::move(secret));
  });
}

Task<> SavedAccountVault::Characters(std::string id, int world, std::vector<SavedCharacter> characters) {
  return Run<void>([id, world, json = ToJson(SavedCharacterList{std::move(characters)})](AccountVault& vault) {
    // Run() turns this into the general error; it serves only to make the task fail.
    if (!vault.SaveCharacters(id, world, json)) throw KeyNotFoundError("The vault has no such account");
  });
}

Task<> SavedAccountVault::Delete(std::string id) {
  return Run<void>([id](AccountVault& vault) { vault.Delete(id); });
}

Task<> SavedAccountVault::Reset() {
  return Run<void>([](AccountVault& vault) { vault.Reset(); });
}

void SavedAccountVault::Dispose() {
  const std::lock_guard lock(gate);
  device.reset();
}

}  // namespace orvessa
