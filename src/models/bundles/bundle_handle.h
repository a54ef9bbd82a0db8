#pragma once

#include "engine/bundle.h"
#include "models/bundles/mobile_resource_manager.h"
#include "models/container/ov_model_loader.h"

namespace orvessa {

// An open bundle of templates, with leases on the bundles that it needs. It holds model containers as
// "assets/NAME.ovm"; a material's texture is "textures/HASH" in this bundle or in one that it needs: an ASTC chain, or
// without a block size an ETC2 file. Everything loaded from the bundle is destroyed with it. Main thread.
class BundleHandle final : public MainTasks {
 public:
  using Dependencies = std::vector<ResourceLease<BundleHandle*>>;

  BundleHandle(std::shared_ptr<Bundle> bundle, Dependencies dependencies)
      : dependencies(std::move(dependencies)), bundle(std::move(bundle)) {}
  ~BundleHandle();

  // Returns an inactive template, which is loaded once. A failure is remembered too.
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
  std::vector<Owned<Object>> loaded;  // must not be owned by the bundle, which a reading worker may release last
  CancelSource lifetime;
  OVModelLoader loader;
  std::map<std::string, Task<Ref<SceneObject>>> assets;
  std::map<std::string, Task<Ref<Texture>>> textures;
};

}  // namespace orvessa
