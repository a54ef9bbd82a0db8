/*
 * Serves a model from the shared texture bank, or returns null so the caller can use the model's
 * own ASTC files. A load passes the MayServe gate, makes sure the GLB is delivered, reads it, gets
 * its texture bindings and only then starts the loader. Bindings are cached by the hash of the
 * GLB, so a model known to be incomplete is refused before its file is fetched. When the bank is
 * unavailable during a load and a companion exists, retryAt closes the gate for a while.
 */
#include "host/geometry/bank_geometry.h"

#include <set>

#include "content/delivery/content_delivery_session.h"
#include "engine/engine.h"
#include "host/geometry/texture_bank_geometry_loader.h"
#include "import/astc/image_profile_astc_manifest.h"
#include "import/pacing/glb_read_buffers.h"
#include "import/texture_bank/texture_bank.h"
#include "measure/asset_load_diagnostics.h"
#include "measure/game_performance.h"
#include "runtime/numbers.h"

namespace orvessa {
namespace {

// True when the model's own ASTC files can replace the bank. Call only while handling an error.
bool CompanionMayStandIn(const Job& job, const Output& geometry) {
  return TextureBank::IsUnavailable(std::current_exception()) &&
         job.FindOutput(Concat(geometry.path, ASTCCompanionSuffix));
}

Task<SharedBytes> ReadGlb(BankGeometry::Session session, Output geometry, CancelToken token) {
  auto stage = AssetLoadDiagnostics::Measure(AssetLoadStage::BankRead, token);
  SharedBytes glb = co_await GlbReadBuffers::ReadVerified(session->Root().string(), std::move(geometry), token);
  stage.Complete();
  co_return glb;
}

Task<> Ensure(ContentJobs* jobs, BankGeometry::Session session, std::shared_ptr<Job> job, Output geometry,
              CancelToken token) {
  auto stage = AssetLoadDiagnostics::Measure(AssetLoadStage::BankEnsure, token);
  co_await jobs->ContentFile(std::move(session), std::move(job), std::move(geometry), token);
  stage.Complete();
}

}  // namespace

// The subscription clears the hold when ContentBound fires, so newly bound content can try the
// bank without waiting out the 60 seconds.
BankGeometry::BankGeometry(HostState& host, ContentJobs& jobs, FilePath persistentRoot)
    : host(host),
      jobs(jobs),
      persistentRoot(std::move(persistentRoot)),
      loader(std::make_unique<TextureBankGeometryLoader>()),
      contentBound(host.ContentBound.Subscribe([this] { retryAt = 0; })) {}

BankGeometry::~BankGeometry() { StopTasks(); }

// A failure at 100 s sets retryAt to 160, so the bank is skipped at 159.9 and tried again at 160.
bool BankGeometry::IsHeldBack() const { return Engine::Current().frame.now < retryAt; }

bool BankGeometry::MayServe(const Session& session, const Output& geometry) {
  if (!host.content.gameTextureBank || !session || session != host.content.models.session || IsHeldBack()) return false;
  const Bindings known = bankBindings.TryGet(geometry.sha256);
  GamePerformance::Increment(known ? "world.bank_binding_cache_hits" : "world.bank_binding_cache_misses");
  // Unknown bindings pass, because the GLB must be read to learn whether they are complete;
  // LoadFrom and Prepare check again afterwards.
  return !known || known->Complete();
}

Task<LoadedImport> BankGeometry::LoadBankGeometry(Session session, std::shared_ptr<Job> job, Output geometry,
                                                  Ref<SceneObject> parent, CancelToken token) {
  if (job->verifiedCatalog || !MayServe(session, geometry)) co_return nullptr;
  const HostOperation operation(host);
  // The local pointer keeps this bank alive across the awaits and lets the handler see whether
  // another has replaced it.
  const std::shared_ptr<TextureBank> bank = host.content.gameTextureBank;
  try {
    co_return co_await LoadFrom(bank, session, job, geometry, parent, token);
  } catch (const Error& error) {
    if (!CompanionMayStandIn(*job, geometry)) throw;
    // A cancelled load must neither hold the bank back nor go on to the companion.
    token.ThrowIfCancelled();
    // Only the bank that failed is held back; one bound during the load is not blamed for it.
    if (bank == host.content.gameTextureBank) retryAt = Engine::Current().frame.now + SecondsHeldBack;
    LogWarning("OVTextureBank unavailable; using signed model companion · ", job->id, " · ", error.Message());
  }
  co_return nullptr;
}

Task<LoadedImport> BankGeometry::LoadFrom(std::shared_ptr<TextureBank> bank, Session session, std::shared_ptr<Job> job,
                                          Output geometry, Ref<SceneObject> parent, CancelToken token) {
  Bindings bindings = bankBindings.TryGet(geometry.sha256);
  CurveSource curves(persistentRoot, geometry, token);  // read while the file is fetched
  co_await Ensure(&jobs, session, job, geometry, token);
  const SharedBytes glb = co_await ReadGlb(session, geometry, token);
  if (!bindings) bindings = co_await ReadBindings(glb, geometry.sha256, token);
  // A model seen for the first time is refused here, after its GLB was fetched; while its bindings
  // stay cached, MayServe refuses the next request.
  if (!bindings->Complete()) co_return nullptr;
  token.ThrowIfCancelled();

  Task<LoadedImport> loading;
  {
    const auto scope = GamePerformance::Measure("World.BankLoadSyncStart");
    loading = loader->Load(glb, geometry.path, parent, bank, bindings, std::move(curves), token);
  }
  co_return co_await std::move(loading);
}

Task<BankGeometry::Bindings> BankGeometry::ReadBindings(SharedBytes glb, std::string sha256, CancelToken token) {
  auto stage = AssetLoadDiagnostics::Measure(AssetLoadStage::BankBinding, token);
  const Bindings bindings = co_await RunOnWorker([glb, token] {
    return std::make_shared<const TextureBankGeometryBindings>(TextureBankGeometryBindings::Read(*glb, token));
  });
  stage.Complete();
  bankBindings.Put(sha256, bindings, bindings->retainedBytes);
  co_return bindings;
}

Task<BankGeometry::Bindings> BankGeometry::BindingsOf(Session session, std::string jobId, Output geometry,
                                                      CancelToken token) {
  if (Bindings known = bankBindings.TryGet(geometry.sha256)) co_return known;
  co_await session->EnsureFile(std::move(jobId), geometry.path, token);
  co_return co_await ReadBindings(co_await ReadGlb(session, geometry, token), geometry.sha256, token);
}

Task<bool> BankGeometry::Prepare(Session session, std::shared_ptr<Job> job, Output geometry, CancelToken token) {
  if (!MayServe(session, geometry)) co_return false;
  const std::shared_ptr<TextureBank> bank = host.content.gameTextureBank;
  try {
    co_await Ensure(&jobs, session, job, geometry, token);
    const Bindings bindings = co_await BindingsOf(session, job->id, geometry, token);
    // A bank without preparation support still gives true for a complete model; its textures are
    // then not fetched ahead.
    if (bindings->Complete() && bank->SupportsPreparation()) co_await PrepareBankTextures(bank, bindings, token);
    co_return bindings->Complete();
  } catch (const Error&) {
    // An outage gives false here without setting retryAt, so only loads start a hold.
    if (!CompanionMayStandIn(*job, geometry)) throw;
  }
  co_return false;
}

Task<std::int64_t> BankGeometry::PrepareBankTextures(std::shared_ptr<TextureBank> bank, Bindings bindings,
                                                     CancelToken token) {
  // Images may share a texture: A, B, A with sizes 10 and 20 give two downloads, one after the
  // other, and 30 bytes.
  std::set<NamedTexture> seen;
  std::int64_t bytes = 0;
  for (const auto& [image, texture] : bindings->images)
    if (seen.insert(texture).second)
      bytes = AddChecked(bytes, co_await bank->Prepare(texture.id, texture.sourcePackage, token));
  co_return bytes;
}

}  // namespace orvessa
