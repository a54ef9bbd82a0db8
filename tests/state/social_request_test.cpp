/*
 * Drives a SocialActionRequest, sent at time 0, through Tick at chosen times; its answer depends
 * on the time passed, the player's revision and echo counters, and whether he stands.
 */
#include <gtest/gtest.h>

#include "state/combat/social_action_request.h"

namespace orvessa {
namespace {

using enum SocialActionRequest::Step;

struct SocialRequest : testing::Test {
  SocialRequest() { request.Sent(12, &player, 0); }
  SocialActionRequest::Step At(double now, bool standing = true) { return request.Tick(&player, standing, now); }

  WorldEntity player;
  SocialActionRequest request;
};

TEST_F(SocialRequest, WithoutAnEchoTheMoveIsSettledAndTheGestureAskedForOnceMore) {
  EXPECT_EQ(At(0.69), Wait);
  EXPECT_EQ(At(0.7), Settle);
  // One new position is not enough; the second brings the resend at 0.9 without a longer wait.
  ++player.positionRevision;
  EXPECT_EQ(At(0.8), Wait);
  ++player.positionRevision;
  EXPECT_EQ(At(0.9), Resend);
  EXPECT_EQ(At(1.5), Wait);
  EXPECT_EQ(At(1.7), Refused);
  EXPECT_EQ(At(5), Wait);
}

TEST_F(SocialRequest, ASilentServerIsNotWaitedForAndAnEchoEndsIt) {
  EXPECT_EQ(At(1), Settle);
  EXPECT_EQ(At(2.1), Wait);
  // With no new position, the resend comes between 1.1 and 1.3 seconds after Settle.
  EXPECT_EQ(At(2.3), Resend);
  ++player.socialEchoes;
  EXPECT_EQ(At(5), Wait);
  EXPECT_FALSE(request.Active());
}

TEST_F(SocialRequest, WhoDoesSomethingElseMeanwhileIsNotStoppedForIt) {
  EXPECT_EQ(At(1, /*standing=*/false), Wait);
  EXPECT_FALSE(request.Active());
}

}  // namespace
}  // namespace orvessa
