#include "windows/invitations/incoming_invitation.h"

#include "runtime/log.h"

namespace orvessa {

void IncomingInvitation::Begin(double packetAge) {
  deadline = Now() + InvitationDuration - std::max(0.0, packetAge);
  actorId = Stores().world.PlayerId();
  ++number;
  slot.Show(kind);
}

void IncomingInvitation::Observe() {
  if (!deadline) return;
  if (Held()) {
    if (Now() >= *deadline) Reply(number, false).Detach();
    return;
  }
  deadline.reset();
  if (slot.Window() == kind && LeavesNothing()) slot.Close();
}

Task<> IncomingInvitation::Reply(int answered, bool accepted) {
  if (answered != number || !Held() || !Online()) co_return;
  accepted &= Now() < *deadline;
  deadline.reset();
  if (slot.Window() == kind) slot.Close();
  if (const auto failure = co_await FailureOf([this, accepted] { return Answer(accepted); }))
    LogWarning("[Invitation] Response failed: ", *failure);
}

WindowFrame IncomingInvitation::Frame() const {
  return {.title = Title(), .maxWidth = 420, .heightPercent = 0, .footer = false};
}

void IncomingInvitation::Build(const ToolkitWindow& window) {
  InvitationView view = View();
  view.deadline = *deadline;
  view.seconds = InvitationDuration;
  BuildInvitation(slot, window, view, [this, shown = number](bool accepted) { return Reply(shown, accepted); });
}

}  // namespace orvessa
