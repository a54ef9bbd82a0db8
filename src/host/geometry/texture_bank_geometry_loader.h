#pragma once

#include "host/geometry/model_passes.h"
#include "import/texture_bank/texture_bank_geometry_bindings.h"

namespace orvessa {

class TextureBank;

// Imports a model whose images are textures of the bank. What fails or is cancelled leaves nothing behind. Main thread;
// its loads end with it.
class TextureBankGeometryLoader final : public MainTasks {
 public:
  using Bank = std::shared_ptr<TextureBank>;
  using Bindings = Snapshot<TextureBankGeometryBindings>;

  ~TextureBankGeometryLoader() { StopTasks(); }

  Task<LoadedImport> Load(SharedBytes geometry, std::string path, Ref<SceneObject> parent, Bank bank, Bindings bindings,
                          CurveSource curves, CancelToken token);
  // For materials without a texture: one of their name, from the groups that the model's images come from.
  static Task<NamedTextures> NamedMaterialTextures(Bank bank, Bindings bindings, CancelToken token);
};

}  // namespace orvessa
