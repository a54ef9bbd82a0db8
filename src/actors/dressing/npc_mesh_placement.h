#pragma once

#include <string_view>

// What is special about some NPC meshes, by their bindings' mesh reference.
namespace orvessa::NpcMeshPlacement {

// Where the meshes look, in the server's 65536 to a turn.
constexpr int AssumedRotOriginYaw = 49152;

// The degrees, above -180 and up to 180, that turn a mesh with this yaw as all the others stand.
float CorrectionFor(int rotOriginYaw);
float YawCorrection(std::string_view mesh);
// The material that shows the owner's emblem; -1 when there is none.
int EmblemSlot(std::string_view mesh);

}  // namespace orvessa::NpcMeshPlacement
