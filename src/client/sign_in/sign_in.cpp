/*
 * Runs a sign-in from the credentials to a session, and from there to a world and, if one was
 * saved, a character. BeginAccountSignIn and SignInAsGuest check the input and hand a Request to
 * Attempt, which opens the route and the session and logs in. After that, session events go to
 * ObserveSavedAccountEvent, which notes the lists received and saves proven credentials, while
 * AnswerStage chooses the next step. Tasks can be overtaken while they wait, so after a wait they
 * compare the generation or the session before they touch the shared ClientState.
 */
#include "client/sign_in/sign_in.h"

#include <algorithm>

#include "client/sign_in/reconnect.h"
#include "protocol/localization.h"

namespace orvessa {
namespace {

constexpr int HighestPort = 65535;

// Changes both arguments in place, so the login that is later sent and saved is the trimmed one.
// Throws a DataError with a text for the player, which Attempt turns into a refusal.
void TrimAndCheck(std::string& user, Secret& password) {
  user = std::string(Trim(user));
  password = Secret(Trim(password.View()));
  if (!SignIn::CredentialFieldValid(user, SignIn::LongestLogin))
    throw DataError(L::T("Логин: от 1 до 64 латинских букв, цифр или знаков, без пробелов"));
  if (!SignIn::CredentialFieldValid(password.View(), SignIn::LongestPassword))
    throw DataError(L::T("Пароль: от 1 до 16 латинских букв, цифр или знаков, без пробелов"));
}

}  // namespace

bool SignIn::CredentialFieldValid(std::string_view value, int maximum) {
  // '!' to '~' are the codes 33 to 126, so a blank, a control character or any byte of a Cyrillic
  // letter fails.
  return !value.empty() && std::ssize(value) <= maximum &&
         std::ranges::all_of(value, [](char sign) { return sign >= '!' && sign <= '~'; });
}

SignIn::SignIn(ClientState& client, UiState& ui, DisconnectFunction disconnect, SavedAccounts& accounts,
               Reconnect& reconnect)
    : client(client), ui(ui), disconnect(std::move(disconnect)), accounts(accounts), reconnect(reconnect) {}

SignIn::~SignIn() {
  // Tasks use the members and the client, so they are stopped before anything is taken down.
  StopTasks();
  Wipe(client.password);
}

// ---- Signing in

Task<> SignIn::BeginAccountSignIn(std::optional<SavedAccount> remembered, std::optional<SavedCharacter> target) {
  // The order matters: a busy vault or client stops everything, the sandbox sees typed sign-ins
  // only, and an update can't block a sign-in that the sandbox has handled.
  if (!accounts.IsIdle() || (!remembered && trySandboxSignIn()) || RefusedForUpdate()) return Task<>::Done();
  // A text that isn't a number becomes 0 and so fails the same range check as "0" or "70000".
  const int port = ParseInteger<int>(client.port).value_or(0);
  if (port < 1 || port > HighestPort) {
    Refuse(L::T("Укажи корректный порт"));
    return Task<>::Done();
  }
  client.host = std::string(Trim(client.host));
  Destination destination{client.transport, client.host, port};
  // A saved password must not go to a server other than the one it was saved for. This is reported
  // as a notice of the accounts tab, not as a refusal.
  if (remembered && remembered->endpoint != destination.AccountEndpoint()) {
    accounts.memoryNotice = L::T("Этот аккаунт сохранён для другого сервера");
    ui.toolkitDirty = true;
    return Task<>::Done();
  }
  // Taken before Attempt starts, because BeginAttempt wipes client.password. For a saved account
  // it stays empty until the vault has been read.
  Secret typed = remembered ? Secret() : Secret(client.password);
  return Attempt({std::move(destination), client.login, std::move(typed), std::move(remembered), std::move(target)});
}

Task<> SignIn::SignInAsGuest(Destination destination, std::string user, Secret password) {
  if (!accounts.IsIdle() || RefusedForUpdate()) return Task<>::Done();
  return Attempt({.destination = std::move(destination),
                  .user = std::move(user),
                  .password = std::move(password),
                  .mayBeSaved = false});
}

bool SignIn::RefusedForUpdate() {
  if (!updateBlocks()) return false;
  Refuse(L::T("Сначала обновите игру"));
  return true;
}

void SignIn::Refuse(std::string why) {
  client.message = std::move(why);
  ++refusals;
  ui.toolkitDirty = true;
}

// Clears what is left of the previous attempt and returns the generation that identifies the new
// one. The old session is disconnected first; `busy` and the new route are set only after that, so
// they belong to this attempt. The emptied lists keep AnswerStage from choosing a world of the old
// server.
std::int64_t SignIn::BeginAttempt(const Request& request) {
  Wipe(client.password);
  disconnect({});
  client.busy = true;
  client.servers = std::make_shared<const std::vector<GameServerEntry>>();
  client.characters = std::make_shared<const std::vector<CharacterSlot>>();
  authAttemptTab = request.remembered ? AuthTab::Accounts : AuthTab::Login;
  accounts.memoryNotice.clear();
  accounts.EnsureAccountVault();
  ui.toolkitDirty = true;
  return savedRoute.Begin(request.target);
}

// An attempt that was overtaken by a disconnect ends quietly, and leaves `busy` and `message` to the cause of that.
Task<> SignIn::Attempt(Request request) {
  const std::int64_t generation = BeginAttempt(request);
  const Destination& to = request.destination;
  std::shared_ptr<GameSession> owner;
  try {
    if (request.remembered) {
      Task<Secret> reading = accounts.Password(*request.remembered);
      request.user = client.login = request.remembered->login;
      request.password = co_await std::move(reading);
      // Another attempt or a disconnect may have come while the vault was being read; this one
      // must then change nothing more.
      if (!savedRoute.Pending(generation)) co_return;
    }
    TrimAndCheck(request.user, request.password);
    if (ChooseTransport(to.transport, to.host, to.port) == Transport::Protected)
      client.message = ProtectedTransportNotice();
    ReconnectRoute way = co_await OpenRoute(to.transport, to.host, to.port);
    if (!savedRoute.Pending(generation)) {
      // No session has taken over the factory yet, so it has to be disposed of here.
      if (way.factory) way.factory->Dispose();
      co_return;
    }
    owner = OpenSession(generation, request, std::move(way));
    co_await owner->Login(to.host, to.port, request.user, std::move(request.password));
    // Login can also end in a failed session without throwing. The credentials are then unproven
    // and must not be saved.
    if (client.session == owner && owner->Stage() == SessionStage::Failed) pending.reset();
  } catch (const std::exception& error) {
    if (!savedRoute.Pending(generation)) co_return;
    Refuse(error.what());
    pending.reset();
    savedRoute.ClearTarget();
  }
  if (!savedRoute.Pending(generation) || (owner && client.session != owner)) co_return;
  client.busy = false;
  ui.toolkitDirty = true;
}

std::shared_ptr<GameSession> SignIn::OpenSession(std::int64_t generation, const Request& request, ReconnectRoute way) {
  std::string server = request.destination.AccountEndpoint();
  if (server != loginServer) loginServerChanged();
  loginServer = std::move(server);
  client.session = std::make_shared<GameSession>(std::move(way.factory), client.clock);
  savedRoute.Bind(generation, client.session);
  // Holds for saved accounts too, since only a guest turns mayBeSaved off. The password is cloned
  // here and again below because Attempt still has to move the original into Login.
  if (request.mayBeSaved && accounts.HasVault())
    pending = {generation, {request.destination.AccountEndpoint(), request.user, request.password.Clone()}};
  reconnect.RememberReconnectCredentials(*client.session, request.destination, request.user, request.password.Clone());
  return client.session;
}

void SignIn::CancelSavedAccountAttempt() {
  savedRoute.Cancel();
  pending.reset();
  authenticatedAccountId.reset();
  savedAccountFallbackNotice.reset();
  listed = SessionStage::Disconnected;
  client.selectedAccountWorld = 0;
  accounts.CloseQuestions();
  ui.toolkitDirty = true;
}

// ---- The game world

void SignIn::AnswerStage() {
  if (TryRouteSavedAccount() || client.Stage() != SessionStage::Servers || client.busy || !HasOnlyWorld()) return;
  // Chooses the only world once per session. In the first frame the stored session differs from
  // the current one, so the world is selected; later frames find them equal, so a failed selection
  // isn't repeated without end. The check of `busy` comes earlier, so a busy frame doesn't use up
  // this one try.
  if (std::exchange(autoSelectedSession, client.session).lock() != client.session)
    SelectAccountWorld(client.servers->front()).Detach();
}

void SignIn::SignOut() {
  disconnect({});
  client.message = L::T("Вход на сервер");
}

Task<> SignIn::SelectAccountWorld(GameServerEntry server) {
  const std::shared_ptr<GameSession> owner = client.session;
  if (client.busy || !owner) co_return;
  client.busy = true;
  // Set before the wait, since the list of characters that follows is saved under this world, and
  // is ignored while the value is 0.
  client.selectedAccountWorld = server.id;
  try {
    co_await owner->SelectServer(std::move(server));
  } catch (const std::exception& error) {
    if (client.session == owner) Refuse(error.what());
  }
  if (client.session != owner) co_return;
  client.busy = false;
  ui.toolkitDirty = true;
}

// ---- Saving what the server has confirmed

void SignIn::ObserveSavedAccountEvent(const SessionEvent& event) {
  if (event.stage == SessionStage::Disconnected || event.stage == SessionStage::Failed) {
    // Adds 1 for a failure and 0 for a plain disconnect.
    refusals += event.stage == SessionStage::Failed;
    pending.reset();
    return savedRoute.ClearTarget();
  }
  if (event.servers || event.characters) listed = event.stage;
  if (client.Stage() != SessionStage::Characters) return;
  RememberAuthTab(authAttemptTab);
  if (!event.characters || client.selectedAccountWorld <= 0) return;
  // The reason why the saved world was given up is shown again with the first list of characters,
  // and only once.
  if (auto notice = std::exchange(savedAccountFallbackNotice, std::nullopt)) client.message = std::move(*notice);
  RememberCharacters(*event.characters);
}

void SignIn::RememberCharacters(const std::vector<CharacterSlot>& slots) {
  const int world = client.selectedAccountWorld;
  // Takes the credentials out, so they are offered to the vault at most once. Later lists go to
  // the other branch and only refresh the characters, provided the vault has reported an id by
  // then.
  if (std::optional<PendingCredentials> proven = std::exchange(pending, std::nullopt)) {
    const std::int64_t generation = proven->generation;
    if (!savedRoute.Confirm(generation, client.session, true, world)) return;
    const auto stored = Guarded([this, generation](std::string id) {
      // The vault answers later. An id that arrives for an earlier session must not be tied to the
      // current one.
      if (savedRoute.Current(generation, client.session)) authenticatedAccountId = std::move(id);
    });
    accounts.RememberConfirmedAccount(std::move(proven->credentials), world, Enterable(slots), stored).Detach();
  } else if (authenticatedAccountId) {
    accounts.RefreshRememberedCharacters(client.session, *authenticatedAccountId, world, Enterable(slots)).Detach();
  }
}

std::vector<SavedCharacter> SignIn::Enterable(const std::vector<CharacterSlot>& slots) const {
  std::vector<SavedCharacter> fresh;
  for (const CharacterSlot& one : slots) {
    if (one.CanEnter())
      fresh.push_back({client.selectedAccountWorld, one.objectId, one.slot, one.level, one.name, one.classId});
  }
  return fresh;
}

// ---- The way to a saved character

bool SignIn::SavedCharacterRouting() const {
  const SessionStage stage = client.Stage();
  return savedRoute.HasTarget(client.session) &&
         (stage == SessionStage::Servers || stage == SessionStage::GameHandshake || stage == SessionStage::Characters);
}

bool SignIn::TryRouteSavedAccount() {
  if (!SavedCharacterRouting()) return false;
  // Returns true without acting while a step is under way or the list of this stage hasn't
  // arrived. This keeps AnswerStage from choosing a world by itself in the meantime.
  if (client.busy || accounts.MemorySaving() || listed != client.Stage()) return true;
  if (listed == SessionStage::Servers)
    RouteToWorld();
  else
    RouteToCharacter();
  return true;
}

void SignIn::RouteToWorld() {
  for (const GameServerEntry& server : *client.servers) {
    if (server.up && server.id == savedRoute.Target()->world) return SelectAccountWorld(server).Detach();
  }
  GiveUpRoute(L::T("Сохранённый игровой мир недоступен. Показан актуальный список: выбери персонажа вручную."));
  savedAccountFallbackNotice = client.message;
}

void SignIn::RouteToCharacter() {
  const std::shared_ptr<GameSession> owner = client.session;
  const Snapshot<CharacterLobby> lobby = owner->Lobby();
  const std::vector<SavedCharacter> fresh = Enterable(*lobby->Slots());
  const SavedCharacter* found = savedRoute.Match(owner, client.selectedAccountWorld, fresh);
  // A selection prompt also ends the route: the player has to answer it, so the list is shown
  // instead.
  if (!found || owner->SelectionPrompt())
    GiveUpRoute(L::T("Сохранённый персонаж недоступен или изменился. Выбери персонажа из актуального списка."));
  else if (savedRoute.Consume(owner, found->world, found->objectId, found->slot))
    EnterRememberedCharacter(owner, lobby->Revision(), found->objectId, found->slot).Detach();
}

void SignIn::GiveUpRoute(std::string why) {
  savedRoute.ClearTarget();
  Refuse(std::move(why));
}

// `owner` is passed by value, so the session outlives the wait, and a failure is shown only if it
// is still the current one.
Task<> SignIn::EnterRememberedCharacter(std::shared_ptr<GameSession> owner, std::int64_t revision, int objectId,
                                        int slot) {
  ui.toolkitDirty = true;
  try {
    co_await enterLobbyCharacter(owner, revision, objectId, slot);
  } catch (const CancelledError&) {
    // The reason was reported where the entry was cancelled.
  } catch (const std::exception& error) {
    if (client.session == owner) Refuse(error.what());
  }
  if (client.session == owner) ui.toolkitDirty = true;
}

}  // namespace orvessa
