#pragma once

#include "runtime/event.h"
#include "windows/frame/game_window.h"

namespace orvessa {

class PartyInvitation;

// Feeds the party store, and opens what its packets ask for.
class PartyRecords final : public WindowFeature {
 public:
  PartyRecords(WindowSlot& slot, PartyInvitation& invitation) : WindowFeature(slot), invitation(invitation) {}

  Event<> Received;  // the store has taken a packet

 private:
  bool Apply(const WorldPacket& packet) override;
  void Observe() override;

  PartyInvitation& invitation;
};

}  // namespace orvessa
