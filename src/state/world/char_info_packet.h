#pragma once

#include <cstdint>

#include "state/world/world_entity.h"

namespace orvessa {

// Everything that is shown of another player.
class CharInfoPacket {
 public:
  // The two sections state their sizes: these, plus two bytes for each unit of text and each listed id.
  static constexpr int SectionBaseSize = 413, NameSectionBaseSize = 32;

  // `reader` is expected right after the sub-opcode.
  static CharInfoPacket Read(WireReader& reader);
  void Apply(WorldEntity& actor, double now) const;

  std::int32_t ObjectId() const { return values.objectId; }
  std::int32_t ProjectedBaseClass() const { return projectedBaseClass; }
  const IdList& Cubics() const { return cubics; }
  const IdList& AbnormalEffects() const { return abnormalEffects; }
  std::int32_t AgathionNpcId() const { return values.agathionId; }

 private:
  void ReadEquipment(WireReader& reader);
  void ReadSpeeds(WireReader& reader);
  void ReadLookAndClan(WireReader& reader);
  void ReadPosture(WireReader& reader);
  void ReadDistinctions(WireReader& reader);
  void ReadStatus(WireReader& reader);
  void ReadTail(WireReader& reader, int sectionSize);

  WorldEntity values;
  std::int32_t projectedBaseClass = 0;
  IdList cubics, abnormalEffects;
  bool inCombat = false;
};

}  // namespace orvessa
