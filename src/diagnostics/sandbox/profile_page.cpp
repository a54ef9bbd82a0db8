/*
 * Builds a whole HTML page as one string from the data of a recording. ProfilePage writes the head
 * and the title and then calls the Add functions, which append to the same string, so the order of
 * the calls is the order of the sections. Charts and the map are inline SVG and the styles are
 * embedded, so the page needs no other file. The profile is not changed: lists that must be sorted
 * are copied first. A recording without frames ends after the title, and the sections rely on
 * that.
 */
#include "diagnostics/sandbox/profile_page.h"

#include <algorithm>
#include <numeric>

#include "protocol/localization.h"
#include "runtime/culture.h"
#include "runtime/format.h"
#include "runtime/numbers.h"

namespace orvessa {
namespace {

// The functions below use these class names in their markup: "a" and "b" colour the lines of
// Chart, and "words" aligns the cells of Table to the left. Rename them in both places.
constexpr std::string_view Style = R"css(
:root { color-scheme: dark; --linen: #f1ebdf; --dim: #a9b3ac; --lamp: #f2b867; --moss: #8ed1a5; --alarm: #f59a86; --line: #f1ebdf1f; }
* { box-sizing: border-box; }
body { margin: 0 auto; padding: 32px 20px 64px; max-width: 1080px; background: #0f181c; color: var(--linen); font: 15px/1.5 "Noto Sans", system-ui, sans-serif; }
h1 { margin: 0; font-size: 28px; font-weight: 500; }
h2 { margin: 44px 0 12px; font-size: 18px; font-weight: 500; }
p, .dim { margin: 4px 0; color: var(--dim); }
.tiles { display: grid; grid-template-columns: repeat(auto-fit, minmax(150px, 1fr)); gap: 12px; margin: 28px 0 0; }
.tile { padding: 14px 16px; border-radius: 10px; background: #fff4e20f; }
.tile b { display: block; font-size: 26px; font-weight: 500; font-variant-numeric: tabular-nums; }
.tile span { color: var(--dim); font-size: 13px; }
figure { margin: 0; }
svg { display: block; width: 100%; height: auto; }
svg text { fill: var(--dim); font-size: 11px; }
svg .scale { dominant-baseline: middle; }
.grid { stroke: var(--line); }
.a { fill: none; stroke: var(--linen); stroke-width: 1.5; }
.b { fill: none; stroke: var(--lamp); stroke-width: 1.5; }
.key { margin: 6px 0 0; font-size: 13px; color: var(--dim); }
.key i { display: inline-block; width: 14px; height: 2px; margin: 0 6px 4px 0; background: var(--linen); }
.key i.lamp { margin-left: 18px; background: var(--lamp); }
.table { overflow-x: auto; }
table { width: 100%; border-collapse: collapse; font-variant-numeric: tabular-nums; }
th { color: var(--dim); font-size: 12px; font-weight: 400; text-align: right; white-space: nowrap; }
td { text-align: right; white-space: nowrap; border-top: 1px solid var(--line); }
th, td { padding: 5px 0 5px 16px; }
th:first-child, td:first-child { padding-left: 0; text-align: left; }
.words th, .words td { text-align: left; vertical-align: top; }
.words td:last-child { width: 70%; white-space: normal; }
.bar { display: block; height: 3px; margin: 3px 0 0; border-radius: 2px; background: var(--lamp); }
)css";

constexpr double TickMs = GamePerformance::TickMilliseconds;
constexpr int MostWorks = 30, MostHitches = 40, MostMarks = 200;
// In units of the picture's view box, not in pixels. The margins leave room for the scale on the
// left and the times below, so the curves lie between x 44 and 1000 and between y 10 and 180.
constexpr double Width = 1000, Height = 200, Left = 44, Top = 10, Bottom = 20;

// Needed for texts that come from the data, such as labels and names of works, since a "<" in them
// would otherwise start a tag. Going byte by byte is enough, as the bytes of longer UTF-8
// characters never equal these four signs.
std::string Escaped(std::string_view text) {
  std::string safe;
  for (const char sign : text) {
    if (sign == '<')
      safe += "&lt;";
    else if (sign == '>')
      safe += "&gt;";
    else if (sign == '&')
      safe += "&amp;";
    else if (sign == '"')
      safe += "&quot;";
    else
      safe += sign;
  }
  return safe;
}

// NaN and infinity become a dash, so a caller can pass on a missing average without a check.
std::string Figure(double value, std::string_view format = "#,0.0") {
  return std::isfinite(value) ? Culture::Current().Number(value, format) : "–";
}
std::string Whole(double value) { return Figure(value, "#,0"); }
// Formats a coordinate of an SVG picture.
std::string Point(double value) { return Culture::Invariant().Number(value, "0.#"); }

// Drops the fraction and does not split off hours: 125.9 gives 2:05, and 3700 gives 61:40.
std::string TimeText(double seconds) {
  const int whole = int(seconds);
  return Format(Culture::Invariant(), "{0}:{1:00}", whole / 60, whole % 60);
}

void Heading(std::string& page, std::string_view title, std::string_view note = {}) {
  page += Concat("<h2>", title, "</h2>\n");
  if (!note.empty()) page += Concat("<p>", note, "</p>\n");
}

void Tile(std::string& page, std::string_view title, const std::string& value) {
  page += Concat("<div class=\"tile\"><b>", value, "</b><span>", title, "</span></div>\n");
}

// Writes the opening tags when it is created and the closing tags when it is destroyed. Rows
// therefore belong within its scope, and other content must wait until the scope has ended. It
// keeps a reference to the page, which must outlive it.
struct Table {
  // `look` is "words" if the columns contain texts, or "figures" if all but the first contain numbers.
  Table(std::string& page, std::initializer_list<std::string> titles, std::string_view look = "figures") : page(page) {
    page += Concat("<div class=\"table\"><table class=\"", look, "\"><tr>");
    for (const std::string& title : titles) page += Concat("<th>", title, "</th>");
    page += "</tr>\n";
  }
  ~Table() { page += "</table></div>\n"; }

  // The first cell contains a text, with a bar below it whose length is `share`.
  void Row(std::string_view name, double share, std::initializer_list<std::string> cells) const {
    // Escapes the name but not the cells. A caller must pass texts from the data through Escaped
    // before they become cells.
    page += Concat("<tr><td>", Escaped(name));
    // A share of 0.25 gives a bar of 25 % of the cell. Zero and NaN both fail this test and leave
    // the bar out.
    if (share > 0) page += Concat("<span class=\"bar\" style=\"width:", Point(100 * share), "%\"></span>");
    page += "</td>";
    for (const std::string& cell : cells) page += Concat("<td>", cell, "</td>");
    page += "</tr>\n";
  }

  std::string& page;
};

// A line of a chart with one value per second. Seconds without a value appear as gaps.
struct Line {
  // The CSS class of the curve. Chart also compares it with "a" to choose the colour in the key.
  const char* look;
  std::string name;
  std::function<double(const ProfileData::Second&)> value;
};

// Draws the lines on one common scale from 0 upwards, so they can be compared. The index of an
// entry in the list sets its place on the time axis.
void Chart(std::string& page, const std::vector<ProfileData::Second>& seconds, const std::vector<Line>& lines) {
  // fmax returns the other number if one is NaN, so seconds without a value do not affect the
  // maximum.
  double most = 0;
  for (const Line& line : lines)
    for (const ProfileData::Second& second : seconds) most = std::fmax(most, line.value(second));
  // The logarithm below needs a value above 0. The caller's heading then stands without a chart.
  if (most <= 0) return;
  // Rounds the highest value up to a whole number of steps.
  const double power = std::pow(10, std::floor(std::log10(most)));
  // The step is half, one or two times the power of ten at or below the maximum. A maximum of 144
  // has the power 100, so the step is 50 and the top 150. A maximum of 60 has the power 10, so the
  // step is 20 and the top 60.
  const double step = most / power > 5 ? 2 * power : most / power > 2 ? power : power / 2;
  const double top = std::ceil(most / step) * step;
  // At least 1, so a recording of a single second does not divide by 0 below.
  const double last = double(std::max<std::size_t>(seconds.size(), 2) - 1);
  const auto x = [&](double second) { return Point(Left + (Width - Left) * second / last); };
  // SVG counts y downwards, so the value is turned round: 0 lies at y 180 and the top at y 10.
  const auto y = [&](double value) { return Point(Top + (Height - Top - Bottom) * (1 - value / top)); };

  // The 8 extra units make room below the times, whose baseline lies at Height + 4.
  page += Concat("<figure><svg viewBox=\"0 0 ", Width, ' ', Height + 8, "\" role=\"img\">\n");
  // Adding the step repeatedly may end slightly above the top because of rounding. The small
  // margin keeps the highest grid line in that case.
  for (double value = 0; value <= top * 1.001; value += step)
    page += Concat("<line class=\"grid\" x1=\"", Left, "\" x2=\"", Width, "\" y1=\"", y(value), "\" y2=\"", y(value),
                   "\"/><text class=\"scale\" x=\"0\" y=\"", y(value), "\">", Figure(value, "#,0.##"), "</text>\n");
  // Gives up to five times at equal distances. A recording of 241 entries gets 0:00, 1:00, 2:00,
  // 3:00 and 4:00, while one of 3 entries gets 0:00, 0:01 and 0:02.
  const int parts = int(std::min(last, 4.0));
  for (int part = 0; part <= parts; ++part) {
    const double second = last * part / parts;
    // The last text ends at the right edge of the picture, where a centred one would be cut off.
    page += Concat("<text x=\"", x(second), "\" y=\"", Height + 4, "\" text-anchor=\"",
                   part == parts ? "end"
                   : part        ? "middle"
                                 : "start",
                   "\">", TimeText(second), "</text>\n");
  }
  for (const Line& line : lines) {
    std::string path;
    // Tells whether the previous second had a value. If not, the next value starts a new piece
    // with M instead of joining with L. The values 5, 6, NaN, 7 give M, L, nothing, M, which
    // leaves the gap open.
    bool drawing = false;
    for (std::size_t i = 0; i < seconds.size(); ++i) {
      const double value = line.value(seconds[i]);
      if (std::isfinite(value)) path += Concat(drawing ? 'L' : 'M', x(double(i)), ' ', y(value));
      drawing = std::isfinite(value);
    }
    page += Concat("<path class=\"", line.look, "\" d=\"", path, "\"/>\n");
  }
  page += "</svg>\n<div class=\"key\">";
  for (const Line& line : lines)
    page += Concat(line.look == std::string_view("a") ? "<i></i>" : "<i class=\"lamp\"></i>", line.name);
  page += "</div></figure>\n";
}

// Needs at least one frame, since the average of the slowest frames divides by their number.
void AddSummary(std::string& page, const ProfileData& profile) {
  std::vector<double> times(profile.frameMs.begin(), profile.frameMs.end());
  // The slowest frames are taken from the end, and upper_bound needs ascending order, so the copy
  // must be sorted before either.
  std::ranges::sort(times);
  // Averages a field over the seconds that have a value for it. Without such a second it returns
  // NAN, which the tile shows as a dash.
  const auto mean = [&](auto field) {
    double sum = 0;
    int count = 0;
    for (const ProfileData::Second& second : profile.seconds) {
      // Written as a negation so that it also skips NaN, for which "<= 0" would be false.
      if (!(second.*field > 0)) continue;
      sum += second.*field;
      ++count;
    }
    return count ? sum / count : NAN;
  };
  const double frames = double(times.size());
  // Average of the slowest 1 % of the frames.
  const std::size_t slow = (times.size() + 99) / 100;
  // The number of slow frames is rounded up, so there is at least one: 250 frames give 3, and 20
  // give 1. Their times are averaged first and then turned into a rate, so 40 ms becomes 25 frames
  // a second.
  const double slowMs = std::accumulate(times.end() - std::ptrdiff_t(slow), times.end(), 0.0) / double(slow);
  page += "<div class=\"tiles\">\n";
  Tile(page, L::T("кадров в секунду, в среднем"), Figure(frames / profile.length));
  Tile(page, L::T("на худшем 1 % кадров"), Figure(1000 / slowMs));
  Tile(page, L::T("обычный кадр, мс"), Figure(Percentile(times, 0.5)));
  Tile(page, L::T("99 % кадров быстрее, мс"), Figure(Percentile(times, 0.99)));
  // Finds the first time above 50, so a frame of exactly 50 ms does not count.
  Tile(page, L::T("рывков дольше 50 мс"), Whole(double(times.end() - std::ranges::upper_bound(times, 50.0))));
  Tile(page, L::T("CPU, мс на кадр"), Figure(mean(&ProfileData::Second::mainThreadMs)));
  Tile(page, L::T("GPU, мс на кадр"), Figure(mean(&ProfileData::Second::gpuMs)));
  page += "</div>\n";
}

void AddCharts(std::string& page, const ProfileData& profile) {
  using Second = ProfileData::Second;
  const auto& seconds = profile.seconds;
  Heading(page, L::T("Кадры в секунду"));
  // Divides by the entry's own length, since the number of frames alone is a rate only if that is
  // exactly one second.
  Chart(page, seconds, {{"a", L::T("кадров в секунду"), [](const Second& s) { return s.frames / s.seconds; }}});
  Heading(page, L::T("Время кадра, мс"));
  Chart(page, seconds,
        {{"b", L::T("самый долгий кадр секунды"), [](const Second& s) { return s.worstMs; }},
         {"a", L::T("CPU, в среднем"), [](const Second& s) { return s.mainThreadMs; }}});
  const auto megabytes = [](double bytes) { return bytes / (1 << 20); };
  Heading(page, L::T("Память, МБ"));
  Chart(page, seconds,
        {{"a", L::T("игра"), [=](const Second& s) { return megabytes(s.device.total); }},
         {"b", L::T("графика"), [=](const Second& s) { return megabytes(s.device.graphics); }}});
  // One reading above 0 is enough for the chart. Without one, a note under the heading takes its
  // place.
  const bool hasHeat = std::ranges::any_of(seconds, [](const Second& s) { return s.device.temperature > 0; });
  Heading(page, L::T("Нагрев"),
          hasHeat ? L::T("Температура батареи, °C.") : L::T("Устройство не сообщает температуру."));
  if (hasHeat) Chart(page, seconds, {{"b", L::T("батарея"), [](const Second& s) { return s.device.temperature; }}});
}

// Lists the works that take the longest, or that increase the heap most.
void AddWorks(std::string& page, const ProfileData& profile) {
  // Sorted twice below, so it must be a copy: AddHitches finds works by their index in the
  // original list.
  std::vector<ProfileData::Work> works = profile.works;
  const double frames = double(std::max<std::size_t>(profile.frameMs.size(), 1));
  // Adds one table, either of the works whose names start with "Engine." or of the others. The
  // list must already be sorted by ticks in descending order, or the row limit would drop the
  // wrong works.
  const auto add = [&](bool engine) {
    const Table table(page, {L::T("работа"), L::T("мс на кадр"), L::T("самая долгая, мс"), L::T("вызовов на кадр")});
    int shown = 0;
    double most = 0;
    for (const ProfileData::Work& work : works) {
      if (work.name.starts_with("Engine.") != engine || work.calls == 0 || shown == MostWorks) continue;
      ++shown;
      // Because of the order, the first row shown sets the maximum and has the full bar,
      // separately in both tables. Ticks of 800 and 200 give bars of 100 % and 25 %.
      most = std::max(most, double(work.ticks));
      table.Row(work.name, double(work.ticks) / most,
                {Figure(double(work.ticks) * TickMs / frames, "#,0.000"), Figure(double(work.maxTicks) * TickMs),
                 Figure(double(work.calls) / frames)});
    }
  };
  std::ranges::stable_sort(works, std::greater(), &ProfileData::Work::ticks);
  Heading(page, L::T("Подсистемы игры"), L::T("Одни работы входят в другие, поэтому их времена не складываются."));
  add(false);
  Heading(page, L::T("Фазы кадра"));
  add(true);

  Heading(page, L::T("Аллокации"), L::T("Насколько выросла куча за время работы."));
  std::ranges::stable_sort(works, std::greater(), &ProfileData::Work::bytes);
  const Table table(page, {L::T("работа"), L::T("КБ на кадр"), L::T("всего, МБ")});
  for (const ProfileData::Work& work : std::span(works).first(std::min<std::size_t>(works.size(), 10))) {
    // In descending order the first 0 ends the useful rows. If the front work has 0 bytes, this
    // also leaves before the division by it.
    if (work.bytes == 0) break;
    table.Row(work.name, double(work.bytes) / double(works.front().bytes),
              {Figure(double(work.bytes) / 1024 / frames), Figure(double(work.bytes) / (1 << 20))});
  }
}

void AddHitches(std::string& page, const ProfileData& profile) {
  std::vector<ProfileData::Hitch> hitches = profile.hitches;
  std::ranges::stable_sort(hitches, std::greater(), &ProfileData::Hitch::ms);
  Heading(page, L::T("Рывки и их причины"), hitches.empty() ? L::T("Ни один кадр не длился дольше 50 мс.") : "");
  if (hitches.empty()) return;
  const Table table(page, {L::T("когда"), L::T("мс"), L::T("место"), L::T("что заняло время")}, "words");
  for (const ProfileData::Hitch& hitch : std::span(hitches).first(std::min<std::size_t>(hitches.size(), MostHitches))) {
    std::vector<std::string> causes;
    for (const ProfileData::Cause& cause : hitch.causes) {
      // The scope is an index into the unsorted list of the profile.
      const std::string& name = profile.works[cause.scope].name;
      // A phase only repeats the times of its steps.
      if (!name.starts_with("Engine.Phase.")) causes.push_back(Concat(Escaped(name), ' ', Figure(cause.ms)));
    }
    // The share of 0 leaves out the bar. A hitch without a known place gets a dash.
    table.Row(TimeText(hitch.at), 0,
              {Figure(hitch.ms), hitch.place ? Concat(hitch.place->x, ' ', hitch.place->y) : "–", Join(causes, " · ")});
  }
}

void AddLoads(std::string& page, const ProfileData& profile) {
  Heading(page, L::T("Загрузки"));
  const auto& stages = profile.stages;
  if (std::ranges::all_of(stages, [](const auto& stage) { return stage.count == 0; })) {
    page += Concat("<p>", L::T("За время записи ничего не загружалось."), "</p>\n");
    return;
  }
  const Table table(page, {L::T("этап"), L::T("раз"), L::T("в среднем, мс"), L::T("самый долгий, мс")});
  // The stages and their names share this index, so their orders must match.
  for (int stage = 0; stage < AssetStageCount; ++stage) {
    const AssetLoadDiagnostics::Aggregate& sum = stages[stage];
    // Skips stages without loads, which also keeps the average below from dividing by 0.
    if (sum.count == 0) continue;
    table.Row(AssetStageNames[stage], 0,
              {Whole(double(sum.count)), Figure(double(sum.totalTicks) * TickMs / double(sum.count)),
               Figure(double(sum.maxTicks) * TickMs)});
  }
}

// From red through yellow to green, for 0 to 60 frames a second.
std::string ColorOf(double rate) {
  constexpr double Smooth = 60;
  // The hue runs from 0 to 140 degrees. A rate of 30 gives 70, and rates above 60 stay at 140.
  return Concat("hsl(", Point(std::clamp(rate / Smooth, 0.0, 1.0) * 140), " 45% 55%)");
}

void AddMap(std::string& page, const ProfileData& profile) {
  if (profile.cells.empty()) return;
  Heading(page, L::T("Карта мест с худшим FPS"),
          L::T("Клетка — участок земли в 10 метров, число — кадры в секунду. Север сверху."));
  // Both corners start at the first cell, which exists after the check above, and are then widened
  // to enclose the others.
  ProfileData::Place low = profile.cells.begin()->first, high = low;
  for (const auto& [place, cell] : profile.cells) {
    low = {std::min(low.x, place.x), std::min(low.y, place.y)};
    high = {std::max(high.x, place.x), std::max(high.y, place.y)};
  }
  constexpr int Side = 36;
  // Both edges belong to the map, hence the 1: columns 3 to 5 are three cells and 108 units wide.
  const int width = (high.x - low.x + 1) * Side, height = (high.y - low.y + 1) * Side;
  page += Concat("<figure><svg viewBox=\"0 0 ", width, ' ', height, "\" style=\"max-width:", width * 2,
                 "px;max-height:640px\">\n");
  for (const auto& [place, cell] : profile.cells) {
    const double rate = cell.frames / cell.seconds;
    // Moves the lowest x and y to the origin, so negative places fit into the picture too. Lower y
    // values come out on top, which the heading calls north.
    const int x = (place.x - low.x) * Side, y = (place.y - low.y) * Side;
    // Each square is one unit smaller on every side, which leaves a gap of two units between
    // neighbours. The title gives the cell's place multiplied by the cell size.
    page += Concat("<rect x=\"", x + 1, "\" y=\"", y + 1, "\" width=\"", Side - 2, "\" height=\"", Side - 2,
                   "\" rx=\"3\" fill=\"", ColorOf(rate), "\"><title>", place.x * ProfileData::CellSize, ' ',
                   place.y * ProfileData::CellSize, "</title></rect><text x=\"", x + Side / 2, "\" y=\"",
                   y + Side / 2 + 4, "\" text-anchor=\"middle\" style=\"fill:#0f181c\">", Whole(rate), "</text>\n");
  }
  page += "</svg></figure>\n";
}

void AddMarks(std::string& page, const ProfileData& profile) {
  if (profile.marks.empty()) return;
  Heading(page, L::T("Отметки"));
  const Table table(page, {L::T("когда"), L::T("вид"), L::T("что произошло")}, "words");
  const auto& marks = profile.marks;
  for (const ProfileData::Mark& mark : std::span(marks).first(std::min<std::size_t>(marks.size(), MostMarks)))
    table.Row(TimeText(mark.at), 0, {Escaped(mark.kind), Escaped(mark.text)});
  // Tells how many marks were left out: 215 marks show the first 200 and a last row that counts
  // 15.
  if (marks.size() > MostMarks) table.Row("…", 0, {"", L::F("и ещё {0}", marks.size() - MostMarks)});
}

}  // namespace

std::string ProfilePage(const ProfileData& profile) {
  std::string page =
      Concat("<!doctype html>\n<html lang=\"", L::Language(),
             "\">\n<meta charset=\"utf-8\">\n<meta name=\"viewport\" content=\"width=device-width\">\n<title>",
             Escaped(profile.label), "</title>\n<style>", Style, "</style>\n");
  page += Concat("<h1>", L::T("Отчёт производительности"), "</h1>\n<p>", Escaped(profile.label), " · ",
                 FormatTime(profile.started, "dd.MM.yyyy HH:mm"), " · ", TimeText(profile.length), "</p>\n<p>",
                 Escaped(profile.device), "</p>\n");
  // Must come before the sections, as AddSummary cannot work without a frame.
  if (profile.frameMs.empty()) {
    page += Concat("<p>", L::T("Запись закончилась раньше первого кадра."), "</p>\n");
    return page;
  }
  AddSummary(page, profile);
  AddCharts(page, profile);
  AddHitches(page, profile);
  AddWorks(page, profile);
  AddMap(page, profile);
  AddLoads(page, profile);
  AddMarks(page, profile);
  return page + "</html>\n";
}

}  // namespace orvessa
