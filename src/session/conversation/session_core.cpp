/*
 * Keeps the state that one session's conversations share and decides how the session ends.
 * Handshake steps move the stage through `Set` and hand their connections over with
 * `AdoptConnection`. Both check `ended` under `gate`, so neither can act on a session that is
 * already closed. `Fail` and `Dispose` take the same lock and pass it to `End`, which records the
 * last stage, ends the queue, and then cancels the lifetime and closes the connections outside the
 * lock. Requests in the world go through `SendWorld`, which waits while `Enter` is starting its
 * own requests.
 */
#include "session/conversation/session_core.h"

#include "runtime/log.h"
#include "runtime/text_numbers.h"
#include "session/conversation/session_requests.h"
#include "session/session_errors.h"

namespace orvessa {

CancelSource SessionCore::Deadline(double seconds) const {
  CancelSource deadline(Lifetime());
  deadline.CancelAfter(seconds, clock);
  return deadline;
}

// The check and the change share one lock with `End`, so a handshake that finishes late cannot
// overwrite the final stage or publish a stage after the last event.
void SessionCore::Set(SessionStage next, std::string message) {
  std::lock_guard lock(gate);
  if (ended) throw CancelledError(Lifetime());
  stage = next;
  queue.Publish({.stage = next, .message = std::move(message)});
}

// This is a plain function and not a coroutine: the lock covers the start of both sends and is
// released on return, while the returned task may still be writing the second request.
Task<> SessionCore::Enter(std::string message) {
  std::lock_guard lock(entryGate);
  // Set the stage first: a connection that breaks during these requests is then lost in the world, and restored.
  Set(SessionStage::InWorld, std::move(message));
  const auto connection = GameConnection();
  // A failure of the first send can be ignored, because the second fails as well.
  connection->Send(SessionRequests::EnterWorld(), Lifetime()).Ignore();
  return connection->Send(SessionRequests::Hello(), Lifetime());
}

// The stage is already InWorld before the first entry request is sent, so the stage alone is not
// enough. Taking `entryGate` makes the caller wait until both requests have been started.
bool SessionCore::HasEntered() const {
  std::lock_guard lock(entryGate);
  return stage == SessionStage::InWorld;
}

void SessionCore::PublishLobbyNotice(std::string message) {
  queue.Publish({.stage = SessionStage::Characters, .message = std::move(message)});
}

void SessionCore::AdoptConnection(std::shared_ptr<PacketConnection> connection, bool isLogin) {
  {
    std::lock_guard lock(gate);
    if (!ended) {
      (isLogin ? login : game) = std::move(connection);
      return;
    }
  }
  // `End` may have read the connections already and would then miss this one, so it is closed
  // here.
  connection->Dispose();
  throw CancelledError(Lifetime());
}

std::shared_ptr<PacketConnection> SessionCore::LoginConnection() const {
  std::lock_guard lock(gate);
  return login;
}

std::shared_ptr<PacketConnection> SessionCore::GameConnection() const {
  std::lock_guard lock(gate);
  return game;
}

Task<bool> SessionCore::Ask(Bytes request, Task<bool> reply, double seconds, std::string timeoutText) {
  // One deadline covers both steps: with 10 seconds, a send that takes 3 leaves 7 for the reply.
  // The caller creates `reply` before the request goes out.
  const CancelSource deadline = Deadline(seconds);
  try {
    co_await GameConnection()->Send(std::move(request), deadline.Token());
    co_return co_await reply.Until(deadline.Token());
  } catch (const CancelledError&) {
    throw TimeoutError(std::move(timeoutText));
  }
}

Task<bool> SessionCore::SendWorld(Bytes request) {
  if (!HasEntered()) co_return false;
  const CancelToken intent = MacroRequestIntent().Get();
  try {
    co_await GameConnection()->Send(std::move(request), Lifetime(), intent);
    co_return true;
  } catch (...) {
    // Only a request withdrawn by its own macro leaves the session running, and its cancellation
    // goes on to the caller. Other errors end the session and return false. If the session has
    // ended already, `Fail` does nothing.
    if (intent.IsCancelled() && !ended && ErrorAs<CancelledError>(std::current_exception())) throw;
    Fail(std::current_exception());
  }
  co_return false;
}

const FlowLocal<CancelToken>& SessionCore::MacroRequestIntent() {
  static FlowLocal<CancelToken> intent;
  return intent;
}

void SessionCore::SetServerNotice(std::string notice) {
  std::lock_guard lock(gate);
  serverNotice = std::move(notice);
}

void SessionCore::Fail(std::exception_ptr error) {
  std::unique_lock lock(gate);
  if (ended) return;
  // A sender may report the closed connection before the receiver does. The connection knows the cause.
  if (const auto cause = game ? game->Failure() : nullptr; cause && ErrorAs<DisposedError>(error)) error = cause;
  // The description is stored before `End` publishes the Failed event, so whoever reacts to that
  // event finds it in `LastFailure`.
  failure = Describe(std::move(error));
  End(std::move(lock), {.stage = SessionStage::Failed, .message = failure.text});
}

// Needs `gate` for the notice, and must run before `End` replaces the stage, because both the text
// and `recoverable` depend on the stage in which the error happened.
SessionCore::Failure SessionCore::Describe(std::exception_ptr error) const {
  const bool signingIn = stage == SessionStage::LoginHandshake || stage == SessionStage::LoggingIn;
  const bool useNotice = signingIn && !serverNotice.empty() && LoginNoticeExplains(error);
  const auto* known = ErrorAs<std::exception>(error);
  return {.error = error,
          .text = useNotice ? serverNotice : ConnectionFailureMessage(error),
          .detail = Concat(known ? ErrorName(*known) : "Error", ": ", MessageOf(error), "; ", ConnectionDiagnostics()),
          .recoverable = stage == SessionStage::InWorld && !leaving && RecoverableFailure(error)};
}

void SessionCore::Dispose() {
  std::unique_lock lock(gate);
  // This flag is separate from `ended`: disposing after a failure still changes the stage to
  // Disconnected, but `End` then skips the closing steps.
  if (std::exchange(disposed, true)) return;
  End(std::move(lock), {.stage = SessionStage::Disconnected});
}

void SessionCore::End(std::unique_lock<std::mutex> lock, SessionEvent last) {
  const bool first = !ended.exchange(true);
  stage = last.stage;
  queue.End(std::move(last));
  // Cancelling and closing can wake code that calls `Fail`, which takes this lock again, so the
  // lock must be released first.
  lock.unlock();
  if (!first) return;
  // The connections can no longer be replaced, so they are read without the lock.
  constexpr const char* Context = "[GameConnection] closing the session";
  LogFailure(Context, [this] { lifetime.Cancel(); });
  for (const auto& connection : {login, game}) {
    if (connection) LogFailure(Context, [&connection] { connection->Dispose(); });
  }
  if (streamFactory) LogFailure(Context, [this] { streamFactory->Dispose(); });
}

SessionCore::Failure SessionCore::LastFailure() const {
  std::lock_guard lock(gate);
  return failure;
}

// `Describe` calls this while holding `gate`, which is not recursive, so nothing here may lock it.
std::string SessionCore::ConnectionDiagnostics() const {
  const int queued = queue.Metrics().count;
  const ReductionCounts counts = queue.Counts();
  return Concat("stage=", StageName(stage), " background=", queue.BackgroundSince().has_value(),
                " received=", health.ReceivedPackets(), " queued=", queued, "/", queued,
                " dropped=", counts.backgroundDropped, " merged=", counts.backgroundMerged,
                " rttMs=", health.RoundTripMilliseconds(),
                " receiveAgeMs=", health.ReceiveAgeMilliseconds(clock.Now()));
}

}  // namespace orvessa
