#include "engine/ui/core/name_index.h"

namespace engine::ui {

void NameIndex::Add(Element& element) {
  element.indexedName = WordOf(element.name);
  if (!element.indexedName) return;
  std::vector<Element*>& alike = byName[element.indexedName];
  element.nameSlot = static_cast<int>(alike.size());
  alike.push_back(&element);
}

void NameIndex::Remove(Element& element) {
  if (!element.indexedName) return;
  const auto entry = byName.find(std::exchange(element.indexedName, 0));
  std::vector<Element*>& alike = entry->second;
  alike.back()->nameSlot = element.nameSlot;
  alike[element.nameSlot] = alike.back();
  alike.pop_back();
  if (alike.empty()) byName.erase(entry);
}

std::span<Element* const> NameIndex::Candidates(std::string_view name) const {
  const auto entry = byName.find(WordOf(name));
  return entry == byName.end() ? std::span<Element* const>() : entry->second;
}

Ref<Element> NameIndex::Successor(const Identity& identity) const {
  Element* found = nullptr;
  for (Element* element : Candidates(identity.name)) {
    if (element->name != identity.name || identity.type != typeid(*element)) continue;
    if (!element->IsEnabledInTree() || !element->IsVisible()) continue;
    if (found) return {};
    found = element;
  }
  return found;
}

}  // namespace engine::ui
