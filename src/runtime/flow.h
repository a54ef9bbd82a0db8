#pragma once

#include <memory>
#include <utility>

namespace runtime {

namespace detail {
struct FlowValues;
using Flow = std::shared_ptr<const FlowValues>;

Flow CurrentFlow();
// Replaces the current flow and returns the previous one.
Flow ExchangeFlow(Flow next);
const void* FindInFlow(const void* key);
Flow FlowWith(const void* key, std::shared_ptr<const void> value);

class FlowScope {
 public:
  explicit FlowScope(Flow flow) : before(ExchangeFlow(std::move(flow))) {}
  FlowScope(const FlowScope&) = delete;
  ~FlowScope() { ExchangeFlow(std::move(before)); }

 private:
  Flow before;
};
}  // namespace detail

// A value that applies to everything started while its scope is open: calls, coroutines, worker jobs, posted work.
// There it still applies after the scope has closed, but nowhere else, and it is never passed back from a callee. Each
// value is identified by a static FlowLocal.
template <class T>
class FlowLocal {
 public:
  using Scope = detail::FlowScope;

  // The current value, or T() if it was not set.
  T Get() const {
    const void* value = detail::FindInFlow(this);
    return value ? *static_cast<const T*>(value) : T();
  }
  [[nodiscard]] Scope Set(T value) const { return Scope(With(std::move(value))); }
  // Creates the value for a Scope that is a field: `scope.emplace(local.With(value))`.
  detail::Flow With(T value) const { return detail::FlowWith(this, std::make_shared<const T>(std::move(value))); }
};

}  // namespace runtime
