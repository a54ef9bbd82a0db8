#pragma once

#include <atomic>
#include <exception>
#include <memory>
#include <mutex>
#include <string>

#include "protocol/packet_connection.h"
#include "protocol/packet_stream_factory.h"
#include "runtime/flow.h"
#include "session/conversation/connection_health.h"
#include "session/queue/session_event_queue.h"

namespace orvessa {

// State shared by the conversations of one session: its stage, connections, queue, and the way it ends. Locks nest in
// one order: the selection's, the lobby's, the entry's, this one, the queue's.
class SessionCore final : public WorkerTasks {
 public:
  struct Failure {
    std::exception_ptr error;
    std::string text;    // message for the player
    std::string detail;  // details for the log
    bool recoverable = false;
  };

  SessionCore(std::shared_ptr<IPacketStreamFactory> streamFactory, Clock& clock)
      : streamFactory(std::move(streamFactory)), clock(clock), queue(clock) {}

  SessionStage Stage() const { return stage; }
  bool HasEnded() const { return ended; }
  // Cancelled when the session fails or is disposed.
  CancelToken Lifetime() const { return lifetime.Token(); }
  // Returns the lifetime, limited to a number of seconds.
  CancelSource Deadline(double seconds) const;

  // Changes the stage and publishes it. Throws CancelledError once the session has ended.
  void Set(SessionStage next, std::string message);
  // Changes the stage to InWorld and also tells the server. The task completes when that request is written.
  Task<> Enter(std::string message);
  void PublishLobbyNotice(std::string message);

  // Hands over a connection, to be closed with the session. If that has already ended, closes it and throws.
  void AdoptConnection(std::shared_ptr<PacketConnection> connection, bool isLogin);
  std::shared_ptr<PacketConnection> LoginConnection() const;
  std::shared_ptr<PacketConnection> GameConnection() const;

  // Sends a request, within a deadline, and waits for the reply that the receiver completes. Throws TimeoutError with
  // `timeoutText` when the deadline passes or the session ends.
  Task<bool> Ask(Bytes request, Task<bool> reply, double seconds, std::string timeoutText);
  // Returns whether the request was written. It is withdrawn when the macro that sends it is cancelled.
  Task<bool> SendWorld(Bytes request);
  static const FlowLocal<CancelToken>& MacroRequestIntent();

  void SetServerNotice(std::string notice);
  // While the player leaves the world, a broken connection is not restored: that would put him back.
  void SetLeaving(bool value) { leaving = value; }
  // Ends the session with this error. Only the first failure counts, and none after Dispose.
  void Fail(std::exception_ptr error);
  void Dispose();
  Failure LastFailure() const;
  std::string ConnectionDiagnostics() const;

  const std::shared_ptr<IPacketStreamFactory> streamFactory;  // null: plain TCP
  Clock& clock;
  SessionEventQueue queue;
  ConnectionHealth health;

 private:
  bool HasEntered() const;
  Failure Describe(std::exception_ptr error) const;
  void End(std::unique_lock<std::mutex> lock, SessionEvent last);

  mutable std::mutex entryGate;  // keeps other requests from being sent before those that enter the world
  mutable std::mutex gate;
  std::atomic<SessionStage> stage = SessionStage::Disconnected;
  std::atomic<bool> ended = false;
  bool disposed = false;
  CancelSource lifetime;
  std::shared_ptr<PacketConnection> login;
  std::shared_ptr<PacketConnection> game;
  std::string serverNotice;
  std::atomic<bool> leaving = false;
  Failure failure;
};

}  // namespace orvessa
