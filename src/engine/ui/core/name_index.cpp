/*
 * Files elements under the hash of their names, for look-ups and for finding the rebuilt twin of a
 * removed element. Add and Remove keep each element's slot in its list, so that removal needs no
 * search. Successor narrows the candidates of a name down by type, subject and state.
 */
#include "engine/ui/core/name_index.h"

#include "engine/ui/core/element_extras.h"
#include "runtime/text_numbers.h"

namespace engine::ui {

void NameIndex::Add(Element& element) {
  element.indexedName = WordOf(element.name);
  if (!element.indexedName) return;
  std::vector<Element*>& alike = byName[element.indexedName];
  element.nameSlot = static_cast<int>(alike.size());
  alike.push_back(&element);
}

// Goes by the word stored in Add, so it still finds the entry after the name has changed. Zero
// means not indexed, which makes a second call harmless.
void NameIndex::Remove(Element& element) {
  if (!element.indexedName) return;
  const auto entry = byName.find(std::exchange(element.indexedName, 0));
  std::vector<Element*>& alike = entry->second;
  // The last element fills the gap: removing A from [A, B, C] leaves [C, B], with C in slot 0.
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
    if (SubjectOf(element) != identity.subject) continue;
    if (!element->IsEnabledInTree() || !element->IsVisible()) continue;
    if (found) return {};
    found = element;
  }
  return found;
}

void NameIndex::SetSubject(Element& element, std::string_view subject) { element.Extras().subject = subject; }

// Joins the subjects from the element upwards: an icon without one, in row "7" of list "Shop",
// gives "7\nShop\n".
std::string NameIndex::SubjectOf(const Element* element) {
  std::string all;
  for (; element; element = element->parent) {
    if (element->extras && !element->extras->subject.empty()) all += Concat(element->extras->subject, '\n');
  }
  return all;
}

void SetSubject(const Ref<Element>& element, std::string_view subject) { NameIndex::SetSubject(*element, subject); }

std::string SubjectOf(const Element& element) { return NameIndex::SubjectOf(&element); }

}  // namespace engine::ui
