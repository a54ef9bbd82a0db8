#pragma once

#include <map>

#include "inventory/panel/panel_page.h"

namespace orvessa {

class AutoSupplies;
class MacroRunner;
class PanelActions;

// The bar of shortcuts, and using what lies on it. It works while the panel is closed; the HUD places it.
class Shortcuts {
 public:
  static constexpr int PageCount = 10, PageSize = KnownShortcut::PageSize, MaximumRows = 4;
  static constexpr double RefreshSeconds = 0.1;
  using Refresher = std::function<void()>;

  Shortcuts(PanelSlot& slot, PanelActions& actions, MacroRunner& macros, AutoSupplies& supplies);

  void Reset() { page = 0; }

  // These do nothing for what is not there, not usable or not ready.
  void UseShortcut(const KnownShortcut& shortcut);
  void UseSkill(std::int32_t skillId);
  void Remove(int index);

  // For the HUD's own buttons that stand for a cell. The first adds its picture, and is false for an empty one.
  bool ConfigureHudShortcut(ToolkitUI::Parent face, int index);
  int HudShortcutCooldown(int index) const;
  void UseHudShortcut(int index);

  void Key(ViewKey& key) const;
  void Build(ToolkitUI::Parent parent);
  // Adds the cells of a page to a row. Gives what keeps them up to date, for the one timer of all rows.
  Refresher BuildCells(ToolkitUI::Parent row, int rowPage, std::string_view name,
                       const std::function<void(int index)>& tap);
  void ChangePage(int delta) { page = (page + delta % PageCount + PageCount) % PageCount; }
  int Rows() const { return rows; }
  void ChangeRows(int delta);

  int page = 0;  // of the lowest row

  // Each may be empty.
  std::function<bool(const KnownSkill&)> GroundSkillAim;  // whether it has taken the cast over
  std::function<bool(std::int32_t skillId)> RecipeBookSkill;
  std::function<void(std::int32_t skillId)> ConfigureAutoSkill;
  std::function<void(int index)> chooseFor;  // an empty cell was tapped

 private:
  struct Face;

  Reuse ReuseLeft(const KnownShortcut& shortcut) const;
  Refresher BuildRow(ToolkitUI::Parent stack, int rowPage, bool lowest);
  void BuildEmptyFace(ToolkitUI::Parent face, int position);
  void BuildPicture(ToolkitUI::Parent face, const KnownShortcut& shortcut);
  void AttachCard(const Ref<Element>& cell, const KnownShortcut& shortcut, std::function<void()> opened);
  void BuildCardFooter(ToolkitUI::Parent footer, const KnownShortcut& shortcut);
  void Refresh(Face& face) const;

  PanelSlot& slot;
  PanelActions& actions;
  MacroRunner& macros;
  AutoSupplies& supplies;
  int rows;
  std::map<std::int32_t, std::int32_t> kinds;  // of the items that have lain on the bar, by object
};

}  // namespace orvessa
