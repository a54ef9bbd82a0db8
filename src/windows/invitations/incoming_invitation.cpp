#include "windows/invitations/incoming_invitation.h"

#include "runtime/log.h"
#include "windows/chat/chat_lines.h"

namespace orvessa {

void IncomingInvitation::Begin(double packetAge) {
  deadline = Now() + InvitationDuration - std::max(0.0, packetAge);
  actorId = Stores().world.PlayerId();
  ++number;
  if (slot.IsSteering()) {
    place = kind;
    const InvitationView view = View();
    chat.TellAtTop(Concat(view.player, " · ", view.detail), [this, told = number] {
      if (told == number && Held()) Appear();
    });
  } else if (!opened || slot.Window() != kind) {  // otherwise it replaces the previous invitation
    Appear();
  }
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
    // The player has finished what he was doing, or the window behind the invitation was closed.
    const bool mayAppear = !slot.IsSteering() && *deadline - Now() >= ShortestQuestion;
    if (slot.Window() == GameWindowKind::Closed && mayAppear) Appear();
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
