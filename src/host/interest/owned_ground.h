#pragma once

#include <array>
#include <optional>
#include <unordered_map>

#include "engine/scene/scene_object.h"
#include "world/ground/world_surface_chunk.h"

namespace orvessa {

// Finds the floor among the surfaces below one root. Regions may overlap at their border, and each is searched
// separately. Distances are metres.
class OwnedGround {
 public:
  static constexpr std::size_t OwnedGroundMemoLimit = 4096;
  static constexpr float FootprintDrop = 0.3f;   // over a deeper drop the surroundings of the feet are searched
  static constexpr float FootprintExact = 0.1f;  // the search ends at a surface this near in height

  // Returns the floor that is nearest in height, and bridges cracks and seams. It is called for every actor in every
  // frame, so results are cached to the centimetre while the ground there is unchanged.
  std::optional<float> Floor(const SceneObject& root, Vec3 position);

  // The anchor of the chunk that has the nearest floor.
  static const SceneObject* Carrier(const SceneObject& root, Vec3 position);
  // Returns the highest surface below the position, at any depth.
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
