/*
 * Compares, publishes and reads lists of 16-bit ids.
 */
#include "state/id_list.h"

#include <algorithm>

namespace orvessa {

const Snapshot<IdList>& EmptyIdList() {
  static const Snapshot<IdList> empty = std::make_shared<const IdList>();
  return empty;
}

bool ReplaceIfDifferent(Snapshot<IdList>& list, std::span<const std::uint16_t> ids) {
  // `list` is dereferenced here, so it must already point to a list, if only the shared empty one.
  if (std::equal(ids.begin(), ids.end(), list->begin(), list->end())) return false;
  list = ids.empty() ? EmptyIdList() : std::make_shared<const IdList>(ids.begin(), ids.end());
  return true;
}

bool HasDuplicates(std::span<const std::uint16_t> ids) {
  // Sorting a copy brings equal ids together and leaves the caller's order alone.
  IdList sorted(ids.begin(), ids.end());
  std::sort(sorted.begin(), sorted.end());
  return std::adjacent_find(sorted.begin(), sorted.end()) != sorted.end();
}

IdList ReadIdList(WireReader& reader, int count) {
  // Each id takes two bytes: 3 ids need a view of 6.
  WireReader body(reader.View(count * 2));
  IdList ids(count);
  for (auto& id : ids) id = body.H();
  return ids;
}

}  // namespace orvessa
