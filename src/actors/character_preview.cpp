/*
 * Shows one character at a time in an off-screen picture. Show starts a load for a changed
 * request, MakeActor builds and dresses a clone out of view, Pose moves it before the camera, and
 * Publish lets it replace the previous body. The coroutines share the members, so a load carries
 * the revision it began with and gives up after a wait once that number is no longer current. A
 * failed load leaves a message and a retry time, which later calls to Show consult. Turning the
 * body and loading ahead run as loops of their own, which start on demand and end when they have
 * nothing to do.
 */
#include "actors/character_preview.h"

#include <algorithm>
#include <cmath>

#include "actors/templates/actor_templates.h"
#include "engine/animation/clip_player.h"
#include "engine/engine.h"
#include "engine/render/display.h"
#include "engine/render/renderer.h"
#include "host/content_host.h"
#include "import/animation/compact_animation_addon.h"
#include "measure/load_profiler.h"
#include "models/templates/avatar_template_resources.h"
#include "protocol/localization.h"
#include "runtime/culture.h"
#include "runtime/log.h"
#include "runtime/numbers.h"
#include "runtime/workers.h"

namespace orvessa {
namespace {

const Vec3 PosePosition(0, -2000, 0);
const Vec3 LoadingPosition(40, -2000, 0);  // outside the camera's view
constexpr int FramesBeforeLog = 2, FramesBeforeRefit = 3;
constexpr int RightHandSlot = 7, LeftHandSlot = 8, BothHandsSlot = 14;
const EquipmentAppearance EmptyAppearance;

Quat Facing(float rotation) { return TurnAbout({0, 1, 0}, rotation); }

// Whole milliseconds between two readings, with the fraction cut off.
std::int64_t Ms(std::int64_t from, std::int64_t to) { return TruncateTo<std::int64_t>(LoadProfiler::Ms(from, to)); }

// Returns what follows the body prefix, or an empty view for an id without it. The result points
// into modelId and must not outlive that string.
std::string_view ProfileOf(std::string_view modelId) {
  return modelId.starts_with(ActorTemplates::BodyPrefix) ? modelId.substr(ActorTemplates::BodyPrefix.size()) : "";
}

// For diagnosing why a weapon is not visible.
std::string DescribeDrawing(const SceneObject& weapon) {
  const auto yes = [](bool value) { return value ? "True" : "False"; };
  const auto triple = [](Vec3 v, std::string_view format) {
    // The invariant culture keeps the decimal separator the same in the log, whatever the language
    // of the player.
    const Culture& culture = Culture::Invariant();
    return Concat('(', culture.Number(v.x, format), ", ", culture.Number(v.y, format), ", ",
                  culture.Number(v.z, format), ')');
  };
  std::string text = Concat(weapon.name, " active=", yes(weapon.IsActiveInScene()), " layer=", weapon.Layer(),
                            " scale=", triple(weapon.WorldScale(), "F3"));
  std::vector<Renderer*> renderers;
  weapon.Collect(renderers, Include::Everything);
  for (const Renderer* renderer : renderers) {
    const Bounds box = renderer->WorldBounds();
    text += Concat(" [en=", yes(renderer->IsEnabled()), " off=", yes(renderer->HiddenFor()),
                   " vis=", yes(renderer->WasSeen()), " go=", yes(renderer->Owner().IsActiveInScene()),
                   " layer=", renderer->Owner().Layer(), " b=", triple(box.center, "F2"), '/',
                   triple(2.0f * box.extents, "F2"));
    // An empty material slot and a material without a live shader both read as "mat=null", since
    // neither can draw.
    for (const Ref<Material>& material : renderer->materials)
      text += material && material->LiveShader() ? Concat(" mat=", material->Uses().name, "/q", material->Queue())
                                                 : " mat=null";
    text += ']';
  }
  return text;
}

}  // namespace

// The clothes were made with a reference to the body, so they go before it. Dropping an empty
// avatar does nothing.
void CharacterPreview::Avatar::Drop() {
  clothes.reset();
  body.Reset();
  gear.clear();
}

CharacterPreview::CharacterPreview(Engine& engine, Clock& clock, const ContentHost* content,
                                   TemplateLoader loadTemplate)
    : LoadTemplate(std::move(loadTemplate)), engine(engine), clock(clock), content(content) {
  // The finger that holds the button will not be reported as released.
  focusChanges = engine.focusChanged.Subscribe([this](bool focused) {
    if (!focused) StopRotation();
  });
  pauseChanges = engine.pauseChanged.Subscribe([this](bool paused) {
    if (paused) StopRotation();
  });
}

// The coroutines use the members, so they are stopped before the members are destroyed.
CharacterPreview::~CharacterPreview() { StopTasks(); }

// Without a content host there is nothing to wait for, and the content counts as ready.
bool CharacterPreview::ContentReady() const { return !content || content->GameContentReady(); }

// Falls back to the id as given when there is no resolver or it answers with an empty string.
std::string CharacterPreview::Resolved(std::string_view modelId) const {
  const std::string resolved = resolveModel ? resolveModel(modelId) : "";
  return resolved.empty() ? std::string(modelId) : resolved;
}

// The outgoing body counts too, so the picture stays available while its replacement loads. In
// both cases the studio exists, because MakeActor creates it before the first body.
Ref<RenderTexture> CharacterPreview::Texture() const {
  return !model.empty() || outgoing.body ? studio->Picture() : nullptr;
}

void CharacterPreview::SyncCamera() {
  if (studio) studio->SetDrawing(visible && !covered && Texture());
}

// Calling this in every frame is cheap: the camera is touched only when the value changes.
void CharacterPreview::SetCovered(bool value) {
  if (std::exchange(covered, value) != value) SyncCamera();
}

void CharacterPreview::SetVisible(bool value) {
  const bool wasVisible = std::exchange(visible, value);
  if (visible) return SyncCamera();
  // Hiding again does nothing, unless Show has left a request or a load behind in the meantime.
  if (!wasVisible && !request && !loading) return;
  StopTasks();
  StopRotation();
  lookQueue.clear();
  warmQueue.clear();
  // Models loaded ahead earlier may be queued again after the next showing.
  warmed.clear();
  Forget();
  if (studio) studio->Rest();
}

// Raising the revision makes the running tasks discard their results. The camera comes last,
// because whether it draws depends on the members cleared before.
void CharacterPreview::Forget() {
  ++revision;
  outgoing.Drop();
  actor.Drop();
  request.reset();
  model.clear();
  message.clear();
  loading = false;
  SyncCamera();
}

// ---- Requests

bool CharacterPreview::RetryDue() const {
  if (loading) return false;
  // After a failure, only the time set by Fail decides. Otherwise the clothes of the present body
  // may ask for another attempt.
  if (request->retryAt) return clock.Now() >= *request->retryAt;
  const bool due = actor.clothes && actor.clothes->RetryDue();
  if (due) LogInfo("OVPreviewTiming gear retry model=", request->resolved);
  return due;
}

// Show comes here in every frame until the content is ready. Forget runs on the first of these
// calls, or when a request remains from before; after that loading is set without a request, and
// only the message is refreshed.
void CharacterPreview::AwaitContent() {
  if (!loading || request) Forget();
  loading = true;
  message = content->GameContentCanRetry() ? content->GameContentNotice() : L::T("Подготовка игровых файлов…");
}

void CharacterPreview::Show(std::string_view modelId, const EquipmentAppearance* appearance, CharacterLook look) {
  if (!ContentReady()) return AwaitContent();
  if (!appearance) appearance = &EmptyAppearance;
  // The id is compared as given, before it is resolved. The look is left out, because a new look
  // alone does not need a new body.
  const bool same = request && request->modelId == modelId && request->appearance == *appearance;
  if (same && !RetryDue()) {
    // If there are no clothes yet, MakeActor hands over the stored look later.
    if (std::exchange(request->look, look) != look && actor.clothes) actor.clothes->ObserveLook(look);
    return;
  }

  // The error message stays during a retry, so that the line does not flicker.
  if (!same) message = L::T("Загрузка персонажа…");
  request = Request{std::string(modelId), Resolved(modelId), *appearance, look};
  loading = true;
  // Only a published body moves to outgoing. If A is shown and B is requested, A becomes outgoing;
  // if C follows before B is published, model is already empty, so the unfinished B is dropped and
  // A stays in view until C is ready.
  if (!std::exchange(model, {}).empty()) std::swap(outgoing, actor);
  actor.Drop();
  Load(++revision).Detach();
}

Task<> CharacterPreview::Load(int number) {
  try {
    // Thrown inside the try block, so that an empty id ends in Fail with a message and a retry
    // time, like a failed load.
    if (request->modelId.empty()) throw InvalidOperationError(L::T("Модель этой расы ещё не подготовлена."));
    const std::int64_t started = Nanoseconds();
    const Ref<SceneObject> original = co_await LoadTemplate(request->resolved);
    // The request may have been replaced or reset during the wait, so it is not touched before
    // this check.
    if (number != revision) co_return;
    const std::int64_t templateReady = Nanoseconds();
    MakeActor(*original);

    // The time limit covers the dressing alone and does not include loading the template.
    const double deadline = clock.Now() + DressingSeconds;
    while (actor.clothes && actor.clothes->Loading()) {
      co_await NextFrame();
      if (number != revision) co_return;
      if (clock.Now() >= deadline) throw TimeoutError(L::T("Загрузка экипировки не завершилась"));
    }
    Pose();
    Publish(started, templateReady);
  } catch (const CancelledError&) {
    // A superseded load stays silent, since Fail would drop the bodies that belong to the newer
    // request.
    if (number == revision) Fail(L::T("Не удалось загрузить модель персонажа"));
  } catch (const std::exception& error) {
    if (number == revision) Fail(error.what());
  }
}

void CharacterPreview::MakeActor(SceneObject& original) {
  if (!studio) studio.emplace(engine);
  // Dressing and posing change the body, so they work on a clone and leave the loaded template as
  // it is.
  actor.body = Owned<SceneObject>(AvatarTemplateResources::Clone(original));
  actor.body->name = "LobbyPreview-" + request->resolved;
  // The previous body may still be in the picture, so the new one is dressed to the side of it.
  actor.body->SetPosition(LoadingPosition);
  actor.body->SetRotation(Facing(rotation));
  actor.body->SetLayer(PortraitStudio::Layer, true);
  actor.body->SetActive(true);
  if (!Dress) return;
  // The revision is captured by value, so that parts requested by superseded clothes do not enter
  // the gear list of a newer body.
  const auto loadPart = [this, number = revision](std::string modelId, CancelToken token) {
    return LoadPart(number, std::move(modelId), token);
  };
  actor.clothes =
      Dress({actor.body, std::string(ProfileOf(request->modelId)), request->appearance, request->look, loadPart});
}

Task<Ref<SceneObject>> CharacterPreview::LoadPart(int number, std::string modelId, CancelToken token) {
  token.ThrowIfCancelled();
  // Lists each model once, in the order of the first request. Publish passes the list to the posed
  // callback.
  if (number == revision && std::ranges::find(actor.gear, modelId) == actor.gear.end()) actor.gear.push_back(modelId);
  const Ref<SceneObject> part = co_await LoadTemplate(modelId);
  // Checked again, because the token may have been cancelled during the wait.
  token.ThrowIfCancelled();
  co_return part;
}

void CharacterPreview::Pose() {
  actor.body->SetPosition(PosePosition);
  actor.body->SetLayer(PortraitStudio::Layer, true);  // including the parts it wears
  if (ClipPlayer* player = actor.body->FindBelow<ClipPlayer>(Include::Everything)) {
    player->playsOnStart = false;
    std::vector<std::string> names;
    for (const ClipState* state : player->States()) names.push_back(state->name);
    // The clothes choose first. Without clothes, or without an answer from them, a clip with the
    // Wait prefix is looked for; if that finds none either, the body keeps the pose it has.
    std::string_view clip = actor.clothes ? actor.clothes->IdleClip(names) : "";
    if (clip.empty()) clip = ClipWithPrefix(names, ActorAction::Wait);
    if (ClipState* idle = player->State(clip)) {
      CompactAnimationAddon::EnsureFilled(idle->clip);
      idle->wrap = ClipWrap::Loop;
      player->Play(idle->name);
      // Applies the clip at once, so that the framing below is based on the idle pose and not on
      // the pose of the template.
      player->Sample();
    }
  }
  if (!studio->Frame(*actor.body.Get())) throw InvalidOperationError(L::T("Пустая модель персонажа."));
}

void CharacterPreview::Publish(std::int64_t started, std::int64_t templateReady) {
  // There is no wait between Pose and this line, so no frame shows both bodies.
  outgoing.Drop();
  model = request->resolved;
  loading = false;
  // Gear that failed to load does not fail the character: the body is shown, and the message
  // carries a warning.
  const std::string errors = actor.clothes ? actor.clothes->Error() : "";
  message = errors.empty() ? "" : L::T("Экипировка: ") + errors;
  SyncCamera();

  const std::int64_t now = Nanoseconds();
  const std::string times = Concat("template=", Ms(started, templateReady), " equipment=", Ms(templateReady, now));
  LoadProfiler::SpanSince("lobby", "preview " + model, started, -1, -1, times);
  LogInfo("OVPreviewTiming model=", model, ' ', times, " total=", Ms(started, now));
  LogInfo("OVPreviewGear model=", model, " r=", EquippedItem(RightHandSlot), " l=", EquippedItem(LeftHandSlot),
          " lr=", EquippedItem(BothHandsSlot), ' ', actor.clothes ? actor.clothes->Describe() : "",
          " attached=", WeaponCount(), " armor=", ArmorPartCount(), " error=", errors);

  if (actor.clothes) LogGearRenderers(revision).Detach();
  if (engine.display.Kind() != Graphics::None) FitVisiblePortrait(revision).Detach();
  if (posed) posed(model, actor.gear);
}

// The request is kept, because Show compares against it and starts again once the retry time has
// come. A failure at second 10 is retried by the first call at second 13 or later.
void CharacterPreview::Fail(std::string reason) {
  outgoing.Drop();
  actor.Drop();
  model.clear();
  message = std::move(reason);
  loading = false;
  request->retryAt = clock.Now() + RetrySeconds;
  SyncCamera();
}

Task<> CharacterPreview::LogGearRenderers(int number) {
  // The camera needs time to draw first, as the line reports whether each renderer was seen.
  for (int frame = 0; frame < FramesBeforeLog; ++frame) co_await NextFrame();
  if (number != revision) co_return;
  std::string line = Concat("OVPreviewGearDraw model=", model, " camMask=", 1u << PortraitStudio::Layer);
  for (const Ref<SceneObject>& weapon : actor.clothes->Weapons())
    line += " | " + (weapon ? DescribeDrawing(*weapon) : "null");
  LogInfo(line);
}

Task<> CharacterPreview::FitVisiblePortrait(int number) {
  const float posedRotation = rotation;
  for (int frame = 0; frame < FramesBeforeRefit; ++frame) co_await NextFrame();
  // The framing cannot be judged while nothing is drawn or while the player is turning the body.
  if (number != revision || !visible || covered || rotation != posedRotation) co_return;
  const SharedBytes pixels = Share(co_await ReadPixelsLater(studio->Picture()));
  // Searching the pixels is left to a worker, which holds its own share of the bytes.
  const std::optional<Rect> area = co_await RunOnWorker([pixels] { return PortraitStudio::CoveredArea(*pixels); });
  // The body may have changed during the readback, so the number is checked again. If nothing was
  // found in the picture, the first framing stays.
  if (area && number == revision) studio->Refit(*area);
}

// ---- Turning

void CharacterPreview::Rotate(float degrees) {
  constexpr float FullTurn = 360;
  // A NaN would stay in rotation for good, since every later sum would be NaN as well.
  if (!std::isfinite(degrees)) return;
  rotation += degrees;
  // Wraps the angle: 350 + 20 = 370 becomes 10, and 10 - 30 = -20 becomes 340. A tiny negative
  // angle may round to 360 itself, which the range allows.
  rotation = std::clamp(rotation - std::floor(rotation / FullTurn) * FullTurn, 0.0f, FullTurn);
  for (const Avatar* avatar : {&actor, &outgoing})
    if (avatar->body) avatar->body->SetLocalRotation(Facing(rotation));
}

// A later owner takes over from an earlier one. A loop that is still running goes on with the new
// speed; a second loop would turn the body twice per frame.
void CharacterPreview::BeginRotation(const void* owner, float degreesPerSecond) {
  rotationOwner = owner;
  rotationSpeed = degreesPerSecond;
  if (spinning.IsCompleted()) spinning = Spin();
}

// An owner that has been replaced cannot stop the rotation of its successor.
void CharacterPreview::EndRotation(const void* owner) {
  if (owner == rotationOwner) StopRotation();
}

Task<> CharacterPreview::Spin() {
  while (rotationOwner) {
    co_await NextFrame();
    // The rotation may have been stopped during the wait. At 90 degrees per second, a frame of
    // 0.02 seconds turns the body by 1.8 degrees.
    if (visible && rotationOwner) Rotate(float(rotationSpeed * engine.frame.delta));
  }
}

// ---- Loading ahead

void CharacterPreview::Queue(std::deque<std::string>& queue, std::string modelId) {
  // The insertion comes last, so an id refused while the content is not ready stays unmarked and
  // can be queued later. An id that was already accepted is turned away, whether it still waits or
  // has been loaded.
  if (modelId.empty() || !ContentReady() || !warmed.insert(modelId).second) return;
  queue.push_back(std::move(modelId));
  if (warming.IsCompleted()) warming = Warm();
}

void CharacterPreview::Prewarm(std::string_view modelId) {
  if (!modelId.empty()) Queue(warmQueue, Resolved(modelId));
}

void CharacterPreview::PrewarmRemembered() {
  if (!rememberedModels) return;
  for (const std::string& modelId : rememberedModels())
    if (!content || content->HasNetworkModel(modelId)) Prewarm(modelId);
}

void CharacterPreview::PrewarmLooks(std::string_view modelId, int sex, CharacterLook look) {
  if (!content) return;
  const std::string_view profile = ProfileOf(modelId);
  CharacterLook::PartModels parts;
  // The remainder leads from the last style back to the first: with 5 styles, 4 is followed by (4
  // + 1) % 5 = 0.
  CharacterLook{(look.hairStyle + 1) % CharacterLook::Styles(sex), look.hairColor}.HairModels(profile, parts);
  CharacterLook{look.hairStyle, (look.hairColor + 1) % CharacterLook::Colours}.HairModels(profile, parts);
  for (int face = 1; face < CharacterLook::Faces; ++face)
    if (const auto faceModel = CharacterLook{.face = face}.FaceModel(profile)) parts.emplace_back("fa", *faceModel);
  for (const auto& [key, part] : parts)
    if (content->HasNetworkModel(part)) Queue(lookQueue, part);
}

Task<> CharacterPreview::Warm() {
  while (true) {
    // Lets at least one frame pass between two models, and stands back while the character itself
    // is loading.
    do {
      co_await NextFrame();
    } while (loading);
    std::deque<std::string>& queue = lookQueue.empty() ? warmQueue : lookQueue;
    // Ending the task here lets Queue start a new one for the next id.
    if (queue.empty()) co_return;
    // The id is moved out before the wait, because hiding the preview clears the queues.
    const std::string modelId = std::move(queue.front());
    queue.pop_front();
    if (request && modelId == request->resolved) continue;
    // A failure does not end the loop. The id stays in warmed, so it is not tried again until the
    // preview has been hidden.
    try {
      const std::int64_t started = Nanoseconds();
      co_await LoadTemplate(modelId);
      LogInfo("OVPreviewTiming prewarm=", modelId, " ms=", Ms(started, Nanoseconds()));
    } catch (const CancelledError&) {
      LogInfo("OVPreviewTiming prewarm skipped · ", modelId);
    } catch (const std::exception& error) {
      LogWarning("OVPreviewTiming prewarm failed · ", modelId, " · ", error.what());
    }
  }
}

}  // namespace orvessa
