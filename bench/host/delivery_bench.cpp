// Measures the time from the start of the content host until the sample game is bound, with the server in the same
// process.
#include <benchmark/benchmark.h>

#include "engine/engine.h"
#include "host/content_host.h"
#include "protocol/deployment.h"
#include "sandbox/sandbox_content.h"
#include "support/temp_folder.h"

namespace orvessa {
namespace {

constexpr auto FrameTime = std::chrono::microseconds(16'667);

// Runs frames at the rate of a screen, so that every step on the main thread takes as long as for a player.
void StartHost(Engine& engine, const SandboxContent& server, const FilePath& dataFolder) {
  ContentHost host(engine, dataFolder);
  host.configuration.ConfigureNetwork(server.Network());
  host.configuration.ConfigureGameDelivery(SandboxContent::Origin(), EquipmentReleaseKeyRotation::Deployed().current,
                                           Deployment::Current().versionCode);
  host.Start();
  while (!host.StartupEnded().IsCompleted()) {
    std::this_thread::sleep_for(FrameTime);
    engine.Step();
  }
  if (!host.GameContentReady()) throw InvalidOperationError(host.GameContentNotice());
}

void ContentStart(benchmark::State& state, bool installed) {
  Engine engine({.graphics = Graphics::None});
  const SandboxContent server;
  const support::TempFolder folder;
  if (installed) StartHost(engine, server, folder / "0");
  int run = 0;
  for (auto _ : state) StartHost(engine, server, folder / std::to_string(installed ? 0 : ++run));
}
BENCHMARK_CAPTURE(ContentStart, First, false)
    ->Unit(benchmark::kMillisecond)
    ->MeasureProcessCPUTime()
    ->UseRealTime()
    ->Iterations(5);
BENCHMARK_CAPTURE(ContentStart, Second, true)
    ->Unit(benchmark::kMillisecond)
    ->MeasureProcessCPUTime()
    ->UseRealTime()
    ->Iterations(10);

}  // namespace
}  // namespace orvessa
