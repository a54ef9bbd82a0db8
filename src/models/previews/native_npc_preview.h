#pragma once

#include <map>
#include <memory>
#include <string>
#include <vector>

#include "models/materials/recovered_native_model_materials.h"
#include "models/previews/model_animation_bank.h"
#include "runtime/collections.h"
#include "runtime/task.h"

namespace orvessa {

// A packaged set of captured NPC models with their material data and clips. It consists of one or two groups, which are
// opened together or not at all. Immutable.
class NativeNPCPreview {
 public:
  struct Group;  // data shared by the models of one group

  struct Model {
    std::string id, name, path, sha256;
    std::int64_t bytes = 0;
    std::string renderUnavailable, unavailableReason;  // renderUnavailable is empty for a model that can be drawn
    std::string animationRoot, sourceSha256;           // animationRoot is empty for a model without its own clips
    std::int64_t npcId = 0;
    int vertices = 0;
    std::vector<RecoveredMaterialSlot> nativeSlots;
    DeclaredFile animationManifest;

    Snapshot<ModelAnimationBank> animationBank{};
    std::shared_ptr<const Group> owner{};

    bool IsAvailable() const { return renderUnavailable.empty(); }
    DeclaredFile File() const { return {path, sha256, bytes}; }
  };

  static Task<std::shared_ptr<const NativeNPCPreview>> Open(std::string root, std::string manifestHash,
                                                            CancelToken token, bool allowGroups = true);

  const std::vector<Snapshot<Model>>& Models() const { return models; }
  const std::string& Profile() const { return profile; }
  int AvailableModels() const;

  // The functions below throw for a model of another preview.
  const std::string& RootFor(const Model& model) const;
  std::string AnimationRootFor(const Model& model) const;
  Task<Bytes> ReadModel(const Model& model, CancelToken token) const;
  // Applies the materials to an instance of the model. Main thread. NotSupportedError with the reason when it cannot be
  // drawn.
  std::unique_ptr<RecoveredNativeModelMaterials> Bind(const SceneObject& instance, const Model& model) const;

 private:
  struct Manifest;

  NativeNPCPreview() = default;
  static Task<std::shared_ptr<const NativeNPCPreview>> OpenGroups(std::string root, std::shared_ptr<Manifest> manifest,
                                                                  CancelToken token);
  static Task<> OpenClips(Model* model, std::string root, std::vector<DeclaredFile> files, CancelToken token);
  const Group& Owner(const Model& model) const;

  std::vector<Snapshot<Model>> models;
  std::string profile, recoveryGroup;
};

}  // namespace orvessa
