#pragma once

#include "engine/render/texture.h"
#include "runtime/task.h"

namespace engine {

// Whether a frame can bear Texture::Create for it. Memory on the GPU comes in one piece, and a driver may clear it
// first: a software renderer needs some 2 ms for each megabyte.
bool IsQuickToAllocate(const TextureOptions& options);

// As Texture::Create without levels, but the memory of a large one is taken on a worker, where the system allows that.
// Impossible options throw at once. Main thread.
Task<Owned<Texture>> AllocateTexture(const TextureOptions& options);

}  // namespace engine
