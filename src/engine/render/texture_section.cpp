/*
 * Cuts a rectangle out of a large picture, either with a copy on the GPU or from bytes in memory.
 * Both ways start with a Section, which widens the rectangle to whole blocks, shifts the caller's
 * rectangle to the new origin and derives the options of the copy. A texture of that size is then
 * created and filled.
 */
#include "engine/render/texture_section.h"

#include <algorithm>
#include <cmath>

#include "engine/render/gpu/gl.h"
#include "engine/render/gpu/gpu.h"
#include "engine/render/gpu/shader_code.h"
#include "runtime/numbers.h"

namespace engine {
namespace {

// A range of whole blocks that contains a section, with a spare pixel on either side.
struct Stretch {
  // With blocks of 4, a section from 10 to 15 in a row of 64 becomes 9 to 16 with its spare
  // pixels, then 8 to 16 in whole blocks. The clamps keep at least one pixel, even for a section
  // outside the picture.
  Stretch(float from, float size, int whole, int block)
      : first(std::clamp(TruncateTo<int>(std::floor(from)) - 1, 0, whole - 1) / block * block),
        end(std::clamp(TruncateTo<int>(std::ceil(from + size)) + 1, first + 1, whole)) {
    // The last block may reach past the edge: in a row of 10 pixels, an end of 9 rounds up to 12
    // and is cut to 10.
    end = std::min(whole, (end + block - 1) / block * block);
  }
  int Size() const { return end - first; }

  // `first` must stay declared ahead of `end`, whose initializer reads it.
  int first, end;
};

struct Section {
  Section(const TextureOptions& source, Rect& pixels)
      : block(BlockOf(source.format).side),
        across(pixels.x, pixels.width, source.width, block),
        along(pixels.y, pixels.height, source.height, block),
        options(source) {
    pixels.x -= float(across.first);
    pixels.y -= float(along.first);
    options.width = across.Size();
    options.height = along.Size();
    options.levels = 1;
  }

  int block;
  Stretch across, along;
  TextureOptions options;
};

}  // namespace

Owned<Texture> CopySection(const Texture& source, Rect& pixels) {
  Section section(source.Options(), pixels);
  section.options.name = source.name;
  Owned<Texture> copy = Texture::Create(section.options);
  // Without graphics there is nothing to copy, but `pixels` has already been moved to match the
  // new size.
  if (Gpu::HandleOf(*copy) == 0) return copy;
  // Binds both textures, which applies their filters: with an unsuitable filter a texture counts as incomplete, and is
  // not copied.
  for (const Texture* texture : {&source, static_cast<const Texture*>(copy.Get())})
    Gpu::Current()->Bind(FirstPropertyUnit, *texture);
  glCopyImageSubData(Gpu::HandleOf(source), GL_TEXTURE_2D, 0, section.across.first, section.along.first, 0,
                     Gpu::HandleOf(*copy), GL_TEXTURE_2D, 0, 0, 0, 0, copy->Width(), copy->Height(), 1);
  return copy;
}

Owned<Texture> CopySection(const PictureInMemory& source, Rect& pixels) {
  const Section section(source.options, pixels);
  const auto rowBytes = [&](int width) { return PictureBytes(source.options.format, width, 1); };
  const std::size_t row = rowBytes(source.options.width), wanted = rowBytes(section.options.width);
  Bytes rows;
  for (int y = section.along.first; y < section.along.end; y += section.block) {
    // `row` is the size of a row of blocks, so y is first turned into a block row. In an Astc4x4
    // picture 64 pixels wide, a row takes 256 bytes, and the block at x 8, y 8 starts at 2 * 256 +
    // 32 = 544.
    const auto first = source.bytes.begin() + y / section.block * row + rowBytes(section.across.first);
    rows.insert(rows.end(), first, first + wanted);
  }
  return Texture::Create(section.options, rows);
}

}  // namespace engine
