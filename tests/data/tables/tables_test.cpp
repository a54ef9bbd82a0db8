/*
 * Checks the rule tables of the game: how rows are cut from flat lists of numbers, which defaults
 * apply, and what is left of a damaged table. Most tests put a small table in place, ask its
 * catalog and then put a damaged variant. The catalogs differ in how they fail: some throw, some
 * become empty in silence, some log a warning, and one allows everything, so each outcome is
 * checked by itself. The last test reads the tables of the sample game and expects no log line at
 * all.
 */
#include <gmock/gmock.h>

#include <climits>

#include "data/tables/action_catalog.h"
#include "data/tables/augment_catalog.h"
#include "data/tables/augment_options.h"
#include "data/tables/item_tables.h"
#include "data/tables/pose_tables.h"
#include "data/tables/quest_catalog.h"
#include "data/tables/raid_catalog.h"
#include "data/tables/recipe_definitions.h"
#include "data/tables/sidebar_definitions.h"
#include "data/tables/skill_tables.h"
#include "data/tables/teleport_catalog.h"
#include "runtime/text.h"
#include "sample_game/cast.h"
#include "sample_game/items.h"
#include "sample_game/skills.h"
#include "support/content/refusals.h"
#include "support/data/own_tables.h"
#include "support/hex.h"
#include "support/log_lines.h"

