#pragma once

#include "community/boards/clan_board.h"
#include "runtime/log.h"
#include "state/outstanding.h"

namespace orvessa {

// A board that waits for the outcome of its last request. A new request replaces the previous one.
template <class Action>
class TrackedBoard : public ClanBoard {
 public:
  using ClanBoard::ClanBoard;

 protected:
  std::string Notice() const override { return notice; }
  bool Busy() const override { return wait.Pending(); }
  bool Ready() const { return Online() && !wait.Pending(); }
  bool Waits(Action action) const { return wait.current == action; }

  Task<> Track(Action action, AsyncAction send) {
    if (!Online()) co_return;
    wait.End();
    wait.Begin(action, Now());
    if (ClearsNotice(action)) notice.clear();
    const int number = wait.serial;
    const auto failure = co_await FailureOf(send);
    if (failure && wait.Waits(number)) EndWait(*failure);
  }
  // Sends a request without waiting for an outcome. A failure is only logged.
  Task<> Quietly(AsyncAction send) {
    if (!Online()) co_return;
    if (const auto failure = co_await FailureOf(send)) LogWarning(Tag(), *failure);
  }
  void EndWait(std::string text) {
    wait.End();
    notice = std::move(text);
  }
  virtual bool ClearsNotice(Action) const { return true; }
  virtual std::string_view Tag() const = 0;

  Outstanding<Action> wait{AnswerSeconds};
  std::string notice;
};

}  // namespace orvessa
