/*
 * Copies a texture's pixels from the GPU into bytes, either at once or through a buffer that is
 * collected in a later frame. Both ways attach the texture to a short-lived framebuffer, read four
 * channels a pixel and then repack them into the texture's own format. Begin queues a read behind
 * a fence, and Poll hands out finished reads from the oldest on. Buffers and fences belong to the
 * queue until Free deletes them.
 */
#include "engine/render/gpu/pixel_reads.h"

#include <cstring>

#include "engine/render/gpu/gl.h"
#include "engine/render/gpu/gpu.h"
#include "runtime/numbers.h"

namespace engine {
namespace {

// True when the texture is read as floats: every GPU returns four bytes or four floats a pixel, whatever the format.
bool GivesFloats(const TextureOptions& options) { return GlFormatOf(options).type != GL_UNSIGNED_BYTE; }

// The size of what glReadPixels writes, not of the texture's own format. A 2 by 2 R8 texture needs
// 16 bytes here, and a half float one of the same size needs 64.
std::size_t GivenBytes(const TextureOptions& options) {
  return PictureBytes(GivesFloats(options) ? TextureFormat::RgbaFloat : TextureFormat::Rgba8, options.width,
                      options.height);
}

Bytes InOwnFormat(Bytes given, const TextureOptions& options) {
  Bytes own;
  const std::size_t pixelCount = static_cast<std::size_t>(options.width) * options.height;
  if (options.format == TextureFormat::R8) {
    // Red is the first of four bytes, so pixel 2 is taken from byte 8.
    for (std::size_t pixel = 0; pixel < pixelCount; ++pixel) own.push_back(given[pixel * 4]);
    return own;
  }
  if (GlFormatOf(options).type != GL_HALF_FLOAT) return given;
  const std::size_t channels = BlockOf(options.format).bytes / sizeof(std::uint16_t);
  own.resize(pixelCount * channels * sizeof(std::uint16_t));
  for (std::size_t i = 0; i < pixelCount * channels; ++i) {
    // Steps over the channels that the format lacks. With 2 channels, i = 5 is the second channel
    // of pixel 2, which lies at float 2 * 4 + 1 = 9.
    const float value = ReadLittle<float>(given, (i / channels * 4 + i % channels) * sizeof(float));
    WriteLittle<std::uint16_t>(own, i * sizeof(std::uint16_t), ToHalf(value));
  }
  return own;
}

// False for a render texture without contents, which counts as transparent black.
bool CheckReadable(const Texture& texture, int layer) {
  Gpu::Require("Reading pixels");
  if (IsCompressed(texture.Options().format)) throw NotSupportedError("A compressed texture cannot be read");
  // A texture that is no array has 0 layers, and still accepts layer 0.
  if (layer < 0 || layer >= std::max(1, texture.Options().layers)) throw ArgumentError("No such layer", "layer");
  return Gpu::HandleOf(texture) != 0;
}

// Sized in the texture's own format instead of by GivenBytes, because this result does not pass
// through InOwnFormat.
Bytes Nothing(const TextureOptions& options) {
  return Bytes(PictureBytes(options.format, options.width, options.height));
}

// While a pixel pack buffer is bound, `to` is an offset into it and the call need not wait for the
// GPU. Otherwise it is an address, and the call blocks until the pixels are there.
void Fetch(const Texture& texture, int layer, void* to) {
  const TextureOptions& options = texture.Options();
  GLuint frame = 0;
  glGenFramebuffers(1, &frame);
  glBindFramebuffer(GL_READ_FRAMEBUFFER, frame);
  if (options.layers > 0)
    glFramebufferTextureLayer(GL_READ_FRAMEBUFFER, GL_COLOR_ATTACHMENT0, Gpu::HandleOf(texture), 0, layer);
  else
    glFramebufferTexture2D(GL_READ_FRAMEBUFFER, GL_COLOR_ATTACHMENT0, GL_TEXTURE_2D, Gpu::HandleOf(texture), 0);
  glReadPixels(0, 0, options.width, options.height, GL_RGBA, GivesFloats(options) ? GL_FLOAT : GL_UNSIGNED_BYTE, to);
  glDeleteFramebuffers(1, &frame);
  // Deleting the bound framebuffer leaves the default one bound for reading, so the target has to
  // be bound again.
  Gpu::Current()->RestoreTarget();
}

}  // namespace

Bytes ReadPixels(const Texture& texture, int layer) {
  if (!CheckReadable(texture, layer)) return Nothing(texture.Options());
  Bytes given(GivenBytes(texture.Options()));
  Fetch(texture, layer, given.data());
  return InOwnFormat(std::move(given), texture.Options());
}

Task<Bytes> ReadPixelsLater(Ref<Texture> texture) { return Gpu::Require("Reading pixels").reads.Begin(*texture); }

PixelReads::~PixelReads() {
  for (Read& read : waiting) {
    read.result.SetCancelled({});
    Free(read);
  }
}

// Reads layer 0 only. The copy is queued before this returns, so later drawing into the texture
// does not alter the result.
Task<Bytes> PixelReads::Begin(const Texture& texture) {
  if (!CheckReadable(texture, 0)) return Task<Bytes>::Done(Nothing(texture.Options()));
  Read& read = waiting.emplace_back(Read{texture.Options(), 0, nullptr, TaskSource<Bytes>()});
  glGenBuffers(1, &read.buffer);
  glBindBuffer(GL_PIXEL_PACK_BUFFER, read.buffer);
  glBufferData(GL_PIXEL_PACK_BUFFER, GivenBytes(read.options), nullptr, GL_STREAM_READ);
  Fetch(texture, 0, nullptr);
  // If it stayed bound, the next ReadPixels would have its address taken for an offset.
  glBindBuffer(GL_PIXEL_PACK_BUFFER, 0);
  // Placed after the read, so that its signal means that the buffer is filled.
  read.fence = glFenceSync(GL_SYNC_GPU_COMMANDS_COMPLETE, 0);
  return read.result.Task();
}

// A timeout of 0 makes this a mere question. Fences signal in the order of their creation, so when
// the oldest is not done, the later ones need no look.
void PixelReads::Poll() {
  while (!waiting.empty()) {
    Read& oldest = waiting.front();
    if (glClientWaitSync(static_cast<GLsync>(oldest.fence), GL_SYNC_FLUSH_COMMANDS_BIT, 0) == GL_TIMEOUT_EXPIRED)
      return;
    Complete(oldest);
    Free(oldest);
    waiting.erase(waiting.begin());
  }
}

void PixelReads::Complete(Read& read) {
  const std::size_t size = GivenBytes(read.options);
  glBindBuffer(GL_PIXEL_PACK_BUFFER, read.buffer);
  if (const auto* given = static_cast<const Byte*>(glMapBufferRange(GL_PIXEL_PACK_BUFFER, 0, size, GL_MAP_READ_BIT))) {
    // The bytes are copied out first, since the mapped address ends with glUnmapBuffer.
    read.result.SetResult(InOwnFormat(Bytes(given, given + size), read.options));
    glUnmapBuffer(GL_PIXEL_PACK_BUFFER);
  } else {
    read.result.SetError(std::make_exception_ptr(NotSupportedError("The GPU does not hand out the pixels")));
  }
  glBindBuffer(GL_PIXEL_PACK_BUFFER, 0);
}

void PixelReads::Free(Read& read) {
  glDeleteBuffers(1, &read.buffer);
  glDeleteSync(static_cast<GLsync>(read.fence));
}

}  // namespace engine
