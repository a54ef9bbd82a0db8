/*
 * Builds the style that elements with equal traits and sheets share below a given parent style.
 * FindBelow looks for an existing one; MakeBelow adds one without looking, so it should follow a
 * failed search. A new style starts with the inherited values, and then the matching rules of its
 * own and its ancestors' sheets are applied, the strongest last.
 */
#include "engine/ui/core/shared_style.h"

#include <algorithm>

#include "engine/engine.h"
#include "engine/render/texture.h"
#include "engine/resources.h"

namespace engine::ui {
namespace {

Word HashOf(const Traits& traits) {
  constexpr Word Spread = 0x9e3779b97f4a7c15;
  Word hash = (traits.type * Spread + traits.name) * Spread + traits.states;
  for (Word word : traits.classes) hash = hash * Spread + word;
  return hash;
}

// `Nowhere`: trying further up cannot help. It keeps a long selector from being tried in every way.
enum class Match { Yes, NotHere, Nowhere };

Match Matches(std::span<const Selector::Step> steps, const SharedStyle& style) {
  if (!style.traits.HasAllOf(steps.back().wanted)) return Match::NotHere;
  if (steps.size() == 1) return Match::Yes;
  // Tries the remaining steps on each ancestor, except the topmost style, which has no parent and
  // is never matched. A child step allows only the nearest one.
  for (const SharedStyle* above = style.parent; above->parent; above = above->parent) {
    const Match rest = Matches(steps.first(steps.size() - 1), *above);
    if (rest != Match::NotHere || steps.back().child) return rest;
  }
  return Match::Nowhere;
}

struct MatchedRule {
  std::uint64_t weight;
  const StyleSheet::Rule* rule;
};

// Appends them from the weakest sheet to the strongest.
void CollectRules(const SharedStyle& carrier, const SharedStyle& style, std::vector<MatchedRule>& matched) {
  if (carrier.parent) CollectRules(*carrier.parent, style, matched);
  for (const auto& sheet : carrier.sheets) {
    for (const StyleSheet::Rule& rule : sheet->Rules()) {
      for (const Selector& selector : rule.selectors) {
        // A rule is added once for each matching selector; its last application, with the greatest
        // weight, decides.
        if (Matches(selector.steps, style) == Match::Yes) matched.push_back({selector.weight, &rule});
      }
    }
  }
}

void Apply(const StyleSheet::Rule& rule, SharedStyle& style) {
  for (const Declaration& declaration : rule.declarations) {
    Put(style.values, declaration.property, declaration.value);
    style.declared |= Only(declaration.property);
  }
  for (const CustomProperty& custom : rule.customs) {
    // A later rule replaces the property of the same name, so each name occurs once.
    std::erase_if(style.customs, [&](const CustomProperty& old) { return old.name == custom.name; });
    style.customs.push_back(custom);
  }
  if (rule.setsTransitions) style.transitions = rule.transitions;
  if (rule.setsPicture) {
    style.values.backgroundImage = {rule.picture.empty() ? nullptr : Engine::Current().resources.Picture(rule.picture)};
  }
}

}  // namespace

const std::shared_ptr<SharedStyle>* SharedStyle::FindBelow(const Traits& childTraits,
                                                           const SheetList& childSheets) const {
  // Different traits may share a hash, and the hash leaves out the sheets, so both are compared in
  // full.
  for (auto [entry, end] = below.equal_range(HashOf(childTraits)); entry != end; ++entry) {
    if (entry->second->traits == childTraits && entry->second->sheets == childSheets) return &entry->second;
  }
  return nullptr;
}

const std::shared_ptr<SharedStyle>& SharedStyle::MakeBelow(const Traits& childTraits, const SheetList& childSheets) {
  auto style = std::make_shared<SharedStyle>();
  style->parent = this;
  style->traits = childTraits;
  style->sheets = childSheets;
  // Must precede the rules, which overwrite inherited values.
  Inherit(style->values, values, 0);

  std::vector<MatchedRule> matched;
  CollectRules(*style, *style, matched);
  // Weight decides before the sheet does. Rules of equal weight keep the order of collection, so
  // the stronger sheet and the later rule win.
  std::ranges::stable_sort(matched, {}, &MatchedRule::weight);
  for (const MatchedRule& match : matched) Apply(*match.rule, *style);
  return below.emplace(HashOf(childTraits), std::move(style))->second;
}

}  // namespace engine::ui
