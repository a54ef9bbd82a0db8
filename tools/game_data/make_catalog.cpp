// Writes the role "catalog" of the sample game.
#include <vector>

#include "game_data/catalog_writer.h"
#include "game_data/wording.h"
#include "modelling/output.h"
#include "sample_game/cast.h"
#include "sample_game/classes.h"

namespace modelling {
namespace {

/// A row for each step of each route.
void AddEnchantments(std::vector<CatalogRow>& rows, const Language& language, const sample::Skill& skill,
                     const CatalogRow& plain) {
  // A skill that can't be enchanted adds nothing, so the caller may pass every skill.
  if (!skill.IsEnchantable()) return;
  for (const sample::EnchantRoute& route : sample::EnchantRoutes()) {
    for (int step = 1; step <= sample::EnchantSteps; ++step) {
      // Starts from a full copy, so the row keeps the id, level, texts and icon of the plain skill
      // and differs only in the sublevel and the two enchantment texts.
      CatalogRow row = plain;
      row.sublevel = sample::EnchantSubLevel(route.number, step);
      row.enchantName = "+" + std::to_string(step) + " " + language.Of(route.name);
      // Gains grow linearly with the step: 3 per step gives "+15%%" at step 5, and -2 gives
      // "−10%%". The sign is written separately, hence std::abs. Nothing is formatted here, so
      // both percent signs stay in the text.
      for (const auto& [name, perStep] : route.gains)
        row.enchantDescription +=
            language.Of(name) + ": " + (perStep > 0 ? "+" : "−") + std::to_string(std::abs(perStep) * step) + "%%\n";
      rows.push_back(std::move(row));
    }
  }
}

void MakeCatalog(const std::filesystem::path& folder) {
  // Rows of all languages are gathered in one list; the locale in each row tells them apart.
  std::vector<CatalogRow> rows;
  for (const Language& language : Languages) {
    for (const sample::CharacterClass& kind : sample::Classes())
      rows.push_back({"character", language.locale, kind.id, 0, language.Of(kind.name)});
    for (const sample::NpcTemplate& npc : sample::NpcTemplates())
      rows.push_back({"npc", language.locale, npc.id, 0, language.Of(npc.name), language.Of(npc.title)});
    for (const sample::Item& item : sample::Items())
      rows.push_back({"item", language.locale, item.id, 0, language.Of(item.name), language.Of(item.description), "",
                      IconName(item)});
    for (const sample::Skill& skill : sample::Skills()) {
      // Skills have a row for each level because their parameters depend on it. The other kinds
      // use level 0.
      for (int level = 1; level <= skill.levels; ++level) {
        rows.push_back({"skill", language.locale, skill.id, level, language.Of(skill.name),
                        language.Of(skill.description), ParametersOf(skill, level), IconName(skill)});
        // The copy is needed: AddEnchantments appends to the same vector, which may move its rows
        // and would leave a reference to the last one dangling.
        AddEnchantments(rows, language, skill, CatalogRow(rows.back()));
      }
    }
  }
  WriteCatalogRole(folder, rows);
}

}  // namespace
}  // namespace modelling

int main(int argc, char** argv) { return modelling::RunMaker(argc, argv, modelling::MakeCatalog); }
