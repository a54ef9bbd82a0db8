/*
 * Fills the general invitation with the party's data, and ties it to one invitation of the store
 * by its generation number.
 */
#include "windows/invitations/party_invitation.h"

#include "session/senders/party_senders.h"

namespace orvessa {

void PartyInvitation::Begin(double packetAge) {
  // Set before the base class runs, which may show the question at once: Held() depends on this
  // number through Current().
  generation = Party().InvitationGeneration();
  IncomingInvitation::Begin(packetAge);
}

// An invitation that has expired in the store still has to be refused.
bool PartyInvitation::Current() const {
  return Party().InvitationGeneration() == generation && !Party().InParty() &&
         (Party().Inviter() || Party().InvitationExpired());
}

std::string PartyInvitation::Title() const { return L::T("Приглашение в группу"); }

InvitationView PartyInvitation::View() const {
  return {.name = "party-invitation",
          .glyph = "party",
          .player = Party().Inviter().value_or(""),
          .detail = L::T("Приглашает вас в группу"),
          .note = L::T("Добыча: ") + PartyLootRule::Name(Party().InviteLootRule())};
}

Task<bool> PartyInvitation::Answer(bool accepted) {
  // An acceptance that the store no longer allows becomes a refusal, and so also bypasses
  // `accept`.
  accepted &= Party().CanAnswerInvitation(Stores().world.PlayerId(), generation);
  if (accepted && accept) return accept();
  Party().DismissInvitation(generation);
  return senders::AnswerParty(Session(), accepted);
}

}  // namespace orvessa
