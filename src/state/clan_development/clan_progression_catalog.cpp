/*
 * Holds the fixed tables of clan progression and answers lookups in them: figures by clan level,
 * masteries, timed skills and missions. The tables are constants with static storage, so the spans
 * and pointers handed out stay valid while the program runs. Levels are found by position, and
 * anything outside the table gives zeros. Masteries and missions are searched by id, and an
 * unknown id gives null.
 */
#include "state/clan_development/clan_progression_catalog.h"

#include <algorithm>

namespace orvessa {
namespace {

using Catalog = ClanProgressionCatalog;
using Pair = Catalog::Pair;
using enum Catalog::MissionEvent;

struct Level {
  std::int32_t cost, members, elite;
};
// The position is the level, starting at 0: LevelAt(2) gives 140000, 20 and 0. LevelAt checks
// against MaximumLevel and not against the size of this array, so the two must be changed
// together.
constexpr Level Levels[] = {{35000, 10, 0},      {80000, 15, 0},      {140000, 20, 0},     {315000, 30, 0},
                            {560000, 40, 0},     {965000, 42, 8},     {2690000, 68, 12},   {4050000, 85, 15},
                            {5930000, 94, 16},   {7560000, 102, 18},  {11830000, 111, 19}, {19110000, 120, 20},
                            {27300000, 128, 22}, {36400000, 137, 23}, {46410000, 145, 25}, {0, 171, 29}};

// The number in the name is the id of the mastery that uses the list. Lists continue one another:
// 19543 stands with 1 in Skills1, with 2 in Skills2 and so on up to 6 in Skills6.
constexpr Pair Skills1[] = {{19543, 1}, {19544, 1}, {19545, 1}, {391, 1}};
constexpr Pair Skills2[] = {{19543, 2}, {19544, 2}, {19545, 2}, {19007, 1}};
constexpr Pair Skills3[] = {{19543, 3}, {19544, 3}, {19545, 3}, {19112, 1}};
constexpr Pair Skills7[] = {{19531, 1}, {19532, 1}};
constexpr Pair Skills8[] = {{19531, 2}, {19532, 2}};
constexpr Pair Skills9[] = {{19531, 3}, {19532, 3}, {19533, 1}};
constexpr Pair Skills12[] = {{19013, 1}, {19535, 1}};
constexpr Pair Skills13[] = {{19113, 1}, {19535, 2}};
constexpr Pair Skills14[] = {{19114, 1}, {19535, 3}, {19536, 1}};
constexpr Pair Skills4[] = {{19543, 4}, {19544, 4}, {19545, 4}, {19008, 1}};
constexpr Pair Skills10[] = {{19531, 4}, {19534, 1}};
constexpr Pair Skills15[] = {{15094, 1}, {19537, 1}};
constexpr Pair Skills11[] = {{19534, 2}};
constexpr Pair Skills16[] = {{19537, 2}};
constexpr Pair Skills5[] = {{19543, 5}, {19544, 5}, {19545, 5}};
constexpr Pair Skills6[] = {{19543, 6}, {19544, 6}, {19545, 6}};
// The rows are not sorted by id: 7 follows 3, and 4 comes after 14. FindMastery searches by id, so
// a row's position must not be used in its place. Each row only refers to its skill list, which is
// why the lists are separate constants that live as long as the table.
constexpr Catalog::Mastery AllMasteries[] = {
    {1, 5, 10000, 0, 0, Skills1},     {2, 6, 10000, 1, 0, Skills2},     {3, 7, 10000, 2, 0, Skills3},
    {7, 8, 30000, 3, 0, Skills7},     {8, 9, 30000, 7, 0, Skills8},     {9, 10, 30000, 8, 0, Skills9},
    {12, 8, 30000, 3, 0, Skills12},   {13, 9, 30000, 12, 0, Skills13},  {14, 10, 30000, 13, 0, Skills14},
    {4, 11, 50000, 9, 14, Skills4},   {10, 12, 50000, 4, 0, Skills10},  {15, 12, 50000, 4, 0, Skills15},
    {11, 13, 50000, 10, 0, Skills11}, {16, 13, 50000, 15, 0, Skills16}, {5, 14, 100000, 11, 16, Skills5},
    {6, 15, 100000, 5, 0, Skills6},
};
// Ties the table to the count in the header, so adding or removing a row without changing
// MasteryCount does not compile.
static_assert(std::size(AllMasteries) == Catalog::MasteryCount);

// There is no lookup by id for these; callers get the whole table from TimedSkills.
constexpr Catalog::TimedSkill AllTimedSkills[] = {
    {19538, 4, 40000}, {19539, 9, 30000}, {19540, 11, 50000}, {19541, 14, 30000}, {19542, 16, 50000}};

// Named after the first mission that uses it; 1103, 1105 and 1107 share this list.
constexpr Pair Rewards1101[] = {{82305, 1}};
constexpr Pair Rewards1104[] = {{82305, 1}, {47562, 1}};
// The target lists carry the id of their mission in the name, and each is used by that mission
// alone.
constexpr std::int32_t Targets2101[] = {29001, 29014, 25283, 25286};
constexpr std::int32_t Targets4101[] = {40227, 40231, 47382, 27673, 47428, 81054, 81140};
constexpr std::int32_t Targets4103[] = {48830, 80441, 80442, 29789, 48848, 60000, 80612};
constexpr std::int32_t Targets4104[] = {29776, 48497, 48755, 48857, 60182, 60186, 80748, 81759};
constexpr std::int32_t Targets4105[] = {60179, 80747, 80842, 81011, 81460, 81747};
constexpr std::int32_t Targets4106[] = {29791, 80061, 80062, 80063, 80435, 80436, 80437, 80438, 80439, 80440,
                                        80753, 80754, 80755, 80817, 80818, 80819, 80820, 80832, 81012};
constexpr std::int32_t Targets4107[] = {48642, 60183, 60187, 80797, 80852, 81013, 81892};
constexpr std::int32_t Targets4108[] = {81358, 82134, 80996, 80905, 80997, 80906, 80998, 80960};
// The last two entries of a row are its targets and its rewards, and {} leaves a list empty.
// Mission 1101 has only rewards, 2101 only targets and 2103 neither, so callers must expect empty
// spans.
constexpr Catalog::Mission AllMissions[] = {
    {1101, Monster, 40, 0, 0, 800, 280, 1500, {}, Rewards1101},
    {1103, Raid, 76, 0, 0, 6, 280, 1500, {}, Rewards1101},
    {1104, Fish, 1, 0, 0, 20, 220, 1000, {}, Rewards1104},
    {1105, Augment, 40, 0, 0, 5, 220, 1000, {}, Rewards1101},
    {1107, OlympiadFight, 76, 10, 14, 5, 250, 1500, {}, Rewards1101},
    {2101, Raid, 76, 0, 0, 3, 100, 1000, Targets2101, {}},
    {2103, SiegeAttack, 76, 10, 14, 1, 250, 2500, {}, {}},
    {2104, SiegeDefence, 76, 10, 14, 1, 250, 2500, {}, {}},
    {2107, OlympiadWin, 76, 10, 14, 15, 250, 2500, {}, {}},
    {2108, Hero, 76, 10, 14, 1, 350, 3500, {}, {}},
    {4101, ItemUse, 40, 0, 0, 24, 25, 250, Targets4101, {}},
    {4103, ItemUse, 40, 0, 0, 8, 25, 250, Targets4103, {}},
    {4104, ItemUse, 40, 0, 0, 8, 25, 250, Targets4104, {}},
    {4105, ItemUse, 40, 0, 0, 8, 25, 250, Targets4105, {}},
    {4106, ItemUse, 40, 0, 0, 4, 25, 250, Targets4106, {}},
    {4107, ItemUse, 40, 0, 0, 8, 25, 250, Targets4107, {}},
    {4108, ItemUse, 40, 0, 0, 3, 25, 250, Targets4108, {}},
};

// Returns a reference, so the fallback has to be static. Negative levels and levels above the
// maximum get its zeros instead of reading outside the table.
const Level& LevelAt(std::int32_t level) {
  static constexpr Level None{};
  return level >= 0 && level <= Catalog::MaximumLevel ? Levels[level] : None;
}

// Works for any row type with a member `id`. The span is a local copy, but the pointer leads into
// the table behind it and so outlives the call.
template <class T>
const T* FindIn(std::span<const T> all, std::int32_t id) {
  const auto found = std::ranges::find(all, id, &T::id);
  return found == all.end() ? nullptr : &*found;
}

}  // namespace

// 0 has two meanings here: the last row of the table has no cost, and a level outside the table
// gives the same.
std::int32_t ClanProgressionCatalog::LevelCost(std::int32_t level) { return LevelAt(level).cost; }
std::int32_t ClanProgressionCatalog::LevelMembers(std::int32_t level) { return LevelAt(level).members; }
std::int32_t ClanProgressionCatalog::LevelElite(std::int32_t level) { return LevelAt(level).elite; }
// The span from Masteries() is passed because T can't be deduced from the plain array.
const Catalog::Mastery* ClanProgressionCatalog::FindMastery(std::int32_t id) { return FindIn(Masteries(), id); }
const Catalog::Mission* ClanProgressionCatalog::FindMission(std::int32_t id) { return FindIn(Missions(), id); }
std::span<const Catalog::Mastery> ClanProgressionCatalog::Masteries() { return AllMasteries; }
std::span<const Catalog::TimedSkill> ClanProgressionCatalog::TimedSkills() { return AllTimedSkills; }
std::span<const Catalog::Mission> ClanProgressionCatalog::Missions() { return AllMissions; }

}  // namespace orvessa
