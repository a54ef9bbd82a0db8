/*
 * Ties one sidebar window to the purge data in the shared store, with separate steps for zones,
 * ranks, rewards and draws. The store's purge revision serves as the window's data revision. The
 * store names one reward category at a time, so a zone's key count comes from the reward data when
 * the category matches and from the zone's own record otherwise.
 */
#pragma once

#include "activities/sidebar/sidebar_window.h"
#include "data/tables/sidebar_definitions.h"

namespace orvessa {

// Hunting grounds whose points become keys, and the draws that the keys pay for.
class SubjugationWindow final : public SidebarWindow {
 public:
  using SidebarWindow::SidebarWindow;

 private:
  enum Tab { Rewards, Ranks };

  SidebarExchange Question() const override;
  std::int64_t DataRevision() const override { return sidebar.store.purgeRevision; }
  WindowFrame Frame() const override { return FrameOf(L::T("Зачистка")); }
  void BuildContent(Parent list) override;
  // Filters are offered while the selection is 0 or negative, and not from 1 up.
  bool HasFilters() const override { return view.selected < 1; }

  void BuildZones(Parent list);
  void BuildSidebarPurge(Parent list, const SidebarPurge& zone, const SidebarPurgeDefinition* definition);
  void BuildRanks(Parent list, const SidebarPurge& zone, const SidebarPurgeDefinition& definition) const;
  void BuildRewards(Parent list, const SidebarPurge& zone, const SidebarPurgeDefinition& definition);
  bool RewardsKnown(const SidebarPurge& zone) const { return sidebar.store.purgeRewardCategory == zone.id; }
  // With zone.keys 3 and purgeRewardKeys 2, this gives 2 while the rewards belong to the zone,
  // otherwise 3.
  std::int32_t KeysOf(const SidebarPurge& zone) const {
    return RewardsKnown(zone) ? sidebar.store.purgeRewardKeys : zone.keys;
  }
  // Returns the entered number of draws, if it is allowed.
  std::optional<std::int64_t> AllowedDraws(const SidebarPurge& zone, const SidebarPurgeDefinition& definition) const;
  void Draw(const SidebarPurge& zone, const SidebarPurgeDefinition& definition);
};

}  // namespace orvessa
