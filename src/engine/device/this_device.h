#pragma once

#include <filesystem>
#include <string_view>

#include "engine/device/device.h"

namespace engine {

/// "MAJOR.MINOR.PATCH". Bundles are made for one MAJOR.MINOR.
inline constexpr std::string_view EngineVersion = "1.0.0";

/// The facts and services of this machine, except the services that need to know about files. The graphics facts come
/// from the display, `appVersion` and `buildId` from the app.
Device ThisDevice(int width, int height);

/// Adds the vault, which lives in `dataFolder`, and, where `pictureToPick` is given, a picker that picks that PNG file.
void AddFileServices(Device& device, const std::filesystem::path& dataFolder,
                     const std::filesystem::path& pictureToPick = {});

}  // namespace engine
