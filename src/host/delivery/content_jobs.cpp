/*
 * Turns the jobs of a delivery session into host jobs and finds their files on the device.
 * RoleJobs lists them without outputs, BindJob fills the outputs from the delivered index, and
 * ContentFile takes one such output and returns its path.
 */
#include "host/delivery/content_jobs.h"

#include "content/delivery/content_delivery_session.h"
#include "measure/asset_load_diagnostics.h"
#include "models/catalogs/external_model_content.h"
#include "protocol/localization.h"

namespace orvessa {

RoleContent ContentJobs::RoleJobs(std::shared_ptr<ContentDeliverySession> session, const char* kind) {
  RoleContent content{.session = std::move(session)};
  // Read through content.session, because the parameter was emptied by the move.
  for (const ContentDeliveryJob& job : content.session->Jobs()) {
    if (job.kind == kind) content.jobs.Add({.id = job.id, .kind = kind, .status = Job::Converted});
  }
  return content;
}

Task<> ContentJobs::BindJob(std::shared_ptr<ContentDeliverySession> session, std::shared_ptr<Job> job,
                            CancelToken token) {
  const auto flow = AssetLoadDiagnostics::BeginFlow(job->id);
  auto stage = AssetLoadDiagnostics::Measure(AssetLoadStage::BindJob, token);
  if (session && session == host.content.regions.session && job->kind == Job::Maps && trimWorldRegionMetadata)
    trimWorldRegionMetadata(job->id);
  if (session && job->outputs.empty()) {
    const CancelSource wanted(token, host.lifetime.Token());
    // The model catalog belongs to the bound models session, so jobs of other sessions are not
    // checked against it.
    const auto catalog = session == host.content.models.session ? host.content.externalModels : nullptr;
    const Snapshot<ContentJobIndex> delivered = co_await session->LoadJob(job->id, wanted.Token());
    if (catalog) catalog->ValidateModelJob(*delivered);
    wanted.Token().ThrowIfCancelled();
    // Another loader may have bound the job meanwhile, and be reading its outputs.
    if (job->outputs.empty()) {
      // Outputs are added after validation and the cancel check, so a rejected or cancelled job
      // keeps none.
      for (const CatalogDeliveryFile& file : delivered->Files())
        job->outputs.push_back({file.path, file.sha256, file.bytes});
    }
  }
  stage.Complete();
}

Task<std::string> ContentJobs::ContentFile(std::shared_ptr<ContentDeliverySession> session, std::shared_ptr<Job> job,
                                           Output file, CancelToken token) {
  token.ThrowIfCancelled();
  if (!session) co_return LocalRoot(*job) + "/" + file.path;

  const CancelSource wanted(token, host.lifetime.Token());
  // Lives as long as this coroutine's frame. Progress forwarded to the main thread can arrive
  // later; the expired weak pointer then stops it from overwriting a newer status.
  const auto preparing = std::make_shared<char>();
  const auto show = [this, still = std::weak_ptr(preparing), token = wanted.Token()](ContentFileProgress progress) {
    if (still.expired() || token.IsCancelled()) return;
    host.status = L::F("Подготовка 3D-ресурса: {0}/{1} частей", progress.readyChunks, progress.totalChunks);
  };
  const FilePath path = co_await session->EnsureFile(job->id, file.path, wanted.Token(), MainThread::Forward(show));
  co_return path.string();
}

}  // namespace orvessa
