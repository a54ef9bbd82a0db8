#pragma once

#include <cstdint>

#include "protocol/wire_reader.h"
#include "state/inventory/macro.h"

namespace orvessa {

// The client's copy of the macros, which the server keeps. The whole list comes as one packet for each macro.
class MacroList {
 public:
  enum UpdateType : std::uint8_t { Deleted, Added, Modified };

  // `reader` is expected right after the opcode.
  void Apply(WireReader& reader);
  void Reset();

  const Snapshot<MacroMap>& Macros() const { return macros; }
  bool SnapshotPending() const { return pending != nullptr; }
  std::int64_t Revision() const { return revision; }
  std::int64_t Epoch() const { return epoch; }
  std::int32_t LastModifiedId() const { return lastModifiedId; }
  std::uint8_t LastUpdateType() const { return lastUpdateType; }

  bool operator==(const MacroList&) const = default;

 private:
  void ContinueSnapshot(int count, const Snapshot<GameMacro>& body);
  void Publish(MacroMap next);

  Snapshot<MacroMap> macros = std::make_shared<const MacroMap>();
  Snapshot<MacroMap> pending;
  int pendingCount = 0;
  std::int64_t revision = 0, epoch = 0;
  std::int32_t lastModifiedId = 0;
  std::uint8_t lastUpdateType = 0;
};

}  // namespace orvessa
