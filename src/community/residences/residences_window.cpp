/*
 * Shows castles, fortresses and clan halls in three tabs and keeps their data up to date. Choosing
 * a tab or residence sends requests and marks them in `waits`; Apply passes each packet to the
 * store first and then clears the matching mark, while Observe gives up on answers that take too
 * long. Act starts a change to a siege and allows one at a time, and the result comes back through
 * ReceiveSiegeInfo, a defender list or ServerMessage. Build draws from the store and may itself
 * choose a residence when the current one is not in the list.
 */
#include "community/residences/residences_window.h"

#include <algorithm>

#include "community/residences/residence_names.h"
#include "protocol/localization.h"
#include "session/senders/message_senders.h"
#include "session/senders/residence_senders.h"
#include "state/friends/social_store.h"
#include "windows/shared/message_texts.h"

namespace orvessa {
namespace {

// Messages in which the server answers a request about a siege.
constexpr std::int32_t Verdicts[] = {292, 509, 637, 638, 639, 644, 645, 648, 649, 660, 688, 689, 690, 794, 845, 1114};

}  // namespace

// ---- Opening and closing

void ResidencesWindow::Open() {
  // Clearing `asked` makes RequestLists send again for residences whose lists were fetched the
  // last time the window was open.
  notice.clear();
  press = {ConfirmSeconds};
  asked.clear();
  waits = {};
  // ReceiveSiegeInfo leaves an id here when the server asks for a residence while the window is
  // closed. It has to be selected before RequestTab, which sends requests for the current tab and
  // residence. The id is used once, so the next opening keeps the player's own choice.
  if (focusId != 0) {
    SelectResidence(focusId);
    side = Side::Attack;
    focusId = 0;
  }
  RequestTab(true);
}

// A pending action is kept, as its answer can still arrive while the window is closed.
void ResidencesWindow::Close() {
  press = {ConfirmSeconds};
  waits = {};
}

// Unlike Close, this also forgets the received data, the pending action and the player's
// selection.
void ResidencesWindow::Reset() {
  store.Reset();
  press = {ConfirmSeconds};
  waits = {};
  asked.clear();
  action.reset();
  verdictUntil = 0;
  notice.clear();
  tab = Tab::Castles;
  side = Side::Attack;
  castleId = hallId = focusId = 0;
}

// All requests share the time of the latest one. If one is sent at second 0 and another at second
// 5, both are given up after second 13. Late packets still reach the store through Apply.
void ResidencesWindow::Observe() {
  if (!IsOpen() || !waits.Any() || Now() - waits.askedAt <= ReplySeconds) return;
  waits = {};
  notice = L::T("Сервер не прислал сведения. Нажмите «Обновить».");
}

// ---- Requests

std::int32_t ResidencesWindow::HallType(std::int32_t id) const {
  const ResidenceHallInfo* hall = store.FindHall(id);
  return hall ? hall->type : -1;
}

// Handles only a failure to send; answers arrive separately as packets. After a failure all marks
// are dropped, including those of other requests, so that the window doesn't stay busy.
Task<> ResidencesWindow::Ask(AsyncAction send) {
  const auto failure = co_await FailureOf(send);
  if (!failure) co_return;
  waits = {};
  action.reset();
  notice = *failure;
}

// Asks for the data of the current tab. Without `force`, data that the store already has are not
// requested again. A request under way is never doubled, even with `force`.
void ResidencesWindow::RequestTab(bool force) {
  if (!Online()) return;
  const auto ask = [&](bool& waiting, bool known, auto sender) {
    if (waiting || (known && !force)) return;
    waiting = true;
    // The mark and time are set before sending, because Ask clears the marks again if sending
    // fails.
    waits.askedAt = Now();
    Ask(With(sender)).Detach();
  };
  switch (tab) {
    case Tab::Castles:
      ask(waits.castles, store.Castles().has_value(), senders::RequestAllCastleInfo);
      // The castle's clan lists are requested along with the castles. On the first visit castleId
      // is 0, which RequestLists ignores; BuildCastles then chooses a castle once the list is
      // there.
      return RequestLists(castleId);
    case Tab::Fortresses:
      return ask(waits.fortresses, store.FortressCount().has_value(), senders::RequestAllFortressInfo);
    case Tab::Halls:
      ask(waits.halls, store.Halls().has_value(), senders::RequestAllClanHallInfo);
      // Only halls won by siege have clan lists to ask for. A hall that is not in the store yet
      // has no known type, so siege information received for it serves as the sign instead.
      if (HallType(hallId) == ResidenceHallInfo::Siege || (!store.FindHall(hallId) && InfoOf(hallId)))
        RequestLists(hallId);
  }
}

// Requests the lists, once for each residence as long as the window is open.
void ResidencesWindow::RequestLists(std::int32_t id) {
  // The insertion both tests and records the id, and comes last so that an offline call doesn't
  // count as asked.
  if (!Online() || id <= 0 || !asked.insert(id).second) return;
  waits.askedAt = Now();
  // Only the latest residence is waited for. If the player goes from castle 1 to castle 2, the
  // list of castle 1 is stored when it arrives but does not end the wait.
  waits.attackers = id;
  Ask(With(senders::RequestSiegeAttackers, id)).Detach();
  // For clan halls only the attackers are requested.
  if (IsClanHallId(id)) return;
  waits.defenders = id;
  Ask(With(senders::RequestSiegeDefenders, id)).Detach();
}

void ResidencesWindow::Refresh() {
  notice.clear();
  press = {ConfirmSeconds};
  // Without this, RequestLists would skip the residence as already asked.
  asked.erase(tab == Tab::Castles ? castleId : hallId);
  RequestTab(true);
}

void ResidencesWindow::ChooseTab(Tab next) {
  tab = next;
  // A button press that awaits confirmation must not carry over to another tab; the same goes for
  // another residence below.
  press = {ConfirmSeconds};
  RequestTab(false);
}

void ResidencesWindow::ChooseCastle(std::int32_t id) {
  // Choosing the same castle again changes nothing, so the player stays on the side being viewed.
  if (std::exchange(castleId, id) == id) return;
  side = Side::Attack;
  press = {ConfirmSeconds};
  RequestLists(id);
}

void ResidencesWindow::ChooseHall(std::int32_t id) {
  if (std::exchange(hallId, id) == id) return;
  press = {ConfirmSeconds};
  // HallType gives -1 for a hall that is not in the store, so nothing is requested for it here.
  if (HallType(id) == ResidenceHallInfo::Siege) RequestLists(id);
}

// Only changes the selection. Open and ReceiveSiegeInfo call RequestTab afterwards, which sends
// the requests.
void ResidencesWindow::SelectResidence(std::int32_t id) {
  press = {ConfirmSeconds};
  tab = IsClanHallId(id) ? Tab::Halls : Tab::Castles;
  if (IsClanHallId(id)) {
    hallId = id;
  } else if (std::exchange(castleId, id) != id) {
    side = Side::Attack;
  }
}

// ---- Answers

bool ResidencesWindow::Apply(const WorldPacket& packet) {
  // The store must take in the packet first, since the lines below read the residence of the list
  // and the siege information from it.
  if (!store.Apply(packet.bytes)) return false;
  const std::int32_t listed = store.LastListResidence();
  switch (PacketKey(packet.bytes)) {
    case ResidenceOpcode::Castles: waits.castles = false; break;
    case ResidenceOpcode::Fortresses: waits.fortresses = false; break;
    case ResidenceOpcode::Halls: waits.halls = false; break;
    case ResidenceOpcode::SiegeInfo: ReceiveSiegeInfo(store.Info()->residenceId); break;
    case ResidenceOpcode::AttackerList:
      // A list of another residence, such as one chosen earlier, leaves the mark in place.
      if (waits.attackers == listed) waits.attackers = 0;
      break;
    case ResidenceOpcode::DefenderList:
      if (waits.defenders == listed) waits.defenders = 0;
      // A new defender list also counts as the answer to an action on that residence. An attacker
      // list does not.
      if (action && action->residence == listed) action.reset();
      break;
  }
  return true;
}

// The packet ends a pending action. Without one, the server wants the residence to be shown.
void ResidencesWindow::ReceiveSiegeInfo(std::int32_t id) {
  if (ActionPending() && action->residence == id) {
    action.reset();
    // The action may have changed the lists, so they are requested again although they were asked
    // for before.
    asked.erase(id);
    if (IsOpen()) RequestLists(id);
  } else if (!IsOpen()) {
    // Must be set before the window opens, because Open reads it.
    focusId = id;
    slot.Open(GameWindowKind::Residences);
  } else {
    SelectResidence(id);
    // The general data are requested only if they are missing, and the lists only if they weren't
    // asked for since the window was opened.
    RequestTab(false);
  }
}

void ResidencesWindow::ServerMessage(const SystemMessage& message) {
  // The ids alone don't tell whether a message belongs to this window, so it is shown only within
  // VerdictSeconds of an action.
  if (Now() > verdictUntil || !std::ranges::count(Verdicts, message.id)) return;
  std::string text = slot.messages.PlainMessageText(message);
  if (IsBlank(text)) return;
  notice = std::move(text);
  verdictUntil = 0;  // only the first answer to an action counts
}

// Does nothing while offline or while an earlier action waits for its answer. An action without an
// answer stops blocking after ReplySeconds, since ActionPending compares the times.
Task<> ResidencesWindow::Act(std::int32_t residence, AsyncAction send) {
  if (!Online() || ActionPending()) return Task<>::Done();
  press = {ConfirmSeconds};
  notice.clear();
  // Recorded before sending, so that a second press finds the action pending.
  action = {residence, Now()};
  verdictUntil = Now() + VerdictSeconds;
  return Ask(std::move(send));
}

// ---- The lists

WindowFrame ResidencesWindow::Frame() const {
  return {.title = L::T("Осады и владения"),
          .sheet = "MobileInterface/ClanBoard",
          .name = "residences-window",
          .maxWidth = 1100,
          .heightPercent = 94};
}

// ActionPending changes with time alone, without any packet, so it has to be part of the key along
// with the revisions.
void ResidencesWindow::Key(ViewKey& key) const {
  ClanKey(key);
  key.Add(store.Revision(), Stores().social.Revision(), notice, tab, side, castleId, hallId, waits.Any(),
          ActionPending());
}

void ResidencesWindow::Build(const ToolkitWindow& window) {
  const auto head = [&](std::string name, std::string glyph, std::string hint, AsyncAction press) {
    window.PutBeforeCross(slot.toolkit.Request(window.header, "", std::move(press),
                                               {.name = std::move(name),
                                                .classes = "commerce-add",
                                                .enabled = Online(),
                                                .glyph = std::move(glyph),
                                                .hint = std::move(hint)}));
  };
  // The schedule is requested by saying a command in the chat, so this doesn't touch `waits`.
  head("res-calendar", "list", L::T("Расписание осад сервера"),
       [this] { return senders::Say(Session(), ".siege", ChatChannel::Say); });
  head("res-refresh", "refresh", L::T("Обновить"), [this]() -> Task<> {
    Refresh();
    return Task<>::Done();
  });
  // The labels stand in the order of the Tab values, because the enum is converted to an index and
  // back.
  const Ref<TabBar> tabs = slot.toolkit.Tabs(window.body, {L::T("Замки"), L::T("Крепости"), L::T("Кланхоллы")},
                                             int(tab), [this](int index) { ChooseTab(Tab(index)); });
  for (int i = 0; i <= int(Tab::Halls); ++i) tabs->Header(i)->SetName(Concat("res-tab-", i));
  const Ref<Element> page = ToolkitUI::Box(window.body, "grow board-page");
  switch (tab) {
    case Tab::Castles: return BuildCastles(page);
    case Tab::Fortresses: return BuildFortresses(page);
    case Tab::Halls: return BuildHalls(page);
  }
}

void ResidencesWindow::BuildMissing(Parent parent, bool awaited, std::string_view text, std::string_view glyph) const {
  if (awaited) {
    ToolkitUI::Loading(parent);
  } else {
    ToolkitUI::EmptyState(parent, text, glyph, L::T("Нажмите «Обновить»."));
  }
}

void ResidencesWindow::BuildCastles(Parent page) {
  const auto& castles = store.Castles();
  if (!castles) return BuildMissing(page, waits.castles, L::T("Список замков не получен"), "crest");
  if (castles->empty()) {
    ToolkitUI::EmptyState(page, L::T("На сервере нет замков"), "crest");
    return;
  }
  // Without an overview of the clan this is 0.
  const std::int32_t own = Overview() ? Overview()->castleId : 0;
  // Runs before the rows are built, so that the right one is marked as chosen. The own castle is
  // preferred, otherwise the first is taken. As the list isn't empty, castleId then names a castle
  // in the store, which the dereference at the end relies on. ChooseCastle may send requests from
  // here.
  if (!store.FindCastle(castleId)) ChooseCastle(store.FindCastle(own) ? own : castles->front().id);

  const Ref<Element> columns = ToolkitUI::Box(page, "commerce-trade-columns board-columns res-layout");
  const Ref<Element> list =
      ToolkitUI::Scroll(ToolkitUI::Box(columns, "commerce-available board-pane"), "grow board-list");
  for (const ResidenceCastleInfo& castle : *castles) {
    const Ref<Element> row =
        boards::Row(slot.toolkit, list,
                    {.name = Concat("res-castle-", castle.id),
                     .title = CastleName(castle.id),
                     .detail = castle.ownerClan.empty() ? L::T("Без владельца") : castle.ownerClan,
                     .figure = Concat(L::F("Налог {0}%", castle.taxPercent), "\n", SiegeDateText(castle.siegeDate)),
                     .chosen = castle.id == castleId,
                     .tap = [this, id = castle.id] { ChooseCastle(id); }});
    row->ToggleClass("res-own", castle.id == own);
    if (castle.inProgress) ToolkitUI::Text(boards::TextOf(row), L::T("Идёт осада"), "commerce-short board-row-detail");
  }
  BuildCastleDetail(ToolkitUI::Box(columns, "commerce-offers board-pane res-detail"), *store.FindCastle(castleId));
}

// The store has only a number of fortresses, so there is nothing to choose; zero gets a text of
// its own.
void ResidencesWindow::BuildFortresses(Parent page) {
  const auto& count = store.FortressCount();
  if (!count) return BuildMissing(page, waits.fortresses, L::T("Список крепостей не получен"), "equip-shield");
  if (*count > 0) {
    ToolkitUI::EmptyState(page, L::F("Крепостей на сервере: {0}", *count), "equip-shield",
                          L::T("Сервер не передаёт сведения о крепостях."));
  } else {
    ToolkitUI::EmptyState(page, L::T("Крепостей нет"), "equip-shield",
                          L::T("На этом сервере крепости не используются."));
  }
}

// Returns the halls that are won by siege in the server's order, then the others by town.
std::vector<const ResidenceHallInfo*> ResidencesWindow::OrderedHalls() const {
  std::vector<const ResidenceHallInfo*> halls;
  for (const ResidenceHallInfo& hall : *store.Halls()) {
    if (hall.type == ResidenceHallInfo::Siege) halls.push_back(&hall);
  }
  // Marks the end of the siege halls, which the sort below must leave in place.
  const auto sieges = std::ssize(halls);
  for (const ResidenceHallInfo& hall : *store.Halls()) {
    if (hall.type != ResidenceHallInfo::Siege) halls.push_back(&hall);
  }
  // Sorting by town first puts hall 21 next to halls 31 to 33, as all four belong to town 2, and
  // after halls 22 to 25 of town 0. The id settles the order within a town. Halls without a known
  // town have -1 and come first.
  std::sort(halls.begin() + sieges, halls.end(), [](const ResidenceHallInfo* a, const ResidenceHallInfo* b) {
    return std::pair(ClanHallTownIndex(a->id), a->id) < std::pair(ClanHallTownIndex(b->id), b->id);
  });
  return halls;
}

void ResidencesWindow::BuildHalls(Parent page) {
  if (!store.Halls()) return BuildMissing(page, waits.halls, L::T("Список кланхоллов не получен"), "crest");
  if (store.Halls()->empty()) {
    ToolkitUI::EmptyState(page, L::T("На сервере нет кланхоллов"), "crest");
    return;
  }
  const std::vector<const ResidenceHallInfo*> halls = OrderedHalls();
  const std::int32_t own = Overview() ? Overview()->clanHallId : 0;
  // Falls back as in BuildCastles, but the first hall is that of the ordered list, so a siege hall
  // is preferred if there is one.
  if (!store.FindHall(hallId)) ChooseHall(store.FindHall(own) ? own : halls.front()->id);

  const Ref<Element> columns = ToolkitUI::Box(page, "commerce-trade-columns board-columns res-layout");
  const Ref<Element> list =
      ToolkitUI::Scroll(ToolkitUI::Box(columns, "commerce-available board-pane"), "grow board-list");
  std::string group;
  for (const ResidenceHallInfo* hall : halls) {
    const std::string title = hall->type == ResidenceHallInfo::Siege ? L::T("Осаждаемые") : ClanHallTownName(hall->id);
    // A heading is added whenever the title changes. This works because OrderedHalls keeps the
    // halls of a group together.
    if (std::exchange(group, title) != title) ToolkitUI::Text(list, title, "section");
    const bool free = hall->ownerClan.empty();
    const Ref<Element> row =
        boards::Row(slot.toolkit, list,
                    {.name = Concat("res-hall-", hall->id),
                     .title = ClanHallName(hall->id),
                     .detail = free ? L::T("Свободен") : hall->ownerClan,
                     .figure = free && hall->type == ResidenceHallInfo::Auction ? L::T("Продаётся") : "",
                     .chosen = hall->id == hallId,
                     .tap = [this, id = hall->id] { ChooseHall(id); }});
    row->ToggleClass("res-own", hall->id == own);
  }
  BuildHallDetail(ToolkitUI::Box(columns, "commerce-offers board-pane res-detail"), *store.FindHall(hallId));
}

}  // namespace orvessa