namespace orvessa {
namespace {

using testing::ElementsAre;

// A table can be put again within one test and the next question sees the new content, although
// the catalogs otherwise keep what they have read.
class Tables : public testing::Test, protected support::OwnTables {};

TEST_F(Tables, ItemRulesAreRangesAndAQuestItemIsOnlyDestroyed) {
  Put("MobileItemRules", "{");
  EXPECT_THROW(MobileItemRules::For(1, 0), FormatError);
  // The numbers are pairs of first and last id, both included: 5-7 and 10-10. The single 20 at the
  // end has no partner and is dropped, so item 20 may be dropped by the player.
  Put("MobileItemRules", R"({"no_drop":[5,7,10,10,20],"no_destroy":[7,7]})");
  std::vector<int> kept;
  for (int id = 1; id < 30; ++id)
    if (!MobileItemRules::For(id, 0).drop) kept.push_back(id);
  EXPECT_THAT(kept, ElementsAre(5, 6, 7, 10));
  // With 3 as the second argument only the middle part of the rule stays true, although no range
  // contains item 1. Item 7 lies in both lists and keeps only the last part.
  EXPECT_EQ(MobileItemRules::For(1, 3), (MobileItemRules::Rule{false, true, false}));
  EXPECT_EQ(MobileItemRules::For(7, 0), (MobileItemRules::Rule{false, false, true}));
}

TEST_F(Tables, CrystalsGrowWithEnchantingAndScrollsServeTheirFamilies) {
  // The last cell of a row selects how the yield grows. Item 1 starts at 100, gains 432 over the
  // first three levels and 288 with the fourth, giving 532 and 820. Item 2 gains 114 by level 4
  // and item 3 nothing. An enchantment of -1 counts as none.
  Put("Mobile/Items/crystallize", R"({"items":[1,4,100,0, 2,4,100,1, 3,4,100,2, 4,12,1,0, 5,1,0,0]})");
  const auto crystals = [](int id, int enchant) {
    return CrystallizeCatalog::CrystalsPerItem(*CrystallizeCatalog::Find(id), enchant);
  };
  EXPECT_THAT((std::vector{crystals(1, -1), crystals(1, 3), crystals(1, 4), crystals(2, 4), crystals(3, 4)}),
              ElementsAre(100, 532, 820, 214, 100));
  // Rows are left out when the second cell is 12 or the count is 0, so a caller has to test the
  // result of Find.
  EXPECT_FALSE(CrystallizeCatalog::Find(4) || CrystallizeCatalog::Find(5));

  // An item row ends with its own limit, where -1 means none; a scroll row ends with the limit of
  // the scroll, where 0 means none.
  Put("Mobile/Items/enchant-targets",
      R"({"items":[1,7,1,-1, 2,5,1,6, 3,11,1,-1, 4,2,0,-1],"scrolls":[50,5,1,0,0, 80,8,1,0,9, 90,0,0,1,0]})");
  // Limits are exclusive: scroll 80 works at 8 but not at 9, and item 2 takes an unlisted scroll
  // at 5 but not at 6. A scroll serves a family of grades, so 50 with grade 5 fits item 1 with
  // grade 7. An unlisted item is refused.
  const struct {
    int scroll, item, enchant;
    bool accepted;
  } cases[] = {{50, 1, 20, true}, {80, 2, 0, false}, {50, 3, 0, false}, {80, 3, 8, true},  {80, 3, 9, false},
               {99, 2, 5, true},  {99, 2, 6, false}, {90, 4, 0, true},  {90, 1, 0, false}, {50, 9, 0, false}};
  for (const auto& [scroll, item, enchant, accepted] : cases)
    EXPECT_EQ(EnchantTargetCatalog::Accepts(scroll, item, enchant), accepted) << scroll << " on " << item;
}

TEST_F(Tables, SuppliesAndCostsKnowTheirDefaults) {
  Put("MobileAutoSupplies",
      R"({"entries":[{"id":9,"grade":2,"weapon":true},{"id":1,"grade":2},{"id":2,"grade":2,"shot":0},{"id":3,"grade":1,"shot":0}]})");
  const MobileAutoSupplyCatalog supplies;
  // Only supply 2 has both the grade of the weapon and group 0. Supply 1 names no group, which is
  // not the same as 0, supply 3 has another grade, and 4 is not listed, so Matches must cope with
  // what Get gives for it.
  for (const int shot : {1, 2, 3, 4})
    EXPECT_EQ(supplies.Matches(supplies.Get(shot), supplies.Get(9), 0), shot == 2) << shot;
  Put("MobileAutoSupplies", R"({"entries":[{"id":1},{"id":1}]})");
  // The constructor reads the table, and a repeated id refuses all of it instead of letting one
  // entry win.
  EXPECT_THROW(MobileAutoSupplyCatalog(), DataError);

  // The entry for level 0 serves each level that has no other. Level 2 gets it too, because an
  // entry with item 0 is ignored; 7 to 8 is one range with both ends included.
  Put("Mobile/SkillItems/catalog", R"({"schema":1,"skills":[{"id":4,"levels":[{"level":2,"item":0,"count":1},
      {"level":5,"item":7,"count":1},{"level":7,"to":8,"item":7,"count":2},{"level":0,"item":8,"count":3}]}]})");
  for (const auto& [level, count] : {std::pair{2, 3}, {5, 1}, {6, 3}, {8, 2}, {9, 3}})
    EXPECT_EQ(SkillItemCatalog::Find(4, level)->count, count) << level;
}

TEST_F(Tables, ASkillListThatIsBrokenIsEmpty) {
  Put("Mobile/AutoUse/outside-use", R"({"skills":[30,10],"kinds":[4,1]})");
  // The two lists run side by side, so skill 30 has the first kind.
  EXPECT_EQ(AutoUseOutsideFarmCatalog::Kind(30), 4);
  Put("Mobile/AutoUse/outside-use", R"({"skills":[30,10],"kinds":[4]})");
  Put("Mobile/AutoUse/catalog", R"({"skills":[],"actions":[2]})");
  Put("Mobile/Effects/debuff-skills", R"({"skills":[1,"2"]})");
  // Four numbers do not fill whole rows, so not even the first skill is kept.
  Put("Mobile/Items/ground-skills", R"({"skills":[1,2,3,4]})");
  Put("Mobile/Actions/summon-actions", "[");
  // Stands before the questions because the tables are read, and complain, only when asked. Just
  // two of the five broken tables log anything.
  const support::LogLines log;
  EXPECT_EQ(AutoUseOutsideFarmCatalog::Kind(30), 0);
  EXPECT_FALSE(AutoUseCatalog::Loaded() || AutoUseCatalog::ActionAllowed(2) || DebuffSkillCatalog::IsDebuff(1));
  EXPECT_FALSE(GroundSkillCatalog::Contains(1) || GroundSkillCatalog::Contains(4));
  // Unlike the others, an unreadable table of summon actions allows the action, so that damage to
  // it does not block the player.
  EXPECT_TRUE(SummonActionCatalog::Allowed(1003, 0));
  EXPECT_THAT(log.All(),
              ElementsAre("Ground skill list is malformed", testing::StartsWith("OVSummon actions table unreadable")));
}

