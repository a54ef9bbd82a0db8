/*
 * Turns the text of declarations into typed values of a rule. ReadDeclaration reads the name and
 * the colon and chooses by the name; for an ordinary property the type of its initial value then
 * picks the Read overload. All of it moves the one SourceReader forward, and wrong input ends in
 * its Fail. The ';' or '}' after a value is left for the caller.
 */
#include "engine/ui/core/value_reader.h"

#include <charconv>
#include <cmath>
#include <span>

#include "engine/base.h"
#include "engine/ui/core/properties.h"
#include "runtime/text_numbers.h"

namespace engine::ui {
namespace {

constexpr float FullChannel = 255;

template <class... P>
constexpr PropertySet SetOf(P... properties) {
  return (Only(properties.id) | ...);
}

constexpr PropertySet Margins = SetOf(style::MarginLeft, style::MarginTop, style::MarginRight, style::MarginBottom);
constexpr PropertySet Insets = SetOf(style::Left, style::Top, style::Right, style::Bottom);
// For these, "none" is another word for "auto", and both are accepted.
constexpr PropertySet MayBeNone = SetOf(style::MaxWidth, style::MaxHeight);
constexpr PropertySet MayBeAuto =
    Margins | Insets | MayBeNone |
    SetOf(style::Width, style::Height, style::MinWidth, style::MinHeight, style::FlexBasis);
// For any other property, Digits refuses a number below zero.
constexpr PropertySet MayBeNegative =
    Margins | Insets | SetOf(style::Translate, style::Scale, style::Rotate, style::TransformOrigin, style::TextShadow);

// The keywords of a property, in the order of its enumeration.
std::string_view KeywordsOf(std::uint8_t property) {
  switch (property) {
    case style::Display.id: return "flex none";
    case style::Position.id: return "relative absolute";
    case style::FlexDirection.id: return "column row column-reverse row-reverse";
    case style::FlexWrap.id: return "no-wrap wrap wrap-reverse";
    case style::JustifyContent.id: return "start center end space-between space-around";
    case style::Visibility.id:
    case style::Overflow.id: return "visible hidden";
    case style::BackgroundFit.id: return "stretch contain";
    case style::WhiteSpace.id: return "normal no-wrap";
    case style::TextOverflow.id: return "clip ellipsis";
    case style::TextAlign.id:
      return "upper-left upper-center upper-right middle-left middle-center middle-right "
             "lower-left lower-center lower-right";
    // The place of a word is the number that is stored: "center" gives 3 here, so words can't be
    // reordered freely.
    default: return "auto stretch start center end";
  }
}

// Each function reads one value and the blanks after it.
class ValueReader {
 public:
  ValueReader(SourceReader& source, const Palette& palette) : source(source), palette(palette) {}

  Color ColorValue() { return Read(Color{}); }

  StyleValue ValueOf(std::uint8_t id) {
    property = id;
    // Set anew for each property, as Digits depends on it.
    signs = MayBeNegative & Only(id);
    // The initial value is used only for its type, which selects the overload.
    return std::visit([this]<class T>(const T& kind) { return ToStyleValue<T>(Read(kind)); },
                      ValueIn(InitialStyle(), id));
  }

  template <class T>
  void Sides(const std::array<Property<T>, 4>& sides, StyleSheet::Rule& rule) {
    std::vector<StyleValue> values;
    do {
      values.push_back(ValueOf(sides[values.size()].id));
    } while (values.size() < sides.size() && HasMore());
    // A side that is left out is like the opposite one, and the right like the top.
    while (values.size() < sides.size()) values.push_back(values[values.size() < 3 ? 0 : 1]);
    // For example, "1 2" has become 1 2 1 2 by now, and "1 2 3" has become 1 2 3 2.
    for (std::size_t i = 0; i < sides.size(); ++i) rule.declarations.push_back({sides[i].id, values[i]});
  }

  std::variant<Color, float> Custom() {
    signs = true;
    // A custom property has no type of its own, so the first character decides: '#', '$', and the
    // first letters of "rgba" and "transparent" mean a colour, all else a number.
    if (std::string_view("#$rt").find(source.Peek()) != std::string_view::npos) return Read(Color{});
    return Read(0.0f);
  }

