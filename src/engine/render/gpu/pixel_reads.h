#pragma once

#include <vector>

#include "engine/render/texture.h"
#include "runtime/task.h"

namespace engine {

// Reads textures asynchronously: the reads wait for the GPU while frames go on.
class PixelReads {
 public:
  ~PixelReads();  // cancels what is left
  Task<Bytes> Begin(const Texture& texture);
  void Poll();  // once a frame

 private:
  struct Read {
    TextureOptions options;
    unsigned buffer;
    void* fence;
    TaskSource<Bytes> result;
  };
  static void Complete(Read& read);
  static void Free(Read& read);

  std::vector<Read> waiting;
};

}  // namespace engine
