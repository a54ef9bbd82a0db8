/*
 * Puts a model into the scene from a geometry file without clips, then imports clips one at a time
 * on request. Load reads and instantiates the geometry and gives it a clip player. Select reads
 * the clip's own file, checks it, and only then exchanges the active clip on that player. Owns and
 * ReleaseClip keep the exchange away from clips that other code has added to the same player.
 */
#include "models/previews/selective_model_animation.h"

#include "content/local/local_asset_reader.h"
#include "engine/gltf/import.h"
#include "import/geometry/runtime_shader_resources.h"
#include "import/pacing/import_load_diagnostics.h"
#include "runtime/demand.h"

namespace orvessa {
namespace {

struct Loading {
  LoadedImport import;
  ImportTrace trace;

  // The import needs the trace's agent, but is declared before the trace and so initialised
  // earlier. It is therefore created in the body.
  explicit Loading(const CancelToken& token) : trace(ImportKind::Preview, token) {
    import = std::make_shared<gltf::Import>(trace.Agent(), RuntimeShaderResources::CreateMaterialGenerator());
  }
};

Task<> LoadFile(Loading* run, SharedBytes glb, std::string label, const char* failure, CancelToken token) {
  // The lambda holds its own shares of the import and the bytes, so it does not depend on the
  // locals of LoadFile.
  const auto load = [import = run->import, glb, label](CancelToken stop) {
    return import->Load(glb, label, {}, std::move(stop));
  };
  const bool loaded = co_await run->trace.Load(load);
  if (!loaded) throw DataError(failure, std::make_exception_ptr(DataError(run->import->Problem())));
  token.ThrowIfCancelled();
}

// Takes the import by value, so that the coroutine's frame keeps it alive even after the lambda
// that started it is gone.
Task<bool> Instantiate(LoadedImport import, Ref<SceneObject> parent) {
  co_return bool(co_await import->Instantiate(parent));
}

}  // namespace

// Not a coroutine: an exception from ValidateBlob reaches the caller at the call itself, before
// any reading starts.
Task<Bytes> SelectiveModelAnimation::Read(std::string root, DeliveredFile blob, CancelToken token) {
  ValidateBlob(blob);
  return LocalAssetReader::ReadVerified(std::move(root), {blob.path, blob.sha256, blob.bytes}, std::move(token));
}

Task<std::unique_ptr<SelectiveModelAnimation>> SelectiveModelAnimation::Load(std::string root,
                                                                             Snapshot<ModelAnimationBank> bank,
                                                                             Ref<SceneObject> parent,
                                                                             CancelToken token) {
  if (!bank || !parent) throw ArgumentError("Model bank and parent required");
  const SharedBytes glb = Share(co_await Read(root, bank->Geometry(), token));

  Loading run(token);
  co_await LoadFile(&run, glb, "geometry", "Animation bank geometry import failed", token);
  Demand(run.import->Clips().empty(), "Selective geometry contains eager animations");

  // Owned from here on, so a failure or cancellation below also removes the partly built model
  // from the scene.
  Owned<SceneObject> model(SceneObject::Create("Selective animated model", parent.Get()));
  const auto instantiate = [import = run.import, place = Ref<SceneObject>(*model)] {
    return Instantiate(import, place);
  };
  Demand(co_await run.trace.Instantiate(instantiate), "Selective model instantiation failed");
  token.ThrowIfCancelled();
  // The constructor finds this player again with FindBelow. It must therefore exist before the
  // object is handed over.
  ClipPlayer& player = model->Child(0).Add<ClipPlayer>();
  player.playsOnStart = false;
  run.trace.Complete();
  co_return std::unique_ptr<SelectiveModelAnimation>(
      new SelectiveModelAnimation(std::move(root), std::move(bank), run.import, std::move(model)));
}

SelectiveModelAnimation::SelectiveModelAnimation(std::string root, Snapshot<ModelAnimationBank> bank,
                                                 LoadedImport geometry, Owned<SceneObject> instance)
    : root(std::move(root)),
      bank(std::move(bank)),
      geometryImport(std::move(geometry)),
      model(std::move(instance)),
      animation(model->FindBelow<ClipPlayer>(Include::Everything)) {}

// Tasks stop first, so that no suspended Select can resume and add a clip after ReleaseClip has
// run.
SelectiveModelAnimation::~SelectiveModelAnimation() {
  StopTasks();
  ReleaseClip();
}

Task<> SelectiveModelAnimation::Select(std::string name, ClipWrap wrap, CancelToken token) {
  const DeliveredFile source = bank->Clip(name);
  const CancelSource current(token);
  if (const auto before = std::exchange(request, current)) before->Cancel();
  // A newer call may have put its own source into request by now. Only the call that still owns
  // the entry may clear it.
  const AtExit ended([&] {
    if (request == current) request.reset();
  });

  const SharedBytes glb = Share(co_await Read(root, source, current.Token()));
  Loading run(current.Token());
  co_await LoadFile(&run, glb, name, "Selective animation import failed", current.Token());
  const std::vector<Ref<Clip>> clips = run.import->Clips();
  Demand(clips.size() == 1 && clips[0] && clips[0]->name == name && run.import->Materials().empty(),
         "Selective clip identity/content differs");
  // The player is a scene component and can be destroyed while the file loads.
  if (!animation) throw CancelledError(current.Token());

  // Checked before ReleaseClip, so that a name taken by other code leaves the current clip
  // playing. Selecting the active clip again passes, because its state is owned, and replaces it.
  const ClipState* present = animation->State(name);
  if (present && !Owns(present)) throw InvalidOperationError("Animation clip already owned by another caller");
  ReleaseClip();
  clips[0]->wrap = wrap;
  animation->Add(*clips[0], name).wrap = wrap;
  // The name and the import are recorded before Play, because Owns needs both to recognise the
  // state if playback fails and the clip must be released later.
  animation->first = activeName = name;
  clipImport = run.import;
  if (!animation->Play(name)) throw InvalidOperationError("Selective animation playback failed");
  run.trace.Complete();
}

// A matching name is not enough, since other code may have added a state under it. The state must
// also hold the very clip of the current import.
bool SelectiveModelAnimation::Owns(const ClipState* state) const {
  if (!state || !clipImport || state->name != activeName) return false;
  const std::vector<Ref<Clip>> own = clipImport->Clips();
  return !own.empty() && state->clip == own[0];
}

void SelectiveModelAnimation::ReleaseClip() {
  if (animation && Owns(animation->State(activeName))) {
    animation->Stop(activeName);
    animation->Remove(activeName);
    if (animation->first == activeName) animation->first.clear();
  }
  // Cleared last, because Owns compares against both members. The import also has to outlive the
  // state that uses its clip.
  activeName.clear();
  clipImport.reset();
}

}  // namespace orvessa
