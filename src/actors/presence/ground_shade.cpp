/*
 * Gathers a flat quad for each standing figure near the camera and submits them as instances of
 * one mesh and material. Lay works out the sun's direction on the ground once, then places and
 * fades the quads; Flush sends a batch when it is full and the rest at the end. draw.instances and
 * strengths grow and are cleared together, since an instance and its strength share an index.
 * Nothing is drawn while the sun casts shadows.
 */
#include "actors/presence/ground_shade.h"

#include "actors/actor_state.h"
#include "actors/motion/ground_height_cache.h"
#include "engine/engine.h"
#include "engine/scene/scene.h"
#include "state/world/world_state.h"
#include "world/engine_position.h"
#include "world/materials/world_shaders.h"

namespace orvessa {
namespace {

const PropertyId Strength("_Strength");
constexpr float Darkest = 0.64f;
// Sizes in radii of the body: width, length along the sun's direction, and distance of the centre from the feet.
constexpr float Width = 3.6f, Length = 4.8f, Offset = 0.6f;
constexpr float LeastRadius = 0.08f, LargestRadius = 0.6f;
constexpr float HighestAboveGround = 0.25f;  // a figure higher than this is swimming or flying

}  // namespace

GroundShade::GroundShade(Engine& engine, const WorldState& world, const ActorState& actors, GroundHeightCache& heights)
    : engine(engine), world(world), actors(actors), heights(heights) {
  Shader* shader = shading::UsableShader("Mobile/GroundShade");
  if (!shader) return;
  draw.mesh = quad = Mesh::Create(MeshData::Quad(), false);
  draw.material = material = Material::Create(*shader, "Ground shade");
}

void GroundShade::Lay() {
  const Camera* camera = engine.scene.mainCamera.Get();
  const Surroundings::Sun& sun = engine.drawing.surroundings.sun;
  if (!camera || !material || sun.castsShadows) return;
  const Vec3 light = sun.rotation * Vec3(0, 0, 1);
  const Vec3 away = Unit(Vec3(light.x, 0, light.z));
  // Tips the upright quad by 90 degrees onto the ground, then turns its length towards `away`.
  const Quat lying =
      glm::angleAxis(std::atan2(away.x, away.z), Vec3(0, 1, 0)) * glm::angleAxis(glm::radians(90.0f), Vec3(1, 0, 0));
  for (const auto& [id, actor] : actors.visible) {
    // An actor without an avatar is placed at infinity, so the distance test drops it before the
    // world is searched.
    const Vec3 feet = actor.avatar ? actor.avatar->Position() : Vec3(INFINITY);
    const float share = glm::distance(feet, camera->Owner().Position()) / Reach;
    const WorldEntity* entity = share < 1 ? world.Find(id) : nullptr;
    if (!entity || !Stands(actor)) continue;
    const float radius = std::clamp(float(entity->collisionRadius) / ServerUnitsInMetre, LeastRadius, LargestRadius);
    // A radius of 0.5 m gives a quad of 1.8 by 2.4 m, with its centre 0.3 m from the feet.
    draw.instances.push_back(Place({feet + away * (radius * Offset), lying, radius * Vec3(Width, Length, 1)}));
    // The cube keeps the shade strong until near the limit: 0.56 at 6 m, and zero at 12 m.
    strengths.emplace_back(Darkest * (1 - share * share * share));
    if (draw.instances.size() == Draw::MostInstances) Flush();
  }
  Flush();
}

bool GroundShade::Stands(const ShownActor& actor) const {
  if (!actor.body || !actor.body->IsActiveInScene() || actor.translucent) return false;
  const Vec3 feet = actor.avatar->Position();
  // While the ground height is unknown the figure gets no shade.
  const std::optional<float> floor = heights.TryGround(feet, heights.ground.VersionAt(feet));
  return floor && std::abs(feet.y - *floor) < HighestAboveGround;
}

void GroundShade::Flush() {
  if (draw.instances.empty()) return;
  draw.block.Set(Strength, strengths);
  engine.drawing.Add(draw);
  draw.instances.clear();
  strengths.clear();
}

}  // namespace orvessa
