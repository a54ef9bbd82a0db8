/*
 * Checks that cooldowns and pending casts follow the clock passed into the calls, and that the
 * request for a ground skill has the expected bytes.
 */
#include <gtest/gtest.h>

#include "state/combat/combat_skill_cooldowns.h"
#include "state/inventory/inventory_requests.h"
#include "support/hex.h"

namespace orvessa {
namespace {

constexpr int Own = 7, NoGroup = -1;

TEST(Cooldowns, AreTheOwnOnesSharedByAGroupAndNeverShortened) {
  CombatSkillCooldowns cooldowns;
  cooldowns.Observe({.casterId = 8, .skillId = 1, .reuseGroup = NoGroup, .reuseMilliseconds = 9000}, Own, 0);
  cooldowns.Observe({.casterId = Own, .skillId = 2, .reuseGroup = 50, .reuseMilliseconds = 9000}, Own, 0);
  cooldowns.Observe({.casterId = Own, .skillId = 3, .reuseGroup = 50, .reuseMilliseconds = 1000}, Own, 1);
  EXPECT_EQ(cooldowns.Remaining(1, NoGroup, 2), 0);
  // The cooldown from 0 to 9 seconds outlasts the one from 1 to 2 that skill 3 brings to the same
  // group. At 2.5 it leaves 6.5, rounded up to 7.
  EXPECT_EQ(cooldowns.Remaining(4, 50, 2.5), 7);
  EXPECT_EQ(cooldowns.Progress(3, 50, 2)->length, 9);
  EXPECT_FALSE(cooldowns.Progress(2, 50, 9));
}

TEST(Cooldowns, ASkillIsNotAskedForTwiceWhileItsAnswerOrItsCastIsDue) {
  CombatSkillCooldowns cooldowns;
  cooldowns.CastRequested(1, 0);
  EXPECT_TRUE(cooldowns.CastBusy(1, 0.7));
  EXPECT_FALSE(cooldowns.CastBusy(2, 0.7));
  EXPECT_FALSE(cooldowns.CastBusy(1, 0.9)) << "no answer came";
  cooldowns.CastStarted(1, 3);
  EXPECT_TRUE(cooldowns.CastBusy(1, 3.1));
  EXPECT_FALSE(cooldowns.CastBusy(1, 3.2));
  cooldowns.CastRequested(1, 4);
  cooldowns.CastRefused(4.1);
  // Without the refusal the request from 4 would still be waiting at 4.2, as 0.7 was not too long
  // above.
  EXPECT_FALSE(cooldowns.CastBusy(1, 4.2));
}

TEST(GroundSkill, IsSentWithItsPlaceBeforeItsNumber) {
  EXPECT_EQ(InventorySkillRequests::GroundSkill({1, 2, -1}, 0x1B60, true, false),
            support::FromHex("D0 4100 01000000 02000000 FFFFFFFF 601B0000 01000000 00"));
}

}  // namespace
}  // namespace orvessa
