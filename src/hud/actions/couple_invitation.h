#pragma once

#include "hud/hud_context.h"

namespace orvessa {

// Another player's invitation to a gesture for two. It stays open for half a minute, or until the next one.
class CoupleInvitation final : public MainTasks {
 public:
  static constexpr double Seconds = 30;

  explicit CoupleInvitation(const HudContext& context) : c(context) {}
  ~CoupleInvitation() { StopTasks(); }

  // Returns whether the packet was an invitation. Throws DataError for a malformed one.
  bool ApplyCoupleActionPacket(ByteSpan packet);
  // Once a frame.
  void Observe();
  void Reset();

  bool CoupleActionPending() const { return actor > 0 && c.client.InWorld(); }
  void BuildCoupleActionInvitation(ToolkitUI::Parent modal);

 private:
  Task<> Answer(int shownRevision, bool accepted);
  Task<> Decline(int shownRevision);
  void Drop();

  const HudContext& c;
  int actor = 0, action = 0, revision = 0;
  double deadline = 0;
  bool sending = false;
};

}  // namespace orvessa
