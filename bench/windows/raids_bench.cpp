#include <benchmark/benchmark.h>

#include "activities/raids/raid_watch.h"
#include "runtime/preferences.h"
#include "support/temp_folder.h"

// Measures the cost of a report about a thousand raid bosses in the frame in which it arrives: everything is
// recalculated and stored.
namespace orvessa {
namespace {

void AThousandBossesAreKept(benchmark::State& state) {
  constexpr int Bosses = 1000;
  const support::TempFolder folder;
  Prefs().Open(folder / "preferences.json");
  std::vector<RaidBossSpawn> report;
  for (int id = 1; id <= Bosses; ++id) report.push_back({60000 + id, id % 3, id % 3 == 0 ? 1'798'000'000 + id : 0});
  RaidWatch watch;
  watch.Enter(1);
  std::int64_t now = 1'798'300'000;
  for (auto _ : state) watch.Observe(report, nullptr, ++now);
  Prefs().Open({});
}
BENCHMARK(AThousandBossesAreKept)->Unit(benchmark::kMicrosecond);

}  // namespace
}  // namespace orvessa
