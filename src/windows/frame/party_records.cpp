#include "windows/frame/party_records.h"

#include "state/party/party_store.h"
#include "windows/invitations/party_invitation.h"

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
  if (Stores().party.ObserveLootVote()) slot.LapseQuestion(GameWindowKind::Party);
  const auto& asked = Stores().party.LootVote();
  if (!asked) return vote.ForgetNews();
  const auto news = [&] { return L::F("{0} предлагает новое правило добычи", asked->requester); };
  if (vote.Opens(asked->generation, news)) slot.ShowQuestion(GameWindowKind::Party);
}

}  // namespace orvessa
