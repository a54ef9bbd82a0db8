#pragma once

#include "inventory/panel/panel_page.h"

namespace orvessa {

// Adds the switch "Use automatically" to the card of a skill's or an action's shortcut. The server stores the setting:
// the switch shows the player's choice until it is confirmed, or for three seconds. `configure` may be empty.
void BuildShortcutDetailFooter(PanelSlot& slot, ToolkitUI::Parent footer, const KnownShortcut& shortcut,
                               std::function<void(std::int32_t skillId)> configure);

}  // namespace orvessa
