/*
 * Prepares what an entry needs: it resolves the region, plans its first chunks and fetches the
 * character's model. EnsureNetworkFiles registers the download with StreamWork, which cancels the
 * previous download and any running request, and Prepare then works through the steps in order.
 * Only when all of them have succeeded is the planner handed to metadata for the entry.
 */
#include "host/streaming/network_files.h"

#include "content/update/game_download_plan.h"
#include "host/delivery/planned_geometry.h"
#include "host/streaming/stream_status.h"
#include "measure/lap_timer.h"
#include "models/bundles/mobile_bundle_resources.h"
#include "protocol/localization.h"
#include "runtime/log.h"
#include "world/streaming/region_planner.h"

namespace orvessa {

Task<> NetworkFiles::EnsureNetworkFiles(Vec3 position, std::string model, CancelToken token,
                                        GameProgressSink progress) {
  if (!stream.host.usesGameDelivery) co_return;
  // Ready also means that the bound release has become the active one.
  if (!stream.host.metadataReady) throw InvalidOperationError(L::T("Каталоги ресурсов ещё загружаются"));
  const HostOperation operation(stream.host);
  const CancelSource source(token);
  work.BeginFiles(source);
  const AtExit ended([&] { work.End(source); });
  const GameProgressSink both = MainThread::Forward(Guarded([this, source, progress](GameUpdateProgress report) {
    // Reports are forwarded to the main thread and may arrive after a newer download has begun.
    // They are dropped then, so they cannot overwrite its progress.
    if (!work.PreparesFiles(source)) return;
    ReportGameContent(stream.host, report);
    ReportTo(progress, std::move(report));
  }));
  co_await Prepare(position, model, source.Token(), both);
  // Replaces the notice of the last step, which would otherwise stay.
  SetGameContentNotice(stream.host, L::T("Ресурсы карты и персонажа проверены."));
}

Task<> NetworkFiles::Prepare(Vec3 position, std::string model, CancelToken token, GameProgressSink progress) {
  progress({GameUpdateStage::Preparing, L::T("Чтение списка ресурсов карты и персонажа…")});
  LapTimer timer;
  const std::string job = co_await index.ResolveNetworkRegion(position, token);
  timer.Lap("resolve");
  const RegionFiles files = co_await index.FilesOf(job, token);
  timer.Lap("bind");
  // Must come before the next step, which reads the path of the index.
  if (!files.Index()) throw DataError(L::T("В выбранной карте нет индекса потоковой загрузки"));
  const auto planner = co_await metadata.OpenPlanner(job, files.Index()->path, token);
  timer.Lap("window");
  // The opening decides whether a place without chunks is acceptable. A pack does not need the files of its chunks.
  if (!planner->Initial(position).empty() && !files.ServerPackFolder())
    ObserveNetworkPlan(stream, co_await planner->PlanInitial(position, token));
  timer.Lap("plan");
  if (!model.empty()) co_await PrepareModel(model, token, progress);
  timer.Lap("model");
  // Without this check, a cancelled download could still leave its planner behind for an entry
  // that is no longer wanted.
  token.ThrowIfCancelled();
  metadata.KeepForEntry(planner);
  LogInfo("OVWorldTiming prepare region=", job, timer.Describe());
}

Task<> NetworkFiles::PrepareModel(std::string model, CancelToken token, GameProgressSink progress) {
  // A model that the mobile bundles contain is prepared from them alone; its job and its geometry
  // file are not looked up.
  if (const auto bundles = stream.host.content.mobileVisuals; bundles && bundles->Index().Find(model)) {
    co_await bundles->PrepareAsync(model, token);
    co_return;
  }
  const std::shared_ptr<ContentDeliverySession> session = stream.host.content.models.session;
  const std::shared_ptr<Job> job = stream.host.content.models.jobs.Find(model);
  if (!job) throw DataError(L::T("Модель выбранного персонажа отсутствует в выпуске"));
  // The outputs are searched only after the job has been bound to the session.
  co_await jobs.BindJob(session, job, token);
  const auto found = std::ranges::find_if(job->outputs, [](const Output& file) { return file.path.ends_with(".glb"); });
  // The path is read through this iterator below, so it must not be the end.
  if (found == job->outputs.end()) throw DataError(L::T("Геометрия выбранного персонажа отсутствует"));

  const auto plan = std::make_shared<GameDownloadPlan>();
  co_await AddGeometry(plan, session, model, found->path, token);
  co_await plan->Ensure(token, progress);
}

}  // namespace orvessa
