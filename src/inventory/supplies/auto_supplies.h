#pragma once

#include <array>
#include <optional>

#include "data/tables/item_tables.h"
#include "inventory/panel/panel_page.h"

namespace orvessa {

enum class SupplyMode : int { Hp, Cp, Mp, Soulshots, Spiritshots };
inline constexpr std::array SupplyTabModes{SupplyMode::Cp, SupplyMode::Hp, SupplyMode::Mp, SupplyMode::Soulshots,
                                           SupplyMode::Spiritshots};

constexpr bool IsShot(SupplyMode mode) { return mode >= SupplyMode::Soulshots; }
std::string SupplyName(SupplyMode mode);
// Returns a short text like "SS".
std::string_view SupplyBadge(SupplyMode mode);

// Potions and shots that are used automatically. The server uses HP potions and shots; the client uses CP and MP
// potions, and keeps each group of shots set to one that fits the weapon. Only one request is pending at a time;
// further requests of the player are dropped. Main thread.
class AutoSupplies final : public MainTasks {
 public:
  static constexpr double TickSeconds = 0.5, PotionSeconds = 1, ShotRetrySeconds = 3;
  static constexpr int ShotRetries = 3, DefaultHpPercent = 80;

  explicit AutoSupplies(PanelSlot& slot) : slot(slot) {}
  ~AutoSupplies() { StopTasks(); }

  // Once a frame.
  void TickSupplies();
  void ResetSupplies();

  const MobileAutoSupplyCatalog& Catalog() const;
  const InventoryItem* SupplyItem(SupplyMode mode) const;
  const InventoryItem* SupplyWeapon() const;
  bool SupplyAccepts(SupplyMode mode, const InventoryItem& item) const;
  // Returns the mode that an item belongs to, regardless of the weapon.
  std::optional<SupplyMode> ModeOf(std::int32_t itemId) const;
  bool SupplyActive(SupplyMode mode) const;
  // True if these shots are wanted, even if the server has not switched them on.
  bool Follows(SupplyMode mode) const { return IsShot(mode) && shots[GroupOf(mode)].follow; }
  // Returns the threshold of a potion in percent.
  int Threshold(SupplyMode mode) const;
  bool ShortcutAutomatic(const KnownShortcut& shortcut) const;
  bool SupplyOnline() const;
  bool Sending() const { return sending; }

  void ToggleSupply(SupplyMode mode, bool enabled);
  void SaveThreshold(SupplyMode mode, int percent);
  void Choose(SupplyMode mode, std::int32_t objectId);
  void SetItemAutoUse(int shortcutIndex, bool enabled);

  // The supply bar of the HUD, and its key.
  void BuildSupplyBar(ToolkitUI::Parent parent);
  void SupplyBarKey(ViewKey& key) const;
  // Adds the item's picture, or a grey placeholder.
  void BuildSupplyIcon(ToolkitUI::Parent cell, SupplyMode mode) const;
  void BuildItemShortcutAutoFooter(ToolkitUI::Parent footer, int index);
  void OpenSupply(SupplyMode mode);

  SupplyMode supplyMode = SupplyMode::Hp;  // mode that the page shows
  std::string notice;
  // Stores the threshold for HP on the server. While unset, it cannot be changed.
  std::function<Task<bool>(int percent)> saveHpPercent;
  // Whether supplies may be used. While unset, they may whenever the character is alive in the world.
  std::function<bool()> supplyAllowed;

 private:
  struct Resource {
    std::int32_t itemId = 0;
    int percent = 0;
    bool enabled = false;
  };
  struct ShotGroup {
    bool follow = false, policyChosen = false;
    std::int32_t preferred = 0, attempt = 0;
    int tries = 0;
    double requestAt = 0;
  };

  static int GroupOf(SupplyMode mode) { return int(mode) - int(SupplyMode::Soulshots); }
  static SupplyMode ModeOfGroup(int group) { return SupplyMode(int(SupplyMode::Soulshots) + group); }
  void Bind(std::int32_t playerId);
  // Both return whether they have started a request.
  bool TickShots(int group);
  bool TickPotion(SupplyMode mode);
  const InventoryItem* FindSupply(SupplyMode mode) const;
  const InventoryItem* SelectShot(int group) const;
  std::vector<std::int32_t> AutomaticShots(int group) const;
  int ServerHpPercent() const;
  // Valid only while the character is online.
  GameSession& Session() const { return *slot.Client().session; }

  Task<> SupplyRequest(std::function<Task<bool>()> request);
  Task<bool> SendResources(const std::array<Resource, 3>& values) const;
  void RequestResource(SupplyMode mode, Resource value);
  Task<bool> SetResource(SupplyMode mode, Resource value);
  void SaveResourcePreferences() const;
  Task<bool> ToggleHp(bool enabled);
  Task<bool> ToggleShots(int group, bool enabled);
  Task<bool> SwitchShotsOff(int group, std::int32_t except);
  Task<bool> EnableSelectedShot(int group, std::int32_t itemId);

  PanelSlot& slot;
  mutable std::optional<MobileAutoSupplyCatalog> catalog;
  std::int32_t supplyPlayer = 0;  // 0: not bound
  std::string supplyKey;
  std::array<Resource, 3> resources{};  // by mode; the values for HP are stored by the server
  std::array<double, 3> nextUse{};
  std::array<ShotGroup, 2> shots{};
  double nextTick = 0;
  bool sending = false;
  // The object that each mode uses, valid for this revision of the bag.
  mutable std::array<std::int32_t, SupplyTabModes.size()> selected{};
  mutable std::int64_t selectionRevision = -1;
};

}  // namespace orvessa
