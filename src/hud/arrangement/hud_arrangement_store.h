#pragma once

#include <optional>
#include <vector>

#include "hud/arrangement/hud_placement.h"

namespace orvessa {

// The arrangements that the player has saved, and which of them applies to which character. Every change is stored at
// once.
class HudArrangementStore {
 public:
  static constexpr int MaxProfiles = 20, MaxNameLength = 24, ProfileVersion = 1;
  static constexpr std::string_view Key = "mobile.hud.arrangement.v1";

  struct Offset {
    std::string key;
    float x = 0, y = 0, s = 0, w = 0, h = 0, a = 0;  // a factor of 0 reads as 1
    bool hidden = false;
  };
  struct Profile {
    std::string name;
    int v = 0;  // version; before 1, the sizes included the skin's own factors
    std::vector<Offset> offsets;
  };
  struct Binding {
    int character = 0;
    std::string profile;  // empty: no profile, even if one is set for all characters
  };
  struct Data {
    std::vector<Profile> profiles;
    std::string all;
    std::vector<Binding> characters;
  };

  // Returns an empty store when the stored text cannot be read.
  static HudArrangementStore Load();
  static std::string CleanName(std::string_view name);
  // Returns no placements for null.
  static HudPlacements Placements(const Profile* profile, const HudLayout& layout);

  std::int64_t Revision() const { return revision; }
  const std::vector<Profile>& Profiles() const { return data.profiles; }
  const std::string& AllCharacters() const { return data.all; }
  const Profile* Find(std::string_view name) const;
  std::optional<std::string> BoundTo(int character) const;
  const Profile* Active(int character) const { return Find(BoundTo(character).value_or(data.all)); }
  // Returns whether the profile is also for others than this character.
  bool ServesOthers(int character, std::string_view name) const;

  // Returns false for an empty name, and for a new one when there is no room.
  bool Save(std::string_view name, const HudPlacements& placements);
  void Delete(std::string name);
  void UseForAll(std::string name);
  // Without a name the character uses the profile for all characters again.
  void UseForCharacter(int character, std::optional<std::string> name);

 private:
  void Read();
  void ReadAgain();
  void Commit();

  Data data;
  std::int64_t revision = 0;
};

}  // namespace orvessa
