/*
 * Builds the packets for friends, friend messages, block and contact lists, and duels. Lists start
 * with a 32-bit count and then hold one record for each element, so an empty list is a count of 0.
 * Record gives FriendList and FriendAdded the same friend layout.
 */
#include "sandbox/packets/relation_packets.h"

#include "sandbox/packets/packet_fields.h"

namespace orvessa::packets {
namespace {

WireWriter& Record(WireWriter& w, const Friend& f) {
  return w.D(f.id).S(f.name).D(f.online).D(f.worldId).D(f.level).D(f.classId).H(0);
}

}  // namespace

Bytes FriendList(std::span<const Friend> friends) {
  WireWriter w = Begin(SocialOpcode::FullFriendList);
  w.D(int(friends.size()));
  for (const Friend& each : friends) Record(w, each);
  return w.Bytes();
}

Bytes FriendAdded(bool accepted, const Friend& entry) {
  // Record returns a reference to the temporary writer from Begin, which lives only until the end
  // of this statement, so Bytes has to be called here.
  return Record(Begin(SocialOpcode::FriendAdded).D(accepted), entry).Bytes();
}

Bytes FriendRemoved(bool removed, std::string_view name) {
  return Begin(SocialOpcode::FriendRemoved).D(removed).S(name).Bytes();
}

Bytes FriendInvitation(std::string_view inviter) { return Begin(SocialOpcode::FriendInvitation).S(inviter).Bytes(); }

Bytes FriendMessage(const orvessa::FriendMessage& message) {
  return Begin(RelationOpcode::FriendMessage)
      .D(message.failure)
      .S(message.receiver)
      .S(message.sender)
      .S(message.text)
      .Bytes();
}

Bytes BlockList(std::span<const std::string> names) {
  WireWriter w = Begin(RelationOpcode::BlockList);
  w.D(int(names.size()));
  // Each name is followed by a second string, which ContactList does not have.
  for (const std::string& name : names) w.S(name).S("");
  return w.Bytes();
}

Bytes ContactList(std::span<const std::string> names) {
  WireWriter w = Begin(RelationOpcode::ContactList);
  w.D(int(names.size()));
  for (const std::string& name : names) w.S(name);
  return w.Bytes();
}

Bytes ContactAdded(std::string_view name, bool added) {
  // The name comes before the flag; FriendRemoved has them the other way round.
  return Begin(RelationOpcode::ContactAdded).S(name).D(added).Bytes();
}

Bytes DuelChallenge(std::string_view requester, bool party) {
  return Begin(DuelOpcode::AskStart).S(requester).D(party).Bytes();
}

Bytes DuelOpponent(const orvessa::DuelOpponent& o) {
  WireWriter w = Begin(DuelOpcode::UserInfo);
  w.S(o.name).D(o.objectId).D(o.classId).D(o.level).D(o.hp).D(o.maxHp).D(o.mp).D(o.maxMp).D(o.cp).D(o.maxCp);
  return w.Bytes();
}

}  // namespace orvessa::packets
