#pragma once

#include <optional>
#include <string>
#include <unordered_map>
#include <vector>

#include "engine/math.h"
#include "settings/base.h"

namespace orvessa {

// The ambient sounds and the music of one tile of the world, with their places. Positions are in the engine's space.
class AudioMap {
 public:
  struct Emitter {
    enum Type : std::int32_t { Always, ByDay, AtNight, LastType = 4 };

    std::int32_t id = 0, type = Always;
    std::int32_t random = 0;  // how often in 100 seconds it sounds; from 100 on it loops
    std::string clip;
    std::vector<float> position;
    float radius = 0, volume = 0, pitch = 0;

    bool Loop() const { return random > 99; }
    Vec3 At() const { return {position[0], position[1], position[2]}; }
    float SquaredDistance(Vec3 point) const { return glm::dot(point - At(), point - At()); }
    bool IsHeard(Vec3 point, bool night) const {
      return random > 0 && (type == Always || type == (night ? AtNight : ByDay)) &&
             SquaredDistance(point) <= radius * radius;
    }
  };

  struct Programme {
    std::int32_t music = 0;  // a row of the music list
    float interval = 0;      // seconds of silence after a track
    bool random = false;
  };

  // A closed mesh with its own music.
  struct Volume {
    std::int32_t id = 0;
    Programme day, night;  // without its own music, the night uses that of the day
    bool force = false;    // takes precedence over smaller volumes
    std::vector<float> points;
    std::optional<std::vector<std::int32_t>> triangles;
    Vec3 lowest{}, highest{};

    void Prepare();
    bool Contains(Vec3 point) const;
  };

  // Throws DataError unless the text is the sound map of this tile. Any thread.
  AudioMap(std::string_view json, std::string_view tile);

  bool HasAmbience() const { return hasAmbience; }
  const std::vector<Emitter>& Emitters() const { return emitters; }
  // Sets `found` to the indices of all emitters that may reach the point, and of some others.
  void EmittersNear(Vec3 point, std::vector<int>& found) const;
  // Null outside all volumes.
  const Volume* SelectVolume(Vec3 point) const;

 private:
  using CellIndex = std::unordered_map<std::uint64_t, std::vector<int>>;

  void IndexVolume(int place);

  bool hasAmbience;
  std::vector<Emitter> emitters;
  std::vector<Volume> volumes;
  CellIndex emitterCells, volumeCells;
  std::vector<int> wide;  // volumes that are too large for the cells
  int reach = 0;          // largest radius of an emitter, in cells
};

}  // namespace orvessa
