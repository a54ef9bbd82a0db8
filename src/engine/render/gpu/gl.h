#pragma once

// For the .cpp files of the renderer only.
#include <GLES3/gl32.h>
// The extensions need the types of the header above.
#include <GLES2/gl2ext.h>

#include "engine/render/texture.h"

namespace engine {

struct GlFormat {
  GLenum internal, channels, type;  // the last two are 0 for compressed formats
};
GlFormat GlFormatOf(const TextureOptions& options);
// Allocates storage for the bound texture. False when the GPU has no memory left.
bool AllocateBoundTexture(const TextureOptions& options);

inline GLenum GlKindOf(const TextureOptions& options) {
  return options.layers > 0 ? GL_TEXTURE_2D_ARRAY : GL_TEXTURE_2D;
}
inline const void* BufferOffset(std::size_t bytes) { return reinterpret_cast<const void*>(bytes); }

}  // namespace engine
