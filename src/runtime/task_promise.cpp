#include "runtime/task_promise.h"

#include <vector>

#include "runtime/main_thread.h"

namespace runtime {

using detail::OwnedFrame;
using detail::PromiseBase;

MainTasks::~MainTasks() {
  if (mustStop) Fatal("StopTasks() must be the first statement of the destructor");
}

void MainTasks::Adopt(OwnedFrame& frame) {
  mustStop = true;
  frame.owner = this;
  frame.older = std::exchange(newest, &frame);
  if (frame.older) frame.older->newer = &frame;
}

void MainTasks::Release(OwnedFrame& frame) {
  if (frame.older) frame.older->newer = frame.newer;
  (frame.newer ? frame.newer->older : newest) = frame.older;
  frame.owner = nullptr;
}

void MainTasks::StopTasks() noexcept {
  mustStop = false;
  alive.reset();
  // Releases all coroutines before the first is destroyed: its locals may complete a task that another one awaits, or
  // destroy this object.
  std::vector<std::pair<std::coroutine_handle<>, std::shared_ptr<detail::TaskState>>> waiting;
  while (OwnedFrame* frame = newest) {
    Release(*frame);
    if (frame->waiting) waiting.emplace_back(std::exchange(frame->handle, {}), frame->state);
  }
  for (auto& [handle, state] : waiting) PromiseBase::Stop(handle, std::move(state));
}

namespace {
std::atomic<int> aliveCoroutines = 0;
}

bool detail::IsOnMainThread() { return MainThread::IsCurrent(); }

int PromiseBase::Alive() { return aliveCoroutines; }

PromiseBase::PromiseBase(std::shared_ptr<TaskState> state) noexcept
    : state(std::move(state)), callerFlow(CurrentFlow()) {
  ++aliveCoroutines;
}

PromiseBase::~PromiseBase() {
  if (frame) {
    if (frame->owner) frame->owner->Release(*frame);
    *frame = {};
  }
  --aliveCoroutines;
}

void PromiseBase::BelongTo(const MainTasks& owner, std::coroutine_handle<> self) noexcept {
  if (!MainThread::IsCurrent()) Fatal("Coroutines of a MainTasks class start on the main thread");
  frame = std::make_shared<OwnedFrame>();
  frame->handle = self;
  frame->state = state;
  const_cast<MainTasks&>(owner).Adopt(*frame);
}

void PromiseBase::BelongTo(const WorkerTasks& owner, std::coroutine_handle<>) noexcept {
  workerOwner = owner.weak_from_this().lock();
  if (!workerOwner) Fatal("An object of a WorkerTasks class is made with make_shared before it starts a coroutine");
}

bool PromiseBase::WaitFor(std::shared_ptr<TaskState> task, std::coroutine_handle<> self) {
  Waiter waiter{self, frame || (!workerOwner && MainThread::IsCurrent()), ExchangeFlow(callerFlow), frame};
  // The task counts as observed even if the coroutine is stopped before the result: closing a window or the game must
  // not report lost failures.
  if (frame) task->observed = true;
  if (frame && !frame->owner) {  // its object called StopTasks while it ran
    Stop(self, state);
    return true;
  }
  if (frame) frame->waiting = true;
  if (task->AddWaiter(waiter)) return true;
  if (frame) frame->waiting = false;
  ExchangeFlow(std::move(waiter.flow));
  return false;
}

void PromiseBase::MoveOver(bool toMain, std::coroutine_handle<> self) {
  Schedule({self, toMain, ExchangeFlow(callerFlow)});
}

void PromiseBase::Stop(std::coroutine_handle<> handle, std::shared_ptr<TaskState> state) noexcept {
  FlowScope mine(CurrentFlow());  // restores the flow that scopes among its locals may change
  handle.destroy();
  if (state.use_count() > 1)
    state->TryFail(std::make_exception_ptr(CancelledError({}, "The owner of the task is gone")), Continuations::Posted);
}

std::coroutine_handle<> PromiseBase::Finish(std::coroutine_handle<> self) noexcept {
  // Destroys the frame first, so that permits are returned and files are closed when a waiter goes on.
  const std::shared_ptr<TaskState> finished = std::move(state);
  self.destroy();
  return finished->CompleteAndPass(Continuations::Inline);
}

}  // namespace runtime
