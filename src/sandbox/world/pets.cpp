/*
 * Gives a player a cub that follows him, obeys his orders, eats and carries items. A Pet entry
 * exists only while the cub is out, whereas Belongings hold its name, experience and items between
 * calls. OnItem and OnOrder wrap the handlers and refuse requests from a player without a cub, so
 * the handlers can look it up unchecked. InfoOf computes the state shown to the owner; TellAnew
 * sends it whole after a change, and Tick sends a status when something else in it has altered.
 */
#include <algorithm>

#include "runtime/numbers.h"
#include "sample_game/cast.h"
#include "sample_game/items.h"
#include "sample_game/skills.h"
#include "sandbox/inventory/bag.h"
#include "sandbox/packets/combat_packets.h"
#include "sandbox/packets/message_packets.h"
#include "sandbox/packets/pet_packets.h"
#include "sandbox/world/population.h"
#include "sandbox/world/world.h"
#include "state/pets/pet_opcodes.h"

namespace orvessa::sandbox {
namespace {

constexpr int FollowAction = 21, AttackAction = 16, StopAction = 17, ReturnAction = 19, BiteAction = 1003,
              GoToTargetAction = 54;
// The cub walks to 45 from its owner but sets out only beyond 90, so his small steps do not make
// it fidget.
constexpr int AtHeel = 45, LagsFrom = 90, LostFrom = 2500, BiteReach = 40;
// The belly loses one unit in SecondsAMouthful: 1200 units last 12000 seconds, and a meal of 250
// makes up for 2500.
constexpr int FullBelly = 1200, HungerAtFirst = 400, Meal = 250, Load = 4000, LevelExperience = 1000,
              FirstExperience = 400, ExperienceForAKill = 25;
constexpr double ReportSeconds = 0.5, SecondsAMouthful = 10;
constexpr int Food[] = {sample::item::Herring, sample::item::Bread};

// A player's wolf cub. It follows him, fights on command, and carries items. Command: "pet [0]".
class Pets final : public Feature {
 public:
  explicit Pets(World& world) : Feature(world) {
    // Without a number the command calls the cub; "pet 0" dismisses it.
    world.OnCommand("pet", [this](const Command& c) { c.Number(0, 1) != 0 ? Call(c.player) : Dismiss(c.player); });
    world.OnBypass("pets", [this](const Command& c) {
      if (!pets.contains(c.player.Id())) Call(c.player);
      // The lookup cannot fail, because Call has just added the entry if there was none.
      c.player.Tell(packets::PetShow(pets.at(c.player.Id()).told));
    });
    world.OnAction(ReturnAction, [this](Request r) { Dismiss(r.player); });
    OnItem(PetRequestOpcode::GivePetItem, &Pets::TakeFromOwner);
    OnItem(PetRequestOpcode::TakePetItem, &Pets::GiveToOwner);
    OnItem(PetRequestOpcode::UsePetItem, &Pets::UseThing);
    world.On(PetRequestOpcode::NamePet, [this](Request r) {
      Belongings& own = belongings[r.player.Id()];
      // A name is given once: it stays in the belongings, so a cub called again still has it and
      // cannot be renamed.
      if (!pets.contains(r.player.Id()) || !own.name.empty()) return r.Refuse();
      own.name = r.fields.S(16);
      Actor& body = *this->world.Find(pets.at(r.player.Id()).id);
      body.body.name = own.name;
      this->world.Show(body);
      TellAnew(r.player);
    });
    // Stops the cub either way. If it follows again, the next report in Tick sets it walking.
    OnOrder(FollowAction, [&world](Pet& pet, Actor& body, Actor&) {
      pet.follows = !pet.follows;
      world.Stop(body);
    });
    // Leaves `follows` as it is, so a following cub that lags behind its owner is soon walking
    // again.
    OnOrder(StopAction, [&world](Pet&, Actor& body, Actor&) { world.Stop(body); });
    OnOrder(GoToTargetAction, [&world](Pet& pet, Actor& body, Actor& owner) {
      const Actor* target = world.Find(owner.targetId);
      if (!target) return owner.Tell(packets::ActionFailed());
      // Otherwise KeepUp would call the cub back from its way.
      pet.follows = false;
      world.Walk(body, target->body.position);
    });
    OnOrder(AttackAction, [this, &world](Pet&, Actor& body, Actor& owner) {
      // Nothing to answer when there is no foe: FoeOf has already told the owner.
      if (const Actor* foe = FoeOf(owner)) world.Fight(body, *foe);
    });
    OnOrder(BiteAction, [this, &world](Pet&, Actor& body, Actor& owner) {
      // The bite waits until the cub has come near; Approach gets Bite as the action to run then.
      if (Actor* foe = FoeOf(owner)) world.Approach(body, *foe, BiteReach, std::bind_front(&Pets::Bite, this));
    });
  }

