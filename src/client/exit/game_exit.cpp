/*
 * Builds the exit window with its report of gains, and carries out the two ways of leaving.
 * LeaveGame asks the session to release the character and waits; exitPending marks that wait,
 * disables the window's buttons and keeps it open. A refusal or an error comes back as exitNotice,
 * which the next build of the window shows. QuitGameApplication can be reached from there or
 * directly, and ends the session before the engine.
 */
#include "client/exit/game_exit.h"

#include "protocol/localization.h"
#include "runtime/format.h"
#include "runtime/log.h"
#include "runtime/numbers.h"
#include "session/senders/movement_senders.h"
#include "state/inventory/automation.h"
#include "ui/toolkit/toolkit_glyph.h"

namespace orvessa {
namespace {

constexpr double ReportTick = 1;

std::string Figure(std::int64_t value) { return Format(Culture::Current(), "{0:N0}", value); }

std::string PlayTime(double seconds) {
  // Each unit is derived from the whole total, and the remainders are taken when the text is put
  // together. For example, 93784 seconds give 1563 minutes, 26 hours and 1 day, shown as 1 day, 2
  // hours and 3 minutes. Days are left out while they are zero; hours and minutes always appear.
  const std::int64_t minutes = TruncateTo<std::int64_t>(seconds / 60), hours = minutes / 60, days = hours / 24;
  return Concat(days > 0 ? Concat(days, L::T(" д. ")) : "", hours % 24, L::T(" ч. "), minutes % 60, L::T(" мин."));
}

Ref<Label> AddReportRow(const Ref<Element>& body, std::string_view label, std::string_view name) {
  const Ref<Element> row = ToolkitUI::Box(body, "exit-report-row");
  ToolkitUI::Text(row, label, "exit-report-label");
  const Ref<Label> value = ToolkitUI::Text(row, "", "exit-report-value");
  value->SetName(name);
  return value;
}

}  // namespace

void GameExit::BuildExitButton() {
  const Ref<Element> toolbar = document.hud->Find("#hud-toolbar");
  if (!toolbar) return;
  const Ref<ui::Button> button = document.toolkit.Button(toolbar, "", [this] { OpenExitWindow(); },
                                                         {.name = "hud-exit",
                                                          .classes = "icon-button hud-toolbar-button",
                                                          .glyph = "close",
                                                          .hint = L::T("Выход из игры")});
  ToolkitUI::Ignored(ToolkitUI::Text(button, L::T("Выход"), "hud-toolbar-caption"));
}

// The character stops while the window is open, unless it hunts automatically.
void GameExit::OpenExitWindow() {
  ui.open.exitWindow = ui.toolkitDirty = true;
  exitNotice.clear();
  Opening.Raise();
  const AutomationStore& automation = client.stores.automation;
  if (client.session && !(automation.HasSettings() && automation.Settings().active))
    senders::StopMoving(*client.session).Detach();
}

void GameExit::BuildExitWindow(const Ref<Element>& layer) {
  ToolkitUI& toolkit = document.toolkit;
  ToolkitUI::Press close;
  // While a request is pending, close stays empty. A window built earlier may still hold the
  // function, so it assigns exitPending instead of false: pressed during the wait, it leaves the
  // window open.
  if (!exitPending) close = [this] { ui.open.exitWindow = exitPending; };
  const ToolkitWindow window = toolkit.Window(layer, L::T("Выход"), close);
  window.shell->SetName("exit-game-window");
  window.shell->AddClass("small-dialog exit-game-window");

  BuildReport(ToolkitUI::Scroll(window.body));
  if (!exitNotice.empty()) ToolkitUI::Text(window.body, exitNotice, "dim exit-notice");
  if (exitPending) ToolkitUI::Text(window.body, L::T("Ожидание ответа сервера…"), "dim exit-waiting");

  toolkit.Request(window.footer, L::T("Персонажи"), [this] { return LeaveGame(false); },
                  {.name = "exit-to-lobby", .enabled = !exitPending});
  toolkit.Request(window.footer, L::T("Выйти"), [this] { return LeaveGame(true); },
                  {.name = "exit-quit", .kind = ButtonKind::Primary, .enabled = !exitPending});
}

void GameExit::BuildReport(const Ref<Element>& body) {
  const Ref<Element> head = ToolkitUI::Box(body, "row exit-report-head");
  ToolkitUI::Text(head, L::T("Игровой отчёт"), "exit-report-title");
  document.toolkit.Button(head, L::T("Сбросить счётчики"), [this] { report.ClearExitCounters(); },
                          {.name = "exit-report-reset", .classes = "exit-report-reset", .enabled = !exitPending});

  const Ref<Label> experience = AddReportRow(body, L::T("Опыт"), "exit-report-experience");
  const Ref<Label> ostra = AddReportRow(body, L::T("Остры"), "exit-report-ostra");
  const Ref<Label> trophies = AddReportRow(body, L::T("Трофеи"), "exit-report-trophies");
  const Ref<Label> time = AddReportRow(body, L::T("Время в игре"), "exit-report-time");
  // The labels are captured by value, because the function is kept by the timer below and outlives
  // this call.
  const auto refresh = [=, this] {
    experience->SetText(Figure(report.Experience()));
    ostra->SetText(Figure(report.Ostra()));
    trophies->SetText(Figure(report.Trophies()));
    time->SetText(PlayTime(report.Seconds()));
  };
  // Fills the labels at once; otherwise they would stay empty until the first tick.
  refresh();
  body->Every(ReportTick, refresh, ReportTick);
}

Task<> GameExit::LeaveGame(bool quit) {
  // A second press during the wait must not send a second request.
  if (exitPending || client.Stage() != SessionStage::InWorld) co_return;
  if (leaveSandbox && leaveSandbox()) {
    ui.open.exitWindow = false;
    if (quit) QuitGameApplication();
    co_return;
  }

  // Keeps the session alive across the wait, and allows the check afterwards whether it is still
  // the client's.
  const std::shared_ptr<GameSession> owner = client.session;
  exitPending = ui.toolkitDirty = true;
  exitNotice.clear();
  bool released = false;
  std::string notice;
  try {
    released = co_await owner->ReturnToCharacters();
    // False means a refusal without an exception, so the window needs a text of its own.
    if (!released) notice = L::T("Завершите бой или текущее действие и повторите.");
  } catch (const CancelledError&) {
    // The session has ended, and reports the reason itself.
  } catch (const std::exception& error) {
    notice = error.what();
  }
  // The client may have changed sessions during the wait. The answer then concerns the old one,
  // and must neither put a notice into the new one's window nor quit the program.
  if (client.session != owner) co_return;
  exitNotice = notice;
  exitPending = false;
  ui.toolkitDirty = true;
  if (released && quit) QuitGameApplication();
}

void GameExit::ResetExitReport() {
  report.Reset();
  ui.open.exitWindow = exitPending = false;
  exitNotice.clear();
}

void GameExit::QuitGameApplication() {
  ui.closeGamePrompt = false;
  client.applicationQuitting = true;
  // An exception from Dispose is logged here, so that Quit is still reached.
  if (client.session) LogFailure("[Client] closing the session failed", [this] { client.session->Dispose(); });
  engine.Quit();  // this frame is the last: the screen stays as it is, so the window closes without a flash
}

}  // namespace orvessa
