#include "hud/combat/combat_block.h"

#include "protocol/localization.h"
#include "ui/shell/interface_document.h"
#include "ui/toolkit/toolkit_decoration.h"
#include "ui/toolkit/toolkit_glyph.h"

namespace orvessa {
namespace {

constexpr double RefreshSeconds = 0.1, SwimCheckSeconds = 0.25;
constexpr float CancelGap = 4;

Ref<Element> Bare(ToolkitUI::Parent parent, std::string_view classes) {
  return ToolkitUI::Ignored(ToolkitUI::Box(parent, classes));
}

}  // namespace

CombatBlock::CombatBlock(CombatContext& context, bool leftHanded)
    : c(context),
      root(Bare(c.document.hud, "combat-layer")),
      actions(Bare(root, "combat")),
      targetPlace(Bare(root, "target-place")),
      nearby(c, actions, [this] { Attack(); }) {
  root->AddSheet(c.engine.panels.LoadSheet("MobileInterface/Combat"));
  root->ToggleClass("combat-left", leftHanded);

  attack = ToolkitUI::HudButton(actions, "", [this] { Attack(); },
                                {.name = "hud-primary-action", .classes = "attack", .glyph = "attack"});
  attackGlyph = attack->Find<ToolkitGlyph>();
  ToolkitDecoration::Surface(attack, "attack");

  const auto stop = [this] { c.combat.CastingOwn() ? c.combat.CancelCast() : c.combat.Clear(); };
  cancel = ToolkitUI::HudButton(root, "", stop,
                                {.name = "hud-cancel-action",
                                 .classes = "hud-cancel-action idle",
                                 .glyph = "close",
                                 .hint = L::T("Прервать навык или снять цель")});

  BuildSwimDepthButtons();
  // The keys stay with the world.
  for (const auto& button : root->FindAll<ui::Button>()) button->SetFocusable(false);
  RefreshAttack();
  root->Every(RefreshSeconds, [this] {
    RefreshAttack();
    PlaceCancelAction();
  });
}

void CombatBlock::FollowTarget() {
  const std::int64_t revision = c.client.stores.combat->target.Revision();
  const WorldEntity* target = c.Target();
  if (std::exchange(shownTargetRevision, revision) == revision && card.has_value() == bool(target)) return;
  card.reset();
  if (target) card.emplace(c, targetPlace, *target);
}

const WorldEntity* CombatBlock::ActionTarget() const {
  if (c.combat.TargetId() == 0) return nearby.NearestInReach();
  const WorldEntity* target = c.Target();
  return target && !target->dead ? target : nullptr;
}

void CombatBlock::Attack() {
  const WorldEntity* actor = ActionTarget();
  if (!actor || c.combat.CastingOwn()) return;
  if (StoreReady(actor)) {
    c.combat.InteractWithStore();
  } else if (c.TalksTo(actor)) {
    c.combat.InteractWithNpc(actor->objectId);
  } else if (c.combat.TargetId() != 0) {
    c.combat.Attack();
  } else {
    c.combat.AttackNearbyNpc(actor->objectId);
  }
}

void CombatBlock::RefreshAttack() {
  const bool casting = c.combat.CastingOwn(), cancellable = casting || c.combat.TargetId() != 0;
  cancel->SetEnabled(cancellable);
  cancel->SetPickable(cancellable);
  cancel->ToggleClass("idle", !cancellable);

  const WorldEntity* actor = ActionTarget();
  attack->ToggleClass("hud-attack-idle", !casting && (c.combat.Selecting() || !actor));
  const Offer offer = StoreReady(actor) ? Offer::Store : c.TalksTo(actor) ? Offer::Talk : Offer::Attack;
  if (std::exchange(shownOffer, offer) == offer) return;
  attackGlyph->SetKind(offer == Offer::Attack ? "attack" : "talk");
  attack->tooltip = offer == Offer::Store  ? L::T("Открыть лавку")
                    : offer == Offer::Talk ? L::T("Поговорить с NPC")
                                           : L::T("Атаковать цель");
}

// Under the map. Without one it stays where the sheet puts it.
void CombatBlock::PlaceCancelAction() {
  const Ref<Element> map = c.document.hud->Find(".map");
  if (!map || !map->IsVisible()) return;
  const Rect area = root->FromPanel(map->PanelRect());
  if (!std::isfinite(area.y)) return;
  cancel->Set(style::Top, area.y + area.height + CancelGap);
  cancel->Set(style::Right, root->LayoutRect().width - area.x - area.width);
}

void CombatBlock::BuildSwimDepthButtons() {
  const Ref<Element> group = Bare(actions, "hud-swim");
  AddSwimButton(group, Swimming::Way::Up,
                {.name = "hud-swim-up", .classes = "hud-swim-depth", .glyph = "chevron-up", .hint = L::T("Всплыть")});
  AddSwimButton(
      group, Swimming::Way::Down,
      {.name = "hud-swim-down", .classes = "hud-swim-depth", .glyph = "chevron-down", .hint = L::T("Нырнуть")});
  group->Show(false);
  root->Every(SwimCheckSeconds, [this, group] {
    const WorldEntity* player = c.LivingPlayer();
    group->Show(player && player->movementMedium == WorldEntity::WaterMedium && !player->passenger);
  });
}

// It steps for as long as it is held.
void CombatBlock::AddSwimButton(ToolkitUI::Parent group, Swimming::Way way, const ButtonOptions& options) {
  const Ref<Element> button = ToolkitUI::HudButton(group, "", [] {}, options);
  Timer repeat = button->Every(Swimming::SwimDepthRepeatSeconds, [this, way] {
    c.document.toolkit.Run([&swimming = c.swimming, way] { return swimming.SwimDepthStep(way); }, false).Detach();
  });
  repeat.Pause();
  button->On<PointerDown>([repeat]() mutable { repeat.Restart(); }, Phase::TrickleDown);
  button->On<PointerUp>([repeat]() mutable { repeat.Pause(); }, Phase::TrickleDown);
  button->On<PointerCancel>([repeat]() mutable { repeat.Pause(); }, Phase::TrickleDown);
}

}  // namespace orvessa
