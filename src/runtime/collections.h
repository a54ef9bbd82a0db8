#pragma once

#include <cstdint>
#include <initializer_list>
#include <limits>
#include <list>
#include <memory>
#include <mutex>
#include <unordered_map>
#include <utility>

namespace runtime {

// An immutable published state, compared by pointer. Code that compares identities must keep the snapshot, because the
// address may be reused after it is destroyed.
template <class T>
using Snapshot = std::shared_ptr<const T>;

// One writer, readers on any thread. It starts with T().
template <class T>
class Published {
 public:
  Snapshot<T> Get() const {
    std::lock_guard lock(gate);
    return current;
  }
  // Always a new object and a new revision: it does not look for equal content.
  void Set(T next) {
    Snapshot<T> fresh = std::make_shared<const T>(std::move(next));
    std::lock_guard lock(gate);
    current.swap(fresh);
    ++revision;
  }
  std::uint64_t Revision() const {
    std::lock_guard lock(gate);
    return revision;
  }

 private:
  mutable std::mutex gate;
  Snapshot<T> current = std::make_shared<const T>();
  std::uint64_t revision = 0;
};

// A hash map that is iterated in order of insertion. A replaced value keeps its position; a key that is removed and
// added again moves to the end. Values keep their address until they are removed.
template <class K, class V, class Hash = std::hash<K>, class Equal = std::equal_to<K>>
class OrderedMap {
 public:
  using value_type = std::pair<const K, V>;
  using iterator = std::list<value_type>::iterator;
  using const_iterator = std::list<value_type>::const_iterator;

  OrderedMap() = default;
  OrderedMap(std::initializer_list<value_type> all) {
    for (const auto& [key, value] : all) Set(key, value);
  }
  OrderedMap(const OrderedMap& other) {
    for (const auto& [key, value] : other) Set(key, value);
  }
  OrderedMap(OrderedMap&&) noexcept = default;
  OrderedMap& operator=(const OrderedMap& other) { return *this = OrderedMap(other); }
  OrderedMap& operator=(OrderedMap&&) noexcept = default;

  // Null when it is not there.
  V* Find(const K& key) {
    auto found = places.find(key);
    return found == places.end() ? nullptr : &found->second->second;
  }
  const V* Find(const K& key) const { return const_cast<OrderedMap*>(this)->Find(key); }
  bool Contains(const K& key) const { return places.contains(key); }

  V& Set(const K& key, V value) {
    if (V* old = Find(key)) return *old = std::move(value);
    return Append(key, std::move(value));
  }
  // Adds a value. False, without a change, when the key already exists.
  bool Add(const K& key, V value) {
    if (Contains(key)) return false;
    Append(key, std::move(value));
    return true;
  }
  V& operator[](const K& key) {
    V* old = Find(key);
    return old ? *old : Append(key);
  }

  bool Remove(const K& key) {
    auto found = places.find(key);
    if (found == places.end()) return false;
    const iterator place = found->second;
    places.erase(found);
    entries.erase(place);
    return true;
  }
  // Removes the entries for which `goes(key, value)` is true, and returns their number.
  template <class F>
  std::size_t RemoveIf(F goes) {
    return entries.remove_if(
        [&](value_type& entry) { return goes(entry.first, entry.second) && places.erase(entry.first); });
  }
  void MoveToEnd(const K& key) {
    if (auto found = places.find(key); found != places.end()) entries.splice(entries.end(), entries, found->second);
  }
  void Clear() {
    places.clear();
    entries.clear();
  }

  std::size_t size() const { return entries.size(); }
  bool empty() const { return entries.empty(); }
  iterator begin() { return entries.begin(); }
  iterator end() { return entries.end(); }
  const_iterator begin() const { return entries.begin(); }
  const_iterator end() const { return entries.end(); }

  // The order counts.
  friend bool operator==(const OrderedMap& a, const OrderedMap& b) { return a.entries == b.entries; }

 private:
  template <class... A>
  V& Append(const K& key, A&&... value) {
    entries.emplace_back(std::piecewise_construct, std::tie(key), std::forward_as_tuple(std::forward<A>(value)...));
    places.emplace(key, std::prev(entries.end()));
    return entries.back().second;
  }

  std::list<value_type> entries;
  std::unordered_map<K, iterator, Hash, Equal> places;
};

// A cache that drops what was used longest ago.
template <class K, class V, class Hash = std::hash<K>, class Equal = std::equal_to<K>>
class RecentMap {
 public:
  explicit RecentMap(std::size_t maxCount, std::int64_t maxCost = std::numeric_limits<std::int64_t>::max())
      : maxCount(maxCount), maxCost(maxCost) {}

  // Counts as a use. The pointer is good until the next change.
  V* Find(const K& key) {
    Entry* entry = entries.Find(key);
    if (!entry) return nullptr;
    entries.MoveToEnd(key);
    return &entry->value;
  }
  // Adds a value. One that exceeds the limit of the whole map is not stored, and displaces nothing.
  void Set(const K& key, V value, std::int64_t cost = 0) {
    Remove(key);
    if (cost > maxCost || maxCount == 0) return;
    while (entries.size() >= maxCount || totalCost > maxCost - cost) Remove(entries.begin()->first);
    entries.Add(key, {std::move(value), cost});
    totalCost += cost;
  }
  bool Remove(const K& key) {
    if (const Entry* entry = entries.Find(key)) totalCost -= entry->cost;
    return entries.Remove(key);
  }
  void Clear() {
    entries.Clear();
    totalCost = 0;
  }
  std::size_t size() const { return entries.size(); }
  std::int64_t Cost() const { return totalCost; }

 private:
  struct Entry {
    V value;
    std::int64_t cost;
  };
  OrderedMap<K, Entry, Hash, Equal> entries;
  std::size_t maxCount;
  std::int64_t maxCost, totalCost = 0;
};

}  // namespace runtime
