#pragma once

#include "engine/render/renderer.h"
#include "settings/base.h"

namespace orvessa {

// Puts a native material into a slot of a renderer, and the earlier one back. It owns none of them. Main thread.
class NativeMaterialAttachment {
 public:
  // `inputStreams` is the mesh for which the material was made.
  NativeMaterialAttachment(Ref<Material> value, Ref<Mesh> inputStreams);

  // The renderer must draw that very mesh.
  void Attach(Renderer& renderer, int materialSlot);
  // What somebody else has put into the slot meanwhile stays there.
  void Detach();

 private:
  Ref<Material> material, previous;
  Ref<Mesh> streams;
  Ref<Renderer> target;
  bool attached = false;
  int slot = 0;
};

// The mesh that it draws; none for other kinds.
Mesh* MeshOf(const Renderer& renderer);

}  // namespace orvessa
