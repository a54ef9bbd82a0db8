/*
 * Turns the hair and face numbers of a character into model ids. A default, out-of-range or
 * unknown choice yields no model instead of an error.
 */
#include "state/world/character_look.h"

#include "runtime/text.h"
#include "state/lobby/character_slot.h"
#include "state/packet_checks.h"
#include "state/world/world_entity.h"

namespace orvessa {

CharacterLook CharacterLook::Of(const CharacterSlot* slot) {
  return slot ? CharacterLook{slot->hairStyle, slot->hairColor, slot->face} : CharacterLook{};
}

CharacterLook CharacterLook::Of(const WorldEntity* actor) {
  return actor ? CharacterLook{actor->hairStyle, actor->hairColor, actor->face} : CharacterLook{};
}

void CharacterLook::HairModels(std::string_view profile, PartModels& into) const {
  if (DefaultHair() || !Known(profile)) return;
  // Known has already ruled out an empty profile, so profile[0] exists. Profile "f" with style 6
  // and colour 2 adds "look-f-h6c2a" and "look-f-h6c2b"; for "m" the last style is 4.
  if (!Between(hairStyle, 0, Styles(profile[0] == 'f') - 1) || !Between(hairColor, 0, Colours - 1)) return;
  const std::string base = Concat("look-", profile, "-h", hairStyle, "c", hairColor);
  into.emplace_back("ha", base + "a");
  into.emplace_back("hb", base + "b");
}

std::optional<std::string> CharacterLook::FaceModel(std::string_view profile) const {
  // Face 0 needs no model, so only 1 and 2 pass.
  if (!Between(face, 1, Faces - 1) || !Known(profile)) return std::nullopt;
  return Concat("look-", profile, "-f", face);
}

std::string CharacterLook::ToString() const { return Concat("h", hairStyle, "c", hairColor, "f", face); }

}  // namespace orvessa
