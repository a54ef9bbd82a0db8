/*
 * Turns a long press on a menu entry into a drag. HoldDown starts a timer, and StartDrag then
 * hides the entry, leaves a placeholder in its grid and shows a ghost under the finger. HoldMove
 * moves both, and Drop ends every hold or drag, putting the entry at the placeholder if the drop
 * is committed. Whether `ghost` is set tells a running drag from a mere hold.
 */
#include "ui/menu/menu_drag.h"

#include <algorithm>

#include "settings/sound/game_audio_settings.h"
#include "ui/toolkit/toolkit_glyph.h"
#include "ui/toolkit/toolkit_ui.h"

namespace orvessa {
namespace {

constexpr double HoldSeconds = 2;
constexpr float HoldSlop = 10, ScrollZone = 24, ScrollStep = 6;
// The point of the ghost that stays under the finger: at (100, 200) its corner lies at (74, 170).
constexpr Vec2 GhostGrip{26, 30};

Ref<Element> NamedBox(Ref<Element> box, std::string_view name) {
  box->SetName(name);
  box->AddClass(name);
  return ToolkitUI::Ignored(box);
}

// Whether the cell comes after the point in reading order.
bool StandsBehind(const Rect& cell, Vec2 point) {
  // For a cell from y 50 to 100 with its centre at x 30, the point (20, 70) comes before it and
  // (40, 70) does not. A cell that begins below the point always stands behind it.
  return cell.y > point.y || (point.y <= cell.MaxY() && point.x < cell.Center().x);
}

}  // namespace

MenuDrag::MenuDrag(Ref<Element> dropdown, Ref<ScrollView> scroll, const std::vector<MenuSection>& sections,
                   std::function<void()> moved)
    : dropdown(dropdown), scroll(scroll), sections(sections), moved(std::move(moved)) {
  holdTimer = dropdown->After(HoldSeconds, [this] { StartDrag(); });
  holdTimer.Pause();
  // The listeners trickle down, so they see an event before the entry does and can withhold it
  // during a drag.
  dropdown->On<PointerDown>([this](PointerDown& press) { HoldDown(press); }, Phase::TrickleDown);
  dropdown->On<PointerMove>([this](PointerMove& move) { HoldMove(move); }, Phase::TrickleDown);
  dropdown->On<PointerUp>([this](PointerUp& release) { HoldUp(release); }, Phase::TrickleDown);
  dropdown->On<PointerCancel>(
      [this](PointerCancel& cancel) {
        // Ignores the event that cancels the entry's own press when the drag takes it over.
        if (cancel.pointer == holdPointer && (!ghost || cancel.target == this->dropdown)) CancelHold();
      },
      Phase::TrickleDown);
}

void MenuDrag::HoldDown(PointerDown& press) {
  const Ref<Element> item = press.target->Closest(".global-menu-item");
  // While one pointer holds an entry, presses of other pointers are ignored.
  if (holdPointer >= 0 || press.button != 0 || !item) return;
  holdPointer = press.pointer;
  holdItem = item;
  holdStart = holdLast = press.position;
  item->AddClass("global-menu-holding");
  holdTimer.Restart(HoldSeconds);
}

void MenuDrag::HoldMove(PointerMove& move) {
  if (move.pointer != holdPointer) return;
  holdLast = move.position;
  if (ghost) {
    MoveGhost();
    MovePlaceholder();
    move.StopNow();
  } else if (glm::distance(holdStart, holdLast) > HoldSlop) {
    // A finger that wanders off is not holding. The distance is measured from the start: a shift
    // of (6, 8) is exactly 10 and still allowed.
    CancelHold();
  }
}

void MenuDrag::HoldUp(PointerUp& release) {
  if (release.pointer != holdPointer) return;
  // Keeps the release from the entry, while after a short press it passes and the entry can be
  // clicked as usual.
  if (ghost) release.StopNow();
  Drop(true);
}

void MenuDrag::StartDrag() {
  // In the time of the hold the entry may have been destroyed, hidden or scrolled away from under
  // the finger.
  if (!holdItem || !holdItem->IsVisible() || !holdItem->PanelRect().Contains(holdLast)) return CancelHold();
  GameAudioSettings::Click();
  ghost = NamedBox(dropdown->Parent()->AddInner(), "global-menu-ghost");
  if (const auto glyph = holdItem->Find<ToolkitGlyph>()) ghost->Add<ToolkitGlyph>(glyph->Kind());
  Ref<Label> caption = holdItem->Find<Label>(".hud-toolbar-caption");
  if (!caption) caption = holdItem->Find<Label>(".sidebar-hud-caption");
  if (caption) ToolkitUI::Ignored(ToolkitUI::Text(ghost, caption->Text(), "global-menu-ghost-caption"));
  // Must come after the ghost is created. The capture cancels the entry's own press, and the
  // cancel listener ignores that event only if there is a ghost.
  dropdown->CapturePointer(holdPointer);

  placeholder = NamedBox(holdItem->Parent()->Insert(holdItem->Index(), Make()), "global-menu-placeholder");
  holdItem->RemoveClass("global-menu-holding");
  // The entry stays in its grid, merely hidden, so it still counts in the indices that
  // MovePlaceholder and Drop use.
  holdItem->Show(false);
  for (const MenuSection& section : sections) section.box->AddClass("global-menu-dragging");
  MoveGhost();
}

void MenuDrag::MoveGhost() {
  const Vec2 corner = ghost->Parent()->FromPanel(holdLast) - GhostGrip;
  ghost->Set(style::Left, corner.x).Set(style::Top, corner.y);
  const Rect view = scroll->PanelRect();
  if (holdLast.y < view.y + ScrollZone) scroll->ScrollTo(scroll->Scroll() - Vec2(0, ScrollStep));
  if (holdLast.y > view.MaxY() - ScrollZone) scroll->ScrollTo(scroll->Scroll() + Vec2(0, ScrollStep));
}

void MenuDrag::MovePlaceholder() {
  const auto section = std::ranges::find_if(sections, [this](const MenuSection& each) {
    return each.box->IsVisible() && each.box->PanelRect().Contains(holdLast);
  });
  // Outside all categories the placeholder stays where it was last.
  if (section == sections.end()) return;
  const Ref<Element>& grid = section->grid;
  int target = 0;
  for (int i = 0; i < grid->Count(); ++i) {
    const Ref<Element> child = grid->Child(i);
    // `target` is the index that the placeholder has once it is taken out: in A, placeholder, B, a
    // point just before B gives 1.
    if (child == placeholder) continue;
    if (child->IsVisible() && StandsBehind(child->PanelRect(), holdLast)) break;
    ++target;
  }
  if (placeholder->Parent() == grid)
    placeholder->MoveTo(target);
  else
    grid->Insert(target, placeholder->Remove());
}

void MenuDrag::Drop(bool commit) {
  holdTimer.Pause();
  holdPointer = -1;
  // The members are cleared before the elements are removed, so a nested CancelHold finds no drag
  // to end.
  const Ref<Element> item = std::exchange(holdItem, {});
  if (item) item->RemoveClass("global-menu-holding");
  if (!ghost) return;
  std::exchange(ghost, {})->Remove();
  for (const MenuSection& section : sections) section.box->RemoveClass("global-menu-dragging");
  const Ref<Element> grid = placeholder->Parent();
  int target = placeholder->Index();
  std::exchange(placeholder, {})->Remove();
  if (!item) return;
  item->Unset(style::Display);
  const bool sameGrid = item->Parent() == grid;
  // Taking out the entry shifts those behind it. In A, entry, B, placeholder, C the target 3
  // becomes 2, and the result is A, B, entry, C.
  if (sameGrid && item->Index() < target) --target;
  if (!commit || (sameGrid && item->Index() == target)) return;
  grid->Insert(target, item->Remove());
  moved();
}

}  // namespace orvessa
