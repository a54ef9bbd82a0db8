/*
 * Holds the content of a game's sidebar as constant tables and hands out read-only views of them:
 * missions, collections, hunting grounds, shop products and the tables of random craft. The tables
 * are built in layers. Small arrays of items come first, and larger rows refer to them by span, so
 * a row points to its items and holds no copy. An array therefore has to be defined above the row
 * that names it. Nothing here draws a prize, counts progress or takes a payment, and nothing
 * changes at run time.
 */
#include "sample_game/sidebar.h"

#include "sample_game/items.h"

namespace orvessa::sample {
namespace {

using Items = std::span<const SidebarItem>;

// ---- Missions

constexpr SidebarItem MorningGift[] = {{item::Tessar, 20}, {item::Bread, 5}}, WolfPay[] = {{item::Tessar, 15}},
                      HuntPay[] = {{item::Tessar, 10}, {item::HealingPotion, 10}},
                      WeekPay[] = {{item::Tessar, 60}, {item::CrystalD, 5}}, MonthPay[] = {{item::Pearl, 3}},
                      Welcome[] = {{item::ScrollOfReturn, 3}, {item::Soulshot, 200}},
                      BossPay[] = {{item::Tessar, 250}, {item::LifeStone}}, VeteranPay[] = {{item::Tessar, 90}};

// The values of a row are positional and follow the member order of Mission, so a new member in
// the middle of that struct would shift all of them. Row 104 alone goes on past the rewards: its
// 90 sets minLevel, while maxLevel keeps its default of 999. The other rows stay open to levels 1
// to 999. The ids are grouped by hundreds: 1xx for daily missions, 2xx for weekly and monthly
// ones, 3xx for those without a period.
constexpr Mission AllMissions[] = {
    {101,
     "DAY",
     {"Доброе утро, Дунмар", "Good morning, Dunmar"},
     {"Загляни в гавань. Мила оставила у причала свежий хлеб.",
      "Call at the harbour. Mila left fresh bread at the pier."},
     MissionTask::Arrive,
     1,
     MorningGift},
    {102,
     "DAY",
     {"Волчья тропа", "The wolves' path"},
     {"Прогони зверей с дороги за воротами: трёх хватит до вечера.",
      "Drive the beasts from the road beyond the gate: three will do until evening."},
     MissionTask::DefeatBeasts,
     3,
     HuntPay},
    {103,
     "DAY",
     {"Первая добыча", "The first catch"},
     {"Победи любого зверя за воротами.", "Defeat any beast beyond the gate."},
     MissionTask::DefeatBeasts,
     1,
     WolfPay},
    {104,
     "DAY",
     {"Смотр ветеранов", "The veterans' muster"},
     {"Победи пятьдесят зверей. Только для бывалых.", "Defeat fifty beasts. For old hands only."},
     MissionTask::DefeatBeasts,
     50,
     VeteranPay,
     90},
    {201,
     "WEEK",
     {"Тихие луга", "Quiet meadows"},
     {"За неделю победи двадцать зверей вокруг гавани.", "Defeat twenty beasts around the harbour within a week."},
     MissionTask::DefeatBeasts,
     20,
     WeekPay},
    {202,
     "MONTH",
     {"Хранитель маяка", "Keeper of the lighthouse"},
     {"За месяц победи сотню зверей, и фонарщики запомнят твоё имя.",
      "Defeat a hundred beasts within a month, and the lamplighters will remember your name."},
     MissionTask::DefeatBeasts,
     100,
     MonthPay},
    {301,
     "",
     {"Новое лицо в гавани", "A new face in the harbour"},
     {"Подарок каждому, кто впервые сошёл на берег.", "A gift for everyone who steps ashore for the first time."},
     MissionTask::Arrive,
     1,
     Welcome},
    {302,
     "",
     {"Белый волк", "The white wolf"},
     {"Без зелий к нему не ходи.", "Do not go to him without potions."},
     MissionTask::DefeatBoss,
     1,
     BossPay}};

// ---- Collections

constexpr SidebarItem Sword[] = {{item::HarbourSword}, {item::Spear}}, Lantern[] = {{item::Lantern}},
                      Rod[] = {{item::FishingRod}}, Pelts[] = {{item::WolfPelt, 5}}, Shells[] = {{item::CrabShell, 5}},
                      Tusks[] = {{item::BoarTusk, 3}}, Feathers[] = {{item::GullFeather, 10}},
                      Bread[] = {{item::Bread, 10}}, Herring[] = {{item::Herring, 10}},
                      Coat[] = {{item::TravellerCoat}}, Boots[] = {{item::TravellerBoots}},
                      Cloaks[] = {{item::SeaCloak}, {item::EmberCloak}, {item::MossCloak}},
                      Rings[] = {{item::AmberRing}, {item::CopperRing}}, Necklace[] = {{item::TideNecklace}},
                      Pearls[] = {{item::Pearl}}, Flax[] = {{item::Flax, 20}}, Ore[] = {{item::IronOre, 10}},
                      Wormwood[] = {{item::Wormwood, 10}};
// Inner braces make one slot each, and the array inside them lists its variants. WatchSlots has
// two slots, the first of which takes either a HarbourSword or a Spear. CloakSlots has a single
// slot that takes one of three cloaks; written as three slots, it would ask for all three. An
// array may serve several collections: Bread and Herring are both used twice, so a change to their
// count of 10 affects each collection that shares them.
constexpr CollectionSlot WatchSlots[] = {{Sword}, {Lantern}}, FisherSlots[] = {{Rod}, {Herring}, {Pearls}},
                         RoadSlots[] = {{Coat}, {Boots}}, CloakSlots[] = {{Cloaks}},
                         JewelSlots[] = {{Rings}, {Necklace}}, HunterSlots[] = {{Pelts}, {Shells}, {Tusks}, {Feathers}},
                         PantrySlots[] = {{Bread}, {Herring}}, StoreSlots[] = {{Flax}, {Ore}, {Wormwood}},
                         FairSlots[] = {{Bread}};
// Items given in addition to the lasting or timed bonus. Only collections 11, 52 and 61 name one
// of these arrays; the others have an empty span of rewards. WeaponScroll has no count and so
// counts as 1.
constexpr SidebarItem WatchReward[] = {{item::Tessar, 30}},
                      PantryReward[] = {{item::HealingPotion, 20}, {item::Tessar, 5}},
                      HunterReward[] = {{item::WeaponScroll}};

// The first digit of an id repeats the category, as in 52 and 5, and no row uses category 4. The
// bonus is display text only, so a new number in it has to be changed in both languages. Row 71
// needs the empty braces for its rewards to reach the last member, seconds: 7 * 24 * 3600 =
// 604800, which is one week. The other rows leave it at 0.
constexpr Collection AllCollections[] = {
    {11, 1, {"Ночной дозор", "The night watch"}, {"Физ. атака +12", "P. attack +12"}, WatchSlots, WatchReward},
    {12, 1, {"Снасти Хальда", "Hald's tackle"}, {"Точность +2", "Accuracy +2"}, FisherSlots},
    {21, 2, {"Собраться в дорогу", "Ready for the road"}, {"Физ. защита +9", "P. defence +9"}, RoadSlots},
    {22,
     2,
     {"Плащ по погоде", "A cloak for the weather"},
     {"Сопротивление холоду +3", "Cold resistance +3"},
     CloakSlots},
    {31, 3, {"Шкатулка Тильды", "Tilda's casket"}, {"Маг. защита +11", "M. defence +11"}, JewelSlots},
    {51, 5, {"Зима близко", "Winter stores"}, {"Макс. HP +60", "Max. HP +60"}, StoreSlots},
    {52,
     5,
     {"Трофеи лугов", "Trophies of the meadows"},
     {"Урон по зверям +4%", "Damage to beasts +4%"},
     HunterSlots,
     HunterReward},
    {61,
     6,
     {"Полная кладовая", "A full pantry"},
     {"Восстановление HP +2", "HP recovery +2"},
     PantrySlots,
     PantryReward},
    {71, 7, {"Осенняя ярмарка", "The autumn fair"}, {"Опыт +5%", "Experience +5%"}, FairSlots, {}, 7 * 24 * 3600}};

// ---- Subjugation

constexpr SidebarItem MeadowDraw[] = {{item::HealingPotion, 10, 4000},
                                      {item::Tessar, 10, 3000},
                                      {item::CrystalD, 3, 2000},
                                      {item::WeaponScroll, 1, 900},
                                      {item::LifeStone, 1, 100}},
                      MeadowRanks[] = {{item::Tessar, 300, 0, 1}, {item::Tessar, 150, 0, 2}, {item::Tessar, 75, 0, 3}},
                      CoastDraw[] = {{item::Soulshot, 100, 5500}, {item::Pearl, 1, 3000}, {item::ArmorScroll, 1, 1500}},
                      CoastRanks[] = {{item::Pearl, 10, 0, 1}, {item::Pearl, 5, 0, 2}};

// The numbers after the times are minLevel, maxLevel, pointsPerKey, cost and maxDraw, in this
// order; all are plain integers, so the compiler won't notice a swap. In both draw tables the
// chances add up to 10000, or 100 percent: 4000 + 3000 + 2000 + 900 + 100, and 5500 + 3000 + 1500.
// Raising one chance means lowering another. The rank tables leave the chance at 0 and use the
// place instead, with three places for the first ground and two for the second.
constexpr HuntingGround AllGrounds[] = {{1,
                                         {"Луга Дунмара", "The meadows of Dunmar"},
                                         {"12:00–14:00", "12:00–14:00"},
                                         1,
                                         85,
                                         100,
                                         500,
                                         20,
                                         MeadowDraw,
                                         MeadowRanks},
                                        {2,
                                         {"Маячный берег", "The lighthouse shore"},
                                         {"20:00–22:00", "20:00–22:00"},
                                         1,
                                         99,
                                         250,
                                         1200,
                                         10,
                                         CoastDraw,
                                         CoastRanks}};

// ---- The coin shop

constexpr SidebarItem Blade[] = {{item::TideBlade}}, Mask[] = {{item::Mask}}, Belt[] = {{item::Belt}},
                      Potions[] = {{item::HealingPotion, 20}}, ManaPotions[] = {{item::ManaPotion, 10}},
                      Shots[] = {{item::Soulshot, 500}}, Return[] = {{item::ScrollOfReturn, 5}},
                      Crate[] = {{item::Parcel, 1, 7000}, {item::Pearl, 2, 2500}, {item::LifeStone, 1, 500}},
                      Whistle[] = {{item::CubWhistle}}, Coins[] = {{item::Ostra, 10'000}},
                      Chest[] = {{item::Ostra, 100'000}};

// Dividing an id by ten gives its category, counted from 0: 22 / 10 = 2. After the price come the
// limit and the lowest level, so product 1 can be bought once per character from level 40. Crate
// is the one product with several contents, whose chances add up to 10000 (7000 + 2500 + 500).
constexpr CoinProduct AllProducts[] = {{1, 0, Blade, {item::Tessar, 900}, 1, 40}, {2, 0, Mask, {item::Tessar, 45}, 3},
                                       {3, 0, Belt, {item::Tessar, 120}},         {11, 1, Potions, {item::Tessar, 3}},
                                       {12, 1, ManaPotions, {item::Tessar, 4}},   {13, 1, Shots, {item::Tessar, 5}, 2},
                                       {14, 1, Return, {item::Tessar, 6}},        {21, 2, Crate, {item::Tessar, 10}, 5},
                                       {22, 2, Whistle, {item::Tessar, 250}, 1},  {31, 3, Coins, {item::Tessar, 8}},
                                       {32, 3, Chest, {item::Tessar, 75}}};

// ---- Random craft

constexpr CraftMaterial AllMaterials[] = {
    {item::WolfPelt, 60, 20}, {item::CrabShell, 45, 15}, {item::BoarTusk, 80, 25},      {item::GullFeather, 15, 5},
    {item::IronOre, 30, 10},  {item::Pearl, 400, 150},   {item::HarbourSword, 350, 90}, {item::TravellerCoat, 300, 80}};
// Eighteen possible results, more than the five of craft::Slots. No entry sets a chance, so this
// table gives no weights.
constexpr SidebarItem AllRewards[] = {{item::HealingPotion, 30},  {item::ManaPotion, 20}, {item::Soulshot, 300},
                                      {item::Spiritshot, 150},    {item::CrystalD, 8},    {item::CrystalC, 3},
                                      {item::WeaponScroll},       {item::ArmorScroll},    {item::LifeStone},
                                      {item::Pearl, 4},           {item::AmberRing},      {item::TideNecklace},
                                      {item::SeaCloak},           {item::TwinBlades},     {item::ScrollOfRevival},
                                      {item::SwiftnessPotion, 5}, {item::Tessar, 40},     {item::Helmet}};

}  // namespace

// The view covers an array with static storage, so callers may keep it, and pointers to its rows,
// for as long as the program runs.
std::span<const Mission> Missions() { return AllMissions; }
std::span<const Collection> Collections() { return AllCollections; }
std::span<const HuntingGround> HuntingGrounds() { return AllGrounds; }
std::span<const CoinProduct> CoinProducts() { return AllProducts; }

namespace craft {
// The header declares these three as extern, which gives them external linkage; a const at
// namespace scope would otherwise be local to this source file. LockItem keeps the default count
// of 1, because the amounts 5, 15 and 30 stand in LockPrices.
const SidebarItem RefreshPrice{item::Ostra, 500}, MakingPrice{item::Ostra, 1500}, LockItem{item::Tessar};
// No single row reaches the 1000 points of PointsPerCharge; the highest is Pearl with 400.
std::span<const CraftMaterial> Materials() { return AllMaterials; }
std::span<const SidebarItem> Rewards() { return AllRewards; }
}  // namespace craft

}  // namespace orvessa::sample