TEST_F(Tables, AnOptionIdNamesItsBlockLevelAndStats) {
  using D = AugmentDescriptionData;
  D data{1, {}, {{14561, 3, 1, 0, "blue"}}, {"Текст"}};
  // Values differ between solo and combined, and each stat is named after its block and place, so
  // a wrong step in the arithmetic shows in the result.
  for (int block = 0; block < 4; ++block) {
    data.blocks.push_back({block, {}});
    for (int stat = 0; stat < 13; ++stat)
      data.blocks.back().stats.push_back({Concat(block, ":", stat), {1, 2}, {10, 20, 30}});
  }
  // Option ids count from 1. One level takes 91 of them: 13 single stats, then the 78 pairs. So 14
  // is the pair 0 and 1, 26 the pair 1 and 2, and 92 the first stat at the next level. A block
  // takes 40 levels, 3640 ids, so 3641 opens block 1 and 14560 is the last pair of block 3. Ids
  // outside these ranges, up to INT_MAX, give an empty list.
  const std::pair<int, std::vector<AugmentStatDescription>> cases[] = {{1, {{"0:0", 1}}},
                                                                       {14, {{"0:0", 10}, {"0:1", 10}}},
                                                                       {26, {{"0:1", 10}, {"0:2", 10}}},
                                                                       {92, {{"0:0", 2}}},
                                                                       {3641, {{"1:0", 1}}},
                                                                       {14560, {{"3:11", 30}, {"3:12", 30}}},
                                                                       {16342, {{"CON", 1}}},
                                                                       {0, {}},
                                                                       {14561, {}},
                                                                       {16345, {}},
                                                                       {INT_MAX, {}}};
  for (const auto& [id, stats] : cases) EXPECT_EQ(AugmentOptionDescription(data).Stats(id), stats) << id;
  // The fourth cell of a skill is an index into texts, so 1 points past the only text.
  support::ExpectRefusals<D>(data, [](const D& source) { AugmentOptionDescription{source}; },
                             {{[](D& d) { d.blocks.pop_back(); }, "Invalid augmentation description catalog"},
                              {[](D& d) { d.texts[0].assign(4097, 'a'); }, "Invalid augmentation description text"},
                              {[](D& d) { d.blocks[2].stats.pop_back(); }, "Invalid augmentation stat block"},
                              {[](D& d) { d.blocks[1].stats[3].solo.clear(); }, "Invalid augmentation stat table"},
                              {[](D& d) { d.blocks[3].stats[0].combined[2] = NAN; }, "Invalid augmentation stat value"},
                              {[](D& d) { d.skills[0].description = 1; }, "Invalid augmentation skill reference"}});

  // The second cell of an item leads to the fee row that begins with the same number. Item 1 has 2
  // and finds it; no row begins with 3, so item 2 has no fee.
  Put("Mobile/Augmentation/targets", R"({"schema":1,"items":[1,2,7,50, 2,3,-1,50],"fees":[2,1459,20,900]})");
  EXPECT_EQ(AugmentCatalog::FindTarget(1)->kind, AugmentCatalog::Kind::Jewel);
  EXPECT_EQ(AugmentCatalog::FindFeeFor(1)->ostra, 900);
  EXPECT_FALSE(AugmentCatalog::FindFeeFor(2));
}

