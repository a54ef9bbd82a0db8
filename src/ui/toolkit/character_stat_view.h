#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

#include "ui/base.h"

namespace orvessa {

// The figures of a character as panels show them. What is not known is a dash.
struct CharacterStatView {
  static std::string Number(std::optional<std::int64_t> value);
  static std::string Decimal(std::optional<double> value);
  // Fills a meter of the toolkit.
  static void Resource(const Ref<Element>& meter, std::string_view name, std::optional<double> value,
                       std::optional<double> maximum);
};

}  // namespace orvessa
