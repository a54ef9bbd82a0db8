/*
 * Runs the whole application for a test, plays input scripts in it and records what it sends to
 * the sandbox servers. Until drives the frames for all waiting. Watch puts the wiretap between
 * client and servers; after that, Settle sends a marker to the servers and back to learn that
 * nothing is still under way. Sent settles first and then hands over the recorded requests, so a
 * test needs no delays of its own.
 */
#include "support/client/client_rig.h"

#include <atomic>
#include <mutex>
#include <thread>

#include "data/languages/localization_service.h"
#include "engine/device/device.h"
#include "engine/render/display.h"
#include "runtime/action.h"
#include "sandbox/sandbox_servers.h"
#include "settings/sound/voice_chat_preferences.h"
#include "support/client/careful_player.h"
#include "support/client/installed_game.h"
#include "support/engine/pictures.h"

namespace orvessa {
namespace {

constexpr double PatienceSeconds = 180;
// Neither a valid request nor a valid packet. Sent to the servers and back, it arrives after everything that was
// already under way.
const Bytes Marker = {0xFE, 0xFF, 0x7F};

// Changes nothing; a rig without a host hook, sample game or inspection passes it, so that the
// hook is not empty.
void KeepPackagedContent(HostConfiguration&) {}

FilePath DataFolder(const RigOptions& options, const support::TempFolder& own) {
  return options.dataFolder.empty() ? own.Path() : options.dataFolder;
}

}  // namespace

struct ClientRig::Wiretap {
  // Returns true for a request that the servers must ignore: the marker, or one that is muted.
  // Muted requests are still recorded.
  bool Hear(ByteSpan request) {
    if (std::ranges::equal(request, Marker)) return markerHeard = true;
    // The client sends this request every second near the town's screen, whatever the player does.
    static const std::string ScreenPoll = Hex(support::FromHex("23 'voiced_dunmartv sync 2'"));
    if (Hex(request) == ScreenPoll) return false;
    std::lock_guard lock(gate);
    requests.push_back(Hex(request));
    return !muted.empty() && requests.back().starts_with(muted);
  }

  SandboxServers* servers = nullptr;
  std::atomic<bool> markerHeard = false;
  bool markerBack = false;
  std::mutex gate;
  std::vector<std::string> requests;
  std::string muted;
};

// The members are built in the order of the header: `folder` must come before `app`, which keeps
// its data there, and the references after `app`, which owns what they refer to.
ClientRig::ClientRig(const RigOptions& options)
    : app({.engine = {options.graphics, options.width, options.height},
           .dataFolder =
               options.sampleGame ? WithInstalledGame(DataFolder(options, folder)) : DataFolder(options, folder),
           .inspect = options.inspect,
           .problemReports = options.problemReports,
           .clock = options.clock,
           .configureHost = options.configureHost || options.sampleGame || options.inspect ? options.configureHost
                                                                                           : KeepPackagedContent,
           .world = options.world},
          [&](Device& device) {
            // The language must not depend on the machine that runs the tests.
            device.facts.language = options.deviceLanguage;
            LocalizationService::Reset(DataFolder(options, folder), options.deviceLanguage);
            LocalizationService::Initialize();
            if (options.prepare) options.prepare(device);
          }),
      engine(app.GetEngine()),
      features(app.Client().Features()),
      client(features.client),
      player(features.document.panel),
      wiretap(std::make_shared<Wiretap>()) {
  // The observer shares ownership of the wiretap. The flag is only ever raised here, so that
  // packets arriving after the marker do not clear it before Settle looks.
  features.packets.Set(PacketObserver::Watcher, [tap = wiretap](const WorldPacket& packet) {
    tap->markerBack |= std::ranges::equal(packet.bytes, Marker);
  });
  features.ui.uiScale = options.scale;
  // Voice chat sends commands by the clock, which would turn up among the requests that a test expects.
  VoiceChatPreferences::enabled.Set(false);
  player.Frame();
}

void ClientRig::Until(const std::function<bool()>& done) {
  // Measured by the system's clock, because the clock in the options may stand still in a test.
  const double end = Clock::System().Now() + PatienceSeconds;
  while (!done()) {
    if (Clock::System().Now() > end) throw TimeoutError("Still waiting; the client says: " + client.message);
    std::this_thread::sleep_for(std::chrono::milliseconds(1));
    // Real time: on a busy machine no notice leaves the screen sooner than it would for a player.
    if (!engine.Step(secondsOfFrame) && !done()) throw InvalidOperationError("The application has quit");
  }
}

void ClientRig::Play(std::string_view text) {
  LookAtScreen(player);
  const std::unique_ptr<InputScript> script = app.Play(text);
  // Half of the patience of Until, so that the script fails first and can say which step it was
  // stuck at.
  script->patience = PatienceSeconds / 2;
  Until([&] { return script->IsFinished(); });
  if (script->Failure()) throw InvalidOperationError(*script->Failure() + "; the client says: " + client.message);
}

void ClientRig::Resize(int width, int height, float scale) {
  engine.display.Resize(width, height);
  features.ui.uiScale = scale;
  player.Frame();
}

void ClientRig::Picture(std::string_view name) {
  player.Frame();
  engine::KeepPicture(name);
}

void ClientRig::Receive(ByteSpan packet) {
  features.packets.ApplyWorldPacket({packet, client.clock.Now()});
  player.Frame();
}

void ClientRig::Receive(std::string_view hex) { Receive(support::FromHex(hex)); }

void ClientRig::Watch(SandboxServers& servers) {
  wiretap->servers = &servers;
  servers.Intercept([tap = wiretap](ByteSpan request) { return tap->Hear(request); });
}

void ClientRig::Settle() {
  if (!wiretap->servers) throw InvalidOperationError("No servers are watched");
  const auto gone = [this] { return client.Stage() != SessionStage::InWorld; };
  player.Frame(secondsOfFrame.value_or(PanelTester::FrameSeconds));
  if (gone()) return;
  // Cleared before the marker is sent; otherwise the flags of the previous call would end both
  // waits at once.
  wiretap->markerHeard = wiretap->markerBack = false;
  client.session->SendWorld(Marker).Ignore();
  // A player who has left the world gets no marker back, so leaving ends the wait as well.
  Until([&] { return wiretap->markerHeard || gone(); });
  wiretap->servers->Send(Marker);
  Until([&] { return wiretap->markerBack || gone(); });
  player.Frame(secondsOfFrame.value_or(PanelTester::FrameSeconds));
}

void ClientRig::SettleInNoTime() {
  secondsOfFrame = 0;
  // Restores real time even when Settle throws.
  const AtExit restore([this] { secondsOfFrame.reset(); });
  Settle();
}

std::vector<std::string> ClientRig::Sent(std::string_view beginning) {
  // Must come before the lock: Hear needs the same lock to record the requests that Settle waits
  // for.
  Settle();
  std::lock_guard lock(wiretap->gate);
  // Takes the whole list, so requests that do not match `beginning` are dropped too, and no later
  // call returns them.
  std::vector<std::string> requests = std::exchange(wiretap->requests, {});
  std::erase_if(requests, [wanted = support::Wire(beginning)](const auto& hex) { return !hex.starts_with(wanted); });
  return requests;
}

void ClientRig::Mute(std::string_view beginning) {
  std::lock_guard lock(wiretap->gate);
  // Replaces the former beginning; only one is muted at a time.
  wiretap->muted = support::Wire(beginning);
}

}  // namespace orvessa
