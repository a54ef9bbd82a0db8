#pragma once

#include "state/inventory/item_cooldowns.h"
#include "windows/frame/game_window.h"

namespace orvessa {

class InventorySkillsPanel;

enum class PanelTab : std::int32_t {
  Closed,
  Inventory,
  Skills,
  Character,
  Settings,
  Menu,
  Shortcuts,
  CharacterStats,
  Actions,
  Macros,
  Supplies,
  CombatRing,
};

// "inventory", "stats". Closed for a name that no tab has.
PanelTab PanelTabNamed(std::string_view name);

// What a page of the panel gets.
class PanelSlot {
 public:
  using Command = std::function<Task<bool>(GameSession&)>;

  PanelSlot(InventorySkillsPanel& host, WindowSlot& windows) : windows(windows), host(host) {}

  PanelTab Tab() const;
  bool Has(PanelTab tab) const;
  // The open one again closes the panel.
  void Open(PanelTab tab);
  void Show(PanelTab tab);
  void Close();
  // One command for all pages; a second is dropped. A throw, or bytes that did not leave, becomes the notice.
  Task<> Run(Command command, std::function<void()> whenSent = {});

  double Now() const { return windows.client.clock.Now(); }
  bool Online() const { return windows.client.Stage() == SessionStage::InWorld; }
  // Online, alive, and no command is on its way.
  bool CanAct() const;
  const InventorySkillsState& Bag() const { return windows.client.stores.inventorySkills; }
  const WorldEntity* Player() const { return windows.client.stores.world.Player(); }
  int ItemRemaining(const InventoryItem& item) const { return itemCooldowns.Remaining(item.itemId, {}, Now()); }

  WindowSlot& windows;
  InventoryItemCooldowns itemCooldowns;
  bool commandPending = false;
  std::string notice;
  // Asks the player for the cell of the shortcut bar in which this shall lie. May be empty.
  std::function<void(ShortcutKind, std::int32_t id)> placeOnBar;

 private:
  InventorySkillsPanel& host;
};

// A line of the panel's table. Like a game window, it is built anew whenever its key changes.
class PanelPage : public MainTasks {
 public:
  explicit PanelPage(PanelSlot& slot) : slot(slot), toolkit(slot.windows.toolkit), items(slot.windows.items) {}
  virtual ~PanelPage() = default;

  virtual void Open() {}
  virtual void Reset() {}
  virtual WindowFrame Frame() const = 0;
  virtual void Key(ViewKey&) const = 0;
  virtual void Build(const ToolkitWindow&) = 0;

 protected:
  PanelSlot& slot;
  ToolkitUI& toolkit;
  ItemViews& items;
};

}  // namespace orvessa
