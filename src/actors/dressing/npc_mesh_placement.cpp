/*
 * Looks up per-mesh exceptions in a small table, where a mesh without a row gets the defaults, and
 * converts yaw units into degrees.
 */
#include "actors/dressing/npc_mesh_placement.h"

#include <algorithm>
#include <array>
#include <cmath>

namespace orvessa::NpcMeshPlacement {
namespace {

struct Row {
  std::string_view mesh;
  int rotOriginYaw = AssumedRotOriginYaw, emblemSlot = -1;
};

// The harbour's steward wears his clan's emblem on the breast.
constexpr std::array Rows{Row{.mesh = "sample.npc-61008", .emblemSlot = 1}};

Row RowOf(std::string_view mesh) {
  const auto found = std::ranges::find(Rows, mesh, &Row::mesh);
  return found == Rows.end() ? Row() : *found;
}

}  // namespace

float CorrectionFor(int rotOriginYaw) {
  const float degrees = float(rotOriginYaw - AssumedRotOriginYaw) * 360 / 65536;
  // A yaw of 0 gives -270 degrees; ceil yields -1, so the result is 90. Exactly 180 stays 180,
  // while -180 becomes 180.
  return degrees - 360 * std::ceil((degrees - 180) / 360);
}

float YawCorrection(std::string_view mesh) { return CorrectionFor(RowOf(mesh).rotOriginYaw); }

int EmblemSlot(std::string_view mesh) { return RowOf(mesh).emblemSlot; }

}  // namespace orvessa::NpcMeshPlacement
