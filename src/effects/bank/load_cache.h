#pragma once

#include <deque>
#include <functional>
#include <map>
#include <optional>
#include <string>

#include "measure/base.h"
#include "runtime/collections.h"
#include "runtime/task.h"

namespace orvessa {

// Cache of objects made from files, by path. It never blocks, and removes the oldest entry when full. A load that
// returns null is remembered as a bad file; a failed one is forgotten, and starts again on the next request. Main
// thread.
template <class T>
class LoadCache {
 public:
  static constexpr std::size_t MaximumLoads = 32;
  using Load = Task<Snapshot<T>>;
  using Start = std::function<Load(const std::string& path)>;
  // Called with a loaded object, which it may change. If it returns a further load, that one's result is used instead.
  using Finish = std::function<Load(Snapshot<T>&)>;

  LoadCache(std::size_t retained, Start start, Finish finish)
      : retained(retained), start(std::move(start)), finish(std::move(finish)) {}

  bool Knows(const std::string& path) const { return known.contains(path); }
  bool Loads(const std::string& path) const { return loads.contains(path); }

  void Prefetch(const std::string& path) {
    if (!Knows(path) && !Loads(path) && loads.size() < MaximumLoads) (loads[path] = start(path)).Ignore();
  }

  // Returns nothing while the result is unknown.
  std::optional<Snapshot<T>> TryGet(const std::string& path) {
    Prefetch(path);
    if (const auto load = loads.find(path); load != loads.end()) Collect(load);
    const auto found = known.find(path);
    return found == known.end() ? std::nullopt : std::optional(found->second);
  }

  void Pump() {
    for (auto load = loads.begin(); load != loads.end();) Collect(load++);
  }

 private:
  void Collect(std::map<std::string, Load>::iterator load) {
    if (!load->second.IsCompleted()) return;
    if (!load->second.Error()) {
      Snapshot<T> result = load->second.Wait();
      if (Load further = result ? finish(result) : Load()) return (load->second = further).Ignore();
      if (known.size() >= retained) {
        known.erase(order.front());
        order.pop_front();
      }
      known[load->first] = std::move(result);
      order.push_back(load->first);
    }
    loads.erase(load);
  }

  const std::size_t retained;
  const Start start;
  const Finish finish;
  std::map<std::string, Snapshot<T>> known;
  std::map<std::string, Load> loads;
  std::deque<std::string> order;
};

}  // namespace orvessa
