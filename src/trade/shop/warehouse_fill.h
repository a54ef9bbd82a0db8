#pragma once

#include <optional>
#include <set>
#include <string>

#include "state/shop/commerce_store.h"

namespace orvessa {

// The number of used slots in a warehouse. The list for depositing does not contain it, so it is taken from the lists
// for withdrawing, updated by each move, and stored between runs.
struct WarehouseFill {
  // The owner of a warehouse, and its type.
  struct Place {
    std::int32_t owner = 0, type = 0;

    bool IsKnown() const { return owner != 0 && type != 0; }
    std::string Key() const;
  };

  static std::optional<WarehouseFill> Load(const Place& place);
  static WarehouseFill Of(const std::vector<InventoryItem>& stored);
  void Save(const Place& place) const;

  void Deposited(const InventoryItem& item);
  void Withdrawn(const InventoryItem& item, std::int64_t count);

  int used = 0;
  std::set<std::int32_t> stacks;  // items of which the warehouse has a stack
};

}  // namespace orvessa
