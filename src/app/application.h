#pragma once

#include <functional>
#include <memory>
#include <string_view>

#include "app/app_options.h"
#include "app/player_script.h"
#include "client/mobile_game_client.h"

namespace orvessa {

// The program cannot start, for a reason that the user can fix.
struct StartError : Error {
  using Error::Error;
};

class ProblemReports;
class SandboxContent;

// The whole program: an engine with the client in it.
class Application {
 public:
  // `prepare` may change the device before the client is built.
  explicit Application(const AppOptions& options, const std::function<void(Device&)>& prepare = {});
  ~Application();

  // Runs frames until the player quits or the options end the program. Returns false if a script has failed.
  bool Run();
  // See MakePlayerScript.
  std::unique_ptr<InputScript> Play(std::string_view script);

  Engine& GetEngine() { return engine; }
  // Null unless the options request them.
  ProblemReports* Reports() { return reports.get(); }
  MobileGameClient& Client() { return *client.operator->(); }

 private:
  void ConfigureGame(HostConfiguration& host);
  void FollowWindowSize();

  const AppOptions options;
  const Subscription startHooks;
  std::unique_ptr<SandboxContent> sampleGame;  // outlives everything that downloads from it
  Engine engine;
  std::unique_ptr<ProblemReports> reports;
  Ref<MobileGameClient> client;
};

}  // namespace orvessa
