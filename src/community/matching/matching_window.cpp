/*
 * Sends party matching requests and works out from later packets what became of them. Perform
 * starts an operation, keeps a snapshot of the store in asked and sends. Apply gives a packet to
 * the store, runs Observe and then lets Settle compare it with the pending operation, which ends
 * in Complete. A request that was sent is not yet a success: the operation stays pending until
 * something such as a matching packet, a refusal message or a change of owner ends it. Questions
 * keep the same kind of snapshot and are dropped when the store moves on.
 */
#include "community/matching/matching_window.h"

#include <algorithm>

#include "community/matching/matching_senders.h"
#include "community/party/party_panel.h"
#include "state/messages/message_ids.h"
#include "state/party/party_store.h"

namespace orvessa {
namespace {

// Passing this limit does not end the operation; Observe only marks it uncertain, and a late
// answer can still settle it.
constexpr double AnswerSeconds = 15;

struct Refusal {
  MatchingOperation operation;
  std::int32_t messageId;
};
// A message counts as a refusal only together with the pending operation: 1699 ends a Kick but is
// ignored during a Join. Operations without a row, such as Create and Leave, are not ended by a
// system message.
constexpr Refusal Refusals[] = {
    {MatchingOperation::List, 1396},  {MatchingOperation::EnrollAnswer, 1396},
    {MatchingOperation::Join, 1413},  {MatchingOperation::Answer, 1413},
    {MatchingOperation::Kick, 1699},  {MatchingOperation::Invite, MessageId::NobodyOfThatName},
    {MatchingOperation::Invite, 153}, {MatchingOperation::Invite, 1728}};

// These operations act on the current room. Create and Join are left out because they start
// without one, so Save and JoinRoom set requestRoom for them.
bool ConcernsRoom(MatchingOperation operation) {
  using enum MatchingOperation;
  return operation == Edit || operation == Leave || operation == Dismiss || operation == Kick || operation == Invite;
}

}  // namespace

PartyMatchingWindow::PartyMatchingWindow(WindowSlot& slot, PartyPanel& party)
    : GameWindow(slot), party(party), store(slot.client.clock), operation{AnswerSeconds} {}

// Two equal baselines mean that neither the owner, the room, its settings nor its members have
// moved in between, as far as the store counts them.
PartyMatchingWindow::Baseline PartyMatchingWindow::Current() const {
  return {store.OwnerEpoch(), store.RoomEpoch(), store.RoomRevision(), store.MembersRevision()};
}

void PartyMatchingWindow::Say(std::string text) {
  notice = std::move(text);
  // Part of the key, so the window is redrawn even when the store has not changed.
  ++changes;
}

// The single way an operation ends. It also drops an open question, and an empty text simply
// clears the notice.
void PartyMatchingWindow::Complete(std::string text) {
  operation.Forget();
  question.reset();
  uncertain = false;
  Say(std::move(text));
}

// ---- Permissions

bool PartyMatchingWindow::MayBrowse() const {
  // In a party only the leader may look for rooms; a player without a party always may.
  return !Stores().party.InParty() || Stores().party.LeaderId() == OwnId();
}

// A member of the owner's party has to stay as long as he is in it, and an owner with a party can only close the room.
bool PartyMatchingWindow::MayLeave() const {
  const MatchingRoomMember* self = store.Members().Find(OwnId());
  // Without an entry in the roster nothing is known about the player's status, so leaving is
  // refused as well.
  if (!self || self->status == MatchingRoomMember::Bound) return false;
  // In a party {A, B}, B cannot leave a room owned by A but can leave one owned by C. Members() is
  // dereferenced only after InParty() has held.
  return !Stores().party.InParty() ||
         (store.OwnerId() != OwnId() && !Stores().party.Members()->Contains(store.OwnerId()));
}

bool PartyMatchingWindow::CanLeave() const { return Ready() && store.MembershipConfirmed() && MayLeave(); }

bool PartyMatchingWindow::CanKick(std::int32_t id) const {
  const MatchingRoomMember* member = store.Members().Find(id);
  // Builds on CanDismiss(), then excludes the player himself, unknown ids and members whose status
  // is not Ordinary.
  return CanDismiss() && id != OwnId() && member && member->status == MatchingRoomMember::Ordinary;
}

bool PartyMatchingWindow::CanInviteWaiter(std::string_view name) const {
  // A room with 9 of 9 places taken fails the comparison, and a name already in the room is
  // refused.
  return CanDismiss() && store.Room() && int(store.Members().size()) < store.Room()->capacity && IsPlayerName(name) &&
         !store.HasMemberNamed(name);
}

bool PartyMatchingWindow::CanInviteToParty(const MatchingRoomMember& member) const {
  return store.CanOwnRoom() && member.id != OwnId() && member.status == MatchingRoomMember::Ordinary &&
         Stores().party.CanInvite(OwnId(), member.name);
}

// ---- Sending

template <class Sender, class... A>
Task<bool> PartyMatchingWindow::Perform(MatchingOperation next, Sender sender, A... arguments) {
  // Returns false without touching the state, so a running operation is not replaced.
  if (!Ready()) co_return false;
  operation.Begin(next, Now());
  // Taken before sending, so anything the server changes afterwards shows up as a difference from
  // asked.
  asked = Current();
  if (ConcernsRoom(next)) requestRoom = store.Room() ? store.Room()->id : 0;
  uncertain = refreshedAfterJoin = false;
  // If the serial differs after the wait, another operation has taken over and this result must
  // not change its notice or its uncertain flag.
  const int own = operation.serial;
  Say(L::T("Ожидаем ответ сервера…"));
  const std::optional<std::string> failure = co_await FailureOf(sender, arguments...);
  if (own != operation.serial) co_return false;
  // True says only that sending reported no failure; the server's answer is handled in Settle.
  if (!failure) co_return true;
  // The operation stays pending on a failure because the request may still have reached the
  // server. Nothing is sent again by itself.
  uncertain = true;
  Say(L::T("Результат неизвестен: ") + *failure);
  co_return false;
}

Task<> PartyMatchingWindow::Refresh(std::int32_t where, std::int32_t levels) {
  // Someone already in a room may refresh even as an ordinary party member, since the request then
  // serves to update his own room.
  if (!Ready() || !(store.Room() || MayBrowse())) {
    Say(L::T("Поиск комнат доступен одиночному игроку или лидеру группы"));
    co_return;
  }
  co_await Perform(MatchingOperation::List, senders::RequestMatchingRooms, where, levels);
}

Task<> PartyMatchingWindow::ListWaiters(std::int32_t minLevel, std::int32_t maxLevel) {
  co_await Perform(MatchingOperation::Waiting, senders::RequestMatchingWaiters, minLevel, maxLevel);
}

Task<> PartyMatchingWindow::JoinRoom(std::int32_t roomId) {
  if (!Ready() || store.Room() || !store.WaitingEnrollmentKnown()) {
    Say(L::T("Сначала обнови список комнат"));
  } else if (std::ranges::count(store.Rooms(), roomId, &MatchingRoomSummary::id) == 0) {
    Say(L::T("Комнаты больше нет в полученном списке"));
  } else {
    // SettleRoster compares this with the id of the room that arrives, so a roster of another room
    // does not confirm the join.
    requestRoom = roomId;
    co_await Perform(MatchingOperation::Join, senders::JoinMatchingRoom, roomId);
  }
}

Task<> PartyMatchingWindow::Save(MatchingRoomSettings settings) {
  const bool create = form.roomId == 0;
  if (create ? !CanCreate() : !CanDismiss()) {
    Say(L::T("Создать или изменить комнату сейчас нельзя"));
    co_return;
  }
  // Kept for SettleRoster, which compares the server's room with what was asked for.
  requestSettings = settings;
  requestRoom = form.roomId;
  co_await Perform(create ? MatchingOperation::Create : MatchingOperation::Edit, senders::ManageMatchingRoom,
                   requestRoom, settings);
}

Task<> PartyMatchingWindow::InviteWaiter(std::string name) {
  if (!CanInviteWaiter(name)) {
    Say(L::T("Приглашать в комнату может её текущий владелец при наличии места"));
    co_return;
  }
  requestName = name;
  co_await Perform(MatchingOperation::Invite, senders::InviteToMatchingRoom, name);
}

Task<> PartyMatchingWindow::InviteToParty(std::string name) {
  // The party window takes over from here; the invitation is not an operation of this window and
  // Settle does not follow it.
  slot.Open(GameWindowKind::Party);
  return party.Invite(std::move(name), Stores().party.InParty() ? Stores().party.LootRule() : 0);
}

Task<> PartyMatchingWindow::Answer(std::int64_t generation, bool accepted) {
  if (!Ready() || !store.CanAnswerInvitation(generation)) co_return;
  requestInvitation = generation;
  // Only those on the waiting list can accept: the list of rooms puts the character on it.
  if (accepted && !store.WaitingEnrollmentKnown()) {
    // Trace of an acceptance without enrollment: the room list is requested as EnrollAnswer, its
    // arrival makes Settle call Answer again with requestInvitation, and this time the acceptance
    // itself is sent. A rejection skips that step.
    co_await Perform(MatchingOperation::EnrollAnswer, senders::RequestMatchingRooms, PartyMatchingRequests::AllRegions,
                     PartyMatchingRequests::AllLevels);
    co_return;
  }
  if (!co_await Perform(MatchingOperation::Answer, senders::AnswerMatchingRoom, accepted)) co_return;
  // Removed only after a send without failure. A rejection is then complete at once, while an
  // acceptance stays pending until a roster confirms the room.
  store.DismissInvitation(generation);
  if (!accepted) Complete(L::T("Отказ отправлен. Вступление в комнату не выполнялось."));
}

// Independent of the outstanding operation.
Task<> PartyMatchingWindow::ExitWaiting() {
  if (!Owns() || store.Room()) co_return;
  const std::int64_t epoch = store.OwnerEpoch();
  // Forgotten before sending, so a second call based on WaitingEnrollmentKnown() is not made while
  // this one is on its way.
  store.ForgetWaitingEnrollment();
  const std::optional<std::string> failure = co_await FailureOf(senders::ExitMatchingWaiting);
  // Another player or session owns the window by now, and the result would be shown to the wrong
  // one.
  if (epoch != store.OwnerEpoch()) co_return;
  Say(failure ? L::T("Выход из ожидания не подтверждён: ") + *failure : L::T("Вы вышли из списка ожидания"));
}

void PartyMatchingWindow::Ask(MatchingActionKind kind, std::int32_t targetId) {
  const bool possible = kind == MatchingActionKind::Kick    ? CanKick(targetId)
                        : kind == MatchingActionKind::Leave ? CanLeave()
                                                            : CanDismiss();
  if (!possible) return;
  const MatchingRoomMember* target = store.Members().Find(targetId);
  // The name is copied so that the question can be drawn without the member, and the baseline lets
  // Confirm and Observe notice any change since.
  question = {kind, targetId, target ? target->name : "", Current()};
  ++changes;
}

Task<> PartyMatchingWindow::Confirm() {
  // Taking the question out first means that a second press finds nothing to confirm.
  const std::optional<Intent> intent = std::exchange(question, std::nullopt);
  if (!Ready() || !intent || intent->from != Current() || !store.Room()) {
    Say(L::T("Комната или права изменились. Подтверди действие заново."));
    co_return;
  }
  const std::int32_t room = store.Room()->id;
  // Permissions are checked again for each kind, because they also depend on the party, which the
  // baseline does not cover.
  if (intent->kind == MatchingActionKind::Kick && CanKick(intent->targetId)) {
    requestTarget = intent->targetId;
    co_await Perform(MatchingOperation::Kick, senders::KickMatchingMember, requestTarget);
  } else if (intent->kind == MatchingActionKind::Dismiss && CanDismiss()) {
    co_await Perform(MatchingOperation::Dismiss, senders::DismissMatchingRoom, room);
  } else if (intent->kind == MatchingActionKind::Leave && CanLeave()) {
    co_await Perform(MatchingOperation::Leave, senders::LeaveMatchingRoom, room);
  } else {
    Say(L::T("Серверные ограничения комнаты изменились"));
  }
}

void PartyMatchingWindow::AbandonWaiting() {
  if (Owns() && operation.Pending() && uncertain)
    Complete(L::T("Ожидание завершено без повторной отправки. Результат предыдущего действия неизвестен."));
}

// ---- Settling

bool PartyMatchingWindow::Apply(const WorldPacket& packet) {
  // Remembered for ServerMessage, which compares it with the age of the pending request.
  packetAge = packet.age;
  store.ObserveActor(OwnId());
  // Generation before the packet, or 0 without an invitation; the comparison below finds only
  // newly arrived ones.
  const std::int64_t before = store.Invitation() ? store.Invitation()->generation : 0;
  if (!store.Apply(packet.bytes, std::max(0.0, packet.age))) return false;
  Observe();
  // A room list puts the character on the waiting list. When it arrives after the window was
  // closed, the character is taken off again.
  if (!visible && store.LastPacket() == MatchingOpcode::Rooms && store.WaitingEnrollmentKnown()) ExitWaiting().Detach();
  // A packet that was waiting before the request was sent cannot be its answer.
  if (operation.Pending() && store.LastPacketAgeSeconds() <= std::max(0.0, Now() - operation.sentAt)) Settle();
  if (store.Invitation() && store.Invitation()->generation != before) {
    // A new invitation displaces an open question and brings up the window, even if it was closed.
    question.reset();
    visible = true;
    slot.ShowQuestion(GameWindowKind::PartyMatching);
  }
  return true;
}

void PartyMatchingWindow::Settle() {
  const int packet = store.LastPacket();
  const MatchingOperation current = operation.current;
  if (ConcernsRoom(current)) {
    // An operation on a room that has no outcome yet, such as Edit, goes on to the roster check at
    // the end.
    if (std::optional<std::string> outcome = RoomOutcome()) return Complete(std::move(*outcome));
  } else if (current == MatchingOperation::EnrollAnswer && packet == MatchingOpcode::Rooms) {
    // Completed first because Answer starts only when Ready() holds. The invitation may have
    // expired or the window closed meanwhile, hence the new checks.
    Complete(L::T("Регистрация в ожидании подтверждена сервером"));
    if (visible && store.CanAnswerInvitation(requestInvitation) && store.WaitingEnrollmentKnown())
      return Answer(requestInvitation, true).Detach();
    return Say(L::T("Согласие не отправлено: приглашение или окно уже недоступно"));
  } else if (current == MatchingOperation::List &&
             (packet == MatchingOpcode::Rooms || (packet == MatchingOpcode::Roster && store.MembershipConfirmed()))) {
    return Complete("");
  } else if (current == MatchingOperation::Waiting && packet == MatchingOpcode::Waiters) {
    return Complete(L::T("Список ожидающих получен от сервера"));
  } else if (packet == MatchingOpcode::Invitation &&
             (current == MatchingOperation::Answer || current == MatchingOperation::EnrollAnswer)) {
    return Complete(L::T("Получено новое приглашение в комнату"));
  }
  if (packet == MatchingOpcode::Roster && store.Room()) SettleRoster();
}

std::optional<std::string> PartyMatchingWindow::RoomOutcome() const {
  constexpr int AddedMode = 0, RemovedMode = 2;
  const int packet = store.LastPacket();
  const auto changed = [&](int mode) {
    return packet == MatchingOpcode::MemberChanged && store.LastMemberMode() == mode;
  };
  // Once the room differs from the one the request was made for, later packets say nothing about
  // that request, so it ends as unknown.
  if (store.Room() && (store.RoomEpoch() != asked.roomEpoch || store.Room()->id != requestRoom))
    return L::T("Сервер сменил текущую комнату; результат прежнего действия неизвестен.");
  switch (operation.current) {
    case MatchingOperation::Leave:
    case MatchingOperation::Dismiss:
      if (packet == MatchingOpcode::Closed) return L::T("Сервер закрыл текущую комнату");
      break;
    case MatchingOperation::Kick:
      // The roster has the last word: a removal of somebody else leaves the target in it and the
      // operation pending.
      if ((packet == MatchingOpcode::Closed || changed(RemovedMode)) && !store.Members().Contains(requestTarget))
        return L::T("Сервер обновил состав комнаты; участника в нём нет");
      break;
    case MatchingOperation::Invite:
      if (changed(AddedMode) && store.HasMemberNamed(requestName))
        return L::T("Сервер добавил приглашённого участника в комнату");
      break;
    default: break;
  }
  return std::nullopt;
}

void PartyMatchingWindow::SettleRoster() {
  using enum MatchingOperation;
  const MatchingOperation current = operation.current;
  const bool settings = current == Create || current == Edit;
  if (!settings && current != Join && current != MatchingOperation::Answer) return;
  if ((current == Join || current == Edit) && store.Room()->id != requestRoom) return;
  if (!store.MembershipConfirmed()) {
    // The first roster after joining may not contain the new member yet.
    if (store.LastMemberMode() == 0 && !std::exchange(refreshedAfterJoin, true)) ConfirmInitialJoin().Detach();
    return;
  }
  // Saved settings can be confirmed only to the owner; until the store shows him as such, the
  // operation waits for another roster.
  if (settings && !store.CanOwnRoom()) return;
  // With revision 4 at sending, a room at revision 5 that matches the request counts as saved.
  // Revision 4, or 5 with other values, ends the operation with the second text.
  const bool saved = !settings || (store.RoomRevision() > asked.roomRevision && requestSettings->Match(*store.Room()));
  Complete(saved
               ? L::T("Состав и параметры комнаты подтверждены сервером")
               : L::T("Сервер прислал другие параметры комнаты. Показано его текущее состояние; запрошенные изменения "
                      "не подтверждены."));
}

Task<> PartyMatchingWindow::ConfirmInitialJoin() {
  // Sent without Perform, since the original operation is still pending and must remain the
  // current one. On success nothing happens here: the next roster settles it.
  const int own = operation.serial;
  const std::optional<std::string> failure =
      co_await FailureOf(senders::RequestMatchingRooms, std::int32_t(PartyMatchingRequests::AllRegions),
                         std::int32_t(PartyMatchingRequests::AllLevels));
  if (!failure || own != operation.serial) co_return;
  uncertain = true;
  Say(L::T("Первичный состав не включал персонажа; обновление не подтверждено: ") + *failure);
}

void PartyMatchingWindow::ServerMessage(const SystemMessage& message) {
  // A message older than the request cannot answer it: with a request sent 2 seconds ago and a
  // packet aged 3 seconds, it is ignored.
  if (!operation.Pending() || !Owns() || std::max(0.0, Now() - operation.sentAt) < packetAge) return;
  const bool refused = std::ranges::any_of(
      Refusals, [&](const Refusal& row) { return row.operation == operation.current && row.messageId == message.id; });
  if (refused)
    Complete(L::F("Сервер отклонил запрос поиска группы (сообщение {0}). Текущее состояние сохранено.", message.id));
}

void PartyMatchingWindow::Observe() {
  store.ObserveInvitation();
  if (question && question->from != Current()) {
    question.reset();
    Say(L::T("Состав комнаты или права изменились"));
  }
  // Runs before Settle within Apply, so the form is left at the first Observe after the operation
  // has completed, not during the packet that completes it.
  ShowSavedRoom();
  if (!operation.Pending()) return;
  if (!Owns() || store.OwnerEpoch() != asked.ownerEpoch) return Complete(L::T("Игрок или сессия изменились"));
  // Once uncertain, the notice is not written again, which keeps a more exact failure text from
  // Perform in place.
  if (uncertain || Now() - operation.sentAt < operation.seconds) return;
  uncertain = true;
  Say(L::T("Сервер пока не подтвердил действие. Повторная отправка не выполнялась."));
}

// ---- The window

void PartyMatchingWindow::Open() {
  store.ObserveActor(OwnId());
  visible = true;
  question.reset();
  view = View::Rooms;
  roomPages.page = memberPages.page = waiterPages.page = 0;
  location = PartyMatchingRequests::AllRegions;
  levelMode = PartyMatchingRequests::OwnLevel;
  waitingMin = "1";
  waitingMax = "80";
  form = {};
  // Last, so that the request uses the filters just set. It also puts the character on the waiting
  // list, which Close undoes.
  Refresh(location, levelMode).Detach();
}

void PartyMatchingWindow::Close() {
  // Closing twice does nothing the second time, so the exit request is not repeated.
  if (!std::exchange(visible, false)) return;
  question.reset();
  view = View::Rooms;
  form = {};
  ++changes;
  // Ending the operation here keeps a later room list from sending the acceptance after the window
  // is gone.
  if (operation.current == MatchingOperation::EnrollAnswer)
    Complete(L::T("Окно закрыто до подтверждения регистрации; согласие не отправлялось."));
  if (store.WaitingEnrollmentKnown()) ExitWaiting().Detach();
}

void PartyMatchingWindow::Reset() {
  visible = false;
  store.Reset();
  Complete("");
  view = View::Rooms;
  form = {};
}

// Also used to cancel: choosing the current view again drops the question, the review and the
// refusal but keeps the typed form.
void PartyMatchingWindow::Select(View next) {
  view = next;
  form.reviewed.reset();
  form.submitted = false;
  form.refusal.clear();
  question.reset();
  ++changes;
}

void PartyMatchingWindow::BeginSettings(bool create) {
  // Creating needs the absence of a room and editing needs ownership; the edit branch relies on
  // that when it dereferences store.Room().
  if (operation.Pending() || (create ? store.Room().has_value() : !store.CanOwnRoom())) return;
  form = {};
  if (!create) {
    const MatchingRoom& room = *store.Room();
    form = {.title = room.title,
            .capacity = Concat(room.capacity),
            .minLevel = Concat(room.minLevel),
            .maxLevel = Concat(room.maxLevel),
            .refusal = {},
            .lootRule = room.lootRule,
            .roomId = room.id,
            .roomRevision = store.RoomRevision(),
            .reviewed = {}};
  }
  view = View::Settings;
  ++changes;
}

// An open form becomes outdated when the details of its room change.
bool PartyMatchingWindow::SettingsCurrent() const {
  // A form for a new room is outdated as soon as any room exists.
  if (form.roomId == 0) return !store.Room();
  return store.CanOwnRoom() && store.Room()->id == form.roomId && store.RoomRevision() == form.roomRevision;
}

void PartyMatchingWindow::ReviewSettings() {
  if (!Ready() || !SettingsCurrent()) return;
  const auto capacity = ParseDigits<std::int32_t>(form.capacity), low = ParseDigits<std::int32_t>(form.minLevel),
             high = ParseDigits<std::int32_t>(form.maxLevel);
  try {
    if (!capacity || !low || !high || !Between(*capacity, 2, 9) || *low < 1 || *low > *high || *high > 255)
      throw ArgumentError(L::T("Укажи уровни от 1 до 255 по возрастанию и от 2 до 9 мест."));
    form.reviewed.emplace(form.title, *capacity, *low, *high, form.lootRule);
    form.refusal.clear();
  } catch (const ArgumentError& refusal) {
    form.refusal = refusal.Message();
  }
  ++changes;
}

Task<> PartyMatchingWindow::SubmitSettings() {
  if (!Ready() || !SettingsCurrent() || !form.reviewed) co_return;
  form.submitted = true;
  // Matters for a new room, whose form starts without a revision; for an edit, SettingsCurrent()
  // has just shown the two to be equal.
  form.roomRevision = store.RoomRevision();
  ++changes;
  // Save takes its own copy, so clearing the form during the wait does not affect the request.
  co_await Save(*form.reviewed);
}

// Returns to the room as soon as the server has the requested settings.
void PartyMatchingWindow::ShowSavedRoom() {
  // Needs a newer revision as well as matching values, so an edit that asks for the existing
  // settings is not taken as saved before the server has answered.
  if (form.submitted && !operation.Pending() && store.MembershipConfirmed() && form.reviewed &&
      store.RoomRevision() > form.roomRevision && form.reviewed->Match(*store.Room())) {
    Select(View::Room);
    form = {};
  }
}

}  // namespace orvessa
