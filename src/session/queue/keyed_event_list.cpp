/*
 * Keeps events in one list and emptied entries in a second, and moves entries between them by
 * splicing. Splicing leaves iterators valid, so the map from keys to entries can hold them. The
 * byte count follows the packets in the first list.
 */
#include "session/queue/keyed_event_list.h"

namespace orvessa {
namespace {

// As many spare events as the queue holds in normal play. Only memory for small packets is worth keeping.
constexpr std::size_t SpareLimit = 512;
constexpr std::size_t UsualPacketSize = 64;
constexpr std::size_t KeptPacketSize = 2048;

}  // namespace

void KeyedEventList::Append(SessionEvent& event, StateKey key) {
  if (spare.empty()) spare.emplace_back().event.packet.reserve(UsualPacketSize);
  const Position position = spare.begin();
  entries.splice(entries.end(), spare, position);
  byteCount += std::ssize(event.packet);
  std::swap(position->event, event);
  // Set even when it is 0, because a recycled entry still holds its former key.
  position->key = key;
  if (key != 0) latest[key] = position;
}

// The list must not be empty. The key is released only if it still points to this entry; a newer
// one may have taken it over.
void KeyedEventList::TakeFirst(SessionEvent& event) {
  const Position position = entries.begin();
  if (const auto found = latest.find(position->key); found != latest.end() && found->second == position) {
    latest.erase(found);
  }
  // Has to come before the swap, which puts the caller's old packet here.
  byteCount -= std::ssize(position->event.packet);
  std::swap(position->event, event);
  Recycle(position);
}

void KeyedEventList::Clear() {
  latest.clear();
  entries.clear();
  spare.clear();
  byteCount = 0;
}

const Bytes* KeyedEventList::PacketOf(StateKey key) const {
  const auto found = latest.find(key);
  return found == latest.end() ? nullptr : &found->second->event.packet;
}

bool KeyedEventList::Discard(StateKey key) {
  const auto found = latest.find(key);
  if (found == latest.end()) return false;
  byteCount -= std::ssize(found->second->event.packet);
  Recycle(found->second);
  latest.erase(found);
  return true;
}

void KeyedEventList::Recycle(Position position) {
  // Capacity counts, not size, since clearing a packet does not release its memory.
  if (spare.size() >= SpareLimit || position->event.packet.capacity() > KeptPacketSize) {
    entries.erase(position);
    return;
  }
  position->event.packet.clear();
  position->event = SessionEvent{.packet = std::move(position->event.packet)};
  spare.splice(spare.begin(), entries, position);
}

}  // namespace orvessa
