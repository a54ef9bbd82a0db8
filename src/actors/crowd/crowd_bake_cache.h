#pragma once

#include <cstdint>
#include <optional>
#include <span>
#include <string>
#include <vector>

#include "engine/math.h"
#include "runtime/files.h"
#include "runtime/task.h"
#include "settings/base.h"

namespace engine {
class ClipPlayer;
}

namespace orvessa {

struct CrowdSlot;

// The rows of a bone texture that one clip has.
struct CrowdClip {
  // Returns the two rows nearest to the time, and the position between them.
  Vec3 Frame(float time) const;
  bool operator==(const CrowdClip&) const = default;

  int start = 0, frames = 0;
  float length = 0;
};

// Baked poses of one template: one row per frame, which holds the top three rows of each slot's matrix.
struct CrowdBake {
  static constexpr int HalvesInSlot = 12, BytesInSlot = 24;

  int Rows() const { return slots > 0 ? int(pixels.size()) / (slots * HalvesInSlot) : 0; }
  bool operator==(const CrowdBake&) const = default;

  int slots = 0;
  std::optional<Vec4> bounds{};  // a ball: centre and radius, in the template's space
  std::vector<std::pair<std::string, CrowdClip>> clips{};
  std::vector<std::uint16_t> pixels{};  // half floats
};

// Stores bakes on disk between runs, one file each. Its tasks run on workers.
class CrowdBakeCache {
 public:
  CrowdBakeCache(const FilePath& dataFolder, int memoryMegabytes);

  // Hash of the skeleton, its bind poses, and the names and lengths of the clips.
  static std::uint64_t Signature(std::span<const CrowdSlot> slots, const ClipPlayer* player);
  FilePath PathFor(std::string_view name, std::uint64_t signature) const;

  // Returns nothing unless there is a valid file for exactly this signature.
  Task<std::optional<CrowdBake>> Read(std::string_view name, std::uint64_t signature, int slots) const;
  // Writes the file, then deletes the least recently used ones until the folder is within its size limit.
  Task<> Write(std::string_view name, std::uint64_t signature, CrowdBake bake) const;

  std::int64_t capacityBytes;

 private:
  FilePath directory;
};

}  // namespace orvessa
