/*
 * Builds the actors that fill the sandbox out of the sample game's data. Inhabitant maps a number
 * to an entry of one fixed list and hands numbers past its end to CrowdMember. Creatures and
 * people alike start as a character slot that PlayerFrom turns into an Actor: Npc then overwrites
 * what differs for a creature, while Person fills in looks and outfit beforehand. Stand comes last
 * and gives the actor its role, home and heading.
 */
#include "sandbox/world/population.h"

#include <cmath>

#include "protocol/localization.h"
#include "runtime/numbers.h"
#include "runtime/text.h"
#include "sample_game/footing.h"
#include "sample_game/items.h"
#include "sample_game/townspeople.h"
#include "sandbox/inventory/outfits.h"
#include "sandbox/packets/spoken.h"
#include "sandbox/sandbox_options.h"
#include "state/world/character_look.h"

namespace orvessa::sandbox {
namespace {

using Role = Actor::Role;
using namespace sample::npcs;
namespace item = sample::item;
namespace places = sample::places;

// Ids are one of these plus the number, so inhabitant 0 is 500001. The ranges stay apart for
// inhabitant numbers up to 99,999.
constexpr std::int32_t FirstInhabitantId = 500'001, FirstCrowdId = 600'001;

// An NPC template, or a negative number for one of the other players: -1 is the first.
struct Resident {
  int who;
  sample::Spot spot{};  // unused for townspeople, who have places of their own
};

// Only x and y are shifted. The height stays that of the place until Stand looks up the floor
// under the new spot.
constexpr sample::Spot Near(sample::Point place, int east, int south, int facing = sample::South) {
  return {{place.x + east, place.y + south, place.z}, facing};
}

// A few of every kind, for worlds with few inhabitants.
constexpr Resident First[] = {
    {Wolf, Near(places::WestGate.at, -700, 0)},
    {-1, Near(places::Square, -150, -120)},
    {Guard, Near(places::WestGate.at, -120, 40, sample::West)},
    {sample::TownsmanNamed("Ivona").id},
    {-2, Near(places::Square, 170, -160)},
    {Crab, Near(places::Quay, -560, 30)},
    {sample::TownsmanNamed("Soyka").id},
    {-3, Near(places::Square, -200, 60)},
    {Boar, Near(places::Pasture, -200, 420)},
    {sample::TownsmanNamed("Vesta").id},
    {-4, Near(places::Square, 140, 40)},
    {Guard, Near(places::Square, -300, -260, sample::East)},
};
// These come after the rest of the townspeople.
constexpr Resident Last[] = {
    {Wolf, Near(places::Pasture, 0, -260)},
    {Wolf, Near(places::Pasture, 250, 240)},
    {Gull, Near(places::Quay, 320, 20)},
    {Wolf, Near(places::Pasture, -380, -120)},
    {Boar, Near(places::Pasture, -620, 200)},
    {Boar, Near(places::Pasture, -300, -700)},
    {Crab, Near(places::Quay, -760, 20)},
    {Crab, Near(places::Quay, 900, 30)},
    {Gull, Near(places::Isle, 200, -200)},
    {Wolf, Near(places::Glade, 300, 150)},
    {WhiteWolf, Near(places::Isle, 0, 0, sample::North)},
    {Boar, Near(places::Towpath, 0, 300)},
    {SnowWolf, Near(places::SnowTower, -260, 60)},
    {SnowWolf, Near(places::SnowTower, -520, 140)},
};

// Townspeople who already stand in First are skipped, so that nobody appears twice. An actor's id
// comes from the index in this list, so inserting or moving an entry changes the ids of those
// after it.
constexpr std::vector<Resident> AllResidents() {
  std::vector<Resident> all(std::begin(First), std::end(First));
  for (const sample::Townsman& townsman : sample::Townspeople) {
    if (std::ranges::count(First, townsman.id, &Resident::who) == 0) all.push_back({townsman.id});
  }
  all.insert(all.end(), std::begin(Last), std::end(Last));
  return all;
}

constexpr int Weapons[] = {item::HarbourSword, item::Greatsword, item::Bow,      item::Spear,     item::TwinBlades,
                           item::Staff,        item::TideBlade,  item::Knuckles, item::FishingRod};
// 0 is a bare head. With nine weapons and five entries here, a pair of weapon and headgear comes
// back only after 45 numbers.
constexpr int HeadGear[] = {0, item::Helmet, 0, item::Hood, 0};

Actor Stand(Actor actor, Role role, sample::Spot spot) {
  const sample::Point at = spot.at;
  actor.role = role;
  actor.home = actor.body.position = {at.x, at.y, RoundTo<int>(sample::FloorZ(at.x, at.y, at.z))};
  // Degrees become 65536ths of a full turn: 90 gives 16384.
  actor.body.heading = spot.facing * 65536 / 360;
  actor.body.running = false;
  actor.items.clear();
  return actor;
}

Actor Person(std::int32_t id, std::string name, int level, const sample::Body& body, CharacterLook look,
             const std::vector<int>& outfit) {
  // The slot is completed before PlayerFrom makes the actor from it; only the walking speed is set
  // on the actor afterwards.
  CharacterSlot character = SandboxCharacter(std::move(name), level, int(body.race), int(body.sex), body.classId);
  character.objectId = id;
  character.hairStyle = look.hairStyle;
  character.hairColor = look.hairColor;
  character.face = look.face;
  character.equipment = Wearing(outfit);
  Actor person = PlayerFrom(character);
  person.body.walkSpeed = sample::PlayerWalkSpeed;
  return person;
}

// A spiral with the golden angle fills a disc evenly, however many there are. Nobody is placed beyond a wall or the
// fountain.
sample::Spot PlaceInCrowd(int number) {
  constexpr double GoldenAngle = 2.399963, Spacing = 22;
  constexpr sample::Point Middle{places::Square.x, places::Square.y - 80, places::Square.z};
  // The added 4 keeps the first members off the middle: number 0 stands 44 away, number 12 stands
  // 88 away and number 96 stands 220 away.
  const double radius = Spacing * std::sqrt(number + 4.0), angle = GoldenAngle * number;
  return {sample::WalkTowards(Middle, {Middle.x + RoundTo<int>(radius * std::cos(angle)),
                                       Middle.y + RoundTo<int>(radius * std::sin(angle)), Middle.z})};
}

// Returns a reference into `choices`, which therefore has to outlive the use of the result. Turns
// past the end start again at the first choice.
decltype(auto) Pick(const auto& choices, int turn) { return choices[turn % std::size(choices)]; }

}  // namespace

// The slot supplies a complete actor, of which the creature's own values replace a part.
// Townspeople, guards and pets return before `attackable` is set. A townsman ignores `spot` and
// stands at the place in his template.
Actor Npc(std::int32_t id, const sample::NpcTemplate& kind, sample::Spot spot) {
  CharacterSlot character = SandboxCharacter(std::string(kind.name.ru), kind.level);
  character.objectId = id;
  character.equipment = nullptr;
  Actor npc = PlayerFrom(character);
  WorldEntity& body = npc.body;
  body.isNpc = true;
  body.templateId = kind.id;
  body.title = kind.title.ru;
  body.hp = body.maxHp = kind.maxHp;
  body.runSpeed = kind.runSpeed;
  body.walkSpeed = kind.walkSpeed;
  body.collisionRadius = kind.radius;
  body.collisionHeight = kind.height / 2;
  if (kind.kind == sample::NpcKind::Townsman) return Stand(std::move(npc), Role::Townsman, kind.place);
  if (kind.kind == sample::NpcKind::Guard) {
    body.npcEquipment = std::make_shared<const NpcEquipmentAppearance>(item::Spear, 0, 0, true);
    return Stand(std::move(npc), Role::Guard, spot);
  }
  if (kind.kind == sample::NpcKind::Pet) return Stand(std::move(npc), Role::Pet, spot);
  // A new player can defeat any common beast. One of level 20 can defeat a boss with a good weapon and potions.
  body.attackable = true;
  // Integer division: a beast of level 5 gets 1 + 2 = 3. A raid boss of level 20 gets 40.
  if (kind.kind == sample::NpcKind::Beast) body.characterStats.physicalAttack = 1 + kind.level / 2;
  if (kind.kind == sample::NpcKind::RaidBoss) body.characterStats.physicalAttack = 20 + kind.level;
  return Stand(std::move(npc), Role::Beast, spot);
}

Actor Inhabitant(int number) {
  // Built on the first call and kept, since every later number is looked up in the same list.
  static const std::vector<Resident> residents = AllResidents();
  if (number >= std::ssize(residents)) {
    Actor member = CrowdMember(number - int(residents.size()));
    // Replaces the crowd id, so that ids run on without a gap after the residents and differ from
    // those of members made by calling CrowdMember directly.
    member.body.objectId = FirstInhabitantId + number;
    return member;
  }
  const auto [who, spot] = residents[number];
  // A positive `who` must have a template, as the result of FindNpc is dereferenced unchecked. For
  // the others -1 becomes index 0 and -3 becomes index 2, so 0 is not a usable value.
  if (who > 0) return Npc(FirstInhabitantId + number, *sample::FindNpc(who), spot);
  const sample::OtherPlayer& other = sample::OtherPlayers()[-who - 1];
  return Stand(Person(FirstInhabitantId + number, packets::Spoken(other.name.ru), other.level,
                      sample::BodyOf(other.race, other.sex, other.mystic),
                      {other.hairStyle, other.hairColor, other.face}, OutfitOf(other)),
               Role::Townsman, spot);
}

Actor CrowdMember(int number) {
  const sample::Body& body = Pick(sample::Bodies(), number);
  // `round` counts the full passes through Bodies. Adding it to the number shifts hair style and
  // outfit, so that the same body tends to look different on the next pass.
  const int sex = int(body.sex), round = number / int(sample::Bodies().size());
  const CharacterLook look{(number + round) % CharacterLook::Styles(sex), number / 3 % CharacterLook::Colours,
                           round % CharacterLook::Faces};
  std::vector<int> more{Pick(Weapons, number)};
  if (const int hat = Pick(HeadGear, number)) more.push_back(hat);
  const sample::BothNames names = sample::NamesInCrowd(number);
  // Levels run from 10 to 69 and then start again: number 75 has level 25.
  return Stand(Person(FirstCrowdId + number, L::Language() == "ru" ? names.ru : names.en, 10 + number % 60, body, look,
                      OutfitOf(sample::Outfit(number % 3), (number + round) % 4 - 1, more)),
               Role::Townsman, PlaceInCrowd(number));
}

}  // namespace orvessa::sandbox

// The list is built and counted by the compiler, and `constinit` makes the build fail if that
// stops being possible. Code that runs during static initialization can therefore read the count
// in any order.
constinit const int orvessa::SandboxOptions::AllInhabitants = int(sandbox::AllResidents().size());
