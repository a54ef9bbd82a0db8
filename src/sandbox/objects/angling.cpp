// Fishing from the ends of the piers. With a rod in his hand the player casts again and again, as long as his bait
// lasts.
#include <set>

#include "sample_game/footing.h"
#include "sample_game/items.h"
#include "sample_game/places.h"
#include "sample_game/terrain.h"
#include "sandbox/inventory/bag.h"
#include "sandbox/packets/message_packets.h"
#include "sandbox/packets/movement_packets.h"
#include "sandbox/packets/object_packets.h"
#include "sandbox/world/postures.h"
#include "sandbox/world/world.h"

namespace orvessa::sandbox {
namespace {

using enum FishingOutcome;

constexpr std::array Spots{sample::places::PierHead, sample::places::IslePierHead};
// A heading of 32768 is half of a full turn of 65536. FishHp divides evenly by Pulls, so the
// health shown falls 60, 30, 0.
constexpr int SpotRadius = 150, CastLength = 230, Westwards = 32768, FishHp = 90, Pulls = 3, LostEvery = 3;
constexpr double CheckSeconds = 2, BiteSeconds = 3, PullSeconds = 1.2, RestSeconds = 2.5;

class Angling final : public Feature {
 public:
  explicit Angling(World& world) : Feature(world) {
    world.On(FishingRequests::AutoFishOpcode, [this, &world](Request r) {
      if (!StandUp(world, r.player)) return r.Refuse();
      // The entry must exist before Cast, which takes the place from it. Making it anew also sets
      // the count of casts back to 0.
      anglers[r.player.Id()] = {r.player.body.position};
      if (r.fields.C() == 0 || !Cast(r.player)) Stop(r.player.Id());
    });
  }

  void Leaving(Actor& player) override {
    anglers.erase(player.Id());
    offered.erase(player.Id());
  }

  // The loop runs over the world's actors and not over `anglers`, so Stop may erase an entry on
  // the way. Offers are made only every CheckSeconds and repeated while the player stays, but are
  // withdrawn on the first tick that finds him off the spot.
  void Tick() override {
    const bool checks = world.Now() >= nextCheck;
    if (checks) nextCheck = world.Now() + CheckSeconds;
    for (auto& [id, actor] : world.Actors()) {
      if (const auto angler = anglers.find(id); angler != anglers.end()) {
        // The position must equal the stored one exactly, so being moved without walking also ends
        // the fishing.
        if (actor.body.moving || actor.body.dead || actor.body.position != angler->second.place)
          Stop(id);
        else if (world.Now() >= angler->second.next)
          GoOn(actor, angler->second);
      } else if (checks && actor.tell && AtSpot(actor)) {
        offered.insert(id);
        actor.Tell(packets::FishingWater(true));
      } else if (offered.contains(id) && !AtSpot(actor)) {
        offered.erase(id);
        actor.Tell(packets::FishingWater(false));
      }
    }
  }

 private:
  struct Angler {
    WorldPosition place;
    double next = 0;
    // `step` starts again with each cast, while `casts` runs on until the player stops and decides
    // which fish get away.
    int step = 0, casts = 0;
  };

  // True on the pier itself, but not in the water beside it or on a deck.
  static bool AtSpot(const Actor& actor) {
    const WorldPosition at = actor.body.position;
    return std::abs(sample::FloorZ(at.x, at.y, at.z) - at.z) <= 1 &&
           std::ranges::any_of(Spots, [&](sample::Point spot) {
             return SquaredDistance(at, {spot.x, spot.y, spot.z}) <= SpotRadius * SpotRadius;
           });
  }

  // Casts the line to the west, away from the ferry.
  bool Cast(Actor& player) {
    const bool hasRod = std::ranges::any_of(player.items, [](const InventoryItem& item) {
      return item.equipped && item.itemId == sample::item::FishingRod;
    });
    if (!AtSpot(player)) {
      player.Tell(packets::ScreenText({.text = "Клюёт только у самого конца пирса"}));
      return false;
    }
    // Taking the bait comes last in the condition, so none is used up when the player moves or has
    // no rod.
    if (player.body.moving || !hasRod || !world.Get<Bag>().Take(player, sample::item::Bait)) {
      player.Tell(packets::ScreenText({.text = "Нужны удочка в руке и наживка в сумке"}));
      return false;
    }
    Angler& angler = anglers[player.Id()];
    // The place is kept, the step returns to 0 and the cast is counted. This also replaces the
    // time that GoOn has just set.
    angler = {angler.place, world.Now() + BiteSeconds, 0, angler.casts + 1};
    world.TellAll(packets::StopMove(player.Id(), angler.place, player.body.heading = Westwards));
    world.TellAll(packets::LineCast(player.Id(), {angler.place.x - CastLength, angler.place.y, sample::Sea.maxZ + 1}));
    return true;
  }

  // Next step: the fish bites, is pulled in, and the line is cast again.
  void GoOn(Actor& player, Angler& angler) {
    // Measured from the cast, the bite comes at 3 s, the pulls at 4.2, 5.4 and 6.6, the end at 7.8
    // and the next cast at 10.3, each on the first tick after that.
    const int step = angler.step++, id = player.Id();
    angler.next = world.Now() + (step <= Pulls ? PullSeconds : RestSeconds);
    if (step == 0) {
      world.TellAll(packets::FishBites(id, Pulls + 1, FishHp));
    } else if (step <= Pulls) {
      // Steps 1, 2 and 3 send 3, 2 and 1 pulls left with 60, 30 and 0 health.
      world.TellAll(packets::FishFight(id, Pulls + 1 - step, FishHp - FishHp * step / Pulls,
                                       step % 2 ? FishingMotion::Pump : FishingMotion::Reel));
    } else if (step == Pulls + 1) {
      // Casts 1 and 2 bring a fish and cast 3 loses it, then 4 and 5 bring one and 6 loses it.
      const bool caught = angler.casts % LostEvery != 0;
      world.TellAll(packets::FishingEnd(id, caught ? Caught : Lost));
      if (caught) world.Get<Bag>().Give(player, sample::item::Herring);
      player.Tell(packets::ScreenText(
          {.small = true, .timeMilliseconds = 3000, .text = caught ? "Улов: сельдь" : "Рыба сорвалась"}));
    } else if (!Cast(player)) {
      // This destroys the entry that `angler` refers to, so nothing may use it afterwards.
      Stop(id);
    }
  }

  void Stop(std::int32_t id) {
    anglers.erase(id);
    world.TellAll(packets::FishingEnd(id, Stopped));
  }

  std::map<std::int32_t, Angler> anglers;
  std::set<std::int32_t> offered;  // players who have been told that they can fish where they stand
  double nextCheck = 0;
};

}  // namespace

void AddAngling(World& world) { world.Add<Angling>(); }

}  // namespace orvessa::sandbox
