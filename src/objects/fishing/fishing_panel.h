#pragma once

#include <functional>

#include "data/labels/game_labels.h"
#include "objects/fishing/fishing.h"
#include "ui/toolkit/toolkit_ui.h"

namespace orvessa {

// The part of the HUD that offers to fish when the player is at the water, and shows the progress.
class FishingPanel {
 public:
  FishingPanel(const ControlContext& context, Fishing& fishing) : c(context), fishing(fishing) {}

  void BuildFishingContext(const Ref<Element>& parent);
  std::string FishingEquipmentText();

  std::function<void()> openInventory;  // unset, the button does nothing

 private:
  const InventoryItem* Held(int slot, std::uint64_t bodyParts) const;

  const ControlContext c;
  Fishing& fishing;
  MobileGameLabels labels;
};

}  // namespace orvessa
