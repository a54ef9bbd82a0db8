/*
 * Builds the thumb's combat controls and keeps them in step with the target. A timer on the root
 * refreshes the action and cancel buttons, while FollowTarget, called once a frame, rebuilds the
 * target's card when the target changes. A press on the action button does not rely on the last
 * refresh: Attack asks ActionTarget and OfferFor again. The swim buttons work apart from this,
 * with timers of their own.
 */
#include "hud/combat/combat_block.h"

#include "inventory/panel/inventory_skills_panel.h"
#include "protocol/localization.h"
#include "state/combat/combat_store.h"
#include "ui/toolkit/hold.h"
#include "ui/toolkit/toolkit_decoration.h"
#include "ui/toolkit/toolkit_glyph.h"

namespace orvessa {
namespace {

constexpr double RefreshSeconds = 0.1, SwimCheckSeconds = 0.25;

Ref<Element> Bare(ToolkitUI::Parent parent, std::string_view classes) {
  return ToolkitUI::Ignored(ToolkitUI::Box(parent, classes));
}

}  // namespace

// Members are built in the order of their declaration: the buttons need root, the glyph is found
// inside attack, and ring receives attack. RefreshAttack uses ring and nearby, so it has to wait
// for the body.
CombatBlock::CombatBlock(CombatContext& context)
    : c(context),
      root(Bare(c.document.hud, "combat")),
      attack(BuildPrimaryButton()),
      attackGlyph(attack->Find<ToolkitGlyph>()),
      cancel(BuildCancelActionButton()),
      ring(c, root, attack),
      nearby(c, root, [this] { Attack(); }) {
  BuildSwimDepthButtons();
  RefreshAttack();
  root->Every(RefreshSeconds, [this] { RefreshAttack(); });
  showsDemo = c.hud.Editing() && !c.Target();
  showsDemo ? BuildDemoTarget(c) : FollowTarget();
}

Ref<Element> CombatBlock::BuildPrimaryButton() {
  const auto press = [this] {
    // A hold that opened the ring window sets held, so the press that ends it does not attack as
    // well. The next touch clears the flag.
    if (!held) Attack();
  };
  const Ref<Element> button =
      ToolkitUI::HudButton(root, "", press, {.name = "hud-primary-action", .classes = "attack", .glyph = "attack"});
  button->On<PointerDown>([this] { held = false; }, Phase::TrickleDown);
  ListenForHold(button, c.hud.Layout().ringHoldSeconds, [this] {
    if (!ring.PrimaryFace() || shownOffer != Offer::Attack || c.hud.Editing()) return;
    held = true;
    ring.OpenCombatRingWindow(CombatRingLayout::Primary);
  });
  ToolkitDecoration::Surface(button, "attack");
  return button;
}

Ref<Element> CombatBlock::BuildCancelActionButton() {
  // A cast goes first: during one, a tap stops the cast and keeps the target, and a later tap
  // clears the target.
  const auto stop = [this] { c.combat.CastingOwn() ? c.combat.CancelCast() : c.combat.Clear(); };
  return ToolkitUI::HudButton(c.document.hud, "", stop,
                              {.name = "hud-cancel-action",
                               .classes = "hud-cancel-action idle",
                               .glyph = "close",
                               .hint = L::T("Прервать навык или снять цель")});
}

void CombatBlock::FollowTarget() {
  const CombatStore* store = c.Stores().combat.get();
  if (showsDemo || !store) return;
  const WorldEntity* target = c.Target();
  const std::int64_t revision = store->target.Revision();
  // The exchange records the revision even when the second test decides. That test catches an
  // entity that appears or vanishes while the revision stays the same, for instance when the
  // target's id is known before its entity.
  if (std::exchange(shownTargetRevision, revision) == revision && card.has_value() == bool(target)) return;
  card.reset();
  if (target) card.emplace(c, *target);
  c.hud.Arrange();
}

const WorldEntity* CombatBlock::ActionTarget() const {
  if (c.combat.TargetId() == 0) return nearby.NearestInReach();
  const WorldEntity* target = c.Target();
  // A selected target that is dead or absent gives null; it does not fall back to a neighbour.
  return target && !target->dead ? target : nullptr;
}

CombatBlock::Offer CombatBlock::OfferFor(const WorldEntity* actor) const {
  if (actor && actor == c.Target() && c.combat.StoreTarget()) return Offer::Store;
  return c.TalksTo(actor) ? Offer::Talk : Offer::Attack;
}

void CombatBlock::Attack() {
  const WorldEntity* actor = ActionTarget();
  // With a face on the button, a press goes on without an actor and during a cast, because the
  // ring slot may still be used.
  if (!ring.PrimaryFace() && (!actor || c.combat.CastingOwn())) return;
  const Offer offer = OfferFor(actor);
  if (offer == Offer::Store) return c.combat.InteractWithStore();
  if (offer == Offer::Talk) return c.combat.InteractWithNpc(actor->objectId);
  if (ring.PrimaryFace()) return c.panel.ring.UseRingSlot(CombatRingLayout::Primary);
  // Without a face, the check at the top has ruled out a null actor. With no target selected, the
  // actor is the nearest one in reach.
  c.combat.TargetId() != 0 ? c.combat.Attack() : c.combat.AttackNearbyNpc(actor->objectId);
}

void CombatBlock::RefreshAttack() {
  const bool casting = c.combat.CastingOwn(), cancellable = casting || c.combat.TargetId() != 0;
  cancel->SetEnabled(cancellable);
  cancel->SetPickable(cancellable || c.hud.Editing());
  cancel->ToggleClass("idle", !cancellable && !c.hud.Editing());

  const Ref<Element> face = ring.PrimaryFace();
  const WorldEntity* actor = ActionTarget();
  attack->ToggleClass("hud-attack-idle", !face && !casting && (c.combat.Selecting() || !actor));
  const Offer offer = face && casting ? Offer::Attack : OfferFor(actor);
  // What follows runs only when the offer changes. shownOffer starts empty, so the first call gets
  // past this line.
  if (std::exchange(shownOffer, offer) == offer) return;
  const bool talks = offer != Offer::Attack;
  attack->ToggleClass("hud-talk", talks);
  attackGlyph->SetKind(talks ? "talk" : "attack");
  // The glyph and the face share the button: the glyph shows for talk and store or when there is
  // no face, otherwise the face does.
  attackGlyph->Show(talks || !face);
  if (face) face->Show(!talks);
  attack->tooltip = offer == Offer::Store  ? L::T("Открыть лавку")
                    : offer == Offer::Talk ? L::T("Поговорить с NPC")
                    : face                 ? L::T("Основная кнопка · удерживайте для настройки")
                                           : L::T("Атаковать цель");
}

void CombatBlock::BuildSwimDepthButtons() {
  const Ref<Element> group = Bare(root, "hud-swim");
  AddSwimButton(group, Swimming::Way::Up,
                {.name = "hud-swim-up", .classes = "hud-swim-depth", .glyph = "chevron-up", .hint = L::T("Всплыть")});
  AddSwimButton(
      group, Swimming::Way::Down,
      {.name = "hud-swim-down", .classes = "hud-swim-depth", .glyph = "chevron-down", .hint = L::T("Нырнуть")});
  group->Show(false);
  c.hud.ArrangeWith(group);
  root->Every(SwimCheckSeconds, [this, group] {
    const WorldEntity* player = c.LivingPlayer();
    group->Show(player && player->movementMedium == WorldEntity::WaterMedium && !player->passenger);
  });
}

// Adds a button that repeats its step for as long as it is held.
void CombatBlock::AddSwimButton(ToolkitUI::Parent group, Swimming::Way way, const ButtonOptions& options) {
  // The click handler is empty because the pointer events below do the stepping; a step here would
  // add one on release.
  const Ref<Element> button = ToolkitUI::HudButton(group, "", [] {}, options);
  const auto step = [this, way] {
    c.document.toolkit.Run([&swimming = c.swimming, way] { return swimming.SwimDepthStep(way); }, false).Detach();
  };
  Timer repeat = button->Every(Swimming::SwimDepthRepeatSeconds, step);
  // Keeps the timer still until the button is touched.
  repeat.Pause();
  // The first step does not wait for the timer: a quick tap ends within its frame.
  const auto press = [step, repeat]() mutable {
    step();
    repeat.Restart(Swimming::SwimDepthRepeatSeconds);
  };
  button->On<PointerDown>(press, Phase::TrickleDown);
  button->On<PointerUp>([repeat]() mutable { repeat.Pause(); }, Phase::TrickleDown);
  // A cancelled touch must stop the timer too, or the steps would go on with no finger on the
  // button.
  button->On<PointerCancel>([repeat]() mutable { repeat.Pause(); }, Phase::TrickleDown);
}

}  // namespace orvessa
