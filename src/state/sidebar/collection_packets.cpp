/*
 * Turns the collection packets into the store's collection state. ReadCollections dispatches by
 * opcode and raises collectionRevision once for each packet it handles. Category snapshots go into
 * categories, while later registrations and resets write whole changed copies into
 * collectionUpdates, which Collection consults first. A new snapshot of a category removes the
 * updates of the collections it lists, so the overlay holds just what is newer than the snapshots.
 * Favorites and claimed rewards are kept in sets that span the categories.
 */
#include <algorithm>

#include "state/sidebar/sidebar_fields.h"
#include "state/sidebar/sidebar_store.h"

namespace orvessa {
namespace {

using namespace sidebar;

// An item record is 12 bytes: slot 1, item 4, enchant 1, blessed 1, bless condition 1 and count 4.
// The size field before it is not counted.
constexpr int MaximumSlots = 256, MaximumCollections = 5000, MaximumIds = 10000, ItemRecordSize = 12;

SidebarCollectionItem ReadCollectionItem(WireReader& reader) {
  SidebarCollectionItem item{.slot = reader.C(), .itemId = Nonnegative(reader.D()), .enchant = reader.C()};
  item.blessed = Flag(reader);
  item.blessCondition = reader.C();
  item.count = Nonnegative(reader.D());
  return item;
}

SidebarCollection ReadCollection(WireReader& reader) {
  // The items precede the id in the packet, so they are read into a local first, although the id
  // comes first in the result.
  std::vector<SidebarCollectionItem> items = ReadList(reader, MaximumSlots, ReadCollectionItem);
  return {Positive(reader.H()), std::move(items)};
}

std::vector<std::pair<std::int32_t, std::int32_t>> ReadPeriods(WireReader& reader) {
  return ReadList(reader, MaximumIds, [](WireReader& r) {
    // Read in a statement of its own, because two reads among the arguments of one call would have
    // no fixed order.
    const std::int32_t id = Positive(r.H());
    return std::pair(id, r.D());
  });
}

// Takes a copy because it sorts: 4, 7, 4 becomes 4, 4, 7, and the equal neighbors show the
// duplicate. An empty list is unique.
bool IsUnique(std::vector<std::int32_t> ids) {
  std::ranges::sort(ids);
  return std::ranges::adjacent_find(ids) == ids.end();
}

std::vector<std::int32_t> Of(const auto& rows, auto id) {
  std::vector<std::int32_t> ids;
  // The id is a pointer to a member, which the ranges algorithm applies to each row as a
  // projection.
  std::ranges::transform(rows, std::back_inserter(ids), id);
  return ids;
}

}  // namespace

// An update wins over the snapshot of its category. The result is null for an unknown id, and
// otherwise points into the store, so callers copy it before they change anything.
const SidebarCollection* SidebarStore::Collection(std::int32_t id) const {
  if (const auto update = collectionUpdates.find(id); update != collectionUpdates.end()) return &update->second;
  for (const auto& [number, category] : categories) {
    const auto found = std::ranges::find(category.collections, id, &SidebarCollection::id);
    if (found != category.collections.end()) return &*found;
  }
  return nullptr;
}

bool SidebarStore::ReadCollections(int opcode, WireReader& reader) {
  switch (opcode) {
    case SidebarOpcode::CollectionCategory: ReadCategory(reader); break;
    case SidebarOpcode::CollectionOpened:
    case SidebarOpcode::CollectionClosed:
      reader.Skip(1);
      reader.End();
      collectionOpened = opcode == SidebarOpcode::CollectionOpened;
      break;
    case SidebarOpcode::CategoryPeriods:
    case SidebarOpcode::ChangedPeriods:
    case SidebarOpcode::AllPeriods: {
      const bool ofCategory = opcode == SidebarOpcode::CategoryPeriods;
      // The category is checked but not kept, since periods are keyed by collection id alone.
      if (ofCategory) Demand(Between(reader.C(), 1, CategoryCount), "Invalid collection category");
      const auto changed = ReadPeriods(reader);
      if (ofCategory) reader.Skip(4);
      reader.End();
      // A full list replaces the periods, the other two merge into them. With 5:60 and 9:30 known,
      // a packet with 9:10 leaves 5:60 and 9:10 after a change, but just 9:10 after a full list.
      if (opcode == SidebarOpcode::AllPeriods) periods.clear();
      for (const auto& [id, seconds] : changed) periods[id] = seconds;
      break;
    }
    case SidebarOpcode::CollectionPeriod: {
      const std::int32_t id = reader.H(), seconds = reader.D();
      reader.End();
      periods[id] = seconds;
      lastId = id;
      break;
    }
    case SidebarOpcode::CollectionFavorite: {
      const bool favorite = Flag(reader);
      const std::int32_t id = reader.H();
      reader.End();
      // The casts to void give both branches one type, as insert and erase return different ones.
      favorite ? void(favorites.insert(id)) : void(favorites.erase(id));
      lastSuccess = true;
      lastId = id;
      break;
    }
    case SidebarOpcode::CollectionRegistered: ReadRegistration(reader); break;
    case SidebarOpcode::CollectionRewarded: {
      const std::int32_t id = reader.H();
      const bool success = Flag(reader);
      reader.End();
      // A refused claim leaves the set alone, but is still recorded as an answer and raises the
      // revision.
      if (success) claimedCollections.insert(id);
      Answered(success);
      lastId = id;
      break;
    }
    case SidebarOpcode::CollectionReset: ReadCollectionReset(reader); break;
    case SidebarOpcode::ActiveCollections: {
      std::vector<std::int32_t> ids = ReadList(reader, MaximumIds, ReadShortId);
      reader.End();
      activeCollections = std::move(ids);
      break;
    }
    default: return false;
  }
  ++collectionRevision;
  return true;
}

void SidebarStore::ReadCategory(WireReader& reader) {
  SidebarCollectionCategory next;
  next.collections = ReadList(reader, MaximumCollections, ReadCollection);
  next.favorites = ReadList(reader, MaximumIds, ReadShortId);
  next.rewards = ReadList(reader, MaximumIds, ReadShortId);
  next.id = reader.C();
  next.total = reader.H();
  reader.End();
  const auto slotsAreUnique = [](const SidebarCollection& collection) {
    return IsUnique(Of(collection.items, &SidebarCollectionItem::slot));
  };
  // Checked before categories is touched, because the id is used as its key and the slots of a
  // collection identify its items.
  Demand(Between(next.id, 1, CategoryCount) && IsUnique(Of(next.collections, &SidebarCollection::id)) &&
             std::ranges::all_of(next.collections, slotsAreUnique),
         "Invalid collection snapshot");

  // The first snapshot of a category creates an empty entry here, so the previous lists are then
  // empty.
  SidebarCollectionCategory& category = categories[next.id];
  const SidebarCollectionCategory before = std::exchange(category, std::move(next));
  // Another category may list the same collection.
  const auto replace = [this, &before, &category](std::set<std::int32_t>& ids, auto list) {
    // The new snapshot is already in place, so its list is included. If this category listed 3 and
    // 8 before and lists 3 now, 8 is erased unless another category lists it. Ids that the old
    // snapshot did not list stay.
    std::set<std::int32_t> listed;
    for (const auto& [id, each] : categories) listed.insert((each.*list).begin(), (each.*list).end());
    for (const std::int32_t id : before.*list) {
      if (!listed.contains(id)) ids.erase(id);
    }
    ids.insert((category.*list).begin(), (category.*list).end());
  };
  replace(favorites, &SidebarCollectionCategory::favorites);
  replace(claimedCollections, &SidebarCollectionCategory::rewards);
  // The snapshot is newer than these updates, which would otherwise keep hiding it in Collection.
  for (const SidebarCollection& collection : category.collections) collectionUpdates.erase(collection.id);
}

void SidebarStore::ReadRegistration(WireReader& reader) {
  const std::int32_t id = reader.H();
  const bool success = Flag(reader);
  reader.Skip(1);
  Demand(reader.H() == ItemRecordSize, "Invalid collection item record");
  const SidebarCollectionItem item = ReadCollectionItem(reader);
  reader.End();
  Answered(success);
  lastId = id;
  // A failed answer is read to its end and recorded, but changes no collection.
  if (!success) return;
  const SidebarCollection* known = Collection(id);
  // The pointer may refer to the very entry assigned below, so the work is done on a copy. An
  // unknown collection starts out empty.
  SidebarCollection next = known ? *known : SidebarCollection{id};
  // A slot holds one item, so the new item replaces the one registered there before.
  std::erase_if(next.items, [&](const SidebarCollectionItem& each) { return each.slot == item.slot; });
  next.items.push_back(item);
  std::ranges::stable_sort(next.items, {}, &SidebarCollectionItem::slot);
  collectionUpdates[id] = std::move(next);
}

void SidebarStore::ReadCollectionReset(WireReader& reader) {
  const std::int32_t id = reader.H();
  const std::vector<std::int32_t> slots =
      ReadList(reader, MaximumSlots, [](WireReader& r) { return std::int32_t(r.D()); });
  reader.End();
  // An unknown collection gets no update, but its period and claimed reward are still dropped
  // below.
  if (const SidebarCollection* known = Collection(id)) {
    SidebarCollection next = *known;
    std::erase_if(next.items,
                  [&](const SidebarCollectionItem& item) { return std::ranges::count(slots, item.slot) > 0; });
    collectionUpdates[id] = std::move(next);
  }
  periods.erase(id);
  claimedCollections.erase(id);
}

}  // namespace orvessa
