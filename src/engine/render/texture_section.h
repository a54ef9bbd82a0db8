#pragma once

#include "engine/math.h"
#include "engine/render/texture.h"

namespace engine {

// A small texture with these pixels of a large one, which may then go. `pixels` counts from the first row, and is moved
// to where they lie in the copy: that holds whole blocks, and a filter finds the same neighbours as before.
Owned<Texture> CopySection(const Texture& source, Rect& pixels);

// The same of a picture that is not on the GPU. `bytes` are those of its largest level.
struct PictureInMemory {
  TextureOptions options;
  Bytes bytes;
};
Owned<Texture> CopySection(const PictureInMemory& source, Rect& pixels);

}  // namespace engine
