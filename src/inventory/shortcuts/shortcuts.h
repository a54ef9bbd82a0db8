#pragma once

#include "inventory/panel/panel_page.h"

namespace orvessa {

class AutoSupplies;
class MacroRunner;
class PanelActions;

// The shortcut bar, and the use of its contents. It also works while the panel is closed; the HUD places it.
class Shortcuts {
 public:
  static constexpr int PageCount = 10, PageSize = KnownShortcut::PageSize, MaximumRows = 4;
  static constexpr double RefreshSeconds = 0.1;
  using Refresher = std::function<void()>;

  Shortcuts(PanelSlot& slot, PanelActions& actions, MacroRunner& macros, AutoSupplies& supplies);

  void Reset() { page = 0; }

  // These do nothing for an object that is missing, not usable or not ready.
  void UseShortcut(const KnownShortcut& shortcut);
  void UseSkill(std::int32_t skillId);
  void Remove(int index);

  // For the HUD's own buttons that represent a cell. The first adds the cell's picture, and returns false for an empty
  // cell.
  bool ConfigureHudShortcut(ToolkitUI::Parent face, int index);
  int HudShortcutCooldown(int index) const;
  void UseHudShortcut(int index);

  void Key(ViewKey& key) const;
  void Build(ToolkitUI::Parent parent);
  // Adds the cells of a page to a row. Returns a function that updates them, for the common timer of all rows.
  Refresher BuildCells(ToolkitUI::Parent row, int rowPage, std::string_view name,
                       const std::function<void(int index)>& tap);
  void ChangePage(int delta) { page = (page + delta % PageCount + PageCount) % PageCount; }
  int Rows() const { return rows; }
  void ChangeRows(int delta);

  int page = 0;  // page of the lowest row

  // Callbacks; each may be empty.
  std::function<bool(const KnownSkill&)> groundSkillAim;  // returns true if it has taken over the cast
  std::function<bool(std::int32_t skillId)> recipeBookSkill;
  std::function<void(std::int32_t skillId)> configureAutoSkill;
  std::function<void(int index)> chooseFor;  // called for a tap on an empty cell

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
};

}  // namespace orvessa
