#pragma once

#include "content/release/side_release.h"
#include "hud/hud_context.h"

namespace orvessa {

class HudJoystick;

// Applies the skins of the HUD: the built-in one from the start, and a delivered one once it has arrived completely.
class HudSkinning final : public MainTasks {
 public:
  HudSkinning(const HudContext& context, HudJoystick& joystick);
  ~HudSkinning();

  void ApplyHudSkin(std::shared_ptr<const HudSkin> next);
  // Only the first call counts: after any failure the built-in skin stays, and there is no second attempt.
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
