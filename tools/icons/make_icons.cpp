// Writes the role "ui" of the sample game.
#include <set>

#include "icons/icons.h"
#include "modelling/output.h"

namespace modelling {
namespace {

void MakeIcons(const std::filesystem::path& folder) {
  // Nine columns of nine rows give 81 cells to a page.
  IconSheet sheet(9 * IconCell);
  for (const sample::Item& item : sample::Items()) sheet.Add(IconName(item), ItemIcon(item));
  // Two skills can yield one icon name; insert then reports false for the second, and the sheet
  // keeps a single sprite under it.
  std::set<std::string> painted;
  for (const sample::Skill& skill : sample::Skills())
    if (painted.insert(IconName(skill)).second) sheet.Add(IconName(skill), SkillIcon(skill));
  WriteUiRole(folder, sheet.Pages());
}

}  // namespace
}  // namespace modelling

int main(int argc, char** argv) { return modelling::RunMaker(argc, argv, modelling::MakeIcons); }
