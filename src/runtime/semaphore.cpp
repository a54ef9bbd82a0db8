/*
 * Hands out permits in the order of the requests. Acquire takes a free permit or queues a weak
 * reference to its task's state; TakeBack passes a returned permit to the first waiter that still
 * wants it, and raises the free count only when the queue is empty.
 */
#include "runtime/semaphore.h"

namespace runtime {

using detail::Permits;

void Permit::Release() {
  // Empties the member first, so that a second Release does nothing; the local pointer keeps the
  // Permits alive during TakeBack.
  if (const auto permits = std::move(from)) permits->TakeBack();
}

Task<Permit> Permits::Acquire(const CancelToken& token) {
  if (token.IsCancelled()) return Task<Permit>::Failed(std::make_exception_ptr(CancelledError(token)));
  std::unique_lock lock(*gate);
  if (free > 0) {
    --free;
    lock.unlock();
    return Task<Permit>::Done(Permit(shared_from_this()));
  }
  // Removes waiters that have given up, which would otherwise accumulate while a holder keeps its permit for long.
  while (!waiting.empty() && waiting.back().expired()) waiting.pop_back();
  auto state = std::make_shared<StateOf<Permit>>();
  waiting.push_back(state);
  lock.unlock();
  CancelWith(state, token);
  return Task<Permit>(std::move(state));
}

std::optional<Permit> Permits::TryAcquire() {
  std::lock_guard lock(*gate);
  if (free <= 0) return std::nullopt;
  --free;
  return Permit(shared_from_this());
}

int Permits::Free() {
  std::lock_guard lock(*gate);
  return free;
}

void Permits::TakeBack() {
  for (;;) {
    std::unique_lock lock(*gate);
    if (waiting.empty()) {
      ++free;
      return;
    }
    const auto next = waiting.front().lock();
    waiting.pop_front();
    // A permit dropped while the waiter is completed would come back here and lock the same gate,
    // which is not recursive.
    lock.unlock();
    if (!next || !next->Claim()) continue;  // gone or cancelled
    next->value.emplace(Permit(shared_from_this()));
    return next->Complete(Continuations::Posted);
  }
}

}  // namespace runtime
