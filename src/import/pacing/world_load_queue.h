#pragma once

#include <algorithm>
#include <cmath>
#include <tuple>
#include <vector>

#include "import/pacing/world_load_priority.h"
#include "runtime/errors.h"

namespace orvessa {

// Priority queue that returns the smallest key first, and equal keys in the order of arrival. The owner must
// synchronize access.
template <class T>
class WorldLoadQueue {
 public:
  int Count() const { return static_cast<int>(items.size()); }

  void Enqueue(double key, T value) { Add({key, sequence, std::move(value), nullptr, 0}); }

  // Adds an entry that moves forward when its boost is promoted, and keeps the age that it has reached.
  void Enqueue(SharedBoost boost, double seconds, T value) {
    if (!boost) throw NullArgumentError("boost");
    if (boosted == 0) seenVersion = WorldLoadPriority::Version();
    const double key = WorldLoadPriority::Key(boost->Value(), seconds);
    Add({key, sequence, std::move(value), std::move(boost), seconds});
    ++boosted;
  }

  const T& Peek() {
    if (items.empty()) throw InvalidOperationError("Empty load queue");
    Refresh();
    return items.front().value;
  }

  T Dequeue() {
    Peek();
    std::ranges::pop_heap(items, After);
    Item first = std::move(items.back());
    items.pop_back();
    if (first.boost) --boosted;
    return std::move(first.value);
  }

 private:
  struct Item {
    double key;
    std::int64_t sequence;
    T value;
    SharedBoost boost;
    double seconds;
  };

  static bool After(const Item& a, const Item& b) { return std::tie(a.key, a.sequence) > std::tie(b.key, b.sequence); }

  void Add(Item item) {
    if (!std::isfinite(item.key)) throw RangeError("The key of a queued load is no number", "item");
    items.push_back(std::move(item));
    std::ranges::push_heap(items, After);
    ++sequence;
  }

  void Refresh() {
    const std::int64_t version = WorldLoadPriority::Version();
    if (boosted == 0 || std::exchange(seenVersion, version) == version) return;
    for (Item& item : items)
      if (item.boost) item.key = WorldLoadPriority::Key(item.boost->Value(), item.seconds);
    std::ranges::make_heap(items, After);
  }

  std::vector<Item> items;
  std::int64_t sequence = 0, seenVersion = 0;
  int boosted = 0;
};

}  // namespace orvessa
