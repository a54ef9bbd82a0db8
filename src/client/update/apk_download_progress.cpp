/*
 * Turns the byte counts of a running download into a share, a speed and one line of text.
 * SampleApkSpeed stores the newest count on every call but renews the speed at most once a second;
 * Share, ApkTimeLeft and Line only read what it has stored.
 */
#include "client/update/apk_download_progress.h"

#include <algorithm>
#include <cmath>

#include "protocol/localization.h"
#include "runtime/format.h"
#include "runtime/numbers.h"

namespace orvessa {
namespace {

constexpr std::int64_t Kilobyte = 1 << 10, Megabyte = 1 << 20, SecondsPerMinute = 60;
constexpr double SampleSeconds = 1, WeightOfNewSample = 0.35;

}  // namespace

std::string BootstrapBytes(std::int64_t value) {
  if (value < Kilobyte) return Concat(value, L::T(" Б"));
  // For example, 1536 bytes give 1.5 in kilobytes, with the decimal separator of the current
  // culture.
  const bool large = value >= Megabyte;
  return Format(Culture::Current(), "{0:0.0}", double(value) / (large ? Megabyte : Kilobyte)) +
         (large ? L::T(" МБ") : L::T(" КБ"));
}

void ApkDownloadProgress::SampleApkSpeed(std::int64_t receivedSoFar, double now) {
  received = receivedSoFar;
  const double elapsed = now - sampleAt;
  if (elapsed < SampleSeconds) return;
  const double rate = double(received - sampleBytes) / elapsed;
  // The first rate is taken whole, as there is nothing to blend it with. Later rates move the
  // speed by 35 % of the difference: 1000 followed by a rate of 2000 gives 1350.
  speed = speed <= 0 ? rate : speed + (rate - speed) * WeightOfNewSample;
  sampleAt = now;
  sampleBytes = received;
}

double ApkDownloadProgress::Share() const { return total > 0 ? Clamp(double(received) / double(total), 0, 1) : 0; }

std::string ApkDownloadProgress::ApkTimeLeft() const {
  if (speed < 1) return {};
  // Rounded up, so 124.2 seconds become 125 and are shown as 2 minutes 5 seconds.
  const auto seconds = TruncateTo<std::int64_t>(std::ceil(double(total - received) / speed));
  if (seconds < SecondsPerMinute) return L::F("осталось {0} сек", std::max<std::int64_t>(1, seconds));
  return L::F("осталось {0} мин {1} сек", seconds / SecondsPerMinute, seconds % SecondsPerMinute);
}

std::string ApkDownloadProgress::Line() const {
  const std::string line = Concat(L::T("Скачивание "), BootstrapBytes(received), " / ", BootstrapBytes(total), " · ",
                                  Format(Culture::Current(), "{0:0}", Share() * 100), "%");
  // If the line is too long, the remaining time wraps to the next one as a whole.
  const std::string left = Replace(ApkTimeLeft(), " ", "\u00a0");
  return left.empty() ? line : Concat(line, " · ", left);
}

}  // namespace orvessa
