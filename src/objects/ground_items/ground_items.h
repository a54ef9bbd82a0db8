#pragma once

#include "objects/ground_items/ground_item_markers.h"
#include "objects/ground_items/ground_item_models.h"
#include "objects/ground_items/ground_pickup.h"

namespace orvessa {

// What lies on the ground: as markers or as models, as the player has chosen, and picked up by a tap.
class GroundItems {
  Movement& m;
  MobileIconAtlas icons;

 public:
  GroundItems(Movement& movement, const ModelLookup& lookup, ActorTemplates& templates)
      : m(movement), pickup(movement), markers(movement, icons), models(movement, lookup, templates, icons) {}

  // Once a frame, when the camera stands.
  void UpdateGroundItems();
  bool TryPickGroundItem(Vec2 pixels);
  void ResetGroundItems();

  GroundPickup pickup;
  GroundItemMarkers markers;
  GroundItemModels models;

 private:
  bool WithinSight() const;
};

}  // namespace orvessa
