/*
 * Checks the layout of a ring of buttons that is kept as text in the preferences under a
 * character's id. Most tests change one layout and load another from the same key, so they cover
 * both the writing and the reading, with its limits, profiles and owner's name.
 */
#include <gmock/gmock.h>

#include "inventory/ring/combat_ring_layout.h"
#include "runtime/preferences.h"

namespace orvessa {
namespace {

using enum CombatRingKind;
constexpr std::string_view Key = "mobile.combat-ring.7";

CombatRingLayout Arin() { return CombatRingLayout::Load(7, "Arin"); }

TEST(RingLayout, IsStoredRoundedAndReadBack) {
  CombatRingLayout layout = Arin();
  layout.Set(0, {Skill, 1177});
  layout.Set(1, {Action, 0});
  layout.SetPresence(0, CombatRingPresence::Removed);
  layout.SetPresence(1, CombatRingPresence::Added);
  const std::int64_t assignments = layout.AssignmentRevision();
  layout.SetScale(1, 0.845f);
  layout.SetOffset(1, {2.5f, -600.4f});
  layout.SetScale(2, 5);
  layout.SetOffset(2, {NAN, 1});
  EXPECT_EQ(layout.AssignmentRevision(), assignments);
  // A slot is written as kind, id, presence, scale, x and y. Rounding makes 2.5 into 2 and -600.4
  // into -600, scale 5 is cut to 1.6, and an offset with NAN becomes 0:0.
  EXPECT_THAT(Prefs().GetText(Key),
              testing::StartsWith("2|Arin|1:1177:0:1:0:0,3:0:1:0.84:2:-600,0:0:0:1.6:0:0,0:0:0:1:0:0,"));
  EXPECT_EQ(Arin().Serialize(), layout.Serialize());
}

TEST(RingLayout, TakesWhatItCanOfADamagedText) {
  // Missing fields take defaults, and an unknown version empties everything. In the last case 1e9
  // is cut to 600, while the unreadable y discards the x of 5 as well.
  const std::pair<const char*, const char*> cases[] = {
      {"1|Arin|1:5:2:1:0:0,2:9", "1:5:0:1:0:0,2:9:0:1:0:0,"},
      {"3|Arin|1:5:0:1:0:0", "0:0:0:1:0:0,0:0:0:1:0:0,"},
      {"2|Arin|,3:abc:1:1.2:4:4", "0:0:0:1:0:0,0:0:0:1:0:0,"},
      {"2|Arin|1:0:0:9:1e9:-3,7:5:2:x:5:y", "0:0:0:1.6:600:-3,0:0:2:1:0:0,"},
  };
  for (const auto& [stored, read] : cases) {
    Prefs().Set(Key, stored);
    EXPECT_THAT(Arin().Serialize(), testing::StartsWith(std::string("2|Arin|") + read)) << stored;
  }
}

TEST(RingLayout, ProfilesKeepTheirButtonsAcrossARestart) {
  CombatRingLayout layout = Arin();
  layout.Set(1, {Item, 57});
  EXPECT_FALSE(Prefs().Has("mobile.combat-ring.7.profiles"));
  // The control character and the space in front are dropped, and the name is cut to ten
  // characters.
  EXPECT_EQ(layout.AddProfile(" \x1eВторой набор кнопок", /*copy=*/true), 1);
  layout.Set(2, {Macro, 4});
  EXPECT_EQ(layout.AddProfile("", /*copy=*/false), 2);
  EXPECT_TRUE(layout.Item(1).Empty());

  layout = Arin();
  layout.SwitchProfile(0);
  // The macro was set after the copy was made, so the first profile does not have it.
  EXPECT_TRUE(layout.Item(2).Empty());
  layout.DeleteProfile(0);
  layout = Arin();
  EXPECT_EQ(layout.ProfileName(layout.ActiveProfile()), "Второй наб");
  EXPECT_EQ(layout.Item(1), CombatRingSlot(Item, 57));
  EXPECT_EQ(layout.Item(2), CombatRingSlot(Macro, 4));
  // An empty name became the number 3, and it stays so after the profile moves to index 1.
  EXPECT_EQ(layout.ProfileName(1), "3");
  while (layout.CanAddProfile()) layout.AddProfile("", /*copy=*/false);
  EXPECT_EQ(layout.AddProfile("", /*copy=*/false), -1);
  EXPECT_EQ(layout.ProfileCount(), 6);
}

TEST(RingLayout, TwoCharactersWithOneIdKeepTheirOwn) {
  Arin().Set(1, {Skill, 5});
  // The id is the same, so the name decides: the second owner gets a key with his name, without
  // the colon.
  CombatRingLayout other = CombatRingLayout::Load(7, "Be:rin");
  other.Set(1, {Skill, 6});
  other.RenameProfile(0, "PvP");
  EXPECT_EQ(Arin().Item(1).id, 5);
  EXPECT_EQ(Arin().ProfileName(0), "1");
  EXPECT_EQ(CombatRingLayout::Load(7, "Be:rin").Item(1).id, 6);
  EXPECT_TRUE(Prefs().Has("mobile.combat-ring.7@Berin.profiles"));
}

TEST(RingLayout, ANewCharacterGetsTheStarterOnceHisSkillsAreKnown) {
  CombatRingLayout::MarkCreated("ARIN");
  CombatRingLayout layout = Arin();
  // While the skills are unknown nothing is placed and the mark stays, so the next call can still
  // use it.
  layout.ApplyStarter(/*skillsKnown=*/false, /*hasStarterSkill=*/false);
  layout.ApplyStarter(/*skillsKnown=*/true, /*hasStarterSkill=*/true);
  EXPECT_EQ(layout.Item(0), CombatRingSlot(Skill, 1177));
  EXPECT_FALSE(CombatRingLayout::Load(8, "Arin").StarterPending());
}

}  // namespace
}  // namespace orvessa
