#pragma once

#include <cstdint>
#include <mutex>
#include <string>

#include "measure/base.h"
#include "runtime/collections.h"
#include "runtime/errors.h"

namespace orvessa {

// Cache of decoded documents, limited by their number and their declared sizes. The least recently used is removed
// first. For any thread.
template <class T>
class BoundedMetadataCache {
 public:
  BoundedMetadataCache(int maximumEntries, std::int64_t maximumBytes)
      : byteLimit(maximumBytes), entries(maximumEntries, maximumBytes) {
    if (maximumEntries < 1 || maximumBytes < 1) throw RangeError("A metadata cache needs room for something");
  }

  // Returns null when the key is not cached.
  Snapshot<T> TryGet(const std::string& key) {
    const std::lock_guard lock(gate);
    const Snapshot<T>* value = entries.Find(key);
    return value ? *value : nullptr;
  }

  // Returns false for a value larger than the whole cache; an older value of its key is removed even then.
  bool Put(const std::string& key, Snapshot<T> value, std::int64_t declaredBytes) {
    if (key.empty() || !value || declaredBytes < 1) throw ArgumentError("Metadata cache identity/value/cost invalid");
    const std::lock_guard lock(gate);
    entries.Set(key, std::move(value), declaredBytes);
    return declaredBytes <= byteLimit;
  }

  int Count() const {
    const std::lock_guard lock(gate);
    return static_cast<int>(entries.size());
  }

  std::int64_t RetainedBytes() const {
    const std::lock_guard lock(gate);
    return entries.Cost();
  }

  void Clear() {
    const std::lock_guard lock(gate);
    entries.Clear();
  }

 private:
  const std::int64_t byteLimit;
  mutable std::mutex gate;
  RecentMap<std::string, Snapshot<T>> entries;
};

}  // namespace orvessa
