/*
 * Lets an input script wait for counts of things in the world or for an item in the bag, and tap
 * an item on the ground. The arguments are parsed once, when a command runs, while its condition
 * reads the live state at each poll and so notices later changes. The target finder is wrapped, so
 * the one it falls back on must be set before these commands are added.
 */
#include "app/thing_commands.h"

#include "app/control_commands.h"
#include "client/client_features.h"
#include "objects/doors/server_door_visual.h"
#include "objects/object_features.h"
#include "settings/interface/interface_settings.h"

namespace orvessa {
namespace {

// Throws on a word that does not parse, so a typing error ends the command instead of starting a
// wait.
int Number(std::string_view word) {
  const std::optional<int> number = ParseDigits<int>(word);
  if (!number) throw FormatError("A number is expected");
  return *number;
}

std::ptrdiff_t CountOf(ClientFeatures& f, std::string_view what) {
  const ObjectFeatures& objects = *f.objects;
  const WorldState& world = f.client.stores.world;
  const auto doors = [&](auto test) {
    return std::ranges::count_if(f.actors.visible, [&](const auto& shown) {
      const auto* door = shown.second.avatar->template Find<ServerDoorVisual>();
      // Avatars without a door visual and doors that are not ready are left out: with three doors,
      // one of them not ready, "doors" gives 2.
      return door && door->Ready() && test(*door);
    });
  };
  if (what == "doors") return doors([](const ServerDoorVisual&) { return true; });
  if (what == "shut") return doors([](const ServerDoorVisual& door) { return door.Opening() < 1; });
  if (what == "ships") {
    return std::ranges::count_if(world.Vehicles(), [&](const auto& ship) {
      // A ship without a visual is not counted; the first test guards the second call.
      return objects.ships.Visual(ship.first) && objects.ships.Visual(ship.first)->NativeShip();
    });
  }
  if (what == "passengers")
    return std::ranges::count_if(world.Entities(),
                                 [](const auto& actor) { return actor.second->passenger.has_value(); });
  if (what == "drops") return std::ssize(world.lifecycle.Drops());
  if (what == "statues") return objects.groundItems.models.StatueCount();
  if (what == "walls") return objects.zoneWalls.Count();
  if (what == "lines") return objects.fishing.LinesDrawn();
  // The truth value becomes a count of 1 or 0.
  if (what == "films") return objects.cinema.Playback() && objects.cinema.Playback()->ShowsPicture();
  throw FormatError(Concat("'", what, "' cannot be counted"));
}

// Returns the place of the first item on the ground, wherever that is, for "tap ^drop".
std::optional<Vec2> PlaceOfDrop(ClientFeatures& f) {
  const auto& drops = f.client.stores.world.lifecycle.Drops();
  // This is the first in the container's order, which need not be the nearest.
  if (drops.size() == 0) return {};
  return PlaceOfGround(f, Concat(drops.begin()->second.position.x, ",", drops.begin()->second.position.y));
}

}  // namespace

void AddThingCommands(InputScript& script, ClientFeatures& f) {
  // `other` is copied before the assignment, so the new finder calls the previous one and not
  // itself.
  script.findTarget = [&f, other = script.findTarget](std::string_view what) {
    return what == "^drop" ? PlaceOfDrop(f) : other(what);
  };
  script.AddCommand("things", [&](std::string_view line) {
    const std::vector<std::string_view> words = Split(line, ' ');
    // For "doors 2" the first word is the kind and the last the count. With "doors" alone both are
    // the same word, and Number throws.
    script.WaitUntil(std::string(line), [&f, what = std::string(words.front()), count = Number(words.back())] {
      return CountOf(f, what) == count;
    });
  });
  script.AddCommand("owns", [&](std::string_view item) {
    script.WaitUntil("the item", [&f, id = Number(item)] {
      return std::ranges::any_of(*f.client.stores.inventorySkills.Items(),
                                 [&](const auto& held) { return held.second->itemId == id; });
    });
  });
  script.AddCommand("drop-models",
                    [](std::string_view on) { InterfaceSettings::groundItemModels.Set(Number(on) != 0); });
}

}  // namespace orvessa
