#pragma once

#include "inventory/panel/panel_page.h"

namespace orvessa {

// The basic actions that the server lists, for whoever shows or performs one: pages, shortcuts, the ring, macros, the
// HUD.
class PanelActions final : public MainTasks {
 public:
  static constexpr int MountAction = 38;

  explicit PanelActions(PanelSlot& slot) : slot(slot) {}
  ~PanelActions() { StopTasks(); }

  static TooltipText ActionDescription(int id);
  static std::string ActionTitle(int id) { return ActionDescription(id).title; }
  // Adds its picture, or a glyph for one that has none.
  static void ConfigureActionIcon(ToolkitUI::Parent target, int id);
  static void AttachActionCard(ToolkitUI& toolkit, const Ref<Element>& target, int id, TipOptions options = {});
  static bool ServitorCategory(std::string_view category) {
    return category == "pet" || category.starts_with("summon");
  }

  // The server lists it, and the client can do it.
  bool Usable(int id) const {
    return slot.Bag().IsBasicActionAvailable(id) && (!ActionSupported || ActionSupported(id));
  }
  bool ServitorPresent() const { return HasServitor && HasServitor(); }
  bool SummonOffers(int id) const { return !ServitorActionAllowed || ServitorActionAllowed(id); }
  // The server's list without what the present servitor, or the lack of one, rules out.
  std::vector<int> Offered() const;
  // What Offered depends on.
  void Key(ViewKey& key) const;

  // As the panel's one command; a refusal becomes its notice.
  Task<> UsePanelAction(int id);
  // Past that gate. False when the bytes did not leave.
  Task<bool> RequestPanelAction(int id);
  // Both do nothing for an action that the server does not list. The first asks the player for the cell.
  void BeginActionShortcut(int id);
  Task<> PlaceActionShortcut(int index, int id);

  // Performs an action by the HUD's rules, and refuses with an InvalidOperationError for the player. Without it the
  // plain request is sent.
  std::function<Task<>(int id)> ActionRequested;
  // Without them every action is supported and allowed, and there is no servitor.
  std::function<bool(int id)> ActionSupported, ServitorActionAllowed;
  std::function<bool()> HasServitor;

 private:
  PanelSlot& slot;
};

}  // namespace orvessa
