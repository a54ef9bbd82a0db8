#pragma once

#include "runtime/event.h"
#include "windows/invitations/waiting_question.h"

namespace orvessa {

class PartyInvitation;

// Passes packets to the party store, and opens the windows that they require.
class PartyRecords final : public WindowFeature {
 public:
  PartyRecords(WindowSlot& slot, PartyInvitation& invitation, ChatLines& chat)
      : WindowFeature(slot), invitation(invitation), vote(slot, chat, GameWindowKind::Party) {}

  Event<> Received;  // the store has processed a packet

 private:
  bool Apply(const WorldPacket& packet) override;
  void Observe() override;

  PartyInvitation& invitation;
  WaitingQuestion vote;
};

}  // namespace orvessa
