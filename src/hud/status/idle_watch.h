#pragma once

#include "hud/hud_context.h"

namespace orvessa {

// Notices when nobody plays, so that fewer frames are drawn.
class IdleWatch {
 public:
  explicit IdleWatch(const HudContext& context) : c(context) {}

  // Once a frame. The largest number where there is no cap.
  int IdleFrameRateCap();

  // While this says so there is none. May be empty.
  std::function<bool()> exempt;

 private:
  const HudContext& c;
  double activityAt = 0, hitAt = 0, hp = 0;
  int playerId = 0;
};

}  // namespace orvessa
