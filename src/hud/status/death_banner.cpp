/*
 * Watches the player's character each frame and, when it is seen to die, puts up a banner that
 * fades in, settles to normal size and fades out within six seconds. Revival, another character or
 * leaving the world removes it at once.
 */
#include "hud/status/death_banner.h"

#include "protocol/localization.h"

namespace orvessa {
namespace {

constexpr double Seconds = 6, FadeInSeconds = 0.8, FadeOutSeconds = 1.2, SettleSeconds = 1.12;
constexpr float FirstOversize = 0.14f;

float Eased(double share) { return float(glm::smoothstep(0.0, 1.0, share)); }

}  // namespace

void DeathBanner::UpdateDeathBanner() {
  const WorldEntity* player = c.client.InWorld() ? c.Player() : nullptr;
  const int id = player ? player->objectId : 0;
  const bool same = std::exchange(playerId, id) == id, dead = player && player->dead;
  // The exchange stands first so that sawDead follows each frame. A character entering dead fails
  // on same in its first frame and counts as already dead in the next.
  if (!std::exchange(sawDead, dead) && dead && same) Build();
  if (!banner) return;
  const double time = c.Now() - diedAt;
  if (!same || !dead || time >= Seconds) {
    std::exchange(banner, {})->Remove();
    return;
  }
  // The lower of both fades wins: 0.5 at 0.4 seconds and again at 5.4.
  banner->Set(style::Opacity, std::min(Eased(time / FadeInSeconds), Eased((Seconds - time) / FadeOutSeconds)));
  word->Set(style::Scale, Vec2(1 + FirstOversize * (1 - Eased(time / SettleSeconds))));
}

void DeathBanner::Build() {
  diedAt = c.Now();
  banner = ToolkitUI::Ignored(ToolkitUI::Box(c.document.root, "death-banner"));
  banner->SetName("death-banner");
  banner->MoveTo(c.document.safe->Index());
  ToolkitUI::Ignored(ToolkitUI::Box(banner, "death-banner-edge death-banner-edge-top"));
  ToolkitUI::Ignored(ToolkitUI::Box(banner, "death-banner-edge death-banner-edge-bottom"));
  word = ToolkitUI::Ignored(ToolkitUI::Text(banner, ToUpper(L::T("Потрачено")), "death-banner-text"));
}

}  // namespace orvessa
