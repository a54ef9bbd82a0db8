#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

namespace orvessa {

struct CharacterSlot;
struct WorldEntity;

// Hair and face of a character, and the models that draw them.
// A body profile names a body model; it begins with "m" for a male and "f" for a female one.
struct CharacterLook {
  static constexpr int Colours = 4, Faces = 3;
  using PartModels = std::vector<std::pair<std::string, std::string>>;  // part key and model id

  std::int32_t hairStyle = 0, hairColor = 0;
  std::int32_t face = 0;  // 0 is the body's own

  // Both return the default look for null.
  static CharacterLook Of(const CharacterSlot* slot);
  static CharacterLook Of(const WorldEntity* actor);

  static int Styles(std::int32_t sex) { return sex == 1 ? 7 : 5; }
  static bool Known(std::string_view profile) { return profile.starts_with('m') || profile.starts_with('f'); }

  bool DefaultHair() const { return hairStyle == 0 && hairColor == 0; }
  void HairModels(std::string_view profile, PartModels& into) const;
  std::optional<std::string> FaceModel(std::string_view profile) const;

  std::string ToString() const;
  std::int32_t GetHashCode() const { return static_cast<std::int32_t>(hairStyle * 100u + hairColor * 10u + face); }
  bool operator==(const CharacterLook&) const = default;
};

}  // namespace orvessa
