#include "runtime/flow.h"

#include <vector>

namespace runtime::detail {

struct FlowValues {
  std::vector<std::pair<const void*, std::shared_ptr<const void>>> values;
};

namespace {
thread_local Flow current;
}

Flow CurrentFlow() { return current; }
Flow ExchangeFlow(Flow next) { return std::exchange(current, std::move(next)); }

const void* FindInFlow(const void* key) {
  if (!current) return nullptr;
  for (const auto& [name, value] : current->values)
    if (name == key) return value.get();
  return nullptr;
}

Flow FlowWith(const void* key, std::shared_ptr<const void> value) {
  FlowValues next = current ? *current : FlowValues();
  std::erase_if(next.values, [&](const auto& entry) { return entry.first == key; });
  next.values.emplace_back(key, std::move(value));
  return std::make_shared<const FlowValues>(std::move(next));
}

}  // namespace runtime::detail
