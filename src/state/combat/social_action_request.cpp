/*
 * Steps a sent gesture through its stages until an echo arrives or the attempts run out. Sent
 * stores the echo count and a deadline; repeated calls of Tick can then yield Settle, Resend and
 * finally Refused. Calling Sent for the resend would start the stages over.
 */
#include "state/combat/social_action_request.h"

namespace orvessa {
namespace {

constexpr std::pair<int, int> SocialIds[] = {{12, 2},  {13, 3},  {14, 4},  {24, 6},  {25, 5},  {26, 7},
                                             {29, 8},  {30, 9},  {31, 10}, {33, 11}, {34, 12}, {35, 13},
                                             {62, 14}, {66, 15}, {87, 28}, {88, 29}, {89, 30}, {95, 22}};
// Updates of a settled move: the move to where the character stands, and its end.
constexpr int UpdatesOfASettledMove = 2;

}  // namespace

int SocialActionRequest::SocialId(int action) {
  for (const auto& [actionId, socialId] : SocialIds) {
    if (actionId == action) return socialId;
  }
  return 0;
}

void SocialActionRequest::Sent(int actionId, const WorldEntity* player, double now) {
  action = actionId;
  stage = player ? Stage::Sent : Stage::Idle;
  echoes = player ? player->socialEchoes : 0;
  deadline = now + AnswerSeconds;
}

SocialActionRequest::Step SocialActionRequest::Tick(const WorldEntity* player, bool standing, double now) {
  if (!player || player->socialEchoes != echoes || (stage == Stage::Settling && !standing)) Cancel();
  if (!Active()) return Step::Wait;
  // The player is not null here, since Tick has already returned without one. Settling ends early
  // after two position updates with the character at rest, for instance from revision 5 to 7.
  const bool settled = stage == Stage::Settling && !player->moving &&
                       std::int64_t(player->positionRevision) - positionRevision >= UpdatesOfASettledMove;
  if (now < deadline && !settled) return Step::Wait;

  if (stage == Stage::Settling) {
    stage = Stage::Resent;
    deadline = now + AnswerSeconds;
    return Step::Resend;
  }
  // The stage becomes Idle first, so Refused is reported once.
  if (std::exchange(stage, Stage::Idle) == Stage::Resent) return Step::Refused;
  if (!standing || player->moving) return Step::Wait;
  stage = Stage::Settling;
  positionRevision = player->positionRevision;
  deadline = now + SettleSeconds;
  return Step::Settle;
}

}  // namespace orvessa
