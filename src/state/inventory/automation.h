#pragma once

#include <cstdint>

#include "runtime/bytes.h"
#include "state/inventory/inventory_records.h"

namespace orvessa {

// Settings for the server's automatic play of the character.
struct AutoPlaySettings {
  std::uint16_t options = 0;  // returned to the server unchanged
  bool active = false, pickup = false;
  std::uint16_t targetMode = 1;  // 0 to 4
  bool shortRange = false;
  std::int32_t potionPercent = 0, petPotionPercent = 0;
  bool respectfulHunting = true;
  std::uint8_t macroIndex = 0;

  bool IsValid() const;
  AutoPlaySettings WithActive(bool value) const;
  bool operator==(const AutoPlaySettings&) const = default;
};

// The settings that the server has last confirmed.
class AutomationStore {
 public:
  bool Apply(ByteSpan packet);
  void Reset();

  const AutoPlaySettings& Settings() const { return settings; }
  bool HasSettings() const { return hasSettings; }
  std::int64_t Revision() const { return revision; }

  bool operator==(const AutomationStore&) const = default;

 private:
  AutoPlaySettings settings;
  bool hasSettings = false;
  std::int64_t revision = 0;
};

struct AutomationRequests {
  // The page of shortcuts from which the server hunts.
  static constexpr std::int32_t HuntPage = 22, HuntSlots = KnownShortcut::PageSize, HuntFirst = HuntPage * HuntSlots;

  static Bytes AutoPlay(const AutoPlaySettings& settings);
  // `position` may be -1.
  static Bytes ShortcutAutoUse(std::int32_t position, bool active);
  // Both accept skills and actions only.
  static Bytes RegisterHuntShortcut(std::int32_t slot, ShortcutKind kind, std::int32_t id, std::uint16_t level,
                                    std::uint16_t sublevel, bool autoUse);
  static Bytes RegisterAutoUseShortcut(std::int32_t position, ShortcutKind kind, std::int32_t id, std::uint16_t level,
                                       std::uint16_t sublevel, bool autoUse);
  static Bytes DeleteHuntShortcut(std::int32_t slot);
  static bool IsRegularCombatPosition(std::int32_t position);
};

}  // namespace orvessa
