#pragma once

#include <span>
#include <string_view>
#include <typeindex>
#include <unordered_map>
#include <vector>

#include "engine/ui/element.h"
#include "engine/ui/subject.h"

namespace engine::ui {

// The properties that a rebuilt element must share with the old one to take over its focus or press.
struct Identity {
  Identity() = default;
  explicit Identity(const Element& element)
      : name(element.Name()), subject(SubjectOf(element)), type(typeid(element)) {}

  std::string name, subject;
  std::type_index type = typeid(void);
};

// The named elements of one panel.
class NameIndex {
 public:
  void Add(Element& element);
  void Remove(Element& element);
  // All elements of that name, in no order. May include others whose names have the same hash.
  std::span<Element* const> Candidates(std::string_view name) const;
  // The only enabled and visible element with this identity; none if there are several.
  Ref<Element> Successor(const Identity& identity) const;

  static void SetSubject(Element& element, std::string_view subject);
  static std::string SubjectOf(const Element* element);

 private:
  std::unordered_map<Word, std::vector<Element*>> byName;
};

}  // namespace engine::ui
