#pragma once

#include <optional>
#include <string>
#include <vector>

#include "actors/animation/actor_lod_policy.h"
#include "actors/animation/server_action_animation.h"
#include "actors/crowd/crowd_handle.h"
#include "engine/animation/clip_player.h"
#include "engine/scene/scene_object.h"
#include "world/motion_point.h"

namespace engine {
class DetailGroup;
}

namespace orvessa {

class CrowdTier;
class LocomotionCalibrator;

// Plays the clips of one avatar. The engine poses those who matter in every frame; for the others it counts the time
// itself and poses them now and then, while they are seen, or has the crowd tier draw them. In each frame, in this
// order: BeginVisualLod, ObserveMovement, the choice of the clip, SampleVisualLod.
class AvatarAnimation final : public Component {
 public:
  struct Standing {
    int rank;
    double distance;  // metres from the own character
    bool important;
  };

  // What it is given outlives it.
  AvatarAnimation(const ActorLodPolicy& policy, const LocomotionCalibrator& gaits) : policy(policy), gaits(gaits) {}

  void Initialize(SceneObject& body);
  void SetCrowdSource(CrowdTier& tier, SceneObject& original, bool isPlayer);
  // Leaves the body as it was found.
  void ReleaseVisualLod();
  // After something was put on or taken off.
  void RefreshVisualRenderers();

  void BeginVisualLod(Standing standing, float delta);
  void ObserveMovement(const MotionPoint& before, const MotionPoint& after, double seconds, bool moving);
  void SampleVisualLod(int objectId, double now);
  VisualLod Lod() const { return lod; }
  bool InCrowdTier() const { return crowd.Registered(); }

  // Null for a body without clips.
  ClipPlayer* Player() const { return player.Get(); }
  // Good until the player gains or loses a clip and this is asked again.
  ClipNames Names();
  double ActionClipLength(std::string_view name) const;
  void PlayVisualClip(ClipState& state, float fadeSeconds);
  void StopVisualClips();
  // What was started last; nothing after a stop.
  const ClipState* LastState() const { return lastState.Get(); }
  std::string_view LastClip() const { return lastState ? std::string_view(lastState->name) : std::string_view(); }

  // The clip of what the server says that the actor does besides moving and fighting, if any.
  std::string_view ServerAction(const WorldEntity& actor, double now);
  const ServerActionAnimation& ServerActions() const { return serverActions; }

  // Plays a walk or a run so fast that its feet keep up with the ground; unmeasured, at the multiplier.
  void SetMovement(ClipState& state, double fallbackMultiplier);
  double MovementMetresPerSecond() const { return metresPerSecond; }

  // In the world. None when the body has no such bone, or does not show it.
  std::optional<Vec3> TrySourceHeadPosition() const { return AnchorPosition(head); }
  std::optional<Vec3> TrySourceHandPosition(bool left) const { return AnchorPosition(left ? leftHand : rightHand); }

  void OnDestroy() override { ReleaseVisualLod(); }

  Ref<ClipState> activeLocomotion;  // the one whose speed follows the movement

 private:
  void FindAnchors();
  std::optional<Vec3> AnchorPosition(Ref<SceneObject> bone) const;
  void ChangeLod(VisualLod next);
  void SelectManual(ClipState& state);
  bool IsOffScreen() const;
  bool UpdateCrowd(double now);
  void RefreshCrowdHiding();
  void LeaveCrowd();

  const ActorLodPolicy& policy;
  const LocomotionCalibrator& gaits;
  Ref<SceneObject> model, head, rightHand, leftHand;
  Ref<ClipPlayer> player;
  std::vector<std::string> names;
  std::optional<std::uint32_t> namesRevision;
  Ref<ClipState> lastState;
  double metresPerSecond = 0;

  ServerActionAnimation serverActions;
  std::string reportedMissingAction;

  VisualLod lod = VisualLod::Full;
  int rank = 0;
  Ref<ClipState> sampledState;  // only below full detail
  ActorSampleClock sampleClock;
  bool sampleDirty = false;
  std::vector<Ref<DetailGroup>> groups;
  std::vector<Ref<Renderer>> renderers;

  CrowdTier* crowdTier = nullptr;
  Ref<SceneObject> crowdSource;
  bool crowdPlayer = false;
  CrowdHandle crowd;
  std::vector<Ref<Renderer>> crowdHidden;
  double crowdScanAt = 0;
};

}  // namespace orvessa
