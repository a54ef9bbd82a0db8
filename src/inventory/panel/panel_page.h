#pragma once

#include "inventory/panel/reuse_times.h"
#include "ui/icons/icon_key.h"
#include "windows/frame/game_window.h"

namespace orvessa {

class InventorySkillsPanel;
struct UiState;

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

// Takes a name like "inventory" or "stats". Returns Closed for an unknown name.
PanelTab PanelTabNamed(std::string_view name);
// Empty for Closed.
std::string_view NameOf(PanelTab tab);

// For elements outside the panel's window.
void AddInventorySheet(const Ref<Element>& element);
Ref<Toggle> CheckBox(ToolkitUI::Parent parent, std::string_view label, std::string_view name);

// Gives the pages access to the panel. It is no WindowSlot, because a window can open while the panel is open: each has
// its own request and its own notice.
class PanelSlot {
 public:
  using Command = std::function<Task<bool>(GameSession&)>;

  PanelSlot(InventorySkillsPanel& host, WindowSlot& windows, const UiState& ui)
      : windows(windows), ui(ui), host(host) {}

  PanelTab Tab() const;
  bool Has(PanelTab tab) const;
  // Opening the page that is already open closes the panel.
  void Open(PanelTab tab);
  void Show(PanelTab tab);
  void Close();
  void CloseForHudEditor();
  // Runs a command. The pages share a single one: a second command is dropped. An exception, or a request that was not
  // sent, becomes the notice.
  Task<> Run(Command command, std::function<void()> whenSent = {});

  void SendUse(std::int32_t objectId);

  ClientState& Client() const { return windows.client; }
  double Now() const { return windows.client.clock.Now(); }
  bool Online() const { return windows.client.Stage() == SessionStage::InWorld; }
  // True if the character is online and alive, and no command is pending.
  bool CanAct() const;
  const InventorySkillsStore& Bag() const { return windows.client.stores.inventorySkills; }
  const WorldEntity* Player() const { return windows.client.stores.world.Player(); }
  int ItemRemaining(const InventoryItem& item) const { return reuse.ItemReuseLeft(item).WholeSeconds(); }
  // Returns the icon for the learnt level of the skill.
  IconKey SkillIcon(std::int32_t skillId) const;
  bool Forced() const { return forceAttack && forceAttack(); }

  WindowSlot& windows;
  const UiState& ui;
  ReuseTimes reuse{windows.client};
  bool commandPending = false;
  std::string notice;
  // Lets the player choose the cell of the shortcut bar for this object. May be empty.
  std::function<void(ShortcutKind, std::int32_t id)> placeOnBar;
  // While one of these is empty, the controls that need it are absent or disabled.
  std::function<bool()> forceAttack;
  std::function<void()> openHudEditor;
  std::function<Task<>()> openPlayerTrade;
  std::function<void(std::int32_t objectId)> openItemAutoPeel;

 private:
  InventorySkillsPanel& host;
};

// A page of the panel. Like a game window, it is rebuilt whenever its key changes.
class PanelPage : public MainTasks {
 public:
  explicit PanelPage(PanelSlot& slot) : slot(slot), toolkit(slot.windows.toolkit), items(slot.windows.items) {}
  virtual ~PanelPage() = default;

  virtual void Open() {}
  virtual void Reset() {}
  virtual WindowFrame Frame() const = 0;
  // The footer shows this notice without a rebuild.
  virtual std::string Notice() const { return slot.notice; }
  virtual void Key(ViewKey&) const = 0;
  virtual void Build(const ToolkitWindow&) = 0;

 protected:
  PanelSlot& slot;
  ToolkitUI& toolkit;
  ItemViews& items;
};

}  // namespace orvessa
