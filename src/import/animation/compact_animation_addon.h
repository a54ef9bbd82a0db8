#pragma once

#include <set>

#include "engine/gltf/add_on.h"
#include "import/animation/animation_curve_cache.h"
#include "runtime/collections.h"
#include "runtime/flow.h"

namespace engine {
class ClipState;
}

namespace orvessa {

// Receives the animation samples of one import, reduces them on a worker and writes them to the curve cache. The
// import's clips stay empty until Fill is called with PendingCurves. Static state is process-wide. Main thread.
class CompactAnimationAddon final : public gltf::AddOn {
 public:
  using Curves = Snapshot<AnimationCurveCache::Data>;

  static constexpr double FillSecondsPerFrame = 0.004, FillHiddenSecondsPerFrame = 0.03;
  static constexpr double DeferredSecondsPerFrame = 0.006;

  explicit CompactAnimationAddon(std::optional<FilePath> cachePath) : cachePath(std::move(cachePath)) {}
  ~CompactAnimationAddon() override { StopTasks(); }

  std::unique_ptr<gltf::AnimationSink> CreateSink(gltf::Import& import, int clips) override;
  // Returns an empty task for a file without animations.
  const Task<Curves>& PendingCurves() const { return plan; }
  void ReleasePlan() { plan = {}; }

  // An empty, looping clip for each name.
  static std::vector<Owned<Clip>> CreateClips(const AnimationCurveCache::Data& data);
  // Fills the clips in slices, within a budget that all fills of a frame share.
  static Task<> Fill(std::vector<Ref<Clip>> clips, Curves data, CancelToken token, std::string label);
  // With the flag lazyClips, rarely used clips get their curves when they are first played or sampled. This function
  // fills such a clip at once.
  static void EnsureFilled(Ref<Clip> clip);

  // While on, the curves of all but idle clips are queued, and applied a few in each frame.
  static void SetDeferNonIdle(bool defer);
  // Sets the owner of the curves that are queued by imports started in this scope.
  [[nodiscard]] static FlowLocal<std::string>::Scope UseImportOwner(std::string owner);
  // Ends the deferring and applies all queued curves, except those of owners for which `discard` returns true. Returns
  // these owners.
  static std::set<std::string> Flush(const std::function<bool(const std::string& owner)>& discard = {});

 private:
  class Processor;

  const std::optional<FilePath> cachePath;
  bool used = false;
  Task<Curves> plan;
};

}  // namespace orvessa
