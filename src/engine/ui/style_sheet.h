#pragma once

#include <cstdint>
#include <map>
#include <memory>
#include <string>
#include <string_view>
#include <variant>
#include <vector>

#include "engine/ui/selector.h"
#include "engine/ui/style.h"

namespace engine::ui {

struct CustomProperty {
  Word name;
  std::variant<Color, float> value;
  bool operator==(const CustomProperty&) const = default;
};

struct TransitionRule {
  static constexpr std::uint8_t All = 0xff;
  std::uint8_t property;
  float seconds;
};

// Colours by name. A sheet says `$linen`, or `$linen/0.1` for the same at another alpha.
struct Palette {
  // Lines of "name: colour;". Strict, as a sheet is.
  static std::shared_ptr<const Palette> Parse(std::string_view text, std::string_view name);

  std::map<std::string, Color, std::less<>> colors;
};

// Rules that give elements their looks. It never changes once it is parsed.
class StyleSheet {
 public:
  struct Rule {
    std::vector<Selector> selectors;
    std::vector<Declaration> declarations;
    std::vector<CustomProperty> customs;
    bool setsTransitions = false;
    std::vector<TransitionRule> transitions;
    bool setsPicture = false;
    std::string picture;  // resource path of the background, loaded when the rule first holds; empty: none
  };

  // Strict: an unknown property, value or selector is a FormatError with the name and the line.
  static std::shared_ptr<const StyleSheet> Parse(std::string_view text, std::string_view name,
                                                 const Palette& palette = {});

  const std::vector<Rule>& Rules() const { return rules; }

 private:
  std::vector<Rule> rules;
};

}  // namespace engine::ui
