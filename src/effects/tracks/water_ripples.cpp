/*
 * Keeps a fixed pool of rings that grow and fade with age. The living ones are packed into the
 * first `count` slots in no particular order, so removing one just moves the last ring into its
 * place. Tick ages and removes rings, then Draw builds the quads anew from those that are left.
 */
#include "effects/tracks/water_ripples.h"

#include <algorithm>

namespace orvessa {
namespace {

constexpr float Lift = 0.012f;
constexpr std::array<Vec2, 4> Corners{{{-1, -1}, {1, -1}, {1, 1}, {-1, 1}}};

struct Vertex {
  Vec3 position;
  Vec2 uv;
  std::array<std::uint8_t, 4> color;  // red is the ring's progress
};

}  // namespace

WaterRipples::WaterRipples(Drawing& drawing)
    : drawing(drawing), layer("OV water ripples", "Mobile/WaterRipple", "OVWater ripple shader unavailable") {}

void WaterRipples::Spawn(Vec3 at, float size, float life) {
  // The last ring takes the slot of the most advanced one, which frees the end for the new ring.
  if (count == Capacity) *std::ranges::max_element(rings, {}, &Ring::Progress) = rings[--count];
  rings[count++] = {at, 0, life, size};
}

void WaterRipples::Tick(float seconds) {
  // Runs backwards so that the ring moved into a gap has already been aged in this pass.
  for (int i = count - 1; i >= 0; --i) {
    rings[i].age += seconds;
    if (rings[i].age >= rings[i].life) rings[i] = rings[--count];
  }
  if (count > 0 && layer.Ensure()) Draw();
}

void WaterRipples::Draw() {
  if (!mesh)
    mesh = DynamicQuads("OV water ripples", Capacity,
                        {{Attribute::Position, Number::F32, 3},
                         {Attribute::Uv0, Number::F32, 2},
                         {Attribute::Color, Number::Unit8, 4}});
  // Quads past `count` stay zero and are uploaded too, which wipes rings that ended since the last
  // frame.
  std::array<std::array<Vertex, 4>, Capacity> quads{};
  BoundsOfPoints bounds;
  for (int i = 0; i < count; ++i) {
    const Ring& ring = rings[i];
    // The opacity falls with the square: halfway through its life a ring has a quarter left, 63 of
    // 255.
    const float left = 1 - ring.Progress();
    for (int k = 0; k < 4; ++k) {
      const Vec2 offset = Corners[k] * ring.Radius();
      quads[i][k] = {ring.center + Vec3(offset.x, Lift, offset.y),
                     Corners[k],
                     {std::uint8_t(ring.Progress() * 255), 0, 0, std::uint8_t(left * left * 255)}};
      bounds.Add(quads[i][k].position);
    }
  }
  UploadQuads(*mesh, 0, std::span(quads));
  mesh->bounds = bounds.Box();
  layer.Draw(drawing, *mesh);
}

}  // namespace orvessa
