#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "client/sign_in/auth_tab.h"
#include "client/sign_in/destination.h"
#include "client/sign_in/saved_account_route.h"
#include "client/sign_in/saved_accounts.h"

namespace orvessa {

class Reconnect;

// Turns typed or saved credentials into a session, and leads it to the lobby or on to a saved character.
// No task of it fails: what goes wrong ends as a text in the client's `message`.
class SignIn final : public MainTasks {
 public:
  static constexpr int LongestLogin = 64, LongestPassword = 16;
  // Printable ASCII without blanks, and not empty.
  static bool CredentialFieldValid(std::string_view value, int maximum);

  SignIn(ClientState& client, UiState& ui, DisconnectFunction disconnect, SavedAccounts& accounts,
         Reconnect& reconnect);
  ~SignIn();

  // Is offered each typed sign-in first. True: it has taken it.
  std::function<bool()> trySandboxSignIn = [] { return false; };
  std::function<bool()> updateBlocks = [] { return false; };
  // The next session's ids of worlds, clans and crests have nothing to do with those before.
  std::function<void()> loginServerChanged = [] {};
  std::function<Task<>(std::shared_ptr<GameSession>, std::int64_t revision, int objectId, int slot)>
      enterLobbyCharacter;

  // With what was typed. These three do nothing while the client or the vault is at work.
  Task<> SignInWithMemory() { return BeginAccountSignIn(std::nullopt, std::nullopt); }
  Task<> BeginAccountSignIn(std::optional<SavedAccount> remembered, std::optional<SavedCharacter> target);
  // Past the typed host, which stays as it is. The account is never saved.
  Task<> SignInAsGuest(Destination destination, std::string user, Secret password);
  Task<> SelectAccountWorld(GameServerEntry server);
  // Back to the form.
  void SignOut();
  void CancelSavedAccountAttempt();

  // ---- For the controller: each event of the client's session, and each frame in which there is one
  void ObserveSavedAccountEvent(const SessionEvent& event);
  void AnswerStage();

  // ---- For the screen
  // The session is on its way to a saved character, so neither list is the player's business.
  bool SavedCharacterRouting() const;
  // The list holds one world and that is up: it is chosen without asking.
  bool HasOnlyWorld() const { return client.servers->size() == 1 && client.servers->front().up; }
  // The session has the list of worlds, but its event is still on the way.
  bool AwaitsWorldList() const { return client.Stage() == SessionStage::Servers && listed != SessionStage::Servers; }
  // Grows whenever a failure is put into `message`, also when it is the same as before.
  std::int64_t Refusals() const { return refusals; }
  bool HasPendingCredentials() const { return pending.has_value(); }
  // Of the last session. Empty before the first.
  std::string_view LoginHost() const { return std::string_view(loginServer).substr(0, loginServer.rfind(':')); }

 private:
  struct Request {
    Destination destination;
    std::string user;
    Secret password;
    std::optional<SavedAccount> remembered;
    std::optional<SavedCharacter> target;
    bool mayBeSaved = true;
  };
  // They wait for the first list of characters, which proves them right.
  struct PendingCredentials {
    std::int64_t generation = 0;
    AccountCredentials credentials;
  };

  bool RefusedForUpdate();
  void Refuse(std::string why);
  std::int64_t BeginAttempt(const Request& request);
  Task<> Attempt(Request request);
  std::shared_ptr<GameSession> OpenSession(std::int64_t generation, const Request& request, ReconnectRoute way);
  void RememberCharacters(const std::vector<CharacterSlot>& slots);
  std::vector<SavedCharacter> Enterable(const std::vector<CharacterSlot>& slots) const;
  bool TryRouteSavedAccount();
  void RouteToWorld();
  void RouteToCharacter();
  void GiveUpRoute(std::string why);
  Task<> EnterRememberedCharacter(std::shared_ptr<GameSession> owner, std::int64_t revision, int objectId, int slot);

  ClientState& client;
  UiState& ui;
  const DisconnectFunction disconnect;
  SavedAccounts& accounts;
  Reconnect& reconnect;

  SavedAccountRoute savedRoute;
  std::optional<PendingCredentials> pending;
  std::optional<std::string> authenticatedAccountId, savedAccountFallbackNotice;
  AuthTab authAttemptTab = AuthTab::Login;
  // The stage whose list has last arrived. A session's stage runs ahead of its events.
  SessionStage listed = SessionStage::Disconnected;
  std::weak_ptr<GameSession> autoSelectedSession;
  std::int64_t refusals = 0;
  std::string loginServer;  // of the last session
};

}  // namespace orvessa
