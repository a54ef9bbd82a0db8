#pragma once

#include "objects/ground_items/ground_item_markers.h"
#include "objects/ground_items/ground_item_models.h"
#include "objects/ground_items/ground_pickup.h"

namespace orvessa {

// Shows the items on the ground as markers or as models, depending on the player's setting, and picks them up by a tap.
class GroundItems {
  Movement& m;
  MobileIconAtlas icons;

 public:
  GroundItems(Movement& movement, const ModelLookup& lookup, ActorTemplates& templates)
      : m(movement), pickup(movement), markers(movement, icons), models(movement, lookup, templates, icons) {}

  // Call once a frame, after the camera has moved.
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
