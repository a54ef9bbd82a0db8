#pragma once

#include "runtime/event.h"
#include "windows/frame/game_window.h"

namespace orvessa {

// Feeds the social store, from its packets and from the own character, and ends the waits for its lists.
class SocialRecords final : public WindowFeature {
 public:
  using WindowFeature::WindowFeature;

  Event<ByteSpan> Received;   // the store has taken this packet
  Event<> MembershipChanged;  // the own character has told of another clan, or of none
  // Since the sign-in; for the clan, since the membership last changed.
  bool friendsReceived = false, questsReceived = false, clanReceived = false;

 private:
  bool Apply(const WorldPacket& packet) override;
  void Observe() override;
  void Reset() override;

  std::optional<std::int32_t> observedClanId;
};

}  // namespace orvessa
