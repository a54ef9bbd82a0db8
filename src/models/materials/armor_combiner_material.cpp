/*
 * Lends its own material to the only slot of a renderer, sets which channel it shows, and gives
 * the slot back on disposal. Attach stores the renderer and its earlier material, which Dispose
 * needs for that. Inspect does not depend on Attach, but both go through Material(), which throws
 * once Dispose has emptied the material.
 */
#include "models/materials/armor_combiner_material.h"

#include <cmath>

#include "runtime/demand.h"

namespace orvessa {

ArmorCombinerMaterial::ArmorCombinerMaterial(Owned<engine::Material> material, OwnedTextures images)
    : material(std::move(material)), images(std::move(images)) {}

engine::Material& ArmorCombinerMaterial::Material() const {
  if (!material) throw DisposedError("ArmorCombinerMaterial");
  return *material;
}

void ArmorCombinerMaterial::Attach(Renderer& renderer) {
  engine::Material& shown = Material();
  Demand(!wasAttached && renderer.materials.size() == 1, "One exact armor renderer/slot required");
  wasAttached = true;
  target = renderer;
  previous = std::exchange(renderer.materials[0], shown);
}

void ArmorCombinerMaterial::Inspect(ArmorLayerChannel channel, Vec2 panUV, Vec2 reflectionUV) {
  static const PropertyId Channel("_Channel"), Pan("_PanUV"), Reflection("_ReflectionUV");
  constexpr float Farthest = 4096;
  Values& values = Material().values;
  const int shown = static_cast<int>(channel);
  bool isSound = shown >= 0 && shown <= static_cast<int>(ArmorLayerChannel::DiagnosticComposite);
  // A NaN coordinate is refused as well, because its comparison is false. 4096 itself still
  // passes.
  for (const float coordinate : {panUV.x, panUV.y, reflectionUV.x, reflectionUV.y})
    isSound = isSound && std::abs(coordinate) <= Farthest;
  if (!isSound) throw ArgumentError("Explicit finite armor inspection inputs required");
  values.Set(Channel, shown);
  values.Set(Pan, Vec4(panUV, 0, 0));
  values.Set(Reflection, Vec4(reflectionUV, 0, 0));
}

void ArmorCombinerMaterial::Dispose() {
  if (material && target && !target->materials.empty() && target->materials[0] == material)
    target->materials[0] = previous;
  // With the material empty, a second call, such as the destructor's, skips the restore.
  material = {};
  images.clear();
}

}  // namespace orvessa
