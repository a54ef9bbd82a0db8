/*
 * Checks the rules of the ability tree, the store that follows the server's ability lists, and the
 * bytes of the matching requests. The same Levels array links the three: the tree validates it,
 * the store fills it from a packet, and Acquire writes it out.
 */
#include <gtest/gtest.h>

#include "state/abilities/ability_requests.h"
#include "state/abilities/ability_store.h"
#include "support/hex.h"
#include "support/state/damage.h"

namespace orvessa {
namespace {

using support::FromHex;

// Skills not named stay at level 0, and a repeated id keeps its last level.
AbilityTree::Levels With(std::initializer_list<std::pair<int, int>> skills) {
  AbilityTree::Levels levels{};
  for (const auto& [id, level] : skills) levels[AbilityTree::IndexOf(id)] = level;
  return levels;
}

TEST(AbilityTree, ARowOpensWithPointsAndAnAbilityWithTheOneBeforeIt) {
  // The first two cases both spend 11 points, but 31058 opens only when 31055 has 2 of them
  // instead of 1. The same valid layout fails with a total of 10, because 3+3+2+2+1 is 11. A lone
  // 31054 fails for want of points spent before its row.
  const struct {
    AbilityTree::Levels levels;
    int total;
    bool valid;
  } cases[] = {
      {With({{31051, 3}, {31052, 3}, {31054, 3}, {31055, 1}, {31058, 1}}), 99, false},
      {With({{31051, 3}, {31052, 3}, {31054, 2}, {31055, 2}, {31058, 1}}), 11, true},
      {With({{31051, 3}, {31052, 3}, {31054, 2}, {31055, 2}, {31058, 1}}), 10, false},
      {With({{31051, 4}}), 99, false},
      {With({{31054, 1}}), 99, false},
      {With({{31098, 1}}), 99, true},  // the third tree begins with two rows
      {With({{31110, 1}}), 99, false},
  };
  for (const auto& one : cases) EXPECT_EQ(AbilityTree::IsValid(one.levels, one.total), one.valid) << &one - cases;
  // A place without an ability gives -1, which must be checked before it is used as an index.
  EXPECT_EQ(AbilityTree::At(2, 2, 2), -1);
  EXPECT_EQ(AbilityTree::Nodes()[AbilityTree::At(3, 4, 1)].id, 31118);
}

// Two unspent points in the second preset, 500 SP, 30 points, of which 8 are in use.
const std::string Head = "fe 6001 01 05000000 02000000 01 f401000000000000 1e000000 08000000 ";
// Holds three pairs of id and level: 31051 at 5, an id 1 that the tree does not know, and 31052 at
// 0. Only the first leaves a mark, lowered to 3.
const std::string List = Head + "03000000 4b790000 05000000  01000000 02000000  4c790000 00000000";

TEST(Abilities, AListReplacesTheLastOne) {
  AbilityStore store;
  ASSERT_TRUE(store.Apply(FromHex(List)));
  const AbilitySnapshot& snapshot = *store.Snapshot();
  EXPECT_EQ(snapshot.Remaining(), 2);
  EXPECT_EQ(snapshot.resetSp, 500);
  EXPECT_EQ(snapshot.levels, With({{31051, 3}}));  // limited to the highest level
  // Refused are a count of 73 with no entries behind it, a preset byte of 3, and a stray byte
  // after a packet that has no body.
  for (const std::string& bad :
       {Head + "49000000", std::string("fe 6001 03") + List.substr(10), std::string("fe 6601 00")})
    EXPECT_THROW(store.Apply(FromHex(bad)), DataError) << bad;
  ASSERT_TRUE(store.Apply(FromHex(Head + "00000000")));
  EXPECT_EQ(store.Snapshot()->levels, AbilityTree::Levels{});
  // Taking the request also clears it, so the second call finds none.
  EXPECT_TRUE(store.Apply(FromHex("fe 6601")) && store.TakeShowRequest() && !store.TakeShowRequest());
  EXPECT_TRUE(store.Apply(FromHex("fe 6801")) && store.TakeCloseRequest());
  EXPECT_FALSE(store.Apply(FromHex("fe 6701")));
}

TEST(AbilityRequests, AreTheseBytes) {
  using R = AbilityRequests;
  // Acquire writes the total, then a count for each of the three trees followed by its pairs. Here
  // the counts are 0, 2 and 0, and 31071 is written before 31072 although it was given after it.
  const std::pair<Bytes, const char*> cases[] = {{R::List(), "d0eb00"},
                                                 {R::Open(), "d0ef00"},
                                                 {R::Close(), "d0f000"},
                                                 {R::Reset(), "d0ec00"},
                                                 {R::Preset(1), "d0800201"},
                                                 {R::Acquire(With({{31072, 1}, {31071, 3}}), 4),
                                                  "d0ea00 04000000 00000000"
                                                  "02000000 5f790000 03000000 60790000 01000000 00000000"}};
  for (const auto& [request, hex] : cases) EXPECT_EQ(Hex(request), support::Wire(hex));
  EXPECT_THROW(R::Preset(2), RangeError);
}

TEST(AbilityDamage, IsSurvived) { ExpectSurvivesDamage(AbilityStore(), {FromHex(List), FromHex("fe6601")}); }

}  // namespace
}  // namespace orvessa
