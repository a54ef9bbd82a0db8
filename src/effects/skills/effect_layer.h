#pragma once

#include <limits>

#include "effects/emitters/emitter_pool.h"
#include "effects/skills/effect_anchors.h"

namespace orvessa {

enum class LayerKind { Cast, Timed, Abnormal };

// Request to show one component on one actor, for one cause.
struct LayerRequest {
  static constexpr int CodesPerVisual = 128;
  static constexpr int ShotChargeCode = -16, LeftShotChargeCode = -17, ShotHitCode = -32;

  std::shared_ptr<WorldEntity> source, target;
  LayerKind kind;
  int code;                   // distinguishes the effects of one source
  std::int64_t revision = 0;  // revision of the cast, or the target if shown once for each
  int abnormalId = 0;
  double started;
  float flight = 0, longest = 30;
  std::optional<double> origin{};  // the time of the cue that released it
};

struct EffectLayer : LayerRequest {
  bool Releasing() const { return stopAt.has_value(); }
  bool Flies() const { return stage.projectile && flight > 0; }
  // Progress of the flight, from 0 to 1.
  float Progress(float age) const;

  bool Alive(const EffectFrame& frame) const;
  // Starts fading the layer when its cause has ended. Returns false when nothing is left of it.
  bool Outlives(const EffectFrame& frame);
  EffectAnchors::Placement Place(EffectAnchors& anchors, const EffectFrame& frame);

  EffectData::Binding stage{};
  Snapshot<EffectData::Component> component{};
  std::int64_t sourceLife = 0, targetLife = 0;
  EffectFrame::Priority priority{};
  std::uint32_t seed = 1;
  int touched = 0;  // frame of the last request

  float duration = 0, linger = 0;
  std::optional<double> stopAt{};
  std::optional<Vec3> from{};  // start of a projectile, or position of an effect that stays behind
  EmitterPool::Held slots{};
  std::vector<int> missing{};  // its emitters that wait for a texture or a mesh

 private:
  bool Current(double now) const;
  bool Lingers() const;
};

}  // namespace orvessa
