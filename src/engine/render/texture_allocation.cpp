#include "engine/render/texture_allocation.h"

#include "engine/render/frame/stage.h"
#include "engine/render/gpu/gl.h"
#include "engine/render/gpu/gpu.h"
#include "engine/render/gpu/side_context.h"

namespace engine {
namespace {

constexpr std::int64_t MostQuickTexels = 256 * 256;

// Takes over storage that another context has made.
class AdoptedTexture final : public Texture {
 public:
  using Texture::CheckOptions;

  AdoptedTexture(TextureOptions options, unsigned storage) : Texture(std::move(options)) {
    handle = storage;
    HeldBytes() += MemoryBytes();
  }
};

// 0 when the GPU has no room.
GLuint MakeStorage(const TextureOptions& options) {
  GLuint handle = 0;
  glGenTextures(1, &handle);
  glBindTexture(GlKindOf(options), handle);
  const bool allocated = AllocateBoundTexture(options);
  glBindTexture(GlKindOf(options), 0);
  if (!allocated) glDeleteTextures(1, &handle);
  return allocated ? handle : 0;
}

// Allocates a texture with the side context. Cannot be cancelled: storage that is no longer wanted still becomes a
// texture, and is freed with it.
Task<Owned<Texture>> AllocateAside(TextureOptions options) {
  const std::shared_ptr<SideContext> context = Gpu::Current()->side;
  const GLuint storage = co_await RunOnWorker([context, options] {
    GLuint made = 0;
    context->Run([&] { made = MakeStorage(options); });
    return made;
  });
  // The storage has ended with its engine.
  if (!Gpu::Current() || Gpu::Current()->side != context) throw CancelledError();
  if (!storage) co_return Texture::Create(options);
  co_return Owned<Texture>(new AdoptedTexture(std::move(options), storage));
}

}  // namespace

bool IsUnpacked(TextureFormat format) { return Stage::Current().unpacksAstc && format >= TextureFormat::Astc4x4; }

bool IsQuickToAllocate(const TextureOptions& options) {
  return !Gpu::Current() ||
         std::int64_t(options.width) * options.height <= MostQuickTexels / std::max(1, options.layers);
}

Task<Owned<Texture>> AllocateTexture(const TextureOptions& options) {
  if (IsQuickToAllocate(options)) return Task<Owned<Texture>>::Done(Texture::Create(options));
  AdoptedTexture::CheckOptions(options);
  return AllocateAside(options);
}

}  // namespace engine
