/*
 * Watches the connection in a single loop that ticks once a second. Tick ends the session by
 * throwing, and MonitorConnection hands the exception to the core. The loop keeps running while
 * the player is back in the lobby, where it only renews the grace. `gate` guards the start flag
 * and the network source, which are touched from outside the loop.
 */
#include "session/conversation/connection_monitor.h"

#include "protocol/localization.h"
#include "session/conversation/session_requests.h"
#include "session/session_errors.h"

namespace orvessa {

using Doubt = ConnectionHealth::Doubt;

void ConnectionMonitor::SetNetworkChanges(std::shared_ptr<INetworkChangeSource> source) {
  std::lock_guard lock(gate);
  network = std::move(source);
  // Without an earlier generation the next look at the source only records a baseline and reports
  // no change.
  generation.reset();
}

void ConnectionMonitor::StartConnectionMonitor() {
  core->health.ResetConnectionGrace(core->clock.Now());
  // The connection has just proved itself, whatever happened to the network before.
  TakeNetworkChange();
  {
    std::lock_guard lock(gate);
    // Later world entries find the loop running and only renew the grace above.
    if (std::exchange(started, true)) return;
  }
  MonitorConnection().Detach();
}

Task<> ConnectionMonitor::MonitorConnection() {
  tickAt = pingAt = helloAt = core->clock.Now();
  try {
    while (true) {
      co_await Delay(TickSeconds, core->Lifetime(), core->clock);
      Tick(core->clock.Now());
    }
  } catch (...) {
    core->Fail(std::current_exception());
  }
}

void ConnectionMonitor::Tick(double now) {
  ConnectionHealth& health = core->health;
  // A long gap between ticks means that the program was suspended and could not receive anything.
  if (now - std::exchange(tickAt, now) > LostSeconds) health.ResetConnectionGrace(now);
  const bool inWorld = core->Stage() == SessionStage::InWorld;
  // Taken before the stage is tested, so that a change seen in the lobby is used up there and does
  // not end the session after entry.
  const bool networkChanged = TakeNetworkChange();
  if (!inWorld) return Forgive(now);

  if (const auto since = core->queue.BackgroundSince(); since && now - *since >= BackgroundLimitSeconds) {
    throw BackgroundLimitError(L::T("Игра была свёрнута больше 30 минут, соединение закрыто."));
  }
  if (networkChanged) throw ConnectionLostError(L::T("Сеть устройства сменилась. Переподключение…"));
  // The silence is our own: the receiver has stopped reading because the queue is full.
  if (core->queue.IsReceiverHeldBack()) return Forgive(now);

  const double silence = health.SecondsOfSilence(now);
  // Silence outranks a missing network. The warning starts at 8 seconds, and the session ends at
  // 15.
  health.SetDoubt(silence >= UnstableSeconds ? Doubt::Silence : HasNetwork() ? Doubt::None : Doubt::NoNetwork);
  // Covers a ping whose send never finishes: started at 100 and still pending at 115, it counts as
  // lost even if packets keep arriving. A renewed grace restarts this count too.
  const bool pingStuck = !ping.IsCompleted() && health.SecondsSince(pingAt, now) >= LostSeconds;
  if (pingStuck || silence >= LostSeconds) {
    throw ConnectionLostError(L::T("Игровой сервер не отвечает на проверку соединения. Переподключение…"));
  }
  SendDueRequests(now);
}

void ConnectionMonitor::Forgive(double now) {
  core->health.ResetConnectionGrace(now);
  core->health.SetDoubt(Doubt::None);
}

bool ConnectionMonitor::TakeNetworkChange() {
  std::lock_guard lock(gate);
  if (!network) return false;
  const std::optional<std::int64_t> before = std::exchange(generation, network->Generation());
  return before && before != generation;
}

bool ConnectionMonitor::HasNetwork() {
  std::lock_guard lock(gate);
  return !network || network->Connected();
}

// Failed sends need no handling here: they end the session.
void ConnectionMonitor::SendDueRequests(double now) {
  // No second ping starts while the previous one is still being sent.
  if (ping.IsCompleted() && now - pingAt >= PingSeconds) {
    pingAt = now;
    core->health.PingSent(now);
    ping = core->SendWorld(SessionRequests::Ping());
  }
  if (now - helloAt >= HelloRepeatSeconds) {
    helloAt = now;
    core->SendWorld(SessionRequests::Hello()).Detach();
  }
}

}  // namespace orvessa
