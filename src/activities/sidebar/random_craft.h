#pragma once

#include <map>

#include "activities/sidebar/sidebar_window.h"
#include "data/tables/sidebar_definitions.h"

namespace orvessa {

// Materials become points, points become charges, and a charge brings five items of which one is made.
class RandomCraftWindow final : public SidebarWindow {
 public:
  using SidebarWindow::SidebarWindow;

 private:
  enum Tab { Making, Materials, Possible };
  // What the chosen materials are worth. Invalid when it is beyond all numbers.
  struct Worth {
    bool valid = true;
    std::int64_t points = 0, fee = 0;
  };

  SidebarExchange Question() const override;
  std::int64_t DataRevision() const override { return sidebar.store.craftRevision; }
  WindowFrame Frame() const override { return FrameOf(L::T("Очки создания")); }
  void Key(ViewKey& key) const override;
  void BuildContent(Parent list) override;
  void Reset() override;

  void BuildMaking(Parent list, const SidebarCraftDefinition& craft);
  void BuildCraftSlot(Parent list, const SidebarCraftDefinition& craft, int index, int locked);
  void BuildPossible(Parent list, const SidebarCraftDefinition& craft);
  void BuildSidebarMaterials(Parent list, const SidebarCraftDefinition& craft);
  void BuildAmount(Parent list, const InventoryItem& item);
  void BuildChosen(Parent list, const SidebarCraftDefinition& craft);
  void BuildBag(Parent list);
  // Whether its name fits the search. `loading` is set while that cannot be said yet.
  bool ItemMatches(std::int32_t itemId, bool& loading) const;
  // "3 × Кристалл"
  std::string Price(std::int64_t count, std::int32_t itemId) const;
  bool Holds(std::int64_t count, std::int32_t itemId) const;
  Worth WorthOfMaterials() const;
  // The points that are not lost.
  std::int64_t CapacityLeft(const SidebarCraftDefinition& craft) const;
  void Extract(const SidebarCraftDefinition& craft);
  // Drops what is no longer there.
  void CleanMaterials();

  std::map<std::int32_t, std::int64_t> materials;  // the amount of each object in the bag
};

}  // namespace orvessa
