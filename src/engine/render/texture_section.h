#pragma once

#include "engine/math.h"
#include "engine/render/texture.h"

namespace engine {

// A small texture with these pixels of a large one, which may then go. `pixels` counts from the first row, and is moved
// to where they lie in the copy: that holds whole blocks, and a filter finds the same neighbours as before.
Owned<Texture> CopySection(const Texture& source, Rect& pixels);

}  // namespace engine
