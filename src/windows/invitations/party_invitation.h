#pragma once

#include "state/party/party_store.h"
#include "windows/invitations/incoming_invitation.h"

namespace orvessa {

class PartyInvitation final : public IncomingInvitation {
 public:
  explicit PartyInvitation(WindowSlot& slot) : IncomingInvitation(slot, GameWindowKind::Party) {}

  void Begin(double packetAge) override;

  // Sends the acceptance, for a party window that wants to wait for the roster. While unset, the acceptance is sent
  // directly.
  std::function<Task<bool>()> accept;

 private:
  PartyStore& Party() const { return Stores().party; }
  bool Current() const override;
  bool LeavesNothing() const override { return !Party().InParty() && !Party().Inviter(); }
  std::string Title() const override;
  InvitationView View() const override;
  Task<bool> Answer(bool accepted) override;

  std::int64_t generation = 0;
};

}  // namespace orvessa
