#pragma once

#include "activities/sidebar/sidebar_window.h"
#include "data/tables/sidebar_definitions.h"

namespace orvessa {

// Missions that are renewed every day, week or month, or never, and their rewards.
class MissionsWindow final : public SidebarWindow {
 public:
  using SidebarWindow::SidebarWindow;

 private:
  // A mission and its definition in the table, which may be missing.
  struct Entry {
    const SidebarMission* mission;
    const SidebarMissionDefinition* definition;
  };

  SidebarExchange Question() const override;
  std::int64_t DataRevision() const override { return sidebar.store.missionRevision; }
  WindowFrame Frame() const override;
  void Key(ViewKey& key) const override;
  void Build(const ToolkitWindow& window) override;

  void BuildTabs(Parent parent, std::span<const int> ready);
  void BuildList(Parent parent, std::span<const Entry> shown);
  void MissionRow(Parent list, const Entry& entry, bool chosen);
  void MissionDetail(Parent pane, const Entry& entry);
  bool MissionLocked(const SidebarMissionDefinition* definition) const;
  std::int64_t MissionResetSeconds(std::string_view period) const;
  std::string ResetText() const;
  void FollowClock(const Ref<Label>& label, std::function<std::string()> text) const;
  Task<> Claim(std::int32_t missionId);

  bool missionShowLocked = false;
};

}  // namespace orvessa
