/*
 * Maps icon names to their sprite and page, filled atlas by atlas and then searched by name.
 */
#include "data/catalog/icon_index.h"

#include "data/catalog/ui_content_session.h"

namespace orvessa {

void MobileIconIndex::Add(const Snapshot<UIAtlasSelection>& atlas) {
  constexpr std::size_t MaxBindings = 100'000;
  // Keeps the atlas alive, since the keys and sprite pointers point into it.
  atlases.push_back(atlas);
  std::unordered_map<int, int> pageIndexes;
  // Sprites name their page by number, while a binding stores its position in the atlas.
  for (int index = 0; index < atlas->PageCount(); ++index) pageIndexes[atlas->Page(index).page] = index;
  for (const UIAtlasSprite& sprite : atlas->descriptor.sprites) {
    const auto page = pageIndexes.find(sprite.page);
    Demand(page != pageIndexes.end() && bindings.size() < MaxBindings &&
               bindings.emplace(sprite.name, Binding{atlas, &sprite, page->second}).second,
           "Invalid or ambiguous qualified icon index");
  }
}

const MobileIconIndex::Binding* MobileIconIndex::TryBinding(std::string_view reference) const {
  // Some rows of the catalog contain a small L instead of the capital I.
  constexpr std::string_view Misspelt = ".lcon.", Meant = ".Icon.";
  auto found = bindings.find(reference);
  // Tried after the exact spelling fails: "a.lcon.b" is then searched as "a.Icon.b".
  if (const std::size_t at = reference.find(Misspelt); found == bindings.end() && at != reference.npos)
    found = bindings.find(std::string(reference).replace(at, Misspelt.size(), Meant));
  return found == bindings.end() ? nullptr : &found->second;
}

}  // namespace orvessa
