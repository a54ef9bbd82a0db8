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
  // The words behind the program's name. ArgumentError for one that it does not know or cannot use.
  static AppOptions Parse(std::span<const std::string_view> words);

  EngineOptions engine;
  FilePath dataFolder;
  FilePath downloads{};  // where the player looks for files; empty: nowhere
  bool sandbox = false, help = false, picturesOnly = false;
  bool inspect = false;         // the sample game's releases are looked into, not played
  bool problemReports = false;  // the program has them; a test asks for them
  std::optional<int> frames;
  FilePath screenshot, script, pick;  // empty: none
  Clock* clock = &Clock::System();
  std::function<void(HostConfiguration&)> configureHost{};  // without it: the deployment's game
  WorldHost* world = nullptr;                               // without it: that of the content host
};

}  // namespace orvessa
