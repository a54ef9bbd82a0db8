/*
 * Hides tree parts between an anchor and the camera, leaves through a value block on the renderer
 * and branches through a changed copy of their material. Collect and Register put the parts of a
 * chunk into a process-wide list. Update then works at intervals: it marks the hidden parts that
 * still block the view, restores those that no longer do, and looks for new ones. Hidden entries
 * point into the registered slots, so they must be restored before the slots go away.
 */
#include "world/obstruction/camera_canopy_visibility.h"

#include <algorithm>

#include "engine/render/mesh.h"
#include "engine/render/shader.h"
#include "engine/scene/scene_object.h"
#include "measure/perf_flags.h"
#include "world/ground/tree_names.h"

namespace orvessa {
namespace {

using Slot = CameraCanopyVisibility::Slot;

constexpr std::string_view PackObjectShader = "OrvessaAndroid/PackObject";
// Alpha reaches 1 at most, so with a cutoff of 2 no pixel passes the alpha test.
constexpr float AboveAnyAlpha = 2, SmallestViewRadius = 0.3f;

struct Chunk {
  Component* owner;
  std::span<const Slot> slots;
  Bounds localBounds;
};
std::vector<Chunk> chunks;
CameraCanopyVisibility* active = nullptr;

// Flat boxes are accepted: 2 by 2 by 0 passes. Boxes with a negative side, a diagonal of a
// millimetre or less, or a side above the maximum are not.
bool IsCanopySized(const Bounds& box) {
  const Vec3 size = 2.f * box.extents;
  return IsFinite(box.center) && IsFinite(size) && std::min({size.x, size.y, size.z}) >= 0 &&
         glm::dot(size, size) > 1e-6f &&
         std::max({size.x, size.y, size.z}) <= CameraCanopyVisibility::MaximumCanopyDimension;
}

// A pack draws a tree's branches with its trunk's material, as a later part.
bool IsBranch(const std::vector<Ref<Material>>& materials, int index) {
  const Shader* shader = materials[index] ? materials[index]->LiveShader() : nullptr;
  // With the materials {bark, leaf, bark}, part 0 is the trunk and part 2 a branch, because its
  // material has occurred before.
  return PerfFlags::canopyBranches && shader && shader->name == PackObjectShader &&
         std::count(materials.begin(), materials.begin() + index, materials[index]) > 0;
}

bool IsUsable(const Slot& slot) { return slot.renderer && slot.renderer->IsRunning(); }

}  // namespace

struct CameraCanopyVisibility::View {
  bool Meets(Bounds box) const {
    box.Grow(radius);
    // The end of the line is tested on its own, which covers a box around the camera. A ray that
    // misses counts as infinitely far.
    return box.Contains(ray.At(length)) || engine::Meets(ray, box).value_or(INFINITY) <= length;
  }
  bool IsBlockedBy(const Slot& slot) const {
    return IsUsable(slot) && Meets(slot.localBounds.Under(slot.renderer->Owner().LocalToWorld()));
  }

