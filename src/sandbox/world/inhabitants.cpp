#include "sandbox/packets/message_packets.h"
#include "sandbox/world/world.h"

namespace orvessa::sandbox {
namespace {

using Role = Actor::Role;

constexpr int StrollRadius = 200;
constexpr int ShortestRestSeconds = 3, RestSpreadSeconds = 5;
constexpr int TalkOdds = 3, HuntOdds = 2;  // one in so many

constexpr const char* SmallTalk[] = {
    "Вечер добрый! Паром сегодня будет?",
    "Говорят, у маяка опять видели волков.",
    "Куплю верёвку и фонарь, недорого.",
    "К ночи будет туман, держитесь ближе к огням.",
    "Кто со мной на крабов?",
};

// They do what comes to their minds.
class Inhabitants final : public Feature {
 public:
  using Feature::Feature;

  void Populate() override {
    for (int number = 0; number < world.inhabitants; ++number) world.Spawn(Inhabitant(number));
  }

  void Tick() override {
    for (auto& [id, actor] : world.Actors()) {
      if (actor.role == Role::Player || actor.foeId != 0 || world.Now() < actor.busyUntil) continue;
      actor.body.dead ? world.Revive(actor) : Idle(actor);
    }
  }

 private:
  void Idle(Actor& actor) {
    if (actor.role == Role::Guard && world.Roll(HuntOdds) == 0) {
      if (const Actor* beast = NearestFreeBeast(actor)) return world.Fight(actor, *beast);
    }
    actor.busyUntil = world.Now() + ShortestRestSeconds + world.Roll(RestSpreadSeconds);
    if (actor.role == Role::Townsman && world.Roll(TalkOdds) == 0) {
      return world.TellAll(packets::Chat({.objectId = actor.Id(),
                                          .name = actor.body.name,
                                          .text = SmallTalk[world.Roll(std::size(SmallTalk))],
                                          .playerSpeaker = true}));
    }
    const auto near = [this](int middle) { return middle + world.Roll(2 * StrollRadius) - StrollRadius; };
    world.Walk(actor, {near(actor.home.x), near(actor.home.y), actor.home.z});
  }

  const Actor* NearestFreeBeast(const Actor& guard) const {
    const auto distance = [&guard](const Actor& other) {
      return SquaredDistance(guard.body.position, other.body.position);
    };
    const Actor* nearest = nullptr;
    for (const auto& [id, actor] : world.Actors()) {
      if (actor.role != Role::Beast || actor.body.dead || actor.foeId != 0) continue;
      if (!nearest || distance(actor) < distance(*nearest)) nearest = &actor;
    }
    return nearest;
  }
};

}  // namespace

void AddInhabitants(World& world) { world.Add<Inhabitants>(); }

}  // namespace orvessa::sandbox
