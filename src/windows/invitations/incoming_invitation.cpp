#include "windows/invitations/incoming_invitation.h"

#include "runtime/log.h"
#include "windows/chat/chat_lines.h"

namespace orvessa {

void IncomingInvitation::Begin(double packetAge) {
  const bool replacesPrevious = deadline && place != GameWindowKind::Closed && place == slot.Window();
  ForgetNews();
  deadline = Now() + InvitationDuration - std::max(0.0, packetAge);
  actorId = Stores().world.PlayerId();
  ++number;
  if (!replacesPrevious) Ask();
}

void IncomingInvitation::Ask() {
  place = GameWindowKind::Closed;  // nowhere yet
  opened = false;
  if (Now() >= *deadline) return;  // it has arrived too late, perhaps after a pause of the app
  if (MayAsk(slot)) return Appear();
  const InvitationView view = View();
  news = Concat(view.player, " · ", view.detail);
  chat.TellAtTop(news, [this, told = number] {
    if (told == number && Held()) Appear();
  });
}

void IncomingInvitation::Appear() {
  ForgetNews();
  opened = slot.Window() == GameWindowKind::Closed;
  place = opened ? kind : slot.Window();
  if (opened) slot.Show(kind);
}

void IncomingInvitation::Disappear() {
  if (std::exchange(opened, false)) slot.Close(kind);
}

void IncomingInvitation::ForgetNews() { chat.ForgetAtTop(std::exchange(news, {})); }

void IncomingInvitation::Observe() {
  if (!deadline) return;
  if (Held()) {
    if (Now() >= *deadline) return Reply(number, false).Detach();
    if (place != GameWindowKind::Closed && !slot.IsOpen(place)) Ask();  // the window behind the invitation has gone
    return;
  }
  deadline.reset();
  ForgetNews();
  if (LeavesNothing()) Disappear();
  opened = false;
}

void IncomingInvitation::Reset() {
  deadline.reset();
  news.clear();
  opened = false;
}

Task<> IncomingInvitation::Reply(int answered, bool accepted) {
  if (answered != number || !Held() || !Online()) co_return;
  accepted &= Now() < *deadline;
  deadline.reset();
  ForgetNews();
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
