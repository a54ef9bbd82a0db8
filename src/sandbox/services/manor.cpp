/*
 * Runs a manor that sells seeds to players and takes their crops in exchange for goods. The plants
 * are a constant table, and the lots with amounts, prices and rewards lie beside it in vectors
 * with the same order, so a plant's position finds its lot. Trade reads and lowers the lots of the
 * current period, while the settings requests write only those of the next. A flag chooses between
 * seeds and crops where both share the code.
 */
#include <algorithm>

#include "sample_game/items.h"
#include "sandbox/packets/message_packets.h"
#include "sandbox/packets/packet_fields.h"
#include "sandbox/trade/counter.h"
#include "sandbox/world/world.h"
#include "state/manor/manor_requests.h"
#include "state/messages/message_ids.h"

namespace orvessa::sandbox {
namespace {

namespace item = sample::item;

constexpr int ManorId = 1, Limit = 2000;

// A plant: its seed, its crop, and what the manor pays for the crop.
struct Plant {
  int seed, crop, level, reward1, reward2;
  int seedPrice, cropPrice;
};
constexpr Plant Plants[] = {{item::FlaxSeed, item::Flax, 10, item::Bread, item::IronOre, 4, 12},
                            {item::WormwoodSeed, item::Wormwood, 14, item::HealingPotion, item::GullFeather, 3, 9},
                            {item::RyeSeed, item::Rye, 18, item::Bread, item::CrystalD, 5, 10}};

// Only the price differs at the start: a lot made from a price alone has the amount 500 and the
// first reward.
struct Lot {
  std::int64_t amount = 500, price;
  int reward = 1;
};

// The steward's manor. Here every player may change its tables.
class Manor final : public Feature {
 public:
  explicit Manor(World& world) : Feature(world) {
    for (const Plant& plant : Plants) {
      seeds.push_back({.price = plant.seedPrice});
      crops.push_back({.price = plant.cropPrice});
    }
    // The next period starts as a copy of the current one, and later changes to one do not touch
    // the other.
    nextSeeds = seeds;
    nextCrops = crops;
    world.OnBypass("manor", [](const Command& c) {
      const auto link = [](std::string_view command, std::string_view caption) {
        return Concat("<a action=\"bypass -h ", command, "\">", caption, "</a>");
      };
      c.player.Tell(packets::NpcPage(
          c.player.targetId,
          Concat("<html><body><p>Семена всходят у тех, кто приходит вовремя.</p>", link("manor_buy", "Купить семена"),
                 link("manor_sell", "Сдать урожай"), link("manor_seeds", "Семена этого периода"),
                 link("manor_crops", "Закупка этого периода"), link("manor_defaults", "Справочник"),
                 link("manor_next_seeds", "Таблица семян"), link("manor_next_crops", "Таблица закупки"),
                 "</body></html>")));
    });
    world.OnBypass("manor_buy", [this](const Command& c) { ShowSeedShop(c.player); });
    world.OnBypass("manor_sell", [this](const Command& c) { ShowCropSale(c.player); });
    world.OnBypass("manor_seeds", [this](const Command& c) { ShowPeriod(c.player, false); });
    world.OnBypass("manor_crops", [this](const Command& c) { ShowPeriod(c.player, true); });
    world.OnBypass("manor_defaults", [](const Command& c) { ShowDefaults(c.player); });
    world.OnBypass("manor_next_seeds", [this](const Command& c) { ShowSettings(c.player, false); });
    world.OnBypass("manor_next_crops", [this](const Command& c) { ShowSettings(c.player, true); });
    world.On(ManorRequest::BuySeeds, [this](Request r) { Sell(r); });
    world.On(ManorRequest::SellCrops, [this](Request r) { Buy(r); });
    world.On(ManorRequest::SeedSettings, [this](Request r) { Save(r, false); });
    world.On(ManorRequest::CropSettings, [this](Request r) { Save(r, true); });
  }

 private:
  // Both rewards are written with the plant's level; the chosen one is a separate field of the
  // lot.
  static WireWriter& Rewards(WireWriter& w, const Plant& plant) {
    return w.D(plant.level).C(1).D(plant.reward1).C(1).D(plant.reward2);
  }

  void ShowSeedShop(const Actor& player) const {
    WireWriter w = packets::Begin(ManorOpcode::BuySeeds);
    w.Q(Bag::Count(player, Bag::Money)).D(0).D(ManorId).H(std::size(Plants));
    for (std::size_t i = 0; i < seeds.size(); ++i) {
      w.C(0).D(Plants[i].seed).D(Plants[i].seed).C(0xFF).Q(seeds[i].amount);
      w.C(5).C(0).H(0).Q(0).H(0).D(-1).D(-9999).C(1).Q(seeds[i].price);
    }
    player.Tell(w.Bytes());
  }

  void ShowCropSale(const Actor& player) const {
    // The number of rows comes before them in the packet and is known only after the search, so
    // they are gathered first.
    WireWriter rows;
    int count = 0;
    for (const InventoryItem& own : player.items) {
      const auto plant = std::ranges::find(Plants, own.itemId, &Plant::crop);
      if (plant == std::end(Plants)) continue;
      // The position in Plants is also the position in crops; the vectors must keep that order and
      // size.
      const Lot& lot = crops[plant - Plants];
      Rewards(rows.D(own.objectId).D(own.itemId), *plant);
      rows.D(ManorId).Q(lot.amount).Q(lot.price).C(lot.reward).Q(own.count);
      ++count;
    }
    player.Tell(packets::Begin(ManorOpcode::SellCrops).D(ManorId).D(count).B(rows.Bytes()).Bytes());
  }

