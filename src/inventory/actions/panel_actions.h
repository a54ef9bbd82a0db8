#pragma once

#include "inventory/panel/panel_page.h"

namespace orvessa {

// Access to the basic actions that the server lists, for everything that shows or performs them: pages, shortcuts, the
// ring, macros and the HUD.
class PanelActions final : public MainTasks {
 public:
  static constexpr int MountAction = 38;

  explicit PanelActions(PanelSlot& slot) : slot(slot) {}
  ~PanelActions() { StopTasks(); }

  static TooltipText ActionDescription(int id);
  static std::string ActionTitle(int id) { return ActionDescription(id).title; }
  // Adds the action's picture, or a glyph if it has none.
  static void ConfigureActionIcon(ToolkitUI::Parent target, int id);
  static void AttachActionCard(ToolkitUI& toolkit, const Ref<Element>& target, int id, TipOptions options = {});
  static bool ServitorCategory(std::string_view category) {
    return category == "pet" || category.starts_with("summon");
  }

  // True if the server lists the action and the client supports it.
  bool Usable(int id) const {
    return slot.Bag().IsBasicActionAvailable(id) && (!actionSupported || actionSupported(id));
  }
  bool ServitorPresent() const { return hasServitor && hasServitor(); }
  bool SummonOffers(int id) const { return !servitorActionAllowed || servitorActionAllowed(id); }
  // Returns the server's list without the actions that the current servitor, or the lack of one, rules out.
  std::vector<int> Offered() const;
  // Adds everything that Offered depends on.
  void Key(ViewKey& key) const;

  // Performs the action as the panel's only pending command; a refusal becomes the panel's notice.
  Task<> UsePanelAction(int id);
  // Performs the action even if a command is pending. Returns false if the request was not sent.
  Task<bool> RequestPanelAction(int id);
  // Both do nothing for an action that the server does not list. The first lets the player choose the cell.
  void BeginActionShortcut(int id);
  Task<> PlaceActionShortcut(int index, int id);

  // Performs an action by the rules of the HUD. Throws InvalidOperationError with a text for the player if it is
  // refused. While unset, the plain request is sent.
  std::function<Task<>(int id)> actionRequested;
  // While these are unset, every action is supported and allowed, and there is no servitor.
  std::function<bool(int id)> actionSupported, servitorActionAllowed;
  std::function<bool()> hasServitor;

 private:
  PanelSlot& slot;
};

}  // namespace orvessa
