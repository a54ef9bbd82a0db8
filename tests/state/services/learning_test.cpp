/*
 * Checks the store behind a skill trainer: lists of offers with or without a type, price details,
 * the result and the closing packet. A list without a type takes it from an earlier ExpectNpcList,
 * and details are shown or only remembered depending on whether BeginPrefetch came before them.
 * Both depend on call order, so the tests set up the expectation and then feed the packet.
 */
#include <gtest/gtest.h>

#include "state/skill_learning/skill_learning_requests.h"
#include "support/hex.h"
#include "support/state/damage.h"

namespace orvessa {
namespace {

using support::FromHex;

const std::string Skill = " 9d040000 ", Level = " 02000000 ", Cost = " 2c01000000000000 ",
                  Item = " 39000000 0500000000000000 ";
// All of these speak of skill 1181 at level 2 for 300 points, with 5 of item 57 wherever a
// requirement is listed, so the expected values can be compared across the forms.
const std::string Untyped = "90 0100" + Skill + Level + Cost + "14 00 01 01" + Item + "00",
                  Typed = "fe fb00 0000 0100" + Skill + "0200 0200 14" + Cost + "02",
                  Details = "91" + Skill + Level + Cost + "02000000 01000000 03000000" + Item + "09000000",
                  TypedDetails = "fe fd00" + Skill + Level + Cost + "1400 0000 01000000" + Item + "00000000",
                  Result = "fe 4303" + Skill + Level + "00 00000000";

struct SkillLearning : testing::Test {
  void Take(const std::string& hex) { ASSERT_TRUE(store.Apply(FromHex(hex))) << hex; }
  SkillAcquisitionStore store;
};

TEST_F(SkillLearning, AListWithoutATypeOpensOnlyWhenItIsExpected) {
  // Without an expectation the offers are read but the store stays closed, and no details can be
  // requested for them.
  Take(Untyped);
  EXPECT_FALSE(store.IsOpen() || store.Offers()[0].CanRequestInfo());
  // Apply returns false for these two packets, yet each cancels the expectation, so the list that
  // follows must not open the window.
  for (const char* between : {"19", "1f"}) {
    store.ExpectNpcList(AcquireType::Clan);
    EXPECT_FALSE(store.Apply(FromHex(between)));
    Take(Untyped);
    EXPECT_FALSE(store.IsOpen()) << between;
  }
  store.ExpectNpcList(AcquireType::Clan);
  Take(Untyped);
  const SkillOffer& offer = store.Offers()[0];
  // The type given in advance counts as if the list had carried it.
  EXPECT_TRUE(store.IsOpen() && store.LastListTyped());
  EXPECT_EQ(offer, (SkillOffer{1181, 2, AcquireType::Clan, 300, 20, true, 1, {{0, 57, 5}}}));
}

TEST_F(SkillLearning, APriceThatWasAskedForInTheBackgroundChangesNothingElse) {
  Take(Typed);
  EXPECT_EQ(store.Offers()[0], (SkillOffer{1181, 2, AcquireType::Skills, 300, 20, false, 2}));
  // The next details answer is taken as a background one. It fills the known requirements and
  // leaves the revision and the shown details alone.
  ASSERT_TRUE(store.BeginPrefetch(1181, 2));
  const std::int64_t revision = store.Revision();
  Take(Details);
  EXPECT_TRUE(store.LastWasPrefetch() && !store.Details());
  EXPECT_EQ(store.Revision(), revision);
  EXPECT_EQ(*store.KnownRequirements(1181, 2), (SkillRequirements{{3, 57, 5, 9}}));
  // The prefetch was used up by the answer above, so these details are shown.
  Take(TypedDetails);
  EXPECT_FALSE(store.LastWasPrefetch());
  EXPECT_EQ(store.Details()->minimumLevel, 20);
  // The status byte 00 in this packet means success.
  Take(Result);
  EXPECT_TRUE(store.LastResult()->success);
  // Closing drops the offers but keeps the last result for display.
  Take("94");
  EXPECT_TRUE(!store.IsOpen() && store.Offers().empty() && store.LastResult());
}

TEST_F(SkillLearning, RefusesWhatItDoesNotKnow) {
  // The second packet gives levels 2 and 3 where both must agree, and the third announces 2049
  // offers. The seventh repeats one offer, and the last has a flag that is neither 0 nor 1.
  const std::string cases[] = {
      "fe fb00 0100 0000",
      "fe fb00 0000 0100" + Skill + "0200 0300 14" + Cost + "00",
      "fe fb00 0000 0108",
      "90 0100" + Skill + Level + Cost + "14 01 00 00 00",
      "90 0100" + Skill + Level + Cost + "14 00 02 00 00",
      "90 0100" + Skill + Level + Cost + "14 00 00 00 01",
      "90 0200" + Skill + Level + Cost + "14 00 00 00 00" + Skill + Level + Cost + "14 00 00 00 00",
      "fe 4303" + Skill + Level + "02 00000000"};
  for (const std::string& hex : cases) EXPECT_THROW(store.Apply(FromHex(hex)), DataError) << hex;
}

TEST(SkillLearningRequests, AreTheseBytes) {
  using R = SkillAcquisitionRequests;
  EXPECT_EQ(Hex(R::Info({.skillId = 1181, .level = 2, .acquireType = 2})), "739d0400000200000002000000");
  EXPECT_EQ(Hex(R::Acquire({.skillId = 1181, .level = 2, .acquireType = 0})), "7c9d0400000200000000000000");
  // A level of 65536 needs more than 16 bits. The next line leaves the acquire type out, which is
  // refused too.
  EXPECT_THROW(R::Info({.skillId = 1181, .level = 65536, .acquireType = 0}), ArgumentError);
  EXPECT_THROW(R::Info({.skillId = 1181, .level = 1}), ArgumentError);
}

TEST(SkillLearningDamage, IsSurvived) {
  SkillAcquisitionStore store;
  ExpectSurvivesDamage(store, {FromHex(Untyped), FromHex(Typed), FromHex(Details), FromHex(TypedDetails),
                               FromHex(Result), FromHex("94")});
}

}  // namespace
}  // namespace orvessa
