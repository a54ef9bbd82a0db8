/*
 * Draws the party matching window from the window's fields and its store, and turns presses into
 * calls on the same class. Build decides what is shown: a notice about an unknown outcome and an
 * open invitation can stand above either a confirmation question or one of four views. Drawing
 * sends nothing; requests start in the handlers, through methods such as Confirm and JoinRoom that
 * check the conditions again. The enabled flags are computed from the same conditions, so a button
 * reflects the state at the time of drawing, not at the time of the press.
 */
#include <algorithm>

#include "community/matching/matching_window.h"
#include "community/party/loot_rule_choice.h"
#include "engine/ui/subject.h"
#include "runtime/culture.h"
#include "state/lobby/character_lobby.h"
#include "state/party/party_store.h"
#include "ui/toolkit/back_key.h"
#include "windows/shared/countdown_notice.h"

namespace orvessa {
namespace {

using Parent = ToolkitUI::Parent;
using Requests = PartyMatchingRequests;

// Limits only the typing. Three digits still let 999 through, so BuildWaiting and ReviewSettings
// check the range themselves.
constexpr int LevelDigits = 3;

std::string QuestionTitle(MatchingActionKind kind) {
  switch (kind) {
    case MatchingActionKind::Kick: return L::T("Исключить из комнаты?");
    case MatchingActionKind::Leave: return L::T("Покинуть комнату?");
    case MatchingActionKind::Dismiss: return L::T("Закрыть комнату для всех?");
  }
  // Reached only for a value outside the three kinds; the caller then gets an empty title.
  return {};
}

// Only the kick text uses target. Ask leaves the name empty when the target id matches no member,
// which suits the other two kinds.
std::string QuestionText(MatchingActionKind kind, const std::string& target) {
  switch (kind) {
    case MatchingActionKind::Kick:
      return target + L::T(" будет исключён из комнаты поиска. Это отдельное действие от исключения из группы.");
    case MatchingActionKind::Leave: return L::T("Ты покинешь комнату поиска. Состав реальной группы не изменяется.");
    case MatchingActionKind::Dismiss:
      return L::T("Комната поиска будет закрыта для всех её участников. Состав реальной группы не изменяется.");
  }
  return {};
}

// The member count is a separate argument because a listed room carries its own members, while
// those of the current room are counted in the store. Levels 10 to 20, 3 members and a capacity of
// 9 give "Уровни 10–20 · участников 3 / 9".
std::string RoomFigures(const auto& room, std::size_t members) {
  return L::F("Уровни {0}–{1} · участников {2} / {3}", room.minLevel, room.maxLevel, members, room.capacity);
}

// Serves room members and waiting players alike; the argument only needs level and classId.
std::string LevelAndClass(const auto& player) {
  return L::F("Уровень {0} · {1}", player.level, CharacterLobby::ClassName(player.classId));
}

// Adds a card with a name and a second line; buttons can be added to its right.
Ref<Element> Card(Parent list, std::string name, std::string_view title, std::string_view detail) {
  const Ref<Element> card = ToolkitUI::Box(list, "row matching-card");
  card->SetName(name);
  // The text box has to be the first child: BuildRoomCard reaches it as Child(0) to add the line
  // with the members.
  const Ref<Element> text = ToolkitUI::Box(card, "matching-card-text");
  ToolkitUI::Text(text, title, "matching-card-title");
  ToolkitUI::Text(text, detail, "matching-card-detail");
  return card;
}

// Builds a labelled drop-down. The handler gets the index of the new choice, counted from 0 in the
// order of choices; the previous index is dropped.
void Choice(Parent row, std::string_view name, std::string_view label, std::vector<std::string> choices, int chosen,
            bool enabled, std::function<void(int)> changed) {
  const Ref<Element> box = ToolkitUI::Box(row, "field matching-filter");
  ToolkitUI::Text(box, label, "dim");
  const Ref<DropDown> field = box->Add<DropDown>(std::move(choices));
  field->SetName(name);
  // The current choice is set before the handler is attached, so showing it cannot count as a
  // change by the player.
  field->SetSilently(chosen);
  field->SetEnabled(enabled);
  field->OnChange([changed = std::move(changed)](int now, int) { changed(now); });
}

}  // namespace

WindowFrame PartyMatchingWindow::Frame() const {
  return {.title = L::T("Поиск группы"),
          .sheet = "MobileInterface/Social",
          .name = "party-matching-service",
          .classes = "matching-window"};
}

// Collects what the drawn content depends on. State kept outside the store has to raise changes to
// become visible, which Say, Select and Ask do. Typed text is deliberately absent from the key:
// the field handlers store it without raising changes, so typing does not alter the key.
void PartyMatchingWindow::Key(ViewKey& key) const {
  key.Add(store.Revision(), changes, Owns(), Stores().party.ViewRevision());
}

void PartyMatchingWindow::Build(const ToolkitWindow& window) {
  BuildTabs(window.body);
  const Ref<Element> list = ToolkitUI::Scroll(window.body, "party-management-scroll");
  list->SetName("party-matching-scroll");
  // The way out of an unanswered request is offered only once the outcome is uncertain; before
  // that the player just waits.
  if (operation.Pending() && uncertain) BuildUnknownOutcome(list);
  if (store.Invitation()) BuildInvitation(list);
  // An open question replaces the view, so its buttons cannot be pressed while the question is
  // unanswered. The invitation above stays available.
  if (question) return BuildQuestion(list, window.footer);
  switch (view) {
    case View::Rooms: return BuildRooms(list);
    case View::Room: return BuildRoom(list);
    case View::Waiting: return BuildWaiting(list);
    case View::Settings: return BuildSettings(list);
  }
}

// Settings has no tab of its own. With form.roomId 0 the form is for a new room and "Комнаты" is
// marked; with another id "Текущая комната" is.
void PartyMatchingWindow::BuildTabs(Parent body) {
  // The form belongs to the room that is being made or changed.
  const int active = view == View::Settings ? int(form.roomId == 0 ? View::Rooms : View::Room) : int(view);
  const Ref<TabBar> tabs = slot.toolkit.Tabs(
      body, {L::T("Комнаты"), L::T("Текущая комната"), L::T("Ищут группу")}, active,
      [this](int index) { Select(View(index)); }, "matching-views");
  tabs->SetName("matching-views");
  // Tab indexes are cast straight to View and back, so Rooms, Room and Waiting must keep the
  // values 0, 1 and 2, in the order of the labels.
  for (int i = 0; i <= int(View::Waiting); ++i) tabs->Header(i)->SetName(Concat("matching-view-", i));
  // The tab is disabled without a room, but the view can still be Room then: joining switches to
  // it before the server has answered.
  tabs->Header(int(View::Room))->SetEnabled(store.Room().has_value());
}

// The notice field holds the text last given to Say, here the failure or the timeout. The button
// ends only the local waiting; nothing is sent or taken back.
void PartyMatchingWindow::BuildUnknownOutcome(Parent list) {
  slot.toolkit.Notice(list, L::T("Результат запроса неизвестен"), notice + L::T(" Ответ сервера может прийти позже."),
                      ToolkitNoticeKind::Info);
  slot.toolkit.Button(ToolkitUI::Box(list, "row wrap party-answers"), L::T("Завершить ожидание без повторной отправки"),
                      [this] { AbandonWaiting(); }, {.name = "matching-abandon-wait"});
}

void PartyMatchingWindow::BuildInvitation(Parent list) {
  // A copy, because the countdown text and the answer handlers are called after this method has
  // returned, when the store may hold another invitation or none.
  const MatchingInvitation invitation = *store.Invitation();
  const auto text = [invitation](int seconds) {
    return L::F("{0} приглашает в «{1}». Осталось {2} сек.", invitation.requester, invitation.roomTitle, seconds);
  };
  // The remaining seconds are read from the store at each call, while the names come from the
  // copy.
  CountdownNotice(
      slot.toolkit, list, L::T("Приглашение в комнату"), [this] { return store.InvitationSecondsRemaining(); }, text)
      ->SetName("matching-invitation");
  const bool enabled = Ready() && store.CanAnswerInvitation(invitation.generation);
  const Ref<Element> answers = ToolkitUI::Box(list, "row wrap party-answers");
  SetSubject(answers, Concat(invitation.generation));
  // The answer carries the generation of the invitation that was drawn, which lets Answer check
  // with the store whether that one can still be answered.
  const auto answer = [this, generation = invitation.generation](bool accepted) {
    return Answer(generation, accepted);
  };
  slot.toolkit.Request(answers, L::T("Принять"), [answer] { return answer(true); },
                       {.name = "matching-invitation-accept", .kind = ButtonKind::Primary, .enabled = enabled});
  slot.toolkit.Request(answers, L::T("Отклонить"), [answer] { return answer(false); },
                       {.name = "matching-invitation-reject", .kind = ButtonKind::Weighty, .enabled = enabled});
}

// The answers are in the footer: the pressed button above could be anywhere.
void PartyMatchingWindow::BuildQuestion(Parent list, Parent footer) {
  // Requires an open question; Build tests it before calling.
  slot.toolkit
      .Notice(list, QuestionTitle(question->kind), QuestionText(question->kind, question->targetName),
              ToolkitNoticeKind::Info)
      ->SetName("matching-action-confirmation");
  slot.toolkit.Request(footer, L::T("Подтвердить"), [this] { return Confirm(); },
                       {.name = "matching-confirm-action", .kind = ButtonKind::Confirm, .enabled = Ready()});
  // Selecting the view that is already current is enough to cancel, because Select clears the
  // question. It stays enabled when Ready() fails for a reason other than a pending operation.
  PressOnBack(slot.toolkit.Button(footer, L::T("Отмена"), [this] { Select(view); },
                                  {.name = "matching-cancel-action", .enabled = !operation.Pending()}));
}

// ---- The room list

void PartyMatchingWindow::BuildRooms(Parent list) {
  ToolkitUI::Text(list, L::T("Комнаты поиска группы"), "matching-title");
  ToolkitUI::Text(list,
                  L::T("Вход в комнату ещё не означает вступление в группу. Участников в группу приглашает её лидер."),
                  "dim matching-hint");
  // With a room present, the filters, the list and the create button are all left out. The wording
  // depends on MembershipConfirmed(): the room's data can be there before the roster has confirmed
  // the player in it.
  if (store.Room()) {
    const bool confirmed = store.MembershipConfirmed();
    slot.toolkit.Notice(list, confirmed ? L::T("Ты уже находишься в комнате") : L::T("Сервер передал данные комнаты"),
                        confirmed ? L::T("Для обновления списка других комнат сначала покинь текущую.")
                                  : L::T("Дождись подтверждённого состава в окне комнаты."),
                        ToolkitNoticeKind::Info);
    slot.toolkit.Button(ToolkitUI::Box(list, "row party-answers"), L::T("К текущей комнате"),
                        [this] { Select(View::Room); }, {.name = "matching-to-room", .kind = ButtonKind::Primary});
    return;
  }
  const bool ready = Ready();
  const Ref<Element> filters = ToolkitUI::Box(list, "row wrap matching-filters");
  // The comparison gives false or true, which becomes index 0 or 1 and so matches the order of the
  // two labels. Choosing only stores the value; nothing is requested until the refresh button is
  // pressed.
  Choice(filters, "matching-location-filter", L::T("Регион"), {L::T("Все регионы"), L::T("Мой регион")},
         location == Requests::OwnRegion, ready,
         [this](int chosen) { location = chosen == 1 ? Requests::OwnRegion : Requests::AllRegions; });
  Choice(filters, "matching-level-filter", L::T("Уровень"), {L::T("Все уровни"), L::T("Мой уровень")},
         levelMode == Requests::OwnLevel, ready,
         [this](int chosen) { levelMode = chosen == 1 ? Requests::OwnLevel : Requests::AllLevels; });
  // The filters are read when the button is pressed, not when it is drawn, so choices made in
  // between are included.
  slot.toolkit.Request(filters, L::T("Обновить с выбранными фильтрами"),
                       [this] { return Refresh(location, levelMode); },
                       {.name = "matching-refresh-rooms", .enabled = ready});
  slot.toolkit.Button(filters, L::T("Создать комнату…"), [this] { BeginSettings(/*create=*/true); },
                      {.name = "matching-create-room", .kind = ButtonKind::Primary, .enabled = CanCreate()});

  ToolkitUI::Text(list, L::T("Ниже показан последний полученный от сервера список."), "dim matching-hint");
  if (store.Rooms().empty())
    ToolkitUI::EmptyState(list, L::T("Нет комнат"), "party", L::T("Обнови список или создай свою комнату."));
  const int count = int(store.Rooms().size());
  // Rows gives the range of the current page, from first up to but not including end. Only those
  // cards are built, while the pager gets the full count.
  const auto [first, end] = roomPages.Rows(count);
  for (int i = first; i < end; ++i) BuildRoomCard(list, store.Rooms()[i]);
  Pager(slot.toolkit, list, roomPages, count, {}, !operation.Pending());
}

void PartyMatchingWindow::BuildRoomCard(Parent list, const MatchingRoomSummary& room) {
  const Ref<Element> card =
      Card(list, Concat("matching-room-", room.id), room.title,
           Concat(L::T("Лидер: "), room.leaderName, " · ", RoomFigures(room, room.members.size())));
  // The second detail line is left out for a room without listed members, so no empty line
  // appears.
  if (!room.members.empty()) {
    std::vector<std::string> members;
    for (const MatchingListedMember& member : room.members)
      members.push_back(Concat(member.name, " · ", CharacterLobby::ClassName(member.classId)));
    ToolkitUI::Text(card->Child(0), Join(members, ", "), "matching-card-detail");
  }
  // Only the id is captured, because the summary may be replaced by a newer list before the press.
  // JoinRoom looks the id up again in the latest list.
  const auto join = [this, id = room.id] {
    // Switching comes first, so the player already sees the room view while the request is
    // pending; it shows the empty state until the room arrives.
    Select(View::Room);
    return JoinRoom(id);
  };
  // The same conditions are checked in JoinRoom: no current room and a known waiting enrollment,
  // which a received room list brings.
  slot.toolkit.Request(card, L::T("Войти в комнату"), join,
                       {.name = Concat("matching-join-", room.id),
                        .enabled = Ready() && !store.Room() && store.WaitingEnrollmentKnown()});
}

// ---- The own room

void PartyMatchingWindow::BuildRoom(Parent list) {
  // A normal state, for instance after a join request whose answer has not come or after the room
  // has been closed.
  if (!store.Room()) {
    ToolkitUI::EmptyState(list, L::T("Вы не в комнате"), "party", L::T("Выберите комнату в списке и нажмите «Войти»."));
    return;
  }
  const MatchingRoom& room = *store.Room();
  const bool ready = Ready();
  ToolkitUI::Text(list, room.title, "matching-title")->SetName("matching-current-title");
  ToolkitUI::Text(list,
                  Concat(RoomFigures(room, store.Members().size()), " · ", L::T("Добыча комнаты: "),
                         PartyLootRule::Name(room.lootRule)),
                  "dim matching-figures");
  // Both boxes are created up front so that the members stand above the buttons, although the
  // refresh button is added before the first member.
  const Ref<Element> people = ToolkitUI::Box(list), actions = ToolkitUI::Box(list, "row wrap party-actions");
  // Added before the membership check, so the player can still ask for the roster while it is
  // unconfirmed. Settle accepts a roster with confirmed membership as the answer to this list
  // request.
  slot.toolkit.Request(actions, L::T("Обновить параметры и состав"),
                       [this] { return Refresh(Requests::AllRegions, Requests::AllLevels); },
                       {.name = "matching-refresh-current", .enabled = ready});
  if (!store.MembershipConfirmed()) {
    slot.toolkit.Notice(people, L::T("Ожидаем состав комнаты"),
                        L::T("Управление станет доступно после подтверждения твоего участия сервером."),
                        ToolkitNoticeKind::Loading);
    return;
  }
  // The pointers refer to members held by the store and are used only during this build; handlers
  // capture ids and names instead.
  std::vector<const MatchingRoomMember*> members;
  for (const auto& [id, member] : store.Members()) members.push_back(&member);
  std::ranges::sort(members, [owner = store.OwnerId()](const MatchingRoomMember* a, const MatchingRoomMember* b) {
    // The owner goes first and the others follow by name in the order of the current culture. With
    // owner "Яна" and members "Анна" and "Борис" the result is Яна, Анна, Борис.
    if ((a->id == owner) != (b->id == owner)) return a->id == owner;
    return Culture::Current().Compare(a->name, b->name) < 0;
  });
  const auto [first, end] = memberPages.Rows(int(members.size()));
  for (int i = first; i < end; ++i) BuildMember(people, *members[i]);
  Pager(slot.toolkit, people, memberPages, int(members.size()), {}, !operation.Pending());
  const bool owner = store.CanOwnRoom();
  if (owner)
    slot.toolkit.Button(actions, L::T("Настройки комнаты…"), [this] { BeginSettings(/*create=*/false); },
                        {.name = "matching-edit-room", .enabled = ready});
  slot.toolkit.Button(actions, L::T("Покинуть комнату…"), [this] { Ask(MatchingActionKind::Leave); },
                      {.name = "matching-leave-room", .enabled = CanLeave()});
  // Leaving and closing are separate buttons because their rules differ: MayLeave refuses an owner
  // who is in a party, and closing is offered to an owner only. Each press just opens a question
  // through Ask.
  if (owner)
    slot.toolkit.Button(actions, L::T("Закрыть комнату…"), [this] { Ask(MatchingActionKind::Dismiss); },
                        {.name = "matching-dismiss-room", .enabled = CanDismiss()});
}

void PartyMatchingWindow::BuildMember(Parent list, const MatchingRoomMember& member) {
  const bool owner = member.id == store.OwnerId();
  const Ref<Element> card = Card(list, Concat("matching-member-", member.id),
                                 member.name + (owner ? L::T(" · владелец комнаты") : ""), LevelAndClass(member));
  // The remaining buttons are for the room's owner and never for his own card.
  if (!store.CanOwnRoom() || member.id == OwnId()) return;
  // Removes from the matching room after a question; the next button instead invites to the real
  // party through the party window and asks nothing here.
  slot.toolkit.Button(card, L::T("Исключить из комнаты…"),
                      [this, id = member.id] { Ask(MatchingActionKind::Kick, id); },
                      {.name = Concat("matching-kick-", member.id), .enabled = CanKick(member.id)});
  slot.toolkit.Request(card, L::T("Пригласить в группу"), [this, name = member.name] { return InviteToParty(name); },
                       {.name = Concat("matching-invite-party-", member.id),
                        .kind = ButtonKind::Weighty,
                        .enabled = Ready() && CanInviteToParty(member)});
}

// ---- The waiting list

void PartyMatchingWindow::BuildWaiting(Parent list) {
  ToolkitUI::Text(list, L::T("Игроки, которые ищут группу"), "matching-title");
  const bool ready = Ready();
  const Ref<Element> filters = ToolkitUI::Box(list, "row wrap matching-filters");
  // Reads the two typed fields at each call and gives a range only if both parse, start at 1 or
  // more, are in order and do not exceed MaximumLevel. "20" and "10" give nothing, and so does an
  // empty field.
  const auto levels = [this]() -> std::optional<std::pair<std::int32_t, std::int32_t>> {
    const auto low = ParseDigits<std::int32_t>(waitingMin), high = ParseDigits<std::int32_t>(waitingMax);
    if (!low || !high || *low < 1 || *low > *high || *high > MatchingRoomSettings::MaximumLevel) return std::nullopt;
    return std::pair(*low, *high);
  };
  // The handler writes into the window's own string, so the text survives a redraw. Since typing
  // does not change the key, the button has to be found and switched on or off by hand.
  const auto typed = [this, filters, levels](std::string& text) {
    return [this, filters, levels, &text](const std::string& now) {
      text = now;
      // The button is created after the fields, which works because the handler runs only on later
      // input. Renaming the button means changing this lookup too.
      filters->Find("#matching-refresh-waiting")->SetEnabled(Ready() && levels());
    };
  };
  ToolkitUI::NumericField(
      filters, L::T("Минимальный уровень"), waitingMin, typed(waitingMin),
      {.name = "matching-waiting-min", .classes = "matching-filter", .enabled = ready, .maxLength = LevelDigits});
  ToolkitUI::NumericField(
      filters, L::T("Максимальный уровень"), waitingMax, typed(waitingMax),
      {.name = "matching-waiting-max", .classes = "matching-filter", .enabled = ready, .maxLength = LevelDigits});
  // The range is worked out again on the press; if it has become invalid, a finished task is
  // returned and nothing is sent.
  const auto refresh = [this, levels] {
    const auto range = levels();
    return range ? ListWaiters(range->first, range->second) : Task<>::Done();
  };
  slot.toolkit.Request(filters, L::T("Обновить список"), refresh,
                       {.name = "matching-refresh-waiting", .kind = ButtonKind::Primary, .enabled = ready && levels()});
  slot.toolkit.Request(filters, L::T("Прекратить поиск"), [this] { return ExitWaiting(); },
                       {.name = "matching-exit-waiting", .enabled = ready && store.WaitingEnrollmentKnown()});

  ToolkitUI::Text(
      list, L::T("В список попадают только игроки, переданные сервером. Приглашение ниже относится к комнате поиска."),
      "dim matching-hint");
  if (store.Waiters().empty())
    ToolkitUI::EmptyState(list, L::T("Список пуст"), "party", L::T("Обнови список с нужным диапазоном уровней."));
  const int count = int(store.Waiters().size());
  const auto [first, end] = waiterPages.Rows(count);
  for (int i = first; i < end; ++i) {
    const MatchingWaiter& waiter = store.Waiters()[i];
    // Waiters are identified by name, not by id, both in the element names and in the invitation.
    // The name is copied since the list may change before the press.
    slot.toolkit.Request(Card(list, "matching-waiter-" + waiter.name, waiter.name, LevelAndClass(waiter)),
                         L::T("Пригласить в комнату"), [this, name = waiter.name] { return InviteWaiter(name); },
                         {.name = "matching-invite-waiter-" + waiter.name,
                          .kind = ButtonKind::Weighty,
                          .enabled = CanInviteWaiter(waiter.name)});
  }
  Pager(slot.toolkit, list, waiterPages, count, {}, !operation.Pending());
  // Explains the disabled invite buttons to a player who has no room of his own.
  if (!store.CanOwnRoom())
    ToolkitUI::Text(list, L::T("Чтобы приглашать игроков в комнату, сначала создай свою комнату."),
                    "dim matching-hint");
}

// ---- The settings of a room

void PartyMatchingWindow::BuildSettings(Parent list) {
  const bool create = form.roomId == 0;
  ToolkitUI::Text(list, create ? L::T("Создание комнаты") : L::T("Настройки комнаты"), "matching-title");
  // Has to come before the check of SettingsCurrent(). While a creation is pending the new room
  // can already be in the store, and the form would then be reported as outdated instead of
  // waiting.
  if (form.submitted && operation.Pending()) {
    slot.toolkit.Notice(list, L::T("Ожидаем подтверждение комнаты"),
                        L::T("Отправка запроса ещё не подтверждает сохранение. Ждём настройки и состав от сервера."),
                        ToolkitNoticeKind::Loading);
    return;
  }
  // An outdated form is not shown at all, so its old values cannot be reviewed and sent over newer
  // settings.
  if (!SettingsCurrent()) {
    slot.toolkit.Notice(list, L::T("Комната изменилась"), L::T("Открой настройки заново перед сохранением."),
                        ToolkitNoticeKind::Error);
    return;
  }
  // Checked settings switch the form to its review; Select clears them and so leads back to the
  // form.
  if (form.reviewed) return BuildSettingsReview(list);

  const bool ready = Ready();
  // The inner handler refers to the field of form itself, not to a copy. Resetting form assigns to
  // the same object, so the reference stays valid as long as the window exists.
  const auto typed = [](std::string& text) { return [&text](const std::string& now) { text = now; }; };
  ToolkitUI::Field(list, L::T("Название комнаты"), form.title, typed(form.title),
                   {.name = "matching-settings-title", .enabled = ready, .maxLength = Requests::MaximumTitleLength});
  const Ref<Element> row = ToolkitUI::Box(list, "row wrap matching-filters");
  // Captures by reference are fine here because number is called only during this build; the field
  // keeps just the handler made by typed.
  const auto number = [&](std::string_view label, std::string& text, std::string name, int digits) {
    ToolkitUI::NumericField(
        row, label, text, typed(text),
        {.name = std::move(name), .classes = "matching-filter", .enabled = ready, .maxLength = digits});
  };
  number(L::T("Мест в комнате (2–9)"), form.capacity, "matching-settings-capacity", 2);
  number(L::T("Минимальный уровень"), form.minLevel, "matching-settings-min", LevelDigits);
  number(L::T("Максимальный уровень"), form.maxLevel, "matching-settings-max", LevelDigits);
  const Ref<Element> loot = ToolkitUI::Box(row, "field matching-filter matching-loot");
  ToolkitUI::Text(loot, L::T("Добыча"), "dim");
  LootRuleChoice(loot, "matching-settings-loot", form.lootRule, ready)->OnChange([this](int now, int) {
    // A negative index, such as -1 for no selection, is stored as rule 0.
    form.lootRule = std::max(now, 0);
  });
  // Filled by ReviewSettings when it rejects the form, and cleared by the next accepted review or
  // by Select.
  if (!form.refusal.empty())
    slot.toolkit.Notice(list, L::T("Проверь настройки"), form.refusal, ToolkitNoticeKind::Error);
  slot.toolkit.Button(ToolkitUI::Box(list, "row party-answers"), L::T("Проверить настройки…"),
                      [this] { ReviewSettings(); },
                      {.name = "matching-review-settings", .kind = ButtonKind::Primary, .enabled = ready});
}

void PartyMatchingWindow::BuildSettingsReview(Parent list) {
  // Requires form.reviewed to have a value, which BuildSettings checks. The text shows these
  // parsed values, the same ones SubmitSettings sends, rather than the typed strings.
  const MatchingRoomSettings& settings = *form.reviewed;
  const bool create = form.roomId == 0;
  slot.toolkit
      .Notice(list, create ? L::T("Создать эту комнату?") : L::T("Сохранить настройки?"),
              L::F("{0}\nУровни {1}–{2} · мест {3}\nДобыча: {4}", settings.title, settings.minLevel, settings.maxLevel,
                   settings.capacity, PartyLootRule::Name(settings.lootRule)),
              ToolkitNoticeKind::Info)
      ->SetName("matching-settings-review");
  const Ref<Element> answers = ToolkitUI::Box(list, "row wrap party-answers");
  slot.toolkit.Request(answers, create ? L::T("Создать комнату") : L::T("Сохранить"),
                       [this] { return SubmitSettings(); },
                       {.name = "matching-save-settings", .kind = ButtonKind::Primary, .enabled = Ready()});
  // Selecting Settings again drops the reviewed values but keeps the typed text, so the player
  // continues from what he entered.
  PressOnBack(slot.toolkit.Button(answers, L::T("Вернуться к форме"), [this] { Select(View::Settings); },
                                  {.name = "matching-back-to-form", .enabled = !operation.Pending()}));
}

}  // namespace orvessa