  std::vector<TransitionRule> Transitions() {
    std::vector<TransitionRule> list;
    if (Word("none")) return list;
    do {
      const std::string_view name = source.Name("a property");
      const auto id = name == "all" ? TransitionRule::All : PropertyNamed(name);
      if (!id) source.Fail(Concat("unknown property '", name, "'"));
      source.SkipBlanks();
      // The "s" may be left out. ReadDeclaration comes here with a new reader, whose `signs` is
      // false, so a negative time fails.
      list.push_back({*id, Number("s")});
    } while (Sign(","));
    return list;
  }

  std::string PicturePath() {
    if (Word("none")) return {};
    if (!Sign("url(")) source.Fail("expected url(\"...\") or none");
    const std::string path(source.Quoted());
    source.SkipBlanks();
    ExpectSign(")");
    return path;
  }

 private:
  // Also true at the end of the text, where the read that follows then fails.
  bool HasMore() const { return source.Peek() != ';' && source.Peek() != '}'; }
  // Blanks are skipped only after a match, and the comma makes the result true whether or not
  // there were any.
  bool Word(std::string_view word) { return source.SkipName(word) && (source.SkipBlanks(), true); }
  bool Sign(std::string_view sign) { return source.Skip(sign) && (source.SkipBlanks(), true); }
  void ExpectSign(std::string_view sign) {
    source.Expect(sign);
    source.SkipBlanks();
  }

  // Takes no exponent: of "1e3" it reads 1 and leaves "e3". The check for finite values is needed
  // because from_chars also accepts "inf" and "nan". Blanks are not skipped, so that a unit has to
  // follow directly.
  float Digits() {
    const std::string_view rest = source.Rest();
    float value = 0;
    const auto [end, error] = std::from_chars(rest.data(), rest.data() + rest.size(), value, std::chars_format::fixed);
    if (error != std::errc() || !std::isfinite(value)) source.Fail("expected a number");
    if (value < 0 && !signs) source.Fail("this number must not be negative");
    source.Advance(end - rest.data());
    return value;
  }

  // The unit is optional: "4px" and "4" both give 4, but "4 px" leaves "px" unread.
  float Number(std::string_view unit = {}) {
    const float value = Digits();
    source.Skip(unit);
    source.SkipBlanks();
    return value;
  }

  // Scales to 0 to 1: 51 of 255 gives 0.2. The check for less than zero matters where `signs` is
  // true, as for custom properties. An empty `after` always matches.
  float Channel(float full, std::string_view after) {
    const float value = Number();
    if (value < 0 || value > full) source.Fail("a part of a colour is out of range");
    ExpectSign(after);
    return value / full;
  }

  Color HexColor() {
    const std::string_view digits = source.Name("a colour");
    std::uint32_t bits = 0;
    const char* end = digits.data() + digits.size();
    // Name also lets through other letters, '-' and '_'. The conversion stops at those, so it must
    // have reached the end. Eight digits just fill the 32 bits.
    if ((digits.size() != 6 && digits.size() != 8) || std::from_chars(digits.data(), end, bits, 16).ptr != end) {
      source.Fail(Concat("'#", digits, "' is no colour"));
    }
    source.SkipBlanks();
    // Six digits get a full alpha: 80ff00 becomes 80ff00ff.
    if (digits.size() == 6) bits = bits << 8 | 0xff;
    const auto channel = [bits](int shift) { return static_cast<float>(bits >> shift & 0xff) / FullChannel; };
    return {channel(24), channel(16), channel(8), channel(0)};
  }

  Color NamedColor() {
    const std::string_view name = source.Name("the name of a colour");
    const auto found = palette.colors.find(name);
    if (found == palette.colors.end()) source.Fail(Concat("unknown colour '$", name, "'"));
    Color color = found->second;
    source.SkipBlanks();
    // Replaces the alpha from the palette and does not multiply it: with "/ 0.5" it is 0.5,
    // whatever it was.
    if (Sign("/")) color.a = Channel(1, "");
    return color;
  }

  // The argument only says which kind is wanted.
  float Read(float) { return Number(property == style::Rotate.id ? "deg" : "px"); }

