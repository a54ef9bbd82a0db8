// Measures the cost of effects for the main thread per frame, with the upload of their vertices but without drawing.
#include <benchmark/benchmark.h>

#include "effects/emitters/world_emitters.h"
#include "effects/markers/source_cubic_visual.h"
#include "engine/render/camera.h"
#include "support/effects/effect_stage.h"
#include "support/engine/own_allocations.h"

namespace orvessa {
namespace {

// Simulated time per frame. The stage clock advances by this much however long the frame really
// took.
constexpr double FrameSeconds = 1.0 / 60;

// Particles that move, slow down, spin, grow, change colour and fade. All of them are always alive.
EffectData::Emitter Sparks(int count) {
  EffectData::Emitter record = Billboards(count);
  record.location = record.velocity = record.spinRate = {{-30, 30}, {-30, 30}, {-30, 30}};
  record.loss = Exactly(Vec3(2));
  record.spin = record.useSize = record.useColor = record.fadeIn = record.fadeOut = true;
  record.fadeInEnd = 0.2f;
  record.scale = {{{0, 0.5f}, {0.3f, 1}, {1, 0}}};
  record.color = {{{0, {1, 1, 1, 1}}, {1, {1, 0, 0, 1}}}};
  return record;
}

// Sets up an offscreen engine, a camera and an effect stage, and runs a benchmark's frame function
// against the stage clock. Components must be loaded before Measure, which times whatever that
// function does.
struct Theatre {
  Theatre() {
    eye->SetPosition({0, 1, -8});
    stage.camera = &eye->Add<Camera>();
    stage.Hold(WhitePath);
  }
  // Stores a component made of equal emitters under the name and loads it: 3 emitters of 8 give 24
  // particles for each effect that shows it.
  Snapshot<EffectData::Component> Component(std::string_view name, int emitters, int each) {
    return stage.Load(stage.PutComponent(name, std::vector(emitters, Sparks(each))));
  }
  // `frame` gives the number of particles.
  void Measure(benchmark::State& state, const std::function<int()>& frame) {
    // 120 frames are two simulated seconds. They let the particles spread over their ages and keep
    // first-time work out of the figures.
    for (int i = 0; i < 120; ++i, stage.now += FrameSeconds) frame();
    std::int64_t particles = 0, allocated = 0;
    for (auto _ : state) {
      // Created anew for each frame and read right after it, so the count covers the frame and not
      // the warm-up.
      const OwnAllocations allocations;
      stage.now += FrameSeconds;
      particles += frame();
      allocated += allocations.Count();
    }
    // kAvgIterations divides the sum by the number of iterations, which gives particles per frame.
    state.counters["particles"] = benchmark::Counter(double(particles), benchmark::Counter::kAvgIterations);
    state.counters["allocations"] = benchmark::Counter(double(allocated), benchmark::Counter::kAvgIterations);
  }

