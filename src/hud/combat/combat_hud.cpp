/*
 * Registers the combat block and the force-attack button as builders of the HUD layer, and keeps
 * what must survive their rebuilds: the shared context, the notice and the fallback flag. The
 * constructor also hands callbacks to the HUD and the camera. These capture this object, so the
 * destructor takes them back, and those that reach into the block ask Stands first, since there
 * may be no block at that moment.
 */
#include "hud/combat/combat_hud.h"

#include "controls/control_features.h"
#include "hud/hud_features.h"
#include "inventory/panel/inventory_skills_panel.h"
#include "protocol/localization.h"
#include "ui/shell/combat_world_bar.h"
#include "ui/toolkit/toolkit_decoration.h"
#include "windows/game_windows.h"
#include "world/camera/game_camera.h"

namespace orvessa {

// `gestures` is declared before `c` and is therefore constructed first. It has to take the combat
// object from hud.context, because `c` does not exist yet.
CombatHud::CombatHud(HudFeatures& hud, Movement& movement)
    : gestures(movement, hud.context.combat), c{hud.context, movement.swimming} {
  hud.layer.Add(HudOrder::Toolbar,
                {"force attack", [this](const HudPlaces& places) { BuildForceAttackToolbarButton(places.toolbar); }});
  hud.layer.Add(HudOrder::Combat, {"combat block", [this](const HudPlaces&) { BuildToolkitCombat(); },
                                   [this](ViewKey& key) { c.panel.ring.RingHudKey(key); }});
  c.hud.attackScale = [this] { return c.panel.ring.RingScale(CombatRingLayout::Primary); };
  c.hud.arrangeNearbyTargets = [this] {
    if (Stands()) block->Nearby().Arrange();
  };
  c.hud.placeRingProfiles = [this] {
    if (Stands()) block->Ring().PlaceRingProfiles();
  };
  c.camera.cameraPassThrough = [this](Vec2 pixels) {
    // Nothing passes through to the camera while the HUD is being edited or a tooltip or modal is
    // up.
    if (!Stands() || c.hud.Editing() || c.document.tooltips->Count() > 0 || c.document.modal->Count() > 0) return false;
    return block->Nearby().PassesThrough(c.document.panel->Pick(c.document.panel->FromScreen(pixels)));
  };
}

CombatHud::~CombatHud() {
  c.camera.cameraPassThrough = nullptr;
  c.hud.arrangeNearbyTargets = c.hud.placeRingProfiles = nullptr;
  c.hud.attackScale = nullptr;
}

void CombatHud::BuildToolkitCombat() {
  const HudLayout& layout = c.hud.Layout();
  // Set before the new block is made, because its ring configures the slots through this same
  // object.
  c.panel.ring.skin = RingSkin{layout.ringAngles,       layout.ringAssignableAttack, layout.ringIconCenterAlpha,
                               layout.ringIconRimAlpha, layout.ringSlotSize,         layout.ringGap};
  // The old block is destroyed before the new one is built; assigning alone would keep both alive
  // during the build. If the sheet or the block throws, no block remains and `fallsBack` stays
  // true.
  block.reset();
  fallsBack = true;  // until the build has succeeded
  RequireCombatSheet(c);
  block = std::make_unique<CombatBlock>(c);
  fallsBack = false;
}

void CombatHud::Update() {
  // Social requests and the notice do not depend on the block, so they go on without one.
  gestures.UpdateSocialRequest();
  ShowNotice();
  if (!Stands()) return;
  block->FollowTarget();
  // Kept for BuildDialogueCloseAction, which needs the place of the action button at a time when a
  // window covers it.
  if (!c.ui.open.CoversWorld()) primaryActionBounds = block->PrimaryActionBounds();
}

// Shows why a tap or a button had no effect. The fallback draws this line itself.
void CombatHud::ShowNotice() {
  const std::string_view text = fallsBack ? std::string_view() : c.combat.CurrentNotice();
  if (text.empty()) {
    if (noticePane) noticePane->Remove();
    return;
  }
  if (!noticePane) {
    noticePane = ToolkitUI::Ignored(CombatWorldElement(c.engine, c.document, "combat-notice"));
    notice = ToolkitUI::Ignored(ToolkitUI::Text(noticePane, {}));
  }
  // Update comes here once a frame, so the label is touched only when the text differs.
  if (notice->Text() != text) notice->SetText(std::string(text));
}

// Clearing the fallback flag means that the substitute controls return only after another failed
// build. The deadline of the pending action may stay, since it means nothing without an action.
void CombatHud::Reset() {
  block.reset();
  fallsBack = false;
  gestures.Cancel();
  c.pledgeNameRequests.clear();
  c.nearbyPendingAction = 0;
}

void CombatHud::BuildForceAttackToolbarButton(ToolkitUI::Parent toolbar) {
  constexpr double FollowSeconds = 0.25;
  if (!c.hud.Layout().forceToggleEnabled) return;
  const Ref<Element> button = ToolkitUI::HudButton(
      toolbar, "", [this] { c.combat.forceAttack = !c.combat.forceAttack; },
      {.name = "hud-force-attack", .classes = "hud-toolbar-button hud-force-toolbar", .glyph = "attack"});
  ToolkitUI::Ignored(ToolkitUI::Text(button, "PvP", "hud-toolbar-caption"));
  const auto show = [this, button] {
    const bool on = c.combat.forceAttack;
    // The empty tooltip marks the first run. With the mode off, the class already matches, and
    // without this test the button would have no tooltip until the first toggle.
    if (button->HasClass("hud-force-on") == on && !button->tooltip.empty()) return;
    button->ToggleClass("hud-force-on", on);
    button->tooltip = on ? L::T("Режим агрессии включён · атака мирных NPC и игроков")
                         : L::T("Режим агрессии: атака мирных NPC и игроков (PvP-флаг)");
  };
  button->On<Click>(show);
  // The poll also picks up a change of `forceAttack` that did not come from this button.
  button->Every(FollowSeconds, show);
}

bool CombatHud::DialogueCloseWanted() const {
  return c.windows.Window() == GameWindowKind::Dialogue && !c.hud.Editing();
}

void CombatHud::BuildDialogueCloseAction(ToolkitUI::Parent modal) {
  const Ref<Element> button = c.document.toolkit.Button(modal, "", [this] { c.windows.Close(); },
                                                        {.name = "hud-dialogue-close",
                                                         .classes = "attack hud-dialogue-close",
                                                         .glyph = "close",
                                                         .hint = L::T("Закрыть диалог")});
  ToolkitDecoration::Surface(button, "attack");
  button->Set(style::Position, Position::Absolute).Set(style::Margin, 0.f);
  const Rect place = modal->FromPanel(primaryActionBounds);
  // The bounds are empty until Update has seen a standing block with no window over the world. The
  // button then goes to the bottom right corner.
  if (place.width > 0) {
    button->Set(style::Left, place.x)
        .Set(style::Top, place.y)
        .Set(style::Width, place.width)
        .Set(style::Height, place.height);
  } else {
    constexpr float Inset = 14;
    button->Set(style::Right, Inset).Set(style::Bottom, Inset);
  }
}

}  // namespace orvessa
