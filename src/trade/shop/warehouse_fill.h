#pragma once

#include <optional>
#include <set>
#include <string>

#include "state/shop/commerce_state.h"

namespace orvessa {

// How full a warehouse is. A list of what may be stored does not tell, so it is learnt from the lists of what is there,
// follows each move, and is kept from one run to the next.
struct WarehouseFill {
  // Whose, and which of his.
  struct Place {
    std::int32_t owner = 0, type = 0;

    bool IsKnown() const { return owner != 0 && type != 0; }
    std::string Key() const;
    bool operator==(const Place&) const = default;
  };

  static std::optional<WarehouseFill> Load(const Place& place);
  static WarehouseFill Of(const std::vector<InventoryItem>& stored);
  void Save(const Place& place) const;

  // A stack joins one of its kind that is there already.
  bool TakesSlot(const InventoryItem& item) const;
  void Deposited(const InventoryItem& item);
  void Withdrawn(const InventoryItem& item, std::int64_t count);

  int used = 0;
  std::set<std::int32_t> stacks;  // the items of which there is a stack
};

}  // namespace orvessa
