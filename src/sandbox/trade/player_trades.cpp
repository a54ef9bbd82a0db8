/*
 * Runs trades between a player and an inhabitant who plays the other side by timer. An invitation,
 * sent or accepted, leads to Begin, which records an exchange under the player's id and has the
 * partner make his offer after a pause. Add only notes what the player promises; no item moves
 * until Confirm, after another pause, calls Exchanged. Since the world can change during a pause,
 * the delayed steps look up the exchange and the partner anew instead of keeping pointers to them.
 */
#include <algorithm>
#include <map>

#include "sample_game/items.h"
#include "sample_game/messages.h"
#include "sandbox/community/companions.h"
#include "sandbox/packets/combat_packets.h"
#include "sandbox/packets/commerce_packets.h"
#include "sandbox/trade/counter.h"
#include "sandbox/world/world.h"
#include "state/shop/commerce_requests.h"

namespace orvessa::sandbox {
namespace {

constexpr double ThinkingSeconds = 0.6;
constexpr std::int64_t GiftCount = 3;

// Trades with the inhabitants who look like players. They always agree, offer items from an earlier trade or else some
// herring, and confirm after the player. Command: "invite-trade NAME".
class PlayerTrades final : public Feature {
 public:
  explicit PlayerTrades(World& world) : Feature(world), bag(world.Get<Bag>()) {
    world.On(CommerceRequest::InviteTrade, [this](Request r) {
      // An actor with tell set is refused as a partner, since the answers here are made up for
      // him. A player already in a trade cannot invite again.
      const Actor* partner = this->world.Find(r.fields.D());
      if (!partner || partner->body.isNpc || partner->tell || trades.contains(r.player.Id())) return r.Refuse();
      if (HorizontalDistance(partner->body.position, r.player.body.position) > CallingDistance) {
        r.player.Tell(sample::message::TooFar);
        return r.Refuse();
      }
      // Only the id is kept over the pause, because the partner may be gone by then. Begin looks
      // him up and reports a failed trade if so.
      Later(r.player, [this, id = partner->Id()](Actor& player) { Begin(player, id); });
    });
    world.On(CommerceRequest::AnswerTrade, [this](Request r) {
      // Extracting removes the invitation whatever the answer is, so it can be answered only once.
      const auto inviter = inviters.extract(r.player.Id());
      if (inviter && r.fields.D() == 1) Begin(r.player, inviter.mapped());
    });
    world.On(CommerceRequest::AddTradeItem, [this](Request r) { Add(r); });
    world.On(CommerceRequest::ConfirmTrade, [this](Request r) { Confirm(r); });
    world.OnCommand("invite-trade", [this, &world](const Command& c) {
      const Actor* inviter = world.FindPlayer(c.Rest(0));
      if (!inviter) throw ArgumentError("Nobody here has that name");
      inviters[c.player.Id()] = inviter->Id();
      c.player.Tell(packets::TradeInvitation(inviter->Id()));
    });
  }

 private:
  struct Exchange {
    std::int32_t partner;
    std::map<std::int32_t, std::int64_t> given{};  // by object
    std::vector<InventoryItem> offered{};
  };

  void Leaving(Actor& player) override {
    trades.erase(player.Id());
    inviters.erase(player.Id());
  }

  void Later(Actor& player, std::function<void(Actor&)> act) { world.After(ThinkingSeconds, player, std::move(act)); }

