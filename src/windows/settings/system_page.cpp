/*
 * Builds the settings for game content, crash reports and performance recording. The content
 * section takes one snapshot of the host's state and chooses its buttons by it. The performance
 * page stacks the crash report toggle, the HTML report and, where compiled in, the profile and
 * route recordings. There the buttons act on the report service or on GamePerformance, and
 * KeepFresh callbacks read the state back to set texts and enable buttons. The chosen scenario,
 * the chosen marker and the last report failure live in the SettingsContext, which callbacks refer
 * to, so it must outlive the elements. A route can be started only while a profile is being
 * recorded.
 */
#include "engine/device/device.h"
#include "engine/device/screen.h"
#include "measure/crash_reports.h"
#include "measure/game_performance.h"
#include "runtime/errors.h"
#include "windows/settings/page_builders.h"

namespace orvessa::settings_rows {
namespace {

constexpr int RecentRunsShown = 5;

// The id goes to the recorder and stays the same in every language; the name is a source text that
// is translated when the list is shown.
struct Named {
  const char *id, *name;
};
// The context keeps an index into this list, and the start button uses it without a range check,
// so the index must stay below the length of the list.
constexpr Named PerformanceScenarios[] = {
    {"baseline", L::N("Обычная локация")},        {"arena_idle", L::N("Арена без боя")},
    {"arena_10v10", L::N("Арена: бой 10 на 10")}, {"streaming_loop", L::N("Переходы и возврат")},
    {"warm_device", L::N("После прогрева")},
};
// The names follow the order of the walk described in AddRouteRows: A0 in the city first, the
// returns A1 to A3 last.
constexpr Named BenchmarkMarkers[] = {
    {"city_A0", L::N("Город: A0 (исходная точка)")},
    {"field", L::N("Поле")},
    {"forest", L::N("Лес")},
    {"boundary", L::N("Граница чанков")},
    {"teleport_departure", L::N("Телепорт: до")},
    {"teleport_arrival", L::N("Телепорт: после")},
    {"return_A1", L::N("Возврат в город: A1")},
    {"return_A2", L::N("Возврат в город: A2")},
    {"return_A3", L::N("Возврат в город: A3")},
};

Ref<Label> Dim(ToolkitUI::Parent page, std::string_view text, std::string_view name = {}) {
  const Ref<Label> label = ToolkitUI::Text(page, text, "dim settings-dim");
  label->SetName(name);
  return label;
}

// Makes no sound, unlike the other rows: the click would be part of the recording.
void AddPlainDropDown(ToolkitUI::Parent page, std::string_view label, std::string_view name,
                      std::span<const Named> list, int& chosen, std::function<void(const Named&)> picked = {}) {
  std::vector<std::string> names;
  for (const Named& entry : list) names.push_back(L::T(entry.name));
  const Ref<Element> line = ToolkitUI::Box(page, "settings-select-row");
  ToolkitUI::Text(line, label, "settings-row-title settings-select-title");
  const Ref<DropDown> field = line->Add<DropDown>(std::move(names));
  field->SetName(name);
  field->AddClass("settings-select");
  // Shows the choice kept in the context without running the change callback, so a rebuild does
  // not count as a new pick.
  field->SetSilently(chosen);
  ToolkitUI::FitDropdown(field);
  // The callback keeps the span and a reference to `chosen`, not copies of the data. Both the list
  // and the variable must outlive the field.
  field->OnChange([list, &chosen, picked = std::move(picked)](int index, int) {
    // A negative index selects no entry and would read before the start of the list.
    if (index < 0) return;
    // The index is stored before `picked` runs, so that callback already finds the new choice in
    // place.
    chosen = index;
    if (picked) picked(list[index]);
  });
}

// Each run is preceded by a line break, so two runs give the heading and then one line for each.
// Without runs the result is empty and the heading is left out.
std::string RecentRuns(const IPerformanceReporting& report) {
  std::string text;
  for (const std::string& run : report.RecentRuns(RecentRunsShown)) text += Concat('\n', run);
  return text.empty() ? text : L::T("Последние записи:") + text;
}

void BuildHtmlReport(SettingsContext& context, ToolkitUI::Parent page) {
  SettingsHeading(page, L::T("Отчёт производительности (HTML)"));
  SettingsNote(
      page,
      L::T("Для мест, где проседает FPS: начните запись, закройте настройки и пройдите проблемный маршрут. Сверху "
           "будет индикатор с кнопкой «Стоп и отчёт». В отчёте: FPS и время кадра, CPU/GPU, подсистемы игры, рывки и "
           "их причины, аллокации, память, загрузки, нагрев и карта мест с худшим FPS. До 35 минут."));
  // Without a report service the section ends after this note, so the code below may use the
  // reference freely.
  if (!context.PerformanceReport) {
    Dim(page, L::T("Недоступно в этом окне."));
    return;
  }
  IPerformanceReporting& report = *context.PerformanceReport;
  const Ref<Label> status = Dim(page, {}, "report-status");
  const Ref<Element> buttons = ToolkitUI::Box(page, "row wrap settings-actions");
  // A failure is shown until the next press.
  const auto add = [&](std::string_view title, std::string name, std::function<void()> action) {
    // The message is stored in the context and not in the label, because a press requests a
    // rebuild that replaces the label.
    const auto press = [&failure = context.reportFailure, action = std::move(action)] {
      // Clearing comes first, so a press that succeeds also removes the message of an earlier
      // failure.
      failure.clear();
      try {
        // An exception derived from std::exception ends here and becomes the status text, so it
        // does not reach the code that handles the press.
        action();
      } catch (const std::exception& error) {
        failure = error.what();
      }
    };
    return SettingsAction(context.toolkit, buttons, title, press, {.name = std::move(name)});
  };
  const auto start = add(L::T("Начать запись"), "report-start", [&report] { report.Start(); });
  const auto stop = add(L::T("Остановить и сохранить"), "report-stop", [&report] { report.Stop().Detach(); });
  const auto send = add(L::T("В «Загрузки»"), "report-export", [&report] { report.Export(); });
  Dim(page, L::T("Отчёт сохраняется в папку игры; «В «Загрузки»» копирует его в Download/OVSandbox — откройте файл в "
                 "браузере телефона или перешлите на компьютер."));
  const Ref<Label> runs = Dim(page, {}, "report-runs");

  // A stored failure takes precedence over the service's own status. If neither has a text, the
  // label says that nothing is being recorded. The labels and buttons are captured by copy, as
  // references to these local variables would dangle once the function returns.
  KeepFresh(status, [=, &report, &failure = context.reportFailure] {
    const std::string text = failure.empty() ? report.Status() : failure;
    status->SetText(text.empty() ? L::T("Запись не идёт") : text);
    start->SetEnabled(!report.Recording());
    stop->SetEnabled(report.Recording());
    // Export depends on a finished report being ready and not on whether a recording is running.
    send->SetEnabled(report.Ready());
    runs->SetText(RecentRuns(report));
  });
}

void AddRecordingRows(SettingsContext& context, ToolkitUI::Parent page) {
  ToolkitUI& toolkit = context.toolkit;
  SettingsHeading(page, L::T("Запись производительности"));
  Dim(page, L::T("Только Development Build. До 35 минут на профиль. Запишите обычную игру и бой отдельными сценариями. "
                 "Закройте настройки после начала записи; интерфейс диагностики тоже влияет на кадр."));
  SettingsToggle(page, {L::T("Показывать оверлей метрик (4 Гц)"), "performance-overlay",
                        GamePerformanceOverlay::Visible, [](bool on) { GamePerformanceOverlay::Visible = on; }});
  AddPlainDropDown(page, L::T("Сценарий"), "performance-scenario", PerformanceScenarios, context.performanceScenario,
                   [](const Named& scenario) {
                     // A running recording is told about the new scenario at once. Otherwise the
                     // pick is only kept, and the start button passes it on.
                     if (GamePerformance::IsRecording()) GamePerformance::SetScenario(scenario.id);
                   });
  const Ref<Label> status = Dim(page, {}, "performance-status");
  const Ref<Element> buttons = ToolkitUI::Box(page, "row wrap settings-actions");
  const auto start = SettingsAction(
      toolkit, buttons, L::T("Начать запись"),
      [&scenario = context.performanceScenario] { GamePerformance::Start(PerformanceScenarios[scenario].id); },
      {.name = "performance-start"});
  const auto stop = SettingsAction(toolkit, buttons, L::T("Остановить и сохранить"), GamePerformance::Stop,
                                   {.name = "performance-stop"});
  const Ref<Label> path = Dim(page, {}, "performance-path");
  const auto copy = [&device = context.device] {
    // The device may have no screen object, in which case the press copies nothing.
    if (device.screen) device.screen->Copy(GamePerformance::OutputDirectory());
  };
  SettingsAction(toolkit, page, L::T("Скопировать путь"), copy, {.name = "performance-copy-path"});
  Dim(page, L::T("Файлы сохраняются на телефоне. Данные аккаунта, содержимое пакетов и уникальный ID устройства в "
                 "отчёт не записываются. Файлы автоматически никуда не отправляются."));

  // Start and stop are enabled in turn from the same recording state, so a recording that ends
  // without a press here also switches them back.
  KeepFresh(status, [=] {
    status->SetText(L::T(GamePerformance::Status()));
    start->SetEnabled(!GamePerformance::IsRecording());
    stop->SetEnabled(GamePerformance::IsRecording());
    path->SetText(GamePerformance::OutputDirectory());
  });
}

// For a button that has no effect without a recorder.
ToolkitUI::Press OnRecorder(std::function<void(PerformanceRecorder&)> action) {
  // The recorder is looked up at each press and not captured, since it can appear or go away while
  // the page is open. The action is given a reference and needs no null check.
  return [action = std::move(action)] {
    if (PerformanceRecorder* recorder = GamePerformance::Owner()) action(*recorder);
  };
}

void AddRouteRows(SettingsContext& context, ToolkitUI::Parent page) {
  ToolkitUI& toolkit = context.toolkit;
  SettingsHeading(page, L::T("Маршрут: запись реального прохода"));
  Dim(page,
      L::T("1. Начните профиль, затем запись маршрута. Отметьте A0 в городе после прогрева. 2. Пройдите поле → лес → "
           "границу чанков, отметьте телепорт до и после. 3. Вернитесь в ту же точку и ракурс, дождитесь завершения "
           "загрузок и 30 секунд, отметьте A1. Повторите для A2/A3. Между отметками закройте настройки."));
  Dim(page,
      L::T("Сохраняются серверные координаты и камера раз в секунду, а также в момент отметки. Освещение только "
           "записывается: повторяйте время суток и погоду, не меняйте качество. Это capture-only: движение и сервер не "
           "управляются, воспроизведение не реализовано, verified=false до проверки реального прохода."));
  const Ref<Label> status = Dim(page, {}, "benchmark-status");
  const Ref<Element> buttons = ToolkitUI::Box(page, "row wrap settings-actions");
  // A pointer to a member function fits here, because std::function calls it on the recorder it is
  // given.
  const auto start =
      SettingsAction(toolkit, buttons, L::T("Записать маршрут"),
                     OnRecorder(&PerformanceRecorder::StartBenchmarkCapture), {.name = "benchmark-start"});
  const auto stop =
      SettingsAction(toolkit, buttons, L::T("Завершить маршрут"),
                     OnRecorder([](PerformanceRecorder& recorder) { recorder.StopBenchmarkRecording("manual"); }),
                     {.name = "benchmark-stop"});
  // No `picked` callback is passed: choosing a point records nothing until the mark button is
  // pressed.
  AddPlainDropDown(page, L::T("Точка маршрута"), "benchmark-marker", BenchmarkMarkers, context.benchmarkMarker);
  const auto mark = SettingsAction(toolkit, page, L::T("Отметить текущую точку"),
                                   OnRecorder([&marker = context.benchmarkMarker](PerformanceRecorder& recorder) {
                                     // The marker is read at the time of the press, so one button
                                     // serves all the points.
                                     recorder.MarkBenchmark(BenchmarkMarkers[marker].id);
                                   }),
                                   {.name = "benchmark-mark"});

  KeepFresh(status, [=] {
    const PerformanceRecorder* recorder = GamePerformance::Owner();
    const std::string text = recorder ? recorder->BenchmarkStatus() : "";
    // Without a recorder this is false, which disables both stop and mark.
    const bool capturing = recorder && recorder->BenchmarkCapturing();
    status->SetText(text.empty() ? L::T("Маршрут: запись выключена") : text);
    // A route belongs to a running profile, so start needs the profile to be recording and no
    // other route in progress.
    start->SetEnabled(GamePerformance::IsRecording() && !capturing);
    stop->SetEnabled(capturing);
    mark->SetEnabled(capturing);
  });
}

}  // namespace

// Adds nothing, not even the heading, if the host has no view hook or the hook returns no content.
void BuildContentSettings(SettingsContext& context, ToolkitUI::Parent page) {
  const ContentSettingsHooks& host = context.content;
  const std::optional<GameContentView> content = host.view ? host.view() : std::nullopt;
  if (!content) return;
  SettingsHeading(page, L::T("Ресурсы игры"));
  ToolkitUI::Text(page, content->notice, "settings-note")->SetName("settings-content-notice");
  SettingsNote(page, L::T("Обновления применяются перед входом в игру."));

  ToolkitUI& toolkit = context.toolkit;
  const Ref<Element> buttons = ToolkitUI::Box(page, "row wrap settings-actions");
  // The snapshot decides which button exists: a running check offers cancelling, otherwise a new
  // check can be started.
  if (content->busy)
    SettingsAction(toolkit, buttons, L::T("Отменить проверку"), host.cancel, {.name = "settings-content-cancel"});
  else
    SettingsAction(toolkit, buttons, L::T("Проверить обновления"), host.check, {.name = "settings-content-check"});
  SettingsAction(toolkit, buttons, L::T("Полная проверка при следующем запуске"), host.scheduleFullVerification,
                 {.name = "settings-content-verify", .enabled = !content->busy});
  // The apply button is added last, so leaving here omits just that button.
  if (!content->hasUpdate) return;
  // Once applying has been requested, the button stays as a disabled confirmation with a different
  // title. It is also disabled while the host is busy.
  SettingsAction(
      toolkit, buttons,
      content->applyRequested ? L::T("Применение после перезапуска включено") : L::T("Применить после перезапуска"),
      host.scheduleUpdate, {.name = "settings-content-apply", .enabled = !content->busy && !content->applyRequested});
}

void BuildPerformanceSettings(SettingsContext& context, ToolkitUI::Parent page) {
  SettingsHeading(page, L::T("Отчёты о сбоях"));
  SettingsToggle(
      page,
      {L::T("Отправлять информацию о сбоях"), "settings-send-reports", CrashReports::Enabled(),
       CrashReports::SetEnabled,
       L::T("При ошибке загрузки, вылете или потере связи разработчику уходит сжатый отчёт: последние строки журнала, "
            "модель телефона, версия игры, имя персонажа и место в мире. Логин, пароль и переписка не отправляются.")});
  BuildHtmlReport(context, page);
  // The HTML report is added before this test, so it does not depend on the recorder being
  // compiled in.
  if (!GamePerformance::Compiled()) return;
  AddRecordingRows(context, page);
  AddRouteRows(context, page);
}

}  // namespace orvessa::settings_rows
