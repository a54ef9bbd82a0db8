#include "hud/combat/nearby_targets.h"

#include "engine/render/camera.h"
#include "protocol/localization.h"
#include "ui/shell/interface_document.h"
#include "ui/toolkit/toolkit_glyph.h"
#include "world/camera/gallery_camera.h"

namespace orvessa {
namespace {

constexpr double RefreshSeconds = 0.15, DoubleTapSeconds = 0.45, PendingSeconds = 1.5;
constexpr float SlotPitch = 30, Clearance = 4;
constexpr std::array Obstacles{"#hud-toolbar", ".map", "#hud-timers", ".hero", ".chat", "#hud-cancel-action"};

}  // namespace

NearbyTargets::NearbyTargets(CombatContext& context, ToolkitUI::Parent actions, std::function<void()> primary)
    : c(context), primaryAction(std::move(primary)), root(ToolkitUI::Ignored(ToolkitUI::Box(actions, "nearby-targets"))) {
  root->SetName("hud-nearby-targets");
  for (int rank = 0; Slot& slot : slots) {
    slot.button = ToolkitUI::HudButton(root, "", [this, &slot] { Activate(slot); },
                                       {.name = "hud-nearby-target-" + std::to_string(rank++), .classes = "nearby-target"});
    slot.glyph = ToolkitUI::Ignored(slot.button->Add<ToolkitGlyph>("attack"));
    slot.name = ToolkitUI::Ignored(ToolkitUI::Text(slot.button, "", "nearby-target-name"));
    slot.button->Show(false);
  }
  root->On<PointerDown>([this] { turned = false; }, Phase::TrickleDown);
  root->On<PointerMove>([this](PointerMove& move) { turned = turned || c.camera.TurningWith(move.pointer - FirstTouchPointer); },
                        Phase::TrickleDown);
  root->Every(RefreshSeconds, [this] { Refresh(); });
}

bool NearbyTargets::Available() const {
  return c.Entered() && !c.Halted() && c.LivingPlayer() && !c.ui.open.CoversWorld();
}

void NearbyTargets::Refresh() {
  displayCount = 0;
  if (Available() && c.IsShown(c.World().PlayerId())) {
    selection.Select(c.World(), c.actors, c.camera.View().Owner().Forward());
    if (c.combat.TargetId() == 0 && !c.combat.Selecting()) c.combat.AutoTarget(selection);
    displayCount = std::min(selection.Count(), SlotsThatFit());
  }
  for (int rank = 0; Slot& slot : slots) {
    const WorldEntity* actor = rank < displayCount ? c.World().Find(selection.IdAt(rank)) : nullptr;
    slot.button->Show(actor);
    if (actor) {
      Fill(slot, *actor);
    } else {
      slot.id = 0;
    }
    ++rank;
  }
  if (displayCount > 0) RunPendingAction();
}

void NearbyTargets::Fill(Slot& slot, const WorldEntity& actor) {
  if (slot.id != actor.objectId || slot.sourceName != actor.name || !slot.named) {
    slot.id = actor.objectId;
    slot.sourceName = actor.name;
    std::string text = c.NameOf(actor);
    slot.named = !text.empty();
    if (!slot.named) text = (actor.isNpc ? "NPC #" : L::T("Игрок #")) + std::to_string(slot.id);
    slot.name->SetText(text);
    slot.button->tooltip = (actor.isNpc && !actor.attackable ? L::T("Выбрать и поговорить: ") : L::T("Выбрать: ")) + text;
  }
  slot.glyph->SetKind(c.TalksTo(&actor) ? "talk" : "attack");
  slot.button->ToggleClass("chosen", slot.id == c.combat.TargetId());
}

// The column grows upwards until it meets another block.
int NearbyTargets::SlotsThatFit() const {
  const Rect column = root->PanelRect();
  if (!std::isfinite(column.y)) return 0;
  const float bottom = column.y + column.height;
  float top = 0;
  for (const char* selector : Obstacles) {
    const Ref<Element> obstacle = c.document.hud->Find(selector);
    if (!obstacle || !obstacle->IsVisible()) continue;
    const Rect area = obstacle->PanelRect();
    const bool inTheWay = area.x < column.x + column.width && column.x < area.x + area.width && area.y < bottom;
    if (inTheWay) top = std::max(top, area.y + area.height + Clearance);
  }
  return std::max(0, int((bottom - top) / SlotPitch));
}

void NearbyTargets::RunPendingAction() {
  if (c.Now() > pendingUntil) pendingAction = 0;
  if (pendingAction == 0 || c.combat.Selecting() || c.combat.TargetId() != pendingAction) return;
  pendingAction = 0;
  primaryAction();
}

void NearbyTargets::Activate(Slot& slot) {
  if (std::exchange(turned, false) || !Available()) return;
  const WorldEntity* actor = c.World().Find(slot.id);
  if (!NearbyTargetSelection::InSelectionRange(c.Player(), actor) || !c.IsShown(slot.id)) return;

  const double now = c.Now();
  const bool second = slot.lastTapId == slot.id && now - slot.lastTapAt <= DoubleTapSeconds;
  slot.lastTapId = slot.id;
  slot.lastTapAt = second ? -INFINITY : now;

  const bool waiting = c.combat.Selecting(), chosen = c.combat.TargetId() == slot.id;
  if (c.TalksTo(actor)) {
    if (!second && !waiting) c.combat.InteractWithNpc(slot.id);
  } else if (!second) {
    if (waiting || chosen) return;
    pendingAction = 0;
    c.combat.Select(slot.id);
  } else if (chosen && !waiting) {
    primaryAction();
  } else {
    pendingAction = slot.id;
    pendingUntil = now + PendingSeconds;
  }
}

const WorldEntity* NearbyTargets::NearestInReach() const {
  if (!Available()) return nullptr;
  const WorldEntity* nearest = nullptr;
  const auto distance = [this](const WorldEntity* actor) { return SquaredDistance(actor->position, c.Player()->position); };
  for (const Slot& slot : slots) {
    const WorldEntity* actor = c.World().Find(slot.id);
    if (!NearbyTargetSelection::InRange(c.Player(), actor) || !actor->isNpc || actor->dead) continue;
    if (c.IsShown(slot.id) && (!nearest || distance(actor) < distance(nearest))) nearest = actor;
  }
  return nearest;
}

}  // namespace orvessa
