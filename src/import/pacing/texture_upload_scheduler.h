#pragma once

#include "engine/render/texture.h"
#include "import/pacing/world_load_priority.h"
#include "runtime/buffers.h"
#include "runtime/task.h"
#include "settings/base.h"

namespace orvessa {

// Uploads textures to the GPU, the most urgent first, within a limit of bytes and time per frame. Process-wide, main
// thread. Without a boost, the caller's load priority is used.
struct TextureUploadScheduler {
  static constexpr double SecondsPerFrame = 0.0015, LoadingSecondsPerFrame = 0.012;
  static constexpr int LoadingBytesMultiplier = 4, BacklogEntries = 3, BacklogMultiplier = 3;

  // Makes a texture of all its levels, in slices that are as large as this device takes without a stall. A cancel
  // frees the texture and the levels at once.
  static Task<Owned<Texture>> Upload(TextureOptions options, PooledBuffer levels, SharedBoost boost, CancelToken token);

  static int Pending();
  static std::int64_t BytesPerFrame();
};

}  // namespace orvessa
