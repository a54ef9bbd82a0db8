/*
 * Turns readings of the character's status into calls to the notification service. Show composes a
 * complete notification and compares it with the one shown last, then posts it, holds it back or
 * leaves things as they are. After that it compares death and connection with the previous
 * reading, to raise or clear an alert. Withdraw forgets what was shown, so the next Show posts at
 * once and raises no alert. Service calls are wrapped one by one, so a failure in one does not
 * keep the next from running.
 */
#include "client/notices/background_status_poster.h"

#include <algorithm>
#include <cmath>

#include "client/notices/warn_of_failure.h"
#include "protocol/localization.h"
#include "runtime/numbers.h"
#include "session/conversation/connection_monitor.h"

namespace orvessa {
namespace {

using State = engine::ConnectionNotice::State;

template <class F>
void Call(std::string_view method, F&& call) {
  WarnOfFailure(Concat("[GameConnection] status notice ", method, ": "), call);
}

std::string Title(const BackgroundCharacterStatus& status) {
  if (status.name.empty()) return L::T("Персонаж");
  return status.level < 1 ? status.name : L::F("{0} · ур. {1}", status.name, status.level);
}

// Fractions are cut off, and a maximum that is not positive is left out: 50.7 of 80 gives "HP
// 50/80", but with a maximum of 0 it gives "HP 50".
std::string Pair(std::string_view label, double value, double maximum) {
  const std::string text = Concat(label, ' ', TruncateTo<std::int64_t>(value));
  return maximum > 0 ? Concat(text, '/', TruncateTo<std::int64_t>(maximum)) : text;
}

std::string AliveLine(const BackgroundCharacterStatus& status) {
  if (status.autoFarm) return L::T("Жив · на автоохоте");
  return status.autoFarmKnown ? L::T("Жив · автоохота выключена") : L::T("Жив");
}

// Rounds up and stays at 1 or more: 61 seconds left give 2 minutes, while 20 seconds left, or a
// limit already passed, give 1.
int MinutesLeft(double secondsAway) {
  return std::max(1, TruncateTo<int>(std::ceil((ConnectionMonitor::BackgroundLimitSeconds - secondsAway) / 60)));
}

}  // namespace

BackgroundStatusPoster::Notification BackgroundStatusPoster::Compose(const BackgroundCharacterStatus& status,
                                                                     bool offline, double secondsAway) {
  Notification notification;
  notification.title = Title(status);
  notification.details = Concat(Pair("HP", status.hp, status.maxHp), " · ", Pair("MP", status.mp, status.maxMp), " · ",
                                Pair("CP", status.cp, status.maxCp));
  // Returns before the closing time and the health are added, so the bar stays at NoBar.
  if (offline) {
    notification.state = State::Offline;
    notification.line = L::T("Нет связи с сервером");
    return notification;
  }

  notification.details +=
      '\n' + L::F("Связь закроется через {0} мин, если не вернуться в игру", MinutesLeft(secondsAway));
  notification.state = status.dead ? State::Dead : State::Alive;
  notification.line = status.dead ? L::T("Погиб — нужно воскрешение") : AliveLine(status);
  if (status.maxHp > 0) {
    // A dead character gets an empty bar whatever its hp says. Alive with 333 of 1000, the bar is
    // at 333 and the line ends in "HP 33%".
    const double health = status.dead ? 0 : Clamp(status.hp / status.maxHp, 0, 1);
    notification.perMille = RoundTo<int>(health * 1000);
    if (!status.dead) notification.line += Concat(" · HP ", RoundTo<int>(health * 100), '%');
  }
  return notification;
}

void BackgroundStatusPoster::Show(const BackgroundCharacterStatus& status, bool offline, double pausedAt, double now) {
  const Notification next = Compose(status, offline, now - pausedAt);
  const bool first = !shown;
  // After a post at second 10, a change in hp at second 11 waits, and can go out from second 12
  // on.
  const bool due = first || status.dead != wasDead || offline != wasOffline || now - postedAt >= SecondsBetweenPosts;
  // Makes the polling thread look again after SecondsBetweenPosts instead of its longer idle
  // interval.
  heldBack = next != shown && !due;
  if (next != shown && due) {
    Call("setStatus", [&] { service.SetStatus(next.title, next.line, next.details, next.perMille, next.state); });
    shown = next;
    postedAt = now;
  }
  if (!first) Alert(next.title, status.dead, offline);
  // Updated last, because both the decision to post and Alert need the values of the previous
  // reading.
  wasDead = status.dead;
  wasOffline = offline;
}

void BackgroundStatusPoster::Alert(const std::string& title, bool dead, bool offline) {
  const auto alert = [&](const std::string& heading, const std::string& text) {
    Call("alert", [&] { service.Alert(heading, text); });
  };
  // One reading raises at most one alert, and a lost connection goes before a death seen at the
  // same time.
  if (offline && !wasOffline)
    alert(L::T("Связь с сервером потеряна"), L::T("Нажми, чтобы вернуться в игру и войти снова."));
  else if (dead && !wasDead)
    alert(L::T("Персонаж погиб"), L::F("{0}: нужно воскрешение. Нажми, чтобы вернуться в игру.", title));
  else if (!dead && wasDead)
    Call("clearAlert", [&] { service.ClearAlert(); });
}

void BackgroundStatusPoster::Withdraw() {
  heldBack = false;
  // With nothing shown the service is not called, so the polling loop can come here in every round
  // without a session.
  if (!std::exchange(shown, std::nullopt)) return;
  Call("clearStatus", [&] { service.ClearStatus(); });
  Call("clearAlert", [&] { service.ClearAlert(); });
}

}  // namespace orvessa
