/*
 * Turns one packet into a drawing's name and its lines; points are read past and dropped.
 */
#include "state/world/primitive_shape.h"

#include "state/packet_checks.h"
#include "state/world/world_opcodes.h"

namespace orvessa {
namespace {

constexpr int LongestName = 64, MostElements = 4096, PointType = 1, LineType = 2;

}  // namespace

std::optional<PrimitiveShape> PrimitiveShape::TryRead(ByteSpan packet) {
  if (PacketKey(packet) != WorldOpcode::Primitive) return {};
  WireReader reader = BodyOf(packet);
  PrimitiveShape shape{reader.S(LongestName), {}};
  reader.Skip(5 * 4);
  for (int left = reader.Count(MostElements); left > 0; --left) {
    const int type = reader.C();
    Demand(type == PointType || type == LineType, "Unknown primitive type");
    reader.S(LongestName);
    reader.Skip(4 * 4);
    const WorldPosition from = WorldPosition::Read(reader);
    // A point ends after its first position, but a line carries a second, which must be read here
    // to keep the next element aligned.
    if (type == LineType) shape.lines.push_back({from, WorldPosition::Read(reader)});
  }
  reader.End();
  return shape;
}

}  // namespace orvessa
