/*
 * Lists nearby actors in a column of buttons above the action button, and turns taps on them into
 * a selection, a talk or the primary action. A timer calls Refresh, which updates the selection,
 * fills the slots by rank, arranges the column and then runs an action that was waiting for its
 * target. That waiting action lives in the shared context, so it survives a rebuild of the layer.
 * Slots pass from one actor to another as ranks shift, so a tap goes by the id remembered at the
 * press.
 */
#include "hud/combat/nearby_targets.h"

#include "engine/render/camera.h"
#include "hud/arrangement/hud_geometry.h"
#include "protocol/localization.h"
#include "ui/toolkit/toolkit_glyph.h"
#include "world/camera/game_camera.h"

namespace orvessa {
namespace {

constexpr double RefreshSeconds = 0.15, DoubleTapSeconds = 0.45, PendingSeconds = 1.5;
constexpr float SlotPitch = 30, ColumnWidth = 132, NarrowestColumn = 36;
constexpr float Edge = 8, Clearance = 4, Gap = 6;
// The order can matter, because each obstacle trims what the earlier ones have left of the column.
constexpr std::array Obstacles{
    "#hud-toolbar", "#hud-quick-row", ".map",  "#hud-timers",     "#hud-pet",           ".shortcut-stack", ".hero",
    ".target",      ".hud-autofarm",  ".chat", "#hud-party-list", "#hud-cancel-action", ".chat-system-log"};

}  // namespace

NearbyTargets::NearbyTargets(CombatContext& context, const Ref<Element>& combatBlock, std::function<void()> primary)
    : c(context),
      primaryAction(std::move(primary)),
      block(combatBlock),
      root(ToolkitUI::Ignored(ToolkitUI::Box(c.document.hud, "nearby-targets"))) {
  root->SetName("hud-nearby-targets");
  for (int rank = 0; Slot & slot : slots) {
    // The handlers hold the address of their slot, so the slots must not move while this object
    // lives.
    slot.button =
        ToolkitUI::HudButton(root, "", [this, &slot] { Activate(slot, slot.pressed); },
                             {.name = "hud-nearby-target-" + std::to_string(rank++), .classes = "nearby-target"});
    slot.glyph = ToolkitUI::Ignored(slot.button->Add<ToolkitGlyph>("attack"));
    slot.name = ToolkitUI::Ignored(ToolkitUI::Text(slot.button, "", "nearby-target-name"));
    // Remembers the actor at the press: another one may take this slot before the finger is lifted.
    const auto begins = [&slot] { slot.pressed = slot.id; };
    // The trickle phase sets the id before the button itself reacts. Submit is handled too,
    // because activation from a keyboard or gamepad brings no pointer press.
    slot.button->On<PointerDown>(begins, Phase::TrickleDown);
    slot.button->On<Submit>(begins, Phase::TrickleDown);
    slot.button->Show(false);
  }
  // A finger that has turned the camera is not a tap. The flag is cleared at each new press and
  // read by Activate at the release.
  root->On<PointerDown>([this] { turned = false; }, Phase::TrickleDown);
  root->On<PointerMove>(
      [this](PointerMove& move) { turned = turned || c.camera.TurningWith(move.pointer - FirstTouchPointer); },
      Phase::TrickleDown);
  root->Every(RefreshSeconds, [this] { Refresh(); });
}

bool NearbyTargets::Available() const {
  return c.Entered() && !c.Halted() && c.LivingPlayer() && !c.ui.open.CoversWorld();
}

void NearbyTargets::Refresh() {
  const bool looking = Available() && c.IsShown(c.World().PlayerId());
  if (looking) {
    selection.Select(c.World(), c.actors, c.camera.View().Owner().Forward());
    // Automatic choice is limited to having neither a target nor a selection under way, so it does
    // not replace what the player chose.
    if (c.combat.TargetId() == 0 && !c.combat.Selecting()) c.combat.AutoTarget(selection);
  }
  filled = looking ? selection.Count() : 0;
  for (int rank = 0; Slot & slot : slots) {
    const WorldEntity* actor = rank < filled ? c.World().Find(selection.IdAt(rank)) : nullptr;
    // While the HUD is being edited, slots without an actor appear as samples, and these must not
    // react to a press.
    slot.button->SetEnabled(actor || !c.hud.Editing());
    // An id of 0 makes Fill write the caption again for the next actor, which also replaces the
    // sample text.
    actor ? Fill(slot, *actor) : void(slot.id = 0);
    if (!actor && c.hud.Editing()) slot.name->SetText(L::T("Цель рядом"));
    ++rank;
  }
  Arrange();
  if (looking) RunPendingAction();
}

void NearbyTargets::Fill(Slot& slot, const WorldEntity& actor) {
  // Texts are rebuilt when the actor or its name changes, and in every pass while no name is
  // found, since one may still turn up in the party. The glyph and the mark below are refreshed
  // each time because they also depend on the target and the attack mode.
  if (slot.id != actor.objectId || slot.sourceName != actor.name || !slot.named) {
    slot.id = actor.objectId;
    slot.sourceName = actor.name;
    std::string text = c.NameOf(actor);
    slot.named = !text.empty();
    if (!slot.named) text = (actor.isNpc ? "NPC #" : L::T("Игрок #")) + std::to_string(slot.id);
    slot.name->SetText(text);
    slot.button->tooltip =
        (actor.isNpc && !actor.attackable ? L::T("Выбрать и поговорить: ") : L::T("Выбрать: ")) + text;
  }
  slot.glyph->SetKind(c.TalksTo(&actor) ? "talk" : "attack");
  slot.button->ToggleClass("chosen", slot.id == c.combat.TargetId());
}

// A column from 4 to 160 holds 156 / 30, so 5 rows. Obstacles can push the top below the bottom,
// which counts as 0.
int NearbyTargets::Column::Rows() const { return std::max(0, int((bottom - top) / SlotPitch)); }

// Returns the highest edge of the action button and its slots. Their own transforms are left out, since a press shrinks
// them.
float NearbyTargets::RingTop() const {
  // Stays infinite when nothing is laid out, and Arrange then falls back to the height of the
  // layer.
  float top = INFINITY;
  for (int i = 0; i < block->Count(); ++i) {
    const Ref<Element> child = block->Child(i);
    const Rect box = child->HasClass("attack") || child->HasClass("hud-ring-slot") ? LaidOut(child) : Rect{};
    if (!box.IsEmpty()) top = std::min(top, c.document.hud->FromPanel(block->ToPanel(box)).y);
  }
  return top;
}

NearbyTargets::Column NearbyTargets::Constrained(float left, float width, float bottom) const {
  const Ref<Element>& layer = c.document.hud;
  Column column{Clamp(left, Edge, std::max(Edge, LaidOut(layer).width - width - Edge)), Clearance, bottom, width};
  const auto avoid = [&](const Rect& obstacle) {
    if (obstacle.IsEmpty() || !obstacle.Overlaps({column.left, column.top, width, column.bottom - column.top})) return;
    // An obstacle that reaches the foot lifts the foot; one higher up lowers the top. For a column
    // from 4 to 300, an obstacle from 280 to 320 gives a bottom of 276, and one from 100 to 150
    // gives a top of 154. The part nearest the action button is kept, even if the part above is
    // longer.
    if (column.bottom <= obstacle.MaxY())
      column.bottom = obstacle.y - Clearance;
    else
      column.top = obstacle.MaxY() + Clearance;
  };
  for (const char* selector : Obstacles) avoid(SeenIn(layer, FindBlock(layer, selector)));
  avoid(SeenIn(layer, block->Find(".hud-swim")));
  return column;
}

void NearbyTargets::Arrange() {
  const Ref<Element>& layer = c.document.hud;
  const int wanted = !Available() ? 0 : c.hud.Editing() ? int(slots.size()) : filled;
  const Rect area = LaidOut(layer), thumb = SeenIn(layer, block);
  displayCount = 0;
  if (wanted > 0 && !area.IsEmpty() && !thumb.IsEmpty()) {
    const float width =
        std::min(ColumnWidth * c.hud.HudPlace("nearby").width, std::max(NarrowestColumn, area.width - 2 * Edge));
    const float bottom = std::min(area.height - Clearance, RingTop() - Gap);
    Column column = Constrained(thumb.Center().x - width / 2, width, bottom);
    // On a low screen the radar reaches down to the ring, and there is more room beside it.
    if (const Rect radar = SeenIn(layer, FindBlock(layer, ".map")); column.Rows() < 2 && !radar.IsEmpty()) {
      const Column beside = Constrained(radar.x - Gap - width, width, bottom);
      // On a tie the column stays above the action button.
      if (beside.Rows() > column.Rows()) column = beside;
    }
    displayCount = std::min(wanted, column.Rows());
    // The column grows upwards from its foot: two rows that end at 160 start at 100.
    const float height = SlotPitch * float(displayCount);
    root->Set(style::Left, std::round(column.left)).Set(style::Top, std::round(column.bottom - height));
    root->Set(style::Width, column.width).Set(style::Height, height);
  }
  root->Show(displayCount > 0);
  for (int rank = 0; Slot & slot : slots) slot.button->Show(rank++ < displayCount);
}

void NearbyTargets::RunPendingAction() {
  // An expired action is dropped first, so a late confirmation cannot set it off.
  if (c.Now() > c.nearbyPendingUntil) c.nearbyPendingAction = 0;
  if (c.nearbyPendingAction == 0 || c.combat.Selecting() || c.combat.TargetId() != c.nearbyPendingAction) return;
  // Cleared before the call, so the next pass does not run the same action again.
  c.nearbyPendingAction = 0;
  primaryAction();
}

void NearbyTargets::Activate(Slot& slot, int id) {
  if (std::exchange(turned, false) || !Available()) return;
  const WorldEntity* actor = c.World().Find(id);
  // The id dates from the press, so range and visibility are checked again at the release.
  if (!NearbyTargetSelection::InSelectionRange(c.Player(), actor) || !c.IsShown(id)) return;

  const double now = c.Now();
  const bool second = slot.lastTapId == id && now - slot.lastTapAt <= DoubleTapSeconds;
  slot.lastTapId = id;
  // The second tap resets the time, so a third begins a new pair: taps at 10.0 and 10.3 make a
  // double tap, and one at 10.5 counts as a first.
  slot.lastTapAt = second ? -INFINITY : now;

  const bool waiting = c.combat.Selecting(), chosen = c.combat.TargetId() == id;
  if (c.TalksTo(actor)) {
    // The first tap already starts the talk, so the second is ignored here.
    if (!second && !waiting) c.combat.InteractWithNpc(id);
  } else if (!second) {
    if (waiting || chosen) return;
    // Choosing another actor cancels the action that was waiting for the previous one.
    c.nearbyPendingAction = 0;
    c.combat.Select(id);
  } else if (chosen && !waiting) {
    primaryAction();
  } else {
    // The target is not confirmed yet, so the action waits up to 1.5 seconds for RunPendingAction.
    c.nearbyPendingAction = id;
    c.nearbyPendingUntil = now + PendingSeconds;
  }
}

const WorldEntity* NearbyTargets::NearestInReach() const {
  if (!Available()) return nullptr;
  const WorldEntity* nearest = nullptr;
  const auto distance = [this](const WorldEntity* actor) {
    return SquaredDistance(actor->position, c.Player()->position);
  };
  // Searches only the rows on display as of the last Arrange, so the result is one that the player
  // can see in the list. Squared distances are enough for a comparison, and at equal distance the
  // higher row wins.
  for (const Slot& slot : std::span(slots).first(displayCount)) {
    const WorldEntity* actor = c.World().Find(slot.id);
    if (!NearbyTargetSelection::InRange(c.Player(), actor) || !actor->isNpc || actor->dead) continue;
    if (c.IsShown(slot.id) && (!nearest || distance(actor) < distance(nearest))) nearest = actor;
  }
  return nearest;
}

}  // namespace orvessa
