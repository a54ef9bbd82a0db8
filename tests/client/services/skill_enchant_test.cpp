/*
 * Plays enchanting attempts through the client's window and checks the text parser for effect
 * lines on its own. The window tests begin with route 1001 of skill 7001 already chosen; from
 * there start and then confirm lead to one d00f request. Reading the sent packets also empties
 * their record, so each count covers only what was sent since the last reading.
 */
#include "sample_game/items.h"
#include "services/skill_enchant/skill_enchant_window.h"
#include "support/client/window_rig.h"

namespace orvessa {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;
using testing::SizeIs;

struct SkillEnchanting : testing::Test {
  SkillEnchanting() {
    rig.Command(Concat("give ", sample::item::Spellbook, " 20"));
    rig.Visit("enchant_skills");
    rig.Tap("#skill-enchant-skill-7001");
    rig.Tap("#skill-enchant-route-7001-1001");
  }
  // Gives 0 after a failed attempt. The skill has to be in the store, because the search result is
  // used without a check.
  int Step() const { return rig.client.stores.inventorySkills.FindSkill(7001)->subLevel; }

  WindowRig rig;
};

TEST_F(SkillEnchanting, RaisesTheSkillAndLosesItAgain) {
  // Fixes both outcomes in order: the first attempt reaches step 1001, the second drops the skill
  // to 0.
  rig.Command("luck good bad");
  rig.Tap("#skill-enchant-start");
  rig.Sent();
  rig.Tap("#skill-enchant-confirm");
  EXPECT_EQ(Step(), 1001);
  EXPECT_TRUE(rig.Sees("Сервер подтвердил успешное улучшение."));
  EXPECT_TRUE(rig.Sees("#skill-enchant-route-7001-1002") && rig.Enabled("#skill-enchant-start"));
  EXPECT_EQ(rig.AllocationsWhileStill(), 0);
  rig.Tap("#skill-enchant-start");
  rig.Tap("#skill-enchant-confirm");
  EXPECT_EQ(Step(), 0);
  EXPECT_TRUE(rig.Sees("Попытка улучшения завершилась неудачей."));
  EXPECT_THAT(rig.Sent("d00f"), SizeIs(2));
}

TEST_F(SkillEnchanting, AnAttemptWithoutAnAnswerIsNotRepeated) {
  // Only the answer is held back; the request itself still goes out and is counted.
  rig.Mute("d00f");
  rig.Tap("#skill-enchant-start");
  rig.Tap("#skill-enchant-confirm");
  EXPECT_THAT(rig.Sent("d00f"), SizeIs(1));
  rig.Advance(8.2);
  EXPECT_TRUE(rig.Sees("Сервер пока не подтвердил действие") && !rig.Sees("#skill-enchant-start"));
  EXPECT_THAT(rig.Sent("d00f"), IsEmpty());
  rig.Tap("#skill-enchant-refresh");
  EXPECT_TRUE(rig.Enabled("#skill-enchant-start"));
}

// Otherwise the player could not open the window again for the rest of the wait.
TEST_F(SkillEnchanting, AnAnswerToTheClosedWindowEndsItsWait) {
  rig.Tap("#skill-enchant-back");
  rig.Mute("d00e");
  rig.Tap("#skill-enchant-skill-7001");
  rig.Tap("#window-close");
  // Low byte first, 591b0000 is skill 7001 and e903 is step 1001, so this answers the request made
  // just before closing.
  rig.Receive("fe 2a00 591b0000 0300 0000 01000000 00000000 01000000 0300 e903");
  EXPECT_FALSE(rig.windows.IsOpen());
  rig.Sent();
  const KnownSkill skill = *rig.client.stores.inventorySkills.FindSkill(7001);
  rig.windows.Get<SkillEnchantWindow>().OpenSkillEnchantment(skill).Detach();
  EXPECT_THAT(rig.Sent("d00e"), SizeIs(1));
}

TEST(EnchantEffectLines, AreKeysWithTheirValues) {
  using Lines = std::vector<EffectLine>;
  // Semicolons, line breaks and some full stops separate lines. In the last case the title "+3
  // Сила" makes the bare name redundant, text without a value is dropped, and of the two values
  // for one key the first, 1, stays.
  const struct {
    const char *description, *title;
    Lines lines;
  } cases[] = {{"Сила: +5%; Расход MP: −2%.", "", {{"Сила", "+5%"}, {"Расход MP", "−2%"}}},
               {"Удар сильнее. Цель немеет", "", {{"Удар сильнее", ""}, {"Цель немеет", ""}}},
               {"Ждёт 5 с. Потом бьёт", "", {{"Ждёт 5 с. Потом бьёт", ""}}},
               {"Эффект: Сила\nСила\nпросто так\nСила: 1\nСила: 2", "+3 Сила", {{"Сила", "1"}}}};
  for (const auto& one : cases) EXPECT_EQ(EnchantEffectLines(one.description, one.title), one.lines) << one.description;
}

}  // namespace
}  // namespace orvessa
