#pragma once

#include <cstdint>
#include <string>

#include "measure/base.h"

namespace orvessa {

// Formats a size in bytes, kilobytes or megabytes, whichever is the largest unit that fits.
std::string BootstrapBytes(std::int64_t value);

// Progress and speed of the package's download.
class ApkDownloadProgress {
 public:
  ApkDownloadProgress() = default;
  ApkDownloadProgress(std::int64_t total, double now) : total(total), sampleAt(now) {}

  void SampleApkSpeed(std::int64_t receivedSoFar, double now);

  double Share() const;
  // Returns an empty text while almost nothing arrives.
  std::string ApkTimeLeft() const;
  std::string Line() const;

  bool operator==(const ApkDownloadProgress&) const = default;

 private:
  std::int64_t total = 0, received = 0;
  double speed = 0;  // bytes a second, smoothed
  double sampleAt = 0;
  std::int64_t sampleBytes = 0;
};

}  // namespace orvessa
