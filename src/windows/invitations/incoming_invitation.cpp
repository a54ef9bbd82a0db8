#include "windows/invitations/incoming_invitation.h"

#include "runtime/log.h"

namespace orvessa {

void IncomingInvitation::Begin(double packetAge) {
  deadline = Now() + InvitationDuration - std::max(0.0, packetAge);
  actorId = Stores().world.PlayerId();
  ++number;
  if (!opened || slot.Window() != kind) Appear();  // otherwise it replaces the previous invitation
}

void IncomingInvitation::Appear() {
  opened = slot.Window() == GameWindowKind::Closed;
  place = opened ? kind : slot.Window();
  if (opened) slot.Show(kind);
}

void IncomingInvitation::Disappear() {
  if (std::exchange(opened, false) && slot.Window() == kind) slot.Close();
}

void IncomingInvitation::Observe() {
  if (!deadline) return;
  if (Held()) {
    if (Now() >= *deadline) return Reply(number, false).Detach();
    if (slot.Window() == GameWindowKind::Closed) Appear();  // the window behind the invitation was closed
    return;
  }
  deadline.reset();
  if (LeavesNothing()) Disappear();
  opened = false;
}

Task<> IncomingInvitation::Reply(int answered, bool accepted) {
  if (answered != number || !Held() || !Online()) co_return;
  accepted &= Now() < *deadline;
  deadline.reset();
  Disappear();
  if (const auto failure = co_await FailureOf([this, accepted] { return Answer(accepted); }))
    LogWarning("[Invitation] Response failed: ", *failure);
}

WindowFrame IncomingInvitation::Frame() const {
  return {.title = Title(), .maxWidth = 420, .heightPercent = 0, .footer = false};
}

void IncomingInvitation::Build(const ToolkitWindow& window) {
  if (!Held()) return;
  InvitationView view = View();
  view.deadline = *deadline;
  view.seconds = InvitationDuration;
  BuildInvitation(slot, window, view, [this, shown = number](bool accepted) { return Reply(shown, accepted); });
}

}  // namespace orvessa
