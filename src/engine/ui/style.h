/*
 * Defines the style properties of an element, the types of their values and the forms in which
 * they are passed around. One macro table lists the properties, and its rows are expanded into the
 * fields of Style, the numbers in style::Id and the typed constants in namespace style, so the
 * three cannot drift apart. Code that knows a property at compile time uses Property<T>. A
 * Declaration instead pairs the bare number with a StyleValue, which ToStyleValue and
 * FromStyleValue convert from and to the real type.
 */
#pragma once

#include <array>
#include <cstdint>
#include <memory>
#include <type_traits>
#include <variant>

#include "engine/math.h"
#include "engine/render/draw_list.h"

namespace engine {
// A declaration is enough here, because a shared_ptr can be held and copied while its type is
// incomplete.
class Font;
}

namespace engine::ui {

// A number with its unit. Percentages are held as written, so one half is 50, not 0.5, and they
// mean nothing until a base size is known.
struct Length {
  enum Unit { Px, Percent, Auto } unit = Px;
  float value = 0;

  // Deliberately not explicit: a plain float converts to pixels. Without an argument it gives 0
  // px, which is the initial value of the Length properties whose table row leaves that column
  // empty.
  constexpr Length(float px = 0) : value(px) {}
  constexpr Length(Unit unit, float value) : unit(unit), value(value) {}
  // Compares the unit as well, so 0 px and 0 percent differ although both may come to the same
  // size.
  bool operator==(const Length&) const = default;
};
constexpr Length Percent(float value) { return {Length::Percent, value}; }
// The value is fixed at 0 so that two Auto lengths compare equal.
constexpr Length Auto() { return {Length::Auto, 0}; }

// The axes have separate units, so x can be a percentage while y is in pixels.
struct Offset {
  Length x, y;
  bool operator==(const Offset&) const = default;
};

// Plain numbers without units, so percentages must be worked out before they are stored here. The
// order is left, top, right, bottom, unlike style::Margin and its kin, which start at the top and
// go clockwise. Do not copy between the two by index.
struct Edges {
  float left = 0, top = 0, right = 0, bottom = 0;
  bool operator==(const Edges&) const = default;
};

// The initial colour of backgrounds, borders, outlines and shadows, so none of these shows until a
// colour is set.
inline constexpr Color Transparent{0, 0, 0, 0};

// Without width or colour there is no outline, and without colour no shadow.
struct Outline {
  float width = 0;
  Color color = Transparent;
  bool operator==(const Outline&) const = default;
};
struct Shadow {
  Vec2 offset{0, 0};
  Color color = Transparent;
  bool operator==(const Shadow&) const = default;
};

// In the enums from here on, the first enumerator has the number 0 and is what an empty initial
// value in the table yields. Putting another one first would change the default of such a
// property. The numbers are also what a StyleValue holds.
enum class Visibility : std::uint8_t { Visible, Hidden };
enum class Overflow : std::uint8_t { Visible, Hidden };
enum class BackgroundFit : std::uint8_t { Stretch, Contain };
// Three rows of three, so the number is row * 3 + column: MiddleRight is 1 * 3 + 2 = 5.
enum class TextAlign : std::uint8_t {
  UpperLeft,
  UpperCenter,
  UpperRight,
  MiddleLeft,
  MiddleCenter,
  MiddleRight,
  LowerLeft,
  LowerCenter,
  LowerRight
};
enum class Display : std::uint8_t { Flex, None };
enum class Position : std::uint8_t { Relative, Absolute };
enum class FlexDirection : std::uint8_t { Column, Row, ColumnReverse, RowReverse };
enum class FlexWrap : std::uint8_t { NoWrap, Wrap, WrapReverse };
enum class JustifyContent : std::uint8_t { Start, Center, End, SpaceBetween, SpaceAround };
// Shared by align-items, align-self and align-content. Since Auto comes first, an empty initial
// value would mean Auto, so the three rows in the table name theirs explicitly.
enum class Align : std::uint8_t { Auto, Stretch, Start, Center, End };
enum class WhiteSpace : std::uint8_t { Normal, NoWrap };
enum class TextOverflow : std::uint8_t { Clip, Ellipsis };

using SharedFont = std::shared_ptr<const Font>;

// Every property: name in code, field of Style, name in a sheet, type, what a change costs, inherited, initial value.
// clang-format off
#define ENGINE_UI_PROPERTIES(X)                                                                                       \
  X(Display,           display,           "display",             ui::Display,        Place,   false, )                \
  X(Position,          position,          "position",            ui::Position,       Place,   false, )                \
  X(FlexDirection,     flexDirection,     "flex-direction",      ui::FlexDirection,  Arrange, false, )                \
  X(FlexWrap,          flexWrap,          "flex-wrap",           ui::FlexWrap,       Arrange, false, )                \
  X(JustifyContent,    justifyContent,    "justify-content",     ui::JustifyContent, Arrange, false, )                \
  X(AlignItems,        alignItems,        "align-items",         Align,              Arrange, false, Align::Stretch)  \
  X(AlignSelf,         alignSelf,         "align-self",          Align,              Place,   false, Align::Auto)     \
  X(AlignContent,      alignContent,      "align-content",       Align,              Arrange, false, Align::Start)    \
  X(FlexGrow,          flexGrow,          "flex-grow",           float,              Place,   false, 0)               \
  X(FlexShrink,        flexShrink,        "flex-shrink",         float,              Place,   false, 1)               \
  X(FlexBasis,         flexBasis,         "flex-basis",          Length,             Place,   false, Auto())          \
  X(Left,              left,              "left",                Length,             Place,   false, Auto())          \
  X(Top,               top,               "top",                 Length,             Place,   false, Auto())          \
  X(Right,             right,             "right",               Length,             Place,   false, Auto())          \
  X(Bottom,            bottom,            "bottom",              Length,             Place,   false, Auto())          \
  X(Width,             width,             "width",               Length,             Place,   false, Auto())          \
  X(Height,            height,            "height",              Length,             Place,   false, Auto())          \
  X(MinWidth,          minWidth,          "min-width",           Length,             Place,   false, )                \
  X(MinHeight,         minHeight,         "min-height",          Length,             Place,   false, )                \
  X(MaxWidth,          maxWidth,          "max-width",           Length,             Place,   false, Auto())          \
  X(MaxHeight,         maxHeight,         "max-height",          Length,             Place,   false, Auto())          \
  X(MarginLeft,        marginLeft,        "margin-left",         Length,             Place,   false, )                \
  X(MarginTop,         marginTop,         "margin-top",          Length,             Place,   false, )                \
  X(MarginRight,       marginRight,       "margin-right",        Length,             Place,   false, )                \
  X(MarginBottom,      marginBottom,      "margin-bottom",       Length,             Place,   false, )                \
  X(PaddingLeft,       paddingLeft,       "padding-left",        Length,             Frame,   false, )                \
  X(PaddingTop,        paddingTop,        "padding-top",         Length,             Frame,   false, )                \
  X(PaddingRight,      paddingRight,      "padding-right",       Length,             Frame,   false, )                \
  X(PaddingBottom,     paddingBottom,     "padding-bottom",      Length,             Frame,   false, )                \
  X(BorderLeftWidth,   borderLeftWidth,   "border-left-width",   float,              Frame,   false, 0)               \
  X(BorderTopWidth,    borderTopWidth,    "border-top-width",    float,              Frame,   false, 0)               \
  X(BorderRightWidth,  borderRightWidth,  "border-right-width",  float,              Frame,   false, 0)               \
  X(BorderBottomWidth, borderBottomWidth, "border-bottom-width", float,              Frame,   false, 0)               \
  X(Opacity,           opacity,           "opacity",             float,              Compose, false, 1)               \
  X(Visibility,        visibility,        "visibility",          ui::Visibility,     Compose, true,  )                \
  X(Overflow,          overflow,          "overflow",            ui::Overflow,       Move,    false, )                \
  X(Translate,         translate,         "translate",           Offset,             Move,    false, )                \
  X(Scale,             scale,             "scale",               Vec2,               Move,    false, 1, 1)            \
  X(Rotate,            rotate,            "rotate",              float,              Move,    false, 0)               \
  X(TransformOrigin,   transformOrigin,   "transform-origin",    Offset,             Move,    false, Percent(50), Percent(50)) \
  X(BackgroundColor,   backgroundColor,   "background-color",    Color,              Box,     false, Transparent)     \
  X(BackgroundImage,   backgroundImage,   "background-image",    Sprite,             Box,     false, )                \
  X(BackgroundFit,     backgroundFit,     "background-fit",      ui::BackgroundFit,  Box,     false, )                \
  X(BorderColor,       borderColor,       "border-color",        Color,              Box,     false, Transparent)     \
  X(BorderRadius,      borderRadius,      "border-radius",       Length,             Shape,   false, )                \
  X(TextColor,         textColor,         "text-color",          Color,              Content, true,  1, 1, 1, 1)      \
  X(TextAlign,         textAlign,         "text-align",          ui::TextAlign,      Content, true,  )                \
  X(TextOutline,       textOutline,       "text-outline",        Outline,            Content, true,  )                \
  X(TextShadow,        textShadow,        "text-shadow",         Shadow,             Content, true,  )                \
  X(Font,              font,              "font",                SharedFont,         Text,    true,  )                \
  X(FontSize,          fontSize,          "font-size",           float,              Text,    true,  14)              \
  X(Bold,              bold,              "bold",                bool,               Text,    true,  false)           \
  X(WhiteSpace,        whiteSpace,        "white-space",         ui::WhiteSpace,     Text,    true,  )                \
  X(TextOverflow,      textOverflow,      "text-overflow",       ui::TextOverflow,   Text,    false, )
// clang-format on

// The value of every property for one element.
struct Style {
// The last column becomes the initialiser, and it may contain commas: Scale yields "Vec2 scale{1,
// 1}", while an empty column yields "{}", which sets the field to zero, null or the default of its
// type. The sheet name, cost and inheritance are ignored here.
#define ENGINE_UI_FIELD(name, field, text, Type, cost, inherited, ...) Type field{__VA_ARGS__};
  ENGINE_UI_PROPERTIES(ENGINE_UI_FIELD)
#undef ENGINE_UI_FIELD
};

// T is not stored. It only lets the compiler tie a property to the type of its value, while at run
// time nothing but the number in id remains.
template <class T>
struct Property {
  std::uint8_t id;
};

namespace style {

// Numbers follow the order of the table: Display is 0, Position 1, FlexDirection 2. Moving a row
// renumbers the properties, so the numbers must not be kept outside the program. Count comes last
// and so equals the number of rows; it has to fit in eight bits along with the rest.
enum class Id : std::uint8_t {
#define ENGINE_UI_ID(name, ...) name,
  ENGINE_UI_PROPERTIES(ENGINE_UI_ID)
#undef ENGINE_UI_ID
      Count
};

// The row of FlexGrow, the ninth, becomes "inline constexpr Property<float> FlexGrow{8}" in
// effect. Within this namespace such a constant hides a type of the same name, so after this point
// the enum Display has to be written ui::Display.
#define ENGINE_UI_CONSTANT(name, field, text, Type, ...) \
  inline constexpr Property<Type> name{static_cast<std::uint8_t>(Id::name)};
ENGINE_UI_PROPERTIES(ENGINE_UI_CONSTANT)
#undef ENGINE_UI_CONSTANT

// Four sides at once, in the order of a sheet.
inline constexpr std::array Margin{MarginTop, MarginRight, MarginBottom, MarginLeft};
// An array has a single element type, so such a group works only for properties that share one:
// these are Property<Length>, as in Margin and Inset.
inline constexpr std::array Padding{PaddingTop, PaddingRight, PaddingBottom, PaddingLeft};
// Border widths are Property<float>, not Property<Length>, so their values must be passed as float
// and cannot be percentages.
inline constexpr std::array BorderWidth{BorderTopWidth, BorderRightWidth, BorderBottomWidth, BorderLeftWidth};
inline constexpr std::array Inset{Top, Right, Bottom, Left};

}  // namespace style

// The value of any one property. A keyword is held as its number.
using StyleValue =
    std::variant<std::uint8_t, bool, float, Length, Color, Vec2, Offset, Outline, Shadow, Sprite, SharedFont>;

// The alternative is chosen by the exact type, without conversions. A float is therefore stored as
// a float even if it is meant for a Length property, and reading it back as a Length fails; pass
// Length(8) there. An int such as 14 does not compile, because the variant has no such
// alternative.
template <class T>
StyleValue ToStyleValue(T value) {
  if constexpr (std::is_enum_v<T>) {
    // The enum type is lost here: Align::Stretch and JustifyContent::Center both become 1. Only
    // the property that goes with the value tells them apart.
    return StyleValue(std::in_place_type<std::uint8_t>, static_cast<std::uint8_t>(value));
  } else {
    return StyleValue(std::in_place_type<T>, std::move(value));
  }
}

// T must be the type that the value was made from. If another alternative is held, std::get throws
// std::bad_variant_access. Two enums cannot be told apart, so mixing them up goes unnoticed. The
// result is a copy, and for a font that copy shares ownership.
template <class T>
T FromStyleValue(const StyleValue& value) {
  if constexpr (std::is_enum_v<T>) {
    return static_cast<T>(std::get<std::uint8_t>(value));
  } else {
    return std::get<T>(value);
  }
}

// One property set to one value. The number is that of style::Id, and the value must hold the type
// given in that property's row, with enums as their number: property 8, FlexGrow, needs a float.
// Nothing in this struct checks the pairing, so whoever fills it must keep to it.
struct Declaration {
  std::uint8_t property;
  StyleValue value;
};

}  // namespace engine::ui