  void ShowPeriod(const Actor& player, bool ofCrops) const {
    WireWriter w = packets::Begin(ofCrops ? ManorOpcode::Crops : ManorOpcode::Seeds);
    w.C(0).D(ManorId).D(0).D(std::size(Plants));
    const std::vector<Lot>& lots = ofCrops ? crops : seeds;
    for (std::size_t i = 0; i < lots.size(); ++i) {
      // The amount left stands beside the constant 500, which equals a lot's starting amount:
      // after a sale of 20 the two are 480 and 500.
      w.D(ofCrops ? Plants[i].crop : Plants[i].seed).Q(lots[i].amount).Q(500).Q(lots[i].price);
      if (ofCrops) w.C(lots[i].reward);
      Rewards(w, Plants[i]);
    }
    player.Tell(w.Bytes());
  }

  static void ShowDefaults(const Actor& player) {
    WireWriter w = packets::Begin(ManorOpcode::Defaults).C(0).D(std::size(Plants));
    for (const Plant& plant : Plants)
      w.D(plant.crop).D(plant.level).D(plant.seedPrice).D(plant.cropPrice).C(1).D(plant.reward1).C(1).D(plant.reward2);
    player.Tell(w.Bytes());
  }

  void ShowSettings(const Actor& player, bool ofCrops) const {
    WireWriter w = packets::Begin(ofCrops ? ManorOpcode::CropSettings : ManorOpcode::SeedSettings);
    w.D(ManorId).D(std::size(Plants));
    for (std::size_t i = 0; i < std::size(Plants); ++i) {
      const Lot &now = ofCrops ? crops[i] : seeds[i], &next = ofCrops ? nextCrops[i] : nextSeeds[i];
      const int usual = ofCrops ? Plants[i].cropPrice : Plants[i].seedPrice;
      Rewards(w.D(ofCrops ? Plants[i].crop : Plants[i].seed), Plants[i]);
      // Besides the usual price go half of it, but at least 1, and three times it: for a usual
      // price of 5 these are 2 and 15.
      w.D(Limit).D(usual).D(std::max(1, usual / 2)).D(usual * 3).Q(now.amount).Q(now.price);
      if (ofCrops) w.C(now.reward);
      // The next period's values follow the current ones, and for crops each pair is followed by
      // its reward.
      w.Q(next.amount).Q(next.price);
      if (ofCrops) w.C(next.reward);
    }
    player.Tell(w.Bytes());
  }

  // The names take the manor's side: here it sells seeds and the player pays.
  void Sell(Request r) {
    // Two fields are read only to reach the seed's id; the reads must stay in this order.
    r.fields.D();
    r.fields.D();
    const auto plant = std::ranges::find(Plants, r.fields.D(), &Plant::seed);
    const std::int64_t count = r.fields.Q();
    if (plant == std::end(Plants)) return r.Refuse();
    Lot& lot = seeds[plant - Plants];
    // Checked before the payment, so the product below is computed only for a count between 1 and
    // the lot's amount.
    if (count < 1 || count > lot.amount) return r.player.Tell(packets::SystemMessage({MessageId::TooHeavy}));
    if (!world.Get<Bag>().Take(r.player, Bag::Money, count * lot.price))
      return r.player.Tell(MessageId::NotEnoughMoney);
    // The lot shrinks only once the money has been taken.
    lot.amount -= count;
    world.Get<Bag>().Give(r.player, plant->seed, count);
  }

  // The manor buys a crop and pays in goods, not money.
  void Buy(Request r) {
    r.fields.D();
    const std::int32_t objectId = r.fields.D();
    const auto plant = std::ranges::find(Plants, r.fields.D(), &Plant::crop);
    r.fields.D();
    const std::int64_t count = r.fields.Q();
    if (plant == std::end(Plants)) return r.Refuse();
    Lot& lot = crops[plant - Plants];
    // The lot's amount is tested first, so nothing leaves the bag when the manor wants less than
    // is offered.
    if (count > lot.amount || !world.Get<Bag>().TakeFrom(r.player, objectId, count)) return r.Refuse();
    lot.amount -= count;
    // Any reward number other than 1 means the second reward.
    const int reward = lot.reward == 1 ? plant->reward1 : plant->reward2;
    // At least 1, so that a reward without a price does not cause a division by zero.
    const std::int64_t worth = std::max<std::int64_t>(1, sample::FindItem(reward)->price);
    // The crop's value is turned into whole pieces of the reward, at least one: 10 flax at 12 are
    // worth 120, which buys 2 pieces of a reward priced at 50.
    world.Get<Bag>().Give(r.player, reward, std::max<std::int64_t>(1, count * lot.price / worth));
  }

  void Save(Request r, bool ofCrops) {
    r.fields.D();
    for (int left = r.fields.Count(std::size(Plants)); left > 0; --left) {
      const auto plant = std::ranges::find(Plants, r.fields.D(), ofCrops ? &Plant::crop : &Plant::seed);
      // Rows before an unknown plant have already been stored when the request is refused.
      if (plant == std::end(Plants)) return r.Refuse();
      Lot& lot = (ofCrops ? nextCrops : nextSeeds)[plant - Plants];
      lot.amount = r.fields.Q();
      lot.price = r.fields.Q();
      // Only crop rows carry this byte; it must be read here, or the next row would start at the
      // wrong place.
      if (ofCrops) lot.reward = r.fields.C();
    }
  }

  std::vector<Lot> seeds, crops, nextSeeds, nextCrops;  // in the order of Plants
};

}  // namespace

void AddManor(World& world) { world.Add<Manor>(); }

}  // namespace orvessa::sandbox
