/*
 * Opens the catalog of prebuilt templates for this device and hands out leases on them. Open picks
 * the texture variant, loads the catalog and compares it with the delivery job before an object
 * exists. AcquireAsync then finds a visual in the index, leases its bundle from the manager of the
 * bundle's group, and takes the template from that bundle. A manager that lacks a bundle calls
 * back into LoadBundle, which leases the dependencies through the same path, possibly from another
 * group.
 */
#include "models/bundles/mobile_bundle_resources.h"

#include "content/delivery/content_delivery_session.h"
#include "content/local/local_asset_reader.h"
#include "engine/device/device.h"
#include "engine/engine.h"
#include "measure/game_performance.h"
#include "models/bundles/bundle_handle.h"
#include "runtime/json.h"

namespace orvessa {
namespace {

constexpr std::int64_t LargestCatalog = 8 * Mebibyte;

struct Group {
  const char *name, *counter;
  std::int64_t budget;
};

// A bundle's group in the catalog must be one of these names, because AcquireBundle looks its
// manager up with at(), which throws for others.
constexpr Group Groups[] = {{"world", "Resources.WorldReservedBytes", 256 * Mebibyte},
                            {"actors", "Resources.ActorsReservedBytes", 192 * Mebibyte},
                            {"effects", "Resources.EffectsReservedBytes", 64 * Mebibyte}};

void CheckAgainstJob(const MobileVisualIndex& index, const ContentJobIndex& job) {
  // The job lists the bundles and the catalog itself: 12 bundles require exactly 13 files.
  Demand(index.BundleIDs().size() + 1 == job.Files().size(), "Mobile job contains undeclared payloads");
  for (const std::string& id : index.BundleIDs()) {
    const DeclaredFile& listed = index.Bundle(id).file;
    const CatalogDeliveryFile& signedFile = job.File(listed.path);
    Demand(signedFile.sha256 == listed.sha256 && signedFile.bytes == listed.bytes, "Bundle differs from signed role");
  }
}

}  // namespace

std::string MobileBundleResources::DeviceVariant() {
  const std::set<TextureFormat>& formats = Engine::Current().device.facts.textures;
  // Both block sizes are required; a device with only one of them gets "etc2".
  return formats.contains(TextureFormat::Astc6x6) && formats.contains(TextureFormat::Astc8x8) ? "astc" : "etc2";
}

std::string MobileBundleResources::JobID(std::string_view variant) { return Concat("mobile-visuals-", variant); }

Task<std::shared_ptr<MobileBundleResources>> MobileBundleResources::Open(Session session, CancelToken token) {
  const DeviceFacts device = Engine::Current().device.facts;
  const std::string variant = DeviceVariant(), id = JobID(variant);
  const auto isOurs = [&](const ContentDeliveryJob& job) { return job.id == id && job.kind == "model-index"; };
  if (!device.isPhone || std::ranges::none_of(session->Jobs(), isOurs)) co_return nullptr;
  // Tested only after the job was found, so a release without bundles gives null on such a phone,
  // not an error.
  if (variant == "etc2" && !device.textures.contains(TextureFormat::Etc2Rgba8))
    throw NotSupportedError("No supported mobile texture profile");

  const Snapshot<ContentJobIndex> job = co_await session->LoadJob(id, token);
  const CatalogDeliveryFile& file = job->File(CatalogPath);
  // Checked against the declared size, before anything is downloaded.
  Demand(file.bytes <= LargestCatalog, "Mobile visual catalog exceeds limit");
  co_await session->EnsureFile(id, file.path, token);
  Bytes text =
      co_await LocalAssetReader::ReadVerified(session->Root().string(), {file.path, file.sha256, file.bytes}, token);
  MobileVisualIndex index = co_await RunOnWorker([&] {
    MobileVisualIndex read(FromJson<MobileVisualCatalog>(SkipMark(AsText(text))));
    Demand(read.Variant() == variant && read.EngineVersion() == device.engineVersion,
           "Mobile visual catalog targets another runtime");
    // Done before the index is returned, so a mismatch in any bundle's path, hash or size rejects
    // the whole catalog.
    CheckAgainstJob(read, *job);
    return read;
  });
  co_return std::make_shared<MobileBundleResources>(std::move(session), id, std::move(index));
}

MobileBundleResources::MobileBundleResources(Session session, std::string job, MobileVisualIndex visuals)
    : session(std::move(session)), job(std::move(job)), index(std::move(visuals)) {
  // Budgets count the memory a bundle takes once resident, not the size of its file. The function
  // and LoadBundle are bound to `this`, so the object must stay at its address.
  const auto size = [this](const std::string& id) { return index.Bundle(id).residentBytes; };
  for (const Group& group : Groups)
    managers[group.name] =
        std::make_unique<Manager>(group.budget, size, std::bind_front(&MobileBundleResources::LoadBundle, this));
}

MobileBundleResources::~MobileBundleResources() {
  // Stops this object's tasks before the managers that they use are disposed.
  StopTasks();
  Dispose();
}

void MobileBundleResources::Dispose() {
  disposed = true;
  // After an explicit call the destructor gets here again, so a manager must bear being disposed
  // twice.
  for (const auto& [group, manager] : managers) manager->Dispose();
}

const MobileVisualAsset& MobileBundleResources::Visual(const std::string& id, int lod) const {
  if (disposed) throw DisposedError("MobileBundleResources");
  const MobileVisualAsset* visual = index.Find(id, lod);
  Demand(visual != nullptr, "Mobile visual absent");
  return *visual;
}

Task<std::int64_t> MobileBundleResources::PrepareAsync(std::string visualID, CancelToken token, int lod) {
  std::int64_t bytes = 0;
  for (const std::string& id : index.Closure(Visual(visualID, lod).bundle)) {
    const DeclaredFile& file = index.Bundle(id).file;
    co_await session->EnsureFile(job, file.path, token);
    // Counts every file in the closure, whether or not it had to be fetched.
    bytes += file.bytes;
  }
  co_return bytes;
}

Task<ResourceLease<Ref<SceneObject>>> MobileBundleResources::AcquireAsync(std::string visualID, CancelToken token,
                                                                          int lod) {
  const MobileVisualAsset& visual = Visual(visualID, lod);
  ResourceLease<BundleHandle*> bundle = co_await AcquireBundle(visual.bundle, token);
  // The token ends only this caller's wait. It is not passed to Asset, because others may be
  // waiting for the same template.
  const Ref<SceneObject> made = co_await bundle.Value()->Asset(visual.asset).Until(token);
  token.ThrowIfCancelled();
  // Dispose may have run during the waits above, after Visual made its check.
  if (disposed) throw DisposedError("MobileBundleResources");
  // The callback does nothing; what matters is its capture. It holds the bundle's lease for as
  // long as the template's lease lives, and the bundle owns the template.
  co_return ResourceLease(made, Subscription([bundle = std::move(bundle)] {}));
}

Task<ResourceLease<BundleHandle*>> MobileBundleResources::AcquireBundle(const std::string& id,
                                                                        const CancelToken& token) {
  return managers.at(index.Bundle(id).group)->AcquireAsync(id, token);
}

Task<std::unique_ptr<BundleHandle>> MobileBundleResources::LoadBundle(std::string id, CancelToken token) {
  const MobileVisualBundle& row = index.Bundle(id);
  BundleHandle::Dependencies dependencies;
  // Dependencies are leased before this bundle is opened, and BundleHandle keeps the leases. If a
  // later step throws, the local vector gives them back.
  for (const std::string& needed : *row.dependencies) dependencies.push_back(co_await AcquireBundle(needed, token));
  const FilePath path = co_await session->EnsureFile(job, row.file.path, token);
  token.ThrowIfCancelled();
  std::shared_ptr<Bundle> bundle = co_await Bundle::Open(path);
  Demand(bundle != nullptr, "The engine was unable to open the mobile bundle " + id);
  // Cancellation may have come while the bundle was opening; the local pointer then gives up its
  // share.
  token.ThrowIfCancelled();
  co_return std::make_unique<BundleHandle>(std::move(bundle), std::move(dependencies));
}

// Repeated, because an idle bundle may hold a lease on one of a group that was trimmed before it.
void MobileBundleResources::TrimUnused() {
  // One round for each group covers the longest chain across the three. Groups are visited as
  // actors, effects, world: if an idle world bundle leases one of effects, which leases one of
  // actors, the first round frees world, the second effects and the third actors.
  for (std::size_t round = 0; round < managers.size(); ++round)
    for (const auto& [group, manager] : managers) manager->TrimUnused();
}

std::int64_t MobileBundleResources::ReservedBytes(const std::string& group) const {
  return managers.at(group)->ReservedBytes();
}

void MobileBundleResources::SamplePerformance() const {
  for (const Group& group : Groups) GamePerformance::Counter(group.counter, ReservedBytes(group.name));
}

}  // namespace orvessa
