/*
 * Turns drags, button steps and profile choices into a draft of block placements, and the draft
 * into a stored profile. Opening copies the active placements into c.hud.draft. Edits of a single
 * block read its current placement, change a copy and pass it to SetHudDraft, while ResetAll and
 * ShowProfile replace the whole draft. Saving hands the draft to the store, binds the profile and
 * then closes, which empties the draft. Geometry comes from ShapeOf, whose boxes must be measured
 * at the placement that is being changed.
 */
#include "hud/editor/hud_edit.h"

#include "hud/arrangement/hud_geometry.h"
#include "inventory/panel/inventory_skills_panel.h"
#include "protocol/localization.h"
#include "windows/game_windows.h"

namespace orvessa {
namespace {

constexpr float ScaleStep = 0.05f, StretchStep = 0.02f, OpacityStep = 0.05f, LeastDraggedLength = 8;

// Rounds to the nearest multiple of `step`, which must not be zero: 1.07 with a step of 0.05 gives
// 1.05.
float Snap(float value, float step) { return RoundEven(value / step) * step; }

int Percents(float factor) { return RoundTo<int>(factor * 100); }

// Scales the block so that `anchor` stays where it is.
HudPlacement Zoomed(HudPlacement place, float scale, Vec2 anchor, const BlockShape& shape) {
  const float before = place.scale;
  place.SetScale(Snap(scale, ScaleStep));
  // Treats the scale as growing from the block's top left corner. With that corner at 100, the
  // anchor at 300 and a scale going from 1 to 1.5, the offset moves by 200 * (1 - 1.5) = -100 at
  // zoom 1. The corner lands on 0 and the anchor on 0 + 300. Reading place.scale back makes the
  // shift match the snapped value, not the requested one.
  place.offset += (anchor - shape.own.Position()) * (1 - place.scale / before) / shape.zoom;
  return place;
}

Rect Around(const Rect& a, const Rect& b) {
  const float x = std::min(a.x, b.x), y = std::min(a.y, b.y);
  return {x, y, std::max(a.MaxX(), b.MaxX()) - x, std::max(a.MaxY(), b.MaxY()) - y};
}

}  // namespace

// Computes from `origin` every time, so `way` must be the whole distance since the grip was taken.
// Rounding therefore never adds up over a drag. In a move from offset 0 with zoom 2 and a grid of
// 8, a way of 30 becomes 15 and snaps to 16.
HudPlacement HudGrab::After(Vec2 way, float grid) const {
  HudPlacement place = origin;
  if (grip == HudGrip::Move) {
    const Vec2 offset = origin.offset + way / shape.zoom;
    place.offset = {Snap(offset.x, grid), Snap(offset.y, grid)};
    return place;
  }
  if (grip == HudGrip::Zoom) {
    const Vec2 size = glm::max(shape.bounds.Size(), 1.f);
    // Projects the movement onto the block's diagonal, so a pull across it changes nothing. For a
    // 200 by 100 block held at sign (1, 1), a way of (20, 10) gives 1 + 5000 / 50000 = 1.1. The
    // anchor is the corner opposite the grip.
    const float factor = 1 + glm::dot(way * sign, size) / glm::dot(size, size);
    return Zoomed(origin, origin.scale * factor, shape.bounds.Center() - sign * shape.bounds.Size() / 2.f, shape);
  }
  const int axis = grip == HudGrip::StretchX ? 0 : 1;
  const auto stretch = axis == 0 ? &HudPlacement::width : &HudPlacement::height;
  const float length = std::max(shape.own.Size()[axis], 1.f);
  // The dragged length is kept at LeastDraggedLength or more, so pulling a grip past the far edge
  // cannot turn the factor negative. A block 200 long at factor 1, pulled outwards by 40, gets 240
  // / 200 = 1.2.
  const float wanted = origin.*stretch * std::max(length + sign[axis] * way[axis], LeastDraggedLength) / length;
  place.*stretch = Clamp(Snap(wanted, StretchStep), HudPlacement::MinStretch, HudPlacement::MaxStretch);
  // A grip on the left or top has to move the block's start to keep the far edge still: 200 long
  // and stretched from 1 to 1.2, it shifts by -40 at zoom 1. Using the clamped factor stops the
  // block from sliding on once a limit is reached.
  if (sign[axis] < 0) place.offset[axis] += length * (1 - place.*stretch / origin.*stretch) / shape.zoom;
  return place;
}

std::string HudTransparencyText(float transparency) { return Concat(Percents(transparency), '%'); }

std::string HudSizeText(const HudPlacement& place) {
  std::string text = Concat(Percents(place.scale), '%');
  if (place.Stretched()) text += Concat(" · ", Percents(place.width), "×", Percents(place.height), '%');
  if (place.Translucent()) text += " · " + L::F("прозрачность {0}", HudTransparencyText(1 - place.opacity));
  return text;
}

void HudEdit::OpenHudEditor() {
  if (!c.Entered() || !c.hud.Layout().arrangementEnabled) return;
  c.panel.Close();
  c.windows.Close();
  c.hud.draft = arrangement.ActiveHudPlacements();
  const std::optional<std::string> own = arrangement.store.BoundTo(c.Stores().world.PlayerId());
  // The character's own binding goes before the shared profile. If both are empty, `profile` stays
  // empty and only the name offered for saving gets a default.
  profile = own.value_or(arrangement.store.AllCharacters());
  name = profile.empty() ? L::T("Мой интерфейс") : profile;
  forAll = !own;
  panel = Panel::None;
  notice.clear();
  selected.clear();
  c.ui.open.hudEditor = c.ui.toolkitDirty = true;
}

void HudEdit::CloseHudEditor() {
  c.ui.open.hudEditor = false;
  c.ui.toolkitDirty = true;
  c.hud.draft.clear();
}

void HudEdit::KeepToOneCharacter() {
  // Reads `name` at the time of the call, so the second check below tests the replacement, not the
  // name that was rejected.
  const auto servesOthers = [this] {
    return arrangement.store.ServesOthers(c.Stores().world.PlayerId(), HudArrangementStore::CleanName(name));
  };
  forAll = false;
  if (servesOthers() && c.Player()) name = c.Player()->name;
  if (servesOthers()) name.clear();  // the player has to think of another
}

void HudEdit::SaveHudEdit() {
  HudArrangementStore& store = arrangement.store;
  const std::string clean = HudArrangementStore::CleanName(name);
  // A refused save leaves the session open with its draft intact, so the player can correct the
  // name and try again.
  if (!store.Save(clean, c.hud.draft)) {
    notice = L::F("Не удалось: нужно название, не больше {0} профилей", HudArrangementStore::MaxProfiles);
    return;
  }
  if (forAll) store.UseForAll(clean);
  // Saving for all removes the character's own binding, which would otherwise take precedence over
  // the shared profile the next time the editor opens.
  store.UseForCharacter(c.Stores().world.PlayerId(), forAll ? std::nullopt : std::optional(clean));
  CloseHudEditor();
}

void HudEdit::GoBack() {
  // The exchange closes the panel and tells whether one was open, so one step back never closes
  // both a panel and the editor.
  if (std::exchange(panel, Panel::None) != Panel::None) return notice.clear();
  if (c.hud.draft == arrangement.ActiveHudPlacements()) return CloseHudEditor();
  notice = L::T("изменения не сохранены");
}

void HudEdit::SetHudDraft(const std::string& key, const HudPlacement& place) {
  // Default placements are not stored. A block that had no entry on opening and is put back leaves
  // none, so GoBack sees no change.
  if (place.IsDefault())
    c.hud.draft.erase(key);
  else
    c.hud.draft[key] = place;
  notice.clear();
  c.hud.Arrange();
}

void HudEdit::HideHudBlock(std::string key) {
  // Starts from the current placement, so a hidden block keeps its offset and size for when it is
  // shown again.
  HudPlacement place = c.hud.HudUserPlace(key);
  place.hidden = true;
  SetHudDraft(key, place);
  if (selected == key) selected.clear();
  notice.clear();
}

void HudEdit::ShowHudBlock(std::string key) {
  HudPlacement place = c.hud.HudUserPlace(key);
  place.hidden = false;
  SetHudDraft(key, place);
  selected = key;
}

void HudEdit::ResizeSelected(HudGrip kind, float step) {
  const HudLayout::Movable* block = c.hud.Layout().FindMovable(selected);
  if (!block) return;
  HudPlacement place = c.hud.HudUserPlace(selected);
  // The sum is snapped, not the step, so a step below half of StretchStep is lost: 1 + 0.009
  // returns to 1. Unlike a drag, this leaves the offset alone.
  if (kind == HudGrip::StretchX) place.SetWidth(Snap(place.width + step, StretchStep));
  if (kind == HudGrip::StretchY) place.SetHeight(Snap(place.height + step, StretchStep));
  if (kind == HudGrip::Zoom) {
    const BlockShape shape = ShapeOf(*block);
    place = Zoomed(place, place.scale + step, shape.bounds.Center(), shape);
  }
  SetHudDraft(selected, place);
}

void HudEdit::SetSelectedOpacity(float transparency) {
  if (selected.empty()) return;
  HudPlacement place = c.hud.HudUserPlace(selected);
  // The argument is transparency but the placement stores opacity: 0.32 snaps to 0.3 and is stored
  // as 0.7.
  place.SetOpacity(1 - Snap(transparency, OpacityStep));
  SetHudDraft(selected, place);
}

void HudEdit::ResetAll() {
  // Empties only the draft; the stored profile keeps its placements until SaveHudEdit.
  c.hud.draft.clear();
  selected.clear();
  notice = L::T("все элементы на своих местах");
}

void HudEdit::ShowProfile(const std::string& wanted) {
  c.hud.draft = HudArrangementStore::Placements(arrangement.store.Find(wanted), c.hud.Layout());
  profile = wanted;
  // For the skin's own arrangement the previous name stays, so the save form still has one to
  // offer.
  if (!wanted.empty()) name = wanted;
  panel = Panel::None;
  selected.clear();
}

BlockShape HudEdit::ShapeOf(const HudLayout::Movable& block) const {
  const Ref<Element> element = arrangement.FindMovable(block);
  const Ref<Element>& space = c.document.safe;
  const Rect own = SeenIn(space, element);
  if (own.IsEmpty()) return {};
  BlockShape shape{own, own};
  // Children can show outside the block only if it does not clip them. Only direct children are
  // measured.
  const bool clips = element->Resolved(style::Overflow) == Overflow::Hidden;
  for (int i = 0; !clips && i < element->Count(); ++i) {
    const Rect child = SeenIn(space, element->Child(i));
    if (!child.IsEmpty()) shape.bounds = Around(shape.bounds, child);
  }
  const float laidOut = LaidOut(element->Parent()).width, seen = SeenIn(space, element->Parent()).width;
  // A parent laid out 400 wide and seen 600 wide gives 1.5, so a drag of 30 becomes an offset of
  // 20. Widths of 1 or less keep the zoom at 1 and avoid dividing by zero.
  if (laidOut > 1 && seen > 1) shape.zoom = seen / laidOut;
  return shape;
}

}  // namespace orvessa
