/*
 * Measures how long it takes to build a collision mesh of wavy ground, and how long 10,000 sweeps
 * against it take. Both benchmarks get the ground from the same function. The query benchmark
 * places the ground, the boxes and the rays before its timed loop, so only the sweeps are timed. A
 * fixed random seed makes runs with equal arguments comparable.
 */
#include <benchmark/benchmark.h>

#include <cmath>
#include <random>

#include "engine/collision/collider.h"
#include "engine/collision/collision_world.h"
#include "engine/engine.h"
#include "engine/scene/scene.h"

namespace engine {
namespace {

constexpr std::uint32_t Squares = 128;  // of one metre on each side: 32,768 triangles
constexpr int Queries = 10'000;

std::shared_ptr<const CollisionMesh> Hills() {
  std::vector<Vec3> points;
  std::vector<std::uint32_t> corners;
  for (std::uint32_t z = 0; z <= Squares; ++z) {
    for (std::uint32_t x = 0; x <= Squares; ++x) {
      // Each row has 129 points, so the first square uses points 0, 129, 1 and 130. The last row
      // and column start no square.
      const auto here = std::uint32_t(points.size()), above = here + Squares + 1;
      points.emplace_back(x, 3 * std::sin(x * 0.2f) * std::cos(z * 0.15f), z);
      if (x < Squares && z < Squares)
        corners.insert(corners.end(), {here, above, here + 1, here + 1, above, above + 1});
    }
  }
  return CollisionMesh::Build(points, corners);
}

// The points are computed anew each time, so their sines are timed as well.
void BuildTheGroundsTree(benchmark::State& state) {
  for (auto _ : state) benchmark::DoNotOptimize(Hills());
}
BENCHMARK(BuildTheGroundsTree)->Unit(benchmark::kMillisecond);

void TenThousandQueriesAgainstTheGround(benchmark::State& state) {
  Engine engine({.graphics = Graphics::None});
  CollisionWorld& world = engine.collision;
  const CollisionBody ground(world, Hills(), Mat4(1), 0);
  std::mt19937 random(1);
  // A ray starts 10 m up and falls at most 13 m, drifting at most 2.6 m, so the 8 m margin keeps
  // it over the ground.
  std::uniform_real_distribution<float> across(8, Squares - 8);
  for (int i = 0; i < state.range(1); ++i) {
    SceneObject& crate = SceneObject::Create("crate");
    crate.SetPosition({across(random), 0, across(random)});
    crate.Add<Collider>().SetBox(Bounds{{}, Vec3(1)});
  }
  std::vector<Ray> rays;
  for (int i = 0; i < Queries; ++i) rays.push_back({{across(random), 10, across(random)}, Unit({0.2f, -1, 0.1f})});

  // The argument is in centimetres: 22 gives 0.22 m, and 0 gives a plain ray.
  const float radius = float(state.range(0)) / 100;
  int hits = 0;
  for (auto _ : state) {
    for (const Ray& ray : rays) hits += world.Sweep(ray, radius, 100).has_value();
  }
  state.counters["hits"] = {double(hits), benchmark::Counter::kAvgIterations};
}
BENCHMARK(TenThousandQueriesAgainstTheGround)
    ->ArgNames({"radius_cm", "colliders"})
    ->Args({0, 0})
    ->Args({22, 0})
    ->Args({0, 200})
    ->Args({0, 3000})
    ->Unit(benchmark::kMillisecond);

}  // namespace
}  // namespace engine