  void Leaving(Actor& player) override { Dismiss(player); }

  void Died(Actor&, Actor* killer) override {
    for (auto& [ownerId, pet] : pets) {
      // The total stops at 1000, which from the initial 400 takes 24 kills. The owner learns of it
      // with the next report.
      if (killer && killer->Id() == pet.id)
        belongings[ownerId].experience = std::min(belongings[ownerId].experience + ExperienceForAKill, LevelExperience);
    }
  }

  void Tick() override {
    if (world.Now() < reportAt) return;
    reportAt = world.Now() + ReportSeconds;
    for (auto& [ownerId, pet] : pets) {
      // Both lookups are dereferenced, so an entry must not outlive its owner or its cub. Leaving
      // and Dismiss remove it for that reason.
      Actor &owner = *world.Find(ownerId), &body = *world.Find(pet.id);
      // Fighting measures the longest chase from an actor's home; moving it along ties the cub to
      // its owner instead of the place where it appeared.
      body.home = owner.body.position;
      // A fight or an errand, such as the approach to a bite, must not be broken off by following.
      if (pet.follows && !body.body.dead && body.foeId == 0 && !body.errand) KeepUp(body, owner);
      PetInfo now = InfoOf(pet, body);
      // Copying the old place and heading into the new state hides them from the comparison below.
      // The packet itself is built afresh and carries the current ones.
      now.position = pet.told.position;  // its movements are sent separately
      now.heading = pet.told.heading;
      if (std::exchange(pet.told, now) != now) owner.Tell(packets::PetStatus(InfoOf(pet, body)));
    }
  }

 private:
  struct Pet {
    std::int32_t id = 0;
    // The moment at which the belly would have been full, not the last meal. Hunger follows from
    // the time since then, so nothing has to be counted down.
    double fedAt = 0;
    bool follows = true;
    // The state last stored for the owner, against which Tick looks for changes.
    PetInfo told{};
  };

  // What is kept while the pet is dismissed.
  struct Belongings {
    std::string name;
    int experience = FirstExperience;
    std::vector<InventoryItem> items;
  };

  void OnItem(int opcode, void (Pets::*handle)(Request, Belongings&)) {
    world.On(opcode, [this, handle](Request r) {
      pets.contains(r.player.Id()) ? (this->*handle)(r, belongings[r.player.Id()]) : r.Refuse();
    });
  }

  void TakeFromOwner(Request r, Belongings& own) {
    const std::int32_t objectId = r.fields.D();
    const std::int64_t count = r.fields.Q();
    auto given = world.Get<Bag>().TakeFrom(r.player, objectId, count);
    if (!given) return r.Refuse();
    // Only items without a body part are merged by their kind; each piece of gear gets an entry of
    // its own.
    const bool stacks = given->bodyPart == 0;
    auto stack = stacks ? std::ranges::find(own.items, given->itemId, &InventoryItem::itemId) : own.items.end();
    const bool fresh = stack == own.items.end();
    if (fresh) {
      given->objectId = world.NewObjectId();
      // Inserting may move the vector's storage, so the iterator is taken anew; the packet below
      // reads through it.
      stack = own.items.insert(stack, *given);
    } else {
      stack->count += count;
    }
    r.player.Tell(packets::PetInventoryUpdate({{fresh ? ItemChange::Added : ItemChange::Modified, *stack}}));
    TellAnew(r.player);
  }