TEST_F(Tables, OneBrokenRecipeLeavesNone) {
  // Asked before a table is put: a missing catalog is reported differently from a damaged one.
  EXPECT_EQ(MobileRecipeDefinitions::Shared().Error(), "Каталог рецептов недоступен.");
  // The list of materials is left open, so that each recipe can close it at once or add another
  // material first.
  const std::string rest =
      R"("recipe_item_id":9,"product_item_id":3,"level":1,"product_count":1,"materials":[{"item_id":4,"count":2})";
  const std::string good = R"({"schema_version":1,"source_bytes":1,"kind":"quorrel-base-recipe-definitions-v1",
      "source":"game/data/economy/recipes.xml","source_sha256":")" +
                           std::string(64, 'a') + R"(","recipes":[{"id":1,)" + rest +
                           R"(]},{"id":2,"base_success_rate":100,)" + rest + R"(,{"item_id":5,"count":7}]}]})";
  // The first row changes nothing. The others use a hash in capitals, a rate above 100, the same
  // material twice and a count one above the largest 32-bit number. The last three damage only
  // recipe 2, yet recipe 1 must go as well.
  const char* const cases[][3] = {{"{", "{", ""},
                                  {"aaaa", "AAAA", "Каталог рецептов повреждён."},
                                  {":100", ":101", "Неверное описание рецепта."},
                                  {":5,", ":4,", "Неверный состав рецепта."},
                                  {":7}", ":2147483648}", "Неверный состав рецепта."}};
  for (const auto& [what, with, error] : cases) {
    Put("MobileRecipes/catalog", Replace(good, what, with));
    const RecipeDefinition* first = MobileRecipeDefinitions::Shared().ForRecipeItem(9);
    EXPECT_EQ(MobileRecipeDefinitions::Shared().Error(), error);
    // Both recipes share recipe item 9, and the first one is found.
    EXPECT_EQ(first ? first->id : 0, *error ? 0 : 1) << with;
  }
}

TEST_F(Tables, QuestsRaidsAndTeleportsAreWholeOrAbsent) {
  const std::string quests =
      R"({"schema_version":1,"quests":[{"id":1,"title":"Письмо","stages":[{"condition":1},{"condition":2,"z":-999999}]}]})";
  const std::string teleports =
      R"({"schema_version":1,"free_level":40,"groups":[{"name":"Берег","entries":[{"id":1,"price":70,"name":"Мост"}]}]})";
  Put("MobileQuests/catalog", quests);
  Put("MobileTeleports/catalog", teleports);
  Put("MobileRaids/catalog",
      R"({"schema_version":1,"bosses":[{"id":5,"respawn":3600,"random":5400},{"id":0},{"id":5}]})");
  // Quest 1 of the table is asked for as 10001. An unknown quest shows its number without the
  // added 10000.
  EXPECT_EQ(QuestCatalog::Load()->Stage(10001, 2)->z, -999'999);
  EXPECT_EQ(QuestCatalog::Load()->Title(10255), "Квест #255");
  // Copied because Load returns a temporary; the reference to the entry below would otherwise
  // outlive its catalog.
  const TeleportCatalog destinations = *TeleportCatalog::Load();
  // Level 40 is still free. Level 0 pays the full price although it is below the limit.
  for (const auto& [level, price] : {std::pair{0, 70}, {40, 0}, {41, 70}})
    EXPECT_EQ(destinations.Price(destinations.Groups()[0].entries[0], level), price);
  // The boss with id 0 and the second one with id 5 are left out. The delay varies by 5400 around
  // 3600: the earliest would be -1800 and is held at 0, the latest is 9000.
  const RaidCatalog raids = *RaidCatalog::Load();
  EXPECT_THAT(raids.AllIds(), ElementsAre(5));
  EXPECT_EQ(std::pair(raids.Find(5)->EarliestRespawn(), raids.Find(5)->LatestRespawn()),
            (std::pair<std::int64_t, std::int64_t>(0, 9000)));

  // Each text to replace occurs in only one of the two tables, so exactly one catalog fails and
  // exactly one warning is logged. The first row gives two stages of a quest the same condition.
  const char* const cases[][3] = {{":2,", ":1,", "Quest descriptions: Quest catalog stage"},
                                  {"-999999", "-2147483648", "Quest descriptions: Quest catalog stage"},
                                  {"Письмо", " ", "Quest descriptions: Quest catalog identity"},
                                  {"70", "-1", "Teleport list: Teleport catalog entry"}};
  for (const auto& [what, with, warning] : cases) {
    Put("MobileQuests/catalog", Replace(quests, what, with));
    Put("MobileTeleports/catalog", Replace(teleports, what, with));
    const support::LogLines log;
    EXPECT_NE(QuestCatalog::Load().has_value(), TeleportCatalog::Load().has_value());
    EXPECT_THAT(log.All(), ElementsAre(warning));
  }
}

TEST_F(Tables, SidebarDefinitionsBelongToOneProtocol) {
  // Two products share id 7, which is allowed because a product is found by type and id together.
  const std::string good = R"({"schema":1,"protocol":520,"missions":[{"id":1},{"id":2}],"collections":[],"purges":[],
      "products":[{"id":7,"type":3},{"id":7,"type":4,"limits":[0,5]}],"craft":{"materials":[]}})";
  Put("MobileWindows/sidebar-definitions", good);
  EXPECT_TRUE(SidebarDefinitions::Current().Product(4, 7)->Limited());
  EXPECT_FALSE(SidebarDefinitions::Current().Product(3, 7)->Limited());
  // Definitions for another protocol are set aside without a warning, since they are not damaged.
  // A repeated mission id or a missing section is logged. In each case nothing is left, not even
  // mission 1.
  for (const auto& [what, with, errors] : {std::tuple{"520", "519", 0}, {":2}", ":1}", 1}, {"materials", "other", 1}}) {
    Put("MobileWindows/sidebar-definitions", Replace(good, what, with));
    const support::LogLines log;
    EXPECT_FALSE(SidebarDefinitions::Current().Available() || SidebarDefinitions::Current().Mission(1));
    EXPECT_EQ(log.Count("Sidebar definitions: "), errors) << with;
  }
}

