/*
 * Declares the window that lists collections, shows one in detail and lets the player register bag
 * items into its slots. Build is the entry for drawing, with the Build and Collection methods
 * taking a parent element and adding their part under it. The question methods, such as
 * CollectionFilled and CollectionCanFill, are const and change no window state, while
 * IndexCollections is not const and is the one that updates the caches. Those caches pair two maps
 * with the revisions they belong to.
 */
#pragma once

#include <unordered_map>

#include "activities/sidebar/sidebar_window.h"
#include "data/tables/sidebar_definitions.h"

namespace orvessa {

// Collections of items that are given away permanently, and the bonuses of the complete ones.
class CollectionsWindow final : public SidebarWindow {
 public:
  using SidebarWindow::SidebarWindow;

 private:
  using Definition = SidebarCollectionDefinition;
  using Slot = SidebarCollectionSlotDefinition;
  enum Filter { All, Started, Whole, Fillable };
  // NoSlot is negative, so slot number 0 remains usable as a real choice.
  static constexpr int CollectionFavoritesCategory = 8, CollectionPageSize = 12, NoSlot = -1;

  SidebarExchange Question() const override;
  // Takes the revision straight from the store's collection counter, so the window keeps no
  // counter of its own for this data.
  std::int64_t DataRevision() const override { return sidebar.store.collectionRevision; }
  WindowFrame Frame() const override;
  std::string Notice() const override;
  void Key(ViewKey& key) const override;
  void Build(const ToolkitWindow& window) override;
  void Left() override;
  void Reset() override;

  void BuildTop(Parent parent, const std::vector<Definition>& all);
  void CollectionTotal(Parent parent, std::string_view title, std::int64_t value, std::int64_t total) const;
  void BuildCategories(Parent parent, const std::vector<Definition>& all);
  void BuildList(Parent parent, std::span<const Definition* const> listed, const Definition* selected);
  void CollectionRow(Parent list, const Definition& collection, bool chosen);
  void CollectionDetail(Parent pane, const Definition& collection);
  Ref<Element> CollectionSlotCell(Parent parent, const Definition& collection, const Slot& slot, bool interactive,
                                  int chosen);
  void CollectionSlotPanel(Parent parent, const Definition& collection, const Slot& slot);
  void CollectionItemLine(Parent parent, std::int32_t itemId, std::int64_t count, int enchant, bool blessed) const;
  void BuildReward(Parent parent, const Definition& collection);

  // Updates the caches of the bag and of the registered items.
  void IndexCollections();
  // Null means that nothing is registered in that slot; CollectionSlotDone relies on exactly this.
  const SidebarCollectionItem* RegisteredSlot(std::int32_t id, std::int32_t slot) const;
  bool CollectionSlotDone(std::int32_t id, std::int32_t slot) const { return RegisteredSlot(id, slot) != nullptr; }
  int CollectionFilled(const Definition& collection) const;
  bool CollectionComplete(const Definition& collection) const;
  bool CollectionRewardReady(const Definition& collection) const;
  std::vector<Snapshot<InventoryItem>> CollectionCandidates(const Slot& slot) const;
  bool FitsFromBag(const Slot& slot) const;
  bool CollectionCanFill(const Definition& collection) const;
  bool Listed(const Definition& collection) const;
  // Returns the tapped slot, or else the first one that can be filled. Null when there is none.
  const Slot* ChosenSlot(const Definition& collection) const;

  Task<> ToggleFavorite(std::int32_t id);
  Task<> TakeReward(std::int32_t id);
  void CloseCollectionSession();
  void Register(const Definition& collection, const Slot& slot, const InventoryItem& item);
  void Choose(std::int32_t id);

  int category = 1;
  // While this is NoSlot, the choice is left to ChosenSlot, whose result may still be null and
  // must be tested.
  int collectionSlot = NoSlot;  // the tapped slot
  // The pointers do not own their records, so they must be rebuilt whenever the records they point
  // to are moved or replaced.
  std::unordered_map<std::int32_t, const SidebarCollection*> collectionIndex;
  std::unordered_map<std::int32_t, std::vector<Snapshot<InventoryItem>>> collectionBag;
  // Kept separately for each cache, because registered items and the bag can change independently
  // of each other.
  std::int64_t collectionIndexRevision = -1, collectionBagRevision = -1;
};

}  // namespace orvessa
