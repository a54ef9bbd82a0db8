#pragma once

#include <functional>
#include <memory>

#include "hud/arrangement/hud_placement.h"
#include "ui/skin/hud_skin.h"
#include "ui/ui_state.h"

namespace orvessa {

// State shared by the arrangement, the editor and the blocks of the HUD. Main thread.
struct HudState {
  explicit HudState(const UiState& ui) : ui(ui) {}

  const HudLayout& Layout() const { return *skin->layout; }
  bool Editing() const { return ui.open.hudEditor; }

  // Returns the player's placement of a block; in the editor, the one that is being tried.
  HudPlacement HudUserPlace(std::string_view key) const {
    const HudPlacements& source = Editing() ? draft : active;
    const auto found = source.find(key);
    return Layout().arrangementEnabled && found != source.end() ? found->second : HudPlacement{};
  }
  // Returns the placement in force: the player's own, combined with the skin's factors.
  HudPlacement HudPlace(std::string_view key) const {
    const HudLayout::Movable* block = Layout().FindMovable(key);
    HudPlacement place = block ? HudUserPlace(key).Over(*block) : HudUserPlace(key);
    place.hidden = place.hidden && CanHide(key);
    return place;
  }
  // The toolbar cannot be hidden: it leads to the menu and the editor, and out of the game.
  static bool CanHide(std::string_view key) { return key != "toolbar"; }

  // Places all blocks anew. Blocks that exist at the end of a build are watched; for a later one call ArrangeWith.
  void Arrange() const { arrange(); }
  void ArrangeWith(const Ref<Element>& block) const { block->On<GeometryChanged>(arrange); }

  const UiState& ui;
  std::shared_ptr<const HudSkin> skin;
  HudPlacements active, draft;

  std::function<void()> arrange = [] {};
  // Steps of the arrangement that belong to the combat block. Skipped while unset.
  std::function<void()> arrangeNearbyTargets, placeRingProfiles;
  std::function<float()> attackScale;
};

}  // namespace orvessa
