#pragma once

#include <array>
#include <string>
#include <string_view>
#include <vector>

namespace orvessa {

struct ArmorBindingPart {
  std::string job, mesh, part;
};
void Fields(auto& json, ArmorBindingPart& part) {
  json("job", part.job);
  json("mesh", part.mesh);
  json("part", part.part);
}

// Models that an item in a slot adds to one kind of body, and the body parts that it hides.
struct ArmorBinding {
  int itemId = 0, slot = 0;
  std::string profile;
  std::vector<ArmorBindingPart> parts;
  std::vector<std::string> hide;
};
void Fields(auto& json, ArmorBinding& binding) {
  json("item_id", binding.itemId);
  json("slot", binding.slot);
  json("profile", binding.profile);
  json("parts", binding.parts);
  json("hide", binding.hide);
}

struct ArmorAppearanceRules {
  static constexpr std::array Slots{15, 16, 10, 11, 9, 12, 6, 13};
  static constexpr std::size_t MaxParts = 8, MaxHide = 5, JobLength = 30, MaxMeshLength = 256;
  static constexpr std::string_view JobPrefix = "armor-";

  static bool Slot(int slot);
  static bool Profile(std::string_view profile);
  static bool BodyPart(std::string_view letter) { return IsOneOf(letter, "ulgb"); }
  static bool Part(std::string_view letter) { return IsOneOf(letter, "ulgbtckae"); }
  static bool Hide(std::string_view letter) { return IsOneOf(letter, "ulgbh"); }

  // "armor-" and 24 lower-case hexadecimal digits.
  static bool Job(std::string_view job);
  // True for at least two segments between dots, none of them empty.
  static bool MeshSegments(std::string_view mesh);
  static bool MeshLetters(std::string_view mesh);
  // True when an earlier part of the binding has the letter of `part`, but another job or mesh.
  static bool Conflicts(const ArmorBinding& binding, const ArmorBindingPart& part);
  // True when the list has only hide letters, each at most once.
  static bool HideMask(const std::vector<std::string>& hide);

 private:
  static bool IsOneOf(std::string_view letter, std::string_view letters) {
    return letter.size() == 1 && letters.find(letter) != letters.npos;
  }
};

}  // namespace orvessa
