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

// Turns typed or saved credentials into a session, and leads it to the lobby or directly to a saved character. None of
// its tasks fails: errors end up as a text in the client's `message`.
class SignIn final : public MainTasks {
 public:
  static constexpr int LongestLogin = 64, LongestPassword = 16;
  // True for printable ASCII without blanks that is not empty.
  static bool CredentialFieldValid(std::string_view value, int maximum);

  SignIn(ClientState& client, UiState& ui, DisconnectFunction disconnect, SavedAccounts& accounts,
         Reconnect& reconnect);
  ~SignIn();

  // Called first for each typed sign-in. Returns true if it has handled the sign-in.
  std::function<bool()> trySandboxSignIn = [] { return false; };
  std::function<bool()> updateBlocks = [] { return false; };
  // Called when the server changes: ids of worlds, clans and crests then have a new meaning.
  std::function<void()> loginServerChanged = [] {};
  std::function<Task<>(std::shared_ptr<GameSession>, std::int64_t revision, int objectId, int slot)>
      enterLobbyCharacter;

  // Signs in with the typed credentials. These three do nothing while the client or the vault is busy.
  Task<> SignInWithMemory() { return BeginAccountSignIn(std::nullopt, std::nullopt); }
  Task<> BeginAccountSignIn(std::optional<SavedAccount> remembered, std::optional<SavedCharacter> target);
  // Ignores the typed host and leaves it as it is. The account is never saved.
  Task<> SignInAsGuest(Destination destination, std::string user, Secret password);
  Task<> SelectAccountWorld(GameServerEntry server);
  // Returns to the form.
  void SignOut();
  void CancelSavedAccountAttempt();

  // ---- For the controller: each event of the client's session, and each frame in which there is one
  void ObserveSavedAccountEvent(const SessionEvent& event);
  void AnswerStage();

  // ---- For the screen
  // True while the session is being led to a saved character, so that the player sees neither list.
  bool SavedCharacterRouting() const;
  // True when the list holds a single world that is up: it is chosen without asking.
  bool HasOnlyWorld() const { return client.servers->size() == 1 && client.servers->front().up; }
  // True when the session has the list of worlds, but its event has not been handled yet.
  bool AwaitsWorldList() const { return client.Stage() == SessionStage::Servers && listed != SessionStage::Servers; }
  // Increases whenever a failure is put into `message`, even if the text is the same as before.
  std::int64_t Refusals() const { return refusals; }
  bool HasPendingCredentials() const { return pending.has_value(); }

 private:
  struct Request {
    Destination destination;
    std::string user;
    Secret password;
    std::optional<SavedAccount> remembered;
    std::optional<SavedCharacter> target;
    bool mayBeSaved = true;
  };
  // Typed credentials that wait for the first list of characters, which proves them right.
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
  // Stage whose list was received last. A session's stage is ahead of its events.
  SessionStage listed = SessionStage::Disconnected;
  std::weak_ptr<GameSession> autoSelectedSession;
  std::int64_t refusals = 0;
  std::string loginServer;  // endpoint of the last session
};

}  // namespace orvessa
