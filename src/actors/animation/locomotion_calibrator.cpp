/*
 * Works through a queue of templates and finds the ground speed of their gait clips.
 * ScheduleCalibration adds a template and starts Run if the queue was empty; Run has
 * PrepareTemplate clone each one, and MeasureClip poses the clone at 17 points of a clip, spread
 * over frames. LocomotionPlayback::Measure turns the foot and root positions into a result, kept
 * in references for ReferenceFor. An entry stays at the front of pending until its work ends, and
 * the start rule, the duplicate check and the counters rely on that.
 */
#include "actors/animation/locomotion_calibrator.h"

#include <array>

#include "actors/animation/clip_names.h"
#include "actors/prefetch/appearance_retry.h"
#include "engine/animation/clip_player.h"
#include "measure/game_performance.h"
#include "models/templates/avatar_template_resources.h"
#include "runtime/log.h"

namespace orvessa {
namespace {

constexpr int MostSlowFrames = 8, AssumedFrameRate = 30;
constexpr double SlowFramePeriods = 1.2;
constexpr std::int64_t SliceMicroseconds = 1000;

// "Rig:Bip01 L_Foot" becomes "bip01lfoot".
std::string BoneKey(std::string_view name) {
  // Without a colon rfind returns npos, and npos + 1 wraps to 0, so the whole name is kept.
  std::string key = ToLower(name.substr(name.rfind(':') + 1));
  std::erase_if(key, [](char sign) { return sign == '_' || sign == ' '; });
  return key;
}

}  // namespace

// Legs of a temporary clone that is used for measuring.
struct LocomotionCalibrator::Legs {
  explicit Legs(SceneObject& body) : body(body), player(body.FindBelow<ClipPlayer>(Include::Everything)) {
    std::vector<SceneObject*> nodes;
    body.Collect(nodes, Include::Everything);
    for (SceneObject* node : nodes) {
      const std::string key = BoneKey(node->name);
      if (key == "bip01lfoot" || key == "bip001lfoot") left = node;
      if (key == "bip01rfoot" || key == "bip001rfoot") right = node;
      if (key == "bip01" || key == "bip001") root = node;
    }
    ++alive;
  }
  Legs(const Legs&) = delete;
  ~Legs() { --alive; }
  // Asked again after each wait, because the clone's objects can disappear between frames.
  bool Whole() const { return player && left && right && root; }
  // Positions are taken relative to the body, so the place where the clone stands does not matter.
  MotionPoint PointOf(Ref<SceneObject> bone) const {
    return MotionPointFor(MovePoint(body->WorldToLocal(), bone->Position()));
  }

