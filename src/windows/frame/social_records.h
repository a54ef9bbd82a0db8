#pragma once

#include "runtime/event.h"
#include "windows/frame/game_window.h"

namespace orvessa {

// Updates the social store from its packets and from the player's own character, and ends the waits for its lists.
class SocialRecords final : public WindowFeature {
 public:
  using WindowFeature::WindowFeature;

  Event<ByteSpan> Received;   // the store has processed this packet
  Event<> MembershipChanged;  // the player's own character has joined another clan, or left it
  // Whether the lists have arrived since the sign-in; the clan's since the membership last changed.
  bool friendsReceived = false, questsReceived = false, clanReceived = false;

 private:
  bool Apply(const WorldPacket& packet) override;
  void Observe() override;
  void Reset() override;

  std::optional<std::int32_t> observedClanId;
};

}  // namespace orvessa
