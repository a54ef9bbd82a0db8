#pragma once

#include "inventory/panel/panel_page.h"

namespace orvessa {

// The bar of shortcuts, and using what lies on it. It works while the panel is closed; the HUD places it.
class Shortcuts {
 public:
  static constexpr int PageCount = 10, PageSize = KnownShortcut::PageSize, MaximumRows = 4;
  static constexpr double RefreshSeconds = 0.1;
  using Refresher = std::function<void()>;
  struct Reuse {
    double left = 0, length = 0;  // seconds
  };

  explicit Shortcuts(PanelSlot& slot);

  // After every packet.
  void Observe(const WorldPacket& packet);
  void Reset() { page = 0; }

  // These do nothing for what is not there, not usable or not ready.
  void UseShortcut(const KnownShortcut& shortcut);
  void UseSkill(std::int32_t skillId);
  Reuse SkillReuseLeft(const KnownSkill& skill) const;
  void Remove(int index);

  void Key(ViewKey& key) const;
  void Build(ToolkitUI::Parent parent);
  // Adds the cells of a page to a row. Gives what keeps them up to date, for the one timer of all rows.
  Refresher BuildCells(ToolkitUI::Parent row, int rowPage, std::string_view name, const std::function<void(int index)>& tap);
  void ChangePage(int delta) { page = (page + delta % PageCount + PageCount) % PageCount; }

  int page = 0;  // of the lowest row

  // Each may be empty.
  std::function<bool(const KnownSkill&)> GroundSkillAim;  // whether it has taken the cast over
  std::function<bool(std::int32_t skillId)> RecipeBookSkill;
  std::function<bool()> ForceAttack;
  std::function<void(int index)> chooseFor;  // an empty cell was tapped

 private:
  struct Face;

  Reuse ReuseLeft(const KnownShortcut& shortcut) const;
  Refresher BuildRow(ToolkitUI::Parent stack, int rowPage, bool lowest);
  void BuildPicture(ToolkitUI::Parent face, const KnownShortcut& shortcut);
  void AttachCard(const Ref<Element>& cell, const KnownShortcut& shortcut, std::function<void()> opened);
  void Refresh(Face& face) const;
  void ChangeRows(int delta);

  PanelSlot& slot;
  int rows;
  Snapshot<std::vector<SkillCooldown>> cooldowns;
  double cooldownReceivedAt = 0;
};

}  // namespace orvessa
