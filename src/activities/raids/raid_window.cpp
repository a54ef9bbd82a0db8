/*
 * Controls the raid window: it applies packets to the store, sends requests and does the timed
 * work. The members list and zoneAction track an outstanding list request and zone request; a
 * reply, a timeout or Reset ends them. Observe also polls the pinned bosses while the window is
 * closed, so that the HUD stays current. Changes to the data raise revision for the window and
 * hudRevision for the HUD.
 */
#include "activities/raids/raid_window.h"

#include "activities/raids/raid_hud.h"
#include "activities/raids/raid_senders.h"
#include "activities/teleports/teleport_window.h"
#include "data/tables/validated_catalog.h"
#include "session/senders/message_senders.h"
#include "state/messages/chat.h"
#include "ui/menu/global_menu_bar.h"

namespace orvessa {
namespace {

// Empty when the catalog is present, so assigning the result to the notice also clears an older
// message.
std::string MissingCatalogText() {
  return CurrentCatalog<RaidCatalog>() ? "" : L::T("Список рейд-боссов недоступен в этой сборке.");
}

}  // namespace

RaidWindow::RaidWindow(WindowSlot& slot, TeleportWindow& teleports)
    : GameWindow(slot), timers(slot.client.clock), teleports(teleports) {}

// ---- Packets

bool RaidWindow::Apply(const WorldPacket& packet) {
  // The store must take the packet first, because the cases below read the updated data from it.
  if (!timers.store.Apply(packet.bytes, Now())) return false;
  ++revision;
  switch (PacketKey(packet.bytes)) {
    case RaidOpcode::SpawnInfo:
      // Any spawn report ends the pending list request, including the answer to a poll of the
      // pinned bosses.
      list.End();
      timers.watch.Observe(timers.store.Spawns(), CurrentCatalog<RaidCatalog>(), timers.UnixNow());
      ++timers.hudRevision;
      break;
    case RaidOpcode::ZoneEnter:
      ++timers.hudRevision;
      zoneAction.End();
      // The window closes only if the entry follows a recent zone request.
      if (Now() - zoneAction.sentAt > ZoneActionSeconds) break;
      notice.clear();
      if (IsOpen()) slot.Close();
      break;
    case RaidOpcode::ZoneExit:
      ++timers.hudRevision;
      // An exit that was not requested here must not end a pending request to enter a zone.
      if (zoneAction.current == Exit) {
        zoneAction.End();
        notice.clear();
      }
      // Asks again, since the stored zones still show the time from before the stay.
      if (IsOpen() && tab == Tab::Zones) RequestZones().Detach();
      break;
  }
  return true;
}

void RaidWindow::Rejected() {
  // A refusal is related to the zone request only while one is pending. Otherwise it is ignored.
  if (!zoneAction.Pending()) return;
  notice = zoneAction.End() == Exit ? L::T("Покинуть зону не удалось: персонаж в бою или уже перемещается.")
                                    : L::T(
                                          "Войти не удалось: нужны мирная зона, отсутствие боя и кармы, подходящий "
                                          "уровень и оставшееся время.");
}

// ---- The frame

void RaidWindow::Observe() {
  timers.watch.Enter(slot.client.selectedAccountWorld);
  // True once after each Reset. It replaces the infinite poll time, without which the pinned
  // bosses would never be polled.
  if (!std::exchange(followed, true)) {
    pollAt = Now() + PinFirstPollSeconds;
    ++timers.hudRevision;
  }
  if (list.Overdue(Now())) {
    list.End();
    notice = L::T("Сервер не ответил. Обновите список чуть позже.");
  }
  if (zoneAction.Overdue(Now())) {
    zoneAction.End();
    notice = L::T("Сервер не ответил на запрос зоны.");
  }
  // The open window requests updates itself.
  if (Now() < pollAt || IsOpen()) return;
  // While the window is open this line is not reached, so a poll that has become due is sent after
  // closing.
  pollAt = Now() + PinPollSeconds;
  if (!timers.watch.Pins().empty()) Sent(FailureOf(senders::RequestRaidBossSpawnInfo, timers.watch.Pins())).Detach();
}

// Returns 0 while there is no player, which BandOf puts into the lowest band.
int RaidWindow::PlayerLevel() const {
  const WorldEntity* player = Stores().world.Player();
  return player ? player->level : 0;
}

void RaidWindow::Open() {
  notice = MissingCatalogText();
  // Lets records and zones be requested once more at each opening. The boss list is limited by its
  // own interval instead.
  recordsAsked = zonesAsked = false;
  RequestList(/*forced=*/false).Detach();
  RequestTab().Detach();
}

void RaidWindow::Reset() {
  timers.store.Reset();
  timers.watch.Leave();
  ++timers.hudRevision;
  list.End();
  zoneAction.End();
  // Minus infinity lets the next list request pass the interval test at once. Plus infinity below
  // stops polling until Observe sets a time.
  listAt = -INFINITY;
  pollAt = INFINITY;
  followed = recordsAsked = zonesAsked = false;
  notice.clear();
  view = {};
}

void RaidWindow::SelectTab(Tab wanted) {
  tab = wanted;
  // Drops the message of the previous tab.
  notice = tab == Tab::Bosses ? MissingCatalogText() : "";
  RequestTab().Detach();
}

void RaidWindow::TogglePin(int bossId) {
  if (!timers.watch.TogglePin(bossId)) {
    notice = L::F("На экране не больше {0} таймеров.", RaidWatch::PinLimit);
    return;
  }
  const RaidSighting* seen = timers.watch.Find(bossId);
  // A newly pinned boss without a report since the sign-in makes the poll due now. It is sent once
  // the window is closed.
  if (timers.watch.IsPinned(bossId) && (!seen || seen->state == RaidSighting::NotReported))
    pollAt = std::min(pollAt, Now());
  ++revision;
  ++timers.hudRevision;
}

// ---- Requests

Task<> RaidWindow::Sent(Task<std::optional<std::string>> sending) {
  // An empty result means success. The text of a failure is not shown; a general message replaces
  // it.
  if (!co_await std::move(sending)) co_return;
  list.End();
  notice = L::T("Запрос не отправлен. Проверьте подключение.");
}

Task<> RaidWindow::RequestList(bool forced) {
  const RaidCatalog* catalog = CurrentCatalog<RaidCatalog>();
  // A forced request shortens the waiting time but does not remove it, and a pending request still
  // blocks it.
  const double spacing = forced ? RefreshCooldownSeconds : ListRefreshSeconds;
  if (!catalog || !Online() || list.Pending() || Now() - listAt < spacing) co_return;
  list.Begin(true, Now());
  listAt = Now();
  // The request covers the whole catalog, so the separate poll of pinned bosses is put off.
  pollAt = Now() + PinPollSeconds;
  co_await Sent(FailureOf(senders::RequestRaidBossSpawnInfo, catalog->AllIds()));
}

Task<> RaidWindow::RequestTab() {
  // Tested before the flags are set, so that a tab selected offline can still request its data
  // later.
  if (!Online()) co_return;
  if (tab == Tab::Records && !std::exchange(recordsAsked, true))
    co_await Sent(FailureOf(senders::RequestRaidBossRecord));
  if (tab == Tab::Zones && !zonesAsked) co_await RequestZones();
}

Task<> RaidWindow::RequestZones() {
  // Set here because Apply also calls this method directly, without RequestTab.
  zonesAsked = true;
  co_await Sent(FailureOf(senders::RequestTimedHuntingZones));
}

Task<> RaidWindow::EnterZone(int zoneId) {
  // The connection is tested first, so no action is begun that could not be sent.
  if (!Online() || !zoneAction.Begin(zoneId, Now())) co_return;
  notice = L::T("Переносим в зону…");
  co_await Sent(FailureOf(senders::EnterTimedHuntingZone, zoneId));
}

Task<> RaidWindow::LeaveZone() {
  if (!Online() || timers.store.ActiveZoneId() == 0 || !zoneAction.Begin(Exit, Now())) co_return;
  notice.clear();
  co_await Sent(FailureOf(senders::LeaveTimedHuntingZone));
}

// Sends the command as an ordinary chat message and tracks no reply, so list stays untouched on
// success.
Task<> RaidWindow::AskExactTimes() {
  if (Online()) co_await Sent(FailureOf([this] { return senders::Say(Session(), ".raid", ChatChannel::Say); }));
}

// ---- The HUD

void RaidWindow::OpenTab(Tab wanted, int bossId) {
  tab = wanted;
  if (bossId > 0) {
    selected = bossId;
    // BuildBosses replaces this invalid value, so the list opens where the boss can be found.
    band = -1;  // the band of the boss's level
  }
  slot.Open(GameWindowKind::RaidTimers);
}

void RaidWindow::BuildHud(ToolkitUI::Parent hud, ToolkitUI::Parent toolbar) {
  if (toolbar) {
    GlobalMenuBar::AddButton(toolbar, "hud-raid-timers", "target", L::T("Рейды и зоны"), [this] {
      slot.Open(GameWindowKind::RaidTimers);
    })->tooltip = L::T("Рейд-боссы, рекорды и охотничьи зоны");
  }
  // The HUD element works on the same timers as the window. The example callback is tested at each
  // call, so it may be unset.
  hud->Add<RaidHud>(timers, RaidHud::Owner{.open =
                                               [this](int bossId) {
                                                 // An id of 0 or less stands for no boss and leads to
                                                 // the zones tab.
                                                 OpenTab(bossId > 0 ? Tab::Bosses : Tab::Zones, bossId);
                                                 slot.toolkit.invalidate();
                                               },
                                           .showsExample = [this] { return showsExample && showsExample(); }});
}

}  // namespace orvessa