  // Takes items from the pet, and returns them. Refuses the owner's request, and returns nothing, when it has fewer.
  std::optional<InventoryItem> Spend(Request r, Belongings& own, std::int32_t objectId, std::int64_t count) {
    const auto item = std::ranges::find(own.items, objectId, &InventoryItem::objectId);
    // The count comes from the client, so zero, negative numbers and more than the pet has are
    // turned down.
    if (item == own.items.end() || count < 1 || count > item->count) {
      r.Refuse();
      return std::nullopt;
    }
    InventoryItem taken = *item;
    taken.count = count;
    item->count -= count;
    const bool none = item->count == 0;
    // Sent before the erase, which would invalidate `item`. The copy in `taken` outlives it.
    r.player.Tell(packets::PetInventoryUpdate({{none ? ItemChange::Removed : ItemChange::Modified, *item}}));
    if (none) own.items.erase(item);
    return taken;
  }

  void GiveToOwner(Request r, Belongings& own) {
    const std::int32_t objectId = r.fields.D();
    const std::int64_t count = r.fields.Q();
    if (const auto item = Spend(r, own, objectId, count)) world.Get<Bag>().Receive(r.player, *item);
    TellAnew(r.player);
  }

  // The pet eats the item, or puts a collar on or off.
  void UseThing(Request r, Belongings& own) {
    const auto item = std::ranges::find(own.items, r.fields.D(), &InventoryItem::objectId);
    if (item == own.items.end()) return r.Refuse();
    Pet& pet = pets.at(r.player.Id());
    const sample::Item* known = sample::FindItem(item->itemId);
    if (known && known->slot == sample::Slot::Neck) {
      item->equipped = !item->equipped;
      r.player.Tell(packets::PetInventoryUpdate({{ItemChange::Modified, *item}}));
    } else if (std::ranges::count(Food, item->itemId) > 0) {
      // Whole units are compared, so for the first 10 seconds after being full the cub still
      // refuses food.
      if (InfoOf(pet, *world.Find(pet.id)).currentFed == FullBelly) {
        r.player.Tell(packets::ScreenText({.text = "Питомец сыт"}));
        return r.Refuse();
      }
      // Moves the full moment forward by 2500 seconds but never past now: a hunger of 400 falls to
      // 150, and one of 100 to 0, with the rest of the meal lost.
      pet.fedAt = std::min(world.Now(), pet.fedAt + Meal * SecondsAMouthful);
      Spend(r, own, item->objectId, 1);
    } else {
      return r.Refuse();
    }
    TellAnew(r.player);
  }

  void TellAnew(const Actor& owner) {
    Pet& pet = pets.at(owner.Id());
    // Storing the state as it is sent keeps Tick from reporting the same change again.
    owner.Tell(packets::PetInfo(pet.told = InfoOf(pet, *world.Find(pet.id))));
  }

  void OnOrder(int action, std::function<void(Pet&, Actor& body, Actor& owner)> obey) {
    world.OnAction(action, [this, obey](Request r) {
      const auto pet = pets.find(r.player.Id());
      Actor* body = pet == pets.end() ? nullptr : world.Find(pet->second.id);
      // A dead cub takes no orders, though its items can still be handled through OnItem.
      body && !body->body.dead ? obey(pet->second, *body, r.player) : r.Refuse();
    });
  }

  // Returns the foe that the owner has selected. Refuses the command when there is none.
  Actor* FoeOf(const Actor& owner) {
    Actor* foe = world.Find(owner.targetId);
    if (foe && foe->body.attackable && !foe->body.dead) return foe;
    owner.Tell(packets::ActionFailed());
    return nullptr;
  }

  void Bite(Actor& body, Actor& foe) {
    world.Hurt(foe, sample::FindSkill(sample::skill::Bite)->Power(1), &body);
    // The bite may have killed the foe; otherwise the cub goes on with ordinary attacks.
    if (!foe.body.dead) world.Fight(body, foe);
  }

  static WorldPosition Beside(const Actor& owner) {
    // The place is on the same side of the owner whichever way he faces.
    return {owner.body.position.x - AtHeel, owner.body.position.y, owner.body.position.z};
  }

