#include "windows/invitations/incoming_invitation.h"

#include "runtime/log.h"
#include "windows/chat/chat_lines.h"

namespace orvessa {

void IncomingInvitation::Begin(double packetAge) {
  Hold(packetAge);
  if (waits) Ask();
}

void IncomingInvitation::Ask() {
  if (!slot.IsBusy()) return Appear();
  chat.TellAtTop(News(), [this, told = number] {
    if (told == number) ShowNow();
  });
}

std::string IncomingInvitation::News() const {
  const InvitationView view = View();
  return Concat(view.player, " · ", view.detail);
}

void IncomingInvitation::Hold(double packetAge) {
  const bool replacesPrevious = deadline && !waits && place == slot.Window();
  deadline = Now() + InvitationDuration - std::max(0.0, packetAge);
  actorId = Stores().world.PlayerId();
  ++number;
  waits = !replacesPrevious;
  if (waits) place = GameWindowKind::Closed;  // nowhere yet
}

void IncomingInvitation::ShowNow() {
  if (waits && Held()) Appear();
}

void IncomingInvitation::Appear() {
  waits = false;
  chat.ForgetAtTop(News());
  opened = slot.Window() == GameWindowKind::Closed;
  place = opened ? kind : slot.Window();
  if (opened) slot.Show(kind);
}

void IncomingInvitation::Disappear() {
  if (std::exchange(opened, false)) slot.Close(kind);
}

void IncomingInvitation::Observe() {
  if (!deadline) return;
  if (Held()) {
    if (Now() >= *deadline) return Reply(number, false).Detach();
    // The player has finished what he was doing, or the window behind the invitation has gone.
    if (*deadline - Now() < ShortestQuestion) return;
    if (!waits && !slot.IsOpen(place)) {
      waits = true;
      place = GameWindowKind::Closed;
      Ask();
    } else if (waits && !slot.IsBusy()) {
      Appear();
    }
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
