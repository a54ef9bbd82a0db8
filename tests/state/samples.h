#pragma once

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <functional>
#include <string>
#include <vector>

#include "sandbox/packets/actor_packets.h"
#include "sandbox/packets/character_packets.h"
#include "sandbox/packets/combat_packets.h"
#include "sandbox/packets/inventory_packets.h"
#include "sandbox/packets/message_packets.h"
#include "sandbox/packets/movement_packets.h"
#include "sandbox/packets/npc_packets.h"
#include "sandbox/packets/packet_fields.h"
#include "sandbox/packets/pet_packets.h"
#include "state/world/world_state.h"
#include "support/await.h"

// Records in which no two fields are equal, so that a field read from the wrong place shows.
namespace orvessa::samples {

inline constexpr std::int32_t Me = 100, Other = 200, Wolf = 300, Companion = 400, Ship = 500, Gate = 600;

WorldEntity Player(std::int32_t id);
WorldEntity Npc(std::int32_t id);
PetInfo Pet(std::int32_t id = Companion, std::int32_t kind = PetInfo::PetKind);
InventoryItem Item(std::int32_t objectId, std::int64_t count = 1);
CharacterSlot Slot(std::int32_t objectId);
CinemaFrame Broadcast();
WeatherTimeline Forecast();

// A world with Me, Other and Wolf.
WorldState PopulatedWorld(Clock& clock = Clock::System());

// Returns the packet with `value` at the offset. A negative offset counts from the end.
template <class N>
Bytes With(Bytes packet, int offset, N value) {
  WriteLittle(packet, offset < 0 ? packet.size() + offset : offset, value);
  return packet;
}
Bytes Longer(Bytes packet);
Bytes Shorter(Bytes packet, int by = 1);

// A packet and the message with which it is refused. "?" before the message marks an UnsupportedPacketError.
struct Refusal {
  Bytes packet;
  std::string message;
};
void ExpectRefusals(const std::function<void(ByteSpan)>& apply, const std::vector<Refusal>& cases);

// MessageOf returns the message of the K that `step` throws, ParameterOf the parameter that its ArgumentError names;
// both return "(nothing thrown)" when there is none.
template <class K = ArgumentError>
std::string MessageOf(const std::function<void()>& step) {
  try {
    step();
  } catch (const K& error) {
    return error.Message();
  }
  return "(nothing thrown)";
}
std::string ParameterOf(const std::function<void()>& step);

}  // namespace orvessa::samples
