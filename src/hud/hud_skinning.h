#pragma once

#include "hud/hud_context.h"

namespace orvessa {

class HudJoystick;

// Keeps a skin in force: the built-in one from the start, and a delivered one once that has arrived whole.
class HudSkinning final : public MainTasks {
 public:
  HudSkinning(const HudContext& context, HudJoystick& joystick);
  ~HudSkinning() { StopTasks(); }

  void ApplyHudSkin(std::shared_ptr<const HudSkin> next);

 private:
  const HudContext& c;
  HudJoystick& joystick;
};

}  // namespace orvessa
