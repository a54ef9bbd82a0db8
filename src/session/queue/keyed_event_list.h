#pragma once

#include <cstdint>
#include <list>
#include <memory_resource>
#include <unordered_map>

#include "session/session_event.h"

namespace orvessa {

// Names one state of one actor, such as where it is going. 0 is no key.
using StateKey = std::uint64_t;

// Events in their order of arrival, of which the newest with each key can be found and taken out of the middle.
// Events are swapped in and out, and the memory of their packets goes round: a steady stream allocates nothing.
class KeyedEventList {
 public:
  int Count() const { return static_cast<int>(entries.size()); }
  std::int64_t ByteCount() const { return byteCount; }
  const SessionEvent& First() const { return entries.front().event; }

  // Leaves an empty event behind.
  void Append(SessionEvent& event, StateKey key = 0);
  // What `event` held before is given up.
  void TakeFirst(SessionEvent& event);
  void Clear();

  const Bytes* PacketOf(StateKey key) const;
  // Takes the key's event out. False when it has none.
  bool Discard(StateKey key);
  // The key's event stays, but is found no more.
  void Forget(StateKey key) { latest.erase(key); }

 private:
  struct Entry {
    SessionEvent event;
    StateKey key = 0;
  };
  using Position = std::list<Entry>::iterator;

  void Recycle(Position position);

  std::list<Entry> entries;
  std::list<Entry> spare;
  std::int64_t byteCount = 0;
  std::pmr::unsynchronized_pool_resource keyMemory;
  std::pmr::unordered_map<StateKey, Position> latest{&keyMemory};
};

}  // namespace orvessa
