#include "session/session_reconnector.h"

#include <algorithm>

#include "protocol/localization.h"
#include "runtime/culture.h"
#include "session/network_change_source.h"
#include "session/session_errors.h"
#include "state/lobby/character_selection_prompt.h"
#include "state/lobby/lobby_opcodes.h"

namespace orvessa {
namespace {

constexpr double BackoffSliceSeconds = 0.1;
constexpr double ShortestWaitSeconds = 0.001;

bool Retryable(const std::exception_ptr& error) {
  if (const auto* refusal = ErrorAs<LoginRejectedError>(error)) return !refusal->Fatal();
  return !ErrorAs<ReconnectAbortedError>(error) && !ErrorAs<ArgumentError>(error);
}

std::string Describe(const std::exception_ptr& error) {
  if (ErrorAs<CancelledError>(error)) return L::T("Переподключение отменено");
  const auto* timeout = ErrorAs<TimeoutError>(error);
  const std::exception_ptr cause = timeout ? timeout->Cause() : nullptr;
  if (!cause) return MessageOf(error);
  // A handshake that times out ends as a cancellation, whose own message tells the player nothing.
  const bool timedOut = ErrorAs<CancelledError>(cause);
  return Concat(MessageOf(error), ": ", timedOut ? ConnectionFailureMessage(cause) : MessageOf(cause));
}

// Checks that the last step has led to a stage. Takes the events that it left, and returns the last: its result.
SessionEvent Require(GameSession& session, SessionStage expected) {
  SessionEvent last;
  while (session.TryEvent(last)) continue;
  const SessionStage stage = session.Stage();
  if (stage == expected) return last;
  if (const std::exception_ptr error = session.LastError()) std::rethrow_exception(error);
  throw IoError(Concat("Unexpected reconnect stage ", StageName(stage), "; expected ", StageName(expected)));
}

GameServerEntry FindWorld(const SessionEvent& list, int id) {
  const GameServerEntry* found = nullptr;
  for (const GameServerEntry& server : *list.servers) {
    if (server.id == id) found = &server;
  }
  if (!found || !found->up) throw IoError(Concat(L::T("Игровой мир "), id, L::T(" сейчас недоступен")));
  return *found;
}

int FindSlot(const CharacterLobby& lobby, int objectId) {
  const CharacterSlot* found = nullptr;
  for (const CharacterSlot& character : *lobby.Slots()) {
    if (character.objectId == objectId) found = &character;
  }
  if (!found || !found->CanEnter()) throw ReconnectAbortedError(L::T("Персонаж больше недоступен для входа"));
  return found->slot;
}

}  // namespace

SessionReconnector::SessionReconnector(Route route, Clock& clock) : route(std::move(route)), clock(clock) {
  if (!this->route) throw NullArgumentError("route");
}

void SessionReconnector::Remember(std::string account, Secret password) {
  if (account.empty() || password.IsEmpty()) throw ArgumentError("Credentials required");
  Replace({.user = std::move(account), .secret = std::move(password)});
}

void SessionReconnector::Wipe() { Replace({}); }

void SessionReconnector::Replace(Memory next) {
  std::unique_lock lock(gate);
  std::optional<CancelSource> overtaken = std::exchange(running, {});
  memory = std::move(next);
  state = ReconnectState::Idle;
  notice.reset();
  lock.unlock();
  if (overtaken) overtaken->Cancel();
}

void SessionReconnector::Bind(int server, int character) {
  if (server < 1 || character < 1) throw ArgumentError("World and character required");
  std::lock_guard lock(gate);
  if (memory.secret.IsEmpty()) return;
  memory.serverId = server;
  memory.objectId = character;
  failureMessage.reset();
  if (!running) state = ReconnectState::Online;
}

void SessionReconnector::SetNetwork(std::shared_ptr<INetworkChangeSource> source) {
  std::lock_guard lock(gate);
  network = std::move(source);
}

void SessionReconnector::Observe(const GameSession* session) {
  if (!session || session->Stage() != SessionStage::InWorld) return;
  std::lock_guard lock(gate);
  if (state != ReconnectState::Online && state != ReconnectState::Unstable) return;
  const bool unstable = session->ConnectionUnstable();
  state = unstable ? ReconnectState::Unstable : ReconnectState::Online;
  notice.reset();
  if (unstable) notice = session->ConnectionNotice().value_or(L::T("Связь нестабильна…"));
}

bool SessionReconnector::ShouldRecover(const GameSession* failed) const {
  if (!failed || failed->Stage() != SessionStage::Failed || !failed->Recoverable()) return false;
  std::lock_guard lock(gate);
  return memory.IsArmed() && !running;
}

Task<ReconnectResult> SessionReconnector::Reconnect(CancelToken token) {
  const CancelToken run = BeginRun(token);
  try {
    co_await ToWorker();
    ReconnectResult result = co_await Retry(run);
    const auto lock = LockFor(run);
    running.reset();
    state = ReconnectState::Online;
    notice.reset();
    co_return result;
  } catch (...) {
    EndRun(run, std::current_exception());
    throw;
  }
}

CancelToken SessionReconnector::BeginRun(const CancelToken& token) {
  std::lock_guard lock(gate);
  if (!memory.IsArmed()) throw InvalidOperationError("Reconnect is not armed");
  if (running) throw InvalidOperationError("Reconnect already running");
  failureMessage.reset();
  state = ReconnectState::Reconnecting;
  attempts = 0;
  return running.emplace(token).Token();
}

std::unique_lock<std::mutex> SessionReconnector::LockFor(const CancelToken& run) const {
  std::unique_lock lock(gate);
  if (!running || running->Token() != run) throw CancelledError(run);
  return lock;
}

void SessionReconnector::EndRun(const CancelToken& run, const std::exception_ptr& error) {
  const auto lock = LockFor(run);
  running.reset();
  memory = {};
  state = ReconnectState::Failed;
  notice.reset();
  failureMessage = Describe(error);
}

Task<ReconnectResult> SessionReconnector::Retry(CancelToken run) {
  // What takes longer than it may was a closed lid, and nobody could connect meanwhile.
  double spent = 0;
  const auto spend = [&](double since, double most) { spent += std::min(clock.Now() - since, most); };
  for (int attempt = 1;; ++attempt) {
    run.ThrowIfCancelled();
    {
      const auto lock = LockFor(run);
      attempts = attempt;
      notice = Concat(L::T("Связь потеряна. Переподключение… попытка "), attempt);
    }
    const double pause = BackoffSeconds[std::min<std::size_t>(attempt, std::size(BackoffSeconds)) - 1];
    const double began = clock.Now();
    try {
      ReconnectResult result = co_await Attempt(run);
      result.attempts = attempt;
      co_return result;
    } catch (...) {
      run.ThrowIfCancelled();
      if (!Retryable(std::current_exception())) throw;
      spend(began, AttemptTimeoutSeconds);
      if (spent + pause > BudgetSeconds) {
        throw TimeoutError(Concat(L::T("Не удалось восстановить соединение за "), BudgetSeconds, L::T(" секунд")),
                           std::current_exception());
      }
    }
    const double rested = clock.Now();
    co_await Backoff(pause, run);
    spend(rested, pause);
  }
}

Task<ReconnectResult> SessionReconnector::Attempt(CancelToken run) {
  Memory who;
  {
    const auto lock = LockFor(run);
    who = {memory.user, memory.secret.Clone(), memory.serverId, memory.objectId};
  }
  CancelSource limit(run);
  limit.CancelAfter(AttemptTimeoutSeconds, clock);
  try {
    ReconnectRoute way = co_await route(limit.Token()).Until(limit.Token());
    if (way.host.empty()) throw IoError("Reconnect route unavailable");
    const auto session = std::make_shared<GameSession>(way.factory, clock);
    session->SetNetworkChanges(Network());
    Bytes selected;
    {
      const CancelRegistration breakOff = limit.Token().OnCancel([&session] { session->Dispose(); });
      selected = co_await Replay(session, std::move(way), std::move(who));
    }
    limit.Token().ThrowIfCancelled();
    co_return ReconnectResult{.session = session, .selected = std::move(selected)};
  } catch (...) {
    if (!limit.Token().IsCancelled() || run.IsCancelled() || ErrorAs<TimeoutError>(std::current_exception())) throw;
    throw TimeoutError(
        Concat(L::T("Попытка переподключения не завершилась за "), AttemptTimeoutSeconds, L::T(" секунд")),
        std::current_exception());
  }
}

Task<Bytes> SessionReconnector::Replay(std::shared_ptr<GameSession> session, ReconnectRoute way, Memory who) {
  co_await session->Login(way.host, way.port, who.user, std::move(who.secret));
  co_await session->SelectServer(FindWorld(Require(*session, SessionStage::Servers), who.serverId));
  Require(*session, SessionStage::Characters);
  const int slot = FindSlot(*session->Lobby(), who.objectId);
  co_await session->SelectCharacter(slot);
  // The server asks for a confirmation when it has not noticed yet that the old connection is gone.
  if (const Snapshot<CharacterSelectionPrompt> prompt = session->SelectionPrompt()) {
    if (!prompt->Confirm()) throw IoError(L::T("Сервер временно ограничил вход персонажа"));
    co_await session->AnswerCharacterSelection(prompt, prompt->Confirm());
  }
  Bytes selected = Require(*session, SessionStage::Entering).packet;
  if (PacketKey(selected) != LobbyOpcode::CharacterSelected)
    throw DataError("Character selection confirmation missing");
  co_return selected;
}

Task<> SessionReconnector::Backoff(double seconds, CancelToken run) {
  const double until = clock.Now() + seconds;
  const std::shared_ptr<INetworkChangeSource> watcher = Network();
  const std::int64_t generation = watcher ? watcher->Generation() : 0;
  {
    const auto lock = LockFor(run);
    notice = Concat(L::T("Связь потеряна. Повтор через "), Culture::Invariant().Number(seconds, "0.#"), L::T(" с…"));
  }
  for (double left = seconds; left >= ShortestWaitSeconds; left = until - clock.Now()) {
    co_await Delay(std::min(left, BackoffSliceSeconds), run, clock);
    // Retry at once when a new network is available.
    if (watcher && watcher->Connected() && watcher->Generation() != generation) break;
  }
}

std::shared_ptr<INetworkChangeSource> SessionReconnector::Network() const {
  std::lock_guard lock(gate);
  return network;
}

bool SessionReconnector::HasCredentials() const {
  std::lock_guard lock(gate);
  return !memory.secret.IsEmpty();
}

bool SessionReconnector::Armed() const {
  std::lock_guard lock(gate);
  return memory.IsArmed();
}

int SessionReconnector::ServerId() const {
  std::lock_guard lock(gate);
  return memory.serverId;
}

int SessionReconnector::CharacterObjectId() const {
  std::lock_guard lock(gate);
  return memory.objectId;
}

ReconnectState SessionReconnector::State() const {
  std::lock_guard lock(gate);
  return state;
}

std::optional<std::string> SessionReconnector::Notice() const {
  std::lock_guard lock(gate);
  return notice;
}

int SessionReconnector::Attempts() const {
  std::lock_guard lock(gate);
  return attempts;
}

std::optional<std::string> SessionReconnector::FailureMessage() const {
  std::lock_guard lock(gate);
  return failureMessage;
}

}  // namespace orvessa
