#pragma once

#include "engine/render/texture.h"
#include "runtime/task.h"

namespace engine {

// True when the driver unpacks textures of this format, and so stores every pixel besides the compressed data: for ASTC
// with blocks of 6 by 6 that takes ten times as much memory. Main thread.
bool IsUnpacked(TextureFormat format);

// True when Texture::Create is fast enough to call during a frame. GPU memory is allocated in one piece, and a driver
// may clear it first: a software renderer needs some 2 ms for each megabyte.
bool IsQuickToAllocate(const TextureOptions& options);

// Like Texture::Create without levels, but allocates the memory of large textures on a worker, if the system allows
// that. Impossible options throw at once. Main thread.
Task<Owned<Texture>> AllocateTexture(const TextureOptions& options);

}  // namespace engine