  Ref<SceneObject> body;
  Ref<ClipPlayer> player;
  Ref<SceneObject> left, right, root;
  static inline int alive = 0;
};

// A clip counts as measured once it has an entry in references, even one without a result. Several
// states may share a clip, hence the duplicate check.
std::vector<Ref<Clip>> LocomotionCalibrator::UnmeasuredClips(const SceneObject& body) const {
  std::vector<Ref<Clip>> clips;
  const ClipPlayer* player = body.FindBelow<ClipPlayer>(Include::Everything);
  if (!player) return clips;
  for (const ClipState* state : player->States()) {
    if (IsGaitClip(state->name) && state->clip && !references.contains(state->clip) && state->clip->Length() > 0 &&
        std::ranges::count(clips, state->clip) == 0 && std::ssize(clips) < MaximumClips)
      clips.push_back(state->clip);
  }
  return clips;
}

void LocomotionCalibrator::ScheduleCalibration(SceneObject& original) {
  const Ref<SceneObject> wanted = original;
  if (prepared.contains(wanted) || std::ranges::count(pending, wanted, &Entry::original) > 0) return;
  // Such a template is not added to prepared, so its clips are looked at again on the next call.
  if (UnmeasuredClips(original).empty()) return;
  if (PendingCount() >= QueueCapacity) return GamePerformance::Increment("Actors.CalibrationQueueFull");
  GamePerformance::Increment("Actors.CalibrationQueued");
  pending.push_back({wanted, Nanoseconds()});
  // A size of 1 means the queue was empty and no Run is active. Starting another at any other size
  // would give two tasks the same front entry.
  if (pending.size() == 1) Run().Detach();
}

void LocomotionCalibrator::Cancel() {
  // The task must stop before the queue is cleared, since Run pops the front entry when it
  // resumes. With the queue empty, the next ScheduleCalibration starts a new Run.
  StopTasks();
  if (!pending.empty()) GamePerformance::Increment("Actors.CalibrationCancelled", PendingCount());
  pending.clear();
}

Task<> LocomotionCalibrator::Run() {
  // The entry is popped after its work, not before, so a template that is being measured cannot be
  // queued a second time.
  for (; !pending.empty(); pending.pop_front()) {
    co_await NextFrame();
    const Entry entry = pending.front();
    const std::int64_t started = Nanoseconds();
    GamePerformance::Counter("Actors.CalibrationQueueWaitUs", PerformanceWallUs(entry.queued));
    try {
      // The template may have been destroyed while it was queued; it then counts as cancelled.
      if (entry.original) co_await PrepareTemplate(entry.original);
      GamePerformance::Increment(entry.original ? "Actors.CalibrationJobsCompleted" : "Actors.CalibrationCancelled");
      GamePerformance::Counter("Actors.CalibrationWallUs", PerformanceWallUs(started));
      // Not reached after a failure, so a failed template can be queued again. The failure is
      // logged and the loop goes on with the next entry.
      prepared.insert(entry.original);
    } catch (const std::exception& error) {
      GamePerformance::Increment("Actors.CalibrationFailed");
      LogWarning("OVGait calibration deferred failure · ", error.what());
    }
  }
  // Drops entries whose template or clip no longer exists, once the queue has run empty.
  std::erase_if(prepared, [](Ref<SceneObject> original) { return !original; });
  std::erase_if(references, [](const auto& reference) { return !reference.first; });
}

// Uses a temporary clone: the template must keep its pose, because avatars are cloned from it meanwhile.
Task<> LocomotionCalibrator::PrepareTemplate(Ref<SceneObject> original) {
  const Owned<SceneObject> scratch(AvatarTemplateResources::Clone(original));
  scratch->SetActive(false);
  GamePerformance::Increment("Actors.CalibrationScratchCreated");
  // Declared after scratch and therefore destroyed before it, also when the task ends early.
  const Legs legs(*scratch);
  GamePerformance::Increment(legs.Whole() ? "Actors.CalibrationTemplatesPrepared"
                                          : "Actors.CalibrationUnsupportedTemplates");
  if (!legs.Whole()) co_return;
  for (const Ref<Clip>& clip : UnmeasuredClips(*scratch)) {
    if (original) co_await MeasureClip(&legs, clip);
  }
}

// The raw pointer is good because PrepareTemplate owns the legs and awaits this task.
Task<> LocomotionCalibrator::MeasureClip(const Legs* legs, Ref<Clip> clip) {
  std::array<MotionPoint, Samples> left, right, root;
  // The index advances in the inner loop, and the outer loop waits for the next calm frame.
  for (int i = 0; i < Samples;) {
    co_await CalmFrame();
    if (!clip || !legs->Whole()) co_return;
    const auto scope = GamePerformance::Measure("Actors.LocomotionCalibrationSample");
    const std::int64_t started = Nanoseconds();
    // Takes at least one sample, then stops at an even index or after 1000 microseconds. With two
    // per frame, 17 samples need at least 9 rounds.
    do {
      // 17 samples span 16 intervals, so both ends of the clip are included: in a clip of 2
      // seconds sample 8 lies at 1 second and sample 16 at 2.
      ClipPlayer::Sample(*clip, clip->Length() * float(i) / (Samples - 1), legs->player->Owner());
      left[i] = legs->PointOf(legs->left);
      right[i] = legs->PointOf(legs->right);
      root[i] = legs->PointOf(legs->root);
    } while (++i < Samples && i % SamplesPerFrame != 0 && PerformanceWallUs(started) < SliceMicroseconds);
  }
  const auto scope = GamePerformance::Measure("Actors.LocomotionCalibrationSolve");
  // Stored even when there is no result, which keeps UnmeasuredClips from offering the clip again.
  const auto& measured = references[clip] = LocomotionPlayback::Measure(left, right, root, clip->Length());
  GamePerformance::Increment("Actors.LocomotionClipsCalibrated");
  GamePerformance::Increment(measured ? "Actors.LocomotionClipsWithReference"
                                      : "Actors.LocomotionClipsWithoutReference");
}

Task<> LocomotionCalibrator::CalmFrame() {
  // At a target of 60 frames a second, a frame is slow above 1.2 / 60 = 0.02 seconds; without a
  // target, above 0.04.
  const double slow = SlowFramePeriods / (engine.targetFrameRate > 0 ? engine.targetFrameRate : AssumedFrameRate);
  co_await NextFrame();
  // Gives up waiting after 8 more frames, so that measuring still advances when every frame is
  // slow.
  for (int waited = 0; waited < MostSlowFrames && engine.frame.delta > slow; ++waited) co_await NextFrame();
}

const LocomotionCalibration* LocomotionCalibrator::ReferenceFor(Ref<Clip> clip) const {
  const auto found = references.find(clip);
  // The pointer leads into the map. Later insertions leave it valid, but Run erases the entry
  // after the clip is gone.
  return found != references.end() && found->second ? &*found->second : nullptr;
}

void LocomotionCalibrator::SampleCalibrationDiagnostics() const {
  // The front entry is the one in work; max keeps an empty queue at 0 instead of -1.
  GamePerformance::Counter("Actors.CalibrationQueuedTemplates", std::max(0, PendingCount() - 1));
  GamePerformance::Counter("Actors.CalibrationActive", !pending.empty());
  GamePerformance::Counter("Actors.CalibrationScratchActive", Legs::alive);
}

}  // namespace orvessa
