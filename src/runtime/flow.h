#pragma once

#include <memory>
#include <utility>

namespace runtime {

namespace detail {
struct FlowValues;
using Flow = std::shared_ptr<const FlowValues>;

Flow CurrentFlow();
// Gives the one that held before.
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

// A value that holds for everything that is started while its scope is open: calls, coroutines, worker jobs, posted
// work. It holds there also after the scope has closed, for nobody else, and never flows back from a callee. A static
// object names the value.
template <class T>
class FlowLocal {
 public:
  using Scope = detail::FlowScope;

  // T() where nobody has set it.
  T Get() const {
    const void* value = detail::FindInFlow(this);
    return value ? *static_cast<const T*>(value) : T();
  }
  [[nodiscard]] Scope Set(T value) const { return Scope(With(std::move(value))); }
  // What a Scope is made of, for one that is a field: `scope.emplace(local.With(value))`.
  detail::Flow With(T value) const { return detail::FlowWith(this, std::make_shared<const T>(std::move(value))); }
};

}  // namespace runtime
