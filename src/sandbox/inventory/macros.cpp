/*
 * Stores macros by player and sends them to the client. Make adds or replaces one, Delete removes
 * it together with its shortcuts, and Entered sends the whole list. A macro's id is the key in the
 * player's map, and 0 in a request asks for a new macro.
 */
#include <ranges>

#include "sandbox/inventory/shortcut_bars.h"
#include "sandbox/packets/inventory_packets.h"
#include "sandbox/world/world.h"
#include "state/inventory/inventory_opcodes.h"

namespace orvessa::sandbox {
namespace {

constexpr int LongestText = GameMacro::MaximumTextLength;

// Keeps the players' macros. Their clients run them.
class Macros final : public Feature {
 public:
  explicit Macros(World& world) : Feature(world) {
    world.On(InventoryRequestOpcode::MakeMacro, [this](Request r) { Make(r); });
    world.On(InventoryRequestOpcode::DeleteMacro, [this](Request r) { Delete(r); });
  }

 private:
  static GameMacro Read(WireReader& fields) {
    GameMacro macro{.id = fields.D()};
    for (std::string* text : {&macro.name, &macro.description, &macro.acronym}) *text = fields.S(LongestText);
    macro.icon = fields.D();
    // The cast keeps a byte between 0 and 255, so a command count above 127 does not turn
    // negative.
    const auto byte = [&fields] { return std::uint8_t(fields.C()); };
    // The braces guarantee that the fields are read from left to right, in the order of the
    // packet.
    for (int left = byte(); left > 0; --left)
      macro.commands.push_back({byte(), byte(), fields.D(), byte(), fields.S(LongestText)});
    return macro;
  }

  void Entered(Actor& player) override {
    const auto own = std::views::values(macros[player.Id()]);
    for (const Bytes& packet : packets::MacroSnapshot({own.begin(), own.end()})) player.Tell(packet);
  }

  void Make(Request r) {
    auto& own = macros[r.player.Id()];
    GameMacro macro = Read(r.fields);
    const bool isNew = macro.id == 0;
    // The limit holds for new macros only; a change needs an id that the player already has.
    if (isNew ? own.size() >= GameMacro::MaximumMacros : !own.contains(macro.id)) return r.Refuse();
    // The counter is shared by all players, so no two new macros get the same id.
    if (isNew) macro.id = nextId++;
    r.player.Tell(packets::MacroSaved(own[macro.id] = macro, isNew ? MacroList::Added : MacroList::Modified));
  }

  void Delete(Request r) {
    const std::int32_t id = r.fields.D();
    if (macros[r.player.Id()].erase(id) == 0) return r.Refuse();
    // Otherwise shortcuts would remain that name a deleted macro.
    world.Get<ShortcutBars>().RemoveAll(r.player, ShortcutKind::Macro, id);
    r.player.Tell(packets::MacroDeleted(id));
  }

  std::map<std::int32_t, std::map<std::int32_t, GameMacro>> macros;  // by player and id
  std::int32_t nextId = 1000;
};

}  // namespace

void AddMacros(World& world) { world.Add<Macros>(); }

}  // namespace orvessa::sandbox
