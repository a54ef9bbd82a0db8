#include <csignal>
#include <cstdio>
#include <cstdlib>
#include <vector>

#include "app/application.h"

namespace orvessa {
namespace {

// Closing the terminal ends the program like a SIGTERM, unless it was started to outlive the terminal.
void EndWithTheTerminal() {
  if (std::signal(SIGHUP, [](int) { std::raise(SIGTERM); }) == SIG_IGN) std::signal(SIGHUP, SIG_IGN);
}

constexpr int Succeeded = 0, Failed = 1, Misused = 2;

int Start(std::span<const std::string_view> words) {
  AppOptions options;
  try {
    options = AppOptions::Parse(words);
  } catch (const ArgumentError& error) {
    std::fputs(Concat(error.Message(), '\n', AppOptions::Usage).c_str(), stderr);
    return Misused;
  }
  if (options.help) {
    std::fputs(Concat(AppOptions::Usage).c_str(), stdout);
    return Succeeded;
  }
  options.problemReports = true;
  try {
    Application application(options);
    return application.Run() ? Succeeded : Failed;
  } catch (const StartError& error) {
    LogError("[App] ", error.Message());
    return Failed;
  } catch (const std::exception& error) {
    LogException("[App] Orvessa has to stop", error);
    return Failed;
  }
}

}  // namespace
}  // namespace orvessa

int main(int count, char** arguments) {
  runtime::MainThread::Attach();
  runtime::SetFatalHandler({});
  std::signal(SIGPIPE, SIG_IGN);
  orvessa::EndWithTheTerminal();
  const int status = orvessa::Start(std::vector<std::string_view>(arguments + 1, arguments + count));
  // Everything is saved. Ends without destructors, so that no worker delays the end or uses a destroyed static object.
  std::fflush(nullptr);
  std::quick_exit(status);
}
