#include <algorithm>
#include <cstdlib>
#include <vector>

#include "engine/device/linux/linux_services.h"
#include "engine/device/linux/system_files.h"
#include "engine/device/power.h"

namespace engine {
namespace {

using Path = std::filesystem::path;

constexpr double ThermalSeconds = 2;
// The headroom from which each thermal status above 0 holds.
constexpr float StatusThresholds[] = {0.85f, 0.93f, 1, 1.04f, 1.08f, 1.12f};

std::vector<Path> EntriesOf(const Path& folder) {
  std::error_code missing;
  std::vector<Path> entries(std::filesystem::directory_iterator(folder, missing), {});
  std::ranges::sort(entries);
  return entries;
}

BatteryStatus StatusOf(std::string_view word) {
  if (word == "Charging") return BatteryStatus::Charging;
  if (word == "Discharging") return BatteryStatus::Discharging;
  if (word == "Not charging") return BatteryStatus::NotCharging;
  return word == "Full" ? BatteryStatus::Full : BatteryStatus::Unknown;
}

BatteryFigures FiguresOf(const Path& battery) {
  BatteryFigures figures{.status = StatusOf(ReadSystemFile(battery / "status")),
                         .microampHours = ReadSystemNumber(battery / "charge_now"),
                         .secondsToFull = ReadSystemNumber(battery / "time_to_full_now")};
  if (const auto percent = ReadSystemNumber(battery / "capacity"))
    figures.level = std::clamp(*percent / 100.f, 0.f, 1.f);
  if (const auto tenths = ReadSystemNumber(battery / "temp")) figures.celsius = float(*tenths) / 10;
  // Drivers do not agree on the sign.
  if (const auto current = ReadSystemNumber(battery / "current_now")) {
    figures.microamps = std::abs(*current) * (figures.status == BatteryStatus::Discharging ? -1 : 1);
  }
  return figures;
}

// The temperature as a share of the lowest one at which the system does more than turn a fan.
std::optional<float> HeadroomOf(const Path& zone) {
  const auto temperature = ReadSystemNumber(zone / "temp");
  std::optional<float> headroom;
  for (int i = 0; temperature; ++i) {
    const std::string point = "trip_point_" + std::to_string(i);
    const auto limit = ReadSystemNumber(zone / (point + "_temp"));
    if (!limit) break;
    if (*limit <= 0 || ReadSystemFile(zone / (point + "_type")) == "active") continue;
    headroom = std::max(headroom.value_or(0), float(*temperature) / float(*limit));
  }
  return headroom;
}

class SysPower final : public Power {
 public:
  SysPower(Path root, Clock& clock) : root(std::move(root)), clock(clock) {}

  BatteryFigures Battery() override {
    for (const Path& supply : EntriesOf(root / "sys/class/power_supply")) {
      // The scope "Device" is the battery of a mouse or a gamepad.
      if (ReadSystemFile(supply / "type") == "Battery" && ReadSystemFile(supply / "scope") != "Device") {
        return FiguresOf(supply);
      }
    }
    return {};
  }
  bool IsSaving() override { return ReadSystemFile(root / "sys/firmware/acpi/platform_profile") == "low-power"; }
  std::optional<int> ThermalStatus() override {
    const std::optional<float> now = ThermalHeadroom(0);
    if (!now) return {};
    return int(std::ranges::count_if(StatusThresholds, [&](float threshold) { return *now >= threshold; }));
  }
  // The kernel makes no forecast.
  std::optional<float> ThermalHeadroom(int) override {
    if (askedAt && clock.Now() - *askedAt < ThermalSeconds) return headroom;
    askedAt = clock.Now();
    headroom.reset();
    for (const Path& zone : EntriesOf(root / "sys/class/thermal")) headroom = std::max(headroom, HeadroomOf(zone));
    return headroom;
  }

 private:
  Path root;
  Clock& clock;
  std::optional<double> askedAt;
  std::optional<float> headroom;
};

}  // namespace

std::shared_ptr<Power> MakeSysPower(Path root, Clock& clock) {
  return std::make_shared<SysPower>(std::move(root), clock);
}

}  // namespace engine
