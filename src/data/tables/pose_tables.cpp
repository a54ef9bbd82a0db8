/*
 * Answers lookups of weapon poses, head gear placements and world seats from built-in resources.
 * Each lookup gets its table through SharedTable, which is given the matching Read function, and
 * searches it by key. For weapons the path runs from item to code to Hold, and the other weapon
 * methods build on that. A missing weapon or head gear file leaves an empty table, so nothing is
 * found.
 */
#include "data/tables/pose_tables.h"

#include <algorithm>
#include <map>
#include <mutex>
#include <unordered_map>

#include "data/tables/built_in_table.h"
#include "runtime/log.h"
#include "runtime/text.h"

namespace orvessa {
namespace {

// ---- Weapons

struct Hold {
  std::string_view family{}, idle{};
};
// Indexed by the table's code of handedness.
constexpr Hold Holds[] = {{"Hand"},
                          {"1HS"},
                          {"2HS"},
                          {"Dual"},
                          {"Pole"},
                          {"Bow"},
                          {"Hand"},
                          {"Hand"},
                          {"Bow"},
                          {"1HS"},
                          {"Dual", "Wait_Dual_Daggr_"},
                          {"Bow"},
                          {"1HS", "Wait_Daggr_"},
                          {"Dual", "Wait_Dual_Blunt_"},
                          {"Pole", "Wait_Staff_"},
                          {},
                          {"Pole"},
                          {},
                          {"1HS", "Wait_Buster_"},
                          {"1HS", "Wait_Wand_"},
                          {"1HS", "Wait_Blunt_"}};

struct HandnessRow {
  std::int32_t first, last, code;
};

// The header holds a tag, a version and the row count, each in 4 bytes. The size must match
// exactly: 2 rows need 12 + 2 * 12 = 36 bytes.
std::optional<std::vector<HandnessRow>> ParseHandness(ByteSpan file) {
  constexpr std::size_t HeaderBytes = 12, RowBytes = 12, MaxRows = 1 << 20;
  const auto number = [&](std::size_t at) { return ReadLittle<std::int32_t>(file, at); };
  if (file.size() < HeaderBytes || AsText(file.first(4)) != "OVWH" || number(4) != 1) return std::nullopt;
  // The unsigned step turns a negative count into a large one: -1 becomes 4294967295 and fails the
  // MaxRows test.
  const std::size_t count = static_cast<std::uint32_t>(number(8));
  if (count > MaxRows || file.size() != HeaderBytes + count * RowBytes) return std::nullopt;
  std::vector<HandnessRow> rows;
  for (std::size_t at = HeaderBytes; at < file.size(); at += RowBytes) {
    const HandnessRow row{number(at), number(at + 4), number(at + 8)};
    // Inclusive ranges must ascend without overlap, or the binary search in Handness would fail.
    // After 10 to 20, the next row may start at 21 but not at 20.
    if (row.first > row.last || row.code < 0 || (!rows.empty() && row.first <= rows.back().last)) return std::nullopt;
    rows.push_back(row);
  }
  return rows;
}

std::vector<HandnessRow> ReadHandness() {
  const std::optional<Bytes> file = ReadResource("WeaponPoses/handness", "bytes");
  auto rows = file ? ParseHandness(*file) : std::nullopt;
  if (rows) return std::move(*rows);
  LogWarning(file ? "OVWeaponPose table rejected" : "OVWeaponPose table missing");
  return {};
}

// Code 12 gives "1HS" with "Wait_Daggr_". The -1 of an unknown item and codes past the end of
// Holds give an empty Hold.
Hold HoldOf(int item) {
  const int code = WeaponPose::Handness(item);
  return code >= 0 && code < std::ssize(Holds) ? Holds[code] : Hold{};
}

bool IsOneWeaponInHand(std::string_view family) { return family == "1HS" || family == "2HS" || family == "Pole"; }

// ---- Head gear

using Placements = std::map<std::string, engine::Mat4, OrderNoCase>;

// Reads position, rotation (x, y, z, w) and scale.
engine::Mat4 PlacementOf(std::span<const std::string_view> fields) {
  const auto number = [&](std::size_t at) {
    const std::optional<double> value = ParseDouble(fields[at]);
    if (!value) throw FormatError("Head gear placement holds no number");
    return static_cast<float>(*value);
  };
  // The rotation's w is the last of its four fields but the first argument of Quat.
  return engine::Place({{number(0), number(1), number(2)},
                        engine::Quat(number(6), number(3), number(4), number(5)),
                        {number(7), number(8), number(9)}});
}

// A row is a mesh name and ten numbers. A row with another field count empties the whole table. A
// repeated name, compared without case, keeps its last placement.
Placements ReadPlacements() {
  constexpr std::size_t FieldCount = 11;
  const auto text = ReadTextResource("HeadGear/placement", "txt");
  if (!text) {
    LogWarning("OVHeadGear placement table missing");
    return {};
  }
  Placements placements;
  for (const std::string_view line : Split(*text, '\n')) {
    if (line.empty() || line.starts_with('#')) continue;
    const std::vector<std::string_view> fields = Split(Trim(line), ' ');
    if (fields.size() != FieldCount) {
      LogWarning("OVHeadGear placement row malformed");
      return {};
    }
    placements[std::string(fields[0])] = PlacementOf(std::span(fields).subspan(1));
  }
  return placements;
}

// ---- Seats

struct WorldSeatManifest {
  int schema = 0;
  std::vector<WorldSeatDefinition> seats;
};
void Fields(auto& json, WorldSeatManifest& manifest) {
  json("schema", manifest.schema);
  json("seats", manifest.seats);
}

// Ids below 1 are skipped, and the last seat with a repeated id wins. Any schema but 1 gives an
// empty map.
std::unordered_map<int, WorldSeatDefinition> ReadSeats() {
  std::unordered_map<int, WorldSeatDefinition> seats;
  const auto manifest = ReadTable<WorldSeatManifest>("WorldSeats");
  if (!manifest || manifest->schema != 1) return seats;
  for (const WorldSeatDefinition& seat : manifest->seats)
    if (seat.id > 0) seats[seat.id] = seat;
  return seats;
}

}  // namespace

int WeaponPose::Handness(int item) {
  if (item <= 0) return -1;
  static std::mutex gate;
  // The lock also covers getting the table, since callers may be on different threads.
  std::lock_guard lock(gate);
  const std::vector<HandnessRow>& rows = SharedTable<ReadHandness>();
  // Finds the first range that ends at or after the item. With 10 to 20 and 30 to 40, item 25
  // finds the second range, and the test of first then gives -1.
  const auto found = std::ranges::lower_bound(rows, item, {}, &HandnessRow::last);
  return found != rows.end() && found->first <= item ? found->code : -1;
}

std::string_view WeaponPose::ColumnFamily(int item) { return HoldOf(item).family; }

// A "2HS" model with "Pole" in the table becomes "Pole". A "Dual" model stays as it is, and so
// does a "1HS" model whose item is unknown.
std::string_view WeaponPose::Family(std::string_view visualFamily, int item) {
  if (!IsOneWeaponInHand(visualFamily)) return visualFamily;
  const std::string_view family = ColumnFamily(item);
  return IsOneWeaponInHand(family) ? family : visualFamily;
}

// A prefix that does not suit the model is dropped: "Wait_Dual_Blunt_" needs a "Dual" model, and
// the others need "1HS", "2HS" or "Pole".
std::string_view WeaponPose::Idle(std::string_view visualFamily, int item) {
  const std::string_view idle = HoldOf(item).idle;
  const bool fits = idle.starts_with("Wait_Dual_") ? visualFamily == "Dual" : IsOneWeaponInHand(visualFamily);
  return fits ? idle : std::string_view();
}

bool WeaponPose::Shoots(int item) { return ColumnFamily(item) == "Bow"; }

std::optional<engine::Mat4> HeadGearPlacement::Find(std::string_view mesh) {
  if (mesh.empty()) return std::nullopt;
  const engine::Mat4* placement = FindRow(SharedTable<ReadPlacements>(), mesh);
  return placement ? std::optional(*placement) : std::nullopt;
}

const WorldSeatDefinition* WorldSeatCatalog::Find(int id) { return FindRow(SharedTable<ReadSeats>(), id); }

}  // namespace orvessa
