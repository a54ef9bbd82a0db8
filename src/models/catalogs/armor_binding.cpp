/*
 * Yes-or-no rules for the parts of an armor binding, which ExternalModelContent::ValidateArmor
 * combines and turns into errors.
 */
#include "models/catalogs/armor_binding.h"

#include <algorithm>

namespace orvessa {

bool ArmorAppearanceRules::Slot(int slot) { return std::ranges::count(Slots, slot); }

bool ArmorAppearanceRules::Profile(std::string_view profile) {
  constexpr std::string_view Kinds[] = {"fighter", "magic", "elf", "darkelf", "orc", "shaman", "dwarf"};
  // "mfighter" splits into "m" and "fighter". An empty profile fails the first test, so substr(1)
  // is not reached with it.
  return IsOneOf(profile.substr(0, 1), "mf") && std::ranges::count(Kinds, profile.substr(1));
}

bool ArmorAppearanceRules::Job(std::string_view job) {
  return job.size() == JobLength && job.starts_with(JobPrefix) &&
         job.find_first_not_of("0123456789abcdef", JobPrefix.size()) == job.npos;
}

bool ArmorAppearanceRules::MeshSegments(std::string_view mesh) {
  // The search for a dot comes first because front and back need a text that is not empty.
  return mesh.find('.') != mesh.npos && mesh.front() != '.' && mesh.back() != '.' && mesh.find("..") == mesh.npos;
}

bool ArmorAppearanceRules::MeshLetters(std::string_view mesh) {
  return std::ranges::all_of(mesh, [](char c) {
    return (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z') || (c >= '0' && c <= '9') || c == '_' || c == '.';
  });
}

bool ArmorAppearanceRules::Conflicts(const ArmorBinding& binding, const ArmorBindingPart& part) {
  // `part` must belong to `binding`, otherwise the search may find nothing to dereference. The
  // first part with a letter is compared with itself and passes.
  const ArmorBindingPart& first = *std::ranges::find(binding.parts, part.part, &ArmorBindingPart::part);
  return first.job != part.job || first.mesh != part.mesh;
}

bool ArmorAppearanceRules::HideMask(const std::vector<std::string>& hide) {
  return std::ranges::all_of(
      hide, [&](const std::string& letter) { return Hide(letter) && std::ranges::count(hide, letter) == 1; });
}

}  // namespace orvessa
