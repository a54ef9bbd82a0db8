// Places the party's list and chooses the size of its cells.
#include "hud/arrangement/hud_geometry.h"
#include "hud/arrangement/hud_screen.h"
#include "hud/party/party_geometry.h"

namespace orvessa {
namespace {

constexpr float ThumbZoneWidth = 200, FigureHalfWidth = 36;
constexpr float NarrowestPartyCell = 48, TightPartyRow = 26, Rounding = 0.5f;

}  // namespace

struct HudArrangement::PartyPlan {
  Vec2 corner;
  float reach;  // right limit of the list; its cells get narrower to stay within it
  int rows = 1;
  bool tight = false;
  float scale = 1;
};

// Returns 0 while the list is not shown.
int HudArrangement::PartyMembers() const {
  const Ref<Element> list = Find("#hud-party-list");
  return list && list->Inline(style::Display) != ui::Display::None ? list->Find("#hud-party-grid")->Count() : 0;
}

// Returns as many rows as keep the list within two columns, but no more than fit into `room`, and at least one.
int HudArrangement::PartyRows(float room) const {
  const HudPlacement place = c.hud.HudPlace("party");
  const PartyGeometry geometry(c.Compact(), place);
  const int members = PartyMembers();
  int rows = std::max(2, (members + 1) / 2);
  while (rows > 1 && geometry.BlockSize(members, rows).y * place.scale > room) --rows;
  return rows;
}

float HudArrangement::PartyHudReserve(float free) const {
  constexpr float LeftForChat = 30;
  const HudPlacement place = c.hud.HudPlace("party");
  if (PartyMembers() == 0 || place.hidden) return 0;
  const int rows = PartyRows(free - Gap - LeftForChat);
  return PartyGeometry(c.Compact(), place).BlockSize(PartyMembers(), rows).y * place.scale + Gap;
}

// Returns the box of a block of the left column at the player's scale; empty while the block is hidden.
Rect HudArrangement::ColumnBlock(std::string_view key) const {
  const HudLayout::Movable* block = c.hud.Layout().FindMovable(key);
  const HudPlacement place = c.hud.HudPlace(key);
  const Rect box = block && !place.hidden ? LaidOut(FindMovable(*block)) : Rect{};
  return {box.x, box.y, box.width * place.scale, box.height * place.scale};
}

// Plans the list below the left column, or beside the chat when there is no room below it.
HudArrangement::PartyPlan HudArrangement::PlanPartyInColumn(const Screen& screen) const {
  const int members = PartyMembers();
  const HudPlacement place = c.hud.HudPlace("party");
  const PartyGeometry geometry(screen.compact, place);
  Vec2 corner{std::max(0.f, screen.layout.heroOffsetX), Gap};
  for (const std::string_view key : {"hero", "system", "chat"})
    corner.y = std::max(corner.y, ColumnBlock(key).MaxY() + Gap);

  const auto rowsThatFit = [&] { return std::min(members, PartyRows(partyHudBottom + Rounding - corner.y)); };
  const auto size = [&] { return geometry.BlockSize(members, rowsThatFit()) * place.scale; };
  const float reach = screen.phone ? screen.MiddleLeft() : screen.width / 2 - FigureHalfWidth;
  const bool tooWide = layer->HasClass("hud-chat-collapsed") && corner.x + size().x > reach;
  if (const Rect chat = ColumnBlock("chat");
      !chat.IsEmpty() && (tooWide || corner.y + size().y > partyHudBottom + Rounding))
    corner = {chat.MaxX() + Gap, chat.y};

  // Moves the list past the ring, which left-handed players have on this side. Slots further away are ignored.
  const auto nextOver = [&] {
    const Rect list{corner.x, corner.y, std::min(size().x, screen.width / 2 - corner.x), size().y};
    for (const std::string_view selector : RingSlots) {
      if (const Rect slot = SeenIn(layer, Find(selector)); slot.Overlaps(list)) return slot;
    }
    return Rect{};
  };
  for (Rect slot = nextOver(); !slot.IsEmpty(); slot = nextOver()) corner.x = slot.MaxX() + Gap;
  // A single row gets narrower cells only when it would extend under the thumb.
  const int rows = rowsThatFit();
  return {corner, rows > 1 && !place.Resized() ? reach : screen.width - ThumbZoneWidth, rows};
}

// Plans the list above the stick, because the ring occupies the other side. Lower cells make room for one more row.
HudArrangement::PartyPlan HudArrangement::PlanPartyOnPhone(const Screen& screen) const {
  PartyPlan plan{PlanPartyInColumn(screen).corner, screen.MiddleLeft()};
  float bottom = partyHudBottom;
  if (!screen.rightHanded) {
    const Rect pet = LaidOut(Find("#hud-pet")), toolbar = LaidOut(Find("#hud-toolbar"));
    plan.corner = {screen.width - screen.MiddleLeft(), std::max(pet.MaxY(), toolbar.MaxY()) + Gap};
    plan.reach = screen.width - Edge;
    for (const std::string_view selector : {".map", "#hud-cancel-action"}) {
      const Rect block = SeenIn(layer, Find(selector));
      if (block.x > plan.corner.x && block.MaxY() > plan.corner.y) plan.reach = std::min(plan.reach, block.x - Gap);
    }
    bottom = screen.StickTop();
  }

  const int members = PartyMembers();
  const HudPlacement place = c.hud.HudPlace("party");
  const Vec2 room = (Vec2(plan.reach, bottom) + Rounding - plan.corner) / place.scale;
  PartyGeometry geometry(screen.compact, place);
  const auto fitRows = [&] {
    plan.rows = std::min(members, std::max(2, (members + 1) / 2));
    while (plan.rows > 1 && geometry.BlockSize(members, plan.rows).y > room.y) --plan.rows;
  };
  fitRows();
  plan.tight = geometry.BlockSize(members, plan.rows).x > room.x && PartyGeometry::Columns(members, plan.rows) > 2;
  if (plan.tight) {
    geometry.cell.y = TightPartyRow;
    fitRows();
  }
  return plan;
}

// Moves the list to the nearest free place when another block, such as a pet's card, covers the usual one. Prefers
// smaller cells to a place near the player's own character.
void HudArrangement::GiveWay(const Screen& screen, PartyPlan& plan, PartyGeometry& geometry) const {
  constexpr float Top = 80, Bottom = 120;  // heights left to the target above and the shortcuts below
  const int members = PartyMembers();
  const PartyGeometry large(screen.compact, c.hud.HudPlace("party"));
  const float skinScale = c.hud.HudPlace("party").scale;
  const Vec2 usual = geometry.BlockSize(members, plan.rows) * skinScale;
  std::vector<Rect> others = TakenByOthers("#hud-party-list");
  const Rect wanted{plan.corner.x + Gap, plan.corner.y + Gap, usual.x - 2 * Gap, usual.y - 2 * Gap};
  if (std::ranges::none_of(others, [&](const Rect& other) { return other.Overlaps(wanted); })) return;

  const Rect area{Gap, Gap, screen.width - 2 * Gap, screen.height - 2 * Gap};
  others.emplace_back();
  for (const float scale : {1.f, 0.85f, 0.7f}) {
    for (const float clear : {screen.width / 6, FigureHalfWidth}) {
      others.back() = {screen.width / 2 - clear, Top, 2 * clear, screen.height - Top - Bottom};
      for (const Vec2& cell : {large.cell, Vec2(NarrowestPartyCell, large.cell.y), Vec2(large.cell.x, TightPartyRow),
                               Vec2(NarrowestPartyCell, TightPartyRow)}) {
        geometry.cell = cell;
        std::optional<Vec2> best;
        for (int rows = 1; rows <= members; ++rows) {
          if (rows > 1 && PartyGeometry::Columns(members, rows) == PartyGeometry::Columns(members, rows - 1)) continue;
          const Vec2 size = geometry.BlockSize(members, rows) * skinScale * scale;
          const auto place = NearestFreePlace(size, plan.corner, area, others);
          if (!place || (best && glm::distance(*best, plan.corner) <= glm::distance(*place, plan.corner))) continue;
          best = place;
          plan.rows = rows;
        }
        if (!best) continue;
        plan.corner = *best;
        plan.tight = cell.y == TightPartyRow;
        plan.scale = scale;
        return;
      }
    }
  }
}

void HudArrangement::ArrangePartyHud(const Screen& screen) const {
  const int members = PartyMembers();
  if (members == 0) return;
  HudPlacement place = c.hud.HudPlace("party");
  // A window in which the chat had to be collapsed has no more room than a phone.
  const bool small = screen.phone || layer->HasClass("hud-chat-collapsed");
  PartyPlan plan = small && !place.Resized() ? PlanPartyOnPhone(screen) : PlanPartyInColumn(screen);

  PartyGeometry geometry(screen.compact, place);
  const float room = (plan.reach - plan.corner.x) / place.scale - 2 * geometry.padding;
  const float fitting = room / float(PartyGeometry::Columns(members, plan.rows)) - 2 * PartyGeometry::CellMargin;
  geometry.cell.x = std::min(geometry.cell.x, std::max(std::floor(fitting), NarrowestPartyCell));
  if (plan.tight) geometry.cell.y = TightPartyRow;
  // A list that the player has moved stays in its place.
  if (c.hud.HudUserPlace("party").IsDefault()) GiveWay(screen, plan, geometry);
  place.scale *= plan.scale;
  const Vec2 size = geometry.BlockSize(members, plan.rows);

  const Ref<Element> list = Find("#hud-party-list"), grid = list->Find("#hud-party-grid");
  list->ToggleClass("party-tight", plan.tight);
  grid->Set(style::Height, size.y - 2 * geometry.padding);
  for (int i = 0; i < members; ++i)
    grid->Child(i)->Set(style::Width, geometry.cell.x).Set(style::Height, geometry.cell.y);
  PinLeft(list, plan.corner.x).Set(style::Top, plan.corner.y).Set(style::Width, size.x).Set(style::Height, size.y);
  list->Set(style::Padding, geometry.padding);
  ApplyHudPlacement(list, place, {plan.corner.x, plan.corner.y, size.x, size.y}, {screen.width, screen.height});
}

}  // namespace orvessa