  // Declared first, so it exists before the camera object and the stage are made and is destroyed
  // after them.
  Engine engine{{.graphics = Graphics::Offscreen}};
  const Owned<SceneObject> eye{SceneObject::Create("eye")};
  EffectStage stage;
};

// Uses every available emitter and particle of skills, markers, weapons and the world: 176 and 2,816.
void AllBudgetsFull(benchmark::State& state) {
  constexpr std::pair<int, int> Budgets[] = {
      {EffectLayers::MaximumEmitters, EffectLayers::MaximumParticles},
      {MarkerStock::MaximumEmitters, MarkerStock::MaximumParticles},
      {WeaponEnchantEffects::MaximumEmitters, WeaponEnchantEffects::MaximumParticles},
      {WorldEmitters::MaximumEmitters, WorldEmitters::MaximumParticles}};
  Theatre theatre;
  // A list does not move its entries as it grows, so each pool and its Held stay where Take used
  // them.
  std::list<std::pair<EmitterPool, EmitterPool::Held>> pools;
  for (const auto& [emitters, particles] : Budgets) {
    // Rounds up so that the emitters together reach the whole particle budget. For example, 100
    // particles over 24 emitters give 5 each; rounding down would give 4, or 96 in all.
    const auto component = theatre.Component(Concat(emitters), emitters, (particles + emitters - 1) / emitters);
    auto& [pool, held] = pools.emplace_back(
        EmitterPool(*theatre.stage.assets, {emitters, particles, 4 * particles}, particles), EmitterPool::Held());
    // Each emitter of the component is taken once. The third argument is index + 1, so it differs
    // for each emitter and is never 0.
    for (int index = 0; index < emitters; ++index) pool.Take(component, index, index + 1, held);
  }
  theatre.Measure(state, [&] {
    // The same age serves every pool. It also swings the anchor between -1 and 1 on x, so the
    // effects move in each frame.
    const auto age = float(theatre.stage.now - 100);
    int shown = 0;
    for (const auto& [pool, held] : pools)
      shown += pool.Sample(
          held, {.age = age, .looping = true, .anchor = {std::sin(age), 0, 0}, .camera = theatre.stage.camera});
    return shown;
  });
}
BENCHMARK(AllBudgetsFull)->Unit(benchmark::kMicrosecond);

// With argument 0 the casters keep charging; with 1 each launches a bolt and starts again every 100 frames.
void FiftyCasters(benchmark::State& state) {
  constexpr int Casters = 50, Skill = 1, Period = 100, LaunchFrame = 66;
  Theatre theatre;
  EffectStage& stage = theatre.stage;
  theatre.Component("sparks", 3, 8);
  const std::string sparks = ComponentAt("sparks");
  // All three phases use the same component: the first attached to the caster, the second as the
  // projectile, the third at the target.
  stage.AddSkill(Skill,
                 {{.phase = 0, .attach = 2, .component = sparks, .scale = 1},
                  {.phase = 1, .component = sparks, .projectile = true, .scale = 1},
                  {.phase = 2, .component = sparks, .target = true, .scale = 1}},
                 0.4f);
  stage.UseLibrary();
  const bool launching = state.range(0);
  for (int id = 1; id <= Casters; ++id) {
    // Rows of ten, 60 apart: actor 23 stands at -120, 120. Ids start at 1, so the first row holds
    // nine actors.
    stage.AddActor(id, {id % 10 * 60 - 300, id / 10 * 60, 0});
    stage.Show(id);
  }
  CombatVisualPool pool(*stage.assets, 24, true);
  // Counts on through the warm-up, which at 120 frames is longer than one period. So every caster
  // has cast at least once before measuring begins.
  int frame = 0;
  theatre.Measure(state, [&] {
    for (int id = 1; id <= Casters; ++id) {
      // The offset of 2 * id spreads the 50 casters over the 100 frames, so one starts on every
      // second frame instead of all at once. Caster 50 starts at frame 0, caster 1 at frame 98.
      // Each aims at the next id, and 50 aims at 1.
      const int step = (frame + 2 * id) % Period, target = id % Casters + 1;
      ActorCombatPresentation& visuals = stage.world.Find(id)->CombatVisuals();
      // Without launching, everyone casts once at frame 0, inside the warm-up, with a far larger
      // fifth value than the 1500 of a repeated cast.
      if (launching ? step == 0 : frame == 0)
        visuals.Cast({id, target, Skill, 1, launching ? 1500 : 3'600'000, -1, 0, {}, {}}, stage.now);
      // Step 66 comes 1.1 simulated seconds after the caster's own start at step 0.
      if (launching && step == LaunchFrame) stage.Launch(id, target, Skill);
    }
    ++frame;
    // Runs after all casts and launches, so they count towards this same frame.
    pool.Step(stage.Frame(), stage.presentation);
    return pool.SourceEffects().layers.VisibleParticles();
  });
}
BENCHMARK(FiftyCasters)->Arg(0)->Arg(1)->Unit(benchmark::kMicrosecond);

}  // namespace
}  // namespace orvessa
