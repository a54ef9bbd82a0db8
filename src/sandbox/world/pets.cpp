#include "runtime/numbers.h"
#include "sample_game/cast.h"
#include "sample_game/skills.h"
#include "sandbox/packets/combat_packets.h"
#include "sandbox/packets/pet_packets.h"
#include "sandbox/world/population.h"
#include "sandbox/world/world.h"

namespace orvessa::sandbox {
namespace {

constexpr int FollowAction = 21, AttackAction = 16, StopAction = 17, ReturnAction = 19, BiteAction = 1003;
constexpr int AtHeel = 45, LagsFrom = 90, LostFrom = 2500, BiteReach = 40;
constexpr int FullBelly = 1200, LevelExperience = 1000, FirstExperience = 400, ExperienceForAKill = 25;
constexpr double ReportSeconds = 0.5, SecondsAMouthful = 10;

// A player's wolf cub. It runs at his heel, and fights when it is told to. Command: "pet [0]".
class Pets final : public Feature {
 public:
  explicit Pets(World& world) : Feature(world) {
    world.OnCommand("pet", [this](const Command& c) { c.Number(0, 1) != 0 ? Call(c.player) : Dismiss(c.player); });
    world.OnAction(ReturnAction, [this](Request r) { Dismiss(r.player); });
    OnOrder(FollowAction, [&world](Pet& pet, Actor& body, Actor&) {
      pet.follows = !pet.follows;
      world.Stop(body);
    });
    OnOrder(StopAction, [&world](Pet&, Actor& body, Actor&) { world.Stop(body); });
    OnOrder(AttackAction, [this, &world](Pet&, Actor& body, Actor& owner) {
      if (const Actor* foe = FoeOf(owner)) world.Fight(body, *foe);
    });
    OnOrder(BiteAction, [this, &world](Pet&, Actor& body, Actor& owner) {
      if (Actor* foe = FoeOf(owner)) world.Approach(body, *foe, BiteReach, std::bind_front(&Pets::Bite, this));
    });
  }

  void Leaving(Actor& player) override { Dismiss(player); }

  void Died(Actor&, Actor* killer) override {
    for (auto& [ownerId, pet] : pets) {
      if (killer && killer->Id() == pet.id)
        pet.experience = std::min(pet.experience + ExperienceForAKill, LevelExperience);
    }
  }

  void Tick() override {
    if (world.Now() < reportAt) return;
    reportAt = world.Now() + ReportSeconds;
    for (auto& [ownerId, pet] : pets) {
      Actor &owner = *world.Find(ownerId), &body = *world.Find(pet.id);
      body.home = owner.body.position;
      if (pet.follows && !body.body.dead && body.foeId == 0 && !body.errand) KeepUp(body, owner);
      MainPetInfo now = InfoOf(pet, body);
      now.position = pet.told.position;  // its steps are told by themselves
      now.heading = pet.told.heading;
      if (std::exchange(pet.told, now) != now) owner.Tell(packets::PetStatus(InfoOf(pet, body)));
    }
  }

 private:
  struct Pet {
    std::int32_t id = 0;
    double fedAt = 0;
    int experience = FirstExperience;
    bool follows = true;
    MainPetInfo told{};
  };

  void OnOrder(int action, std::function<void(Pet&, Actor& body, Actor& owner)> obey) {
    world.OnAction(action, [this, obey](Request r) {
      const auto pet = pets.find(r.player.Id());
      Actor* body = pet == pets.end() ? nullptr : world.Find(pet->second.id);
      body && !body->body.dead ? obey(pet->second, *body, r.player) : r.Refuse();
    });
  }

  // Without one he is refused.
  Actor* FoeOf(const Actor& owner) {
    Actor* foe = world.Find(owner.targetId);
    if (foe && foe->body.attackable && !foe->body.dead) return foe;
    owner.Tell(packets::ActionFailed());
    return nullptr;
  }

  void Bite(Actor& body, Actor& foe) {
    world.Hurt(foe, sample::FindSkill(sample::skill::Bite)->Power(1), &body);
    if (!foe.body.dead) world.Fight(body, foe);
  }

  static WorldPosition Beside(const Actor& owner) {
    return {owner.body.position.x - AtHeel, owner.body.position.y, owner.body.position.z};
  }

  void KeepUp(Actor& body, const Actor& owner) {
    const double distance = HorizontalDistance(body.body.position, owner.body.position);
    if (distance > LostFrom) return world.Teleport(body, owner.body.position);
    if (distance > LagsFrom) world.Walk(body, Beside(owner));
  }

  void Call(Actor& owner) {
    Dismiss(owner);
    const auto [x, y, z] = Beside(owner);
    Actor cub = Npc(world.NewObjectId(), *sample::FindNpc(sample::npcs::Cub), {{x, y, z}});
    cub.body.running = true;
    cub.body.summonType = MainPetInfo::PetKind;
    cub.body.summonOwnerId = owner.Id();
    cub.body.heading = owner.body.heading;
    const Actor& body = world.Spawn(std::move(cub));
    Pet& pet = pets[owner.Id()] = {body.Id(), world.Now()};
    owner.Tell(packets::PetInfo(pet.told = InfoOf(pet, body)));
  }

  void Dismiss(const Actor& owner) {
    const auto pet = pets.extract(owner.Id());
    if (!pet) return;
    owner.Tell(packets::PetRemoved(pet.mapped().told));
    world.Remove(pet.mapped().id);
  }

  MainPetInfo InfoOf(const Pet& pet, const Actor& actor) const {
    const WorldEntity& body = actor.body;
    const auto whole = TruncateTo<std::int32_t>;
    return {.summonType = MainPetInfo::PetKind,
            .objectId = pet.id,
            .templateId = body.templateId,
            .position = body.position,
            .heading = body.heading,
            .name = body.name,
            .level = body.level,
            .experience = pet.experience,
            .nextLevelExperience = LevelExperience,
            .hp = whole(body.hp),
            .maxHp = whole(body.maxHp),
            .mp = whole(body.mp),
            .maxMp = whole(body.maxMp),
            .currentFed = std::max(0, FullBelly - whole((world.Now() - pet.fedAt) / SecondsAMouthful)),
            .maximumFed = FullBelly,
            .physicalAttackSpeed = body.physicalAttackSpeed,
            .magicAttackSpeed = body.magicAttackSpeed,
            .runSpeed = whole(body.runSpeed),
            .walkSpeed = whole(body.walkSpeed)};
  }

  std::map<std::int32_t, Pet> pets;  // by owner
  double reportAt = 0;
};

}  // namespace

void AddPets(World& world) { world.Add<Pets>(); }

}  // namespace orvessa::sandbox
