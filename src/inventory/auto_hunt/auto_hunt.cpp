/*
 * Keeps the player's options for the hunt in step with the settings that the server reports, and
 * lets one settings request run at a time. Observe drives this: a new revision of the server's
 * settings replaces the local copy and ends the wait, and a wait that lasts too long is given up.
 * `sending` lasts until the send call returns, `awaitingSince` until the settings come back, and
 * Editable needs both to be clear. A change made meanwhile is parked in `unsent`. Radius and shape
 * live in the preferences instead, and go out through the command queue of the rules.
 */
#include "inventory/auto_hunt/auto_hunt.h"

#include "protocol/localization.h"
#include "runtime/log.h"
#include "runtime/preferences.h"
#include "session/senders/automation_senders.h"

namespace orvessa {
namespace {

// Moves a place outside the table to its nearest end: with five radii, 7 becomes 4 and -1 becomes
// 0. The table must not be empty, since the upper bound would then lie below the lower one.
int ClampPlace(int place, const auto& table) { return std::clamp(place, 0, int(table.size()) - 1); }

}  // namespace

// New settings are taken before parked options are sent. The answer clears the wait, so the parked
// change can go out in the same call.
void AutoHunt::Observe() {
  if (const std::int64_t revision = Server().Revision(); std::exchange(seenRevision, revision) != revision)
    TakeSettings();
  // Giving up the wait only makes the settings editable again. An answer that comes later is still
  // taken, through its revision.
  if (awaitingSince && client.clock.Now() - *awaitingSince > AcknowledgementSeconds) {
    awaitingSince.reset();
    notice = L::T("Подтверждение не получено. Состояние автофарма не изменено клиентом");
  }
  if (!synchronized && CanRequestAutomation(client)) SynchronizeAutomationForWorld();
  SendUnsentOptions();
}

void AutoHunt::ChangeOptions(const Options& next) {
  options = next;
  unsent = next;
  SendUnsentOptions();
}

void AutoHunt::SendUnsentOptions() {
  if (!unsent || !Editable()) return;
  // Assigned again because TakeSettings may have replaced `options` with the server's values while
  // the change was parked.
  options = *std::exchange(unsent, std::nullopt);
  SendAutomationSettings(Active());
}

void AutoHunt::TakeSettings() {
  options = Options::Of(Server().Settings());
  awaitingSince.reset();
  notice.clear();
}

void AutoHunt::Reset() {
  StopTasks();
  seenRevision = -1;
  awaitingSince = inWorldSince = std::nullopt;
  unsent.reset();
  sending = synchronized = false;
  notice.clear();
}

// Switches hunting off after an entry into the world. Waits for the server's own settings first, since defaults would
// replace the thresholds that the player has set.
void AutoHunt::SynchronizeAutomationForWorld() {
  if (!inWorldSince) inWorldSince = client.clock.Now();
  if (!Server().HasSettings() && client.clock.Now() - *inWorldSince < AcknowledgementSeconds) return;
  // Set before sending, so that a failed request is not repeated in each frame. Only Reset allows
  // another attempt.
  synchronized = true;
  Send(Server().Settings().WithActive(false), L::T("Не удалось синхронизировать автоохоту")).Detach();
}

Task<bool> AutoHunt::Send(AutoPlaySettings settings, std::string failure) {
  sending = true;
  // Set before the send is awaited: an answer that arrives during it clears the wait, and setting
  // it afterwards would start a wait that nothing ends but the timeout.
  awaitingSince = client.clock.Now();
  bool sent = false;
  try {
    sent = co_await senders::SetAutoPlay(*client.session, settings);
  } catch (const Error& error) {
    LogWarning("[AutoFarm] settings not sent: ", error.what());
  }
  sending = false;
  if (sent) co_return true;
  awaitingSince.reset();
  notice = failure;
  co_return false;
}

void AutoHunt::SendAutomationSettings(bool active) {
  if (!Editable()) return;
  // Starts from the server's settings, so that values not edited here, such as `potionPercent`, go
  // back unchanged.
  AutoPlaySettings settings = Server().Settings().WithActive(active);
  settings.pickup = options.pickup;
  settings.shortRange = options.shortRange;
  settings.respectfulHunting = options.respectful;
  settings.targetMode = std::uint16_t(std::clamp(options.targetMode, 0, TargetModeCount - 1));
  notice = L::T("Ожидаем подтверждение сервера");
  Send(settings, L::T("Запрос не отправлен")).Detach();
}

Task<bool> AutoHunt::SaveSupplyHpPercent(int percent) {
  // This is not a coroutine, so the exception leaves the call itself and not the returned task.
  if (!Editable()) throw InvalidOperationError(L::T("Дождитесь подтверждения настроек сервера"));
  AutoPlaySettings settings = Server().Settings();
  settings.potionPercent = percent;
  return Send(settings, "");
}

std::string AutoHunt::PreferenceKey(std::string_view name) const {
  return Concat("mobile.autofarm.", name, '.', client.stores.world.PlayerId());
}

int AutoHunt::Radius() const { return ClampPlace(Prefs().GetInt(PreferenceKey("radius"), 1), AutoFarmRadii); }
int AutoHunt::Shape() const { return ClampPlace(Prefs().GetInt(PreferenceKey("shape"), 0), AutoFarmShapes); }

void AutoHunt::SetRadius(int place) {
  Prefs().Set(PreferenceKey("radius"), ClampPlace(place, AutoFarmRadii));
  Prefs().Save();
  // The command carries the value from the table, not its index: place 2 sends "status_radius
  // 1500".
  rules.QueueAutoFarmCommand(Concat("status_radius ", AutoFarmRadii[Radius()]));
}

void AutoHunt::SetShape(int place) {
  Prefs().Set(PreferenceKey("shape"), ClampPlace(place, AutoFarmShapes));
  Prefs().Save();
  rules.QueueAutoFarmCommand(Concat("simple_shape ", AutoFarmShapes[Shape()]));
}

bool AutoHunt::HasAutomaticBasicAttack() const {
  for (const auto& [index, cell] : *client.stores.inventorySkills.Shortcuts()) {
    if (cell.kind == ShortcutKind::Action && cell.id == BasicAttackAction && cell.enabled && cell.autoUse &&
        AutomationRequests::IsRegularCombatPosition(index))
      return true;
  }
  return false;
}

// Does not wait for an answer: the shortcuts show the result.
Task<> AutoHunt::AssignAutomaticBasicAttack() {
  // Shares `sending` with Send, so an assignment and a settings request exclude each other. It
  // starts no wait for new settings.
  if (sending || !CanRequestAutomation(client) || HasAutomaticBasicAttack()) co_return;
  const std::optional<int> cell = FreeAutoUseSlot(client.stores.inventorySkills);
  if (!cell) {
    notice = L::T("Быстрые панели заняты. Освободите ячейку для обычной атаки");
    co_return;
  }
  sending = true;
  notice = L::T("Запрос назначения отправляется");
  bool sent = false;
  try {
    sent = co_await senders::RegisterAutoUseAction(*client.session, *cell, BasicAttackAction, /*autoUse=*/true);
  } catch (const Error& error) {
    LogWarning("[AutoFarm] assignment not sent: ", error.what());
  }
  sending = false;
  notice = sent ? L::T("Запрос отправлен; список показывает подтверждённые сервером слоты")
                : L::T("Не удалось отправить назначение");
}

}  // namespace orvessa
