#pragma once

#include <cstdint>
#include <string>

#include "protocol/localization.h"
#include "runtime/format.h"

namespace orvessa {

// The size of a download: whole megabytes, and from 1024 of them on gigabytes with two decimals.
inline std::string SizeText(std::int64_t bytes) {
  constexpr std::int64_t Megabyte = 1 << 20, Gigabyte = 1 << 30;
  if (bytes < Gigabyte) return Concat(bytes / Megabyte, L::T(" МБ"));
  return Format(Culture::Current(), "{0:0.00}", double(bytes) / Gigabyte) + L::T(" ГБ");
}

}  // namespace orvessa
