// Measures the cost of drawing a frame. A software renderer processes vertices on the main thread, within "Drawing",
// and fills pixels while the main thread waits, within "Showing".
#include <benchmark/benchmark.h>

#include <map>

#include "engine/animation/clip_player.h"
#include "engine/engine.h"
#include "engine/render/detail_group.h"
#include "engine/render/drawing.h"
#include "engine/render/renderer.h"
#include "engine/render/still_group.h"
#include "engine/resources.h"
#include "engine/scene/scene_object.h"
#include "runtime/text_numbers.h"
#include "support/allocations.h"

namespace engine {
namespace {

// Draws and MovingObjects are equal on purpose: the first 2,000 objects are both the ones in sight
// and the ones that move.
constexpr int Objects = 10'000, MovingObjects = 2'000, Bodies = 100, Bones = 60, Draws = 2'000, Materials = 200;

// Takes its angle from the frame time, so its rotation changes in each frame and its matrix cannot
// be reused.
class Spinner final : public Component {
 public:
  void OnUpdate() override { Owner().SetLocalRotation(TurnAbout({0, 1, 0}, float(Engine::Current().frame.time) * 20)); }
};

// An engine with a camera, a sun and 200 materials. A benchmark fills it with the Add methods, in
// any combination, and then calls Measure, which steps the engine and reports averages per frame.
class Town {
 public:
  Town() {
    SceneObject& eye = SceneObject::Create("camera");
    eye.SetLocal({{0, 45, -50}, Turn({45, 0, 0})});
    eye.Add<Camera>();
    Surroundings& around = engine.drawing.surroundings;
    around.sun.rotation = Turn({28, 150, 0});
    around.probe[0] = Vec3(0.3f);
    for (int i = 0; i < Materials; ++i) {
      materials.push_back(Material::Create(*engine.resources.ShaderAt("Engine/Lit"), "paint"));
      // The materials share one shader and differ in hue alone: material 50 of 200 gets hue 0.25.
      materials.back()->values.Set(PropertyId("_BaseColor"), FromHsv(float(i) / Materials, 0.5f, 0.8f));
    }
  }

  // All have a renderer. Those in sight are the ones that move; the others lie behind the camera.
  void AddObjects() {
    for (int i = 0; i < Objects; ++i) {
      SceneObject& object = SceneObject::Create("object");
      // Rows of 50, with whole-number division. The first 2,000 lie at z from -20 to 19, before
      // the camera at -50; the rest lie at -460 to -301, behind it.
      object.SetPosition({i % 50 - 25, 0, i / 50 - (i < Draws ? 20 : 500)});
      if (i < MovingObjects) object.Add<Spinner>();
      auto& renderer = object.Add<MeshRenderer>();
      renderer.mesh = cube;
      // Neighbours differ in material, and each of the 200 materials appears on 10 of the 2,000
      // objects in sight.
      renderer.materials = {materials[i % Materials]};
    }
  }

  // Out of sight, in cells of 200: trees with two levels of detail, and plain things.
  void AddWideLand(bool still) {
    // 46,000 objects make 230 cells. The trees fill exactly the first 65, so no cell mixes trees
    // and things.
    constexpr int Trees = 13'000, Things = 33'000, InCell = 200;
    SceneObject* cell = nullptr;
    for (int i = 0; i < Trees + Things; ++i) {
      // The first object of each 200 opens a new cell, which becomes the parent of that object and
      // the next 199.
      if (i % InCell == 0) cell = &SceneObject::Create("cell");
      if (i % InCell == 0 && still) cell->Add<StillGroup>();
      SceneObject& object = SceneObject::Create("thing", cell);
      // The cells lie one behind another at z from -100 to -329, all behind the camera.
      object.SetPosition({i % InCell, 0, -100 - i / InCell});
      // Adds one more renderer to the same object on each call. A tree calls it twice, once for
      // each level of detail, so the land has 59,000 renderers in all.
      const auto show = [&] {
        auto& renderer = object.Add<MeshRenderer>();
        renderer.mesh = cube;
        renderer.materials = {materials[0]};
        return Ref<Renderer>(renderer);
      };
      const Ref<Renderer> whole = show();
      if (i < Trees) object.Add<DetailGroup>().levels = {{0.18f, {whole}}, {0.004f, {show()}}};
    }
  }

  void AddBodies() {
    // The template stays inactive, so only its clones are drawn: 100 bodies and not 101.
    const SceneObject& model = MakeBody();
    for (int i = 0; i < Bodies; ++i) {
      SceneObject& body = model.Clone();
      // A grid of ten by ten, 4 m apart: body 37 stands at x 8, z -8.
      body.SetPosition({i % 10 * 4 - 20, 2, i / 10 * 4 - 20});
      body.SetActive(true);
      body.Find<ClipPlayer>()->Play("sway");
    }
  }