  void Begin(Actor& player, std::int32_t partnerId) {
    Actor* partner = world.Find(partnerId);
    if (!partner) return player.Tell(packets::TradeDone(false));
    // Replaces an exchange the player may still have, along with everything promised in it.
    trades[player.Id()] = {.partner = partnerId};
    player.Tell(packets::TradeStart(partnerId, partner->body.level));
    std::vector<InventoryItem> things = LooseThings(player);
    const auto money = std::ranges::find(player.items, Bag::Money, &InventoryItem::itemId);
    // LooseThings leaves money out, but money can be traded too, so it is added here.
    if (money != player.items.end()) things.push_back(*money);
    player.Tell(packets::TradeAvailable(things));
    Later(player, [this, partnerId](Actor& trader) {
      const auto trade = trades.find(trader.Id());
      Actor* other = world.Find(partnerId);
      // During the pause the player may have cancelled, or begun a trade with somebody else. This
      // offer must not end up in that other trade.
      if (trade == trades.end() || trade->second.partner != partnerId || !other) return;
      // Herring is made only for a partner with nothing at all. If he gave his herring away for a
      // pelt, the pelt is now his first item and is offered next time.
      if (other->items.empty())
        other->items.push_back(Bag::Record(world.NewObjectId(), sample::item::Herring, GiftCount));
      trade->second.offered = {other->items.front()};
      trader.Tell(packets::TradeOffer(/*own=*/false, trade->second.offered));
    });
  }

  void Add(Request r) {
    const auto trade = trades.find(r.player.Id());
    // The first number is not used, but it must be read to reach the object id.
    r.fields.D();
    const std::int32_t objectId = r.fields.D();
    const std::int64_t count = r.fields.Q();
    const InventoryItem* held = Bag::Loose(r.player, objectId);
    if (trade == trades.end() || !held || count < 1 || held->IsQuestItem()) return r.Refuse();
    std::int64_t& given = trade->second.given[objectId];
    // Counts add up over several requests. With 10 held and 4 promised, another 7 is refused,
    // while 6 is accepted and leaves 0. Subtracting instead of adding keeps a huge count from
    // overflowing.
    if (count > held->count - given) return r.Refuse();
    given += count;
    InventoryItem added = *held, left = *held;
    added.count = count;
    left.count -= given;
    r.player.Tell(packets::TradeOffer(/*own=*/true, {added}));
    r.player.Tell(packets::TradeChangesStart(1));
    r.player.Tell(packets::TradeChanges({left}));
  }

  void Confirm(Request r) {
    const auto trade = trades.find(r.player.Id());
    if (trade == trades.end()) return r.player.Tell(packets::TradeDone(false));
    if (r.fields.D() != 1) {
      trades.erase(trade);
      return r.player.Tell(packets::TradeDone(false));
    }
    r.player.Tell(packets::TradeConfirmed(/*own=*/true));
    // The exchange is extracted before it is carried out. If the player confirms twice, the second
    // timer finds nothing and returns, so the items change hands once.
    Later(r.player, [this](Actor& player) {
      auto agreed = trades.extract(player.Id());
      if (!agreed) return;
      player.Tell(packets::TradeConfirmed(/*own=*/false));
      player.Tell(packets::TradeDone(Exchanged(player, agreed.mapped())));
    });
  }

  // Carries out the trade. Returns false, and changes nothing, when an item is no longer there.
  bool Exchanged(Actor& player, const Exchange& trade) {
    Actor* partner = world.Find(trade.partner);
    // Everything promised is checked before the first item moves, as the player may have used some
    // of it since. A player who promised nothing passes too, and gets the offer as a gift.
    const bool complete = partner && std::ranges::all_of(trade.given, [&player](const auto& row) {
                            const InventoryItem* held = Bag::Loose(player, row.first);
                            return held && held->count >= row.second;
                          });
    if (!complete) return false;
    for (const InventoryItem& item : trade.offered) {
      std::erase_if(partner->items, [&](const InventoryItem& own) { return own.objectId == item.objectId; });
    }
    for (const auto& [objectId, count] : trade.given) {
      // Copied before TakeFrom changes the player's stack, so that the partner's item keeps its
      // other properties and only the count differs.
      InventoryItem item = *Bag::Loose(player, objectId);
      bag.TakeFrom(player, objectId, count);
      item.count = count;
      partner->items.push_back(item);
    }
    for (const InventoryItem& item : trade.offered) bag.Receive(player, item);
    return true;
  }

  Bag& bag;
  std::map<std::int32_t, Exchange> trades;        // by player
  std::map<std::int32_t, std::int32_t> inviters;  // by player
};

}  // namespace

void AddPlayerTrades(World& world) { world.Add<PlayerTrades>(); }

}  // namespace orvessa::sandbox
