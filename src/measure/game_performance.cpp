/*
 * Gathers the times of named scopes and the values of named counters for one recording at a time.
 * Scopes and observations add to the values of the frame, CommitFrame adds those to the window,
 * and ResetFrame clears them, so a frame counts only if it is committed before it is reset. The
 * recording belongs to the main thread and has no lock, while handles and heavy names outlast it
 * under a mutex. Start, Stop and the changes of scenario and content identity go to the owner, and
 * do nothing before Unlock or without one.
 */
#include "measure/game_performance.h"

#include <malloc.h>

#include <array>
#include <mutex>
#include <set>
#include <unordered_map>
#include <utility>
#include <vector>

#include "runtime/clock.h"
#include "runtime/main_thread.h"
#include "runtime/reset.h"
#include "runtime/text.h"

namespace orvessa {
namespace {

using Ids = std::unordered_map<std::string, int, HashText, std::equal_to<>>;

// The names, which outlive recordings. Static initialisers on any thread register here.
struct Names {
  std::mutex gate;
  Ids handleIds;
  std::vector<std::string> handles;
  std::set<std::string, std::less<>> heavy{
      "Textures.Upload",      "Actors.Spawn",        "Actors.NativeTemplateInstantiate",
      "Actors.CloneTemplate", "Actors.HairAttach",   "World.DrawMergeBuild",
      "World.DrawMergeMesh",  "World.PublishChunk",  "World.GroundMeshCreate",
      "UI.Rebuild",           "Render.ShaderWarmup", "World.InstallMediaBanks"};
};

Names& TheNames() {
  static auto& names = *new Names;
  return names;
}

// One recording. Main thread only.
struct Recording {
  // The ids are positions in the vectors below. No entry is removed during a recording, so an id
  // holds until it is replaced.
  Ids scopeIds, counterIds;
  std::vector<GamePerformance::ScopeData> scopes;
  std::vector<GamePerformance::CounterData> counters;
  // Indexed by handle id minus 1. Empty means not looked up yet in this recording; -1 means looked
  // up and refused.
  std::array<std::optional<int>, GamePerformance::MaximumHandles> handleScopes;
  std::int64_t rejectedNames = 0, crossFrameScopes = 0, frameRootBytes = 0;
  int depth = 0;
} current;

PerformanceRecorder* owner = nullptr;
// Both only grow. A scope remembers them when it opens and so can tell on closing that its
// recording or its frame is over.
int generation = 0, frameNumber = 0;
std::atomic<bool> unlocked = false, recording = false;
std::atomic<std::int64_t> wrongThreadCalls = 0;

bool ValidName(std::string_view name) { return !name.empty() && Length16(name) <= GamePerformance::LongestName; }

bool IsHeavy(std::string_view name) {
  // Whole families of names are matched here: "World.ChunkLoad" is heavy by its pattern,
  // "World.PublishChunk" only through the set.
  if (name.starts_with("Import.Run.") || name.starts_with("Actors.Armor") || name.starts_with("Actors.SkinMerge") ||
      (name.starts_with("World.") && name.find("Load") != name.npos))
    return true;
  std::lock_guard lock(TheNames().gate);
  return TheNames().heavy.contains(name);
}

int Reject() {
  ++current.rejectedNames;
  return -1;
}

// The id of a name; a new one gets the next, and the entry that `make` gives.
int IdOf(std::string_view name, Ids& ids, auto& entries, int limit, auto make) {
  // Known names are found before the limit is checked, so they go on working when the table is
  // full; only new ones are refused.
  if (auto found = ids.find(name); found != ids.end()) return found->second;
  if (!ValidName(name) || int(entries.size()) == limit) return Reject();
  entries.push_back(make());
  return ids[std::string(name)] = int(entries.size()) - 1;
}

}  // namespace

void GamePerformance::Observations::Merge(const Observations& later) {
  // An empty side is left out of the minimum and maximum, as it has seen no value. Merging a
  // single 7 into two values with minimum 4 and maximum 9 gives a count of 3, the same bounds, and
  // 7 as the last value.
  if (later.count == 0) return;
  min = count ? std::min(min, later.min) : later.min;
  max = count ? std::max(max, later.max) : later.max;
  count += later.count;
  last = later.last;
  total += later.total;
}

GamePerformance::Scope::Scope(int index) : index(index), generation(orvessa::generation), frame(frameNumber) {
  if (index < 0) return;
  root = current.depth++ == 0;
  // Only outermost and heavy scopes read the heap, and they do so before the clock starts, so the
  // reading is not part of their own time.
  if (root || current.scopes[index].heavy) heap = HeapUsed();
  started = Nanoseconds();
}

void GamePerformance::Scope::Close() {
  const std::int64_t ticks = Nanoseconds() - std::exchange(started, 0);
  // The depth goes down even if sampling has stopped meanwhile. The test against 0 is for scopes
  // still open when ResetFrame cleared the depth.
  if (MainThread::IsCurrent() && generation == orvessa::generation && current.depth > 0) --current.depth;
  if (!Sampling() || generation != orvessa::generation) return;
  // A scope that ends in a later frame belongs to neither, so it is only counted and its time is
  // discarded.
  if (frame != frameNumber) {
    ++current.crossFrameScopes;
    return;
  }
  const std::int64_t grown = Add(index, ticks, heap);
  // Only outermost scopes add here, because their growth already includes that of the scopes
  // inside them.
  if (root) current.frameRootBytes += grown;
}

std::int64_t GamePerformance::Add(int index, std::int64_t ticks, std::int64_t heapStarted) {
  if (index < 0) return 0;
  ScopeData& scope = current.scopes[index];
  scope.frameTicks += ticks;
  ++scope.frameCalls;
  scope.frameMaxTicks = std::max(scope.frameMaxTicks, ticks);
  const std::int64_t grown = heapStarted > 0 ? HeapUsed() - heapStarted : 0;
  // The heap shrank during the scope: from 900 to 700 bytes counts one collection and adds no
  // bytes, instead of subtracting 200.
  if (grown < 0) {
    ++scope.frameCollected;
    return 0;
  }
  scope.frameBytes += grown;
  return grown;
}

int GamePerformance::FindScope(std::string_view name) {
  return IdOf(name, current.scopeIds, current.scopes, MaximumNames,
              [&] { return ScopeData{std::string(name), IsHeavy(name)}; });
}

// Turns a handle into the scope's index in this recording. The name is looked up on first use
// only, and a refusal is kept as well, so later calls just read the array.
int GamePerformance::Resolve(ScopeHandle handle) {
  if (handle.id <= 0) return Reject();
  std::optional<int>& scope = current.handleScopes[handle.id - 1];
  if (!scope) {
    std::unique_lock lock(TheNames().gate);
    const std::string name = TheNames().handles[handle.id - 1];
    // The lock must go before FindScope, because IsHeavy takes the same mutex and would block
    // forever. The name is copied for the same reason: another thread may then extend the list.
    lock.unlock();
    scope = FindScope(name);
  }
  return *scope;
}

void GamePerformance::Observe(std::string_view name, bool events, std::int64_t value) {
  const int id = IdOf(name, current.counterIds, current.counters, MaximumCounters,
                      [&] { return CounterData{std::string(name), events}; });
  if (id < 0) return;
  // The first use of a name decides whether it counts events or values; a use of the other kind is
  // rejected.
  if (CounterData& counter = current.counters[id]; counter.events == events)
    counter.frame.Merge({1, value, value, value, double(value)});
  else
    Reject();
}

// The size of the used heap. Reading it walks the free memory, which is slow in a large heap. So the last result is
// reused until at most a tenth of the time is spent on it; otherwise the recording would mostly show this.
std::int64_t GamePerformance::HeapUsed() {
  constexpr int Share = 10;
  struct Reading {
    std::int64_t bytes = 0, goodUntil = 0;
  };
  thread_local Reading last;
  const std::int64_t now = Nanoseconds();
  // Calls within this time get the same number, so a scope that opens and closes inside it shows
  // no growth.
  if (now < last.goodUntil) return last.bytes;
  const auto heap = mallinfo2();
  const std::int64_t read = Nanoseconds();
  // A reading that took 2 ms is reused for the next 20 ms, which is 2 of every 22 ms at most.
  // Large blocks mapped on their own are in hblkhd, not in uordblks.
  last = {std::int64_t(heap.uordblks + heap.hblkhd), read + Share * (read - now)};
  return last.bytes;
}

GamePerformance::ScopeHandle GamePerformance::Handle(std::string_view name) {
  if (!ValidName(name)) return {};
  Names& names = TheNames();
  std::lock_guard lock(names.gate);
  if (auto found = names.handleIds.find(name); found != names.handleIds.end()) return {found->second};
  if (names.handles.size() == MaximumHandles) return {};
  names.handles.emplace_back(name);
  // The id is the size after the name is added, so ids start at 1 and 0 stays free for the empty
  // handle.
  return {names.handleIds[std::string(name)] = int(names.handles.size())};
}

// Whether a scope is heavy is stored when it first appears in a recording, so a name registered
// after that takes effect in the next one.
void GamePerformance::RegisterHeavy(std::string_view name) {
  if (!ValidName(name)) return;
  std::lock_guard lock(TheNames().gate);
  TheNames().heavy.emplace(name);
}

bool GamePerformance::Compiled() {
#ifdef NDEBUG
  return false;
#else
  return true;
#endif
}

bool GamePerformance::Available() { return unlocked; }
bool GamePerformance::IsRecording() { return recording; }

void GamePerformance::Unlock() {
  // The exchange lets a single caller register the reset, even if several arrive at once.
  if (unlocked.exchange(true)) return;
  AddRuntimeReset([] {
    // Comes before the data is cleared: scopes still open then see another generation and do not
    // index into the emptied vectors.
    End();
    current = {};
    owner = nullptr;
    unlocked = false;
  });
}

// A call from another thread is counted and refused, not treated as an error.
bool GamePerformance::OnMainThread() {
  if (!unlocked) return false;
  if (MainThread::IsCurrent()) return true;
  ++wrongThreadCalls;
  return false;
}

std::string GamePerformance::Status() {
  return owner ? owner->RecordingStatus() : "Профилирование не запущено";  // untranslated: for developers
}
std::string GamePerformance::OutputDirectory() { return owner ? owner->DirectoryPath() : ""; }

void GamePerformance::Start(std::string_view scenario) {
  if (OnMainThread() && owner) owner->StartRecording(scenario);
}

void GamePerformance::Stop() {
  if (OnMainThread() && owner) owner->StopRecording("manual");
}

void GamePerformance::SetScenario(std::string_view scenario) {
  if (OnMainThread() && owner) owner->ChangeScenario(scenario);
}

void GamePerformance::SetContentIdentity(std::string_view identity) {
  if (OnMainThread() && owner) owner->SetContentIdentity(identity);
}

void GamePerformance::SetOwner(PerformanceRecorder* recorder) { owner = recorder; }
PerformanceRecorder* GamePerformance::Owner() { return owner; }

void GamePerformance::Begin() {
  if (!unlocked) return;
  // Scopes still open from before no longer match and cannot add to the new recording.
  ++generation;
  ++frameNumber;
  current = {};
  // Room for the largest permitted number, so the vectors do not move their entries while frames
  // are measured.
  current.scopes.reserve(MaximumNames);
  current.counters.reserve(MaximumCounters);
  wrongThreadCalls = 0;
  // Nothing is sampled until AcceptSamples allows it.
  sampling = false;
  recording = true;
}

// Leaves the collected data in place, so it can still be read until the next Begin or the reset.
void GamePerformance::End() {
  sampling = recording = false;
  ++generation;
}

void GamePerformance::AcceptSamples(bool accept) { sampling = accept && recording; }

void GamePerformance::ResetFrame() {
  // Turns every scope that is still open into one that crosses frames.
  ++frameNumber;
  current.depth = 0;
  current.frameRootBytes = 0;
  for (ScopeData& scope : current.scopes)
    scope.frameTicks = scope.frameCalls = scope.frameMaxTicks = scope.frameBytes = scope.frameCollected = 0;
  for (CounterData& counter : current.counters) counter.frame = {};
}

// Does not clear the frame's values, so a second call before ResetFrame would count the frame
// twice.
void GamePerformance::CommitFrame() {
  for (ScopeData& scope : current.scopes) {
    scope.calls += scope.frameCalls;
    scope.totalTicks += scope.frameTicks;
    scope.maxTicks = std::max(scope.maxTicks, scope.frameMaxTicks);
  }
  for (CounterData& counter : current.counters) counter.window.Merge(counter.frame);
}

// Clears the totals but keeps names and entries, so ids and resolved handles stay valid from
// window to window.
void GamePerformance::ResetWindow() {
  for (ScopeData& scope : current.scopes) scope.calls = scope.totalTicks = scope.maxTicks = 0;
  for (CounterData& counter : current.counters) counter.window = {};
}

// A view of the live entries, not a copy: the numbers go on changing, and Begin or the reset ends
// its validity.
std::span<const GamePerformance::ScopeData> GamePerformance::Scopes() { return current.scopes; }
std::span<const GamePerformance::CounterData> GamePerformance::Counters() { return current.counters; }
std::int64_t GamePerformance::FrameRootBytes() { return current.frameRootBytes; }

GamePerformance::Losses GamePerformance::Lost() {
  // The first two belong to the recording and vanish with it; the calls from wrong threads are an
  // atomic outside it, which Begin sets to 0.
  return {current.rejectedNames, current.crossFrameScopes, wrongThreadCalls};
}

}  // namespace orvessa
