/*
 * Takes one glTF import through loading, instantiation and handover, and records each step in the
 * trace and the stall log. Load comes first because it creates the import that the other steps
 * use, and Finish comes last because it gives up ownership. Load and Instantiate both go through
 * Run, which turns a false result into a DataError.
 */
#include "host/geometry/import_run.h"

#include "import/geometry/runtime_shader_resources.h"
#include "measure/game_performance.h"
#include "measure/stall_stage_log.h"
#include "runtime/files.h"

namespace orvessa {

Task<> ImportRun::Load(SharedBytes glb, std::string path, gltf::Settings settings, AddOns addOns, Step step) {
  {
    const auto stall = StallStageLog::Begin(step.create, "sync_elapsed", path);
    import = std::make_shared<gltf::Import>(trace.Agent(), RuntimeShaderResources::CreateMaterialGenerator(),
                                            std::move(addOns));
  }
  const auto load = [this, glb = std::move(glb), label = FilePath(path).stem().string(), settings](CancelToken stop) {
    return import->Load(glb, label, settings, std::move(stop));
  };
  return Run([this, load] { return trace.Load(load); }, std::move(step));
}

Task<> ImportRun::Turn() {
  co_await trace.Agent()->BreakPoint().Until(token);
  token.ThrowIfCancelled();
  // A nonzero id with a null reference means the instance was made and then destroyed; an id of 0
  // only means there is none yet.
  if (instance.Id() != 0 && !instance) throw CancelledError();
}

Task<> ImportRun::Instantiate(Ref<SceneObject> parent, Step step) {
  const std::int64_t clips = std::ssize(import->Clips());
  GamePerformance::Counter("Gltf.AnimationRegistrationClipInputs", clips);
  GamePerformance::Increment("Gltf.AnimationRegistrationClips", clips);
  return Run([this, parent] { return trace.Instantiate([this, parent] { return MakeInstance(parent); }); },
             std::move(step));
}

Task<bool> ImportRun::MakeInstance(Ref<SceneObject> parent) {
  instance = Owned<SceneObject>(co_await import->Instantiate(parent));
  co_return bool(instance);
}

Task<> ImportRun::Run(std::function<Task<bool>()> start, Step step) {
  Task<bool> running;
  {
    const auto stall = StallStageLog::Begin(step.invoke, "sync_elapsed");
    const auto scope = step.scope.empty() ? GamePerformance::Scope() : GamePerformance::Measure(step.scope);
    running = start();
  }
  const auto stall = StallStageLog::Begin(step.await, "await_wall");
  const bool succeeded = co_await running;
  // Checked before the result, so a step that failed because of a cancel is reported as cancelled
  // and not as bad data.
  token.ThrowIfCancelled();
  if (succeeded) co_return;
  const std::string problem = import->Problem();
  throw DataError(step.failure, problem.empty() ? nullptr : std::make_exception_ptr(DataError(problem)));
}

LoadedImport ImportRun::Finish() {
  trace.Complete();
  // The scene objects now belong to the caller's scene, and the destructor no longer destroys
  // them.
  instance.Release();
  return import;
}

}  // namespace orvessa
