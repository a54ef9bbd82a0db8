#pragma once

#include "inventory/panel/panel_page.h"

namespace orvessa {

// "Use automatically" under the card of a skill's or an action's shortcut. The server holds the mark: the switch shows
// the player's wish until that is confirmed, or for three seconds. `configure` may be empty.
void BuildShortcutDetailFooter(PanelSlot& slot, ToolkitUI::Parent footer, const KnownShortcut& shortcut,
                               std::function<void(std::int32_t skillId)> configure);

}  // namespace orvessa
