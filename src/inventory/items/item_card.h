#pragma once

#include "inventory/panel/panel_page.h"

namespace orvessa {

enum class ItemCommands { Usual, Crystallize };

// Shows the tooltip of an item in the bag, with its commands. Does nothing if the item has gone.
void ShowItemCard(PanelSlot& slot, const Ref<Element>& anchor, std::int32_t objectId, ItemCommands commands);
// Builds only the commands, for another card.
void BuildItemDetailFooter(PanelSlot& slot, ToolkitUI::Parent footer, const InventoryItem& item);
// Uses the item, or puts it on or takes it off. Returns false, and does nothing, while the player cannot act or the
// item is not ready.
bool UseItem(PanelSlot& slot, std::int32_t objectId);

}  // namespace orvessa
