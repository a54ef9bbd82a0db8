#pragma once

#include "content/release/side_release.h"
#include "hud/hud_context.h"

namespace orvessa {

class HudJoystick;

// Keeps a skin in force: the built-in one from the start, and a delivered one once that has arrived whole.
class HudSkinning final : public MainTasks {
 public:
  HudSkinning(const HudContext& context, HudJoystick& joystick);
  ~HudSkinning();

  void ApplyHudSkin(std::shared_ptr<const HudSkin> next);
  // Only the first call counts: whatever goes wrong, the built-in skin stays, and nobody tries again.
  void RequestHudSkin(const Uri& origin, const AssetReleaseKey& key, const FilePath& dataFolder,
                      std::shared_ptr<HttpTransport> network);

 private:
  Task<> LoadRemoteHudSkin(SideReleaseOptions release);

  const HudContext& c;
  HudJoystick& joystick;
  bool requested = false;
  CancelSource lifetime;
};

}  // namespace orvessa
