/*
 * Sends the party window's requests and decides when each is over. Perform records a baseline of
 * the party's state, sends the request and leaves the operation pending; each party packet then
 * reaches Received, where Outcome judges whether it settles the operation and Complete clears it.
 * Member actions and loot proposals are first captured as a question, which is checked against the
 * party's state again before sending. Observe drops stale questions and marks a late operation as
 * uncertain. A pending operation makes Ready false, so Perform starts nothing else until it is
 * settled or abandoned.
 */
#include "community/party/party_panel.h"

#include <algorithm>

#include "session/senders/action_senders.h"
#include "session/senders/party_senders.h"
#include "windows/frame/party_records.h"
#include "windows/invitations/party_invitation.h"

namespace orvessa {
namespace {

// After this many seconds Observe calls the outcome unknown; it does not cancel the request. Loot
// requests wait longer because their result closes a vote among the members.
constexpr double AnswerSeconds = 15, VoteSeconds = 35;

bool IsAboutLoot(PartyOperation operation) {
  return operation == PartyOperation::LootProposal || operation == PartyOperation::LootAnswer;
}

bool IsNewRoster(int packet) { return packet == PartyOpcode::Roster || packet == PartyOpcode::MemberAdded; }

bool ChangesRoster(int packet) {
  return IsNewRoster(packet) || packet == PartyOpcode::Ended || packet == PartyOpcode::MemberRemoved;
}

}  // namespace

PartyPanel::PartyPanel(WindowSlot& slot, PartyRecords& records, PartyInvitation& invitation)
    : GameWindow(slot), operation{AnswerSeconds}, received(records.Received.Subscribe([this] { Received(); })) {
  invitation.accept = [this] { return AcceptFromDialog(); };
}

bool PartyPanel::OwnsContext() const { return Online() && Party().Owns(OwnId()); }

// The loot question compares all three values, so a new owner, a changed membership or a new
// leader makes it stale.
PartyPanel::Baseline PartyPanel::Current() const {
  return {Party().OwnerEpoch(), Party().MembershipRevision(), Party().LeaderId()};
}

bool PartyPanel::HasMemberNamed(std::string_view wanted) const {
  return std::ranges::any_of(*Party().Members(),
                             [wanted](const auto& entry) { return EqualsNoCase(entry.second.name, wanted); });
}

bool PartyPanel::CanInvite(std::string_view player) const {
  const WorldEntity* self = Stores().world.Player();
  return Ready() && self && Party().CanInvite(OwnId(), player) && !EqualsNoCase(self->name, player);
}

// ---- Sending

Task<bool> PartyPanel::Perform(PartyOperation kind, AsyncAction request, std::string player) {
  // Nothing is awaited between this check and Begin, so a second press finds the operation pending
  // and sends nothing.
  if (!Ready()) co_return false;
  operation.seconds = IsAboutLoot(kind) ? VoteSeconds : AnswerSeconds;
  operation.Begin(kind, Now());
  uncertain = false;
  // Taken before sending, because Outcome looks for differences from these values. Taken after the
  // await, they could already include the answer, which would then look like no change.
  asked = Current();
  lootResultBefore = Party().LootResultRevision();
  requestedName = std::move(player);
  const int own = operation.serial;
  Say("");
  const std::optional<std::string> failure = co_await FailureOf(std::move(request));
  // Another operation may be outstanding by now; this one's failure must not mark that one as
  // uncertain.
  if (own != operation.serial) co_return false;
  if (!failure) co_return true;
  // A failure does not prove that the server got nothing, so the operation stays pending rather
  // than being freed for another try.
  uncertain = true;
  Say(Online() ? L::T("Результат действия неизвестен: ") + *failure
               : L::T("Соединение прервано; результат действия неизвестен"));
  co_return false;
}

Task<> PartyPanel::Invite(std::string player, int lootRule) {
  Party().ObserveActor(OwnId());
  if (!CanInvite(player)) {
    Say(L::T("Приглашение недоступно: проверь имя, лидера и свободное место в группе"));
    co_return;
  }
  if (!Between(lootRule, 0, PartyLootRule::Last)) {
    Say(L::T("Выбери правило добычи"));
    co_return;
  }
  if (Party().InParty()) lootRule = Party().LootRule();
  const auto request = [this, player, lootRule] { return senders::InviteParty(Session(), player, lootRule); };
  co_await Perform(PartyOperation::Invite, request, player);
}

Task<> PartyPanel::Answer(bool accepted) {
  const std::int64_t generation = Party().InvitationGeneration();
  if (!Ready() || !Party().CanAnswerInvitation(OwnId(), generation)) co_return;
  const auto request = [this, accepted] { return senders::AnswerParty(Session(), accepted); };
  if (!co_await Perform(PartyOperation::AcceptInvitation, request)) co_return;
  // A refusal is complete once sent. An acceptance only loses its prompt here and stays pending
  // until Outcome sees a roster.
  if (Party().DismissInvitation(generation) && !accepted) Complete(L::T("Приглашение отклонено"));
}

// The dialog has closed already, so this answer must be sent whatever else is outstanding.
Task<bool> PartyPanel::AcceptFromDialog() {
  if (Ready()) {
    co_await Answer(true);
    co_return true;  // this window shows the failure
  }
  // Goes around Perform, so the outstanding operation keeps its own baseline and serial.
  Party().DismissInvitation();
  co_return co_await senders::AnswerParty(Session(), true);
}

// ---- Membership

void PartyPanel::OpenMemberAction(PartyMemberActionKind kind, std::int32_t targetId) {
  // Must come before BeginMember: Open drops the questions, including one that was just captured.
  slot.Open(GameWindowKind::Party);
  BeginMember(kind, targetId);
}

void PartyPanel::BeginMember(PartyMemberActionKind kind, std::int32_t targetId) {
  Party().ObserveActor(OwnId());
  if (!Ready()) return;
  // Done before the capture, so that a refusal thrown by CaptureAction leaves no older question to
  // confirm.
  DropQuestions();
  try {
    memberQuestion = Party().CaptureAction(kind, OwnId(), targetId);
    Say("");
  } catch (const InvalidOperationError& refusal) {
    Say(refusal.what());
  }
}

Task<> PartyPanel::ConfirmMemberAction() {
  if (!Ready() || !memberQuestion || !Party().IsCurrent(*memberQuestion)) {
    DropQuestions();
    Say(L::T("Состав группы изменился. Выбери действие заново."));
    co_return;
  }
  // The question is taken away before sending, but its target is kept: Outcome needs the id and
  // the name when the packets arrive.
  requestedMember = *std::exchange(memberQuestion, std::nullopt);
  const std::string& target = requestedMember.targetName;
  switch (requestedMember.kind) {
    case PartyMemberActionKind::Leave:
      co_await Perform(PartyOperation::Leave, [this] { return senders::LeaveParty(Session()); });
      break;
    case PartyMemberActionKind::Kick:
      co_await Perform(PartyOperation::Kick, [this, target] { return senders::KickParty(Session(), target); });
      break;
    case PartyMemberActionKind::Transfer:
      co_await Perform(PartyOperation::Transfer,
                       [this, target] { return senders::ChangePartyLeader(Session(), target); });
      break;
  }
}

Task<> PartyPanel::Target(std::int32_t memberId) {
  const WorldEntity* self = Stores().world.Player();
  if (!self || !Online() || Stores().TargetId() == memberId) co_return;  // selected again, he is followed
  if (const auto failure = co_await FailureOf(senders::SelectTarget, memberId, self->position)) Say(*failure);
}

// ---- Loot

void PartyPanel::BeginLootProposal(int wanted) {
  if (!Ready() || !Party().CanRequestLootRule(OwnId(), wanted)) return;
  DropQuestions();
  proposedRule = wanted;
  lootQuestion = Current();
}

bool PartyPanel::ProposalIsCurrent() const {
  return Ready() && lootQuestion && *lootQuestion == Current() && Party().CanRequestLootRule(OwnId(), proposedRule);
}

Task<> PartyPanel::ConfirmLootRule() {
  if (!ProposalIsCurrent()) {
    DropQuestions();
    Say(L::T("Состав группы изменился. Выбери правило заново."));
    co_return;
  }
  lootQuestion.reset();
  // The rule is copied into the request, so a later choice in the drop-down cannot alter what is
  // sent.
  co_await Perform(PartyOperation::LootProposal,
                   [this, wanted = proposedRule] { return senders::RequestPartyLootRule(Session(), wanted); });
}

Task<> PartyPanel::AnswerLootVote(std::int64_t generation, bool accepted) {
  if (!Ready() || !Party().CanAnswerLootVote(OwnId(), generation)) co_return;
  const auto request = [this, accepted] { return senders::AnswerPartyLootVote(Session(), accepted); };
  if (co_await Perform(PartyOperation::LootAnswer, request)) Party().MarkLootVoteAnswered(OwnId(), generation);
}

// ---- Settling

void PartyPanel::Received() {
  if (!operation.Pending()) return;
  if (Party().OwnerEpoch() != asked.ownerEpoch) return Complete(L::T("Игрок или сессия изменились"));
  // A packet that was waiting before the request was sent cannot be its answer.
  if (Party().LastPartyPacketAgeSeconds() > std::max(0.0, Now() - operation.sentAt)) return;
  // With a request sent 2 seconds ago, a packet aged 3 seconds has already returned above, while
  // one aged 1 second is judged here. Without an outcome the operation stays pending.
  if (std::optional<std::string> outcome = Outcome()) Complete(std::move(*outcome));
}

std::optional<std::string> PartyPanel::Outcome() const {
  const PartyStore& party = Party();
  const int packet = party.LastPartyPacket();
  const bool rosterChanged = ChangesRoster(packet) && party.MembershipRevision() != asked.membership;
  switch (operation.current) {
    case PartyOperation::Invite:
      // Only the response 0 settles the invitation at this point. Otherwise a roster with the
      // invited name is awaited, so that somebody else's joining is not taken for success.
      if (packet == PartyOpcode::JoinAnswer && party.LastJoinResponse() == 0)
        return L::T("Приглашение отклонено сервером или игроком");
      if (IsNewRoster(packet) && party.InParty() && HasMemberNamed(requestedName))
        return L::T("Состав группы обновлён сервером");
      break;
    case PartyOperation::AcceptInvitation:
      if (IsNewRoster(packet) && party.InParty()) return L::T("Состав группы получен от сервера");
      // Ends the wait for the older invitation; while it is pending, Ready is false and the new
      // one could not be answered.
      if (packet == PartyOpcode::Invitation) return L::T("Получено новое приглашение");
      break;
    case PartyOperation::Leave:
      if (packet == PartyOpcode::Ended) return L::T("Группа закрыта сервером");
      break;
    case PartyOperation::Kick:
      if (rosterChanged && !party.Members()->Contains(requestedMember.targetId))
        return L::T("Участника больше нет в составе группы");
      break;
    case PartyOperation::Transfer:
      // A full roster settles the transfer either way; the leader that it names decides the text.
      if (packet != PartyOpcode::Roster) break;
      if (party.LeaderId() != requestedMember.targetId)
        return L::T("Сервер прислал новый состав; запрошенный лидер не подтверждён");
      return L::T("Сервер сообщил нового лидера: ") + requestedMember.targetName;
    case PartyOperation::LootProposal:
    case PartyOperation::LootAnswer:
      if (packet == PartyOpcode::LootVoteResult && party.LootResultRevision() != lootResultBefore)
        return (party.LastLootResult() == 1 ? L::T("Сервер завершил голосование. ") : L::T("Изменение не принято. ")) +
               L::T("Текущая добыча: ") + PartyLootRule::Name(party.LootRule());
      if (rosterChanged) return L::T("Состав группы изменился. Предыдущее голосование больше недоступно.");
      break;
    case PartyOperation::None: break;
  }
  return std::nullopt;
}

void PartyPanel::Complete(std::string text) {
  // The typed name is cleared only if that player is now in the party. After a refused invitation
  // it stays for another try.
  if (operation.Forget() == PartyOperation::Invite && HasMemberNamed(requestedName)) name.clear();
  uncertain = false;
  Say(std::move(text));
}

void PartyPanel::Observe() {
  if (memberQuestion && !Party().IsCurrent(*memberQuestion)) {
    DropQuestions();
    Say(L::T("Состав группы изменился. Подтверди новое действие."));
  }
  if (lootQuestion && *lootQuestion != Current()) {
    DropQuestions();
    Say(L::T("Состав группы изменился"));
  }
  // An invitation sent at 100 becomes uncertain at 115, a loot proposal at 135. The flag is not
  // part of Key, so `changes` must grow for the window to show it.
  if (!uncertain && operation.Pending() && Now() - operation.sentAt >= operation.seconds) {
    uncertain = true;
    ++changes;
  }
}

void PartyPanel::AbandonWaiting() {
  if (uncertain && operation.Pending() && OwnsContext())
    Complete(L::T("Ожидание завершено вручную. Результат неизвестен; повторная отправка не выполнялась."));
}

// Also closes the invitation form. The chosen loot rule is kept, so cancelling a proposal does not
// lose the choice.
void PartyPanel::DropQuestions() {
  memberQuestion.reset();
  lootQuestion.reset();
  inviting = false;
  ++changes;
}

void PartyPanel::Say(std::string text) {
  notice = std::move(text);
  ++changes;
}

void PartyPanel::Reset() {
  Complete("");
  DropQuestions();
  name.clear();
  rule = PartyLootRule::Finder;
  // -1 is outside the range of rules, which makes BuildLootProposal select the party's current
  // rule.
  proposedRule = -1;
}

}  // namespace orvessa
