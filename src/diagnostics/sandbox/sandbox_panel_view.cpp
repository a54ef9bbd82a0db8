/*
 * Provides the sandbox panel, which overrides the weather, the sea, the sky and the view and
 * starts scenarios, recordings and commands, and also the badge shown during a recording. Open
 * builds the rows, whose buttons write straight into the shared state of the world. Buttons that
 * can be selected are kept with a test of that state, and Refresh repeats the tests after a press
 * and twice a second, so changes made elsewhere show up too. Close removes the panel but keeps the
 * overrides; Leave resets them as well.
 */
#include "diagnostics/sandbox/sandbox_panel_view.h"

#include <chrono>

#include "diagnostics/sandbox/performance_report.h"
#include "diagnostics/sandbox/sandbox_scenarios.h"
#include "engine/render/drawing.h"
#include "engine/ui/panels.h"
#include "protocol/localization.h"
#include "runtime/culture.h"
#include "runtime/format.h"
#include "runtime/numbers.h"
#include "ui/toolkit/back_key.h"
#include "ui/toolkit/toolkit_glyph.h"
#include "ui/toolkit/toolkit_keyboard_submit.h"
#include "world/camera/game_camera.h"
#include "world/engine_position.h"

namespace orvessa {
namespace {

constexpr double RefreshSeconds = 0.5;
constexpr std::string_view Sheet = "MobileInterface/Sandbox";
constexpr int Hour = 60;  // in minutes of the game's day
// 16:00, counted in the same minutes as the hour above.
constexpr float AfternoonMinute = 960;

// DescribeWorld uses the numeric value of the zone as the index, so the order must follow that
// enumeration. The translation happens there as well.
constexpr const char* ZoneNames[] = {L::N("жаркий"), L::N("тёплый"), L::N("умеренный"), L::N("прохладный"),
                                     L::N("холодный")};
// Indexed by the numeric kind of the weather, so a new kind needs a name at the same position.
constexpr const char* KindNames[] = {L::N("ясно"),        L::N("облачно"),  L::N("морось"),
                                     L::N("дождь"),       L::N("ливень"),   L::N("гроза"),
                                     L::N("лёгкий снег"), L::N("снегопад"), L::N("метель")};

// Returns noon of the month's 15th day, in this year.
UtcTicks MiddleOf(std::chrono::month month) {
  using namespace std::chrono;
  // The year comes from the current date in UTC, so around New Year it may differ from the local
  // one.
  const year_month_day today(floor<days>(system_clock::now()));
  return FromUnix((sys_days(today.year() / month / 15) + hours(12)).time_since_epoch() / seconds(1));
}

int Percent(float share) { return RoundTo<int>(share * 100); }

// Creates an element that lies below the windows.
Ref<Element> AddBelowWindows(Engine& engine, const InterfaceDocument& document, std::string_view name) {
  // Inserting at the index of the screen, rather than at the end, is what puts the element below
  // the windows.
  const Ref<Element> box = document.safe->Insert(document.screen->Index(), ui::Make());
  box->SetName(name);
  box->AddClass(name);
  box->AddSheet(engine.panels.LoadSheet(Sheet));
  return box;
}

}  // namespace

SandboxPanelView::SandboxPanelView(Engine& engine, InterfaceDocument& document, WorldEnvironment& around,
                                   GameCamera& camera, PerformanceReport& report, SandboxScenarios& scenarios,
                                   Hooks hooks)
    : engine(engine),
      document(document),
      around(around),
      camera(camera),
      report(report),
      scenarios(scenarios),
      hooks(std::move(hooks)) {}

void SandboxPanelView::Update(bool active) {
  // Calls Show only on a change, and does nothing while no panel is open.
  if (card && card->IsVisible() != active) card->Show(active);
}

void SandboxPanelView::Close() {
  if (card) card->Remove();
  card = {};
  // The tests belong to buttons of the removed card. Without this, Refresh would go on toggling
  // them after the next Open, next to the new ones.
  choices.clear();
}

void SandboxPanelView::ResetSkyBodies() {
  SkyBodies& bodies = around.sky.bodies;
  bodies.bodyOffset = 0;
  // The normal pace is 1. The button for the faster time counts as selected above that.
  bodies.bodySpeed = 1;
  bodies.nightShift = bodies.giantShift = 0;
  bodies.previewGiant = false;
}

// Each override has its own value for "none": NoPreview, an empty date or -1. A new override must
// be reset here too, or it would remain in force after the player has left the sandbox.
void SandboxPanelView::Leave() {
  Close();
  ResetSkyBodies();
  around.weather.preview = WorldWeather::NoPreview;
  around.weather.previewDate.reset();
  around.sea.preview = around.sky.previewMinute = -1;
  around.sky.clouds.previewRegime = -1;
}

void SandboxPanelView::Open() {
  card = AddBelowWindows(engine, document, "sandbox-panel");
  const Ref<Element> header = ToolkitUI::Box(card, "row sandbox-header");
  ToolkitUI::Text(header, L::T("Песочница"), "sandbox-title");
  // Leaves the removal to Next, since the handler belongs to a button on the very card that Close
  // removes.
  const auto close = [this] { card->Next([this] { Close(); }); };
  CloseOnBack(document.toolkit, card, close);
  ToolkitUI::HudButton(header, {}, close,
                       {.name = "sandbox-panel-close", .classes = "sandbox-close", .glyph = "close"});
  body = ToolkitUI::Scroll(card, "sandbox-body");
  metrics = ToolkitUI::Text(body, {}, "sandbox-text");
  metrics->SetName("sandbox-metrics");

  std::vector<std::pair<const char*, int>> weathers{{L::N("Своя"), WorldWeather::NoPreview}};
  // The size is read before the entry is added, so the first preview gets 1 - 1 = 0. The number is
  // thus the index in Previews, and the entry for no preview comes first.
  for (const WorldWeather::Preview& preview : WorldWeather::Previews)
    weathers.emplace_back(preview.name, int(weathers.size()) - 1);
  AddValues(L::N("Погода"), "weather", around.weather.preview, weathers);
  // The value -1 leaves the sea to the game; the others run from 0 for calm to 1 for a storm.
  AddValues(
      L::N("Море"), "sea", around.sea.preview,
      {{L::N("Своё"), -1}, {L::N("Штиль"), 0}, {L::N("Рябь"), 0.22f}, {L::N("Волны"), 0.55f}, {L::N("Шторм"), 1}});
  const Ref<Element> dates = AddValues(L::N("Дата"), "date", around.weather.previewDate,
                                       {{L::N("Сегодня"), std::nullopt},
                                        {L::N("Январь"), MiddleOf(std::chrono::January)},
                                        {L::N("Июль"), MiddleOf(std::chrono::July)}});
  // Starts from Now() instead of the field, so it also works while no date is chosen. The result
  // is stored as a date, which ends the choice of today.
  AddAction(dates, L::T("+1 час"),
            [this] { around.weather.previewDate = around.weather.Now() + 3600 * TicksPerSecond; });
  world = ToolkitUI::Text(body, {}, "sandbox-text");
  world->SetName("sandbox-world");
  AddSkyRows();
  AddScenarios();
  AddCommandLine();
  // Writes to both text elements, so it must come after they are created. Calling it here fills
  // them at once instead of after the first interval.
  Refresh();
  card->Every(RefreshSeconds, [this] { Refresh(); });
}

// Returns the inner box for the buttons, not the row with the title.
Ref<Element> SandboxPanelView::AddRow(std::string_view title) {
  const Ref<Element> row = ToolkitUI::Box(body, "row sandbox-row");
  ToolkitUI::Text(row, title, "sandbox-row-title");
  return ToolkitUI::Box(row, "row wrap sandbox-choices");
}

void SandboxPanelView::AddAction(ToolkitUI::Parent row, std::string_view title, std::function<void()> act,
                                 std::function<bool()> chosen, std::string_view name) {
  // Refreshes right after the action, so that choosing one value also deselects the former one
  // without a delay.
  const auto press = [this, act = std::move(act)] {
    act();
    Refresh();
  };
  const Ref<Element> button =
      ToolkitUI::HudButton(row, title, press, {.name = std::string(name), .classes = "sandbox-choice"});
  // A button without a test is a plain action and is not marked as selected.
  if (chosen) choices.push_back({button, std::move(chosen)});
}

// Adds a button for each value, which stores it in the field and is selected while the field
// equals it. The field is captured by reference and must outlive the buttons, while the values are
// copied. The names count from 0, so the second button for the sea is "sandbox-sea-1".
template <class V>
Ref<Element> SandboxPanelView::AddValues(const char* title, std::string_view name, V& field,
                                         const std::vector<std::pair<const char*, V>>& values) {
  const Ref<Element> row = AddRow(L::T(title));
  int index = 0;
  for (const auto& [caption, value] : values)
    AddAction(
        row, L::T(caption), [&field, value] { field = value; }, [&field, value] { return field == value; },
        Concat("sandbox-", name, '-', index++));
  return row;
}

void SandboxPanelView::AddSkyRows() {
  WorldSky& sky = around.sky;
  const Ref<Element> hours =
      AddValues(L::N("Час"), "hour", sky.previewMinute,
                {{L::N("Свой"), -1}, {"6:00", 6 * Hour}, {"12:00", 12 * Hour}, {"19:00", 19 * Hour}, {"0:00", 0}});
  AddAction(hours, L::T("+1 час"), [&sky] {
    // A negative minute gives no time to add to, so the first press then sets the afternoon.
    // Otherwise the sum wraps at midnight: 23:30 is 1410, 60 more are 1470, and the remainder of
    // 1440 is 30, or 0:30.
    sky.previewMinute = sky.Minute() < 0 ? AfternoonMinute : std::fmod(sky.Minute() + Hour, 24.0f * Hour);
  });
  std::vector<std::pair<const char*, int>> clouds{{L::N("Свои"), -1}};
  // Numbered like the weather: -1 stands for no override and the first regime gets 0.
  for (const char* regime : SkyClouds::RegimeNames) clouds.emplace_back(regime, int(clouds.size()) - 1);
  AddValues(L::N("Облака"), "clouds", sky.clouds.previewRegime, clouds);

  SkyBodies& bodies = sky.bodies;
  const Ref<Element> clock = AddRow(L::T("Светила"));
  // Presses add up, as the offset grows by 1800 seconds until it is reset.
  AddAction(clock, L::T("+30 минут"), [&bodies] { bodies.bodyOffset += 1800; });
  AddAction(clock, L::T("Время ×60"), [&bodies] { bodies.bodySpeed = 60; }, [&bodies] { return bodies.bodySpeed > 1; });
  AddAction(clock, L::T("Следующая ночь"), [&bodies] { ++bodies.nightShift; });
  AddAction(
      clock, L::T("Гигант"), [&bodies] { bodies.previewGiant = true; }, [&bodies] { return bodies.previewGiant; });
  AddAction(clock, L::T("Сбросить"), [this] { ResetSkyBodies(); });
  const Ref<Element> look = AddRow(L::T("Взгляд"));
  // Raised while the buttons are created, so each one keeps its own number: 0 for the sun, 1 for
  // the giant and 2 for the moon. The order of the names must match BodyDirection.
  int body = 0;
  for (const char* name : {L::N("Солнце"), L::N("Гигант"), L::N("Луна")})
    AddAction(look, L::T(name), [this, body = body++] { camera.LookTowards(around.sky.BodyDirection(body)); });
}

// Adds a button for each scenario. Pressing it again cancels the running scenario.
void SandboxPanelView::AddScenarios() {
  const Ref<Element> row = AddRow(L::T("Сценарий"));
  for (const SandboxScenario& scenario : SandboxScenarios::BuiltIn()) {
    // The name is copied into the functions, because they are called long after the loop has
    // ended.
    const auto runs = [this, name = scenario.name] { return scenarios.Running() == name; };
    const auto press = [this, runs, name = scenario.name] { runs() ? scenarios.Cancel() : scenarios.Start(name); };
    // The caption leaves out a folder and the ending, while the full name is used to start the
    // scenario.
    AddAction(row, FilePath(scenario.name).stem().string(), press, runs);
  }
}

void SandboxPanelView::AddCommandLine() {
  const Ref<Element> row = AddRow(L::T("Отчёт"));
  AddAction(row, L::T("Начать запись"), [this] { report.Start(); }, [this] { return report.Recording(); });
  AddAction(row, L::T("Стоп и отчёт"), [this] { report.Stop().Detach(); });

  const Ref<TextField> field =
      ToolkitUI::Field(body, L::T("Команда"), {}, [](const std::string&) {}, {.name = "sandbox-command"});
  answer = ToolkitUI::Text(body, {}, "sandbox-text");
  answer->SetName("sandbox-answer");
  ToolkitKeyboardSubmit::Bind(field, [this, field] {
    try {
      // If the command throws, the next line is skipped: the typed text stays in the field for
      // another try, and the error appears in place of the answer.
      answer->SetText(hooks.runCommand(field->Value()));
      field->SetSilently("");
    } catch (const std::exception& error) {
      answer->SetText(error.what());
    }
    // Reached after an answer and after an error, so both are scrolled into view.
    answer->Next([this] { RefAs<ScrollView>(body)->Reveal(answer); });
  });
}

void SandboxPanelView::Refresh() {
  // Measures the panel's own work under a separate name, so that it can be told apart from the
  // game's.
  const auto scope = GamePerformance::Measure("Sandbox.SceneSample");
  metrics->SetText(DescribeMetrics());
  world->SetText(DescribeWorld());
  for (const Choice& choice : choices) choice.button->ToggleClass("selected", choice.chosen());
}

std::string SandboxPanelView::DescribeMetrics() const {
  const Statistics& drawn = engine.drawing.statistics;
  // A time of 0 or less counts as no measurement and is shown as a dash.
  const std::string gpu = drawn.gpuMs > 0 ? Culture::Current().Number(drawn.gpuMs, "0.0") : "–";
  // The rate comes from the length of a single frame, not from an average, so it jumps about: 0.02
  // seconds give 50.
  std::string text =
      L::F("{0:N0} FPS · кадр {1:0.0} мс · GPU {2} мс · отрисовок {3:N0} · треугольников {4:N0}",
           1 / engine.frame.delta, engine.timings.mainThreadMs, gpu, drawn.counts.draws, drawn.counts.triangles);
  text += L::F(" · куча {0:N0} МБ", double(GamePerformance::HeapUsed()) / (1 << 20));
  if (!report.Status().empty()) text += '\n' + report.Status();
  return text + '\n' + hooks.streaming();
}

std::string SandboxPanelView::DescribeWorld() const {
  const WorldWeather& weather = around.weather;
  const WeatherState& state = weather.State();
  std::string text = L::F("{0} · пояс {1}, зима {2} % · {3}", FormatTime(weather.Now(), "dd.MM.yyyy HH:mm"),
                          L::T(ZoneNames[int(state.zone)]), Percent(WorldClimate::Winter(weather.Now())),
                          L::T(KindNames[int(state.kind)]));
  text += L::F(" · осадки {0} %, метель {1} %, снег {2} %", Percent(state.rain), Percent(state.blizzard),
               Percent(state.snowCover));
  if (state.covered) text += L::T(" · под крышей");
  if (state.sheltered) text += L::T(" · под навесом");
  text += L::F(" · море {0} %, рядом {1} %", Percent(around.sea.Roughness()), Percent(around.sea.Nearby()));
  const std::string bodies = around.sky.bodies.BodiesStatus();
  return bodies.empty() ? text : text + '\n' + bodies;
}

void PerformanceReportBadge::Update(bool active) {
  const bool shown = active && report.Recording();
  // Builds the badge when a recording is first shown. Later recordings show the same one again.
  if (!badge && shown) Build();
  if (badge && badge->IsVisible() != shown) badge->Show(shown);
}

void PerformanceReportBadge::Build() {
  badge = ToolkitUI::Ignored(AddBelowWindows(engine, document, "report-strip"));
  const Ref<Element> card = ToolkitUI::Box(badge, "report-badge");
  const Ref<Label> text = ToolkitUI::Text(card, {}, "report-badge-text");
  ToolkitUI::HudButton(card, L::T("Стоп и отчёт"), [this] { report.Stop().Detach(); },
                       {.name = "report-badge-stop", .classes = "report-badge-stop"});
  // Captures the label by value, since the function is kept for the timer and outlives this call.
  const auto refresh = [this, text] {
    const int seconds = int(report.Length());
    text->SetText(L::F("Запись {0}:{1:00} · {2} FPS", seconds / 60, seconds % 60, report.FramesPerSecond()));
  };
  // Fills the label at once; otherwise it would stay empty until the timer first runs.
  refresh();
  badge->Every(RefreshSeconds, refresh);
}

}  // namespace orvessa
