/*
 * Defines the cast as constant tables: the bodies of player characters, the NPC templates, some
 * named players and the parts of crowd names. The NPC table is put together by the compiler:
 * animals and guards are listed here, townspeople are converted from Townspeople with the height
 * of their body, and the whole is sorted and checked for repeated ids. Templates of people point
 * into the body table, where FindBody picks the row for a race and sex. The functions at the end
 * hand out spans, references and pointers into these tables, except NamesInCrowd, which builds new
 * strings.
 */
#include "sample_game/cast.h"

#include <algorithm>
#include <array>
#include <stdexcept>

#include "sample_game/townspeople.h"

namespace orvessa::sample {
namespace {

using enum Race;
using enum Sex;
using namespace npcs;

// FindBody dereferences what it finds, so each race needs a row for both sexes that is not mystic.
// The order matters too: NamesInCrowd takes the sex from the row at number % 14, and men and women
// alternate.
constexpr Body AllBodies[] = {
    {"mfighter", "MFighter", Human, Male, false, 0, 46, 9},
    {"ffighter", "FFighter", Human, Female, false, 0, 44, 8},
    {"mmagic", "MMagic", Human, Male, true, 10, 45, 8},
    {"fmagic", "FMagic", Human, Female, true, 10, 43, 7},
    {"melf", "MElf", Elf, Male, false, 18, 48, 8},
    {"felf", "FElf", Elf, Female, false, 18, 46, 7},
    {"mdarkelf", "MDarkElf", DarkElf, Male, false, 31, 48, 8},
    {"fdarkelf", "FDarkElf", DarkElf, Female, false, 31, 46, 7},
    {"morc", "MOrc", Orc, Male, false, 44, 52, 11},
    {"forc", "FOrc", Orc, Female, false, 44, 49, 9},
    {"mshaman", "MShaman", Orc, Male, true, 49, 50, 10},
    {"fshaman", "FShaman", Orc, Female, true, 49, 47, 8},
    {"mdwarf", "MDwarf", Dwarf, Male, false, 53, 36, 10},
    {"fdwarf", "FDwarf", Dwarf, Female, false, 53, 34, 8},
};

constexpr const Body& FindBody(Race race, Sex sex, bool mystic = false) {
  const bool hasTwo = race == Human || race == Orc;
  return *std::ranges::find_if(AllBodies, [&](const Body& body) {
    // For a race with one body per sex the wish for a mystic is dropped: Elf, Female, true finds
    // felf, while Orc, Male, true finds mshaman.
    return body.race == race && body.sex == sex && body.mystic == (mystic && hasTwo);
  });
}

// The saddled boars differ only in their ids. Through modelOf they all share the job npc-12526,
// that of the first one.
constexpr NpcTemplate SaddledBoarAs(int id) {
  return {.id = id,
          .kind = NpcKind::Mount,
          .name = {"Ездовой кабан", "Saddled Boar"},
          .level = 30,
          .maxHp = 1800,
          .height = 36,
          .radius = 14,
          .runSpeed = 170,
          .walkSpeed = 45,
          .modelOf = SaddledBoar,
          .cry = "Boar"};
}

// The order is free, since AllNpcs sorts the rows. Fields left out keep the defaults of
// NpcTemplate. Snow Wolf borrows the model of White Wolf but not its drawScale of 2.5, so its size
// is that of the model at scale 1: 62 / 2.5 is about 25 in height, and 25 / 2.5 = 10 in radius.
constexpr NpcTemplate BeastsAndGuards[] = {
    SaddledBoarAs(SaddledBoar),
    SaddledBoarAs(SaddledBoar2),
    SaddledBoarAs(SaddledBoar3),
    {.id = GreatGull,
     .kind = NpcKind::FlyingMount,
     .name = {"Большая чайка", "Great Gull"},
     .level = 50,
     .maxHp = 4000,
     .height = 40,
     .radius = 20,
     .runSpeed = 168,
     .walkSpeed = 79,
     .cry = "Gull"},
    {.id = Wolf,
     .kind = NpcKind::Beast,
     .name = {"Серый волк", "Grey Wolf"},
     .level = 4,
     .maxHp = 120,
     .height = 25,
     .radius = 10,
     .runSpeed = 130,
     .walkSpeed = 32,
     .cry = "Wolf"},
    {.id = Crab,
     .kind = NpcKind::Beast,
     .name = {"Береговой краб", "Shore Crab"},
     .level = 2,
     .maxHp = 70,
     .height = 13,
     .radius = 11,
     .runSpeed = 45,
     .walkSpeed = 16,
     .cry = "Crab"},
    {.id = Boar,
     .kind = NpcKind::Beast,
     .name = {"Дикий кабан", "Wild Boar"},
     .level = 7,
     .maxHp = 220,
     .height = 25,
     .radius = 11,
     .runSpeed = 115,
     .walkSpeed = 28,
     .cry = "Boar"},
    {.id = Gull,
     .kind = NpcKind::Beast,
     .name = {"Чайка", "Gull"},
     .level = 1,
     .maxHp = 30,
     .height = 13,
     .radius = 6,
     .runSpeed = 90,
     .walkSpeed = 14,
     .cry = "Gull"},
    {.id = WhiteWolf,
     .kind = NpcKind::RaidBoss,
     .name = {"Белый волк", "White Wolf"},
     .title = {"Хозяин острова", "Master of the Isle"},
     .level = 30,
     .maxHp = 21000,
     .height = 62,
     .radius = 25,
     .runSpeed = 190,
     .walkSpeed = 60,
     .drawScale = 2.5f,
     .cry = "Wolf"},
    {.id = Cub,
     .kind = NpcKind::Pet,
     .name = {"Волчонок", "Wolf Cub"},
     .level = 5,
     .maxHp = 140,
     .height = 15,
     .radius = 6,
     .runSpeed = 130,
     .walkSpeed = 24,
     .cry = "Wolf"},
    {.id = TameGull,
     .kind = NpcKind::Agathion,
     .name = {"Ручная чайка", "Tame Gull"},
     .level = 1,
     .maxHp = 30,
     .height = 6,
     .radius = 4,
     .runSpeed = 120,
     .walkSpeed = 40,
     .drawScale = 0.55f,
     .cry = "Gull"},
    {.id = SnowWolf,
     .kind = NpcKind::Beast,
     .name = {"Снежный волк", "Snow Wolf"},
     .level = 45,
     .maxHp = 1500,
     .height = 25,
     .radius = 10,
     .runSpeed = 130,
     .walkSpeed = 32,
     .modelOf = WhiteWolf,
     .cry = "Wolf"},
    {.id = Guard,
     .kind = NpcKind::Guard,
     .name = {"Стражник", "Guard"},
     .title = {"Дозор Дунмара", "Dunmar Watch"},
     .level = 60,
     .maxHp = 6000,
     .height = 47,
     .radius = 9,
     .runSpeed = 120,
     .walkSpeed = 36,
     .body = &FindBody(Human, Male),
     .greeting = {"В городе спокойно. За воротами смотри в оба.",
                  "The town is quiet. Keep your eyes open beyond the gate."},
     .news = {"Волки подходят всё ближе к стенам. Держись дороги.",
              "The wolves come closer to the walls. Keep to the road."}},
};

// Only the height follows the body. Radius, level, health and speeds are the same for all
// townspeople.
constexpr NpcTemplate TemplateOf(const Townsman& townsman) {
  // Refers to the row in AllBodies and not to a copy, so the address stored in the template stays
  // valid for the whole run.
  const Body& body = FindBody(townsman.race, townsman.sex, townsman.mystic);
  return {.id = townsman.id,
          .kind = NpcKind::Townsman,
          .name = townsman.name,
          .title = townsman.title,
          .level = 40,
          .maxHp = 3200,
          .height = body.height,
          .radius = 8,
          .runSpeed = 110,
          .walkSpeed = 34,
          .body = &body,
          .place = townsman.place,
          .trades = townsman.trades,
          .greeting = townsman.greeting,
          .news = townsman.news};
}

// Does not compile for two NPCs with the same id. The compiler's message contains their names.
constexpr void HaveDifferentIds(std::string_view one, int id, std::string_view other, int otherId) {
  // A constant expression cannot contain a throw, so reaching this one stops the compilation.
  if (id == otherId) throw std::invalid_argument("Two NPCs have the same id");
}

constexpr auto AllNpcs = [] {
  std::array<NpcTemplate, std::size(BeastsAndGuards) + std::size(Townspeople)> all{};
  // The copy returns the position after the last beast or guard, and the townspeople go on from
  // there. The size of the array is the sum of both lists, so it is filled exactly.
  std::ranges::transform(Townspeople, std::ranges::copy(BeastsAndGuards, all.begin()).out, TemplateOf);
  // Must come before the check, which compares each template only with the one before it: equal
  // ids are certain to be neighbours only after sorting.
  std::ranges::sort(all, {}, &NpcTemplate::id);
  for (auto npc = all.begin() + 1; npc != all.end(); ++npc)
    HaveDifferentIds(npc[-1].name.en, npc[-1].id, npc->name.en, npc->id);
  return all;
}();

// Only Lada sets mystic, which for a human selects the second body in BodyOf. The others keep the
// default, false.
constexpr OtherPlayer AllOtherPlayers[] = {
    {.name = {"Торвин", "Torvin"},
     .race = Human,
     .sex = Male,
     .level = 62,
     .hairStyle = 1,
     .hairColor = 1,
     .face = 1,
     .outfit = Outfit::Guard,
     .cloak = 1,
     .weaponFamily = "Pole"},
    {.name = {"Эйра", "Eira"},
     .race = Elf,
     .sex = Female,
     .level = 41,
     .hairStyle = 2,
     .hairColor = 0,
     .face = 0,
     .outfit = Outfit::Traveller,
     .cloak = 2,
     .weaponFamily = "Bow"},
    {.name = {"Бруно", "Bruno"},
     .race = Dwarf,
     .sex = Male,
     .level = 27,
     .hairStyle = 0,
     .hairColor = 0,
     .face = 0,
     .outfit = Outfit::Guard,
     .cloak = 0,
     .weaponFamily = "2HS"},
    {.name = {"Лада", "Lada"},
     .race = Human,
     .sex = Female,
     .mystic = true,
     .level = 35,
     .hairStyle = 3,
     .hairColor = 2,
     .face = 2,
     .outfit = Outfit::Scholar,
     .cloak = 0,
     .weaponFamily = "1HS"},
};

constexpr Text NameBeginnings[] = {{"Аль", "Al"},  {"Бел", "Bel"}, {"Вел", "Vel"}, {"Гал", "Gal"},
                                   {"Дор", "Dor"}, {"Ирм", "Irm"}, {"Кай", "Kai"}, {"Лин", "Lin"},
                                   {"Мир", "Mir"}, {"Нор", "Nor"}, {"Осс", "Oss"}, {"Рен", "Ren"},
                                   {"Сел", "Sel"}, {"Тав", "Tav"}, {"Фен", "Fen"}, {"Яр", "Yar"}};
// The first index is the value of Sex, so the male endings come first. NamesInCrowd uses the same
// index for both languages, so the two spellings of an ending must stay in one pair.
constexpr Text NameEndings[2][10] = {{{"ан", "an"},
                                      {"ик", "ik"},
                                      {"ольд", "old"},
                                      {"ен", "en"},
                                      {"ир", "ir"},
                                      {"ос", "os"},
                                      {"ун", "un"},
                                      {"ард", "ard"},
                                      {"ель", "el"},
                                      {"им", "im"}},
                                     {{"а", "a"},
                                      {"ия", "ia"},
                                      {"ина", "ina"},
                                      {"ель", "elle"},
                                      {"ара", "ara"},
                                      {"исса", "issa"},
                                      {"ета", "eta"},
                                      {"уна", "una"},
                                      {"ея", "eya"},
                                      {"ика", "ika"}}};

}  // namespace

std::span<const Body> Bodies() { return AllBodies; }

const Body& BodyOf(Race race, Sex sex, bool mystic) { return FindBody(race, sex, mystic); }

std::span<const NpcTemplate> NpcTemplates() { return AllNpcs; }

const NpcTemplate* FindNpc(int id) {
  // A linear search, which does not depend on the sorting. The result points into AllNpcs and
  // stays valid for the whole run.
  const auto found = std::ranges::find(AllNpcs, id, &NpcTemplate::id);
  return found == std::end(AllNpcs) ? nullptr : &*found;
}

std::span<const OtherPlayer> OtherPlayers() { return AllOtherPlayers; }

BothNames NamesInCrowd(int number) {
  constexpr int Beginnings = std::size(NameBeginnings);
  // The number must not be negative, because its remainders serve as indices here and below.
  const auto& endings = NameEndings[int(AllBodies[number % std::size(AllBodies)].sex)];
  // The beginning changes with each number, the ending after every 16. For 17 the body row is 17 %
  // 14 = 3, a woman; beginning 17 % 16 = 1 and ending 17 / 16 = 1 give Belia. The names repeat
  // after 16 * 10 = 160 numbers, since 160 is even and the sexes alternate.
  const Text beginning = NameBeginnings[number % Beginnings],
             ending = endings[number / Beginnings % std::size(endings)];
  return {std::string(beginning.ru).append(ending.ru), std::string(beginning.en).append(ending.en)};
}

}  // namespace orvessa::sample