  void Measure(benchmark::State& state) {
    // Three frames before measuring take up the work that happens only at the start.
    for (int i = 0; i < 3; ++i) engine.Step(0.02);
    std::map<std::string, double> sums;
    for (auto _ : state) {
      const support::Allocations allocations;
      engine.Step(0.02);
      // Read before the sums are updated, because the names built below allocate memory
      // themselves.
      const auto allocated = double(allocations.Count());
      sums["allocations"] += allocated;
      for (const Counter& counter : engine.drawing.statistics.Counters()) {
        // Each timed step gets a counter of its own; of the other counters, only the three named
        // below are kept.
        if (counter.unit == "ms") sums[Concat(counter.name, " ms")] += counter.value;
        if (counter.name == "Draws" || counter.name == "Batches" || counter.name == "Triangles")
          sums[std::string(counter.name)] += counter.value;
      }
    }
    for (const auto& [name, sum] : sums) state.counters[name] = {sum, benchmark::Counter::kAvgIterations};
  }

  // Declared before the meshes, clip and materials, which are created with it and must be gone
  // before it is destroyed.
  Engine engine{{.graphics = Graphics::Offscreen}};

 private:
  SceneObject& MakeBody() {
    MeshData data = MeshData::Capsule();
    for (std::uint32_t vertex = 0; vertex < data.vertexCount; ++vertex) {
      // Spreads the vertices along the bones. The result is at most 58, so bone + 1 stays within
      // the 60 bones.
      const auto bone = std::int32_t(vertex * (Bones - 1) / data.vertexCount);
      data.boneCounts.push_back(2);
      // Two entries per vertex, matching the 2 in boneCounts, with weights that add up to 1.
      data.weights.insert(data.weights.end(), {{0.7f, bone}, {0.3f, bone + 1}});
    }
    data.bindPoses.assign(Bones, Mat4(1));
    bodyMesh = Mesh::Create(std::move(data), false);

    SceneObject& body = SceneObject::Create("body");
    body.SetActive(false);
    auto& renderer = body.Add<SkinnedRenderer>();
    renderer.mesh = bodyMesh;
    renderer.materials = {materials[0]};
    for (int i = 0; i < Bones; ++i) {
      SceneObject& bone = SceneObject::Create(Concat("bone", i), &body);
      // The order matters: the vertex weights refer to bones by their place in this list.
      renderer.bones.push_back(bone);
      // The bones are direct children of the body, so the name alone is the clip path. First and
      // last keys are equal, so the motion can repeat without a jump. The peak grows with the
      // bone, up to 0.59 for bone 59.
      sway->SetCurve(bone.name, ClipProperty::PositionX, {{0, 0, 0, 0}, {0.5f, i * 0.01f, 0, 0}, {1, 0, 0, 0}});
      sway->SetCurve(bone.name, ClipProperty::RotationY, {{0, 0, 0, 0}, {0.5f, 0.3f, 0, 0}, {1, 0, 0, 0}});
    }
    body.Add<ClipPlayer>().Add(*sway, "sway");
    return body;
  }

  Owned<Mesh> cube = Mesh::Create(MeshData::Cube(), false), bodyMesh;
  Owned<Clip> sway = Clip::Create("sway");
  std::vector<Owned<Material>> materials;
};

void DrawTwoThousandOfTenThousandObjects(benchmark::State& state) {
  Town town;
  town.AddObjects();
  town.Measure(state);
}
// Real time is needed because pixels are filled while the main thread waits, which its processor
// time would leave out.
BENCHMARK(DrawTwoThousandOfTenThousandObjects)->Unit(benchmark::kMillisecond)->UseRealTime();

void PassOverAWideLandOutOfSight(benchmark::State& state) {
  Town town;
  // Both runs build the same land; only the StillGroup on each cell differs, so the gap between
  // them is its effect.
  town.AddWideLand(state.range() != 0);
  town.Measure(state);
}
BENCHMARK(PassOverAWideLandOutOfSight)->ArgName("still")->Arg(0)->Arg(1)->Unit(benchmark::kMillisecond)->UseRealTime();

void DrawHundredSkinnedBodiesWithClips(benchmark::State& state) {
  Town town;
  town.AddBodies();
  town.Measure(state);
}
BENCHMARK(DrawHundredSkinnedBodiesWithClips)->Unit(benchmark::kMillisecond)->UseRealTime();

// Puts the 100 bodies among the 10,000 objects, then adds a sky and a sun that casts shadows.
void DrawAllOfItWithSkyAndShadows(benchmark::State& state) {
  Town town;
  town.AddObjects();
  town.AddBodies();
  Drawing& drawing = town.engine.drawing;
  const Owned<Material> sky = Material::Create(*town.engine.resources.ShaderAt("Engine/GradientSky"), "sky");
  drawing.surroundings.sky = sky;
  drawing.surroundings.sun.castsShadows = true;
  drawing.quality.shadowDistance = 90;
  town.Measure(state);
}
BENCHMARK(DrawAllOfItWithSkyAndShadows)->Unit(benchmark::kMillisecond)->UseRealTime();

// With nothing but a camera in the scene, the gap between the two runs is the cost of the picture
// settings.
void DrawAnEmptyScene(benchmark::State& state) {
  Town town;
  town.engine.drawing.picture.on = state.range() != 0;
  town.Measure(state);
}
BENCHMARK(DrawAnEmptyScene)->ArgName("picture_settings")->Arg(0)->Arg(1)->Unit(benchmark::kMillisecond)->UseRealTime();

}  // namespace
}  // namespace engine
