#include "runtime/cancel.h"

#include <atomic>
#include <cmath>
#include <map>
#include <mutex>
#include <vector>

#include "runtime/callbacks.h"

namespace runtime {

class detail::CancelState : public std::enable_shared_from_this<CancelState> {
 public:
  enum class Why { NotYet, Asked, TimedOut };

  Why Reason() const { return why; }

  void Cancel(Why reason) {
    std::unique_lock lock(gate);
    if (why != Why::NotYet) return;
    why = reason;
    const auto waiting = std::exchange(callbacks, {});
    const Subscription spent = std::move(timer);
    lock.unlock();

    std::exception_ptr first;
    for (const auto& [number, callback] : waiting) {
      try {
        if (Callback::Call call(*callback); call) callback->function();
      } catch (...) {
        if (!first) first = std::current_exception();
      }
    }
    if (first) std::rethrow_exception(first);
  }

  Subscription OnCancel(std::function<void()> function) {
    auto callback = std::make_shared<CallbackOf<>>(std::move(function));
    std::unique_lock lock(gate);
    if (why != Why::NotYet) {
      lock.unlock();
      callback->function();
      return {};
    }
    callbacks.emplace_hint(callbacks.end(), ++registered, callback);
    // The registration keeps the state, and so its timer and its parents, alive.
    return Subscription([self = shared_from_this(), number = registered, callback] {
      self->Forget(number);
      callback->End();
    });
  }

  // Also cancels this when `parent` is cancelled. Used only while the source is being created.
  void Follow(const std::shared_ptr<CancelState>& parent) {
    parents.push_back(parent->OnCancel([child = weak_from_this(), parent = parent.get()] {
      if (auto alive = child.lock()) alive->Cancel(parent->Reason());
    }));
  }

  void CancelAfter(double seconds, Clock& clock) {
    const std::uint64_t setting = ++timerSetting;
    Subscription next;
    if (seconds < INFINITY && why == Why::NotYet) {
      next = clock.At(clock.Now() + seconds, [self = weak_from_this(), setting] {
        if (auto alive = self.lock(); alive && alive->timerSetting == setting) alive->Cancel(Why::TimedOut);
      });
    }
    std::lock_guard lock(gate);
    if (timerSetting == setting) std::swap(timer, next);
  }

 private:
  void Forget(std::uint64_t number) {
    std::lock_guard lock(gate);
    callbacks.erase(number);
  }

  std::mutex gate;
  std::atomic<Why> why = Why::NotYet;
  std::map<std::uint64_t, std::shared_ptr<CallbackOf<>>> callbacks;
  std::uint64_t registered = 0;
  std::vector<Subscription> parents;
  Subscription timer;
  std::atomic<std::uint64_t> timerSetting = 0;
};

using Why = detail::CancelState::Why;

bool CancelToken::IsCancelled() const { return state && state->Reason() != Why::NotYet; }
bool CancelToken::TimedOut() const { return state && state->Reason() == Why::TimedOut; }

void CancelToken::ThrowIfCancelled() const {
  if (IsCancelled()) throw CancelledError(*this);
}

CancelRegistration CancelToken::OnCancel(std::function<void()> callback) const {
  return state ? state->OnCancel(std::move(callback)) : CancelRegistration();
}

CancelSource::CancelSource() { token.state = std::make_shared<detail::CancelState>(); }

void CancelSource::Cancel() const {
  const auto state = token.state;  // a callback may destroy this source
  state->Cancel(Why::Asked);
}

void CancelSource::CancelAfter(double seconds, Clock& clock) const { token.state->CancelAfter(seconds, clock); }

void CancelSource::Follow(const CancelToken& parent) {
  if (parent.state) token.state->Follow(parent.state);
}

}  // namespace runtime
