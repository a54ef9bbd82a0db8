#pragma once

#include <functional>
#include <optional>
#include <span>
#include <string_view>

#include "engine/engine.h"
#include "runtime/clock.h"
#include "runtime/files.h"
#include "settings/base.h"

namespace orvessa {

class HostConfiguration;
class WorldHost;

struct AppOptions {
  static const std::string_view Usage;
  // Parses the words after the program's name. Throws ArgumentError for one that is unknown or cannot be used.
  static AppOptions Parse(std::span<const std::string_view> words);

  EngineOptions engine;
  FilePath dataFolder;
  FilePath downloads{};  // where the player looks for files; empty: nowhere
  bool sandbox = false, help = false, picturesOnly = false;
  bool inspect = false;         // shows the releases of the sample game instead of playing it
  bool problemReports = false;  // main() sets this; a test has to set it itself
  std::optional<int> frames;
  FilePath screenshot, script, pick;  // empty: none
  Clock* clock = &Clock::System();
  std::function<void(HostConfiguration&)> configureHost{};  // while empty, the deployment's game is used
  WorldHost* world = nullptr;                               // null: the world of the content host
};

}  // namespace orvessa
