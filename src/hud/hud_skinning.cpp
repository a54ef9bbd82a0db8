#include "hud/hud_skinning.h"

#include "hud/joystick/hud_joystick.h"
#include "protocol/localization.h"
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
  ApplyHudSkin(HudSkin::BuiltIn());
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

}  // namespace orvessa
