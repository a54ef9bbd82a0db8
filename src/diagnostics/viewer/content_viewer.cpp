/*
 * Puts one model or one region in front of the camera and plays the model's clips. SelectModel
 * builds a model in a separate Shown object through Load or LoadPreview, and Present swaps it in
 * only when it is complete, so a failed or cancelled load leaves the old model in place.
 * ShowRegion works the other way round: it unloads first and then loads. These operations are
 * coroutines, so host, shown and the visit may have changed after a co_await. The loading flags in
 * host, the cancel tokens and clipRequestRevision keep an outdated operation from touching newer
 * state.
 */
#include "diagnostics/viewer/content_viewer.h"

#include <algorithm>

#include "diagnostics/inspection/collision_inspection.h"
#include "diagnostics/viewer/model_bounds.h"
#include "engine/animation/clip_player.h"
#include "engine/render/camera.h"
#include "host/content_host.h"
#include "host/host_world.h"
#include "measure/game_performance.h"
#include "models/previews/packaged_preview.h"
#include "models/previews/selective_model_animation.h"
#include "protocol/localization.h"
#include "runtime/log.h"
#include "world/camera/game_camera.h"

namespace orvessa {
namespace {

constexpr float ClipFadeSeconds = 0.15f;
constexpr float SmallestModel = 0.01f, FramingMargin = 1.15f, NearestFraming = 0.05f, SmallestAspect = 0.1f;
constexpr float NarrowestView = 10, WidestView = 120;
constexpr float NearestStart = 0.5f, FarthestStart = 6, FarthestFromModel = 12, LowestCamera = 0.3f;
constexpr float RegionStart = 12, FarthestFromRegion = 24;
constexpr const char* AtRest = L::N("Просмотр ресурсов · для игры нажми «Вход на сервер»");
constexpr int InspectionPass = 2;
constexpr std::string_view GeometrySuffix = ".glb";

// A name that contains "Death" in upper or lower case plays once, so the figure doesn't die again
// and again; other clips loop.
ClipWrap WrapOf(std::string_view clip) {
  return FindNoCase(clip, "Death") == clip.npos ? ClipWrap::Loop : ClipWrap::Once;
}

bool EndsNoCase(std::string_view text, std::string_view end) {
  return text.size() >= end.size() && EqualsNoCase(text.substr(text.size() - end.size()), end);
}

}  // namespace

// The import is destroyed last, because the scene objects use it.
struct ContentViewer::Shown {
  // Ties the release of the import to the lifetime of Shown. It also runs when `loaded` was never
  // filled, as with an animation bank or a load that failed early.
  struct CountedImport {
    ~CountedImport() { GeometryImport::ReleaseImport(loaded); }
    LoadedImport loaded;
  };

