/*
 * Marks each friend, quest or clan list as received and ends its window's wait. It also compares
 * the player's clan id in every frame, so that a changed membership makes the roster count as
 * missing until it comes again.
 */
#include "windows/frame/social_records.h"

#include "state/friends/social_store.h"

namespace orvessa {

bool SocialRecords::Apply(const WorldPacket& packet) {
  if (!Stores().social.Apply(packet.bytes)) return false;
  Received.Raise(packet.bytes);
  switch (PacketKey(packet.bytes)) {
    case SocialOpcode::FriendList:
    case SocialOpcode::FullFriendList:
      friendsReceived = true;
      slot.Answered(GameWindowKind::Friends);
      break;
    case SocialOpcode::QuestList:
      questsReceived = true;
      slot.Answered(GameWindowKind::Quests);
      break;
    case SocialOpcode::NoClan:
    case SocialOpcode::ClanRoster:
      clanReceived = true;
      slot.Answered(GameWindowKind::Clan);
      break;
  }
  return true;
}

void SocialRecords::Observe() {
  const WorldEntity* player = Stores().world.Player();
  // The exchange stands last, so an id is remembered only once the membership is known. The first
  // known id passes, even 0, because observedClanId starts empty.
  if (!player || !player->clanMembershipKnown || std::exchange(observedClanId, player->clanId) == player->clanId)
    return;
  // Without a clan there is no list to wait for.
  if (Stores().social.ObserveClanMembership(player->clanId)) {
    clanReceived = player->clanId == 0;
    MembershipChanged.Raise();
  }
  if (player->clanId == 0) slot.Answered(GameWindowKind::Clan);
}

void SocialRecords::Reset() {
  friendsReceived = questsReceived = clanReceived = false;
  observedClanId.reset();
}

}  // namespace orvessa
