#pragma once

#include "hud/hud_context.h"

namespace orvessa {

// Notices when nobody plays, so that fewer frames are drawn.
class IdleWatch {
 public:
  explicit IdleWatch(const HudContext& context) : c(context) {}

  // Call once a frame. Returns the largest number when there is no cap.
  int IdleFrameRateCap();

  // There is no cap while this returns true. May be empty.
  std::function<bool()> exempt;

 private:
  const HudContext& c;
  double activityAt = 0, hitAt = 0, hp = 0;
  int playerId = 0;
};

}  // namespace orvessa
