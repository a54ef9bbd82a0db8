// Writes the role "catalog" of the sample game.
#include <vector>

#include "game_data/catalog_writer.h"
#include "game_data/wording.h"
#include "modelling/output.h"
#include "sample_game/cast.h"
#include "sample_game/classes.h"

namespace modelling {
namespace {

void MakeCatalog(const std::filesystem::path& folder) {
  std::vector<CatalogRow> rows;
  for (const Language& language : Languages) {
    for (const sample::CharacterClass& kind : sample::Classes()) rows.push_back({"character", language.locale, kind.id, 0, language.Of(kind.name)});
    for (const sample::NpcTemplate& npc : sample::NpcTemplates())
      rows.push_back({"npc", language.locale, npc.id, 0, language.Of(npc.name), language.Of(npc.title)});
    for (const sample::Item& item : sample::Items())
      rows.push_back({"item", language.locale, item.id, 0, language.Of(item.name), language.Of(item.description), "", IconName(item)});
    for (const sample::Skill& skill : sample::Skills()) {
      for (int level = 1; level <= skill.levels; ++level) {
        rows.push_back({"skill", language.locale, skill.id, level, language.Of(skill.name), language.Of(skill.description),
                        ParametersOf(skill, level), IconName(skill)});
      }
    }
  }
  WriteCatalogRole(folder, rows);
}

}  // namespace
}  // namespace modelling

int main(int argc, char** argv) { return modelling::RunMaker(argc, argv, modelling::MakeCatalog); }
