#include <algorithm>
#include <cstdlib>
#include <mutex>
#include <vector>

#include "engine/device/linux/linux_services.h"
#include "engine/device/linux/system_files.h"
#include "engine/device/power.h"
#include "runtime/device_threads.h"

namespace engine {
namespace {

using Path = std::filesystem::path;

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

// Leaves out the temperature: what is hot for a phone is normal for a computer.
BatteryFigures FiguresOf(const Path& battery) {
  BatteryFigures figures{.status = StatusOf(ReadSystemFile(battery / "status")),
                         .microampHours = ReadSystemNumber(battery / "charge_now"),
                         .secondsToFull = ReadSystemNumber(battery / "time_to_full_now")};
  if (const auto percent = ReadSystemNumber(battery / "capacity"))
    figures.level = std::clamp(*percent / 100.f, 0.f, 1.f);
  // Drivers do not agree on the sign.
  if (const auto current = ReadSystemNumber(battery / "current_now")) {
    figures.microamps = std::abs(*current) * (figures.status == BatteryStatus::Discharging ? -1 : 1);
  }
  return figures;
}

// Returns the battery that is discharging, if there are several: the others are not in use.
std::optional<BatteryFigures> ReadBattery(const Path& root) {
  std::optional<BatteryFigures> first;
  for (const Path& supply : EntriesOf(root / "sys/class/power_supply")) {
    // The scope "Device" is the battery of a mouse or a gamepad.
    if (ReadSystemFile(supply / "type") != "Battery" || ReadSystemFile(supply / "scope") == "Device") continue;
    const BatteryFigures figures = FiguresOf(supply);
    if (figures.status == BatteryStatus::Discharging) return figures;
    if (!first) first = figures;
  }
  return first;
}

// Reads the battery on another thread, because some laptops need tens of milliseconds for its files. Each call returns
// the result of the previous reading.
class SysPower final : public Power {
 public:
  explicit SysPower(Path root) : root(std::move(root)) {}

  BatteryFigures Battery() override {
    const std::lock_guard lock(reading->gate);
    // Stops asking after the first reading on a machine without a battery.
    if (!reading->runs && reading->hadBattery.value_or(true)) {
      reading->runs = true;
      RunOnDeviceThread([root = root, reading = reading] { reading->Take(root); }).Detach();
    }
    return reading->figures;
  }
  bool IsSaving() override { return ReadSystemFile(root / "sys/firmware/acpi/platform_profile") == "low-power"; }
  // Unknown: the kernel reports degrees and various limits, but not how close the machine is to throttling.
  std::optional<int> ThermalStatus() override { return {}; }
  std::optional<float> ThermalHeadroom(int) override { return {}; }

 private:
  struct Reading {
    void Take(const Path& root) {
      std::optional<BatteryFigures> found;
      const AtExit end([&] {
        const std::lock_guard lock(gate);
        figures = found.value_or(BatteryFigures());
        hadBattery = hadBattery.value_or(false) || found;
        runs = false;
      });
      found = ReadBattery(root);
    }

    std::mutex gate;
    BatteryFigures figures;
    bool runs = false;
    std::optional<bool> hadBattery;
  };

  const Path root;
  const std::shared_ptr<Reading> reading = std::make_shared<Reading>();
};

}  // namespace

std::shared_ptr<Power> MakeSysPower(Path root) { return std::make_shared<SysPower>(std::move(root)); }

}  // namespace engine
