/*
 * Manages the GPU side of textures that can be drawn into. Drawing goes to one framebuffer, while
 * a second one wraps the texture itself. With several samples the first has its own colour buffer,
 * and Resolve must copy it before the texture shows the drawing. The contents can be released and
 * made again, and the bytes of the extra buffers are added to and taken from a shared count.
 */
#include "engine/render/render_texture.h"

#include <algorithm>

#include "engine/device/device_facts.h"
#include "engine/render/frame/stage.h"
#include "engine/render/gpu/gl.h"
#include "engine/render/gpu/gpu.h"
#include "runtime/text_numbers.h"

namespace engine {
namespace {

constexpr std::size_t DepthBytes = 4;

TextureOptions TextureOptionsOf(const TargetOptions& target) {
  return {.name = target.name,
          .format = target.format,
          .width = target.width,
          .height = target.height,
          .linear = target.linear};
}

// The number of samples to pass to glRenderbufferStorageMultisample, where 0 means a plain buffer.
int PossibleSamples(GLenum format, int wanted) {
  if (wanted <= 1) return 0;
  GLint most = 0;
  glGetInternalformativ(GL_RENDERBUFFER, format, GL_SAMPLES, 1, &most);
  // OpenGL lists the sample counts in descending order, so the one value asked for is the largest.
  // Wanting 8 where 4 is the most gives 4.
  return most > 1 ? std::min(wanted, most) : 0;
}

GLuint BindNewFrame() {
  GLuint frame = 0;
  glGenFramebuffers(1, &frame);
  glBindFramebuffer(GL_FRAMEBUFFER, frame);
  return frame;
}

// False when the GPU cannot draw into it.
bool ClearBoundFrame() {
  if (glCheckFramebufferStatus(GL_FRAMEBUFFER) != GL_FRAMEBUFFER_COMPLETE) return false;
  Gpu::Current()->Clear(Vec4(0));
  return true;
}

}  // namespace

RenderTexture::RenderTexture(const TargetOptions& options) : Texture(TextureOptionsOf(options)), target(options) {}

Owned<RenderTexture> RenderTexture::Create(const TargetOptions& options) {
  CheckOptions(TextureOptionsOf(options));
  if (options.samples < 1) throw ArgumentError("A target has one sample at least", "options");
  if (!Stage::Current().facts.targets.contains(options.format))
    throw NotSupportedError(Concat("This device cannot draw into the format of '", options.name, "'"));
  Owned<RenderTexture> texture(new RenderTexture(options));
  texture->MakeContents();
  return texture;
}

void RenderTexture::MakeContents() {
  // Repeated calls do nothing, so this can run before each drawing.
  if (hasContents || IsDying()) return;
  Allocate();
  hasContents = true;
  Gpu* gpu = Gpu::Current();
  if (!gpu) return;

  resolvedFrame = BindNewFrame();
  glFramebufferTexture2D(GL_FRAMEBUFFER, GL_COLOR_ATTACHMENT0, GL_TEXTURE_2D, handle, 0);
  bool usable = ClearBoundFrame();
  drawFrame = BindNewFrame();
  AttachBuffers();
  usable = usable && ClearBoundFrame();
  // Making the frames has changed the binding, so the former target must return before either way
  // out, the throw included.
  gpu->RestoreTarget();
  if (usable) return;
  // This also takes back `hasContents`, which was set before the check.
  ReleaseContents();
  throw NotSupportedError(Concat("The GPU cannot draw into '", name, "'"));
}

void RenderTexture::AttachBuffers() {
  const GLenum colorFormat = GlFormatOf(options).internal;
  const int samples = PossibleSamples(colorFormat, target.samples);
  const auto attach = [&](unsigned& buffer, GLenum attachment, GLenum format, std::size_t sampleBytes) {
    glGenRenderbuffers(1, &buffer);
    glBindRenderbuffer(GL_RENDERBUFFER, buffer);
    // Colour and depth must have the same number of samples, or the frame is incomplete; hence the
    // shared `samples`.
    glRenderbufferStorageMultisample(GL_RENDERBUFFER, samples, format, Width(), Height());
    glFramebufferRenderbuffer(GL_FRAMEBUFFER, attachment, GL_RENDERBUFFER, buffer);
    // A depth buffer of 100 x 50 with 4 samples counts as 4 * 100 * 50 * 4 = 80000 bytes.
    bufferBytes += sampleBytes * Width() * Height() * std::max(1, samples);
  };
  // Without samples the drawing lands in the texture directly; `sampleBuffer` stays 0, which tells
  // Resolve that there is nothing to copy.
  if (samples > 0)
    attach(sampleBuffer, GL_COLOR_ATTACHMENT0, colorFormat, BlockOf(options.format).bytes);
  else
    glFramebufferTexture2D(GL_FRAMEBUFFER, GL_COLOR_ATTACHMENT0, GL_TEXTURE_2D, handle, 0);
  if (target.depth) attach(depthBuffer, GL_DEPTH_ATTACHMENT, GL_DEPTH_COMPONENT24, DepthBytes);
  HeldBytes() += bufferBytes;
}

void RenderTexture::Resolve() const {
  if (!sampleBuffer) return;
  glBindFramebuffer(GL_READ_FRAMEBUFFER, drawFrame);
  glBindFramebuffer(GL_DRAW_FRAMEBUFFER, resolvedFrame);
  // A multisampled copy needs equal rectangles on both sides. The two bindings stay changed
  // afterwards.
  glBlitFramebuffer(0, 0, Width(), Height(), 0, 0, Width(), Height(), GL_COLOR_BUFFER_BIT, GL_NEAREST);
}

void RenderTexture::ReleaseContents() {
  RequireMainThread("Releasing a render texture");
  hasContents = false;
  if (!handle) return;
  // OpenGL ignores the name 0, so buffers that were not made need no check.
  for (unsigned* frame : {&drawFrame, &resolvedFrame}) glDeleteFramebuffers(1, frame);
  for (unsigned* buffer : {&sampleBuffer, &depthBuffer}) glDeleteRenderbuffers(1, buffer);
  drawFrame = resolvedFrame = sampleBuffer = depthBuffer = 0;
  // Taking the count and zeroing it in one step keeps a second release from subtracting it again.
  HeldBytes() -= std::exchange(bufferBytes, 0);
  Free();
}

void RenderTexture::Dispose() {
  ReleaseContents();
  Texture::Dispose();
}

}  // namespace engine
