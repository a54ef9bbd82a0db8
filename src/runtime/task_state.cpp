/*
 * Completes a task state once and sets its waiters going. An outcome is claimed, stored, and then
 * published by completion, which takes waiters and subscriptions out under the lock but runs them
 * outside it. A waiting coroutine resumes here or is queued for its thread, with its own flow
 * swapped in; a callback runs in place.
 */
#include "runtime/task_state.h"

#include "runtime/main_thread.h"
#include "runtime/task.h"
#include "runtime/workers.h"

namespace runtime::detail {
namespace {

// Returns the coroutine to resume, and restores its flow.
std::coroutine_handle<> Enter(Waiter& waiter) {
  if (waiter.frame) {
    // StopTasks has emptied the handle and destroys that coroutine itself, so a waiter still
    // queued for it must do nothing.
    if (!waiter.frame->handle) return std::noop_coroutine();
    waiter.frame->waiting = false;
  }
  ExchangeFlow(std::move(waiter.flow));
  return waiter.handle;
}

void Resume(Waiter& waiter) {
  // Enter replaces the current flow, so the caller's is put back once the coroutine waits or ends.
  FlowScope mine(CurrentFlow());
  Enter(waiter).resume();
}

void ReportLost(const std::exception_ptr& error, std::source_location where) {
  if (ErrorAs<CancelledError>(error)) return;
  const std::string place = where.line() ? Concat(" (", where.file_name(), ':', where.line(), ')') : "";
  LogException(Concat("[Task] Nobody asked for this failure", place), error);
  if (const auto* known = ErrorAs<std::exception>(error)) LostErrors().Raise(*known);
}

}  // namespace

void Schedule(Waiter waiter) {
  const auto post = waiter.onMain ? MainThread::Post : PostToWorker;
  post([waiter = std::move(waiter)]() mutable { Resume(waiter); });
}

TaskState::~TaskState() {
  if (error && !observed) ReportLost(error, detachedAt);
}

std::coroutine_handle<> TaskState::CompleteAndPass(Continuations how) noexcept {
  std::unique_lock lock(gate);
  // Set under the lock that AddWaiter takes: a waiter is either in the list moved out here or is
  // told that the task has completed.
  completed = true;
  std::vector<Waiter> all = std::move(waiters);
  std::vector<Subscription> spent = std::move(kept);
  lock.unlock();
  completed.notify_all();
  spent.clear();

  // Only locals are used from here on, since a waiter may drop the last reference to this state.
  // Of three inline waiters on this thread, two resume nested and the third is returned to the
  // caller.
  for (Waiter& waiter : all) {
    if (waiter.callback)
      waiter.callback(how);
    else if (how == Continuations::Posted || waiter.onMain != MainThread::IsCurrent())
      Schedule(std::move(waiter));
    else if (&waiter != &all.back())
      Resume(waiter);
    else
      return Enter(waiter);
  }
  return std::noop_coroutine();
}

void TaskState::Complete(Continuations how) noexcept {
  FlowScope mine(CurrentFlow());
  CompleteAndPass(how).resume();
}

bool TaskState::TryFail(std::exception_ptr failure, Continuations how) {
  if (!Claim()) return false;
  error = std::move(failure);
  Complete(how);
  return true;
}

bool TaskState::AddWaiter(Waiter& waiter) {
  std::lock_guard lock(gate);
  if (completed) return false;
  waiters.push_back(std::move(waiter));
  return true;
}

void TaskState::WhenCompleted(std::function<void(Continuations)> callback) {
  Waiter waiter{.callback = std::move(callback)};
  // The waiter was not taken, so its callback is still here to run.
  if (!AddWaiter(waiter)) waiter.callback(Continuations::Posted);
}

void TaskState::Keep(Subscription subscription) {
  std::lock_guard lock(gate);
  // A subscription that comes too late ends with the parameter, after the lock is released.
  if (subscription && !completed) kept.push_back(std::move(subscription));
}

void TaskState::Block() {
  if (IsCompleted()) return;
  if (MainThread::IsCurrent()) throw InvalidOperationError("The main thread must not wait");
  completed.wait(false);
}

void CancelWith(const std::shared_ptr<TaskState>& state, const CancelToken& token) {
  if (!token.CanBeCancelled()) return;
  // The state keeps this subscription, so a shared pointer in it would keep the state alive in a
  // cycle.
  state->Keep(token.OnCancel([wanted = std::weak_ptr(state), token] {
    if (auto alive = wanted.lock())
      alive->TryFail(std::make_exception_ptr(CancelledError(token)), Continuations::Posted);
  }));
}

void CompleteWithEither(const std::shared_ptr<TaskState>& state, TaskState& other, const CancelToken& token) {
  const auto complete = [wanted = std::weak_ptr(state)](Continuations how) {
    // Whichever comes first claims the state. No outcome is stored; IsWaitForOther picks it when
    // asked.
    if (auto alive = wanted.lock(); alive && alive->Claim()) alive->Complete(how);
  };
  state->Keep(token.OnCancel([complete] { complete(Continuations::Posted); }));
  if (!state->IsCompleted()) other.WhenCompleted(complete);
}

}  // namespace runtime::detail