  void KeepUp(Actor& body, const Actor& owner) {
    const double distance = HorizontalDistance(body.body.position, owner.body.position);
    // Up to 90 nothing happens, up to 2500 the cub walks, and beyond that it appears at the
    // owner's own position.
    if (distance > LostFrom) return world.Teleport(body, owner.body.position);
    if (distance > LagsFrom) world.Walk(body, Beside(owner));
  }

  void Call(Actor& owner) {
    // Keeps a player to one cub: a second call replaces the first.
    Dismiss(owner);
    const auto [x, y, z] = Beside(owner);
    Actor cub = Npc(world.NewObjectId(), *sample::FindNpc(sample::npcs::Cub), {{x, y, z}});
    cub.body.running = true;
    cub.body.summonType = PetInfo::PetKind;
    cub.body.summonOwnerId = owner.Id();
    cub.body.heading = owner.body.heading;
    // This lookup also creates the belongings on the first call, and InfoOf, which uses `at`,
    // depends on them.
    if (const std::string& given = belongings[owner.Id()].name; !given.empty()) cub.body.name = given;
    const Actor& body = world.Spawn(std::move(cub));
    // Each call starts 4000 seconds after the full moment, so the cub arrives with 1200 - 400 =
    // 800, whatever it had when dismissed.
    pets[owner.Id()] = {body.Id(), world.Now() - HungerAtFirst * SecondsAMouthful};
    TellAnew(owner);
    owner.Tell(packets::PetItemList(belongings[owner.Id()].items));
  }

  void Dismiss(const Actor& owner) {
    // Taking the entry out first means that no later lookup finds a cub without a body, while its
    // last state remains at hand for the packet.
    const auto pet = pets.extract(owner.Id());
    if (!pet) return;
    owner.Tell(packets::PetRemoved(pet.mapped().told));
    world.Remove(pet.mapped().id);
  }

  PetInfo InfoOf(const Pet& pet, const Actor& actor) const {
    const WorldEntity& body = actor.body;
    const auto whole = TruncateTo<std::int32_t>;
    int armour = 0, load = 0;
    const Belongings& own = belongings.at(body.summonOwnerId);
    for (const InventoryItem& item : own.items) {
      const sample::Item* known = sample::FindItem(item.itemId);
      // The magic defence of what is worn raises both defences below: at level 5 a collar of 10
      // gives 45 + 10 physical and 34 + 10 magic.
      armour += item.equipped && known ? known->magicDefence : 0;
      load += known ? whole(double(item.count) * known->weight) : 0;
    }
    return {.summonType = PetInfo::PetKind,
            .objectId = pet.id,
            .templateId = body.templateId,
            .position = body.position,
            .heading = body.heading,
            .name = own.name,
            .level = body.level,
            .experience = own.experience,
            .nextLevelExperience = LevelExperience,
            .hp = whole(body.hp),
            .maxHp = whole(body.maxHp),
            .mp = whole(body.mp),
            .maxMp = whole(body.maxMp),
            .currentFed = std::max(0, FullBelly - whole((world.Now() - pet.fedAt) / SecondsAMouthful)),
            .maximumFed = FullBelly,
            .currentLoad = std::min(load, Load),
            .maximumLoad = Load,
            .physicalAttack = 12 + 4 * body.level,
            .physicalDefense = 30 + 3 * body.level + armour,
            .magicAttack = 8 + body.level,
            .magicDefense = 24 + 2 * body.level + armour,
            .accuracy = 30 + body.level,
            .evasion = 34 + body.level,
            .physicalCritical = 40,
            .magicCritical = 20,
            .moveSpeed = whole(body.runSpeed),
            .physicalAttackSpeed = body.physicalAttackSpeed,
            .magicAttackSpeed = body.magicAttackSpeed,
            .runSpeed = whole(body.runSpeed),
            .walkSpeed = whole(body.walkSpeed)};
  }

  std::map<std::int32_t, Pet> pets;  // by owner
  std::map<std::int32_t, Belongings> belongings;
  double reportAt = 0;
};

}  // namespace

void AddPets(World& world) { world.Add<Pets>(); }

}  // namespace orvessa::sandbox
