#pragma once

#include <map>

#include "activities/sidebar/sidebar_window.h"
#include "data/tables/sidebar_definitions.h"

namespace orvessa {

// Random craft: materials become points, points become charges, and a charge offers five items, one of which is made.
class RandomCraftWindow final : public SidebarWindow {
 public:
  using SidebarWindow::SidebarWindow;

 private:
  enum Tab { Making, Materials, Possible };
  // The value of the chosen materials. Invalid when it exceeds the range of numbers.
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
  // Returns whether the item's name matches the search. Sets `loading` while that is not known yet.
  bool ItemMatches(std::int32_t itemId, bool& loading) const;
  // Returns a price as text: "3 × Кристалл".
  std::string Price(std::int64_t count, std::int32_t itemId) const;
  bool Holds(std::int64_t count, std::int32_t itemId) const;
  Worth WorthOfMaterials() const;
  // Returns how many more points can be stored.
  std::int64_t CapacityLeft(const SidebarCraftDefinition& craft) const;
  void Extract(const SidebarCraftDefinition& craft);
  // Removes materials that are no longer in the bag.
  void CleanMaterials();

  std::map<std::int32_t, std::int64_t> materials;  // amounts by object id
};

}  // namespace orvessa
