/*
 * Moves players to a destination after a short cast, and keeps their favorite destinations.
 * Requests from the client's own list and links on the keeper's page both end in Depart, which
 * checks the player, announces the cast and starts a timer. The timer takes the money and
 * teleports him, unless the cast has been replaced or broken off meanwhile. PriceOf serves both
 * the page and the departure, so the price shown follows the same rule as the price taken.
 */
#include <algorithm>

#include "runtime/text.h"
#include "sample_game/journeys.h"
#include "sandbox/inventory/bag.h"
#include "sandbox/packets/combat_packets.h"
#include "sandbox/packets/journey_packets.h"
#include "sandbox/packets/message_packets.h"
#include "sandbox/packets/spoken.h"
#include "sandbox/world/postures.h"
#include "state/teleports/teleport_requests.h"

namespace orvessa::sandbox {
namespace {

// Used for the timer here and, as 1500 milliseconds, for the cast that clients are told of, so
// both last equally long.
constexpr double CastSeconds = 1.5;
constexpr int NoReuseGroup = -1;
constexpr double Here = 500;  // a player this close to a place is already there

WorldPosition Of(sample::Point at) { return {at.x, at.y, at.z}; }

// Teleports players to a destination from the client's list, or from the keeper's own.
class Ways final : public Feature {
 public:
  explicit Ways(World& world) : Feature(world) {
    world.On(TeleportRequest::Teleport, [this](Request r) { Depart(r.player, r.fields.D()); });
    world.On(TeleportRequest::Favorites,
             [this](Request r) { r.player.Tell(packets::TeleportFavorites(favorites[r.player.Id()])); });
    world.On(TeleportRequest::Favorite, [this](Request r) {
      const bool on = r.fields.C() != 0;
      const std::int32_t id = r.fields.D();
      std::vector<std::int32_t>& own = favorites[r.player.Id()];
      // Erasing first keeps each id in the list once. Adding a favorite again moves it to the end.
      std::erase(own, id);
      if (on) own.push_back(id);
    });
    world.OnBypass("teleports", [this](const Command& c) { List(c.player); });
    world.OnBypass("depart", [this](const Command& c) { Depart(c.player, c.Number(0)); });
  }

 private:
  static std::int64_t PriceOf(const Actor& player, const sample::Destination& place) {
    return player.body.level <= sample::FreeTeleportLevel ? 0 : place.price;
  }

  // Offers towns only, and leaves out those within 500 units, where the player already stands.
  // Depart has no such limits.
  void List(const Actor& player) const {
    std::string links;
    for (const sample::DestinationGroup& group : sample::DestinationGroups())
      for (const sample::Destination& place : group.places)
        if (place.town && HorizontalDistance(player.body.position, Of(place.at)) > Here)
          links += Concat("<a action=\"bypass -h depart ", place.id, "\" icon=\"teleport\">",
                          packets::Spoken(place.name.ru), " — ", packets::Ostra(PriceOf(player, place)), "</a>");
    player.Tell(packets::NpcPage(player.targetId,
                                 Concat("<html><body><p>Закрой глаза и думай о дороге. Остальное сделаю я.</p>", links,
                                        "<a action=\"bypass -h npc_page\" icon=return>Назад</a></body></html>")));
  }

  void Depart(Actor& player, int destination) {
    const sample::Destination* place = sample::FindDestination(destination);
    // A cast still running also refuses a new one, so a second click does not start a second
    // journey.
    const bool free = IsAtPeace(player) && !player.body.dead && !player.watches && world.Now() >= player.castingUntil;
    const std::int64_t price = place ? PriceOf(player, *place) : 0;
    // An early refusal, before anyone sees a cast. The payment itself is tried again later, as the
    // money may be gone by then.
    if (!place || !free || Bag::Count(player, Bag::Money) < price) return player.Tell(packets::ActionFailed());
    if (player.body.moving) world.Stop(player);
    // The end time also identifies this cast for the timer below, so it must be set before the
    // timer captures it.
    player.castingUntil = world.Now() + CastSeconds;
    const WorldPosition here = player.body.position;
    world.TellAll(packets::SkillUse({player.Id(), player.Id(), TeleportRequests::CastSkillId, 1,
                                     int(CastSeconds * 1000), NoReuseGroup, 0, here, here}));
    // He pays when he leaves: the cast may be interrupted before, or the connection lost.
    world.After(CastSeconds, player, [this, place, price, until = player.castingUntil](Actor& traveller) {
      // A cast begun at 10.0 ends at 11.5. If castingUntil holds another value when the timer
      // fires, this journey is no longer the current one, and he neither pays nor moves.
      if (traveller.castingUntil != until) return;
      // A free journey skips the Bag. If Take fails, he stays where he is.
      if (price == 0 || world.Get<Bag>().Take(traveller, Bag::Money, price)) world.Teleport(traveller, Of(place->at));
    });
  }

  std::map<std::int32_t, std::vector<std::int32_t>> favorites;  // by player
};

}  // namespace

void AddWays(World& world) { world.Add<Ways>(); }

}  // namespace orvessa::sandbox
