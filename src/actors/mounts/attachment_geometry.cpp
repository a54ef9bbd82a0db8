/*
 * Builds placeholder shapes out of cubes, capsules and spheres. Mount assembles a whole animal
 * from calls to Part, which takes its mesh and material from two caches filled on demand, so that
 * parts of one shape share a mesh and parts of one colour a material.
 */
#include "actors/mounts/attachment_geometry.h"

#include "engine/engine.h"
#include "engine/render/renderer.h"
#include "engine/resources.h"
#include "world/drawing/world_entity_render_layer.h"

namespace orvessa {

SceneObject& AttachmentGeometry::Part(SceneObject& parent, Primitive shape, std::string name, Vec3 scale, Color color) {
  constexpr std::array Makers{MeshData::Cube, MeshData::Capsule, MeshData::Sphere};
  // The enum's value indexes both the makers and the cache, so their order must match its own.
  Owned<Mesh>& mesh = meshes[int(shape)];
  if (!mesh) mesh = Mesh::Create(Makers[int(shape)](), false);
  SceneObject& part = SceneObject::Create(std::move(name), &parent);
  part.SetLocalScale(scale);
  part.SetLayer(WorldEntityRenderLayer::Layer);
  auto& renderer = part.Add<MeshRenderer>();
  renderer.mesh = mesh;
  renderer.materials = {MaterialOf(color)};
  return part;
}

Ref<Material> AttachmentGeometry::MaterialOf(Color color) {
  static const PropertyId BaseColor("_BaseColor");
  for (const auto& [known, material] : materials) {
    if (known == color) return material;
  }
  Shader* shader = Engine::Current().resources.ShaderAt("Engine/Unlit");
  // Nothing is cached without the shader, so a later call looks for it again.
  if (!shader) return {};
  Material& material = *materials.emplace_back(color, Material::Create(*shader, "Attachment colour")).second;
  material.values.Set(BaseColor, color);
  return material;
}

AttachmentGeometry::Fallback AttachmentGeometry::Mount(SceneObject& parent, bool flying) {
  SceneObject& root = SceneObject::Create(flying ? "Wyvern fallback" : "Strider fallback", &parent);
  const Color hide = flying ? Color{0.32f, 0.43f, 0.30f} : Color{0.46f, 0.33f, 0.20f};
  Part(root, Primitive::Capsule, "Body", {0.7f, 1.05f, 0.8f}, hide).SetLocalPosition({0, 0.8f, 0});
  Part(root, Primitive::Capsule, "Neck", {0.32f, 0.65f, 0.32f}, hide).SetLocalPosition({0, 1.2f, 0.65f});
  Part(root, Primitive::Cube, "Head", {0.38f, 0.3f, 0.65f}, hide).SetLocalPosition({0, 1.7f, 0.8f});
  // The signs mirror the parts: legs stand at x = ±0.28 and z = ±0.42, and each side gets one wing
  // after its two legs.
  for (const float side : {-1.f, 1.f}) {
    for (const float end : {-1.f, 1.f}) {
      Part(root, Primitive::Capsule, "Leg", {0.18f, 0.4f, 0.18f}, hide)
          .SetLocalPosition({side * 0.28f, 0.35f, end * 0.42f});
    }
    if (!flying) continue;
    // The wing's colour is the hide's times 0.8, for example 0.32 * 0.8 = 0.256.
    SceneObject& wing = Part(root, Primitive::Cube, "Wing", {1.7f, 0.06f, 1.2f}, {0.256f, 0.344f, 0.24f, 0.8f});
    wing.SetLocalPosition({side * 1.1f, 1.1f, -0.2f});
    wing.SetLocalRotation(Turn({0, side * 25, side * 12}));
  }
  SceneObject& seat = SceneObject::Create("Rider seat", &root);
  seat.SetLocalPosition({0, 1.15f, 0});
  return {root, seat};
}

Color AttachmentGeometry::CubicColor(int id) {
  switch (id) {
    case 2: return {0.9f, 0.15f, 0.35f};
    case 3: return {0.3f, 1, 0.5f};
    case 7: return {0, 1, 1};
    case 8: return {1, 235.f / 255, 4.f / 255};
    // Other ids step the hue by 0.137, so id 1 gets 0.137 and id 4 gets 0.548.
    default: return FromHsv(float(id) * 0.137f, 0.65f, 1);
  }
}

}  // namespace orvessa
