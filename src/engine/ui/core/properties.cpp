/*
 * Gives generic access to the fields of a Style by property id, and checks and blends their
 * values. The functions that visit fields expand the ENGINE_UI_PROPERTIES list, so a property
 * added there is covered by all of them. Finite and Mix are overload sets, from which IsFinite and
 * Between pick by the type a StyleValue holds.
 */
#include "engine/ui/core/properties.h"

#include <cmath>

namespace engine::ui {
namespace {

bool Finite(float v) { return std::isfinite(v); }
bool Finite(const Length& v) { return Finite(v.value); }
bool Finite(const Vec2& v) { return Finite(v.x) && Finite(v.y); }
bool Finite(const Offset& v) { return Finite(v.x) && Finite(v.y); }
bool Finite(const Color& v) { return Finite(v.r) && Finite(v.g) && Finite(v.b) && Finite(v.a); }
bool Finite(const Outline& v) { return Finite(v.width) && Finite(v.color); }
bool Finite(const Shadow& v) { return Finite(v.offset) && Finite(v.color); }
bool Finite(const Sprite& v) { return Finite(Vec2(v.uv.x, v.uv.y)) && Finite(Vec2(v.uv.width, v.uv.height)); }
// For types without numbers to check. Being an exact match, it is also preferred to converting an
// integer to float.
template <class T>
bool Finite(const T&) {
  return true;
}

std::optional<float> Mix(float from, float to, float share) { return std::lerp(from, to, share); }
std::optional<Vec2> Mix(const Vec2& from, const Vec2& to, float share) { return from + (to - from) * share; }

std::optional<Length> Mix(const Length& from, const Length& to, float share) {
  // Different units have no common scale here, so the pair cannot be blended.
  if (from.unit != to.unit) return std::nullopt;
  return Length(to.unit, std::lerp(from.value, to.value, share));
}

std::optional<Offset> Mix(const Offset& from, const Offset& to, float share) {
  const auto x = Mix(from.x, to.x, share), y = Mix(from.y, to.y, share);
  if (!x || !y) return std::nullopt;
  return Offset{*x, *y};
}

std::optional<Color> Mix(const Color& from, const Color& to, float share) {
  // A transparent colour has no hue to give: fading in must not pass through grey.
  const Color& a = from.a > 0 ? from : to;
  const Color& b = to.a > 0 ? to : from;
  return Color{std::lerp(a.r, b.r, share), std::lerp(a.g, b.g, share), std::lerp(a.b, b.b, share),
               std::lerp(from.a, to.a, share)};
}

// Enums, integers and other types without an overload above are not interpolated.
template <class T>
std::optional<T> Mix(const T&, const T&, float) {
  return std::nullopt;
}

}  // namespace

const Style& InitialStyle() {
  static const Style initial;
  return initial;
}

// The place in the table is the id, so the table must keep the order of the ids in `style`. An
// unknown name gives nothing.
std::optional<std::uint8_t> PropertyNamed(std::string_view name) {
  for (std::uint8_t id = 0; id < std::size(Properties); ++id) {
    if (Properties[id].name == name) return id;
  }
  return std::nullopt;
}

StyleValue ValueIn(const Style& from, std::uint8_t property) {
  switch (property) {
#define ENGINE_UI_GET(name, field, ...) \
  case style::name.id: return ToStyleValue(from.field);
    ENGINE_UI_PROPERTIES(ENGINE_UI_GET)
  }
  return {};
}

// The value must hold what FromStyleValue expects for this property. An unknown id changes
// nothing.
void Put(Style& into, std::uint8_t property, const StyleValue& value) {
  switch (property) {
#define ENGINE_UI_PUT(name, field, text, Type, ...) \
  case style::name.id: into.field = FromStyleValue<Type>(value); break;
    ENGINE_UI_PROPERTIES(ENGINE_UI_PUT)
  }
}

void Inherit(Style& into, const Style& parent, PropertySet except){
#define ENGINE_UI_INHERIT(name, field, ...) \
  if (InheritedProperties & ~except & Only(style::name.id)) into.field = parent.field;
    ENGINE_UI_PROPERTIES(ENGINE_UI_INHERIT)}

PropertySet Differences(const Style& a, const Style& b) {
  PropertySet set = 0;
#define ENGINE_UI_COMPARE(name, field, ...) set |= a.field == b.field ? 0 : Only(style::name.id);
  ENGINE_UI_PROPERTIES(ENGINE_UI_COMPARE)
  return set;
}

bool IsFinite(const StyleValue& value) {
  return std::visit([](const auto& held) { return Finite(held); }, value);
}

// Both values must hold the same type, or std::get throws.
std::optional<StyleValue> Between(const StyleValue& from, const StyleValue& to, float share) {
  return std::visit(
      [&]<class T>(const T& start) -> std::optional<StyleValue> {
        const std::optional<T> mixed = Mix(start, std::get<T>(to), share);
        if (!mixed) return std::nullopt;
        return ToStyleValue(*mixed);
      },
      from);
}

}  // namespace engine::ui
