#pragma once

#include <optional>
#include <span>
#include <vector>

#include "engine/render/material.h"
#include "engine/render/renderer.h"
#include "settings/base.h"

namespace orvessa {

// Hides the foliage between the camera and the avatar, and shows it again soon after. Shared materials are not changed.
// Only one instance hides at a time: the latest one takes over. Main thread.
class CameraCanopyVisibility {
 public:
  static constexpr std::size_t MaximumHiddenSlots = 64;
  static constexpr int MaximumSlotTests = 512, MaximumNewSlotsPerQuery = 16;
  static constexpr double QueryInterval = 0.1, RestoreDelay = 0.2;
  static constexpr float MaximumCanopyDimension = 64;

  // One part of one renderer.
  struct Slot {
    Ref<MeshRenderer> renderer;
    int index = 0;
    std::optional<PropertyId> cutoff;  // of leaves; branches have none
    Bounds localBounds;
  };

  static void Collect(MeshRenderer& renderer, std::vector<Slot>& slots);
  // `slots` must stay in place until Unregister.
  static void Register(Component& owner, std::span<const Slot> slots);
  static void Unregister(const Component& owner);
  static std::size_t RegisteredChunks();

  CameraCanopyVisibility() = default;
  CameraCanopyVisibility(const CameraCanopyVisibility&) = delete;
  ~CameraCanopyVisibility() { Clear(); }

  void Update(Vec3 anchor, Vec3 camera, float radius, double now);
  void Clear();

  std::size_t HiddenSlots() const { return hidden.size(); }
  int SlotTestsLastQuery() const { return slotTests; }

 private:
  struct Hidden {
    const Component* owner;
    const Slot* slot;
    double lastSeen;
    Values original{};         // for leaves: the values of the part before it was hidden
    Ref<Material> material{};  // for branches: the original material, and its replacement
    Owned<Material> swap{};
  };
  struct View;

  void FindNew(const View& view, double now);
  bool Hide(const Component& owner, const Slot& slot, double now);
  template <class F>
  void RestoreIf(F due);

  std::vector<Hidden> hidden;
  double nextQuery = 0;
  std::size_t nextChunk = 0, nextSlot = 0;
  int slotTests = 0;
};

}  // namespace orvessa
