#pragma once

#include "runtime/event.h"
#include "windows/frame/game_window.h"

namespace orvessa {

class PartyInvitation;

// Passes packets to the party store, and opens the windows that they require.
class PartyRecords final : public WindowFeature {
 public:
  PartyRecords(WindowSlot& slot, PartyInvitation& invitation) : WindowFeature(slot), invitation(invitation) {}

  Event<> Received;  // the store has processed a packet

 private:
  bool Apply(const WorldPacket& packet) override;
  void Observe() override;

  PartyInvitation& invitation;
};

}  // namespace orvessa
