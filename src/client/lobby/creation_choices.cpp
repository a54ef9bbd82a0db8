/*
 * Steps the choices for a new character around in circles. Race and class move among the pairs in
 * the given templates, while sex, hair and face run over ranges fixed by the code. Settle asks
 * Template whether the current pair is offered before it changes anything.
 */
#include "client/lobby/creation_choices.h"

#include <algorithm>
#include <vector>

#include "protocol/localization.h"
#include "state/lobby/character_lobby.h"

namespace orvessa {
namespace {

// Returns the value after this one; the first follows the last, and any value that is not in the list.
int After(int value, const std::vector<int>& values) {
  // With {0, 1, 4}, 1 gives 4, while 4 and an unknown 7 give 0. The list must not be empty; both
  // callers check that first.
  const auto at = std::ranges::find(values, value);
  return at == values.end() || at + 1 == values.end() ? values.front() : at[1];
}

}  // namespace

void CreationChoices::Next(Choice choice, Templates templates) {
  std::vector<int> offered;
  switch (choice) {
    case Choice::Race:
      // Races are collected without duplicates: in {0, 0, 1} the step from 0 would find 0 again
      // and never reach 1.
      for (const CharacterTemplate& kind : templates)
        if (std::ranges::find(offered, kind.race) == offered.end()) offered.push_back(kind.race);
      race = offered.empty() ? 0 : After(race, offered);
      // The old class may not exist for the new race, so the race's first template supplies one.
      // The search succeeds because the race came from these templates.
      classId = offered.empty() ? 0 : std::ranges::find(templates, race, &CharacterTemplate::race)->classId;
      break;
    case Choice::Class:
      for (const CharacterTemplate& kind : templates)
        if (kind.race == race) offered.push_back(kind.classId);
      if (!offered.empty()) classId = After(classId, offered);
      break;
    case Choice::Sex:
      sex = 1 - sex;
      // The number of styles depends on the sex: if the new one has 5, index 6 becomes 4.
      look.hairStyle = std::min(look.hairStyle, CharacterLook::Styles(sex) - 1);
      break;
    case Choice::HairStyle: look.hairStyle = (look.hairStyle + 1) % CharacterLook::Styles(sex); break;
    case Choice::HairColor: look.hairColor = (look.hairColor + 1) % CharacterLook::Colours; break;
    case Choice::Face: look.face = (look.face + 1) % CharacterLook::Faces; break;
  }
}

std::string CreationChoices::Caption(Choice choice) const {
  switch (choice) {
    case Choice::Race: return CharacterLobby::RaceName(race);
    case Choice::Class: return CharacterLobby::ClassName(classId);
    case Choice::Sex: return sex == 0 ? L::T("Мужчина") : L::T("Женщина");
    case Choice::HairStyle: return Concat(L::T("Причёска "), look.hairStyle + 1);
    case Choice::HairColor: return Concat(L::T("Цвет волос "), look.hairColor + 1);
    case Choice::Face: return Concat(L::T("Лицо "), look.face + 1);
  }
  return {};
}

const CharacterTemplate* CreationChoices::Template(Templates templates) const {
  const auto found = std::ranges::find_if(
      templates, [&](const CharacterTemplate& kind) { return kind.race == race && kind.classId == classId; });
  return found == templates.end() ? nullptr : &*found;
}

void CreationChoices::Settle(Templates templates) {
  if (templates.empty() || Template(templates)) return;
  // Prefers the first template of the current race; the very first template is the last resort.
  const auto ofRace = std::ranges::find(templates, race, &CharacterTemplate::race);
  const CharacterTemplate& kind = ofRace == templates.end() ? templates.front() : *ofRace;
  race = kind.race;
  classId = kind.classId;
}

}  // namespace orvessa
