#include "client/notices/background_status_notice.h"

#include "client/notices/background_status_poster.h"
#include "client/notices/warn_of_failure.h"

namespace orvessa {
namespace {

// Polling interval: the thread is not woken by the end of the connection, nor by the passing minutes.
constexpr double IdleSeconds = 5;

}  // namespace

BackgroundStatusNotice::BackgroundStatusNotice(std::shared_ptr<engine::ConnectionNotice> service, Clock& clock)
    : service(std::move(service)),
      clock(clock),
      thread("OV status notice", ThreadPriority::Normal, [this](Thread& self) { Run(self); }) {}

void BackgroundStatusNotice::Pause(std::shared_ptr<GameSession> session) {
  statusChanged = session->BackgroundStatusChanged().Subscribe([this] { thread.Wake(); });
  const std::lock_guard lock(gate);
  pausedSession = std::move(session);
  pausedAt = clock.Now();
  ++pauses;
  thread.Wake();
}

void BackgroundStatusNotice::Resume() {
  statusChanged = {};
  const std::lock_guard lock(gate);
  pausedSession.reset();
  thread.Wake();
}

// Reads under the lock, so that the thread never owns the session and never destroys it.
std::optional<BackgroundStatusNotice::Reading> BackgroundStatusNotice::Read() {
  const std::lock_guard lock(gate);
  if (!pausedSession) return std::nullopt;
  return Reading{pausedSession->BackgroundStatus(), pausedSession->Stage() != SessionStage::InWorld, pausedAt, pauses};
}

void BackgroundStatusNotice::Run(Thread& self) {
  BackgroundStatusPoster poster(*service);
  WarnOfFailure("[GameConnection] status notice stopped: ", [&] {
    int pauseShown = 0;
    while (self.Sleep(poster.HoldsBack() ? BackgroundStatusPoster::SecondsBetweenPosts : IdleSeconds)) {
      const std::optional<Reading> reading = Read();
      // Between two readings the player may have returned and left again.
      if (!reading || std::exchange(pauseShown, reading->pause) != reading->pause) poster.Withdraw();
      if (reading) poster.Show(reading->status, reading->offline, reading->pausedAt, clock.Now());
    }
  });
  poster.Withdraw();
}

}  // namespace orvessa
