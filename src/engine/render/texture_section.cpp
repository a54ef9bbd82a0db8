#include "engine/render/texture_section.h"

#include <algorithm>
#include <cmath>

#include "engine/render/gpu/gl.h"
#include "engine/render/gpu/gpu.h"
#include "engine/render/gpu/shader_code.h"
#include "runtime/numbers.h"

namespace engine {
namespace {

// From the start of a block to the end of another, with a pixel to spare on either side.
struct Stretch {
  Stretch(float from, float size, int whole, int block)
      : first(std::clamp(TruncateTo<int>(std::floor(from)) - 1, 0, whole - 1) / block * block),
        end(std::clamp(TruncateTo<int>(std::ceil(from + size)) + 1, first + 1, whole)) {
    end = std::min(whole, (end + block - 1) / block * block);
  }
  int Size() const { return end - first; }

  int first, end;
};

}  // namespace

Owned<Texture> CopySection(const Texture& source, Rect& pixels) {
  const int block = BlockOf(source.Options().format).side;
  const Stretch across(pixels.x, pixels.width, source.Width(), block);
  const Stretch along(pixels.y, pixels.height, source.Height(), block);
  pixels.x -= float(across.first);
  pixels.y -= float(along.first);

  TextureOptions options = source.Options();
  options.name = source.name;
  options.width = across.Size();
  options.height = along.Size();
  options.levels = 1;
  Owned<Texture> copy = Texture::Create(options);
  if (Gpu::HandleOf(*copy) == 0) return copy;
  // A texture whose filter does not suit it counts as incomplete, and is not copied.
  for (const Texture* texture : {&source, static_cast<const Texture*>(copy.Get())})
    Gpu::Current()->Bind(FirstPropertyUnit, *texture);
  glCopyImageSubData(Gpu::HandleOf(source), GL_TEXTURE_2D, 0, across.first, along.first, 0, Gpu::HandleOf(*copy),
                     GL_TEXTURE_2D, 0, 0, 0, 0, options.width, options.height, 1);
  return copy;
}

}  // namespace engine
