#pragma once

#include "inventory/panel/panel_page.h"

namespace orvessa {

enum class ItemCommands { Usual, Crystallize };

// The tooltip of an item in the bag, with what can be done with it. Nothing for an item that has gone.
void ShowItemCard(PanelSlot& slot, const Ref<Element>& anchor, std::int32_t objectId, ItemCommands commands);
// The commands alone, for another card.
void BuildItemDetailFooter(PanelSlot& slot, ToolkitUI::Parent footer, const InventoryItem& item);
// Also puts it on or takes it off. Nothing while the player cannot act or the item is not ready.
void UseItem(PanelSlot& slot, std::int32_t objectId);

}  // namespace orvessa
