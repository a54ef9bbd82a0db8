#pragma once

#include <string_view>

// Special properties of some NPC meshes, by the mesh reference of their bindings.
namespace orvessa::NpcMeshPlacement {

// Direction in which meshes normally face, in the server's 65536 units per turn.
constexpr int AssumedRotOriginYaw = 49152;

// Returns the rotation in degrees, above -180 and up to 180, that makes a mesh with this yaw face like all others.
float CorrectionFor(int rotOriginYaw);
float YawCorrection(std::string_view mesh);
// The material that shows the owner's emblem; -1 when there is none.
int EmblemSlot(std::string_view mesh);

}  // namespace orvessa::NpcMeshPlacement
