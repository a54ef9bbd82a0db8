#pragma once

#include <cstdint>

#include "protocol/wire_reader.h"
#include "state/inventory/inventory_records.h"

namespace orvessa {

// The client's copy of the shortcuts, which the server keeps. The readers are expected right after the opcode.
class ShortcutBar {
 public:
  void ApplyList(WireReader& reader);
  void ApplyRegistration(WireReader& reader);
  void ApplyDeletion(WireReader& reader);
  void ApplyAutoUse(WireReader& reader);
  void Forget(std::int32_t index);
  void Reset() { Publish({}); }

  const Snapshot<ShortcutMap>& Cells() const { return cells; }
  std::int64_t Revision() const { return revision; }

  bool operator==(const ShortcutBar&) const = default;

 private:
  void Put(const KnownShortcut& shortcut);
  void Remove(std::int32_t index);
  void Publish(ShortcutMap next);

  Snapshot<ShortcutMap> cells = std::make_shared<const ShortcutMap>();
  std::int64_t revision = 0;
};

}  // namespace orvessa
