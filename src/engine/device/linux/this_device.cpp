/*
 * Gathers the facts about this Linux machine and joins them with newly made services into one
 * Device. The facts are read once per process and copied for each call, which then fills in its
 * own picture size. Facts that the system does not tell get a fallback, such as "PC" for the
 * model.
 */
#include "engine/device/this_device.h"

#include <sys/utsname.h>
#include <unistd.h>

#include <algorithm>
#include <cstdlib>
#include <cstring>

#include "engine/device/linux/linux_services.h"
#include "engine/device/linux/system_files.h"
#include "runtime/numbers.h"
#include "runtime/text_numbers.h"

namespace engine {
namespace {

// "ru_RU.UTF-8" becomes "ru-RU".
std::string Language() {
  // The first variable that is set and not empty decides, in the order of precedence that POSIX
  // gives them.
  for (const char* variable : {"LC_ALL", "LC_MESSAGES", "LANG"}) {
    const char* value = std::getenv(variable);
    if (!value || !*value) continue;
    // Cuts off the encoding and the modifier: "de_DE@euro" becomes "de_DE", and "C.UTF-8" becomes
    // "C", which counts as English below.
    std::string tag(value, std::strcspn(value, ".@"));
    std::ranges::replace(tag, '_', '-');
    return tag == "C" || tag == "POSIX" ? "en" : tag;
  }
  return "en";
}

DeviceFacts MachineFacts() {
  utsname kernel{};
  uname(&kernel);
  const std::string processors = ReadSystemFile("/proc/cpuinfo");
  const auto khz = ReadSystemNumber("/sys/devices/system/cpu/cpu0/cpufreq/cpuinfo_max_freq");

  DeviceFacts facts;
#ifndef NDEBUG
  facts.isDevelopmentBuild = true;
#endif
  facts.platform = "Linux";
  facts.model = ReadSystemFile("/sys/class/dmi/id/product_name");
  if (facts.model.empty()) facts.model = "PC";
  facts.system = Concat("Linux ", std::string_view(kernel.release));
  facts.processor = ValueOfLine(processors, "model name");
  if (facts.processor.empty()) facts.processor = kernel.machine;
  facts.engineVersion = EngineVersion;
  facts.language = Language();
  facts.processors = int(sysconf(_SC_NPROCESSORS_ONLN));
  // The frequency file is in kHz, so 3600000 gives 3600. Without it the current clock from cpuinfo
  // is used, or 0.
  facts.processorMhz =
      khz ? int(*khz / 1000) : TruncateTo<int>(ParseDouble(ValueOfLine(processors, "cpu MHz")).value_or(0));
  // Widened before multiplying, since the bytes may not fit a 32-bit long. 4194304 pages of 4096
  // bytes give 16384 MB.
  facts.memoryMb = int(std::int64_t(sysconf(_SC_PHYS_PAGES)) * sysconf(_SC_PAGESIZE) >> 20);
  return facts;
}

}  // namespace

Device ThisDevice(int width, int height) {
  static const DeviceFacts Machine = MachineFacts();
  ReturnLargeBlocks();
  Device device{.facts = Machine};
  device.facts.width = width;
  device.facts.height = height;
  device.facts.safeArea = {0, 0, float(width), float(height)};
  device.network = MakeRouteWatch();
  device.voice = MakeMicrophone();
  device.connectionNotice = MakeLoggedNotice();
  device.permissions = MakeGrantedPermissions();
  device.power = MakeSysPower();
  device.memory = MakeProcMemory();
  device.screen = MakeDesktopScreen();
  return device;
}

}  // namespace engine
