#pragma once

#include <array>
#include <optional>
#include <unordered_map>

#include "engine/scene/scene_object.h"
#include "world/ground/world_surface_chunk.h"

namespace orvessa {

// The floor among the surfaces below one root: two regions may overlap at their border, and each answers for itself.
// Distances are metres.
class OwnedGround {
 public:
  static constexpr std::size_t OwnedGroundMemoLimit = 4096;
  static constexpr float FootprintDrop = 0.3f;   // over a deeper drop the feet look for something beside them
  static constexpr float FootprintExact = 0.1f;  // and stop looking at what is so near in height

  // The floor that is nearest in height; a crack or a seam is bridged. Everybody asks in every frame, so answers are
  // remembered to the centimetre while the ground there stays the same.
  std::optional<float> Floor(const SceneObject& root, Vec3 position);

  // The anchor of the chunk that has the nearest floor.
  static const SceneObject* Carrier(const SceneObject& root, Vec3 position);
  // The highest surface below, however deep.
  static std::optional<float> Column(const SceneObject& root, Vec3 position);

 private:
  struct Key {
    ObjectId root;
    std::array<std::int32_t, 3> centimetres;
    bool operator==(const Key&) const = default;
  };
  struct KeyHash {
    std::size_t operator()(const Key& key) const;
  };
  struct Answer {
    GroundCellStamp stamp;
    std::optional<float> floor;
  };

  static std::optional<float> FloorUncached(const SceneObject& root, Vec3 position);
  static std::optional<float> FootprintFloor(const SceneObject& root, Vec3 position);

  std::unordered_map<Key, Answer, KeyHash> memo;
};

}  // namespace orvessa
