/*
 * Turns a trade invite held by the commerce store into an invitation on screen and hands the
 * answer to the panel. The panel starts it through the callback set in the constructor.
 */
#include "trade/shop/trade_invitation.h"

#include "protocol/localization.h"
#include "trade/shop/commerce_panel.h"

namespace orvessa {

TradeInvitation::TradeInvitation(WindowSlot& slot, CommercePanel& panel)
    : IncomingInvitation(slot, GameWindowKind::Commerce), panel(panel) {
  panel.invited = [this](double age) { Begin(age); };
}

void TradeInvitation::Begin(double packetAge) {
  // Noted before the base class begins, because View names this player and Current drops the
  // invitation once the store's partner is another.
  inviter = panel.store.PartnerId();
  IncomingInvitation::Begin(packetAge);
}

bool TradeInvitation::Current() const {
  return panel.store.Kind() == CommerceKind::TradeInvite && panel.store.PartnerId() == inviter;
}

bool TradeInvitation::LeavesNothing() const { return panel.store.Kind() == CommerceKind::Closed; }

std::string TradeInvitation::Title() const { return L::T("Предложение обмена"); }

InvitationView TradeInvitation::View() const {
  return {.name = "trade-invitation",
          .glyph = "trade",
          .player = panel.NameOf(inviter),
          .detail = L::T("Хочет обменяться с вами")};
}

Task<bool> TradeInvitation::Answer(bool accepted) {
  co_await panel.Answer(accepted);
  co_return true;
}

}  // namespace orvessa
