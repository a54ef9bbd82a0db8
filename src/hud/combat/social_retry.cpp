/*
 * Repeats a social action that has had no answer: Sent records it, and UpdateSocialRequest then
 * asks the request for its next step, which may be to wait, settle the movement or send again.
 */
#include "hud/combat/social_retry.h"

#include "controls/movement/movement.h"
#include "controls/targeting/combat_interaction.h"
#include "session/senders/action_senders.h"

namespace orvessa {

void SocialRetry::Sent(int actionId) { request.Sent(actionId, m.Player(), m.Now()); }

bool SocialRetry::Standing() const {
  const WorldEntity* player = m.LivingPlayer();
  if (!player || player->sitting || player->fakeDeath || player->Mounted() || player->passenger) return false;
  // A stop still outstanding counts as moving, so the request is not told too early that the
  // player stands.
  const bool going = m.state.wasMoving || m.state.route.Active() || m.state.commands.StopOutstanding();
  return player->movementMedium == 0 && !going && !combat.CastingOwn() && !combat.IsAttacking(player->objectId);
}

void SocialRetry::UpdateSocialRequest() {
  if (!request.Active()) return;
  if (!m.Entered()) return Cancel();
  switch (request.Tick(m.Player(), Standing(), m.Now())) {
    case SocialActionRequest::Step::Wait: break;
    case SocialActionRequest::Step::Settle:
      LogInfo("[OVSocial] no answer to action ", request.Action(), " · settling the stale move intention");
      // The destination is the player's own position, so this replaces the move intention without
      // going anywhere.
      m.state.commands.Move(m.LogicalPlayerPosition());
      m.player.FlushMovement();
      break;
    case SocialActionRequest::Step::Resend: ResendSocialAction().Detach(); break;
    case SocialActionRequest::Step::Refused:
      LogWarning("[OVSocial] action ", request.Action(), " refused by the server twice");
      break;
  }
}

Task<> SocialRetry::ResendSocialAction() {
  try {
    co_await senders::UseAction(*m.client.session, request.Action(), combat.forceAttack, /*shift=*/false);
  } catch (const std::exception& error) {
    // Without this the request would stay active and go on asking for steps after a resend that
    // failed.
    Cancel();
    LogWarning("[OVSocial] resend failed · ", error.what());
  }
}

}  // namespace orvessa
