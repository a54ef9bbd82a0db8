#pragma once

#include "activities/sidebar/sidebar_window.h"

namespace orvessa {

// The offers of all players' stores, the latest trades, and the most traded items.
class StoreSearchWindow final : public SidebarWindow {
 public:
  struct Vendors {
    // Opens the store of a player in sight.
    std::function<void(std::int32_t vendorId)> open;
    // Returns whether a store's answer is outstanding.
    std::function<bool()> pending;
  };

  StoreSearchWindow(WindowSlot& slot, Sidebar& sidebar, GameWindowKind kind, Vendors vendors)
      : SidebarWindow(slot, sidebar, kind), vendors(std::move(vendors)) {}

 private:
  enum Tab { Offers, History, Statistics };
  enum Sorting { Cheapest, Dearest, Nearest };

  SidebarExchange Question() const override;
  std::int64_t DataRevision() const override { return sidebar.store.storeRevision; }
  WindowFrame Frame() const override { return FrameOf(L::T("Обзор лавок")); }
  void Key(ViewKey& key) const override;
  void BuildContent(Parent list) override;
  bool HasFilters() const override { return view.tab != Statistics; }
  void Reset() override;

  void BuildFilters(Parent list);
  void BuildOffers(Parent list);
  void BuildOffer(Parent list, const SidebarStoreOffer& offer);
  void BuildHistory(Parent list);
  void BuildStatistics(Parent list);
  double DistanceTo(const SidebarStoreOffer& offer) const;
  bool InSight(std::int32_t vendorId) const;

  const Vendors vendors;
  int storeType = StoreSearchType::All, storeItemType = StoreItemType::All;
  bool storeCollection = false;  // only items for a collection
  std::vector<std::int32_t> shownVendors;
};

}  // namespace orvessa
