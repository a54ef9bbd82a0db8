/*
 * Turns relation packets into two lists of names and into single friend messages. Both stores
 * check the packet's key first and return false for a foreign one, then read the body into locals
 * and change their members only after End(), so an exception while reading leaves the old list in
 * place. Lookups in both ignore case through one shared helper.
 */
#include "state/friends/name_lists.h"

#include <algorithm>

#include "runtime/text.h"
#include "state/messages/message_ids.h"
#include "state/packet_checks.h"

namespace orvessa {
namespace {

constexpr int NameLimit = 64, NoteLimit = 256, MessageLimit = 600;

bool ContainsName(const std::vector<std::string>& names, std::string_view name) {
  return !name.empty() && std::ranges::any_of(names, [name](const auto& each) { return EqualsNoCase(each, name); });
}

}  // namespace

bool BlockListStore::Apply(ByteSpan packet) {
  if (PacketKey(packet) != RelationOpcode::BlockList) return false;
  WireReader reader = BodyOf(packet);
  std::vector<std::string> next;
  for (int left = reader.Count(MaximumRows); left > 0; --left) {
    std::string name = reader.S(NameLimit);
    // The note is not kept, but it must be read, or the next row would start in the middle of this
    // one.
    reader.S(NoteLimit);
    if (!name.empty()) next.push_back(std::move(name));
  }
  reader.End();
  std::ranges::stable_sort(next, OrderNoCase());
  names = std::move(next);
  received = true;
  ++revision;
  return true;
}

bool BlockListStore::ObserveSystem(std::int32_t id) {
  if (id != MessageId::BlockingAll && id != MessageId::NotBlockingAll) return false;
  blockingAll = id == MessageId::BlockingAll;
  ++revision;
  return true;
}

bool BlockListStore::Contains(std::string_view name) const { return ContainsName(names, name); }

void BlockListStore::Reset() {
  // The revision outlives the assignment and still rises, from 7 to 8 and not back to 0, so that a
  // reader who remembers 7 notices the reset.
  const std::int64_t next = revision + 1;
  *this = {};
  revision = next;
}

bool ContactsStore::Apply(ByteSpan packet) {
  const int key = PacketKey(packet);
  if (key != RelationOpcode::ContactList && key != RelationOpcode::ContactAdded) return false;
  WireReader reader = BodyOf(packet);
  if (key == RelationOpcode::ContactAdded) {
    std::string name = reader.S(NameLimit);
    const std::int32_t result = reader.D();
    reader.End();
    // A refusal or a name that is already listed, in whatever case, leaves the list alone, though
    // the revision still rises.
    if (CheckedFlag(result, "Invalid contact confirmation") && !name.empty() && !Contains(name))
      names.push_back(std::move(name));
  } else {
    std::vector<std::string> next(reader.Count(MaximumRows));
    for (std::string& name : next) name = reader.S(NameLimit);
    reader.End();
    // Empty names go only after the reading, because each takes up a row of the packet.
    std::erase(next, "");
    names = std::move(next);
    received = true;
  }
  ++revision;
  return true;
}

bool ContactsStore::Contains(std::string_view name) const { return ContainsName(names, name); }

void ContactsStore::Reset() {
  const std::int64_t next = revision + 1;
  *this = {};
  revision = next;
}

FriendMessage FriendMessage::Decode(ByteSpan packet) {
  Demand(PacketKey(packet) == RelationOpcode::FriendMessage, "OVFriendSay opcode required");
  WireReader reader = BodyOf(packet);
  // Braces evaluate from left to right, which keeps the reads in wire order.
  FriendMessage message{reader.D(), reader.S(NameLimit), reader.S(NameLimit), reader.S(MessageLimit)};
  reader.End();
  Demand(message.failure >= 0 && !IsBlank(message.sender), "Invalid friend message");
  return message;
}

}  // namespace orvessa
