#pragma once

#include <string>
#include <string_view>

#include "runtime/clock.h"
#include "settings/base.h"

namespace engine {
class Engine;
}

namespace orvessa {

inline constexpr std::string_view RenderPipelineName = "engine::Drawing";

// Returns the first line of a recording: device, settings, and explanations of the figures.
std::string SessionHeader(const Engine& engine, UtcTicks started, std::string_view scenario,
                          std::string_view contentIdentity);

}  // namespace orvessa
