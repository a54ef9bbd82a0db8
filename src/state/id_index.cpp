/*
 * Keeps a list of actors for each object and recycles the map nodes of forgotten objects, so that
 * refilling the index reuses their memory.
 */
#include "state/id_index.h"

#include <algorithm>

namespace orvessa {

void IdIndex::Add(std::int32_t object, std::int32_t actor) {
  if (!spare.empty() && !lists.contains(object)) {
    spare.back().key() = object;
    lists.insert(std::move(spare.back()));
    spare.pop_back();
  }
  auto& list = lists[object];
  if (std::find(list.begin(), list.end(), actor) != list.end()) return;
  list.push_back(actor);
  ++entries;
}

void IdIndex::Forget(std::int32_t object) {
  auto node = lists.extract(object);
  if (node.empty()) return;
  // Subtracted before the list is emptied, because `entries` must stay the sum of all list sizes.
  entries -= node.mapped().size();
  node.mapped().clear();
  spare.push_back(std::move(node));
}

void IdIndex::Clear() {
  while (!lists.empty()) Forget(lists.begin()->first);
  rebuiltWith = 0;
}

}  // namespace orvessa
