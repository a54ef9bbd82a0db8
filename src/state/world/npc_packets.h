#pragma once

#include <cstdint>

#include "state/pets/pet_info.h"
#include "state/world/actor_table.h"

namespace orvessa {

// The optional parts of an NPC's or a summon's info, by their bit in its mask.
struct NpcComponent {
  static constexpr int Count = 40;
  enum : int {
    Name = 3,
    Heading = 5,
    AttackSpeeds = 7,
    Multipliers = 8,
    Equipment = 9,
    Medium = 14,
    SummonTeam = 15,
    Enchant = 16,
    Flying = 17,
    Hp = 24,
    Mp = 25,
    MaxHp = 26,
    MaxMp = 27,
    SummonEntrance = 28,
    Title = 30,
    Clan = 35,
  };
};

// These packets announce all actors other than players. The readers are expected right after the opcode.
void ApplyNpcInfo(WireReader& reader, ActorTable& actors);
void ApplyServerObjectInfo(WireReader& reader, ActorTable& actors);
void ApplySummonInfo(WireReader& reader, std::int32_t summonType, ActorTable& actors, std::int32_t playerId,
                     std::int32_t ownSummonId);

// Adds the own companion to the actors. Without `full`, only updates an actor that exists.
void MirrorOwnedSummon(const PetInfo& info, bool full, ActorTable& actors, std::int32_t playerId);

}  // namespace orvessa
