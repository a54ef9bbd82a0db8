#pragma once

#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "app/application.h"
#include "support/engine/panel_tester.h"
#include "support/hex.h"
#include "support/log_lines.h"
#include "support/temp_folder.h"

namespace orvessa {

class SandboxServers;

struct RigOptions {
  Graphics graphics = Graphics::None;
  int width = 1280, height = 720;
  float scale = 1;  // pixels for a unit
  Clock* clock = &Clock::System();
  std::function<void(Device&)> prepare;  // puts scripted services in
  FilePath dataFolder;                   // empty: one of its own
  std::function<void(HostConfiguration&)> configureHost;
  bool sampleGame = false;     // delivered, with its names, icons, models and maps; else only the packaged bodies
  bool inspect = false;        // its developers look into it
  WorldHost* world = nullptr;  // an OpenWorld, for a player who is to get into one
  std::string deviceLanguage = "ru";
  bool problemReports = false;
};

// The whole application, with a player in front of it who taps what he sees. Its first frame has run.
class ClientRig {
 public:
  explicit ClientRig(const RigOptions& options = {});

  // Plays a script to its end: "tap #auth-login\n text mirta\n see Выбери". Throws what its failure says.
  void Play(std::string_view script);
  // Runs frames, leaving the workers their time. TimeoutError after three minutes.
  void Until(const std::function<bool()>& done);
  // "#name", ".class" or a piece of a text.
  bool Sees(std::string_view what) const { return bool(FindOnScreen(player.GetPanel(), what)); }
  // Turns the screen, or makes it another one.
  void Resize(int width, int height, float scale);
  // Keeps the next frame in build/pictures.
  void Picture(std::string_view name);

  // ---- The wire. The rig takes bytes as support::FromHex does, and gives them as support::Wire does.
  // Applies a packet as if the server had sent it, and runs a frame. Throws what a store throws.
  void Receive(ByteSpan packet);
  void Receive(std::string_view hex);
  // The rest needs a player in the world of servers that are watched: PointAt and SignInTo see to that.
  void Watch(SandboxServers& servers);
  // Until the servers have heard all that was sent, and their answers are applied and shown.
  void Settle();
  // The same with frames that take no time, so that nothing moves meanwhile.
  void SettleInNoTime();
  // Settles, and gives the requests to the world since the last call; or those of them that begin with these bytes.
  std::vector<std::string> Sent(std::string_view beginning = {});
  // From now on the servers overhear requests that begin with these bytes. Empty: none.
  void Mute(std::string_view beginning);

  support::LogLines log;
  support::TempFolder folder;
  Application app;
  Engine& engine;
  ClientFeatures& features;
  ClientState& client;
  PanelTester player;

 private:
  struct Wiretap;
  std::optional<double> secondsOfFrame;  // in Until; nothing: the real time
  std::shared_ptr<Wiretap> wiretap;
};

}  // namespace orvessa