  Ray ray;
  float length, radius;
};

void CameraCanopyVisibility::Collect(MeshRenderer& renderer, std::vector<Slot>& slots) {
  const Mesh* mesh = renderer.mesh.Get();
  if (!mesh || !SourceTreeMesh(mesh->name)) return;
  // The two lists can differ in length, and a part needs both its bounds and a material.
  for (int index = 0; index < int(std::min(mesh->Parts().size(), renderer.materials.size())); ++index) {
    const Bounds& box = mesh->Parts()[index].bounds;
    const std::optional<PropertyId> cutoff = TryLeafCutoff(mesh->name, renderer.materials[index].Get());
    if (IsCanopySized(box) && (cutoff || IsBranch(renderer.materials, index)))
      slots.push_back({renderer, index, cutoff, box});
  }
}

void CameraCanopyVisibility::Register(Component& owner, std::span<const Slot> slots) {
  BoundsOfPoints all;
  for (const Slot& slot : slots) {
    if (slot.renderer)
      all.Add(slot.localBounds.Under(owner.Owner().WorldToLocal() * slot.renderer->Owner().LocalToWorld()));
  }
  // The box is in the owner's space, and FindNew places it with the owner's current transform.
  // Without a live renderer the box is empty, and the chunk is left out.
  if (!all.IsEmpty()) chunks.push_back({&owner, slots, all.Box()});
}

void CameraCanopyVisibility::Unregister(const Component& owner) {
  // This comes first, because the hidden entries point into slots that the owner may free
  // afterwards. Instances other than the active one were cleared when they lost their turn.
  if (active) active->RestoreIf([&](const Hidden& part) { return part.owner == &owner; });
  std::erase_if(chunks, [&](const Chunk& chunk) { return chunk.owner == &owner; });
}

std::size_t CameraCanopyVisibility::RegisteredChunks() { return chunks.size(); }

template <class F>
void CameraCanopyVisibility::RestoreIf(F due) {
  std::erase_if(hidden, [&](const Hidden& part) {
    if (!due(part)) return false;
    MeshRenderer* renderer = part.slot->renderer.Get();
    if (renderer && part.slot->cutoff) renderer->SetBlock(part.original, part.slot->index);
    // Searches for the replacement instead of using the index, so a material that was assigned in
    // the meantime stays. It must leave the renderer before the entry that owns it is erased.
    if (renderer && part.swap) std::ranges::replace(renderer->materials, Ref<Material>(part.swap), part.material);
    return true;
  });
}

void CameraCanopyVisibility::Clear() {
  RestoreIf([](const Hidden&) { return true; });
  nextQuery = 0;
  nextChunk = nextSlot = slotTests = 0;
  if (active == this) active = nullptr;
}

void CameraCanopyVisibility::Update(Vec3 anchor, Vec3 camera, float radius, double now) {
  if (!IsFinite(anchor) || !IsFinite(camera) || !std::isfinite(now)) return Clear();
  // The change of instance happens before the interval check, so the previous one shows its parts
  // again without waiting for a query.
  if (active && active != this) active->Clear();
  active = this;
  if (now < nextQuery) return;
  nextQuery = now + QueryInterval;

  const View view{{anchor, Unit(camera - anchor)}, glm::distance(anchor, camera), std::max(radius, SmallestViewRadius)};
  for (Hidden& part : hidden) {
    if (view.IsBlockedBy(*part.slot)) part.lastSeen = now;
  }
  // The delay prevents flicker at the edge of the view: a part last seen at 1.0 s is still hidden
  // at 1.1 s, and returns with the first query past 1.2 s.
  RestoreIf([now](const Hidden& part) { return !IsUsable(*part.slot) || now - part.lastSeen >= RestoreDelay; });
  FindNew(view, now);
}

// The cursor keeps its place between calls, so that a forest too large for one query is covered by several.
void CameraCanopyVisibility::FindNew(const View& view, double now) {
  slotTests = 0;
  int found = 0;
  for (std::size_t visited = 0; visited < chunks.size(); ++visited, ++nextChunk, nextSlot = 0) {
    // The modulo also brings the cursor back into range after chunks were unregistered.
    const Chunk& chunk = chunks[nextChunk %= chunks.size()];
    if (!view.Meets(chunk.localBounds.Under(chunk.owner->Owner().LocalToWorld()))) continue;
    for (; nextSlot < chunk.slots.size(); ++nextSlot, ++slotTests) {
      // Returning here skips the loop's increments and so keeps the cursor. With 600 slots that do
      // not block, one query tests 0 to 511 and the next starts at 512.
      if (slotTests == MaximumSlotTests || found == MaximumNewSlotsPerQuery) return;
      if (view.IsBlockedBy(chunk.slots[nextSlot])) found += Hide(*chunk.owner, chunk.slots[nextSlot], now);
    }
  }
}

bool CameraCanopyVisibility::Hide(const Component& owner, const Slot& slot, double now) {
  // Hiding a slot twice would save the raised cutoff as its original value, and the leaves would
  // stay hidden after the restore.
  if (hidden.size() == MaximumHiddenSlots || std::ranges::count(hidden, &slot, &Hidden::slot) > 0) return false;
  MeshRenderer& renderer = *slot.renderer;
  Hidden part{&owner, &slot, now};
  if (slot.cutoff) {
    const Values *own = renderer.Block(slot.index), *whole = renderer.Block();
    if (own) part.original = *own;
    // A part without values of its own starts from those of the whole renderer, so that its new
    // block carries them along.
    Values block = own ? *own : whole ? *whole : Values();
    block.Set(*slot.cutoff, AboveAnyAlpha);
    renderer.SetBlock(block, slot.index);
  } else {
    if (slot.index >= std::ssize(renderer.materials) || !renderer.materials[slot.index]) return false;
    static const PropertyId Cutoff("_Cutoff");
    part.material = renderer.materials[slot.index];
    // The source material may be shared with the trunk and with other trees, so the cutoff goes
    // into a copy.
    part.swap = part.material->Copy(part.material->name + " (canopy hidden)");
    part.swap->SetQueue(CutOutQueue);
    part.swap->Switch("_ALPHATEST_ON", true);
    part.swap->values.Set(Cutoff, AboveAnyAlpha);
    renderer.materials[slot.index] = part.swap;
  }
  hidden.push_back(std::move(part));
  return true;
}

}  // namespace orvessa
