#pragma once

#include <array>
#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

#include "ui/base.h"

namespace orvessa {

enum class CombatRingKind : std::uint8_t { None, Skill, Item, Action, Macro };
enum class CombatRingPresence : std::uint8_t { Skin, Added, Removed };  // Skin: as the HUD's layout has it

struct CombatRingSlot {
  CombatRingSlot() = default;
  // Only an action may have the id 0.
  CombatRingSlot(CombatRingKind wanted, std::int32_t wantedId)
      : kind(wantedId > 0 || wanted == CombatRingKind::Action ? wanted : CombatRingKind::None),
        id(kind == CombatRingKind::None ? 0 : wantedId) {}

  bool Empty() const { return kind == CombatRingKind::None; }
  bool operator==(const CombatRingSlot&) const = default;

  CombatRingKind kind = CombatRingKind::None;
  std::int32_t id = 0;  // for an item: the item id, not the object id
};

// The contents of one character's attack button and the eight buttons around it, in up to six named profiles. Every
// change is stored in the preferences. An index outside the ring or the profiles has no effect. Main thread.
class CombatRingLayout {
 public:
  static constexpr int Count = 9, Primary = 0;
  static constexpr float MinimumScale = 0.6f, MaximumScale = 1.6f, MaximumOffset = 600;
  static constexpr std::int32_t StarterSkillId = 1177;
  static constexpr int MaxProfiles = 6, MaxProfileName = 10;

  static CombatRingLayout Load(std::int32_t ownerId, std::string_view name);
  // Call for a character that has just been created: its first ring gets the starter skill.
  static void MarkCreated(std::string_view name);
  static std::string StarterKey(std::string_view name);
  void ApplyStarter(bool skillsKnown, bool hasStarterSkill);
  bool StarterPending() const { return starterPending; }

  bool BelongsTo(std::int32_t id, std::string_view name) const { return id == ownerId && name == givenName; }
  std::int64_t Revision() const { return revision; }
  // Does not change with sizes and offsets.
  std::int64_t AssignmentRevision() const { return assignmentRevision; }

  // Throws RangeError outside the ring.
  CombatRingSlot Item(int index) const;
  CombatRingPresence Presence(int index) const {
    return Has(index) ? buttons[index].presence : CombatRingPresence::Removed;
  }
  float Scale(int index) const { return Has(index) ? buttons[index].scale : 1; }
  Vec2 Offset(int index) const { return Has(index) ? buttons[index].offset : Vec2(0); }
  bool Customized(int index) const;

  void Set(int index, CombatRingSlot slot);
  void SetPresence(int index, CombatRingPresence presence);
  // These three are called very often during a drag, and so do not write the file.
  void SetScale(int index, float value);
  void SetOffset(int index, Vec2 offset);
  void ResetGeometry(int index);

  int ProfileCount() const { return int(profiles.size()); }
  std::string ProfileName(int index) const { return HasProfile(index) ? profiles[index].name : ""; }
  int ActiveProfile() const { return activeProfile; }
  bool CanAddProfile() const { return ProfileCount() < MaxProfiles; }
  void SwitchProfile(int index);
  // The new profile becomes the active one. Returns its index, or -1 if there is no room.
  int AddProfile(std::string_view name, bool copy);
  void RenameProfile(int index, std::string_view name);
  void DeleteProfile(int index);

  std::string Serialize() const;

 private:
  struct Button {
    CombatRingSlot slot;
    CombatRingPresence presence = CombatRingPresence::Skin;
    float scale = 1;
    Vec2 offset{0, 0};
  };
  struct Profile {
    std::string name, row;  // empty for the active profile, whose buttons are stored under the main key
  };

  CombatRingLayout(std::int32_t ownerId, std::string_view name);
  static bool Has(int index) { return index >= 0 && index < Count; }
  bool HasProfile(int index) const { return index >= 0 && index < ProfileCount(); }
  std::string ProfilesKey() const { return key + ".profiles"; }
  bool KeyHoldsAnotherName() const;
  void Parse(std::string_view text);
  void ParseRecord(int index, std::string_view record);
  void LoadProfiles();
  void StoreProfiles() const;
  void Store();
  void Commit();

  std::int32_t ownerId;
  std::string givenName, ownerName, key;
  std::array<Button, Count> buttons{};
  std::vector<Profile> profiles;
  int activeProfile = 0;
  std::int64_t revision = 0, assignmentRevision = 0;
  bool starterPending = false;
};

}  // namespace orvessa
