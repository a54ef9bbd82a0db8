#pragma once

#include <functional>
#include <memory>
#include <string>
#include <string_view>

#include "app/application.h"
#include "support/engine/panel_tester.h"
#include "support/log_lines.h"
#include "support/temp_folder.h"

namespace orvessa {

struct RigOptions {
  Graphics graphics = Graphics::None;
  int width = 1280, height = 720;
  float scale = 1;  // pixels for a unit
  Clock* clock = &Clock::System();
  std::function<void(Device&)> prepare;  // puts scripted services in
  FilePath dataFolder;                   // empty: one of its own
  std::function<void(HostConfiguration&)> configureHost;
  WorldHost* world = nullptr;  // an OpenWorld, for a player who is to get into one
  std::string deviceLanguage = "ru";
};

// The whole application, with a player in front of it who taps what he sees. Its first frame has run.
class ClientRig {
 public:
  explicit ClientRig(const RigOptions& options = {});

  // Plays a script to its end: "tap #auth-login\n text mirta\n see Выбери". Throws what its failure says.
  void Play(std::string_view script);
  // Runs frames, leaving the workers their time. TimeoutError after a minute.
  void Until(const std::function<bool()>& done);
  // "#name", ".class" or a piece of a text.
  bool Sees(std::string_view what) const { return bool(FindOnScreen(player.GetPanel(), what)); }
  // Turns the screen, or makes it another one.
  void Resize(int width, int height, float scale);
  // Keeps the next frame in build/pictures.
  void Picture(std::string_view name);

  support::LogLines log;
  support::TempFolder folder;
  Application app;
  Engine& engine;
  ClientFeatures& features;
  ClientState& client;
  PanelTester player;
};

}  // namespace orvessa
