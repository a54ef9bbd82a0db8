/*
 * Samples the device's heat at most once in ten seconds and turns it into a limit on the graphics.
 * Tick fills the shared readings through Sample, hands them to the policy and, when the level
 * changes, has the graphics settings applied before listeners are told. The switch is a stored
 * preference, while the policy, the readings and the timer live in one state object that Reset
 * replaces.
 */
#include "settings/power/thermal_governor.h"

#include "engine/device/power.h"
#include "runtime/format.h"
#include "runtime/reset.h"
#include "settings/graphics/game_graphics_settings.h"
#include "settings/stored.h"

namespace orvessa {
namespace {

constexpr StoredFlag Switch{"mobile.graphics.thermal", true};
constexpr float ColdestBattery = -39.9f;

struct State {
  ThermalPolicy policy;
  ThermalReadings readings;
  double nextSample = 0;
  bool probesFailed = false;
} state;

void Sample(Power& power) {
  ThermalReadings& readings = state.readings;
  try {
    const std::optional<float> celsius = power.Battery().celsius;
    // An empty optional compares less than a number, so a missing value and one below -39.9 both
    // become nullopt.
    readings.batteryCelsius = celsius >= ColdestBattery ? celsius : std::nullopt;
    const std::optional<int> status = power.ThermalStatus();
    readings.status = status >= 0 ? status : std::nullopt;
    const std::optional<float> headroom = power.ThermalHeadroom(int(ThermalGovernor::SampleSeconds));
    // NaN, infinite, negative or missing headroom keeps the previous value, whereas the two
    // readings above are cleared.
    if (headroom >= 0 && std::isfinite(*headroom)) readings.headroom = *headroom;
  } catch (const std::exception& error) {
    // Drops the readings; otherwise the last hot one would limit the game for the whole run.
    readings = {};
    // Ends the probing until Reset; Tick then goes on with empty readings, so the level can still
    // fall.
    state.probesFailed = true;
    LogWarning("OVThermal probes unavailable: ", error.what());
  }
}

template <class T>
std::string Shown(std::string_view pattern, std::optional<T> reading) {
  return reading ? Format(Culture::Invariant(), pattern, *reading) : "n/a";
}

void Notify() {
  GameGraphicsSettings::ApplyThermal();
  ThermalGovernor::Changed().Raise();
}

}  // namespace

bool ThermalGovernor::Enabled() { return Switch(); }

void ThermalGovernor::SetEnabled(bool on) {
  if (on == Enabled()) return;
  Switch.Set(on);
  // Lets the next Tick sample at once instead of waiting out the interval.
  state.nextSample = 0;
  // The old policy is replaced before Notify runs, so listeners already see level 0.
  if (std::exchange(state.policy, {}).Level() != 0) Notify();
}

// The level is 0 while switched off, because switching off resets the policy, which then gets no readings.
int ThermalGovernor::Level() { return state.policy.Level(); }

const ThermalReadings& ThermalGovernor::Readings() { return state.readings; }

Event<>& ThermalGovernor::Changed() {
  // Never destroyed, so the event stays usable while other statics are torn down at exit.
  static auto& event = *new Event<>;
  return event;
}

void ThermalGovernor::Tick(double now, Power* power) {
  if (now < state.nextSample) return;
  AddRuntimeReset(Reset);
  state.nextSample = now + SampleSeconds;
  if (!Enabled()) return;
  if (power && !state.probesFailed) Sample(*power);
  const int before = Level();
  const ThermalReadings& readings = state.readings;
  if (!state.policy.Observe(now, readings)) return;
  LogInfo("OVThermal level ", before, " -> ", Level(), " · battery=", Shown("{0:F1}", readings.batteryCelsius),
          " °C headroom=", Shown("{0:F2}", readings.headroom), " status=", Shown("{0}", readings.status));
  Notify();
}

// Raises no event and does not reapply the graphics settings, even if the level was above 0.
void ThermalGovernor::Reset() { state = {}; }

}  // namespace orvessa
