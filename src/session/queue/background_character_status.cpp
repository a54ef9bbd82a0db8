/*
 * Extracts a few values of the own character from raw world packets. Observe filters by object id,
 * then lets one reader per packet kind write into a copy of the status. The copy replaces the
 * original only if reading succeeded and some value differs, and that also raises the revision. A
 * reader may therefore throw halfway without leaving a mixture of old and new values.
 */
#include "session/queue/background_character_status.h"

#include "protocol/wire_packet.h"
#include "protocol/wire_reader.h"
#include "runtime/errors.h"
#include "session/queue/status_merge.h"
#include "state/inventory/inventory_opcodes.h"
#include "state/world/world_opcodes.h"

namespace orvessa {
namespace {

using Status = BackgroundCharacterStatus;

// The blocks of the own character's info. Most begin with their size, which counts itself.
constexpr int BlockCount = 30;
enum InfoBlock { RelationBlock = 0, BasicBlock = 1, MaximaBlock = 3, VitalsBlock = 4, LastReadBlock = 28 };

// Returns 0 for a block that states its own size in the packet.
int FixedBlockSize(int block) { return block == RelationBlock ? 4 : block >= 27 ? 2 : 0; }

// `reader` covers this block alone, so bytes left unread here do not shift the next block.
void ReadBlock(int block, WireReader reader, Status& status) {
  constexpr int BytesBeforeLevel = 11;
  const bool hasThreeValues = reader.Remaining() >= 12;
  if (block == BasicBlock) {
    // The count is in units of two bytes: a count of 5 skips 5 * 2 + 11 = 21 bytes. A level below
    // 1 leaves the old one in place.
    reader.Skip(reader.H() * 2 + BytesBeforeLevel);
    if (const int level = reader.D(); level >= 1) status.level = level;
  } else if (block == MaximaBlock && hasThreeValues) {
    for (double* value : {&status.maxHp, &status.maxMp, &status.maxCp}) *value = reader.D();
  } else if (block == VitalsBlock && hasThreeValues && !status.dead) {
    for (double* value : {&status.hp, &status.mp, &status.cp}) *value = reader.D();
  }
}

// A packet with another number of blocks is ignored, because the mask and sizes below hold for
// this layout only.
void ReadOwnInfo(ByteSpan packet, Status& status) {
  constexpr int BlockCountOffset = 9;
  WireReader reader(packet);
  reader.Skip(BlockCountOffset);
  if (reader.H() != BlockCount) return;
  const ByteSpan mask = reader.View(4);
  for (int block = 0; block <= LastReadBlock; ++block) {
    // The highest bit of each byte comes first: block 3 is 0x10 in byte 0, block 28 is 0x08 in
    // byte 3.
    if ((mask[block / 8] & 0x80 >> block % 8) == 0) continue;
    // A stated size of 14 leaves 12 bytes after its own two. Blocks of no interest are consumed
    // too, since the next one starts where they end.
    const int size = FixedBlockSize(block) != 0 ? FixedBlockSize(block) : reader.H() - 2;
    ReadBlock(block, WireReader(reader.View(size)), status);
  }
}

// Only attributes present in the packet change; if the entries cannot be read, none do.
void ReadStatus(ByteSpan packet, Status& status) {
  for (const auto& [type, value] : ReadStatusEntries(packet).value_or(std::vector<StatusEntry>())) {
    const auto number = static_cast<double>(value);
    switch (type) {
      case StatusAttribute::Level: status.level = static_cast<int>(value); break;
      case StatusAttribute::Hp: status.hp = number; break;
      case StatusAttribute::MaxHp: status.maxHp = number; break;
      case StatusAttribute::Mp: status.mp = number; break;
      case StatusAttribute::MaxMp: status.maxMp = number; break;
      case StatusAttribute::Cp: status.cp = number; break;
      case StatusAttribute::MaxCp: status.maxCp = number; break;
      default: break;
    }
  }
}

// A switch value other than 0 or 1 is ignored, and what was known before stays.
void ReadAutoPlay(ByteSpan packet, Status& status) {
  constexpr std::size_t SwitchOffset = 5;
  if (packet.size() <= SwitchOffset || packet[SwitchOffset] > 1) return;
  status.autoFarm = packet[SwitchOffset] == 1;
  status.autoFarmKnown = true;
}

}  // namespace

// Auto-play settings are accepted without an id check. Until the own id is known, nothing is.
void BackgroundCharacterStatus::Observe(ByteSpan packet, int ownObjectId) {
  const int opcode = PacketKey(packet);
  const bool concernsUs = opcode == InventoryOpcode::AutoPlaySettings || WirePacket::Int32At(packet, 1) == ownObjectId;
  if (ownObjectId <= 0 || !concernsUs) return;
  Status next = *this;
  try {
    switch (opcode) {
      case WorldOpcode::Die:
        // Health is zeroed only on the change from alive to dead. Revive clears the flag alone, so
        // health waits for a later packet.
        if (!std::exchange(next.dead, true)) next.hp = 0;
        break;
      case WorldOpcode::Revive: next.dead = false; break;
      case WorldOpcode::StatusUpdate: ReadStatus(packet, next); break;
      case WorldOpcode::UserInfo: ReadOwnInfo(packet, next); break;
      case InventoryOpcode::AutoPlaySettings: ReadAutoPlay(packet, next); break;
    }
  } catch (const DataError&) {
    return;  // the store that owns the packet will report it
  }
  // `next` still carries the old revision here, so the comparison depends on the values alone.
  if (next == *this) return;
  *this = std::move(next);
  ++revision;
}

}  // namespace orvessa
