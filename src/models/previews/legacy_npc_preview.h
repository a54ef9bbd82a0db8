#pragma once

#include <map>
#include <memory>
#include <string>
#include <vector>

#include "content/cache/delivered_file.h"
#include "models/materials/legacy_surface_materials.h"
#include "runtime/task.h"

namespace orvessa {

// A packaged folder with one old model and all that its two materials are made of. Immutable.
class LegacyNPCPreview {
 public:
  static constexpr const char* ModelId = "model-6f1d0c9a7be24c58a3d5e0b791f2846c";

  struct Model {
    std::string id, name, path, sha256;
    std::int64_t bytes = 0;
    std::vector<MaterialGraph> graphs;  // one for each slot

    DeclaredFile File() const { return {path, sha256, bytes}; }
  };

  // Reads and checks everything but the model's own file. `hash` is that of the folder's index.
  static Task<std::shared_ptr<const LegacyNPCPreview>> Open(std::string root, std::string hash, CancelToken token);

  const Model& Source() const { return model; }
  const std::string& Root() const { return root; }
  Task<Bytes> ReadModel(CancelToken token) const;
  // Applies the materials to an instance of the model. Main thread.
  std::unique_ptr<LegacySurfaceMaterials> Bind(const SceneObject& instance) const;

 private:
  LegacyNPCPreview() = default;

  std::string root, imageManifestSha256;
  Model model;
  std::map<std::string, Bytes, std::less<>> images;  // by path in the image set, including its manifest
};

}  // namespace orvessa