TEST_F(Tables, WeaponsAreHeldByTheirRanges) {
  // Puts the same head before the given rows, so that the cases differ only in what follows it.
  const auto put = [&](const char* hex) {
    Put("WeaponPoses/handness", AsText(support::FromHex(Concat("4f565748 01000000 ", hex))), "bytes");
  };
  put("03000000  64000000 c7000000 0e000000  c8000000 2c010000 05000000  90010000 90010000 0a000000");
  // Ids 99 and 301 lie just outside the listed ranges and give -1, while 199 and 200 lie on either
  // side of a border between two of them.
  EXPECT_THAT((std::vector{WeaponPose::Handness(99), WeaponPose::Handness(199), WeaponPose::Handness(200),
                           WeaponPose::Handness(301)}),
              ElementsAre(-1, 14, 5, -1));
  EXPECT_TRUE(WeaponPose::Shoots(250));
  // The table can overrule the family passed in: a 1HS at id 100 becomes a Pole. A Bow keeps its
  // family there, and a 1HS at id 400 keeps its own too.
  EXPECT_THAT(
      (std::vector{WeaponPose::Family("1HS", 100), WeaponPose::Family("Bow", 100), WeaponPose::Family("1HS", 400)}),
      ElementsAre("Pole", "Bow", "1HS"));
  EXPECT_THAT((std::vector{WeaponPose::Idle("2HS", 100), WeaponPose::Idle("Dual", 400), WeaponPose::Idle("1HS", 400)}),
              ElementsAre("Wait_Staff_", "Wait_Dual_Daggr_", ""));
  // The second range starts on the last id of the first, the second row is missing, or no rows
  // follow the count.
  for (const char* broken : {"02000000  64000000 c7000000 01000000  c7000000 2c010000 02000000",
                             "02000000  64000000 c7000000 01000000", "ffffffff"}) {
    put(broken);
    const support::LogLines log;
    // Each call gives -1, hence -2. Two questions leave one log line, because the rejected table
    // is not read again.
    EXPECT_EQ(WeaponPose::Handness(100) + WeaponPose::Handness(101), -2);
    EXPECT_THAT(log.All(), ElementsAre("OVWeaponPose table rejected"));
  }
}

