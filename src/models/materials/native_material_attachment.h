#pragma once

#include "engine/render/renderer.h"
#include "settings/base.h"

namespace orvessa {

// Puts a native material into a slot of a renderer, and later restores the earlier one. It does not own the materials.
// Main thread. A native material is drawn by a shader that was written for the material's own program in the captured
// models; see NativeEngineMaterial.
class NativeMaterialAttachment {
 public:
  // `madeFor` is the mesh for which the material was made.
  NativeMaterialAttachment(Ref<Material> value, Ref<Mesh> madeFor);

  // The renderer must draw exactly that mesh.
  void Attach(Renderer& renderer, int materialSlot);
  // Restores the slot's earlier material, unless other code has replaced it meanwhile.
  void Detach();

 private:
  Ref<Material> material, previous;
  Ref<Mesh> madeFor;
  Ref<Renderer> target;
  bool attached = false;
  int slot = 0;
};

// Returns the mesh of the renderer; null for renderers without one.
Mesh* MeshOf(const Renderer& renderer);

}  // namespace orvessa
