#include "ui/shell/display_scale.h"

#include <algorithm>
#include <cmath>

#include "runtime/numbers.h"

namespace orvessa {
namespace {

// A monitor stands further away than a phone is held, so a unit has fewer dots there.
constexpr float PhoneDotsPerInch = 160, MonitorDotsPerInch = 96;
constexpr float FewestUnitsHigh = 480, UnitsHighOnAMonitor = 720, LowestScale = 0.5f;

}  // namespace

float DisplayScale(const DeviceFacts& facts) {
  const auto height = float(facts.height);
  if (facts.dpi <= 0) return std::max(LowestScale, height / FewestUnitsHigh);
  if (facts.isPhone) return facts.dpi / PhoneDotsPerInch;
  // Rounds to quarters, so that a monitor of 93 or 101 dots draws hairlines on whole pixels. A large window gets a
  // large interface, too, since many monitors report 96 dots whatever they have. The height sets a limit, since
  // controls would overlap in a small window on a dense monitor.
  const float wanted =
      std::max(RoundEven(facts.dpi / MonitorDotsPerInch * 4), std::floor(height / UnitsHighOnAMonitor * 4));
  return std::max(4.0f, std::min(wanted, std::floor(height / FewestUnitsHigh * 4))) / 4;
}

}  // namespace orvessa
