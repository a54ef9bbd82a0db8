#pragma once

#include <map>

#include "sandbox/world/feature.h"
#include "state/inventory/inventory_records.h"

namespace orvessa::sandbox {

// Stores the players' shortcuts, and which of them are used automatically. A new player starts with a few skills and
// the basic attack.
class ShortcutBars final : public Feature {
 public:
  using Bar = std::map<std::int32_t, KnownShortcut>;
  static constexpr int BasicAttack = 2;  // id of the action

  explicit ShortcutBars(World& world);

  const Bar& BarOf(const Actor& player) { return bars[player.Id()]; }
  bool Automatic(const Actor& player, ShortcutKind kind, std::int32_t id);
  void RemoveAll(const Actor& player, ShortcutKind kind, std::int32_t id);

  void Entered(Actor& player) override;

 private:
  void Register(Request r);
  void SwitchAutoUse(Request r);

  std::map<std::int32_t, Bar> bars;  // by player
};

}  // namespace orvessa::sandbox
