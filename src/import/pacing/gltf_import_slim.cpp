/*
 * Keeps a process-wide list of weak references to imports and slims each entry once, on Track or
 * through the flag's subscription. Every access to the list goes through LiveEntries, which first
 * drops the imports that have died.
 */
#include "import/pacing/gltf_import_slim.h"

#include <algorithm>

#include "engine/gltf/import.h"
#include "measure/game_performance.h"
#include "measure/perf_flags.h"
#include "runtime/process_wide.h"

namespace orvessa {
namespace {

struct Entry {
  std::weak_ptr<gltf::Import> import;
  bool slimmed = false;
};

struct Tracking {
  std::vector<Entry> entries;
  Subscription flags;
};

std::vector<Entry>& LiveEntries() {
  std::vector<Entry>& entries = ProcessWide<Tracking>().entries;
  std::erase_if(entries, [](const Entry& entry) { return entry.import.expired(); });
  return entries;
}

// Needs a living import: the result of the lock is not checked, and the callers take entries from
// LiveEntries or hold the import. False for an entry slimmed before, so that SlimAll can add up
// the results.
bool Slim(Entry& entry) {
  if (entry.slimmed) return false;
  const auto scope = GamePerformance::Measure("Actors.SlimImport");
  entry.import.lock()->Slim();
  GamePerformance::Increment("Actors.ImportsSlimmed");
  return entry.slimmed = true;
}

}  // namespace

void GltfImportSlim::Track(const LoadedImport& import) {
  if (!import) return;
  Entry& entry = LiveEntries().emplace_back(Entry{import});
  if (PerfFlags::slimImports) {
    Slim(entry);
    return;
  }
  // One subscription serves all entries; a later Track replaces it.
  ProcessWide<Tracking>().flags = PerfFlags::Changed().Subscribe([](std::string_view) {
    if (PerfFlags::slimImports) SlimAll();
  });
}

int GltfImportSlim::SlimAll() {
  int slimmed = 0;
  for (Entry& entry : LiveEntries()) slimmed += Slim(entry);
  return slimmed;
}

int GltfImportSlim::Tracked() { return static_cast<int>(LiveEntries().size()); }

int GltfImportSlim::Slimmed() { return static_cast<int>(std::ranges::count_if(LiveEntries(), &Entry::slimmed)); }

}  // namespace orvessa
