/*
 * Swaps a material into one slot of a renderer and puts the former one back. Attach and Detach
 * alternate, and the saved target, slot and earlier material are meaningful only between them.
 */
#include "models/materials/native_material_attachment.h"

#include "models/materials/native_shader_inputs.h"
#include "runtime/demand.h"

namespace orvessa {

Mesh* MeshOf(const Renderer& renderer) {
  if (const auto* skinned = dynamic_cast<const SkinnedRenderer*>(&renderer)) return skinned->mesh.Get();
  if (const auto* plain = dynamic_cast<const MeshRenderer*>(&renderer)) return plain->mesh.Get();
  return nullptr;
}

NativeMaterialAttachment::NativeMaterialAttachment(Ref<Material> value, Ref<Mesh> madeFor)
    : material(value), madeFor(madeFor) {
  if (!material) throw NullArgumentError("value");
  ValidateNativeStreams(madeFor.Get());
}

void NativeMaterialAttachment::Attach(Renderer& renderer, int materialSlot) {
  if (!material) throw DisposedError("Material");
  if (attached) throw InvalidOperationError("Material assignment is already attached");
  Mesh* mesh = MeshOf(renderer);
  Demand(mesh && mesh == madeFor.Get(), "Renderer does not use the validated explicit native streams");
  // The streams are validated again, as the mesh may have changed since construction.
  ValidateNativeStreams(mesh);
  if (materialSlot < 0 || materialSlot >= std::ssize(renderer.materials))
    throw RangeError("The renderer has no such slot", "materialSlot");
  // The first change to the renderer; a refused Attach leaves it untouched.
  previous = std::exchange(renderer.materials[materialSlot], material);
  target = renderer;
  slot = materialSlot;
  attached = true;
}

void NativeMaterialAttachment::Detach() {
  // Does nothing to a renderer that is gone, has fewer slots now or holds another material there.
  if (attached && target && slot < std::ssize(target->materials) && target->materials[slot] == material)
    target->materials[slot] = previous;
  target = {};
  previous = {};
  attached = false;
}

}  // namespace orvessa
