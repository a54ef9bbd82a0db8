// Plays a complete session against the sandbox's servers, in real time and without a screen; the results are in the
// log.
//   sandbox_tour [--tunnelled]
#include <chrono>
#include <cstdio>
#include <cstdlib>
#include <string_view>
#include <thread>

#include "runtime/log.h"
#include "runtime/main_thread.h"
#include "sandbox/player/sandbox_tour.h"

using namespace orvessa;

namespace {

void Play(SandboxRoad road) {
  constexpr double PatienceSeconds = 300;
  constexpr std::chrono::milliseconds FrameTime{20};
  SandboxServers servers;
  SandboxPlayer player(servers.Transport(road), servers.Host(), servers.Port(road));
  Task<> tour = TakeSandboxTour(&player, &servers, "Странник");
  const auto restAndCheck = [&] {
    std::this_thread::sleep_for(FrameTime);
    return tour.IsCompleted();
  };
  MainThread::RunUntil(restAndCheck, PatienceSeconds);
  tour.Wait();
}

}  // namespace

int main(int count, char** arguments) {
  const bool tunnelled = count == 2 && std::string_view(arguments[1]) == "--tunnelled";
  if (count > 1 && !tunnelled) {
    std::fputs("usage: sandbox_tour [--tunnelled]\n", stderr);
    return EXIT_FAILURE;
  }
  MainThread::Attach();
  const bool played =
      LogFailure("The tour failed", [=] { Play(tunnelled ? SandboxRoad::Tunnelled : SandboxRoad::Direct); });
  // Workers may still be closing connections, and nobody waits for them.
  std::quick_exit(played ? EXIT_SUCCESS : EXIT_FAILURE);
}
