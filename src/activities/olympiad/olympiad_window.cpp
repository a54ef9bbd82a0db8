/*
 * Obtains the list of arenas from the server's HTML pages and sends the player to watch one of
 * them. Pages arrive through TakePage, which either parses a match list or remembers the NPC whose
 * page links to it; Refresh later picks its route from what was remembered. Two waits, request and
 * watch, are begun before sending and ended by the answer, by a failed send or by Observe when
 * their time runs out.
 */
#include "activities/olympiad/olympiad_window.h"

#include "activities/olympiad/observation_senders.h"
#include "session/senders/message_senders.h"
#include "state/messages/chat.h"
#include "ui/menu/global_menu_bar.h"

namespace orvessa {
namespace {

constexpr std::string_view ListAction = "Olympiad 3", PageAction = "Chat 0";

std::string NotSent() { return L::T("Запрос не отправлен. Проверьте подключение."); }

}  // namespace

OlympiadWindow::OlympiadWindow(WindowSlot& slot, CombatWorld& world) : GameWindow(slot), world(world) {
  // The world keeps these callbacks after the constructor returns, so the window must still exist
  // whenever they are called.
  world.changed = [this] { ObservationChanged(); };
  world.takePage = [this](std::int32_t npc, std::string_view html) { return TakePage(npc, html); };
}

std::string OlympiadWindow::ManagerCommand(std::int32_t npc, std::string_view action) {
  // NPC 100 with ListAction gives "npc_100_Olympiad 3". TakePage and TakeList look for the same
  // string in the HTML to find out whether a page has that link.
  return Concat("npc_", npc, '_', action);
}

// ---- Pages of the master of the arena

bool OlympiadWindow::TakePage(std::int32_t npc, std::string_view html) {
  if (ObservationStore::IsMatchList(html)) {
    TakeList(npc, html);
    return true;
  }
  // Any other page forgets both NPCs, and managerPage is set again below if this page links to the
  // list.
  backNpc = managerPage = 0;
  ++revision;
  if (npc < 1 || html.find(ManagerCommand(npc, ListAction)) == html.npos) return false;
  managerPage = npc;
  // The page is kept from the player only if it answers the silent step of Refresh in time. The
  // list is then asked for under the wait already running, so page and list share the 6 seconds.
  if (npc != silentNpc || !request.Pending() || request.Overdue(Now())) return false;
  silentNpc = 0;
  RequestList(npc).Detach();
  return true;
}

void OlympiadWindow::TakeList(std::int32_t npc, std::string_view html) {
  arenas = ObservationStore::ParseMatchList(html);
  listKnown = true;
  listNpc = npc;
  managerPage = 0;
  backNpc = npc >= 1 && html.find(ManagerCommand(npc, PageAction)) != html.npos ? npc : 0;
  EndRequest({});
  // A list that the player asked for in the dialog opens the window too.
  if (slot.Window() != GameWindowKind::Olympiad) slot.Show(GameWindowKind::Olympiad);
}

void OlympiadWindow::EndRequest(std::string text) {
  request.End();
  // With silentNpc cleared, a page that comes late is shown to the player as usual.
  silentNpc = 0;
  notice = std::move(text);
  ++revision;
}

void OlympiadWindow::ObservationChanged() {
  ++revision;
  if (world.Observation().Kind() == ObservationKind::Olympiad) {
    // The server's change of state confirms the choice, so the arena that was awaited becomes the
    // watched one. Without a pending choice the number stays as it was.
    if (watch.Pending()) world.arena = watch.End().arena;
    slot.Close(GameWindowKind::Olympiad);  // close: the player is watching the arena
    return;
  }
  world.arena = -1;
  // A list from an NPC is kept after the observation, but one with listNpc 0 came during it and
  // gives no way to watch from outside.
  if (world.Observation().Watching() || listNpc != 0) return;
  listKnown = false;
  arenas.clear();
}

// ---- The frame

void OlympiadWindow::Observe() {
  world.ObserveExit();
  if (request.Overdue(Now()))
    EndRequest(L::T("Список арен не пришёл. Подойдите к Распорядителю Олимпиады и откройте окно снова."));
  if (!watch.Overdue(Now())) return;
  watch.End();
  notice = L::T(
      "Арена не открылась. Смотреть бои можно у Распорядителя Олимпиады; во время регистрации на бой "
      "наблюдать нельзя.");
}

void OlympiadWindow::Open() {
  notice.clear();
  // A known list is shown again as it is, except during an observation, when it can be requested
  // directly.
  if (!listKnown || world.Observation().Kind() == ObservationKind::Olympiad) Refresh().Detach();
}

void OlympiadWindow::Reset() {
  arenas.clear();
  listKnown = false;
  listNpc = managerPage = backNpc = 0;
  watch.End();
  EndRequest({});
}

// ---- Requests

bool OlympiadWindow::CanRefresh() const {
  return world.Observation().Kind() == ObservationKind::Olympiad || managerPage != 0 || backNpc != 0;
}

Task<> OlympiadWindow::Refresh() {
  // Begin stands last because it starts the wait, which must not run when there is nobody to ask.
  if (!Online() || !CanRefresh() || !request.Begin(true, Now())) co_return;
  notice.clear();
  ++revision;
  if (world.Observation().Kind() == ObservationKind::Olympiad) {
    if (co_await FailureOf(senders::RequestOlympiadMatchList)) EndRequest(NotSent());
  } else if (managerPage != 0) {
    co_await RequestList(managerPage);
  } else {
    // Set before the send, since the page may arrive while the coroutine is suspended. TakePage
    // then recognizes it and asks for the list.
    silentNpc = backNpc;
    if (co_await FailureOf(senders::SendCommand, ManagerCommand(backNpc, PageAction))) EndRequest(NotSent());
  }
}

Task<> OlympiadWindow::RequestList(std::int32_t npc) {
  if (co_await FailureOf(senders::SendCommand, ManagerCommand(npc, ListAction))) EndRequest(NotSent());
}

Task<> OlympiadWindow::WatchArena(int arena) {
  if (!Online() || !watch.Begin({arena}, Now())) co_return;
  notice.clear();
  // After a successful send the wait goes on until ObservationChanged or Observe ends it.
  if (!co_await FailureOf(senders::SendCommand, ObservationRequests::WatchArena(arena))) co_return;
  watch.End();
  notice = NotSent();
}

Task<> OlympiadWindow::AskSeason() {
  // The question travels as an ordinary chat message, and no wait is started for its answer.
  if (Online()) co_await FailureOf([this] { return senders::Say(Session(), ".olympiad", ChatChannel::Say); });
}

Task<> OlympiadWindow::TalkToManager(std::int32_t npc) {
  // silentNpc is left alone here, so the page reaches the player.
  if (Online()) co_await Send(senders::SendCommand, ManagerCommand(npc, PageAction));
}

void OlympiadWindow::BuildHud(ToolkitUI::Parent, ToolkitUI::Parent toolbar) {
  if (!toolbar) return;
  GlobalMenuBar::AddButton(toolbar, "hud-olympiad", "star", L::T("Олимпиада"), [this] {
    slot.Open(GameWindowKind::Olympiad);
  })->tooltip = L::T("Олимпиада · бои и наблюдение");
}

}  // namespace orvessa
