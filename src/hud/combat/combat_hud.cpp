#include "hud/combat/combat_hud.h"

#include "protocol/localization.h"
#include "settings/controls/control_settings.h"
#include "ui/shell/interface_document.h"
#include "ui/toolkit/toolkit_decoration.h"
#include "windows/game_windows.h"
#include "world/camera/gallery_camera.h"

namespace orvessa {

CombatHud::CombatHud(CombatContext context) : c(std::move(context)) {
  c.camera.CameraPassThrough = [this](Vec2 pixels) {
    if (!block || !block->Stands() || c.ui.open.hudEditor || c.document.tooltips->Count() > 0) return false;
    return block->Nearby().PassesThrough(c.document.panel->Pick(c.document.panel->FromScreen(pixels)));
  };
}

CombatHud::~CombatHud() { c.camera.CameraPassThrough = nullptr; }

void CombatHud::Update(bool inWorld) {
  if (!inWorld || !c.client.stores.combat) {
    block.reset();
    if (!c.Entered()) c.pledgeNameRequests.clear();
    return;
  }
  const BuiltFor wanted{c.client.stores.combat->Identity(), L::Revision(), ControlSettings::leftHanded()};
  if (!block || !block->Stands() || builtFor != wanted) {
    builtFor = wanted;
    block.emplace(c, wanted.leftHanded);
  }
  block->FollowTarget();
}

void CombatHud::BuildForceAttackToolbarButton(ToolkitUI::Parent toolbar) {
  constexpr double FollowSeconds = 0.25;
  const Ref<Element> button = ToolkitUI::HudButton(
      toolbar, "", [this] { c.combat.forceAttack = !c.combat.forceAttack; },
      {.name = "hud-force-attack", .classes = "hud-toolbar-button hud-force-toolbar", .glyph = "attack"});
  ToolkitUI::Ignored(ToolkitUI::Text(button, "PvP", "hud-toolbar-caption"));
  button->Every(FollowSeconds, [this, button] {
    const bool on = c.combat.forceAttack;
    if (button->HasClass("hud-force-on") == on && !button->tooltip.empty()) return;
    button->ToggleClass("hud-force-on", on);
    button->tooltip = on ? L::T("Режим агрессии включён · атака мирных NPC и игроков")
                         : L::T("Режим агрессии: атака мирных NPC и игроков (PvP-флаг)");
  });
}

bool CombatHud::DialogueCloseWanted() const {
  return block && block->Stands() && c.windows.Window() == GameWindowKind::Dialogue && !c.ui.open.hudEditor;
}

void CombatHud::BuildDialogueCloseAction(ToolkitUI::Parent modal) {
  const Ref<Element> button = c.document.toolkit.Button(
      modal, "", [this] { c.windows.Close(); },
      {.name = "hud-dialogue-close", .classes = "attack hud-dialogue-close", .glyph = "close", .hint = L::T("Закрыть диалог")});
  ToolkitDecoration::Surface(button, "attack");
  button->Set(style::Position, Position::Absolute).Set(style::Margin, 0.f);
  const Rect place = modal->FromPanel(block->PrimaryActionBounds());
  if (place.width > 0) {
    button->Set(style::Left, place.x).Set(style::Top, place.y);
  } else {
    constexpr float Inset = 14;
    button->Set(style::Right, Inset).Set(style::Bottom, Inset);
  }
}

}  // namespace orvessa
