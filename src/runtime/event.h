#pragma once

#include <functional>

#include "runtime/callbacks.h"
#include "runtime/log.h"
#include "runtime/subscription.h"

namespace runtime {

// Handlers run on the raising thread, in order of subscription. They may subscribe, unsubscribe and destroy the event.
// One that throws is logged and the others run. Ending a subscription waits for a handler on another thread.
template <class... A>
class Event {
 public:
  [[nodiscard]] Subscription Subscribe(std::function<void(A...)> handler) {
    return handlers.Add(std::make_shared<Handler>(std::move(handler)));
  }

  void Raise(A... arguments) const {
    const auto now = handlers.Now();
    if (!now) return;
    for (const auto& handler : *now) {
      if (detail::Callback::Call call(*handler); call)
        LogFailure("[Event] A handler failed", [&] { static_cast<Handler&>(*handler).function(arguments...); });
    }
  }

 private:
  using Handler = detail::CallbackOf<A...>;
  detail::Callbacks handlers;
};

}  // namespace runtime
