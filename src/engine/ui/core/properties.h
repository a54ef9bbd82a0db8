#pragma once

#include <bit>
#include <cstdint>
#include <optional>
#include <string_view>

#include "engine/ui/style.h"

namespace engine::ui {

// The work that a change of a property causes.
enum class Cost {
  Place,    // the layout of the parent
  Arrange,  // the layout of the children
  Frame,    // both, and the painting
  Compose,
  Move,     // composing, and where it can be picked
  Box,      // painting the background and border
  Content,  // painting the content
  Shape,    // painting both
  Text,     // measuring and painting the content
};

struct PropertyInfo {
  std::string_view name;
  Cost cost;
  bool inherited;
};

inline constexpr PropertyInfo Properties[] = {
#define ENGINE_UI_INFO(name, field, text, Type, cost, inherited, ...) {text, Cost::cost, inherited},
    ENGINE_UI_PROPERTIES(ENGINE_UI_INFO)
#undef ENGINE_UI_INFO
};

// One bit for each property.
using PropertySet = std::uint64_t;
static_assert(std::size(Properties) < 64);

constexpr PropertySet Only(std::uint8_t property) { return PropertySet{1} << property; }

template <class F>
constexpr PropertySet PropertiesWhere(F test) {
  PropertySet set = 0;
  for (std::uint8_t id = 0; id < std::size(Properties); ++id) set |= test(Properties[id]) ? Only(id) : 0;
  return set;
}

inline constexpr PropertySet AllProperties = Only(std::size(Properties)) - 1;
inline constexpr PropertySet InheritedProperties = PropertiesWhere([](const PropertyInfo& p) { return p.inherited; });
template <Cost... Costs>
inline constexpr PropertySet Costing =
    PropertiesWhere([](const PropertyInfo& p) { return ((p.cost == Costs) || ...); });

template <class F>
void ForEachProperty(PropertySet set, F take) {
  for (; set != 0; set &= set - 1) take(static_cast<std::uint8_t>(std::countr_zero(set)));
}

// The values before any rule.
const Style& InitialStyle();
std::optional<std::uint8_t> PropertyNamed(std::string_view name);
StyleValue ValueIn(const Style& style, std::uint8_t property);
void Put(Style& style, std::uint8_t property, const StyleValue& value);
// Copies the inherited properties that are not among `except`.
void Inherit(Style& style, const Style& parent, PropertySet except);
PropertySet Differences(const Style& a, const Style& b);
bool IsFinite(const StyleValue& value);
// A value between two others. Empty for values that cannot be interpolated.
std::optional<StyleValue> Between(const StyleValue& from, const StyleValue& to, float share);

}  // namespace engine::ui
