#pragma once

#include "content/delivery/bounded_metadata_cache.h"
#include "engine/scene/scene_object.h"
#include "host/delivery/content_jobs.h"
#include "import/pacing/loaded_import.h"
#include "import/texture_bank/texture_bank_geometry_bindings.h"

namespace orvessa {

class TextureBankGeometryLoader;

// Loads models whose textures are all in the texture bank. For other models it returns nothing, and the model's own
// ASTC files are used. Main thread.
class BankGeometry final : public MainTasks {
 public:
  using Session = std::shared_ptr<ContentDeliverySession>;
  using Bindings = Snapshot<TextureBankGeometryBindings>;
  static constexpr double SecondsHeldBack = 60;

  BankGeometry(HostState& host, ContentJobs& jobs, FilePath persistentRoot);
  ~BankGeometry();

  Task<LoadedImport> LoadBankGeometry(Session session, std::shared_ptr<Job> job, Output geometry,
                                      Ref<SceneObject> parent, CancelToken token);
  // Downloads the GLB and its textures. Returns false for a model that cannot be loaded this way.
  Task<bool> Prepare(Session session, std::shared_ptr<Job> job, Output geometry, CancelToken token);
  // Downloads each texture once. Returns the total size of the downloads. Any thread.
  static Task<std::int64_t> PrepareBankTextures(std::shared_ptr<TextureBank> bank, Bindings bindings,
                                                CancelToken token);
  // Returns the bindings of a delivered GLB, which is downloaded unless they are cached.
  Task<Bindings> BindingsOf(Session session, std::string jobId, Output geometry, CancelToken token);

  // True for a while after the bank was unreachable.
  bool IsHeldBack() const;
  const BoundedMetadataCache<TextureBankGeometryBindings>& KnownBindings() const { return bankBindings; }

 private:
  bool MayServe(const Session& session, const Output& geometry);
  Task<LoadedImport> LoadFrom(std::shared_ptr<TextureBank> bank, Session session, std::shared_ptr<Job> job,
                              Output geometry, Ref<SceneObject> parent, CancelToken token);
  Task<Bindings> ReadBindings(SharedBytes glb, std::string sha256, CancelToken token);

  HostState& host;
  ContentJobs& jobs;
  const FilePath persistentRoot;
  const std::unique_ptr<TextureBankGeometryLoader> loader;
  BoundedMetadataCache<TextureBankGeometryBindings> bankBindings{256, 4 * Mebibyte};  // by the hash of the GLB
  double retryAt = 0;
  Subscription contentBound;
};

}  // namespace orvessa
