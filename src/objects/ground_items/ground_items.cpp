/*
 * Shows the drops in one of two ways, chosen by a setting that is read again for each frame and
 * tap, so that a tap is looked up in the kind on show.
 */
#include "objects/ground_items/ground_items.h"

#include "settings/interface/interface_settings.h"
#include "ui/shell/interface_document.h"

namespace orvessa {

bool GroundItems::WithinSight() const {
  return pickup.GroundItemsAvailable() && !m.ui.open.CoversWorld() && m.document.tooltips->Count() == 0;
}

void GroundItems::UpdateGroundItems() {
  const bool asModels = InterfaceSettings::groundItemModels();
  m.client.InWorld() && m.Player() && asModels ? models.Update() : models.Clear();
  pickup.Expire();
  // Unlike the models, the markers are also hidden while a window covers the world or a tooltip is
  // open.
  asModels || !WithinSight() ? markers.Hide() : markers.Show();
}

bool GroundItems::TryPickGroundItem(Vec2 pixels) {
  return WithinSight() &&
         pickup.PickGroundItem(InterfaceSettings::groundItemModels() ? models.At(pixels) : markers.At(pixels));
}

void GroundItems::ResetGroundItems() {
  pickup.Clear();
  markers.Hide();
  models.Clear();
}

}  // namespace orvessa
