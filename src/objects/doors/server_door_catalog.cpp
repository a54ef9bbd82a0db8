/*
 * Reads the door definitions from a JSON table into a map by id, and calculates where a line of
 * sight enters a door's box. Parse reads the text into the stored structs through the Fields
 * functions, has each door checked by IsSound and converted by DefinitionOf, and gives up on the
 * first bad one. Load turns such a failure into an empty catalog.
 */
#include "objects/doors/server_door_catalog.h"

#include "data/tables/built_in_table.h"
#include "runtime/log.h"
#include "world/engine_position.h"

namespace orvessa {
namespace {

// In server units. A door with a depth of 3 gets a box 8 deep, so its half size is 4.
constexpr float LeastDepth = 8;

struct Triple {
  operator Vec3() const { return {x, y, z}; }
  float x = 0, y = 0, z = 0;
};
void Fields(auto& json, Triple& v) {
  json("x", v.x);
  json("y", v.y);
  json("z", v.z);
}

struct StoredHinge {
  int glide = 0;
  float moveTime = 0;
  std::vector<std::string> grades;
  Triple closedPosition, openPosition, closedRotation, openRotation, pivot, scale;
};
void Fields(auto& json, StoredHinge& hinge) {
  json("glide", hinge.glide);
  json("moveTime", hinge.moveTime);
  json("grades", hinge.grades);
  json("closedPosition", hinge.closedPosition);
  json("openPosition", hinge.openPosition);
  json("closedRotation", hinge.closedRotation);
  json("openRotation", hinge.openRotation);
  json("pivot", hinge.pivot);
  json("scale", hinge.scale);
}

struct StoredDoor {
  int id = 0, x = 0, y = 0, z = 0;
  bool wall = false;
  float centerX = 0, centerY = 0, baseZ = 0, width = 0, depth = 0, height = 0, angle = 0;
  std::optional<StoredHinge> hinge;
};
void Fields(auto& json, StoredDoor& door) {
  json("id", door.id);
  json("x", door.x);
  json("y", door.y);
  json("z", door.z);
  json("wall", door.wall);
  json("centerX", door.centerX);
  json("centerY", door.centerY);
  json("baseZ", door.baseZ);
  json("width", door.width);
  json("depth", door.depth);
  json("height", door.height);
  json("angle", door.angle);
  json("original", door.hinge);
}

struct Manifest {
  int schema = 0, nativeSchema = 0;
  // Optional, so that Parse can refuse a table without a list but accept an empty list.
  std::optional<std::vector<StoredDoor>> doors;
};
void Fields(auto& json, Manifest& manifest) {
  json("schema", manifest.schema);
  json("native_schema", manifest.nativeSchema);
  json("doors", manifest.doors);
}

// Must pass before DefinitionOf runs, which dereferences the hinge and copies the grades into an
// array of fixed size. DoorMotion divides by moveTime, so zero is refused.
bool IsSound(const StoredDoor& door) {
  const std::optional<StoredHinge>& hinge = door.hinge;
  return door.id >= 1 && hinge && hinge->grades.size() == DoorHinge::Grades && hinge->moveTime > 0 &&
         (hinge->glide == 0 || hinge->glide == 1);
}

ServerDoorDefinition DefinitionOf(const StoredDoor& door) {
  const StoredHinge& h = *door.hinge;
  const float angle = glm::radians(door.angle);
  // The values are matched to the members by position, so their order must follow the structs. The
  // stored height starts at baseZ: a base of 100 and a height of 200 put the centre at 200. The
  // empty braces are the grades, filled in below.
  ServerDoorDefinition made{door.id,
                            {door.x, door.y, door.z},
                            door.wall,
                            {{door.centerX, door.centerY, door.baseZ + door.height / 2},
                             Vec3(door.width, std::max(door.depth, LeastDepth), door.height) / 2.0f,
                             {std::cos(angle), std::sin(angle)}},
                            {h.glide == 1,
                             h.moveTime,
                             {},
                             h.closedPosition,
                             h.openPosition,
                             h.closedRotation,
                             h.openRotation,
                             h.pivot,
                             h.scale}};
  std::ranges::copy(h.grades, made.hinge.grades.begin());
  return made;
}

}  // namespace

std::optional<float> DoorSightBox::Entry(Vec3 from, Vec3 to, float margin) const {
  // Converts a point from the engine's space to the server's axes and units, then turns it into
  // the box's own axes: along the width, across it, and up. With along at (0, 1), an offset of (3,
  // 5) becomes (5, -3).
  const auto own = [&](Vec3 point) {
    const Vec3 off = Vec3(-point.x, point.z, point.y) * ServerUnitsInMetre - centre;
    return Vec3(off.x * along.x + off.y * along.y, off.y * along.x - off.x * along.y, off.z);
  };
  const Vec3 start = own(from), way = own(to) - start;
  const float length = glm::length(way);
  // A way of no length has no direction, so a fixed one stands in and avoids a division by zero.
  const std::optional<float> distance =
      Meets({start, length > 0 ? way / length : Vec3(0, 0, 1)}, {{}, halfSize + margin});
  // The ray goes on beyond the end of the way, so a box behind the end is dropped here. A way of
  // 200 that meets the box at 50 gives 0.25.
  if (!distance || *distance > length) return {};
  return length > 0 ? *distance / length : 0;
}

ServerDoorCatalog ServerDoorCatalog::Load() {
  try {
    if (const std::optional<std::string> text = ReadTextResource("WorldDoors")) return Parse(*text);
    LogWarning("WorldDoors catalog missing");
  } catch (const Error& error) {
    LogWarning("WorldDoors catalog refused: ", error.Message());
  }
  return {};
}

ServerDoorCatalog ServerDoorCatalog::Parse(std::string_view json) {
  const auto manifest = FromJson<Manifest>(json);
  if (manifest.schema != 1 || manifest.nativeSchema != 1 || !manifest.doors)
    throw DataError("Original WorldDoors catalog missing");
  ServerDoorCatalog catalog;
  for (const StoredDoor& door : *manifest.doors) {
    // The soundness test comes first because the conversion depends on it. A repeated id fails in
    // emplace and is refused too.
    if (!IsSound(door) || !catalog.definitions.emplace(door.id, DefinitionOf(door)).second)
      throw DataError("Invalid original door definition");
  }
  return catalog;
}

const ServerDoorDefinition* ServerDoorCatalog::Find(int id) const { return FindRow(definitions, id); }

}  // namespace orvessa