TEST_F(Tables, HeadGearIsScaledTurnedAndMoved) {
  // Position, rotation as x, y, z, w, and scale. The point (1, 0, 0) is scaled to (2, 0, 0),
  // turned a quarter about z to (0, 2, 0) and moved by (1, 2, 3) to (1, 4, 3). Comments, blank
  // lines and a carriage return are passed over, and the name is found in lower case.
  Put("HeadGear/placement", "# a b c\n\nHat.M 1 2 3 0 0 0.70710678 0.70710678 2 2e0 2\r\n", "txt");
  EXPECT_LT(glm::distance(engine::MovePoint(*HeadGearPlacement::Find("hat.m"), {1, 0, 0}), engine::Vec3(1, 4, 3)),
            1e-4);
  // The double space in the second line counts as an empty cell. That empties the whole table, the
  // sound first line included, whereas a cell that is not a number throws.
  Put("HeadGear/placement", "hat 0 0 0 0 0 0 1 1 1 1\ncap 0  0 0 0 0 0 1 1 1 1", "txt");
  EXPECT_FALSE(HeadGearPlacement::Find("hat"));
  Put("HeadGear/placement", "hat 0 0 0 0 0 0 1 1 1 x", "txt");
  EXPECT_THROW(HeadGearPlacement::Find("hat"), FormatError);
}

TEST(SampleTables, AreReadAsTheirMakerMeantThem) {
  using namespace sample;
  // Has to stand before the first question, because a table reports its faults when it is read.
  const support::LogLines log;
  const MobileAutoSupplyCatalog supplies;
  EXPECT_TRUE(supplies.Potion(item::HealingPotion, supplies.Hp));
  EXPECT_TRUE(supplies.Matches(supplies.Get(item::Spiritshot), supplies.Get(item::Staff), supplies.SpiritshotGroup));
  EXPECT_TRUE(ItemCategoryCatalog::IsSupply(item::Bread) && ItemCategoryCatalog::IsResource(item::Flax));
  EXPECT_EQ(MobileItemRules::For(item::Flax, 5), (MobileItemRules::Rule{true, true, false}));
  EXPECT_EQ(CrystallizeCatalog::CrystalItem(CrystallizeCatalog::Find(item::TideBlade)->grade), item::CrystalA);
  EXPECT_TRUE(EnchantTargetCatalog::Accepts(item::ArmorScroll, item::AmberRing, 0));
  EXPECT_EQ(SkillItemCatalog::Find(skill::Summon, 1), (SkillItemCatalog::Cost{item::CrystalD, 1}));
  EXPECT_TRUE(AutoUseCatalog::SkillAllowed(skill::Strike) && AutoUseCatalog::ActionAllowed(2) &&
              DebuffSkillCatalog::IsDebuff(skill::Stun));
  EXPECT_EQ(AutoUseOutsideFarmCatalog::Kind(skill::Vigil), AutoUseOutsideFarmCatalog::Toggle);
  EXPECT_EQ(GroundSkillCatalog::Find(skill::GroundFire)->radius, 150);
  // The refusal for the wolf shows that the table was really read, since an unreadable one would
  // allow both.
  EXPECT_TRUE(SummonActionCatalog::Allowed(1003, npcs::Cub) && !SummonActionCatalog::Allowed(1003, npcs::Wolf));
  EXPECT_EQ(MobileActionCatalog::Find(2)->title, "Атака");
  EXPECT_TRUE(WeaponPose::Shoots(item::Bow) && WorldSeatCatalog::Find(22220101));
  EXPECT_EQ(WeaponPose::ColumnFamily(item::Greatsword), "2HS");
  EXPECT_THAT(log.All(), testing::IsEmpty());
}

}  // namespace
}  // namespace orvessa
