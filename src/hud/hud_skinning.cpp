#include "hud/hud_skinning.h"

#include "activities/raids/raid_window.h"
#include "engine/device/device.h"
#include "hud/joystick/hud_joystick.h"
#include "protocol/localization.h"
#include "runtime/log.h"
#include "ui/skin/hud_skin_delivery.h"
#include "windows/chat/chat_hud.h"
#include "windows/game_windows.h"

namespace orvessa {
namespace {

std::vector<std::string> DemoChatLines(bool system) {
  if (system)
    return {L::T("Вы получили 1 250 опыта и 90 SP."), L::T("Критический удар!"), L::T("Орк-воин получает 312 урона.")};
  return {L::T("[Общий] Reb: Всем привет!"), L::T("[Клан] Lia: Сбор у Дунмара в 20:00"),
          L::T("[Группа] Max: Иду к боссу")};
}

}  // namespace

HudSkinning::HudSkinning(const HudContext& context, HudJoystick& joystick) : c(context), joystick(joystick) {
  c.document.root->AddSheet(c.engine.panels.LoadSheet("MobileInterface/Hud"));
  c.windows.Get<ChatHud>().demoLines = [&hud = c.hud](std::int32_t type) {
    return hud.Editing() ? DemoChatLines(type == HudChatTabs[HudChatTabCount - 1].type) : std::vector<std::string>();
  };
  c.windows.Get<RaidWindow>().showsExample = [&hud = c.hud] { return hud.Editing(); };
  ApplyHudSkin(HudSkin::BuiltIn());
}

HudSkinning::~HudSkinning() {
  StopTasks();
  lifetime.Cancel();
}

void HudSkinning::ApplyHudSkin(std::shared_ptr<const HudSkin> next) {
  if (c.hud.skin) c.document.root->RemoveSheet(c.hud.skin->styles);
  c.hud.skin = std::move(next);
  c.document.root->AddSheet(c.hud.skin->styles);
  c.ui.hudLayout = c.hud.skin->layout;
  c.windows.Get<ChatHud>().splitSystem = c.hud.Layout().chatSplitSystem;
  joystick.Build();
  c.ui.toolkitDirty = true;
}

void HudSkinning::RequestHudSkin(const Uri& origin, const AssetReleaseKey& key, const FilePath& dataFolder,
                                 std::shared_ptr<HttpTransport> network) {
  if (std::exchange(requested, true)) return;
  LoadRemoteHudSkin(
      {"hud", origin, key, dataFolder / "HudSkinCache", dataFolder / "HudReleaseState", std::move(network)})
      .Detach();
}

Task<> HudSkinning::LoadRemoteHudSkin(SideReleaseOptions release) {
  const DeviceFacts& facts = c.engine.device.facts;
  try {
    const auto prepared = co_await HudSkinDelivery::Prepare(std::move(release),
                                                            std::string(HudSkinDelivery::BundleTarget(facts.platform)),
                                                            facts.engineVersion, lifetime.Token());
    if (!prepared) co_return;
    ApplyHudSkin(
        co_await HudSkin::OpenBundle(prepared->bundlePath, prepared->layout, prepared->source, lifetime.Token()));
    if (const int skipped = prepared->layout->skippedSlots)
      LogWarning("HUD layout: ", skipped, " slot(s) use commands this APK does not support");
  } catch (const CancelledError&) {
    // Cancelled because the client is ending.
  } catch (const std::exception& error) {
    LogWarning("HUD skin stays built-in: ", error.what());
  }
}

}  // namespace orvessa