  bool Read(bool) {
    if (Word("true")) return true;
    if (!Word("false")) source.Fail("expected true or false");
    return false;
  }

  std::uint8_t Read(std::uint8_t) {
    std::optional<std::uint8_t> found;
    std::uint8_t number = 0;
    // All words are visited even after a match, so `found` must stop a later one from being read
    // too. Only whole names match: "wrap-reverse" passes over "wrap" and gives 2.
    ForEachWord(KeywordsOf(property), [&](std::string_view keyword) {
      if (!found && Word(keyword)) found = number;
      ++number;
    });
    if (!found) source.Fail(Concat("expected one of: ", KeywordsOf(property)));
    return *found;
  }

  Length Read(const Length&) {
    if ((MayBeAuto & Only(property) && Word("auto")) || (MayBeNone & Only(property) && Word("none"))) return Auto();
    const float value = Digits();
    // Digits has skipped no blanks, so the sign must follow directly: "50%" is a percentage, but
    // "50 %" is not read as one.
    if (Sign("%")) return Percent(value);
    source.Skip("px");
    source.SkipBlanks();
    return value;
  }

  Color Read(const Color&) {
    if (Word("transparent")) return Transparent;
    if (source.Skip("#")) return HexColor();
    if (source.Skip("$")) return NamedColor();
    if (!Sign("rgba(")) source.Fail("expected a colour");
    // Braces guarantee evaluation from left to right, which the arguments of an ordinary call do
    // not. The parts must be read in the order of the text: "rgba(255, 0, 51, 0.5)" gives 1, 0,
    // 0.2 and 0.5.
    return {Channel(FullChannel, ","), Channel(FullChannel, ","), Channel(FullChannel, ","), Channel(1, ")")};
  }

  Vec2 Read(const Vec2&) {
    const float x = Number();
    // A single number counts for both: "2" gives 2 and 2.
    return {x, HasMore() ? Number() : x};
  }

  Offset Read(const Offset&) { return {Read(Length{}), Read(Length{})}; }
  Outline Read(const Outline&) { return Word("none") ? Outline{} : Outline{Number("px"), Read(Color{})}; }

  Shadow Read(const Shadow&) {
    if (Word("none")) return {};
    const float x = Number("px"), y = Number("px");
    return {{x, y}, Read(Color{})};
  }

  // Catches the types without an overload above, since a plain function that fits equally well is
  // preferred to a template.
  template <class T>
  T Read(const T&) {
    source.Fail(Concat("'", Properties[property].name, "' can only be set from code"));
  }

  SourceReader& source;
  const Palette& palette;
  std::uint8_t property = 0;
  bool signs = false;
};

}  // namespace

Color ReadColor(SourceReader& source, const Palette& palette) { return ValueReader(source, palette).ColorValue(); }

void ReadDeclaration(SourceReader& source, const Palette& palette, StyleSheet::Rule& rule) {
  const std::string_view name = source.Name("a property");
  source.SkipBlanks();
  source.Expect(":");
  source.SkipBlanks();

  ValueReader reader(source, palette);
  if (name.starts_with("--")) {
    // The word keeps its two dashes.
    rule.customs.push_back({WordOf(name), reader.Custom()});
  } else if (name == "margin") {
    reader.Sides(style::Margin, rule);
  } else if (name == "padding") {
    reader.Sides(style::Padding, rule);
  } else if (name == "border-width") {
    reader.Sides(style::BorderWidth, rule);
  } else if (name == "transition") {
    // "none" leaves the list empty, so this flag is what tells it from a rule that says nothing
    // about transitions.
    rule.setsTransitions = true;
    rule.transitions = reader.Transitions();
  } else if (const auto id = PropertyNamed(name); !id) {
    source.Fail(Concat("unknown property '", name, "'"));
  } else if (*id == style::BackgroundImage.id) {
    // Likewise, an empty path from "none" still counts as set.
    rule.setsPicture = true;
    rule.picture = reader.PicturePath();
  } else {
    rule.declarations.push_back({*id, reader.ValueOf(*id)});
  }
}

}  // namespace engine::ui
