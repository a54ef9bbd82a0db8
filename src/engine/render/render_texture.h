#pragma once

#include <cstddef>
#include <string>

#include "engine/render/texture.h"
#include "runtime/task.h"

namespace engine {

struct TargetOptions {
  std::string name{};
  int width = 0, height = 0;
  TextureFormat format = TextureFormat::Rgba8;
  bool depth = true, linear = false;
  int samples = 1;  // limited to what the device supports
};

// A texture that can be drawn into. It starts transparent black.
class RenderTexture : public Texture {
 public:
  static Owned<RenderTexture> Create(const TargetOptions& options);
  const TargetOptions& Target() const { return target; }
  bool HasContents() const { return hasContents; }
  void ReleaseContents();  // frees the memory; the next drawing brings it back

 protected:
  void Dispose() override;
  bool IsTarget() const override { return true; }

 private:
  friend class Canvas;
  friend class Gpu;
  explicit RenderTexture(const TargetOptions& options);
  void MakeContents();
  void AttachBuffers();
  void Resolve() const;

  TargetOptions target;
  bool hasContents = false;
  unsigned drawFrame = 0, resolvedFrame = 0, sampleBuffer = 0, depthBuffer = 0;
  std::size_t bufferBytes = 0;
};

// The largest level in the texture's own format, bottom row first. NotSupportedError for compressed formats and
// without graphics.
Bytes ReadPixels(const Texture& texture, int layer = 0);  // waits for the GPU
Task<Bytes> ReadPixelsLater(Ref<Texture> texture);        // the pixels of this moment, some frames later

}  // namespace engine
