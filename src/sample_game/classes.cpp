/*
 * Holds the character classes as one constant table and answers questions about it. The rows form
 * a tree, because each one names the id of its parent, with -1 at the roots. Being a mystic is
 * stored at the root and found by climbing from a class towards it, so the rows below need not
 * repeat it.
 */
#include "sample_game/classes.h"

#include <algorithm>

namespace orvessa::sample {
namespace {

// Ids have gaps (19 is followed by 22), so an id is not an index into this table. Keep the rows in
// order of id, and keep the parent links free of loops, or IsMystic() would not end.
constexpr CharacterClass All[] = {
    {0, {"Воин", "Warrior"}},
    {1, {"Ратник", "Man-at-arms"}, 0},
    {2, {"Поединщик", "Duellist"}, 1},
    {3, {"Воевода", "Marshal"}, 1},
    {4, {"Щитоносец", "Shield-bearer"}, 0},
    {5, {"Страж маяка", "Beacon guard"}, 4},
    {6, {"Ночной страж", "Night guard"}, 4},
    {7, {"Лазутчик", "Prowler"}, 0},
    {8, {"Искатель кладов", "Hoard seeker"}, 7},
    {9, {"Стрелок", "Marksman"}, 7},
    {10, {"Мистик", "Mystic"}, -1, true},
    {11, {"Чародей", "Enchanter"}, 10},
    {12, {"Огневед", "Firewright"}, 11},
    {13, {"Тенеслов", "Shadespeaker"}, 11},
    {14, {"Зовущий", "Caller"}, 11},
    {15, {"Лекарь", "Healer"}, 10},
    {16, {"Хранитель огня", "Keeper of the flame"}, 15},
    {17, {"Вестник", "Herald"}, 15},
    {18, {"Воин эльфов", "Elf warrior"}},
    {19, {"Лесной страж", "Wood guard"}, 18},
    {22, {"Следопыт", "Pathfinder"}, 18},
    {25, {"Мистик эльфов", "Elf mystic"}, -1, true},
    {26, {"Певец прилива", "Tide singer"}, 25},
    {29, {"Травник", "Herbalist"}, 25},
    {31, {"Тёмный воин", "Dark warrior"}},
    {32, {"Сумеречный страж", "Dusk guard"}, 31},
    {35, {"Тихий клинок", "Silent blade"}, 31},
    {38, {"Тёмный мистик", "Dark mystic"}, -1, true},
    {39, {"Буревед", "Stormwright"}, 38},
    {42, {"Толкователь снов", "Dream reader"}, 38},
    {44, {"Воин орков", "Orc warrior"}},
    {45, {"Налётчик", "Reaver"}, 44},
    {47, {"Кулачный боец", "Brawler"}, 44},
    {49, {"Мистик орков", "Orc mystic"}, -1, true},
    {50, {"Голос предков", "Voice of the elders"}, 49},
    {53, {"Воин гномов", "Dwarf warrior"}},
    {54, {"Рудознатец", "Prospector"}, 53},
    {56, {"Мастеровой", "Craftsman"}, 53},
};

}  // namespace

std::span<const CharacterClass> Classes() { return All; }

// Climbs by recursion: 12 leads to 11 and then to 10, which has the flag, so the answer is true.
// From 3 the way is 1, 0, -1; no row has the id -1, which ends the climb with false.
bool IsMystic(int classId) {
  const auto found = std::ranges::find(All, classId, &CharacterClass::id);
  return found != std::end(All) && (found->mystic || IsMystic(found->parent));
}

}  // namespace orvessa::sample
