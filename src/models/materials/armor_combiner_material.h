#pragma once

#include <map>
#include <string>

#include "engine/render/renderer.h"
#include "settings/base.h"

namespace orvessa {

using OwnedTextures = std::map<std::string, Owned<Texture>>;  // by the hash of their file

enum class ArmorLayerChannel {
  Diffuse,
  First,
  MovingLayer,
  BlendMask,
  Opacity,
  SpecularityMask,
  Reflection,
  DiagnosticComposite
};

// Shows the layers of an armour material on one renderer. Main thread.
class ArmorCombinerMaterial {
 public:
  ArmorCombinerMaterial(Owned<engine::Material> material, OwnedTextures images);
  ~ArmorCombinerMaterial() { Dispose(); }

  engine::Material& Material() const;
  int TextureCount() const { return static_cast<int>(images.size()); }
  // Once, to a renderer with a single slot.
  void Attach(Renderer& renderer);
  void Inspect(ArmorLayerChannel channel, Vec2 panUV, Vec2 reflectionUV);
  // Restores the renderer's earlier material, unless other code has replaced it meanwhile. Afterwards the other calls
  // throw.
  void Dispose();

 private:
  Owned<engine::Material> material;
  OwnedTextures images;
  Ref<Renderer> target;
  Ref<engine::Material> previous;
  bool wasAttached = false;
};

}  // namespace orvessa
