/*
 * Runs scripts of sandbox commands as a coroutine, with pauses between the lines. Start finds a
 * script by the beginning of its name, cancels the running one and detaches Play, which hands the
 * lines to `run` and waits on `clock`. Cancel swaps in a fresh `course`, so the old script's token
 * is cancelled while the next one starts with its own.
 */
#include "diagnostics/sandbox/sandbox_scenarios.h"

#include <algorithm>

#include "runtime/log.h"
#include "runtime/text.h"

namespace orvessa {
namespace {

constexpr SandboxScenario Scenarios[] = {
    {"01-dunmar-empty.txt",
     "# Дунмар без фантомов: базовая нагрузка города\n"
     "clear\nmobs clear\nfight off\nwander off\nreport start dunmar-empty\nwait 30\n"
     "report stop\n"},  // untranslated
    {"02-dunmar-50.txt",
     "# Дунмар, 50 бегающих фантомов\n"
     "clear\nmobs clear\nfight off\ncrowd 50\nwander on\nwait 5\nreport start dunmar-50\nwait 45\n"
     "report stop\n"},  // untranslated
    {"03-mass-fight.txt",
     "# Массовый бой: 100 фантомов + 30 мобов, соски, эффекты всех\n"
     "clear\nmobs clear\ngfx effects 0\nshots on\ntargets all\ncrowd 100\nmobs 30 900\nfight on\nwait 5\n"
     "report start mass-fight\nwait 60\n"
     "report stop\nfight off\n"},  // untranslated
    {"04-city-run.txt",
     "# Пробежка по кругу 1200 единиц с 30 фантомами: стриминг и движение\n"
     "clear\ncrowd 30\nwander on\nreport start city-run\nwalkrel 1200 0\nwait 10\nwalkrel 0 1200\nwait 10\n"
     "walkrel -1200 0\nwait 10\nwalkrel 0 -1200\nwait 10\n"
     "report stop\n"},  // untranslated
    {"05-equip-x100.txt",
     "# Смена оружия ×100 (по 0,5 с): загрузка моделей и аллокации\n"
     "report start equip-x100\ncycleweapons 100 0.5\nwait 3\n"
     "report stop\n"},  // untranslated
};

// Returns how long to wait after this line.
double SecondsOf(std::string_view line) {
  const std::vector<std::string_view> words = Split(line, ' ');
  // A missing or unreadable number throws, which ends the scenario in Play, though the command
  // itself has already run. "cycleweapons 100 0.5" gives 100 * 0.5 = 50 s.
  const auto number = [&words](std::size_t index) { return ParseDouble(words.at(index)).value(); };
  if (words.front() == "wait") return number(1);
  return words.front() == "cycleweapons" ? number(1) * number(2) : 0;
}

}  // namespace

std::span<const SandboxScenario> SandboxScenarios::BuiltIn() { return Scenarios; }

void SandboxScenarios::Start(std::string_view name) {
  const auto chosen = std::ranges::find_if(Scenarios, [name](auto& one) { return one.name.starts_with(name); });
  // Every name starts with an empty text, so without this check an empty `name` would choose the
  // first scenario.
  if (name.empty() || chosen == std::end(Scenarios)) {
    std::string known;
    for (const SandboxScenario& one : Scenarios) known += Concat(' ', one.name);
    throw ArgumentError("The scenarios are:" + known);
  }
  // Comes after the search, so that an unknown name leaves the running scenario alone.
  Cancel();
  // Set before Play, which clears it at the end. The view stays valid because the names are
  // literals.
  running = chosen->name;
  Play(*chosen, course.Token()).Detach();
}

void SandboxScenarios::Cancel() {
  std::exchange(course, {}).Cancel();
  running = {};
}

Task<> SandboxScenarios::Play(SandboxScenario scenario, CancelToken token) {
  try {
    for (const std::string_view line : Split(scenario.text, '\n')) {
      if (line.empty() || line.starts_with('#')) continue;
      // "wait" is not passed to `run`; only the delay below carries it out.
      if (!line.starts_with("wait ")) run(line);
      if (const double seconds = SecondsOf(line)) co_await Delay(seconds, token, clock);
      // Lines without a delay reach no other check, so this keeps a cancelled script from sending
      // its next command.
      token.ThrowIfCancelled();
    }
    LogInfo("OVSandbox scenario ", scenario.name, " has ended");
  } catch (const CancelledError&) {
    co_return;  // the code that cancelled it has updated `running`
  } catch (const std::exception& error) {
    LogWarning("OVSandbox scenario ", scenario.name, " stopped: ", error.what());
  }
  // Reached after the last line or a failed command, but not after a cancellation, when Start may
  // already have stored the next name here.
  running = {};
}

}  // namespace orvessa
