/*
 * Draws symbols on a character for dye and money, and each symbol raises one attribute and lowers
 * another. Symbols and attributes are constant tables, and the packets walk the attributes in the
 * order of Stats. A drawn symbol is remembered by a pointer into its table and changes the
 * player's attributes at once. The summary of installed symbols goes out after each drawing and
 * whenever the player enters the world.
 */
#include <algorithm>

#include "sample_game/items.h"
#include "sandbox/inventory/bag.h"
#include "sandbox/packets/message_packets.h"
#include "sandbox/packets/packet_fields.h"
#include "sandbox/world/world.h"
#include "state/henna/henna_requests.h"
#include "state/henna/henna_store.h"
#include "state/messages/message_ids.h"

namespace orvessa::sandbox {
namespace {

constexpr std::int64_t DyesNeeded = 2, Price = 300;

// The first six attributes in the order of the packets.
using Stat = std::optional<std::int32_t> CharacterStatsState::*;
constexpr Stat Stats[] = {&CharacterStatsState::intelligence, &CharacterStatsState::strength,
                          &CharacterStatsState::constitution, &CharacterStatsState::mentality,
                          &CharacterStatsState::dexterity,    &CharacterStatsState::wit};
// The packets have a place for each name in StatNames; those beyond the six in Stats are filled
// with zeros.
constexpr int UnusedStats = HennaStore::StatNames.size() - std::size(Stats);

struct Symbol {
  // Gives 1, -1 or 0: the first symbol yields 1 for strength, -1 for constitution and 0 for the
  // rest.
  int Change(Stat stat) const { return (stat == raises) - (stat == lowers); }

  std::int32_t id, dye;
  Stat raises, lowers;
};
constexpr Symbol Symbols[] = {
    {1, sample::item::DyeOfStrength, &CharacterStatsState::strength, &CharacterStatsState::constitution},
    {2, sample::item::DyeOfStamina, &CharacterStatsState::constitution, &CharacterStatsState::strength},
    {3, sample::item::DyeOfWit, &CharacterStatsState::intelligence, &CharacterStatsState::mentality},
};

// Writes the fields that the list and the details have in common; callers append their own to the
// returned writer.
WireWriter& Offer(WireWriter& w, const Symbol& symbol) {
  return w.D(symbol.id).D(symbol.dye).Q(DyesNeeded).Q(Price).D(1);
}

// The result points into the constant table, so it stays valid and can be stored and compared by
// address, as GiveDyes does.
const Symbol* FindSymbol(std::int32_t id) {
  const auto found = std::ranges::find(Symbols, id, &Symbol::id);
  return found == std::end(Symbols) ? nullptr : found;
}

class Henna final : public Feature {
 public:
  explicit Henna(World& world) : Feature(world) {
    world.OnBypass("henna", [](const Command& c) { TellOffers(c.player); });
    world.OnBypass("henna_list", [](const Command& c) { c.player.Tell(packets::Words(HennaOpcode::Installed, {})); });
    world.OnBypass("henna_gift", [this](const Command& c) { GiveDyes(c.player); });
    world.On(HennaRequest::DrawList, [](Request r) { TellOffers(r.player); });
    world.On(HennaRequest::DrawInfo, &Henna::TellDetails);
    world.On(HennaRequest::Draw, [this](Request r) { Draw(r); });
  }

 private:
  void Entered(Actor& player) override { TellInstalled(player); }

  // Gives enough dye for one symbol of each kind of which the player has none.
  void GiveDyes(Actor& player) {
    for (const Symbol& symbol : Symbols) {
      const bool wanted = Bag::Count(player, symbol.dye) == 0 && std::ranges::count(drawn[player.Id()], &symbol) == 0;
      if (wanted) world.Get<Bag>().Give(player, symbol.dye, DyesNeeded);
    }
    TellOffers(player);
  }

  // Lists the symbols whose dye the player carries.
  static void TellOffers(const Actor& player) {
    // A single dye is enough to be listed, though Draw asks for two.
    const auto carried = [&](const Symbol& symbol) { return Bag::Count(player, symbol.dye) > 0; };
    WireWriter w = packets::Begin(HennaOpcode::DrawList);
    w.Q(Bag::Count(player, Bag::Money)).D(HennaStore::SlotCount).D(int(std::ranges::count_if(Symbols, carried)));
    for (const Symbol& symbol : Symbols) {
      if (carried(symbol)) Offer(w, symbol).D(0);
    }
    player.Tell(w.Bytes());
  }

  static void TellDetails(Request r) {
    const Symbol* symbol = FindSymbol(r.fields.D());
    if (!symbol) return r.Refuse();
    WireWriter w = packets::Begin(HennaOpcode::DrawInfo);
    Offer(w, *symbol).Q(Bag::Count(r.player, Bag::Money));
    for (const Stat stat : Stats) {
      const int now = (r.player.body.characterStats.*stat).value_or(0);
      // Shows each attribute before and after: strength 40 becomes 41 under the first symbol.
      w.D(now).H(now + symbol->Change(stat));
    }
    for (int i = 0; i < UnusedStats; ++i) w.D(0).H(0);
    r.player.Tell(w.D(0).Bytes());
  }

  void TellInstalled(const Actor& player) {
    const std::vector<const Symbol*>& symbols = drawn[player.Id()];
    WireWriter w = packets::Begin(HennaOpcode::Installed);
    for (const Stat stat : Stats) {
      int bonus = 0;
      // Bonuses add up over the symbols and may cancel out: the first two together leave strength
      // and constitution at 0.
      for (const Symbol* symbol : symbols) bonus += symbol->Change(stat);
      w.H(bonus);
    }
    for (int i = 0; i < UnusedStats; ++i) w.H(0);
    w.D(int(symbols.size())).D(int(symbols.size()));
    for (const Symbol* symbol : symbols) w.D(symbol->id).D(1);
    player.Tell(w.D(0).D(0).D(0).Bytes());
  }

  void Draw(Request r) {
    const Symbol* symbol = FindSymbol(r.fields.D());
    std::vector<const Symbol*>& symbols = drawn[r.player.Id()];
    Bag& bag = world.Get<Bag>();
    // Each test has its own message. Payment comes last because Take already removes the money,
    // and a later refusal would leave the player without it.
    if (!symbol || Bag::Count(r.player, symbol->dye) < DyesNeeded)
      return r.player.Tell(packets::SystemMessage({MessageId::TattooRefused}));
    if (symbols.size() == HennaStore::SlotCount)
      return r.player.Tell(packets::SystemMessage({MessageId::NoRoomForTattoo}));
    if (!bag.Take(r.player, Bag::Money, Price))
      return r.player.Tell(packets::SystemMessage({MessageId::NotEnoughMoney}));
    // Cannot fall short, as the dye was counted above and only money has been taken since.
    bag.Take(r.player, symbol->dye, DyesNeeded);
    symbols.push_back(symbol);
    for (const Stat stat : Stats) {
      auto& value = r.player.body.characterStats.*stat;
      // An attribute without a value starts from 0.
      value = value.value_or(0) + symbol->Change(stat);
    }
    world.Show(r.player);
    TellInstalled(r.player);
  }

  std::map<std::int32_t, std::vector<const Symbol*>> drawn;  // by player
};

}  // namespace

void AddHenna(World& world) { world.Add<Henna>(); }

}  // namespace orvessa::sandbox
