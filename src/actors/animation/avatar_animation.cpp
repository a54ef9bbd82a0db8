/*
 * Plays an avatar's clips at the cost that its level of detail allows. At full detail the clip
 * player runs by itself. Below that, BeginVisualLod advances the clip time by hand, and
 * SampleVisualLod then either lets the crowd tier draw the avatar from baked clips or poses the
 * body when its clock says so. `sampledState` is the clip driven by hand and stays empty at full
 * detail, while `lastState` remembers the latest clip at either level so that a change of level
 * can continue it.
 */
#include "actors/animation/avatar_animation.h"

#include "actors/animation/locomotion_calibrator.h"
#include "actors/crowd/crowd_tier.h"
#include "engine/device/device.h"
#include "engine/engine.h"
#include "engine/render/detail_group.h"
#include "measure/performance_scopes.h"
#include "runtime/format.h"
#include "runtime/log.h"
#include "session/fault_window.h"
#include "state/world/world_entity.h"
#include "world/camera/avatar_camera_focus.h"

namespace orvessa {
namespace {

constexpr std::size_t MaximumSourceAnchorNodes = 4096;
constexpr float ReportedRateChange = 0.25f;
constexpr int MostRateReports = 32;         // per minute, for all avatars together
constexpr double CrowdRescanSeconds = 0.5;  // interval for finding newly worn parts

// Replaces the whole list. The buffer is shared by all avatars, so calls must come from one
// thread.
template <class T>
void Watch(const SceneObject& root, std::vector<Ref<T>>& watched) {
  static std::vector<T*> found;  // static only to avoid allocations
  root.Collect(found, Include::Everything);
  watched.assign(found.begin(), found.end());
}

// The coarsest level up to the wanted one that draws anything.
int LevelFor(const DetailGroup& group, VisualLod lod) {
  // The enum value serves as the level index. Far is 2, so a group with two levels gives 1, and 0
  // if level 1 has no renderers. A group without levels gives -1 here, which the last line raises
  // to 0.
  int level = std::min(int(lod), int(group.levels.size()) - 1);
  while (level > 0 && group.levels[level].renderers.empty()) --level;
  return std::max(level, 0);
}

// Reports clips that play much faster or slower than they were made for, so that the artists can correct them.
void ReportRate(const ClipState& state, const LocomotionCalibration* gait, double clipSpeed, double speed) {
  static FaultWindow minute(60);
  const Engine& engine = Engine::Current();
  if (!engine.device.facts.isDevelopmentBuild || minute.Add(engine.frame.now) > MostRateReports) return;
  LogInfo(Format(Culture::Invariant(), "OVGait clip={0} source={1} clip_mps={2:F3} actual_mps={3:F3} rate={4:F3}",
                 state.name, gait ? gait->source : "server_multiplier_fallback", clipSpeed, speed, state.speed));
}

}  // namespace

void AvatarAnimation::Initialize(SceneObject& body) {
  // Must come first, while the lists still refer to the previous body. It also forgets the crowd
  // tier, so SetCrowdSource has to be called after Initialize.
  ReleaseVisualLod();
  model = body;
  player = body.FindBelow<ClipPlayer>(Include::Everything);
  if (player) player->SetEnabled(true);
  serverActions = {};
  reportedMissingAction.clear();
  Watch(body, groups);
  // Matches the full level set by the release. BeginVisualLod changes the groups only when the
  // level changes, so it would not set this for an avatar that starts at full detail.
  for (const Ref<DetailGroup>& group : groups) group->forced = 0;
  RefreshVisualRenderers();
  FindAnchors();
}

void AvatarAnimation::FindAnchors() {
  std::vector<SceneObject*> nodes;
  model->Collect(nodes, Include::Everything);
  head = rightHand = leftHand = nullptr;
  // A body with too many nodes is left without anchors, and AnchorPosition then returns nothing.
  if (nodes.size() > MaximumSourceAnchorNodes) return;
  for (SceneObject* node : nodes) {
    // Drops a namespace prefix: "rig:Weapon_R_Bone" becomes "Weapon_R_Bone". Without a colon,
    // rfind returns npos, which wraps to 0 when 1 is added, so the whole name is kept.
    const std::string_view bone = std::string_view(node->name).substr(node->name.rfind(':') + 1);
    if (!head && AvatarCameraFocus::HeadName(bone)) head = node;
    if (!rightHand && EqualsNoCase(bone, "Weapon_R_Bone")) rightHand = node;
    if (!leftHand && EqualsNoCase(bone, "Weapon_L_Bone")) leftHand = node;
  }
}

std::optional<Vec3> AvatarAnimation::AnchorPosition(Ref<SceneObject> bone) const {
  // The bone was found in Initialize and may since have been destroyed, hidden or moved out of
  // this avatar.
  if (!bone || !bone->IsActiveInScene() || !bone->IsUnder(Owner())) return {};
  return IsFinite(bone->Position()) ? std::optional(bone->Position()) : std::nullopt;
}

void AvatarAnimation::SetCrowdSource(CrowdTier& tier, SceneObject& original, bool isPlayer) {
  crowdTier = &tier;
  crowdSource = original;
  crowdPlayer = isPlayer;
}

void AvatarAnimation::ReleaseVisualLod() {
  // Leaves the crowd first, so that the body's own renderers are shown again before the references
  // to them are dropped.
  LeaveCrowd();
  crowdTier = nullptr;
  if (player && !player->IsDying()) player->SetEnabled(true);
  for (const Ref<DetailGroup>& group : groups) {
    if (group) group->forced.reset();
  }
  groups.clear();
  renderers.clear();
  names.clear();
  namesRevision.reset();
  model = nullptr;
  player = nullptr;
  sampledState = lastState = activeLocomotion = nullptr;
  lod = VisualLod::Full;
  sampleClock.Reset();
}

void AvatarAnimation::RefreshVisualRenderers() {
  if (model) Watch(*model, renderers);
  // Makes the next crowd update scan at once, so that newly worn parts are hidden without waiting
  // for the interval.
  crowdScanAt = 0;
}

// ---- Clips

ClipNames AvatarAnimation::Names() {
  // The names are rebuilt only when the player's revision differs from the one stored last time,
  // and the exchange stores the new one in the same step.
  if (player && std::exchange(namesRevision, player->Revision()) != player->Revision()) {
    names.clear();
    for (const ClipState* state : player->States()) names.push_back(state->name);
  }
  return names;
}

double AvatarAnimation::ActionClipLength(std::string_view clip) const {
  const ClipState* state = player ? player->State(clip) : nullptr;
  return state && state->clip ? state->clip->Length() : 0;
}

void AvatarAnimation::PlayVisualClip(ClipState& state, float fadeSeconds) {
  // Recorded at every level, because ChangeLod continues from this clip when full detail ends.
  lastState = state;
  if (lod == VisualLod::Full)
    player->Play(state.name, fadeSeconds);
  else
    SelectManual(state);
}

// Switches without a fade, and marks the pose as dirty so that the next sample does not wait for
// its interval.
void AvatarAnimation::SelectManual(ClipState& state) {
  player->Play(state.name);
  sampledState = state;
  sampleDirty = true;
}

void AvatarAnimation::StopVisualClips() {
  if (player) player->Stop();
  sampledState = lastState = activeLocomotion = nullptr;
  sampleDirty = false;
  sampleClock.Reset();
}

std::string_view AvatarAnimation::ServerAction(const WorldEntity& actor, double now) {
  if (!player) return {};
  const std::string_view clip = serverActions.Select(
      actor, metresPerSecond, now,
      {Names(), player->Revision(), [this](std::string_view one) { return ActionClipLength(one); }});
  // Waits until the attach window has passed, so a clip that arrives late causes no warning. Only
  // the last reported prefix is remembered, which keeps the same one from being logged in every
  // frame.
  if (serverActions.MissingReportable() && serverActions.MissingPrefix() != reportedMissingAction &&
      now - actor.actionStarted > ServerActionAnimation::AttachWindowSeconds) {
    reportedMissingAction = serverActions.MissingPrefix();
    LogWarning("OVActionAnimation unavailable · actor=", actor.objectId, " · ", reportedMissingAction);
  }
  return clip;
}

void AvatarAnimation::ObserveMovement(const MotionPoint& before, const MotionPoint& after, double seconds,
                                      bool moving) {
  metresPerSecond = LocomotionPlayback::StepSpeed(before, after, seconds, moving);
}

void AvatarAnimation::SetMovement(ClipState& state, double fallbackMultiplier) {
  const auto scope = GamePerformance::Measure(PerformanceScopes::AnimationSetMovement);
  const LocomotionCalibration* gait = model ? gaits.ReferenceFor(state.clip) : nullptr;
  // A larger body strides further.
  const double clipSpeed =
      gait ? gait->metresPerSecond * glm::length(MoveVector(model->LocalToWorld(), EnginePoint(gait->direction))) : 0;
  // Without a gait the clip speed is 0 and the server's multiplier serves as the fallback.
  const float rate = float(LocomotionPlayback::Rate(metresPerSecond, clipSpeed, fallbackMultiplier));
  // The exchange stores the new rate and yields the old one. A change from 1.0 to 1.3 is reported,
  // one from 1.0 to 1.2 is not.
  if (std::abs(std::exchange(state.speed, rate) - rate) >= ReportedRateChange)
    ReportRate(state, gait, clipSpeed, metresPerSecond);
}

// ---- Detail

void AvatarAnimation::BeginVisualLod(Standing standing, float delta) {
  rank = standing.rank;
  const VisualLod next = policy.Select(standing.rank, standing.distance, standing.important, lod);
  if (next != lod) ChangeLod(next);
  ClipState* state = sampledState.Get();
  // Ends here at full detail, where the clip player advances the time itself.
  if (!state || !state->clip) return;
  const float length = state->clip->Length();
  state->time += std::max(delta, 0.f) * state->speed;
  // With a length of 2 s, 4.5 becomes 0.5. Because floor rounds down, -0.5 becomes 1.5, so a clip
  // that runs backwards loops too.
  if (state->wrap == ClipWrap::Loop && length > 0) state->time -= length * std::floor(state->time / length);
  // A clip that does not loop holds its last pose.
  state->time = std::clamp(state->time, 0.f, length);
}

void AvatarAnimation::ChangeLod(VisualLod next) {
  LeaveCrowd();
  const bool wasFull = std::exchange(lod, next) == VisualLod::Full;
  sampleClock.Reset();
  sampleDirty = true;
  for (const Ref<DetailGroup>& group : groups) {
    if (group) group->forced = LevelFor(*group, lod);
  }
  if (!player) return;
  player->SetEnabled(lod == VisualLod::Full);
  // During a cross-fade the new clip continues: the clip choice would not select it again.
  if (wasFull && lastState) SelectManual(*lastState);
  // Hands the clip time back to the player; otherwise BeginVisualLod would advance it as well.
  if (lod == VisualLod::Full) sampledState = nullptr;
}

void AvatarAnimation::SampleVisualLod(int objectId, double now) {
  // UpdateCrowd also joins or leaves the crowd, so it must run in each call below full detail,
  // even if no sample is due. When it returns true, the crowd draws the avatar and the body needs
  // no pose.
  if (lod == VisualLod::Full || UpdateCrowd(now) || !player || !sampledState) return;
  if (IsOffScreen()) {
    // The clip time keeps running while poses are skipped, so the first sample back on screen is
    // forced.
    sampleDirty = true;
    return GamePerformance::Increment("Actors.OffscreenAnimationSamplesSkipped");
  }
  if (!sampleClock.Due(now, policy.Interval(lod, rank), objectId, std::exchange(sampleDirty, false))) return;
  const auto scope = GamePerformance::Measure(PerformanceScopes::LodAnimationSample);
  player->Sample();
  GamePerformance::Increment("Actors.LodAnimationSamples");
}

bool AvatarAnimation::IsOffScreen() const {
  bool anyRuns = false;
  for (const Ref<Renderer>& watched : renderers) {
    const Renderer* renderer = watched.Get();
    if (!renderer || !renderer->IsRunning()) continue;
    if (renderer->WasSeen()) return false;
    anyRuns = true;
  }
  // Without a running renderer nothing can tell whether the avatar was seen, so it does not count
  // as off screen.
  return anyRuns;
}

// ---- The crowd tier

bool AvatarAnimation::UpdateCrowd(double now) {
  const bool qualifies = crowdTier && crowdTier->Wants(crowdPlayer) && crowdSource && sampledState &&
                         sampledState->clip && model && model->IsActiveInScene();
  CrowdTemplate* baked = qualifies ? crowdTier->baker.For(*crowdSource) : nullptr;
  // If the source now has another template, the avatar leaves the old one here and can join the
  // new one in a later call.
  if (!baked || (crowd.Registered() && crowd.crowd != baked)) {
    LeaveCrowd();
    return false;
  }
  const std::optional<CrowdClip> rows = crowdTier->baker.TryClip(*baked, sampledState->clip);
  if (!crowd.Registered()) {
    // An avatar joins only with a baked clip, since its instance would have no pose to show yet.
    if (!rows) return false;
    baked->instances.Add(crowd);
    // Makes the scan below run in this same call. Until the body's renderers are hidden, the
    // avatar would be drawn twice.
    crowdScanAt = 0;
    GamePerformance::Increment("Crowd.Takeovers");
  }
  if (now >= crowdScanAt) {
    RefreshCrowdHiding();
    crowdScanAt = now + CrowdRescanSeconds;
  }
  // Until its new clip is baked, the avatar holds the last pose of the previous one.
  CrowdInstance& instance = baked->instances[crowd];
  instance.place = model->LocalToWorld();
  if (rows) instance.Play(sampledState->clip, *rows, sampledState->time, now);
  // An avatar whose clip can never be baked leaves the crowd instead of standing frozen.
  if (rows || !baked->unavailable.contains(sampledState->clip)) return true;
  LeaveCrowd();
  return false;
}

// Shows everything from the old list before collecting anew, so a part that was taken off does not
// stay hidden. Once the avatar is out of the crowd, only the showing is done.
void AvatarAnimation::RefreshCrowdHiding() {
  for (const Ref<Renderer>& renderer : crowdHidden) {
    if (renderer) renderer->Hide(CrowdTier::HidingReason, false);
  }
  if (!crowd.Registered()) return crowdHidden.clear();
  Watch(*model, crowdHidden);
  for (const Ref<Renderer>& renderer : crowdHidden) renderer->Hide(CrowdTier::HidingReason, true);
}

void AvatarAnimation::LeaveCrowd() {
  if (!crowd.Registered()) return;
  // Must come before RefreshCrowdHiding, which decides by the registration whether to hide the
  // renderers again.
  crowd.crowd->instances.Remove(crowd);
  RefreshCrowdHiding();
  GamePerformance::Increment("Crowd.Restores");
  // The body was not posed while the crowd drew it, so its pose is stale and the next sample is
  // forced.
  sampleDirty = true;
  sampleClock.Reset();
}

}  // namespace orvessa
