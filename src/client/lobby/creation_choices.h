#pragma once

#include <array>
#include <span>
#include <string>

#include "state/lobby/character_template.h"
#include "state/world/character_look.h"

namespace orvessa {

// What the player has chosen for a new character. Each choice is one button that steps through its values.
struct CreationChoices {
  using Templates = std::span<const CharacterTemplate>;
  enum class Choice { Race, Class, Sex, HairStyle, HairColor, Face };
  static constexpr std::array All{Choice::Race,      Choice::Class,     Choice::Sex,
                                  Choice::HairStyle, Choice::HairColor, Choice::Face};

  void Next(Choice choice, Templates templates);
  // Returns the current value of a choice as translated text.
  std::string Caption(Choice choice) const;
  // Null if the server does not offer this race and class.
  const CharacterTemplate* Template(Templates templates) const;
  // Changes race and class to ones that the server offers, keeping the race if possible.
  void Settle(Templates templates);

  bool operator==(const CreationChoices&) const = default;

  int race = 0, classId = 0;
  int sex = 0;  // 0 male, 1 female
  CharacterLook look;
};

}  // namespace orvessa
