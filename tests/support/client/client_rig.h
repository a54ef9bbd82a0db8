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
  float scale = 1;  // pixels per unit
  Clock* clock = &Clock::System();
  std::function<void(Device&)> prepare;  // puts scripted services into the device
  FilePath dataFolder;                   // empty: a temporary folder
  std::function<void(HostConfiguration&)> configureHost;
  bool sampleGame = false;     // delivers its names, icons, models and maps; otherwise only the packaged bodies exist
  bool inspect = false;        // as the option --inspect
  WorldHost* world = nullptr;  // an OpenWorld, for tests in which a player enters the world
  std::string deviceLanguage = "ru";
  bool problemReports = false;
};

// The whole application, with a player in front of it who taps what he sees. Its first frame has run.
class ClientRig {
 public:
  explicit ClientRig(const RigOptions& options = {});

  // Plays a script to its end: "tap #auth-login\n text mirta\n see Выбери". Throws InvalidOperationError when it fails.
  void Play(std::string_view script);
  // Runs frames until `done` holds, leaving time to the workers. Throws TimeoutError after three minutes.
  void Until(const std::function<bool()>& done);
  // True when the screen shows "#name", ".class" or a piece of a text.
  bool Sees(std::string_view what) const { return bool(FindOnScreen(player.GetPanel(), what)); }
  // Changes the screen's size in pixels, and its scale.
  void Resize(int width, int height, float scale);
  // Saves the next frame in build/pictures.
  void Picture(std::string_view name);

  // ---- Packets and requests. Bytes are passed as support::FromHex reads them, and returned as runtime::Hex writes
  // them.
  // Applies a packet as if the server had sent it, and runs a frame. Throws the errors of the stores.
  void Receive(ByteSpan packet);
  void Receive(std::string_view hex);
  // Records the requests to these servers. The functions below need a player in the world of watched servers: PointAt
  // and SignInTo see to that.
  void Watch(SandboxServers& servers);
  // Runs frames until the servers have received all that was sent, and their answers are applied and shown.
  void Settle();
  // Settles with frames that take no time, so that nothing moves meanwhile.
  void SettleInNoTime();
  // Settles, and returns the requests to the world since the last call, or only those that begin with these bytes.
  std::vector<std::string> Sent(std::string_view beginning = {});
  // From now on the servers ignore requests that begin with these bytes. Empty: none.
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
  std::optional<double> secondsOfFrame;  // of each frame in Until; nothing: the real time
  std::shared_ptr<Wiretap> wiretap;
};

}  // namespace orvessa
