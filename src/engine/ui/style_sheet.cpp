/*
 * Turns the text of palettes and style sheets into objects that are handed out as const. One
 * SourceReader moves forward through the text, and each reading function goes on where the last
 * one stopped: a rule reads its selectors, a selector its steps, a step its traits. A selector
 * adds up its weight on the way. Whatever does not fit ends in Fail, so a sheet with an error is
 * not handed out in part.
 */
#include "engine/ui/style_sheet.h"

#include <algorithm>
#include <bit>

#include "engine/base.h"
#include "engine/ui/core/source_reader.h"
#include "engine/ui/core/value_reader.h"
#include "runtime/text_numbers.h"

namespace engine::ui {
namespace {

constexpr SourceReader::Syntax SheetSyntax{"/*", "*/", 1024 * 1024};
constexpr std::size_t MaxRules = 10'000;
constexpr std::size_t MaxSteps = 8;

// The weights are far enough apart that no number of parts of one kind adds up to the next.
constexpr std::uint64_t TypeWeight = 1, ClassWeight = 1 << 20, NameWeight = ClassWeight << 20;

constexpr std::string_view Types[] = {"box",    "label",  "button",    "image",   "text-field", "scroll-view",
                                      "toggle", "slider", "drop-down", "tab-bar", "list-view"};
constexpr std::pair<std::string_view, std::uint8_t> States[] = {{"hover", State::Hover},
                                                                {"active", State::Active},
                                                                {"focus", State::Focus},
                                                                {"disabled", State::Disabled},
                                                                {"checked", State::Checked}};

Word ReadType(SourceReader& source) {
  const std::string_view type = source.Name("a selector");
  if (std::ranges::find(Types, type) == std::end(Types)) source.Fail(Concat("unknown type '", type, "'"));
  return WordOf(type);
}

std::uint8_t ReadState(SourceReader& source) {
  const std::string_view name = source.Name("a state");
  for (const auto& [known, bit] : States) {
    if (known == name) return bit;
  }
  source.Fail(Concat("unknown state ':", name, "'"));
}

// Reads what must hold for one element, such as `button.primary:hover`. A step cannot be empty: if
// it does not begin with `.`, `#`, `:` or `*`, a known type has to stand there.
Traits ReadStep(SourceReader& source) {
  Traits wanted;
  const char first = source.Peek();
  if (first != '.' && first != '#' && first != ':' && !source.Skip("*")) wanted.type = ReadType(source);
  while (true) {
    if (source.Skip(".")) {
      wanted.classes.push_back(WordOf(source.Name("a class")));
    } else if (!wanted.name && source.Skip("#")) {
      // A second `#` in the same step is not taken. It ends the loop, and ReadSelector then fails
      // on it.
      wanted.name = WordOf(source.Name("a name"));
    } else if (source.Skip(":")) {
      wanted.states |= ReadState(source);
    } else {
      break;
    }
  }
  // unique drops only neighbours, so the sort must come first. `.a.a` then weighs no more than
  // `.a`.
  std::ranges::sort(wanted.classes);
  wanted.classes.erase(std::unique(wanted.classes.begin(), wanted.classes.end()), wanted.classes.end());
  return wanted;
}

// `button.primary:hover` weighs 1 + 2 * 2^20 = 2097153, and a single name, at 2^40, outweighs it.
std::uint64_t WeightOf(const Traits& wanted) {
  return (wanted.name ? NameWeight : 0) + (wanted.classes.size() + std::popcount(wanted.states)) * ClassWeight +
         (wanted.type ? TypeWeight : 0);
}

Selector ReadSelector(SourceReader& source) {
  Selector selector;
  bool child = false;
  while (true) {
    // Tested before a step is read, so eight steps pass and a ninth fails.
    if (selector.steps.size() == MaxSteps) source.Fail(Concat("more than ", MaxSteps, " steps in a selector"));
    source.SkipBlanks();
    selector.steps.push_back({ReadStep(source), child});
    selector.weight += WeightOf(selector.steps.back().wanted);
    const bool blank = source.SkipBlanks();
    if (source.Peek() == ',' || source.Peek() == '{') return selector;
    // In `box > label` the `>` marks the label as a direct child. In `box label` only the blank
    // parts them, and `child` stays false.
    child = source.Skip(">");
    if (!child && !blank) source.Fail("unknown selector");
  }
}

StyleSheet::Rule ReadRule(SourceReader& source, const Palette& palette) {
  StyleSheet::Rule rule;
  do {
    rule.selectors.push_back(ReadSelector(source));
  } while (source.Skip(","));
  source.Expect("{");
  for (source.SkipBlanks(); !source.Skip("}"); source.SkipBlanks()) {
    ReadDeclaration(source, palette, rule);
    // The semicolon may be left out after the last declaration, where the brace follows.
    if (source.Peek() != '}') source.Expect(";");
  }
  return rule;
}

}  // namespace

std::shared_ptr<const Palette> Palette::Parse(std::string_view text, std::string_view name) {
  SourceReader source(text, name, SheetSyntax);
  auto palette = std::make_shared<Palette>();
  for (source.SkipBlanks(); !source.AtEnd(); source.SkipBlanks()) {
    const std::string_view color = source.Name("the name of a colour");
    source.Expect(":");
    source.SkipBlanks();
    // ReadColor gets the palette as filled so far, so a colour can only refer to those above it.
    // emplace keeps the first colour of a name and reports the second.
    if (!palette->colors.emplace(color, ReadColor(source, *palette)).second)
      source.Fail(Concat("a second '", color, "'"));
    source.Expect(";");
  }
  return palette;
}

std::shared_ptr<const StyleSheet> StyleSheet::Parse(std::string_view text, std::string_view name,
                                                    const Palette& palette) {
  SourceReader source(text, name, SheetSyntax);
  auto sheet = std::make_shared<StyleSheet>();
  for (source.SkipBlanks(); !source.AtEnd(); source.SkipBlanks()) {
    if (sheet->rules.size() == MaxRules) source.Fail(Concat("more than ", MaxRules, " rules"));
    sheet->rules.push_back(ReadRule(source, palette));
  }
  return sheet;
}

}  // namespace engine::ui
