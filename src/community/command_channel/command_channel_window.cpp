/*
 * Runs the command channel window: feeds packets to the store, keeps the view state in step with
 * it and sends the requests behind the buttons. Apply compares the store's counters before and
 * after a packet to learn whether the invitation or the membership changed. The request tasks
 * report only on the sending; what comes of a request arrives later as a packet through Apply.
 */
#include "community/command_channel/command_channel_window.h"

#include "community/command_channel/command_channel_senders.h"
#include "state/party/party_store.h"

namespace orvessa {
namespace {

constexpr double RosterSeconds = 2, LeastRosterSeconds = 0.5;

}  // namespace

bool CommandChannelWindow::LeadsParty() const {
  return Stores().party.InParty() && Stores().party.LeaderId() == Stores().world.PlayerId();
}

bool CommandChannelWindow::LeadsChannel() const {
  const WorldEntity* self = Stores().world.Player();
  // The store gives the channel leader by name, so the comparison is by name too. The check for an
  // empty one keeps a character without a name from matching a leader who is not known.
  return store.InChannel() && self && !self->name.empty() && EqualsNoCase(self->name, store.LeaderName());
}

void CommandChannelWindow::Say(std::string text) {
  notice = std::move(text);
  ++changes;
}

bool CommandChannelWindow::Apply(const WorldPacket& packet) {
  const std::int64_t invitation = store.InvitationGeneration(), membership = store.MembershipRevision();
  if (!store.Apply(packet.bytes, Now(), packet.age)) return false;
  if (store.InvitationGeneration() != invitation) {
    inviting = false;
    destroying.armed.clear();
    slot.ShowQuestion(GameWindowKind::CommandChannel);
  }
  if (store.MembershipRevision() != membership) {
    destroying.armed.clear();
    expanded = 0;
    // A closed window does not ask; Open requests the roster when the player gets there.
    if (store.InChannel() && slot.Window() == GameWindowKind::CommandChannel) AskRoster(/*mustBe=*/true).Detach();
  }
  return true;
}

void CommandChannelWindow::Observe() {
  // An invitation left until its deadline is declined the same way as with the button.
  if (store.Inviter() && Now() >= store.InvitationDeadline()) Answer(store.InvitationGeneration(), false).Detach();
}

void CommandChannelWindow::Open() {
  Say("");
  if (Stores().party.InParty()) AskRoster(/*mustBe=*/true).Detach();
}

void CommandChannelWindow::Close() {
  destroying.armed.clear();
  inviting = false;
  Say("");
}

void CommandChannelWindow::Reset() {
  Close();
  store.Reset();
  inviteName.clear();
  // Forgets the last request, so that its time limit does not hold back the first one after the
  // reset.
  rosterAskedAt.reset();
  expanded = 0;
}

// ---- Requests

Task<> CommandChannelWindow::Answer(std::int64_t generation, bool accepted) {
  // The invitation is taken before the world check, so outside the world it is used up without an
  // answer being sent.
  if (!store.TakeInvitation(generation) || !InWorld()) co_return;
  if (co_await FailureOf(senders::AnswerCommandChannel, accepted))
    Say(L::T("Ответ не отправлен. Проверьте подключение."));
}

Task<> CommandChannelWindow::AskRoster(bool mustBe) {
  const double wait = mustBe ? LeastRosterSeconds : RosterSeconds;
  if (!InWorld() || (rosterAskedAt && Now() - *rosterAskedAt < wait)) co_return;
  // Noted before sending, so a failed attempt counts towards the limit too. After a request at
  // 10.0 a refresh at 11.5 is dropped, while a call with `mustBe` at 10.5 goes out.
  rosterAskedAt = Now();
  if (co_await FailureOf(senders::CommandChannelCommand, std::int32_t(CommandChannelRequests::InfoCommand)))
    Say(L::T("Запрос не отправлен. Проверьте подключение."));
}

Task<> CommandChannelWindow::Command(CommandChannelRequests::Command command) {
  if (!InWorld()) co_return;
  if (co_await FailureOf(senders::CommandChannelCommand, std::int32_t(command)))
    Say(L::T("Запрос не отправлен. Проверьте подключение."));
}

Task<> CommandChannelWindow::Invite(std::string name) {
  name = Trim(name);
  if (!InWorld() || !IsPlayerName(name)) co_return;
  if (co_await FailureOf(senders::InviteToCommandChannel, name)) {
    Say(L::T("Приглашение не отправлено. Проверьте подключение."));
    co_return;
  }
  // Reached only after a successful send; on failure the typed name stays for another try.
  inviteName.clear();
  inviting = false;
  Say(L::F("Приглашение отправлено: {0}", name));
}

Task<> CommandChannelWindow::Oust(std::string leader) {
  if (!InWorld()) co_return;
  if (co_await FailureOf(senders::OustFromCommandChannel, leader))
    Say(L::T("Запрос не отправлен. Проверьте подключение."));
}

Task<> CommandChannelWindow::ToggleParty(std::int32_t leaderId) {
  destroying.armed.clear();
  // Pressing the unfolded party folds it: 7 becomes 0. Pressing party 9 while 7 is open switches
  // to 9.
  expanded = expanded == leaderId ? 0 : leaderId;
  ++changes;
  if (expanded == 0 || store.MembersOf(leaderId) || !InWorld()) co_return;
  // Comes before the send, so the store is prepared before an answer can arrive.
  store.ExpectMembers(leaderId);
  if (co_await FailureOf(senders::RequestCommandChannelParty, leaderId))
    Say(L::T("Запрос не отправлен. Проверьте подключение."));
}

Task<> CommandChannelWindow::Armed(std::string key, AsyncAction action) {
  ++changes;
  return destroying.Press(key, Now()) ? action() : Task<>::Done();
}

}  // namespace orvessa
