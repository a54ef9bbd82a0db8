/*
 * Holds the constant tables of quests, teleport destinations, raid bosses and timed hunting
 * grounds, and finds quests and destinations by id. The tables refer to each other: a quest points
 * at its stages and its giver, a group at its destinations, and a boss names the id of a
 * destination. Quests and groups hold only views, so the arrays behind them are defined first and
 * live as long as the program. Rows are filled by position, so a field left empty in the middle
 * keeps its {} or 0.
 */
#include "sample_game/journeys.h"

#include <algorithm>

#include "sample_game/townspeople.h"

namespace orvessa::sample {
namespace {

using namespace npcs;

// ---- Quests

constexpr const Townsman &Kort = TownsmanNamed("Kort"), &Tilda = TownsmanNamed("Tilda"), &Olm = TownsmanNamed("Olm");

// The first stage is done by kills; the second leaves `beast` at 0, which sends the player back to
// the giver. Its target and place are read from Kort's own entry, so they follow him if that entry
// changes. The crabs are marked 560 units below the quay in x and 30 above it in y.
constexpr QuestStage Pinching[] = {
    {{"Клешни на причале", "Claws on the Quay"},
     {"Крабы облепили сваи и щиплют грузчиков за сапоги. Прогоните хотя бы одного, остальные поймут.",
      "Crabs sit on the piles and pinch the porters' boots. Chase off at least one, and the others will take the "
      "hint."},
     {"Береговой краб", "Shore Crab"},
     {places::Quay.x - 560, places::Quay.y + 30, places::Quay.z},
     true,
     Crab,
     1},
    {{"Вернуться к паромщику", "Back to the Ferryman"},
     {"На причале тихо. Корт обещал поделиться платой за перевоз.",
      "The quay is quiet. Kort has promised a share of the fares."},
     Kort.name,
     Kort.place.at},
};
// The count of 2 is also written out in the target text and in the lines of quest 102, so change
// them together. The first stage offers a teleport to the pasture, the second does not.
constexpr QuestStage OilForTheLamp[] = {
    {{"Дорога через выпас", "The Road over the Pasture"},
     {"Масло для маяка везут к парому через выпас, а там хозяйничают волки. Расчистите дорогу.",
      "The oil for the lighthouse comes to the ferry over the pasture, where wolves have made themselves at home. "
      "Clear the road."},
     {"Серые волки: 2", "Grey Wolves: 2"},
     places::Pasture,
     true,
     Wolf,
     2},
    {{"Маяк загорится", "The Light Will Burn"},
     {"Скажите Корту, что дорога свободна.", "Tell Kort that the way is free."},
     Kort.name,
     Kort.place.at},
};
// `teleport` is false by default, yet it has to be written here because `beast` and `kills` follow
// it by position. The three kills also appear in the target text and in the lines of quest 103.
constexpr QuestStage Tusks[] = {
    {{"Клыки для мены", "Tusks to Barter"},
     {"Тильда меняет клыки на соль с перевала. Кабаны роются у дальнего края выпаса.",
      "Tilda barters tusks for salt from the pass. The boars root at the far edge of the pasture."},
     {"Дикие кабаны: 3", "Wild Boars: 3"},
     {places::Pasture.x - 620, places::Pasture.y + 200, places::Pasture.z},
     false,
     Boar,
     3},
    {{"Отнести клыки", "Bring the Tusks"},
     {"Тильда ждёт на площади.", "Tilda is waiting in the square."},
     Tilda.name,
     Tilda.place.at},
};
// The first stage has the same beast and the same place as the WhiteWolf row in AllBosses, so a
// move of the wolf belongs in both.
constexpr QuestStage MasterOfTheIsle[] = {
    {{"След на песке", "A Track in the Sand"},
     {"На Фонарном острове живёт Белый волк. Ольм хочет знать, правда ли он так велик.",
      "The White Wolf lives on Lantern Isle. Olm wants to know whether he is as large as they say."},
     {"Белый волк", "White Wolf"},
     places::Isle,
     false,
     WhiteWolf,
     1},
    {{"Рассказать Ольму", "Tell Olm"},
     {"Наставник записывает такие истории в книгу.", "The mentor writes such stories into a book."},
     Olm.name,
     Olm.place.at},
};

// The numbers at the start of a row are id, lowest level, highest level, earlier quest and giver.
// Quest 102 names 101 as the earlier one; the other three have 0 there and differ in their lowest
// level: 1, 5 and 20. In quest 101 the first {} is the requirement and the second is the rumour.
// Both of Kort's quests leave the rumour empty, as he does not announce his own.
constexpr Quest AllQuests[] = {
    {101,
     1,
     0,
     0,
     Kort.id,
     {"Щипаные сапоги", "Pinched Boots"},
     {"Паромщик Корт просит навести порядок на причале, пока пассажиры не разбежались.",
      "Kort the ferryman asks for order on the quay before his passengers run away."},
     {},
     {"Крабы щиплют моих пассажиров за сапоги. Прогони хотя бы одного: они сидят на причале, к западу отсюда.",
      "Crabs pinch my passengers' boots. Chase off at least one: they sit on the quay, to the west of here."},
     {"Ну что там крабы? Прогони хотя бы одного, остальные поймут.",
      "How are the crabs? Chase off at least one, and the others will take the hint."},
     {"Спасибо. Наконец-то тихо. Вот твоя доля за перевоз.",
      "Thank you. Quiet at last. Here is your share of the fares."},
     {},
     Pinching,
     300},
    {102,
     1,
     0,
     101,
     Kort.id,
     {"Масло для маяка", "Oil for the Lighthouse"},
     {"Маяк на острове не горит вторую ночь. Масло есть, а везти некому: дорогу заняли волки.",
      "The lighthouse on the isle has been dark for two nights. There is oil, but wolves hold the road."},
     {"Корт поручит это тому, кто уже помог ему на причале.",
      "Kort gives this to somebody who has helped him on the quay."},
     {"Маяк на острове не горит вторую ночь: волки не пускают через выпас телегу с маслом. Убей двух, выпас сразу за "
      "западными воротами.",
      "The lighthouse on the isle has been dark for two nights: wolves keep the oil cart from crossing the pasture. "
      "Kill two of them, right outside the west gate."},
     {"Телега с маслом всё стоит. Убей двух волков на выпасе, и маяк загорится.",
      "The oil cart is still waiting. Kill two wolves on the pasture, and the lighthouse will shine again."},
     {"Спасибо. Этой ночью маяк загорится. Держи, как договаривались.",
      "Thank you. The lighthouse will shine tonight. Here you are, as agreed."},
     {},
     OilForTheLamp,
     900},
    {103,
     5,
     0,
     0,
     Tilda.id,
     {"Соль за клыки", "Salt for Tusks"},
     {"На перевале соли больше, чем хлеба. Зато там ценят хорошую кость.",
      "On the pass there is more salt than bread. But they know a good tusk when they see one."},
     {},
     {"На перевале за хороший клык дают соль. Добудь трёх кабанов: они роются у дальнего края выпаса.",
      "On the pass a good tusk buys salt. Bring down three boars: they root at the far edge of the pasture."},
     {"Как там мои клыки? Нужны три кабана, они у дальнего края выпаса.",
      "How are my tusks coming along? I need three boars, from the far edge of the pasture."},
     {"Спасибо. За такие клыки соли не пожалеют. Вот твоя доля.",
      "Thank you. Tusks like these will buy plenty of salt. Here is your share."},
     {"На площади Тильда ищет охотника на кабанов.", "In the square, Tilda is looking for a boar hunter."},
     Tusks,
     700},
    {104,
     20,
     0,
     0,
     Olm.id,
     {"Хозяин острова", "Master of the Isle"},
     {"Рыбаки клянутся, что видели волка ростом с лодку. Наставник Ольм им не верит. Почти.",
      "The fishermen swear that they have seen a wolf as tall as a boat. Olm the mentor does not believe them. "
      "Almost."},
     {"Возьмите хорошее оружие и зелья здоровья.", "Bring a good weapon and healing potions."},
     {"Рыбаки клянутся, что на Фонарном острове живёт волк ростом с лодку. Запасись зельями, найди его и одолей, а "
      "я запишу.",
      "The fishermen swear that a wolf as tall as a boat lives on Lantern Isle. Stock up on potions, track it down and "
      "beat it, and I will write the story."},
     {"Белый волк ещё бродит по острову? Без хорошего оружия и зелий к нему не ходи.",
      "Is the White Wolf still roaming the isle? Don't go near it without a good weapon and potions."},
     {"Спасибо. Значит, рыбаки не врали! Запишу всё слово в слово.",
      "Thank you. So the fishermen told the truth! I will write it down word for word."},
     {"У фонтана Ольм ищет тех, кто одолеет Белого волка.",
      "By the fountain, Olm is looking for people who can beat the White Wolf."},
     MasterOfTheIsle,
     12000},
};

// ---- Destinations

constexpr Destination Harbour[] = {
    {1, 40, 0, 0, places::Square, {"Площадь Дунмара", "Dunmar Square"}, true},
    {2, 20, 1, 5, places::Quay, {"Причал", "The Quay"}},
    {3, 60, 2, 10, places::Pasture, {"Выпас у ворот", "The Gate Pasture"}},
};
// Ids must be unique over all groups, not only within one, because FindDestination() is not told
// the group. The tens keep them apart: 1 to 3 for the harbour, 11 to 13 here, then 21 and 22, 31
// and 32.
constexpr Destination Wood[] = {
    {11, 90, 0, 0, places::BorderStone, {"Пограничный камень", "The Border Stone"}, true},
    {12, 120, 8, 20, places::Glade, {"Поляна", "The Glade"}},
    {13, 140, 10, 24, places::Towpath, {"Бечевник", "The Towpath"}},
};
// As in the other groups, the first row is the town, and its lowest level of 0 opens it to
// everybody. The second row is meant for levels 20 to 40.
constexpr Destination LanternIsle[] = {
    {21, 180, 0, 0, places::IslePier, {"Пристань острова", "The Isle's Pier"}, true},
    {22, 260, 20, 40, places::BeforeTheLighthouse, {"Маяк", "The Lighthouse"}},
};
constexpr Destination Pass[] = {
    {31, 1400, 0, 0, places::SnowCamp, {"Лагерь на перевале", "The Camp on the Pass"}, true},
    {32, 1800, 40, 52, places::SnowTower, {"Снежная башня", "The Snow Tower"}},
};
// Groups and destinations are numbered separately: group 1 and destination 1 both exist.
// FindDestination() searches the groups in this order.
constexpr DestinationGroup AllGroups[] = {
    {1, {"Дунмар", "Dunmar"}, Harbour},
    {2, {"Серый лес", "Grey Wood"}, Wood},
    {3, {"Фонарный остров", "Lantern Isle"}, LanternIsle},
    {4, {"Белый перевал", "White Pass"}, Pass},
};

// ---- Raids. Only the White Wolf exists in the world; the sandbox says that the others have been killed.

constexpr RaidBoss AllBosses[] = {
    {60101, 12, 4, 1, places::Quay, 2, {"Старая Клешня", "Old Claw"}, {"Причал", "The Quay"}},
    {60102, 18, 6, 1, places::Towpath, 13, {"Бурлак-утопленник", "The Drowned Hauler"}, {"Бечевник", "The Towpath"}},
    {60103, 24, 8, 2, places::Glade, 12, {"Мшистый вепрь", "Moss Boar"}, {"Поляна", "The Glade"}},
    {WhiteWolf, 30, 12, 3, places::Isle, 22, {"Белый волк", "White Wolf"}, {"Фонарный остров", "Lantern Isle"}},
    {60104, 38, 12, 3, places::Waterfall, 13, {"Хозяйка водопада", "Lady of the Falls"}, {"Водопад", "The Waterfall"}},
    {60105,
     45,
     24,
     4,
     places::SnowTower,
     32,
     {"Звонарь без колокола", "The Ringer without a Bell"},
     {"Снежная башня", "The Snow Tower"}},
    {60106, 52, 36, 6, places::SnowCamp, 31, {"Ледяная Матушка", "Mother Ice"}, {"Белый перевал", "White Pass"}},
    {60107,
     63,
     24,
     4,
     places::PierHead,
     2,
     {"Шкипер без тени", "The Skipper without a Shadow"},
     {"Конец пирса", "The Pier Head"}},
    {60108,
     74,
     36,
     6,
     places::BeforeTheLighthouse,
     22,
     {"Погасший смотритель", "The Snuffed Keeper"},
     {"Маяк", "The Lighthouse"}},
    {60109,
     78,
     48,
     8,
     places::IslePier,
     21,
     {"Та, что зовёт с моря", "She Who Calls from the Sea"},
     {"Фонарный остров", "Lantern Isle"}},
    {60110,
     85,
     72,
     12,
     places::BorderStone,
     11,
     {"Каменный межевик", "The Boundary Giant"},
     {"Пограничный камень", "The Border Stone"}},
};

// After the id come the lowest and highest level, the minutes, whether these are for each day, and
// the fee. So the first ground gives 60 minutes a day for nothing, the second 180 minutes a week
// for 2000 ostra, and the third 300 minutes a week for 10000.
constexpr TimedGround AllGrounds[] = {
    {1,
     1,
     999,
     60,
     true,
     0,
     {places::Pasture.x - 380, places::Pasture.y - 120, places::Pasture.z},
     {"Туманный луг", "The Misty Meadow"}},
    {2, 20, 40, 180, false, 2000, places::Glade, {"Старая просека", "The Old Clearing"}},
    {3, 45, 999, 300, false, 10000, places::SnowTower, {"Двор под башней", "The Yard below the Tower"}},
};

// Takes an array as well as a span of rows that have an id. The rows need not be sorted, as the
// search runs from the front and the first match wins. The pointer leads to the row itself, not to
// a copy, so it stays valid for as long as the table does, even if the span is gone.
const auto* FindById(const auto& rows, int id) {
  const auto found = std::ranges::find_if(rows, [id](const auto& row) { return row.id == id; });
  return found == std::end(rows) ? nullptr : &*found;
}

}  // namespace

std::span<const Quest> TownQuests() { return AllQuests; }

const Quest* FindQuest(int id) { return FindById(AllQuests, id); }

std::span<const DestinationGroup> DestinationGroups() { return AllGroups; }

// Asks the groups in turn: for 12 the harbour yields null and the wood yields the glade. An id
// that is in no group, such as 4, ends in null, so callers have to check the result.
const Destination* FindDestination(int id) {
  for (const DestinationGroup& group : AllGroups) {
    if (const Destination* place = FindById(group.places, id)) return place;
  }
  return nullptr;
}

// The destination of each boss must be an id that FindDestination() knows, so renumbering a
// destination means changing the bosses too. It need not be the same place: boss 60107 stands at
// the pier head, which is no destination, and names 2, the quay.
std::span<const RaidBoss> RaidBosses() { return AllBosses; }

std::span<const TimedGround> TimedGrounds() { return AllGrounds; }

}  // namespace orvessa::sample
