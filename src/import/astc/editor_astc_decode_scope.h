#pragma once

#include <functional>
#include <memory>

#include "engine/render/texture.h"
#include "runtime/buffers.h"
#include "runtime/flow.h"
#include "runtime/task.h"
#include "settings/base.h"

namespace orvessa {

// Decodes ASTC to pixels without a GPU that supports it. Implemented by a tool for preparing content, which is not part
// of the project.
class IEditorASTCDecoder {
 public:
  // All levels, the largest first.
  using Read = std::function<Task<PooledBuffer>(CancelToken)>;

  virtual ~IEditorASTCDecoder() = default;
  virtual Task<Owned<Texture>> Decode(Read read, int width, int height, int blockSize, bool linear,
                                      CancelToken token) = 0;
};

// Imports that are started while it lives decode their textures with this decoder. Main thread.
class EditorASTCDecodeScope {
 public:
  explicit EditorASTCDecodeScope(std::shared_ptr<IEditorASTCDecoder> decoder);

  static std::shared_ptr<IEditorASTCDecoder> Current();

 private:
  runtime::detail::FlowScope scope;
};

}  // namespace orvessa
