/*
 * Checks how the learning window gathers prices, sends a purchase and leaves its waiting state. A
 * list of offers opens the window, 73 asks for the price of one offer and 7c learns it. Prices
 * that have arrived stay in the store between visits, while a purchase blocks its button until an
 * answer for the same skill, or a timeout, releases it. Several tests silence one kind of request
 * to hold the window in such a wait.
 */
#include "sample_game/items.h"
#include "services/skill_learning/skill_learning_window.h"
#include "support/client/window_rig.h"

namespace orvessa {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;
using testing::SizeIs;

// The window for learning skills. It offers level 5 of the strike (7001), which costs 750 SP and a book.
struct SkillLearningWindow : testing::Test {
  SkillLearningWindow() {
    rig.Command(Concat("give ", int(sample::item::Spellbook), " 3"));
    rig.Visit("learn_skills");
    rig.Until([&] { return rig.Enabled("#npc-skill-learn-7001-5"); });  // its price has arrived
  }
  // Looks the window up at each call, so the tests read the state the window has now.
  const SkillAcquisitionStore& store() { return rig.windows.Get<SkillAcquisitionWindow>().store; }
  WindowRig rig;
};

TEST_F(SkillLearningWindow, ASkillIsLearnedWithOneTap) {
  // The prices arrive one by one, and are not requested again.
  rig.Until([&] {
    return std::ranges::all_of(store().Offers(), [&](const SkillOffer& offer) {
      return store().KnownRequirements(offer.skillId, offer.level) != nullptr;
    });
  });
  // Nothing has read the record before this, so it holds the requests since the first visit:
  // exactly one for each offer.
  EXPECT_THAT(rig.Sent("73"), SizeIs(store().Offers().size()));
  rig.Visit("learn_skills");
  EXPECT_THAT(rig.Sent("73"), IsEmpty());
  EXPECT_EQ(rig.AllocationsWhileStill(), 0);
  rig.Tap("#npc-skill-learn-7001-5");
  // The price is asked for once more right before the purchase. Both packets carry 591b0000, which
  // is 7001, then level 5, then type 0.
  EXPECT_THAT(rig.Sent(), ElementsAre("73591b00000500000000000000", "7c591b00000500000000000000"));
  EXPECT_EQ(rig.client.stores.inventorySkills.FindSkill(7001)->level, 5);
  EXPECT_FALSE(rig.Sees("#npc-skill-row-7001-5"));
  EXPECT_TRUE(rig.Enabled("#npc-skill-learn-7002-5"));
  rig.Command("sp 10");
  EXPECT_FALSE(rig.Enabled("#npc-skill-learn-7002-5"));
}

TEST(SkillLearning, WaitsForThePriceButNotForever) {
  WindowRig rig;
  rig.Mute("73");
  rig.Visit("learn_skills");
  EXPECT_FALSE(rig.Enabled("#npc-skill-learn-7001-5"));
  const auto& offers = rig.windows.Get<SkillAcquisitionWindow>().store.Offers();
  // Prices are fetched in turn, so with every answer missing each offer can use up its full share
  // of time. The extra second takes the clock past the last one.
  rig.Advance(SkillAcquisitionWindow::PrefetchSeconds * offers.size() + 1);
  EXPECT_TRUE(rig.Enabled("#npc-skill-learn-7001-5"));
}

TEST_F(SkillLearningWindow, AClanLearnsFromTheHerald) {
  rig.Tap("#window-close");
  rig.Command("give 57 5000");
  rig.Command("clan 2");
  // The window opens only for a list that was announced, so this has to come before the visit.
  rig.windows.Get<SkillAcquisitionWindow>().ExpectList(AcquireType::Clan);
  rig.Visit("learn_clan_skills");
  ASSERT_THAT(store().Offers(), SizeIs(3));
  EXPECT_EQ(store().Offers().front().acquireType, AcquireType::Clan);
  EXPECT_TRUE(rig.Sees("Стоимость уточняется"));
  rig.Sent();
  rig.Tap("#npc-skill-learn-19531-1");
  // 4b4c0000 is 19531, followed by level 1 and type 2, where ordinary skills have 0.
  EXPECT_THAT(rig.Sent(), ElementsAre("734b4c00000100000002000000"));
  EXPECT_TRUE(rig.Sees(" репутации клана")) << "the first press only asks for the price";
  rig.Advance(1);
  rig.Tap("#npc-skill-learn-19531-1");
  EXPECT_THAT(rig.Sent("7c"), ElementsAre("7c4b4c00000100000002000000"));
  EXPECT_TRUE(rig.Sees("#npc-skill-row-19531-2") && rig.Sees("Сервер обновил список навыков клана."));
}

TEST_F(SkillLearningWindow, SilenceAndRefusalsEndTheWait) {
  rig.Mute("7c");
  const std::pair<std::function<void()>, const char*> endings[] = {
      {[&] { rig.Advance(8.1); }, "Сервер пока не подтвердил действие. Запросите"},
      {[&] { rig.Receive("fe 4303 591b0000 05000000 01 00000000"); }, "Сервер отклонил изучение навыка."}};
  // Both rounds share one window. The second can start only because the first ending has enabled
  // the button again.
  for (const auto& [end, text] : endings) {
    rig.Tap("#npc-skill-learn-7001-5");
    EXPECT_THAT(rig.Sent("7c"), SizeIs(1));
    EXPECT_FALSE(rig.Enabled("#npc-skill-learn-7001-5"));
    rig.Receive("fe 4303 5a1b0000 05000000 00 00000000");  // the answer for another skill
    EXPECT_FALSE(rig.Enabled("#npc-skill-learn-7001-5"));
    end();
    EXPECT_TRUE(rig.Sees(text) && rig.Enabled("#npc-skill-learn-7001-5")) << text;
  }
}

TEST_F(SkillLearningWindow, OnceLeftItComesBackOnlyWhenItIsAskedFor) {
  // A list with a single entry: 591b0000 is skill 7001, offered at level 5.
  const std::string list = "fe fb00 0000 0100 591b0000 0500 0500 14 0a00000000000000 00";
  rig.Open(GameWindowKind::Map);
  rig.Receive(list);
  EXPECT_EQ(rig.windows.Window(), GameWindowKind::Map);
  rig.windows.Get<SkillAcquisitionWindow>().ExpectList(AcquireType::Skills);
  rig.Receive(list);
  EXPECT_EQ(rig.windows.Window(), GameWindowKind::SkillAcquisition);
  // This packet carries no list. It empties the open window and explains why.
  rig.Receive("94");
  EXPECT_TRUE(rig.Sees("Нет доступных навыков") && rig.Sees("Сервер сообщил: доступных навыков нет."));
}

}  // namespace
}  // namespace orvessa
