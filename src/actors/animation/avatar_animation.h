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

// Plays the clips of one avatar. At full detail the engine poses it in every frame; otherwise this component counts the
// time itself and poses the avatar at intervals while it is visible, or has the crowd tier draw it. Call in each frame,
// in this order: BeginVisualLod, ObserveMovement, the choice of the clip, SampleVisualLod.
class AvatarAnimation final : public Component {
 public:
  struct Standing {
    int rank;
    double distance;  // metres from the own character
    bool important;
  };

  // Both arguments must outlive the component.
  AvatarAnimation(const ActorLodPolicy& policy, const LocomotionCalibrator& gaits) : policy(policy), gaits(gaits) {}

  void Initialize(SceneObject& body);
  void SetCrowdSource(CrowdTier& tier, SceneObject& original, bool isPlayer);
  // Restores the body's original state.
  void ReleaseVisualLod();
  // Called after equipment has been put on or taken off.
  void RefreshVisualRenderers();

  void BeginVisualLod(Standing standing, float delta);
  void ObserveMovement(const MotionPoint& before, const MotionPoint& after, double seconds, bool moving);
  void SampleVisualLod(int objectId, double now);
  VisualLod Lod() const { return lod; }
  bool InCrowdTier() const { return crowd.Registered(); }

  // Null for a body without clips.
  ClipPlayer* Player() const { return player.Get(); }
  // The result is valid until the player's clips change and Names is called again.
  ClipNames Names();
  double ActionClipLength(std::string_view name) const;
  void PlayVisualClip(ClipState& state, float fadeSeconds);
  void StopVisualClips();
  // The clip that was started last; null after a stop.
  const ClipState* LastState() const { return lastState.Get(); }
  std::string_view LastClip() const { return lastState ? std::string_view(lastState->name) : std::string_view(); }

  // Returns the clip for the actor's latest server action other than moving and fighting, if any.
  std::string_view ServerAction(const WorldEntity& actor, double now);
  const ServerActionAnimation& ServerActions() const { return serverActions; }

  // Sets the speed of a walk or run clip so that the feet keep up with the ground; for a clip that has not been
  // measured, uses the multiplier.
  void SetMovement(ClipState& state, double fallbackMultiplier);
  double MovementMetresPerSecond() const { return metresPerSecond; }

  // Position in world space. None when the body has no such bone or does not show it.
  std::optional<Vec3> TrySourceHeadPosition() const { return AnchorPosition(head); }
  std::optional<Vec3> TrySourceHandPosition(bool left) const { return AnchorPosition(left ? leftHand : rightHand); }

  void OnDestroy() override { ReleaseVisualLod(); }

  Ref<ClipState> activeLocomotion;  // the clip whose speed follows the movement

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
