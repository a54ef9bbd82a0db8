/*
 * Lets the inventory panel open the trade window, and the HUD's actions invite a player to trade.
 */
#include "client/wiring/trade.h"

#include "client/client_features.h"
#include "hud/actions/basic_actions.h"
#include "hud/hud_features.h"
#include "inventory/panel/inventory_skills_panel.h"
#include "trade/shop/commerce_panel.h"
#include "trade/shop/commerce_senders.h"
#include "windows/game_windows.h"

namespace orvessa {

void WireTrade(ClientFeatures& f) {
  f.panel->slot.openPlayerTrade = std::bind_front(&CommercePanel::OpenTrade, &f.windows->Get<CommercePanel>());
  // The session is looked up when an invitation is sent, so the one in use at wiring is not kept.
  f.hud->Actions().inviteTrade = [&client = f.client](int playerId) {
    return AsyncAction([&client, playerId] { return senders::InviteTrade(*client.session, playerId); })();
  };
}

}  // namespace orvessa
