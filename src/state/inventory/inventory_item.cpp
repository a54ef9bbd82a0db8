/*
 * Decodes item records and collects them by object id, either as a complete list or as changes to
 * an earlier map. Both ways rely on InventoryItem::Read to consume exactly one record, since a
 * field skipped or read twice would shift all the records after it.
 */
#include "state/inventory/inventory_item.h"

#include "state/inventory/inventory_fields.h"

namespace orvessa {

InventoryItem InventoryItem::Read(WireReader& reader, bool product) {
  const int bonusMask = reader.H();
  DemandSupported(bonusMask <= 1, "Unsupported item bonus mask");
  InventoryItem item;
  item.objectId = reader.D();
  item.itemId = reader.D();
  item.location = reader.C();
  item.count = reader.Q();
  item.type = reader.C();
  item.customType = reader.C();
  const int equipped = reader.H();
  Demand(item.objectId >= (product ? 0 : 1) && item.itemId >= 1 && item.count >= (product ? -1 : 0) && equipped <= 1,
         "Invalid inventory item");
  item.equipped = equipped == 1;
  item.bodyPart = reader.Q();
  item.enchant = reader.H();
  item.manaMinutes = reader.D();
  RequireZeroComponent(reader.C());
  item.remainingSeconds = reader.D();
  DemandSupported(reader.C() == 1, "Unsupported item availability");
  RequireZeroComponent(reader.H());
  // Without the bonus the record ends here after 45 bytes, which is SmallestRecord; the three
  // augmentations would add 12.
  if (bonusMask == 0) return item;
  item.augmentation1 = reader.D();
  item.augmentation2 = reader.D();
  item.augmentation3 = reader.D();
  return item;
}

ItemMap ReadItemMap(WireReader& reader, int count, const char* duplicateRule) {
  ItemMap items;
  for (int i = 0; i < count; ++i) {
    const InventoryItem item = InventoryItem::Read(reader, false);
    Demand(!items.Contains(item.objectId), duplicateRule);
    items.Set(item.objectId, std::make_shared<const InventoryItem>(item));
  }
  return items;
}

ItemMap ReadChangedItems(WireReader& reader, int count, ItemMap items, const char* kindRule) {
  for (int i = 0; i < count; ++i) {
    const int kind = reader.H();
    Demand(kind <= ItemChange::Removed, kindRule);
    // A removal carries a whole record too. It must be read even though only its object id is
    // used, or the next change would start in the wrong place.
    const InventoryItem item = InventoryItem::Read(reader, false);
    if (kind == ItemChange::Removed) {
      items.Remove(item.objectId);
    } else {
      items.Set(item.objectId, std::make_shared<const InventoryItem>(item));
    }
  }
  return items;
}

}  // namespace orvessa
