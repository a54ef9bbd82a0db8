#pragma once

#include "engine/math.h"
#include "engine/render/texture.h"

namespace engine {

// Copies these pixels of a large texture into a small one, so that the large one can be freed. `pixels` counts from the
// first row, and is changed to the position of the pixels in the copy. The copy consists of whole blocks, and filtering
// finds the same neighbours as before.
Owned<Texture> CopySection(const Texture& source, Rect& pixels);

// The same of a picture that is not on the GPU. `bytes` are those of its largest level.
struct PictureInMemory {
  TextureOptions options;
  Bytes bytes;
};
Owned<Texture> CopySection(const PictureInMemory& source, Rect& pixels);

}  // namespace engine
