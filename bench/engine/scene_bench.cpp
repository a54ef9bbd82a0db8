// Measures the cost of a frame before anything is drawn.
#include <benchmark/benchmark.h>

#include <array>
#include <cmath>

#include "engine/animation/clip_player.h"
#include "engine/engine.h"
#include "engine/scene/scene.h"
#include "runtime/text_numbers.h"
#include "support/allocations.h"

namespace engine {
namespace {

constexpr int Objects = 10'000, MovingObjects = 2'000, Bodies = 100;
// Six limbs of ten bones make the sixty bones of a skeleton.
constexpr int Limbs = 6, BonesPerLimb = 10, KeysPerCurve = 31;

// Adds to its own position in each frame, so its transform never stays the same from one frame to
// the next.
class Wanderer final : public Component {
 public:
  void OnUpdate() override {
    const auto time = float(Engine::Current().frame.time);
    Owner().SetLocal({Owner().LocalPosition() + Vec3(0.01f), TurnAbout({0, 1, 0}, time * 20)});
  }
};

/// Asks for every matrix, as culling and skinning do.
class Onlooker final : public Component {
 public:
  // Collects once, so objects created later are missed and none of the collected ones may be
  // destroyed while this runs. Inactive templates are left out.
  void OnStart() override { Engine::Current().scene.Collect(objects, Include::ActiveOnly); }
  // Runs in the late updates, so the time for these matrices counts under that step.
  void OnLateUpdate() override {
    for (const SceneObject* object : objects) benchmark::DoNotOptimize(&object->LocalToWorld());
  }

 private:
  std::vector<SceneObject*> objects;
};

void AddCrowd() {
  for (int i = 0; i < Objects; ++i) {
    SceneObject& object = SceneObject::Create("object");
    // 10,000 / 2,000 is 5, so objects 0, 5, 10 and so on move. The division must come out whole to
    // give exactly 2,000.
    if (i % (Objects / MovingObjects) == 0) object.Add<Wanderer>();
  }
}

void AddCurves(Clip& clip, const std::string& path) {
  // Goes through the enum by number, from 0 to RotationW, so the position and rotation properties
  // must stay in one unbroken run there.
  for (int property = 0; property <= int(ClipProperty::RotationW); ++property) {
    std::vector<ClipKey> keys;
    // 31 keys at steps of 1/30 cover times 0 to 1. Adding the property to the angle gives each
    // curve its own shape.
    for (int i = 0; i < KeysPerCurve; ++i) keys.push_back({i / 30.f, std::sin(float(i + property)), 0.1f, 0.1f});
    clip.SetCurve(path, ClipProperty(property), keys);
  }
}

/// An inactive template whose two clips move the position and rotation of every bone.
SceneObject& MakeBody(std::array<Owned<Clip>, 2>& clips) {
  SceneObject& body = SceneObject::Create("body");
  body.SetActive(false);
  // The clips go into the caller's array, which owns them; the caller keeps it alive while the
  // bodies play.
  clips = {Clip::Create("walk"), Clip::Create("run")};
  for (int limb = 0; limb < Limbs; ++limb) {
    // Every limb starts again at the body, and each bone then becomes the parent of the next,
    // which makes six chains ten deep.
    SceneObject* bone = &body;
    std::string path;
    for (int i = 0; i < BonesPerLimb; ++i) {
      bone = &SceneObject::Create(Concat("bone", limb, "_", i), bone);
      // The path grows with the chain and has no leading slash: "bone0_0", then "bone0_0/bone0_1".
      path += (i ? "/" : "") + bone->name;
      for (const Owned<Clip>& clip : clips) AddCurves(*clip, path);
    }
  }
  auto& player = body.Add<ClipPlayer>();
  for (const Owned<Clip>& clip : clips) player.Add(*clip, clip->name);
  return body;
}

// Expects a finished scene, because the onlooker collects the objects when it starts. The three
// frames before the loop get that start and other first-time work out of the way.
void RunFrames(benchmark::State& state, Engine& engine) {
  SceneObject::Create("onlooker").Add<Onlooker>();
  for (int i = 0; i < 3; ++i) engine.Step(0.02);
  // Indexed by the number of the frame step. All steps are summed, but only the three that matter
  // here are reported.
  std::array<double, FrameStepCount> milliseconds{};
  std::int64_t allocated = 0;
  for (auto _ : state) {
    const support::Allocations allocations;
    engine.Step(0.02);
    allocated += allocations.Count();
    for (int i = 0; i < FrameStepCount; ++i) milliseconds[i] += engine.timings.Milliseconds(FrameStep(i));
  }
  for (const FrameStep step : {FrameStep::Updates, FrameStep::Clips, FrameStep::LateUpdates}) {
    state.counters[Concat(StepName(step), " ms")] = {milliseconds[int(step)], benchmark::Counter::kAvgIterations};
  }
  state.counters["allocations"] = {double(allocated), benchmark::Counter::kAvgIterations};
}

void TenThousandObjectsOfWhichTwoThousandMove(benchmark::State& state) {
  Engine engine({.graphics = Graphics::None});
  AddCrowd();
  RunFrames(state, engine);
}
BENCHMARK(TenThousandObjectsOfWhichTwoThousandMove)->Unit(benchmark::kMillisecond);

void HundredSkeletonsOfSixtyBones(benchmark::State& state) {
  Engine engine({.graphics = Graphics::None});
  std::array<Owned<Clip>, 2> clips;
  const SceneObject& model = MakeBody(clips);
  for (int i = 0; i < Bodies; ++i) {
    SceneObject& body = model.Clone();
    body.SetActive(true);
    const std::vector<ClipState*> states = body.Find<ClipPlayer>()->States();
    // The argument says how many clips play at once and must not exceed the two that MakeBody
    // adds. With 2, both play at full weight and have to be blended.
    for (ClipState* playing : std::span(states).first(std::size_t(state.range()))) {
      playing->enabled = true;
      playing->weight = 1;
      // Spreads the bodies over the clip: body 25 of 100 starts at 0.25.
      playing->time = float(i) / Bodies;
    }
  }
  RunFrames(state, engine);
}
BENCHMARK(HundredSkeletonsOfSixtyBones)->ArgName("clips")->Arg(1)->Arg(2)->Unit(benchmark::kMillisecond);

void CloneAndDestroyASkeleton(benchmark::State& state) {
  Engine engine({.graphics = Graphics::None});
  std::array<Owned<Clip>, 2> clips;
  const SceneObject& model = MakeBody(clips);
  for (auto _ : state) {
    // The clone is never activated, so no clip plays on it. The frame after Destroy is timed too,
    // as part of the cost of removing a body.
    Destroy(model.Clone());
    engine.Step(0.02);
  }
}
BENCHMARK(CloneAndDestroyASkeleton)->Unit(benchmark::kMicrosecond);

}  // namespace
}  // namespace engine
