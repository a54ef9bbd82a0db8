/*
 * Puts the figures of the last complete frame and the current holdings of the stage into one list
 * of named values with units. GPU figures are left out when there is no GPU, while the times of
 * the steps and the live counts are there in both cases.
 */
#include "engine/render/statistics.h"

#include <malloc.h>

#include "engine/render/frame/stage.h"
#include "engine/render/gpu/gpu.h"

namespace engine {

std::vector<Counter> Statistics::Counters() const {
  std::vector<Counter> list;
  const auto add = [&](std::string_view name, std::string_view unit, auto value) {
    // Counter keeps views, so names and units have to outlive the list, as literals do.
    list.push_back({name, unit, static_cast<double>(value)});
  };
  const Holdings& held = Stage::Current().holdings;
  if (Gpu::Current()) {
    add("Draws", "count", counts.draws);
    add("Batches", "count", counts.batches);
    add("Passes", "count", counts.passes);
    add("Triangles", "count", counts.triangles);
    add("Skinned", "count", counts.skinned);
    add("Textures", "bytes", held.textureBytes);
    add("Meshes", "bytes", held.meshBytes);
    add("Targets", "bytes", held.targetBytes);
  }
  for (int step = 0; step < FrameStepCount; ++step) add(StepName(static_cast<FrameStep>(step)), "ms", stepMs[step]);
  // Left out when another allocator has replaced that of the C library, which then reports nothing.
  const struct mallinfo2 heap = mallinfo2();
  // Bytes in use within the heap plus those in blocks that the C library mapped separately.
  if (heap.uordblks > 0) add("Heap", "bytes", heap.uordblks + heap.hblkhd);
  add("Objects", "count", LiveObjectCount());
  add("Live meshes", "count", held.meshes);
  add("Live textures", "count", held.textures);
  add("Live arrays", "count", held.arrays);
  add("Live materials", "count", held.materials);
  return list;
}

}  // namespace engine
