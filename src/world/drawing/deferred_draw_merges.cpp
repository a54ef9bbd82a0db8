// The queue of merges that wait for a quiet frame.
#include "engine/engine.h"
#include "engine/gltf/defer_agent.h"
#include "engine/render/camera.h"
#include "engine/scene/scene.h"
#include "measure/game_performance.h"
#include "measure/perf_flags.h"
#include "runtime/format.h"
#include "runtime/log.h"
#include "runtime/process_wide.h"
#include "world/drawing/world_chunk_draw_merge.h"
#include "world/drawing/world_detail_culling.h"

namespace orvessa {
namespace {

constexpr double SliceSeconds = 0.002;
// Added to the far plane, because distances are taken to a root's position and its contents may
// reach closer.
constexpr float BeyondSight = 64;

// One instance serves the whole process, and at most one merge runs at a time.
struct MergeQueue {
  struct Waiting {
    Ref<SceneObject> root;
    bool pack;
  };
  // Totals for the log, from the first deferred merge until the queue is empty again.
  struct Batch {
    double began;
    int roots = 0, draws = 0, primitives = 0;
  };

  std::vector<Waiting> waiting;
  bool running = false;
  std::optional<Batch> batch;
  // Time budget shared by all merges, since one often begins in the frame in which the last has ended.
  std::shared_ptr<gltf::DeferAgent> slice;
};

MergeQueue& Queue() { return ProcessWide<MergeQueue>(); }

// The root is held by value because it must outlast the suspension, during which the object itself
// may be destroyed.
Task<> RunDeferred(Ref<SceneObject> root) {
  Queue().running = true;
  if (!Queue().slice) Queue().slice = std::make_shared<gltf::FrameBudgetAgent>(SliceSeconds);
  // Runs on failure too; otherwise running would stay set and PumpDeferred would never start
  // another merge.
  const AtExit ended([] { Queue().running = false; });
  try {
    const auto merged = co_await WorldChunkDrawMerge::Apply(root, Queue().slice);
    if (std::optional<MergeQueue::Batch>& batch = Queue().batch) {
      ++batch->roots;
      batch->draws += merged.draws;
      batch->primitives += merged.primitives;
    }
    if (root) WorldDetailCulling::Apply(*root);
  } catch (const std::exception& error) {
    // A failure after the root is gone needs no warning. A failed root is not queued again.
    if (root) LogWarning("OVDrawMerge deferred · ", ErrorName(error), " · ", error.what());
  }
}

void CloseBatch() {
  // Taking the batch out means that further pumps of an empty queue log nothing.
  const std::optional<MergeQueue::Batch> batch = std::exchange(Queue().batch, {});
  if (!batch) return;
  LogInfo("OVDrawMerge deferred queue drained roots=", batch->roots, " draws=", batch->draws,
          " primitives=", batch->primitives,
          Format(Culture::Invariant(), " seconds={0:F1}", Clock::System().Now() - batch->began));
}

}  // namespace

void WorldChunkDrawMerge::Defer(Ref<SceneObject> root, bool pack) {
  if (!root) return;
  MergeQueue& queue = Queue();
  queue.waiting.push_back({root, pack});
  // The clock starts with the first root and is not restarted by later ones.
  if (!queue.batch) queue.batch = {Clock::System().Now()};
  GamePerformance::Counter("World.DrawMergeDeferred", std::ssize(queue.waiting));
}

// Includes the merge in progress: three waiting and one running give 4.
int WorldChunkDrawMerge::DeferredCount() { return int(Queue().waiting.size()) + Queue().running; }

// Returns true while a merge runs or when one has just been started, false when none could start.
bool WorldChunkDrawMerge::PumpDeferred(bool holes) {
  if (Queue().running) return true;
  std::vector<MergeQueue::Waiting>& waiting = Queue().waiting;
  // Must come before the search, which dereferences each root.
  std::erase_if(waiting, [](const MergeQueue::Waiting& entry) { return !entry.root; });
  if (waiting.empty()) CloseBatch();

  const Camera* camera = Engine::Current().scene.mainCamera.Get();
  // Without a camera, distances count from the origin and the limit on sight below does not apply.
  const Vec3 eye = camera ? camera->Owner().Position() : Vec3(0);
  auto nearest = waiting.end();
  float least = INFINITY;
  for (auto entry = waiting.begin(); entry != waiting.end(); ++entry) {
    const float distance = glm::distance(entry->root->Position(), eye);
    // The negated comparison also passes over a distance that is not a number.
    if ((holes && PerfFlags::mergeLater && !entry->pack) || !(distance < least)) continue;
    least = distance;
    nearest = entry;
  }
  if (nearest == waiting.end()) return false;
  // If the nearest candidate is too far, so are the others. With a far plane of 500, it waits
  // beyond 564.
  if (PerfFlags::mergeInView && camera && least > camera->farPlane + BeyondSight) {
    GamePerformance::Counter("World.DrawMergeWaitingFar", std::ssize(waiting));
    return false;
  }

  // Copied first, since erasing invalidates the iterator.
  const Ref<SceneObject> root = nearest->root;
  waiting.erase(nearest);
  GamePerformance::Counter("World.DrawMergeDeferred", std::ssize(waiting));
  RunDeferred(root).Detach();
  return true;
}

}  // namespace orvessa
