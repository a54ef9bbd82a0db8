/*
 * Takes retired scene trees apart in time slices, from the last child backwards, so that one frame
 * does not pay for a whole tree. Retire queues a root; the Pump calls Step while the queue is not
 * empty; Step works on the front entry through Advance, then destroys the bare root and calls its
 * callback. With slicing switched off, the queue is flushed and new roots are finished at once.
 */
#include "world/streaming/world_teardown.h"

#include <algorithm>
#include <limits>

#include "import/pacing/world_import_budget.h"
#include "measure/game_performance.h"
#include "measure/perf_flags.h"
#include "runtime/log.h"

namespace orvessa {
namespace {

constexpr std::size_t BacklogEntries = 3;

void Finish(const WorldTeardown::Retirement& retirement) {
  Destroy(retirement.root);
  if (retirement.done) LogFailure("[OVWorld] Releasing what was retired", retirement.done);
}

}  // namespace

class WorldTeardown::Pump final : public Component {
 public:
  explicit Pump(WorldTeardown& teardown) : teardown(teardown) {}
  void OnLateUpdate() override {
    if (teardown.Pending() > 0) teardown.Step(Nanoseconds() + std::int64_t(teardown.BudgetMilliseconds() * 1e6));
  }

 private:
  WorldTeardown& teardown;
};

WorldTeardown::WorldTeardown() : pump(SceneObject::Create("WorldTeardown")) {
  pump->Add<Pump>(*this);
  flagWatch = PerfFlags::Changed().Subscribe([this](std::string_view) {
    if (!PerfFlags::slicedTeardown) Flush();
  });
}

WorldTeardown::~WorldTeardown() { Flush(); }

void WorldTeardown::Retire(Retirement retirement) {
  const Ref<SceneObject> root = retirement.root;
  // Without the pump the scene is ending, and no frame will follow.
  if (!root || !pump || !PerfFlags::slicedTeardown) return Finish(retirement);

  const auto known = std::ranges::find(queue, root, [](const Entry& entry) { return entry.retirement.root; });
  if (known != queue.end()) {
    // A root that is retired again keeps its one entry, and both callbacks run, the earlier one
    // first.
    known->retirement.done = [first = std::move(known->retirement.done), second = std::move(retirement.done)] {
      if (first) first();
      if (second) second();
    };
    return;
  }
  if (retirement.hideNow) root->SetActive(false);
  queue.push_back({std::move(retirement), {root}});
  GamePerformance::Counter("World.TeardownPending", Pending());
}

// A loading burst outweighs the queue length. Otherwise two waiting entries get 1.5 ms a frame,
// and three or more get 4 ms.
double WorldTeardown::BudgetMilliseconds() const {
  if (LoadingSituation::Now().loadingBurst) return LoadingMilliseconds;
  return queue.size() < BacklogEntries ? GameplayMilliseconds : BacklogMilliseconds;
}

void WorldTeardown::Step(std::int64_t deadline) {
  const auto scope = GamePerformance::Measure("World.Teardown");
  while (!queue.empty() && Nanoseconds() < deadline) {
    // Starts as true so that an entry whose Advance fails is dropped and its root destroyed,
    // instead of blocking the front of the queue.
    bool finished = true;
    LogFailure("[OVWorld] Taking a retired object apart", [&] { finished = Advance(queue.front(), deadline); });
    if (!finished) break;
    // Taken off the queue before Finish, because the callback may call Retire and change the
    // queue.
    const Retirement retirement = std::move(queue.front().retirement);
    queue.pop_front();
    Finish(retirement);
  }
  GamePerformance::Counter("World.TeardownPending", Pending());
}

// Returns true when only the bare root is left.
bool WorldTeardown::Advance(Entry& entry, std::int64_t deadline) {
  while (Nanoseconds() < deadline) {
    SceneObject* top = entry.path.back().Get();
    if (top && top->ChildCount() > 0) {
      SceneObject& last = *top->Children().back();
      // With 20 children, the object goes onto the path and loses them one by one in the next
      // rounds; with 12 or fewer it is destroyed whole. The path survives between slices, so the
      // next one resumes at the same depth.
      if (last.ChildCount() > SplitChildren) {
        last.SetActive(false);  // a half-destroyed object must not be visible
        entry.path.push_back(last);
        continue;
      }
      Destroy(last);
    } else if (entry.path.size() > 1) {
      entry.path.pop_back();
      Destroy(top);
    } else {
      return !top || !entry.retirement.releaseSome || entry.retirement.releaseSome(deadline);
    }
    GamePerformance::Increment("World.TeardownObjects");
  }
  return false;
}

void WorldTeardown::Flush() {
  while (!queue.empty()) Step(std::numeric_limits<std::int64_t>::max());
}

}  // namespace orvessa
