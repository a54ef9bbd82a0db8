#pragma once

#include "engine/scene/scene_object.h"
#include "models/bundles/mobile_resource_manager.h"
#include "models/bundles/mobile_visual_index.h"
#include "settings/base.h"

namespace orvessa {

class BundleHandle;
class ContentDeliverySession;

// Templates that a release has ready-made for a phone's kind of textures. Bundles are opened on demand, under a budget
// for each of their groups. Main thread.
class MobileBundleResources final : public MainTasks {
 public:
  using Session = std::shared_ptr<ContentDeliverySession>;
  static constexpr const char* CatalogPath = "mobile-visuals.json";

  // Null on any other device than a phone, and when the release has none for it.
  static Task<std::shared_ptr<MobileBundleResources>> Open(Session session, CancelToken token);
  // "astc" or "etc2"
  static std::string DeviceVariant();
  static std::string JobID(std::string_view variant);

  MobileBundleResources(Session session, std::string job, MobileVisualIndex index);
  ~MobileBundleResources();
  // What is leased goes with its last lease.
  void Dispose();

  const MobileVisualIndex& Index() const { return index; }
  // Makes the files local, and opens none. Gives their size.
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