  // Must stay the first member: members are destroyed in reverse order of declaration, so the
  // scene objects, materials and player below go before it.
  CountedImport import;
  Owned<SceneObject> root;
  std::unique_ptr<SelectiveModelAnimation> selective;
  std::unique_ptr<RecoveredNativeModelMaterials> nativeMaterials;
  std::unique_ptr<LegacySurfaceMaterials> legacyMaterials;
  Ref<ClipPlayer> animation;
  std::vector<std::string> clips;
  int selectedClip = 0;
};

// `astc` is declared before the private references in the class, so it is initialised first and
// its arguments must come from the constructor's parameters. The `unload` callback uses members,
// but only when it is called later.
ContentViewer::ContentViewer(ContentHost& content, GameCamera& camera, const DeviceFacts& facts)
    : astc(content.Streaming().host, content.configuration.Settings(), facts, content.paths.PersistentRoot(),
           {.unload =
                [this] {
                  showRegion = false;
                  UnloadRegion();
                  UnloadModel();
                },
            .setTarget = std::bind_front(&GameCamera::SetTarget, &camera)}),
      content(content),
      world(content.Streaming()),
      host(world.host),
      camera(camera),
      unbinding(host.ContentUnbinding.Subscribe([this] {
        if (shown || showRegion) CloseViewer();
      })),
      unloading(world.RegionUnloading.Subscribe([this] {
        if (collision) collision->ResetRegion();
      })) {}

// The body of a destructor runs before the members are destroyed, so the tasks end while the
// members that they use still exist.
ContentViewer::~ContentViewer() { StopTasks(); }

// ---- Models

Task<> ContentViewer::OpenViewer() {
  co_await content.StartupEnded();
  if (!content.NetworkContentReady() || world.stream.main || shown) co_return;
  // If nothing has been chosen yet, a character is more useful than the first model of a release.
  const std::string& figure = content.configuration.Settings().modelJobId;
  // Index 0 counts as "nothing chosen yet". A configured job that is not in the list leaves the
  // selection at 0.
  if (host.selectedModel == 0) host.selectedModel = host.content.models.jobs.IndexOf(figure).value_or(0);
  co_await SelectModel(host.selectedModel);
}

void ContentViewer::CloseViewer() {
  // A fresh source is in place before the old one is cancelled. Running loads see the
  // cancellation, while a viewer that is opened again starts with a token that is not cancelled.
  std::exchange(visit, CancelSource()).Cancel();
  StopTasks();
  astc.Cancel();
  showRegion = false;
  camera.SetGameplayView(false);
  UnloadModel();
  UnloadRegion();
}

Task<> ContentViewer::SelectModel(int index) {
  if (host.modelLoading || index < 0 || index >= host.content.models.jobs.size()) co_return;
  const std::shared_ptr<Job> job = host.content.models.jobs[index];
  const NativeNPCPreview::Model* native = job->preview ? job->preview->nativeModel.get() : nullptr;
  if (native && !native->IsAvailable()) {
    host.status = Concat(native->name, ": ", native->unavailableReason);
    co_return;
  }
  const HostOperation operation(host);
  // The load ends when either the host's lifetime or this visit to the viewer ends.
  const CancelSource wanted(host.lifetime.Token(), visit.Token());
  host.modelLoading = true;
  // Clears the flag on every way out, including exceptions. Otherwise one failed load would block
  // all later calls of SelectModel, ShowModel and ShowRegion.
  const AtExit ended([this] { host.modelLoading = false; });
  try {
    auto next = std::make_unique<Shown>();
    co_await Load(next.get(), job, wanted.Token());
    // The load may finish although it was cancelled meanwhile. Without this check, a closed viewer
    // would still present the model.
    wanted.Token().ThrowIfCancelled();
    Present(std::move(next), index);
    // Reads `shown`, because `next` has been moved from.
    host.status = L::T(shown->legacyMaterials   ? L::N("Старый NPC · проверочный вид материалов")
                       : shown->nativeMaterials ? L::N("Восстановленный NPC · проверочный вид материалов")
                                                : AtRest);
  } catch (const CancelledError&) {
    // The previous model is still shown.
  } catch (const std::exception& error) {
    host.status = L::T("Не удалось открыть ресурс: ") + error.what();
    LogException("[Content] The model did not open", error);
  }
}

// The new model stays hidden until it is complete.
Task<> ContentViewer::Load(Shown* next, std::shared_ptr<Job> job, CancelToken token) {
  next->root = Owned<SceneObject>(SceneObject::Create("ConvertedModel"));
  next->root->SetActive(false);
  const auto& session = host.content.models.session;
  co_await world.jobs.BindJob(session, job, token);
  if (job->preview) co_return co_await LoadPreview(next, job, token);
  // Takes the first output with this ending in upper or lower case, so "Body.GLB" is found too.
  const auto geometry =
      std::ranges::find_if(job->outputs, [](const Output& file) { return EndsNoCase(file.path, GeometrySuffix); });
  Demand(geometry != job->outputs.end(), L::T("GLB модели отсутствует"));
  next->import.loaded = co_await world.geometry.LoadGeometry(session, job, *geometry, next->root, token);
}

Task<> ContentViewer::LoadPreview(Shown* next, std::shared_ptr<Job> job, CancelToken token) {
  // `job` is a by-value parameter and lives in the coroutine's frame, which keeps this reference
  // valid across the waits below.
  const PackagedPreview& preview = *job->preview;
  const std::string &root = world.jobs.LocalRoot(*job), file = Concat(root, '/', job->outputs.at(0).path);
  if (preview.animationBank) {
    next->selective = co_await SelectiveModelAnimation::Load(root, preview.animationBank, next->root, token);
    const std::vector<std::string>& names = next->selective->Names();
    // The resting clip is chosen while the root is still hidden, so the model appears in its pose.
    // Present therefore calls PlayClip only for models without a selective animation.
    co_await next->selective->Select(names[RestingClip(names)], ClipWrap::Loop, token);
  } else {
    const SharedBytes glb =
        Share(co_await (preview.legacyNPC ? preview.legacyNPC->ReadModel(token)
                                          : preview.nativeNPC->ReadModel(*preview.nativeModel, token)));
    next->import.loaded = co_await world.geometry.Load(file, next->root, token, glb);
  }
  // The materials are bound last, because they work on the objects that the load has put below the
  // root.
  if (preview.legacyNPC) next->legacyMaterials = preview.legacyNPC->Bind(*next->root);
  if (!preview.nativeModel) co_return;
  next->nativeMaterials = preview.nativeNPC->Bind(*next->root, *preview.nativeModel);
  next->nativeMaterials->SetInspectionPass(InspectionPass);
}

void ContentViewer::Present(std::unique_ptr<Shown> next, int index) {
  // Must come before the swap: it clears the camera's tracking and the clip state that belong to
  // the old model.
  ForgetModel();
  shown = std::move(next);
  host.selectedModel = index;

  // The root is still inactive here, so the search has to include inactive objects.
  shown->animation = shown->root->FindBelow<ClipPlayer>(Include::Everything);
  if (shown->selective) {
    shown->clips = shown->selective->Names();
    shown->selectedClip = RestingClip(shown->clips);
  } else if (shown->animation) {
    for (const ClipState* state : shown->animation->States()) shown->clips.push_back(state->name);
  }
  // A model that is selected while a region is shown stays hidden, and Frame is skipped below so
  // that the camera's target remains in the region.
  shown->root->SetActive(!showRegion);
  if (!shown->selective) PlayClip(RestingClip(shown->clips));
  if (!showRegion) Frame();
}

void ContentViewer::Frame() {
  SceneObject& root = *shown->root;
  std::function<Bounds()> posedBounds;
  if (RecoveredNativeModelMaterials* native = shown->nativeMaterials.get()) {
    // Applies the current clip's pose before the first measurement, so the framing fits the posed
    // figure.
    if (shown->animation) shown->animation->Sample();
    posedBounds = [native] { return native->PosedBounds(); };
  }
  const Bounds bounds = posedBounds ? posedBounds() : BoundsOf(root);
  // Created after the bounds were measured, and below the root so that it belongs to this model.
  SceneObject& target = SceneObject::Create("InspectionTarget", &root);
  target.SetPosition(bounds.center);
  camera.SetTarget(target, std::clamp(FramingDistance(bounds), NearestStart, FarthestStart), FarthestFromModel,
                   LowestCamera);
  const std::vector<Renderer*> renderers = RenderersBelow(root);
  // The camera keeps the renderers and a function that uses the native materials by raw pointer.
  // Both are valid only until ForgetModel clears the tracking.
  camera.TrackModel({renderers.begin(), renderers.end()}, std::move(posedBounds));
}

// Fits a sphere around the bounds into the narrower half angle of the view. With a 60° field of
// view and a picture half as wide as it is high, the half angles are 30° and about 16.1°. A radius
// of 1 then gives 1.15 / sin(16.1°), about 4.15. Frame limits the result to 0.5 to 6.
float ContentViewer::FramingDistance(const Bounds& bounds) const {
  const Camera& view = camera.View();
  const Vec2 pixels = view.PixelSize();
  const float vertical = glm::radians(std::clamp(view.fieldOfView, NarrowestView, WidestView)) / 2;
  const float horizontal = std::atan(std::tan(vertical) * std::max(pixels.x / pixels.y, SmallestAspect));
  const float radius = std::max(glm::length(bounds.extents), SmallestModel);
  return std::max(FramingMargin * radius / std::sin(std::min(vertical, horizontal)), NearestFraming);
}

Task<> ContentViewer::ShowModel() {
  if (host.modelLoading || host.regionLoading) co_return;
  // Cleared before the load, because Present would otherwise keep the model hidden. The model has
  // to be loaded again, since ShowRegion unloaded it; host.selectedModel still has its index.
  showRegion = false;
  UnloadRegion();
  co_await SelectModel(host.selectedModel);
}

void ContentViewer::UnloadModel() {
  const auto scope = GamePerformance::Measure("World.UnloadModel");
  ForgetModel();
}

void ContentViewer::ForgetModel() {
  // Comes before shown.reset(), because the camera holds pointers into the model.
  camera.TrackModel({});
  astc.Unload();
  shown.reset();
  legacyView = 0;
  // Makes a running PlaySelectiveClip outdated, so it won't write its index into the next model.
  // It also won't clear clipLoading any more, which is why that is done here.
  ++clipRequestRevision;
  clipLoading = false;
  animationSearch.clear();
  matchingClips.clear();
  showAnimationChoices = false;
  animationPage = 0;
}

// ---- Clips

const std::vector<std::string>& ContentViewer::Clips() const {
  // Static, so that a reference can be returned when there is no model.
  static const std::vector<std::string> none;
  return shown ? shown->clips : none;
}

int ContentViewer::SelectedClip() const { return shown ? shown->selectedClip : 0; }

// Compares only the start of a name, ignoring case, and the order of the clips decides, not the
// order of the words: "Attack", "Idle_A", "Wait" gives 1. An empty list gives 0, which PlayClip
// rejects by its range check.
int ContentViewer::RestingClip(const std::vector<std::string>& names) {
  const auto rests = [](std::string_view name) {
    return std::ranges::any_of(
        std::initializer_list<std::string_view>{"wait", "idle", "atkwait"},
        [name](std::string_view start) { return EqualsNoCase(name.substr(0, start.size()), start); });
  };
  const auto found = std::ranges::find_if(names, rests);
  return found == names.end() ? 0 : int(found - names.begin());
}

void ContentViewer::UpdateAnimationMatches() {
  // Holds indices into Clips(), not names, so the list is meaningless for another model;
  // ForgetModel empties it.
  matchingClips.clear();
  for (int i = 0; i < std::ssize(Clips()); ++i)
    if (FindNoCase(Clips()[i], animationSearch) != std::string::npos) matchingClips.push_back(i);
}

void ContentViewer::PlayClip(int index) {
  if (index < 0 || index >= std::ssize(Clips())) return;
  // A selective clip must be loaded first, so its index becomes the selected one only after that.
  // The path below selects at once, even if the player has no state of that name.
  if (shown->selective) return PlaySelectiveClip(index).Detach();
  shown->selectedClip = index;
  const std::string& name = shown->clips[index];
  ClipState* state = shown->animation ? shown->animation->State(name) : nullptr;
  if (!state) return;
  state->wrap = WrapOf(name);
  shown->animation->Play(name, ClipFadeSeconds);
}

Task<> ContentViewer::PlaySelectiveClip(int index) {
  const HostOperation operation(host);
  // The newest request wins. If request 5 is still running when request 6 starts, 5 finds that it
  // is outdated and leaves clipLoading, selectedClip and the status to 6.
  const int revision = ++clipRequestRevision;
  const auto isNewest = [this, revision] { return revision == clipRequestRevision; };
  // A copy, because the model and its list of clips may be gone after the wait.
  const std::string name = shown->clips[index];
  clipLoading = true;
  const AtExit ended([&] {
    if (isNewest()) clipLoading = false;
  });
  try {
    co_await shown->selective->Select(name, WrapOf(name), host.lifetime.Token());
    // The check also proves that `shown` is still the same model, as ForgetModel increases the
    // revision.
    if (isNewest()) shown->selectedClip = index;
  } catch (const CancelledError&) {
    // Cancelled by a newer request, or because the model was removed.
  } catch (const std::exception& error) {
    if (isNewest()) host.status = L::T("Не удалось открыть анимацию: ") + error.what();
    LogException("[Content] The clip did not open", error);
  }
}

bool ContentViewer::HasLegacyMaterials() const { return shown && shown->legacyMaterials; }

void ContentViewer::ShowNextLegacyView() {
  if (!HasLegacyMaterials()) return;
  legacyView = (legacyView + 1) % LegacySurfaceMaterials::Views;
  shown->legacyMaterials->SetView(legacyView);
}

// ---- Regions

Task<> ContentViewer::ShowRegion(int index) {
  const JobList& regions = host.content.regions.jobs;
  if (host.modelLoading || host.regionLoading || index < 0 || index >= regions.size()) co_return;
  const HostOperation operation(host);
  const CancelSource wanted(host.lifetime.Token(), visit.Token());
  showRegion = host.regionLoading = true;
  const AtExit ended([this] { host.regionLoading = false; });
  host.selectedRegion = index;
  // The model goes before the region loads, so unlike in SelectModel there is nothing to return to
  // if the load fails.
  UnloadModel();
  UnloadRegion();
  host.status = L::T("Загрузка региона…");
  try {
    // A cancelled load may still report a phase; the token keeps that from overwriting a newer
    // status.
    const auto report = [this, token = wanted.Token()](const std::string& phase) {
      if (!token.IsCancelled()) host.status = phase;
    };
    co_await world.loader.LoadRegion(regions[index]->id, wanted.Token(), report);
    wanted.Token().ThrowIfCancelled();
    camera.SetTarget(world.stream.cameraTarget, RegionStart, FarthestFromRegion, LowestCamera);
    // Set only after success, because UnloadRegion above has switched panning off.
    camera.allowPan = true;
    host.status = L::T(AtRest);
  } catch (const CancelledError&) {
    // Removes what was loaded before the cancellation.
    UnloadRegion();
  } catch (const std::exception& error) {
    UnloadRegion();
    host.status = L::T("Не удалось открыть регион: ") + error.what();
    LogException("[Content] The region did not open", error);
  }
}

void ContentViewer::UnloadRegion() {
  camera.allowPan = false;
  world.network.CloseNetworkWorld();
}

Task<> ContentViewer::OpenCollision() {
  const JobList& regions = host.content.regions.jobs;
  // `collision` stays null until the inspection panels are connected.
  if (!collision || host.selectedRegion >= regions.size()) co_return;
  const HostOperation operation(host);
  const RoleContent& role = host.content.collisions;
  try {
    // Collision geometry is a separate set of content with its own jobs and session; its job has
    // the same id as the region's.
    const std::shared_ptr<Job> job = role.jobs.Find(regions[host.selectedRegion]->id);
    Demand(job != nullptr, L::T("Для региона нет geometry job"));
    const auto session = role.session;
    co_await world.jobs.BindJob(session, job, visit.Token());
    const auto index = std::ranges::find_if(
        job->outputs, [](const Output& file) { return file.path.ends_with("/collision-streaming.json"); });
    Demand(index != job->outputs.end(), L::T("Индекс geometry cells отсутствует"));
    // Without a camera target, Open receives no position.
    const Ref<SceneObject> target = world.stream.cameraTarget;
    co_await collision->Open(Concat(host.collisionContentRoot, '/', index->path),
                             target ? std::optional(target->Position()) : std::nullopt, session, job->id, index->path);
  } catch (const CancelledError&) {
    // Cancelled because the region was removed.
  } catch (const std::exception& error) {
    host.status = L::T("Ошибка геометрии: ") + error.what();
    LogException("[Content] The collision geometry did not open", error);
  }
}

Task<> ContentViewer::ShowCollisionCell(int index) {
  if (!collision) co_return;
  const HostOperation operation(host);
  co_await collision->ShowCell(index);
}

}  // namespace orvessa
