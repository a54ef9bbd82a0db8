/*
 * Reads the built-in name table and keeps one copy of it for the whole process, which Get hands
 * out by reference. A failed read leaves a warning in the log and a value without names.
 */
#include "world/materials/world_material_names.h"

#include "data/tables/built_in_table.h"
#include "runtime/log.h"
#include "runtime/process_wide.h"

namespace orvessa {

void Fields(auto& json, WorldMaterialNames& names) {
  json("water", names.water);
  json("open_water", names.openWater);
  json("calm_water_prefixes", names.calmWaterPrefixes);
  json("invisible_wall_prefix", names.invisibleWallPrefix);
  json("fixes", names.fixes);
}

namespace {

WorldMaterialNames Load() {
  try {
    if (auto names = ReadTable<WorldMaterialNames>("Mobile/WorldMaterialNames")) return *std::move(names);
    LogWarning("OVWorldMaterial name table missing");
  } catch (const Error& error) {
    LogWarning("OVWorldMaterial name table invalid: ", error.Message());
  }
  // Reached after either warning, so callers get a usable value and need no error handling of
  // their own.
  return {};
}

struct Loaded {
  WorldMaterialNames names = Load();
};

}  // namespace

const WorldMaterialNames& WorldMaterialNames::Get() { return ProcessWide<Loaded>().names; }

}  // namespace orvessa
