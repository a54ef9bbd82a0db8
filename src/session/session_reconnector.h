#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <mutex>
#include <optional>
#include <string>

#include "runtime/errors.h"
#include "session/game_session.h"
#include "session/transport.h"

namespace orvessa {

enum class ReconnectState { Idle, Online, Unstable, Reconnecting, Failed };

struct ReconnectResult {
  std::shared_ptr<GameSession> session;  // in the stage Entering, confirmed; its queue is empty
  Bytes selected;                        // the server's confirmation
  int attempts = 0;
};

// Thrown for a failure that further attempts cannot change.
class ReconnectAbortedError : public InvalidOperationError {
 public:
  using InvalidOperationError::InvalidOperationError;
};

// Restores the connection of a player until he can enter the world again, without asking for the password: it repeats
// the sign-in and the choice of world and character on new sessions, with growing pauses, for a limited time. It
// outlives the sessions that it serves. Can be used from any thread; create it with make_shared.
class SessionReconnector final : public WorkerTasks {
 public:
  static constexpr double BackoffSeconds[] = {0.5, 1, 2, 4, 8};
  static constexpr int BudgetSeconds = 90;
  static constexpr int AttemptTimeoutSeconds = 30;

  // Returns the route of an attempt. Called on a worker, once for each attempt.
  using Route = std::function<Task<ReconnectRoute>(CancelToken)>;

  explicit SessionReconnector(Route route, Clock& clock = Clock::System());

  // Stores the credentials, and forgets the world and the character.
  void Remember(std::string account, Secret password);
  // Stores the world and the character. With stored credentials, reconnection is then possible.
  void Bind(int server, int character);
  // Forgets everything, and cancels a reconnection.
  void Wipe();
  void Dispose() { Wipe(); }
  void SetNetwork(std::shared_ptr<INetworkChangeSource> source);

  // Reflects a session's doubt about its connection in State and Notice.
  void Observe(const GameSession* session);
  bool ShouldRecover(const GameSession* failed) const;
  // Reconnects. After a failure, FailureMessage gives the reason and the credentials are forgotten.
  Task<ReconnectResult> Reconnect(CancelToken token = {});

  bool HasCredentials() const;
  bool Armed() const;
  int ServerId() const;
  int CharacterObjectId() const;
  ReconnectState State() const;
  std::optional<std::string> Notice() const;
  int Attempts() const;
  std::optional<std::string> FailureMessage() const;

 private:
  struct Memory {
    std::string user;
    Secret secret;
    int serverId = 0;
    int objectId = 0;

    bool IsArmed() const { return !secret.IsEmpty() && serverId > 0 && objectId > 0; }
  };

  // Locks for the run with this token. Throws CancelledError when another run has replaced it.
  std::unique_lock<std::mutex> LockFor(const CancelToken& run) const;
  CancelToken BeginRun(const CancelToken& token);
  void EndRun(const CancelToken& run, const std::exception_ptr& error);
  void Replace(Memory next);
  Task<ReconnectResult> Retry(CancelToken run);
  Task<ReconnectResult> Attempt(CancelToken run);
  Task<Bytes> Replay(std::shared_ptr<GameSession> session, ReconnectRoute way, Memory who);
  Task<> Backoff(double seconds, CancelToken run);
  std::shared_ptr<INetworkChangeSource> Network() const;

  const Route route;
  Clock& clock;

  mutable std::mutex gate;
  Memory memory;
  std::optional<CancelSource> running;
  std::shared_ptr<INetworkChangeSource> network;
  ReconnectState state = ReconnectState::Idle;
  std::optional<std::string> notice;
  std::optional<std::string> failureMessage;
  int attempts = 0;
};

}  // namespace orvessa
