/*
 * Feeds the party store with packets and frame updates, and passes on invitations and new loot
 * votes.
 */
#include "windows/frame/party_records.h"

#include "state/party/party_store.h"
#include "windows/invitations/party_invitation.h"

namespace orvessa {

bool PartyRecords::Apply(const WorldPacket& packet) {
  PartyStore& party = Stores().party;
  const std::int64_t voteBefore = party.LootVote() ? party.LootVote()->generation : 0;
  party.ObserveActor(Stores().world.PlayerId());
  if (!party.Apply(packet.bytes, packet.age)) return false;
  Received.Raise();
  if (party.LastPartyPacket() == PartyOpcode::Invitation) invitation.Begin(packet.age);
  // The generation was read before the store changed, so a packet that leaves it alone does not
  // raise the question again.
  if (party.LootVote() && party.LootVote()->generation != voteBefore) slot.ShowQuestion(GameWindowKind::Party);
  return true;
}

void PartyRecords::Observe() {
  Stores().party.ObserveInvitation();
  Stores().party.ObserveLootVote();
}

}  // namespace orvessa
