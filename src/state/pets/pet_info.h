#pragma once

#include <cstdint>
#include <string>

#include "state/world/world_position.h"

namespace orvessa {

// The own companion: a pet, which has a name, food and an inventory, or a summon, which has a time.
struct PetInfo {
  static constexpr std::int32_t SummonKind = 1, PetKind = 2;

  // The bits of the status byte of its info.
  enum Status { AlwaysSet = 0x02, Running = 0x04, InCombat = 0x08, Dead = 0x10, Mountable = 0x20, NeverSet = 0xC0 };

  std::int32_t summonType = 0, objectId = 0, templateId = 0;
  WorldPosition position{};
  std::int32_t heading = 0;
  std::string name{}, title{};  // a pet without a name may still be given one
  std::int32_t level = 0;
  std::int64_t sp = 0, experience = 0, levelExperience = 0, nextLevelExperience = 0;
  std::int64_t hp = 0, maxHp = 0, mp = 0, maxMp = 0;
  std::int32_t currentFed = 0, maximumFed = 0;  // a pet's food, a summon's time
  std::int32_t currentLoad = 0, maximumLoad = 0;
  std::int32_t physicalAttack = 0, physicalDefense = 0, magicAttack = 0, magicDefense = 0, accuracy = 0, evasion = 0,
               physicalCritical = 0, magicCritical = 0, moveSpeed = 0, physicalAttackSpeed = 0, magicAttackSpeed = 0;
  bool dead = false, mountable = false;
  std::int32_t runSpeed = 0, walkSpeed = 0;
  double moveMultiplier = 1, attackMultiplier = 1;
  bool running = true, inCombat = false;
  std::int32_t soulShotsPerHit = 0, spiritShotsPerHit = 0;

  bool IsPet() const { return summonType == PetKind; }

  // Both expect the reader right after the opcode. ReadStatus sets only some of the fields.
  static PetInfo ReadInfo(WireReader& reader);
  static PetInfo ReadStatus(WireReader& reader);
  // Reads the head of most pet packets. Only the kind and the object id are set.
  static PetInfo ReadName(std::int32_t summonType, WireReader& reader, const char* idRule);
  // Copies the fields that ReadStatus sets.
  void TakeStatus(const PetInfo& status);
  // Throws DataError for values that no companion can have.
  void Validate() const;

  bool operator==(const PetInfo&) const = default;
};

}  // namespace orvessa
