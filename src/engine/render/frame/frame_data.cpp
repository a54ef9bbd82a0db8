/*
 * Collects texels in memory and uploads them to a texture in whole rows, only those added since
 * the last Send.
 */
#include "engine/render/frame/frame_data.h"

#include <bit>

#include "engine/render/gpu/gpu.h"
#include "engine/render/gpu/shader_code.h"

namespace engine {

void FrameData::Send() {
  if (texels.size() == sent) return;
  const std::size_t rows = (texels.size() + FrameDataWidth - 1) / FrameDataWidth;
  texels.resize(rows * FrameDataWidth);  // the next camera begins a row of its own
  // The height is rounded up to a power of two, 5 rows to 8 for example, so that slow growth
  // seldom needs a new texture.
  if (!texture || static_cast<std::size_t>(texture->Height()) < rows) {
    texture = Texture::Create({.name = "Bones and instances",
                               .format = TextureFormat::RgbaFloat,
                               .width = FrameDataWidth,
                               .height = static_cast<int>(std::bit_ceil(rows)),
                               .sampling = {.filter = Filter::Point}});
  }
  const std::span<const Vec4> fresh = std::span(texels).subspan(sent);
  texture->Upload({reinterpret_cast<const Byte*>(fresh.data()), fresh.size_bytes()}, 0, 0, sent / FrameDataWidth);
  sent = texels.size();
  Gpu::Current()->Bind(FrameDataUnit, *texture);
}

void FrameData::Clear() {
  // Both must be reset together: Send takes the first `sent` texels for uploaded.
  texels.clear();
  sent = 0;
}

}  // namespace engine
