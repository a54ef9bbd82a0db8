/*
 * Runs the time limit of another player's question and makes sure that it is answered at most
 * once. An engaged deadline marks a pending invitation: Begin sets it, and Reply, Observe or Reset
 * clears it.
 */
#include "windows/invitations/incoming_invitation.h"

#include "runtime/log.h"

namespace orvessa {

void IncomingInvitation::Begin(double packetAge) {
  // A packet that is 4 seconds old leaves 15 - 4 = 11 seconds; a negative age counts as 0.
  deadline = Now() + InvitationDuration - std::max(0.0, packetAge);
  actorId = Stores().world.PlayerId();
  ++number;
  seen = false;
  if (MayOpen()) slot.ShowQuestion(kind);
}

void IncomingInvitation::Observe() {
  if (!deadline) return;
  if (Held()) {
    if (Now() >= *deadline) Refuse();
    return;
  }
  // The store or the player has changed, so the invitation ends without an answer.
  deadline.reset();
  if (LeavesNothing()) slot.Close(kind);
}

Task<> IncomingInvitation::Reply(int answered, bool accepted) {
  if (answered != number || !Held() || !Online()) co_return;
  accepted &= Now() < *deadline;
  // Cleared before the await: Held() is false from here on, so a second press sends nothing.
  deadline.reset();
  slot.Close(kind);
  if (const auto failure = co_await FailureOf([this, accepted] { return Answer(accepted); }))
    LogWarning(kind == GameWindowKind::Duel ? "[Duel] Answer failed: " : "[Invitation] Response failed: ", *failure);
}

WindowFrame IncomingInvitation::Frame() const {
  return {.title = Title(), .maxWidth = 420, .heightPercent = 0, .footer = false};
}

void IncomingInvitation::Build(const ToolkitWindow& window) {
  if (!Held()) return;
  seen = true;
  InvitationView view = View();
  view.deadline = *deadline;
  view.seconds = InvitationDuration;
  BuildInvitation(slot, window, view, [this, shown = number](bool accepted) { return Reply(shown, accepted); });
}

}  // namespace orvessa
