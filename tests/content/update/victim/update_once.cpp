// update_once ORIGIN ROOT-CERTIFICATE STORAGE STEPS: one content update, which dies without warning at its STEPS-th
// report or stage (0: never).
#include <unistd.h>

#include <atomic>
#include <csignal>

#include "runtime/main_thread.h"
#include "support/content/content_client.h"

int main(int count, char** arguments) {
  using namespace orvessa;
  if (count != 5) return 2;
  MainThread::Attach();
  std::atomic<int> steps = std::stoi(arguments[4]);
  const auto step = [&](const auto&) {
    if (--steps == 0) std::raise(SIGKILL);
  };
  const support::ContentClient client(Uri::Parse(arguments[1]).value(), arguments[3],
                                      support::ImpatientDownloads({.extraRoots = {ReadFile(arguments[2], Mebibyte)}}));
  client.Update({.progress = step, .mark = step});
  _exit(0);  // like the client, it does not wait for its threads
}
