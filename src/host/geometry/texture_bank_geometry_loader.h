#pragma once

#include "host/geometry/model_passes.h"
#include "import/texture_bank/texture_bank_geometry_bindings.h"

namespace orvessa {

class TextureBank;

// Imports a model whose images are textures of the bank. A failed or cancelled load leaves nothing behind. Main thread;
// loads are cancelled when the loader is destroyed.
class TextureBankGeometryLoader final : public MainTasks {
 public:
  using Bank = std::shared_ptr<TextureBank>;
  using Bindings = Snapshot<TextureBankGeometryBindings>;

  ~TextureBankGeometryLoader() { StopTasks(); }

  Task<LoadedImport> Load(SharedBytes geometry, std::string path, Ref<SceneObject> parent, Bank bank, Bindings bindings,
                          CurveSource curves, CancelToken token);
  // Finds textures for materials without one: by the material's name, in the groups of the model's other images.
  static Task<NamedTextures> NamedMaterialTextures(Bank bank, Bindings bindings, CancelToken token);
};

}  // namespace orvessa
