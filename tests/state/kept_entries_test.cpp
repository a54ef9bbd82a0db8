/*
 * Feeds a store entries with fresh ids until it refuses one, then compares the number kept with
 * the expected limit. A packet builder turns an id into the bytes of one entry, so the same loop
 * serves every store. The first id is sent again at the end, because a full store must still take
 * an entry it already holds.
 */
#include <gmock/gmock.h>

#include "protocol/wire_writer.h"
#include "state/clan_search/clan_recruit_store.h"
#include "state/residences/residence_store.h"
#include "state/skill_learning/skill_learning_store.h"

namespace orvessa {
namespace {

// Returns how many entries a store keeps when a server never stops sending new ones, and whether it still takes the
// first.
template <class Store>
std::pair<int, bool> Kept(const std::function<Bytes(int id)>& packet) {
  // Ends the loop for a store without a limit, which then reports 1048576 and fails the comparison
  // instead of running on.
  constexpr int Endless = 1 << 20;
  Store store;
  int kept = 0;
  // Refusal may be a false result or a DataError; either way kept counts only the entries that
  // were accepted.
  try {
    while (kept < Endless && store.Apply(packet(kept + 1))) ++kept;
  } catch (const DataError&) {
  }
  return {kept, store.Apply(packet(1))};
}

TEST(KeptEntries, HaveALimitHoweverManyAServerTells) {
  const auto siege = [](int opcode) {
    return [=](int id) { return WireWriter().C(opcode).D(id).Zeros(5 * 4).Bytes(); };
  };
  EXPECT_EQ(Kept<ResidenceStore>(siege(ResidenceOpcode::AttackerList)), std::pair(256, true));
  EXPECT_EQ(Kept<ResidenceStore>(siege(ResidenceOpcode::DefenderList)), std::pair(256, true));

  const auto detail = [](int clan) {
    return WireWriter().C(0xFE).H(0x143).D(clan).D(0).S("").S("").Zeros(2 * 4).Bytes();
  };
  const auto message = [](int player) { return WireWriter().C(0xFE).H(0x146).D(player).S("").Bytes(); };
  EXPECT_EQ(Kept<ClanRecruitStore>(detail), std::pair(ClanRecruitStore::MaximumTexts, true));
  EXPECT_EQ(Kept<ClanRecruitStore>(message), std::pair(ClanRecruitStore::MaximumTexts, true));

  const auto price = [](int skill) {
    return WireWriter().C(SkillLearningOpcode::Details).D(skill).D(1).Q(0).Zeros(2 * 4).Bytes();
  };
  EXPECT_EQ(Kept<SkillAcquisitionStore>(price), std::pair(SkillAcquisitionStore::MaximumKnownSkills, true));
}

}  // namespace
}  // namespace orvessa
