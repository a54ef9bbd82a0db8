#pragma once

#include <cstdint>
#include <list>
#include <memory_resource>
#include <unordered_map>

#include "session/session_event.h"

namespace orvessa {

// Identifies one state of one actor, such as its destination. 0 means no key.
using StateKey = std::uint64_t;

// Events in their order of arrival. The newest event with a given key can be found, and removed from the middle. Events
// are swapped in and out to reuse the memory of their packets, so a steady stream allocates nothing.
class KeyedEventList {
 public:
  int Count() const { return static_cast<int>(entries.size()); }
  std::int64_t ByteCount() const { return byteCount; }
  const SessionEvent& First() const { return entries.front().event; }

  // Takes the event's content, and leaves an empty event behind.
  void Append(SessionEvent& event, StateKey key = 0);
  // Replaces the previous content of `event`.
  void TakeFirst(SessionEvent& event);
  void Clear();

  const Bytes* PacketOf(StateKey key) const;
  // Removes the key's event. Returns false when there is none.
  bool Discard(StateKey key);
  // Keeps the key's event in the list, but no longer finds it by the key.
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
