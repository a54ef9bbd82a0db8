#pragma once

#include "engine/render/texture.h"
#include "runtime/task.h"

namespace engine {

// Whether the driver unpacks such textures, and so holds every pixel beside what it was given: of ASTC with blocks of
// 6 by 6 that is ten times as much. Main thread.
bool IsUnpacked(TextureFormat format);

// Whether a frame can bear Texture::Create for it. Memory on the GPU comes in one piece, and a driver may clear it
// first: a software renderer needs some 2 ms for each megabyte.
bool IsQuickToAllocate(const TextureOptions& options);

// As Texture::Create without levels, but the memory of a large one is taken on a worker, where the system allows that.
// Impossible options throw at once. Main thread.
Task<Owned<Texture>> AllocateTexture(const TextureOptions& options);

}  // namespace engine
