#pragma once

#include "engine/scene/scene_object.h"
#include "models/bundles/mobile_resource_manager.h"
#include "models/bundles/mobile_visual_index.h"
#include "settings/base.h"

namespace orvessa {

class BundleHandle;
class ContentDeliverySession;

// Prebuilt templates of a release, with textures in a format for phones. Bundles are opened on demand, under a separate
// memory budget for each group. Main thread.
class MobileBundleResources final : public MainTasks {
 public:
  using Session = std::shared_ptr<ContentDeliverySession>;
  static constexpr const char* CatalogPath = "mobile-visuals.json";

  // Returns null on devices other than phones, and when the release has no bundles for the device.
  static Task<std::shared_ptr<MobileBundleResources>> Open(Session session, CancelToken token);
  // "astc" or "etc2"
  static std::string DeviceVariant();
  static std::string JobID(std::string_view variant);

  MobileBundleResources(Session session, std::string job, MobileVisualIndex index);
  ~MobileBundleResources();
  // Frees everything. Leased templates stay until their last lease ends.
  void Dispose();

  const MobileVisualIndex& Index() const { return index; }
  // Downloads the files without opening them. Returns their total size.
  Task<std::int64_t> PrepareAsync(std::string visualID, CancelToken token, int lod = 0);
  // The template is inactive, and good while the lease lives.
  Task<ResourceLease<Ref<SceneObject>>> AcquireAsync(std::string visualID, CancelToken token, int lod = 0);
  void TrimUnused();
  std::int64_t ReservedBytes(const std::string& group) const;
  void SamplePerformance() const;

 private:
  using Manager = MobileResourceManager<BundleHandle>;

  const MobileVisualAsset& Visual(const std::string& id, int lod) const;
  Task<ResourceLease<BundleHandle*>> AcquireBundle(const std::string& id, const CancelToken& token);
  Task<std::unique_ptr<BundleHandle>> LoadBundle(std::string id, CancelToken token);

  const Session session;
  const std::string job;
  const MobileVisualIndex index;
  std::map<std::string, std::unique_ptr<Manager>> managers;  // by group
  bool disposed = false;
};

}  // namespace orvessa
