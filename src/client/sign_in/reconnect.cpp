/*
 * Restores a connection that was lost in the world. A sign-in leaves its credentials in a
 * SessionReconnector, entering the world binds it to a world and character, and a failed session
 * then starts RunReconnect(), which obtains a new session, puts it into the client and enters the
 * world again. The `reconnector` pointer doubles as the identity of a recovery: WipeReconnect()
 * clears it, and RunReconnect() compares it with its own copy after each wait to learn whether it
 * has been abandoned. `client.reconnecting` is the flag that the interface and the other methods
 * go by.
 */
#include "client/sign_in/reconnect.h"

#include "engine/device/network_watch.h"
#include "protocol/localization.h"
#include "runtime/log.h"
#include "session/device_network_watch.h"
#include "session/session_reconnector.h"
#include "ui/toolkit/toolkit_decoration.h"
#include "ui/toolkit/toolkit_spinner.h"
#include "ui/toolkit/toolkit_ui.h"

namespace orvessa {
namespace {

// Finds the route for an attempt. Called on a worker, before each one.
Task<ReconnectRoute> ReconnectRouteFor(Destination destination, CancelToken token) {
  // A replacement transport is opened from the main thread; other routes stay on the worker. The
  // token is checked after the switch, so a recovery cancelled in the meantime opens nothing.
  if (destination.transport.replacement) co_await ToMainThread();
  token.ThrowIfCancelled();
  co_return co_await OpenRoute(destination.transport, destination.host, destination.port, token);
}

}  // namespace

Reconnect::Reconnect(Device& device, ClientState& client, UiState& ui, ToolkitUI& toolkit,
                     DisconnectFunction disconnect, PrepareWorldFunction prepareWorld)
    : device(device),
      client(client),
      ui(ui),
      toolkit(toolkit),
      disconnect(std::move(disconnect)),
      prepareWorld(std::move(prepareWorld)) {}

Reconnect::~Reconnect() {
  // Tasks stop first, since they use the members. WipeReconnect() still writes to the client and
  // the UI state, so both must outlive this object.
  StopTasks();
  WipeReconnect();
  if (networkWatch) networkWatch->Dispose();
}

// ---- The memory

// Only a phone moves between networks. On a PC, connections survive a change of the default route, and a server on the
// same machine needs no network at all.
void Reconnect::EnsureNetworkWatch() {
  const std::shared_ptr<NetworkWatch> network = device.network;
  if (networkWatch || !network || !device.facts.isPhone) return;
  // The callbacks share ownership of the device's network object, so it lives at least as long as
  // the watch. The watch is made once and serves later sign-ins too.
  networkWatch = std::make_shared<DeviceNetworkWatch>(
      DeviceNetworkWatch::Device{
          .generation = [network] { return network->Generation(); },
          .connected = [network] { return network->Reachability() != NetworkWatch::NoNetwork; },
          .holdSession = [network] { network->HoldSession(); },
          .releaseSession = [network] { network->ReleaseSession(); },
      },
      client.clock);
}

void Reconnect::RememberReconnectCredentials(GameSession& owner, Destination destination, std::string user,
                                             Secret password) {
  // The previous sign-in's password goes first, even when the new one brings none. With an empty
  // user or password no reconnector is made, and a lost connection is then not restored.
  WipeReconnect();
  EnsureNetworkWatch();
  owner.SetNetworkChanges(networkWatch);
  if (user.empty() || password.IsEmpty()) return;
  // A new object for each sign-in, so a recovery from an earlier one can't mistake it for its own.
  // The destination is copied for each attempt, which keeps the route's coroutine independent of
  // this lambda's lifetime.
  reconnector = std::make_shared<SessionReconnector>(
      [destination = std::move(destination)](CancelToken token) { return ReconnectRouteFor(destination, token); },
      client.clock);
  reconnector->SetNetwork(networkWatch);
  reconnector->Remember(std::move(user), std::move(password));
}

void Reconnect::BindReconnect() {
  const int world = client.selectedAccountWorld, character = client.stores.world.PlayerId();
  // Ids below 1 mean that there is no world or character to return to, so nothing is armed.
  if (!reconnector || world < 1 || character < 1) return;
  reconnector->Bind(world, character);
  // The hold lasts until WipeReconnect() releases it.
  if (networkWatch && reconnector->Armed()) networkWatch->Hold();
}

void Reconnect::WipeReconnect() {
  if (std::exchange(client.reconnecting, false)) ui.toolkitDirty = true;
  if (!reconnector) return;
  // The member is already null when Wipe() runs, so code reached from there sees the recovery as
  // abandoned. A running RunReconnect() keeps the object alive through its own copy.
  std::exchange(reconnector, nullptr)->Wipe();
  if (networkWatch) networkWatch->Release();
}

void Reconnect::ReconnectPause(bool paused) {
  const double now = client.clock.Now();
  // Pausing stores the time; resuming takes it out again, so a resume without a pause does
  // nothing. Paused at 100 and resumed at 1900, the credentials stay, since 1800 is not over the
  // limit; resumed at 1901, they are wiped. A recovery in progress is left to finish.
  const std::optional<double> since = std::exchange(pausedAt, paused ? std::optional(now) : std::nullopt);
  if (!paused && since && now - *since > LongestPauseSeconds && !client.reconnecting) WipeReconnect();
}

// ---- The recovery

void Reconnect::ObserveReconnect() {
  if (!reconnector) return;
  // In normal play the reconnector watches the session. During a recovery only the overlay's title
  // is followed, to redraw it when the text changes.
  if (!client.reconnecting) return reconnector->Observe(client.session.get());
  std::string title = Title();
  ui.toolkitDirty |= title != titleShown;
  titleShown = std::move(title);
}

bool Reconnect::TryBeginReconnect() {
  const std::shared_ptr<GameSession> failed = client.session;
  // Without a player in the stores there is no loaded world to come back to.
  if (!reconnector || client.reconnecting || !client.stores.world.Player() || !reconnector->ShouldRecover(failed.get()))
    return false;
  // Set before the coroutine starts, because it may clear them itself; `reconnecting` also blocks
  // a second recovery through the check above.
  client.reconnecting = client.busy = ui.toolkitDirty = true;
  toolkit.HideTooltip();
  LogWarning("[GameConnection] reconnecting after ", failed->LastFailureDetail());
  RunReconnect(failed).Detach();
  return true;
}

Task<> Reconnect::RunReconnect(std::shared_ptr<GameSession> failed) {
  const std::shared_ptr<SessionReconnector> mine = reconnector;
  ReconnectResult result;
  try {
    result = co_await mine->Reconnect();
  } catch (const std::exception& error) {
    // Wiped during the wait: the error belongs to an abandoned recovery and must not overwrite the
    // current message.
    if (reconnector != mine) co_return;
    LogWarning("[GameConnection] reconnect failed: ", ErrorName(error), ": ", error.what());
    // Read before GiveUp(), which wipes the reconnector.
    const std::string reason = mine->FailureMessage().value_or(error.what());
    GiveUp(failed);
    client.message = L::T("Связь потеряна. ") + reason + L::T(" Войди снова.");
    co_return;
  }
  // Nobody wants the new session any more, and this coroutine is its only user, so it is closed
  // here instead of being put into the client.
  if (reconnector != mine || client.session != failed) co_return result.session->Dispose();

  Adopt(*failed, result);
  try {
    // Only `selected` is moved out; `result.session` is still needed below to tell whether the
    // client kept it.
    co_await prepareWorld(std::move(result.selected));
  } catch (const CancelledError&) {
    // The reason was reported where the preparation was cancelled.
  } catch (const std::exception& error) {
    if (client.session == result.session) client.message = error.what();
  }
  // After a wipe and another sign-in, the flag may belong to a newer recovery, which this one must
  // not end.
  if (reconnector == mine) client.reconnecting = false;
  ui.toolkitDirty = true;
  // The session was replaced or dropped during the preparation, so its credentials go as well,
  // unless a newer sign-in already owns the reconnector.
  if (client.session != result.session) {
    if (reconnector == mine) WipeReconnect();
  } else if (client.Stage() == SessionStage::InWorld) {
    // The reconnector is kept here, so the next loss can be restored too.
    client.message = L::T("Соединение восстановлено");
  } else {
    // The session's last event, which would report this, is never processed.
    if (client.Stage() == SessionStage::Failed) client.message = result.session->LastFailure();
    GiveUp(result.session);
  }
}

// Replaces the failed session. The loaded world is kept; everything that the old session reported about it is dropped.
void Reconnect::Adopt(GameSession& failed, const ReconnectResult& result) {
  // Runs while the client still holds the failed session; the new one is put in place only after
  // the old one is disposed.
  disconnect({.session = true, .world = true});
  failed.Dispose();
  client.session = result.session;
  // The reference is valid although the client has let go of the session, since RunReconnect()
  // still owns it.
  if (replaced) replaced(failed);
  client.session->SetNetworkChanges(networkWatch);
  // The application may have been paused during the attempts, and the new session has not heard of
  // it.
  if (client.applicationPaused) client.session->SetBackground(true);
  LogInfo("[GameConnection] reconnected after ", result.attempts, " attempt(s)");
}

void Reconnect::GiveUp(const std::shared_ptr<GameSession>& ended) {
  WipeReconnect();
  // A session that has since taken the place of `ended` is left alone. `ended` must not refer to
  // `client.session` itself, which becomes null before the Dispose() call.
  if (client.session == ended) {
    disconnect({.session = true});
    client.session = nullptr;
    ended->Dispose();
  }
  ui.toolkitDirty = true;
}

// ---- The overlay

std::string Reconnect::Title() const {
  // A running preparation proves nothing: the lost session may have begun it.
  if (reconnector && reconnector->State() == ReconnectState::Online)
    return L::T("Соединение восстановлено. Загрузка мира…");
  // Falls back to the general text when there is no reconnector or it has nothing to say.
  const std::optional<std::string> notice = reconnector ? reconnector->Notice() : std::nullopt;
  return notice.value_or(L::T("Переподключение…"));
}

void Reconnect::BuildReconnectOverlay(const Ref<Element>& layer) {
  const Ref<Element> card = ToolkitUI::Box(layer, "glass");
  card->SetName("reconnect-overlay");
  ToolkitDecoration::Surface(card, "ornate");
  const Ref<Element> head = ToolkitUI::Box(card, "row");
  // The text is fixed when the card is built; ObserveReconnect() marks the interface dirty once it
  // differs.
  ToolkitUI::Text(head, Title(), "title grow");
  head->Add<ToolkitSpinner>();
  ToolkitUI::Text(card, L::T("Персонаж вернётся в мир автоматически. Пароль вводить не нужно."), "dim reconnect-text");
  const auto leave = [this] {
    disconnect({});
    client.message = L::T("Переподключение отменено");
  };
  // The overlay appears unasked, often under a finger that was aiming at something else.
  toolkit.Button(card, L::T("Выйти на экран входа"), leave, {.name = "reconnect-cancel", .kind = ButtonKind::Weighty});
}

}  // namespace orvessa
