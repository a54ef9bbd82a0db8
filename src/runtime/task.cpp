#include "runtime/task.h"

#include <cmath>

namespace runtime {
namespace {

using State = detail::StateOf<void>;

// Completes the state in the next frame. An action posted before the posted actions of this frame have run would still
// run in this frame, so it is then posted once more.
void CompleteAfter(int frame, std::shared_ptr<State> state, CancelToken token) {
  MainThread::Post([frame, state = std::move(state), token = std::move(token)]() mutable {
    if (MainThread::Frame() == frame)
      CompleteAfter(frame, std::move(state), std::move(token));
    else if (token.IsCancelled())
      state->TryFail(std::make_exception_ptr(CancelledError(token)), Continuations::Inline);
    else
      state->TrySet(Continuations::Inline);
  });
}

Task<> Cancelled(CancelToken token) {
  return Task<>::Failed(std::make_exception_ptr(CancelledError(std::move(token))));
}

}  // namespace

Task<> Delay(double seconds, CancelToken token, Clock& clock) {
  if (token.IsCancelled()) return Cancelled(std::move(token));
  if (!(seconds > 0)) return Task<>::Done();
  // Timer and token only watch the state: a delay that nobody waits for any more takes its timer with it.
  auto state = std::make_shared<State>();
  if (seconds < INFINITY) {
    state->Keep(clock.At(clock.Now() + seconds, [wanted = std::weak_ptr(state)] {
      if (auto alive = wanted.lock()) alive->TrySet(Continuations::Posted);
    }));
  }
  detail::CancelWith(state, token);
  return Task<>(std::move(state));
}

Task<> NextFrame(CancelToken token) {
  MainThread::Require("NextFrame");
  if (token.IsCancelled()) return Cancelled(std::move(token));
  auto state = std::make_shared<State>();
  CompleteAfter(MainThread::Frame(), state, std::move(token));
  return Task<>(std::move(state));
}

Event<const std::exception&>& LostErrors() {
  static auto& event = *new Event<const std::exception&>;
  return event;
}

}  // namespace runtime
