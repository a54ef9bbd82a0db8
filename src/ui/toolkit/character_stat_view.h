#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

#include "ui/base.h"

namespace orvessa {

// Formats the figures of a character for panels. An unknown figure is shown as a dash.
struct CharacterStatView {
  static std::string Number(std::optional<std::int64_t> value);
  static std::string Decimal(std::optional<double> value);
  // Fills a meter of the toolkit.
  static void Resource(const Ref<Element>& meter, std::string_view name, std::optional<double> value,
                       std::optional<double> maximum);
};

}  // namespace orvessa
