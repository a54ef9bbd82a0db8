#pragma once

#include "engine/bundle.h"
#include "models/bundles/mobile_resource_manager.h"
#include "models/container/ov_model_loader.h"

namespace orvessa {

// An open bundle of templates, with leases on those that it needs. It holds model containers as "assets/NAME.ovm"; a
// material's texture is "textures/HASH" in it or in one of those: an ASTC chain, or without a block size an ETC2 file.
// All that was loaded from it goes with it. Main thread.
class BundleHandle final : public MainTasks {
 public:
  using Dependencies = std::vector<ResourceLease<BundleHandle*>>;

  BundleHandle(std::shared_ptr<Bundle> bundle, Dependencies dependencies)
      : dependencies(std::move(dependencies)), bundle(std::move(bundle)) {}
  ~BundleHandle();

  // An inactive template, loaded once. A failure stays, too.
  Task<Ref<SceneObject>> Asset(const std::string& path);

 private:
  Task<Ref<SceneObject>> LoadAsset(std::string path);
  Task<Ref<Texture>> TextureOf(const OVModelMaterialSpec& spec);
  Task<Ref<Texture>> LoadTexture(OVModelMaterialSpec spec);
  Task<std::optional<Bytes>> Read(std::string entry) const;
  template <class T>
  Ref<T> Keep(Owned<T> made);

  Dependencies dependencies;
  std::shared_ptr<Bundle> bundle;
  std::vector<Owned<Object>> loaded;  // not the bundle's own list: a worker that reads may be its last holder
  CancelSource lifetime;
  OVModelLoader loader;
  std::map<std::string, Task<Ref<SceneObject>>> assets;
  std::map<std::string, Task<Ref<Texture>>> textures;
};

}  // namespace orvessa
