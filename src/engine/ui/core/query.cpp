#include <algorithm>

#include "engine/ui/core/name_index.h"
#include "engine/ui/panel.h"
#include "runtime/text_numbers.h"

namespace engine::ui {

// One look-up by "#name.class" and type.
class Query {
 public:
  Query(std::string_view selector, Element::TypeTest test) : test(test) {
    const std::size_t dot = std::min(selector.find('.'), selector.size());
    if (dot > 0 && (selector[0] != '#' || dot == 1)) throw ArgumentError(Concat("Bad selector '", selector, "'"));
    if (dot > 0) name = selector.substr(1, dot - 1);
    classes = selector.substr(dot);
  }

  bool Matches(const Element& element) const {
    if (!name.empty() && element.name != name) return false;
    for (std::string_view rest = classes; !rest.empty();) {
      const std::size_t end = std::min(rest.find('.', 1), rest.size());
      if (!element.HasClass(rest.substr(1, end - 1))) return false;
      rest.remove_prefix(end);
    }
    return test(element);
  }

  // In document order.
  std::vector<Element*> Below(Element& top, bool firstOnly) {
    wanted = firstOnly ? 1 : SIZE_MAX;
    const bool indexed = top.panel && !name.empty();
    const auto candidates = indexed ? top.panel->names->Candidates(name) : std::span<Element* const>();
    // Where every row has an "#icon", walking through one row is less work than going through the index.
    steps = indexed ? candidates.size() : SIZE_MAX;
    if (Walk(top) || found.size() == wanted) return std::move(found);

    found.clear();
    for (Element* element : candidates) {
      if (Matches(*element) && top.Contains(element)) found.push_back(element);
    }
    if (firstOnly && !found.empty()) return {std::ranges::min(found, Precedes)};
    std::ranges::sort(found, Precedes);
    return std::move(found);
  }

 private:
  // False if it has stopped early.
  bool Walk(Element& element) {
    if (steps-- == 0) return false;
    if (Matches(element)) found.push_back(&element);
    return found.size() < wanted &&
           std::ranges::all_of(element.children, [this](Element* child) { return Walk(*child); });
  }

  static int DepthOf(const Element* element) { return element->parent ? 1 + DepthOf(element->parent) : 0; }

  static bool Precedes(const Element* a, const Element* b) {
    const int deeper = DepthOf(a) - DepthOf(b);
    for (int i = 0; i < deeper; ++i) a = a->parent;
    for (int i = 0; i > deeper; --i) b = b->parent;
    if (a == b) return deeper < 0;
    while (a->parent != b->parent) {
      a = a->parent;
      b = b->parent;
    }
    return a->index < b->index;
  }

  std::string_view name, classes;
  Element::TypeTest test;
  std::vector<Element*> found;
  std::size_t wanted = 0, steps = 0;
};

Element* Element::FindFirst(std::string_view selector, TypeTest test) const {
  const std::vector<Element*> found = Query(selector, test).Below(const_cast<Element&>(*this), true);
  return found.empty() ? nullptr : found.front();
}

std::vector<Element*> Element::FindEvery(std::string_view selector, TypeTest test) const {
  return Query(selector, test).Below(const_cast<Element&>(*this), false);
}

Element* Element::FindAbove(std::string_view selector, TypeTest test) const {
  const Query query(selector, test);
  auto* element = const_cast<Element*>(this);
  while (element && !query.Matches(*element)) element = element->parent;
  return element;
}

}  // namespace engine::ui
