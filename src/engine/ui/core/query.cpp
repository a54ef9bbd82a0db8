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
  std::vector<Element*> Below(Element& top) {
    std::vector<Element*> found;
    const auto candidates = Begin(top);
    if (Walk(top, [&](Element& element) { return found.push_back(&element), true; })) return found;

    found.clear();
    for (Element* element : candidates) {
      if (Matches(*element) && top.Contains(element)) found.push_back(element);
    }
    std::ranges::sort(found, Precedes);
    return found;
  }

  // The first matching element. Allocates nothing, so that timers can use it.
  Element* FirstBelow(Element& top) {
    Element* first = nullptr;
    const auto candidates = Begin(top);
    if (Walk(top, [&](Element& element) { return first = &element, false; }) || first) return first;

    for (Element* element : candidates) {
      if (Matches(*element) && top.Contains(element) && (!first || Precedes(element, first))) first = element;
    }
    return first;
  }

 private:
  // Returns the elements of that name from the index, and sets the number of steps after which using them is cheaper.
  std::span<Element* const> Begin(Element& top) {
    const bool indexed = top.panel && !name.empty();
    const auto candidates = indexed ? top.panel->names->Candidates(name) : std::span<Element* const>();
    // Where every row has an "#icon", walking through one row is less work than going through the index.
    steps = indexed ? candidates.size() : SIZE_MAX;
    return candidates;
  }

  // False if it has stopped early: out of steps, or because `take` wanted no more.
  template <class F>
  bool Walk(Element& element, const F& take) {
    if (steps-- == 0 || (Matches(element) && !take(element))) return false;
    return std::ranges::all_of(element.children, [&](Element* child) { return Walk(*child, take); });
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
  std::size_t steps = 0;
};

Element* Element::FindFirst(std::string_view selector, TypeTest test) const {
  return Query(selector, test).FirstBelow(const_cast<Element&>(*this));
}

std::vector<Element*> Element::FindEvery(std::string_view selector, TypeTest test) const {
  return Query(selector, test).Below(const_cast<Element&>(*this));
}

Element* Element::FindAbove(std::string_view selector, TypeTest test) const {
  const Query query(selector, test);
  auto* element = const_cast<Element*>(this);
  while (element && !query.Matches(*element)) element = element->parent;
  return element;
}

}  // namespace engine::ui
