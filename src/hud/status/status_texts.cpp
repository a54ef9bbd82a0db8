/*
 * Turns status readings into the words and grades that the strip shows. The grading functions
 * depend only on their arguments. The heat tip reads the current temperature and graphics settings
 * each time it is asked for, so its text is true only for that moment.
 */
#include "hud/status/status_texts.h"

#include <algorithm>
#include <climits>

#include "protocol/localization.h"
#include "runtime/culture.h"
#include "runtime/numbers.h"
#include "settings/graphics/game_graphics_settings.h"
#include "settings/power/battery_forecast.h"
#include "settings/power/thermal_governor.h"

namespace orvessa {
namespace {

std::string HeatTitle(int level) {
  const std::string title = level <= 0   ? L::T("Телефон остыл")
                            : level == 1 ? L::T("Телефон нагрелся")
                                         : L::T("Телефон перегревается");
  // The reading may be missing; then the title stands alone.
  const std::optional<double> celsius = ThermalGovernor::Readings().batteryCelsius;
  return celsius ? Concat(title, " · ", Culture::Invariant().Number(*celsius, "0.#"), " °C") : title;
}

std::string LoweredByHeat(int level) {
  using Graphics = GameGraphicsSettings;
  std::vector<std::string> lines;
  if (Graphics::ThermalFrameRate() < Graphics::FrameRate())
    lines.push_back(L::F("лимит FPS {0} вместо {1}", Graphics::ThermalFrameRate(), Graphics::FrameRate()));
  if (Graphics::ThermalAnimationDetail() < Graphics::AnimationDetail()) {
    lines.push_back(L::F("полная анимация у {0} ближайших вместо {1}", Graphics::ThermalAnimationDetail(),
                         Graphics::AnimationDetail()));
  }
  // A character limit of 0 or less means none, so any cap below INT_MAX is listed. With a cap of
  // 40, a limit of 0 lists it and a limit of 30 does not.
  if (const int cap = ThermalPolicy::CharacterCap(level);
      cap < (Graphics::CharacterLimit() > 0 ? Graphics::CharacterLimit() : INT_MAX))
    lines.push_back(L::F("персонажей на экране — не больше {0}", cap));
  if (ThermalPolicy::NameplateCap(level) <= Graphics::NameplateDistance())
    lines.push_back(L::F("имена над головой — ближе {0} м", RoundTo<int>(Graphics::NameplateDistance())));
  if (lines.empty()) return L::T("Пока ничего не снижено: следим за температурой.");
  return Concat(L::T("Снижено, чтобы телефон остыл:"), "\n• ", Join(lines, "\n• "));
}

}  // namespace

Signal SignalOf(int roundTrip, bool unstable) {
  // Instability outweighs the round trip: even 50 milliseconds give no bars then.
  if (unstable) return {0, Quality::Poor};
  if (roundTrip < 0) return {0, Quality::Unknown};
  // 80 gives 5 bars, 81 gives 4, 151 gives 3, 251 gives 2 and 401 gives 1.
  if (roundTrip <= 150) return {roundTrip <= 80 ? 5 : 4, Quality::Good};
  if (roundTrip <= 250) return {3, Quality::Fair};
  return {roundTrip <= 400 ? 2 : 1, Quality::Poor};
}

Quality FpsQuality(int fps, int targetFrameRate) {
  const double target = targetFrameRate >= 1 ? targetFrameRate : 60;
  if (fps < 0) return Quality::Unknown;
  // For a target of 60 the limits are 45 and 24, the fixed numbers; for 30 they are 25.5 and 18,
  // so 26 is good and 17 poor.
  return fps >= std::min(0.85 * target, 45.0)  ? Quality::Good
         : fps >= std::min(0.6 * target, 24.0) ? Quality::Fair
                                               : Quality::Poor;
}

// The limits belong to the lower grade: 50 is fair and 20 is poor.
Quality BatteryQuality(int percent) {
  return percent > 50 ? Quality::Good : percent > 20 ? Quality::Fair : Quality::Poor;
}

std::string ShortDuration(double hours) {
  constexpr int Hour = 60, Day = 1440;
  // Even 0 hours read as 1 minute. 1.5 hours are 90 minutes, shown as 1 hour 30; from 24 hours on
  // the minutes are rounded away, so 24.6 hours read as 25.
  const int minutes = std::max(1, RoundTo<int>(hours * Hour));
  if (minutes < Hour) return L::F("{0} м", minutes);
  if (minutes < Day) return L::F("{0} ч {1} м", minutes / Hour, minutes % Hour);
  return L::F("{0} ч", RoundTo<int>(double(minutes) / Hour));
}

std::string BatteryHintText(BatteryForecast& forecast, double now) {
  using Mode = BatteryForecast::Mode;
  if (forecast.State() == Mode::Unknown) return L::T("Нет данных о батарее");
  if (forecast.State() == Mode::Full) return L::T("Заряжено полностью");
  const bool charging = forecast.State() == Mode::Charging;
  const auto estimate = forecast.TryEstimate(now);
  if (!estimate) return charging ? L::T("Заряжается, замеряем скорость…") : L::T("Замеряем расход…");
  return charging ? L::F("Зарядка до 100% {0}", ShortDuration(estimate->hours)) : ShortDuration(estimate->hours);
}

HeatTip HeatTipText() {
  const int level = ThermalGovernor::Level();
  // An open tip is refilled each second, so it can still be read after the phone has cooled to
  // level 0; the empty advice hides that line.
  if (level <= 0) return {HeatTitle(level), L::T("Настройки графики вернулись к вашим."), ""};
  return {HeatTitle(level), LoweredByHeat(level),
          level >= ThermalPolicy::MaximumLevel
              ? L::T("Совет: сделайте перерыв на несколько минут, снимите чехол и не играйте на зарядке. Иначе телефон "
                     "сам сбросит частоты процессора, и FPS упадёт сильнее.")
              : L::T("Совет: поставьте лимит 30 FPS, снимите чехол, не играйте на зарядке и под солнцем. Когда телефон "
                     "остынет, настройки вернутся сами.")};
}

}  // namespace orvessa
