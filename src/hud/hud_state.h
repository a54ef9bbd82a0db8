#pragma once

#include <functional>
#include <memory>

#include "hud/arrangement/hud_placement.h"
#include "ui/skin/hud_skin.h"
#include "ui/ui_state.h"

namespace orvessa {

// What the arrangement, the editor and the blocks of the HUD share. Main thread.
struct HudState {
  explicit HudState(const UiState& ui) : ui(ui) {}

  const HudLayout& Layout() const { return *skin->layout; }
  bool Editing() const { return ui.open.hudEditor; }

  // What the player has chosen for a block; while he edits, what he is trying.
  HudPlacement HudUserPlace(std::string_view key) const {
    const HudPlacements& source = Editing() ? draft : active;
    const auto found = source.find(key);
    return Layout().arrangementEnabled && found != source.end() ? found->second : HudPlacement{};
  }
  // The same with the skin's factors: what holds.
  HudPlacement HudPlace(std::string_view key) const {
    const HudLayout::Movable* block = Layout().FindMovable(key);
    HudPlacement place = block ? HudUserPlace(key).Over(*block) : HudUserPlace(key);
    place.hidden = place.hidden && CanHide(key);
    return place;
  }
  // Without the toolbar nobody would find back to the menu, to the editor, or out of the game.
  static bool CanHide(std::string_view key) { return key != "toolbar"; }

  // Places all blocks anew. Those that stand at the end of a build are watched; one that comes later says so.
  void Arrange() const { arrange(); }
  void ArrangeWith(const Ref<Element>& block) const { block->On<GeometryChanged>(arrange); }

  const UiState& ui;
  std::shared_ptr<const HudSkin> skin;
  HudPlacements active, draft;

  std::function<void()> arrange = [] {};
  // The steps of the arrangement that belong to the combat block. Unset, they are left out.
  std::function<void()> arrangeNearbyTargets, placeRingProfiles;
  std::function<float()> attackScale;
};

}  // namespace orvessa
