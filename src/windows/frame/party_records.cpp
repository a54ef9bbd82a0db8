#include "windows/frame/party_records.h"

#include "state/party/party_store.h"
#include "windows/invitations/party_invitation.h"
#include "windows/shared/invitation_view.h"

namespace orvessa {

bool PartyRecords::Apply(const WorldPacket& packet) {
  PartyStore& party = Stores().party;
  party.ObserveActor(Stores().world.PlayerId());
  if (!party.Apply(packet.bytes, packet.age)) return false;
  Received.Raise();
  if (party.LastPartyPacket() == PartyOpcode::Invitation) invitation.Begin(packet.age);
  return true;
}

void PartyRecords::Observe() {
  Stores().party.ObserveInvitation();
  Stores().party.ObserveLootVote();
  const auto& vote = Stores().party.LootVote();
  if (!vote || vote->generation == shownVote || !MayAsk(slot, GameWindowKind::Party)) return;
  shownVote = vote->generation;
  slot.Show(GameWindowKind::Party);
}

}  // namespace orvessa
