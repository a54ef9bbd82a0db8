#pragma once

#include <deque>
#include <set>
#include <unordered_map>

#include "actors/animation/locomotion_playback.h"
#include "engine/animation/clip.h"
#include "engine/engine.h"
#include "engine/scene/scene_object.h"

namespace orvessa {

// Measures the speed of the walk and run clips of templates, one template at a time and a little in each frame. Clones
// share their template's clips, so one measurement is enough for all.
class LocomotionCalibrator final : public MainTasks {
 public:
  static constexpr int QueueCapacity = 128, MaximumClips = 32;
  static constexpr int Samples = 17, SamplesPerFrame = 2;

  explicit LocomotionCalibrator(const Engine& engine) : engine(engine) {}
  ~LocomotionCalibrator() { StopTasks(); }

  // Does nothing when the template is already measured or queued, or when the queue is full: the next spawn will ask
  // again.
  void ScheduleCalibration(SceneObject& original);
  // Stops measuring; finished measurements stay.
  void Cancel();

  // Returns null until the clip is measured, and for a clip without a recognizable stride.
  const LocomotionCalibration* ReferenceFor(Ref<Clip> clip) const;
  int PendingCount() const { return int(pending.size()); }  // with the one that is being measured
  void SampleCalibrationDiagnostics() const;

 private:
  struct Entry {
    Ref<SceneObject> original;
    std::int64_t queued;
  };
  struct Legs;

  std::vector<Ref<Clip>> UnmeasuredClips(const SceneObject& body) const;
  Task<> Run();
  Task<> PrepareTemplate(Ref<SceneObject> original);
  Task<> MeasureClip(const Legs* legs, Ref<Clip> clip);
  Task<> CalmFrame();

  const Engine& engine;
  std::deque<Entry> pending;
  std::set<Ref<SceneObject>> prepared;
  std::unordered_map<Ref<Clip>, std::optional<LocomotionCalibration>> references;
};

}  // namespace orvessa
