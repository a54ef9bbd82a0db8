/*
 * Shows the effects of one party member in a popup beside the member's cell. Opening builds the
 * frame and fills it at once; a timer then polls the stores, and the grid is rebuilt only when the
 * revision of the effects has changed. The popup closes itself when the member is no longer in the
 * party.
 */
#include "hud/party/party_effects_popup.h"

#include "engine/ui/back.h"
#include "hud/arrangement/hud_geometry.h"
#include "hud/hero/effect_icon.h"
#include "protocol/localization.h"
#include "state/combat/player_effects.h"
#include "state/party/party_store.h"

namespace orvessa {

void PartyEffectsPopup::Open(int id, const Ref<Element>& cell) {
  constexpr double RefreshSeconds = 0.25;
  // Must come before the new id is stored, since closing sets the id to 0.
  Close();
  memberId = id;
  anchor = cell;
  popup = ToolkitUI::Box(c.document.hud, "party-effects-popup");
  popup->SetName("party-effects-popup");
  const Ref<Element> head = ToolkitUI::Box(popup, "party-effects-head");
  title = ToolkitUI::Text(head, "", "party-effects-title");
  ToolkitUI::HudButton(head, "×", [this] { Close(); },
                       {.name = "party-effects-close", .classes = "party-effects-close"})
      ->RemoveClass("dialog-action");
  grid = ToolkitUI::Box(popup, "party-effects-grid");
  popup->On<Back>([this](Back& event) {
    event.Stop();
    Close();
  });
  // The size of the popup can change with its content, and the choice of side depends on that
  // size.
  popup->On<GeometryChanged>([this] { Place(); });
  popup->Every(RefreshSeconds, [this] { Refresh(); });
  Refresh();
}

void PartyEffectsPopup::KeepAt(const Ref<Element>& cell) {
  if (!popup || anchor != cell) Open(memberId, cell);
}

void PartyEffectsPopup::Close() {
  memberId = 0;
  listed.reset();
  // The field is emptied before the removal, so closing again finds nothing to remove.
  if (popup) std::exchange(popup, {})->Remove();
}

std::int64_t PartyEffectsPopup::CurrentRevision(int id) const {
  const PartyEffectsStore::Member* member = c.Stores().partyEffects.TryGet(id);
  // An unknown member yields -1, which still differs from the empty `listed`, so the first refresh
  // always fills the grid.
  return member ? member->revision : -1;
}

void PartyEffectsPopup::Refresh() {
  const PartyMember* member = c.Stores().party.Members()->Find(memberId);
  if (!member) return Close();
  title->SetText(member->name);
  if (const std::int64_t revision = CurrentRevision(memberId); std::exchange(listed, revision) != revision) {
    grid->Clear();
    if (const PartyEffectsStore::Member* known = c.Stores().partyEffects.TryGet(memberId)) {
      EffectIcon::AddAll(c, grid, *known->effects,
                         {.className = "party-effect",
                          .stale = [this, id = memberId, revision] { return CurrentRevision(id) != revision; },
                          .owner = member->name});
    }
    // Covers both a member without an entry in the store and one whose list added no icons.
    if (grid->Count() == 0) ToolkitUI::Text(grid, L::T("Нет активных эффектов"), "party-effects-empty");
  }
  Place();
}

// Places the popup to the right of the cell, or to its left if there is no room.
void PartyEffectsPopup::Place() const {
  constexpr float Gap = 4;
  const Rect cell = SeenIn(c.document.hud, anchor), own = LaidOut(popup), area = LaidOut(c.document.hud);
  if (cell.IsEmpty()) return;
  // In an area 800 wide, a popup of 200 beside a cell ending at 590 needs 794 and goes right, at
  // 594. A cell from 500 to 700 would need 904, so the popup goes left, at 296.
  const bool fits = cell.MaxX() + Gap + own.width <= area.width;
  popup->Set(style::Left, fits ? cell.MaxX() + Gap : std::max(0.f, cell.x - own.width - Gap));
  popup->Set(style::Top, Clamp(cell.y, 0, std::max(0.f, area.height - own.height)));
}

}  // namespace orvessa
