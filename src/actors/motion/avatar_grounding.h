#pragma once

#include <limits>
#include <map>
#include <optional>
#include <span>
#include <tuple>

#include "actors/motion/ground_height_cache.h"
#include "engine/scene/scene_object.h"

namespace engine {
class SkinnedRenderer;
}

namespace orvessa {

// Extents of bodies below and above their origin, by template and scale.
class SoleCache {
 public:
  static constexpr std::size_t Capacity = 512;
  struct Range {
    float low, high;
  };

  // In the space of the body's parent. None for a body without visible parts.
  std::optional<Range> RangeOf(const SceneObject& body, const SceneObject* original);
  std::size_t Count() const { return known.size(); }

 private:
  std::map<std::tuple<ObjectId, float, float, float>, std::optional<Range>> known;
};

// Places an avatar on the ground, with its origin on the floor and its soles at the origin. Lets it fall where the
// floor drops away.
class AvatarGrounding final : public Component {
 public:
  static constexpr float FallGravity = 9.5f, FallTerminalSpeed = 40;
  static constexpr float FallRiser = 0.12f, FallSlope = 2;  // drop walked down: metres, plus metres per metre walked

  enum class Origin { Anywhere, Ground };  // an NPC's model may reach into the ground on purpose
  struct Placing {
    bool cached = false;  // a recently found floor may be reused
    bool far = false, moving = false;
  };

  explicit AvatarGrounding(GroundHeightCache& heights) : heights(heights) {}

  // Called once. `original` is the body's template, if it has one.
  void Prepare(SceneObject& body, const SceneObject* original, Origin origin, SoleCache& soles);
  void Place(Vec3 logical, double now, Placing how);
  void Place(Vec3 logical, double now) { Place(logical, now, Placing()); }
  // Measures the soles again after a change of boots. The body must be standing; feet that are disabled because they
  // are merged count too.
  void RecalibrateFeet(std::span<SkinnedRenderer* const> feet);

  static float NpcSole(float low, float high);
  float SoleOffset() const { return soleOffset; }
  bool Airborne() const { return airborne; }
  double LandedAt() const { return landedAt; }

 private:
  // The last successful search for a floor.
  struct Answer {
    Vec3 logical;
    float floor, reach;
    ActorGround::Version version;
    double standingUntil, movingUntil;
  };
  // The floor on which the avatar has been walking.
  struct Track {
    Vec3 logical;
    float floor;
    double time;
  };

  std::optional<float> CachedFloor(Vec3 logical, ActorGround::Version version, double now, bool moving) const;
  std::optional<float> FreshFloor(Vec3 logical, ActorGround::Version version, double now, Placing how);
  std::optional<float> ContinuedFloor(Vec3 logical, double now, std::optional<float> found) const;
  float FallHeight(Vec3 onFloor, double now);
  void Lower(float metres);

  GroundHeightCache& heights;
  Ref<SceneObject> model;
  float soleOffset = 0;
  std::optional<Answer> answer;
  std::optional<Track> track;

  std::optional<double> placedAt;
  bool airborne = false;
  float fallSpeed = 0;
  double landedAt = -std::numeric_limits<double>::infinity();
};

}  // namespace orvessa
