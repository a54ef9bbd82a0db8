#pragma once

#include <string_view>

namespace engine {

/// Inside a `catch (...)`: logs what was caught, unless it is a cancellation.
void LogCaught(std::string_view context) noexcept;

}  // namespace engine
