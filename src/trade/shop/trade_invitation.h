/*
 * Ties trade invites of the commerce panel to the shared invitation window, remembering the
 * inviter so that an invite from someone else does not pass for this one.
 */
#pragma once

#include "windows/invitations/incoming_invitation.h"

namespace orvessa {

class CommercePanel;

// Another player's invitation to a trade.
class TradeInvitation final : public IncomingInvitation {
 public:
  TradeInvitation(WindowSlot& slot, CommercePanel& panel);

  void Begin(double packetAge) override;

 private:
  bool Current() const override;
  bool LeavesNothing() const override;
  std::string Title() const override;
  InvitationView View() const override;
  Task<bool> Answer(bool accepted) override;

  CommercePanel& panel;
  std::int32_t inviter = 0;
};

}  // namespace orvessa
