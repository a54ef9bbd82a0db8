/*
 * Checks the texts a player reads: titles, descriptions, tooltips, set bonuses and system
 * messages. The first tests call the text functions directly, the BuiltIn tests put small tables
 * in place and follow them into finished text, and the SampleGame tests compare the built-in
 * answer with the one given after the display catalog has settled. Tooltips carry control markers
 * that begin with the character \1, shown here as @, and titles carry markup, which Plain removes
 * before comparison.
 */
#include <gmock/gmock.h>

#include "data/labels/description_text.h"
#include "data/labels/entity_names.h"
#include "data/labels/game_window_labels.h"
#include "data/labels/item_title_text.h"
#include "data/labels/tooltip_catalog.h"
#include "data/languages/localization_service.h"
#include "protocol/localization.h"
#include "runtime/culture.h"
#include "sample_game/cast.h"
#include "sample_game/items.h"
#include "sample_game/skills.h"
#include "state/inventory/inventory_item.h"
#include "state/inventory/inventory_records.h"
#include "state/messages/system_message.h"
#include "state/world/world_state.h"
#include "support/data/display_site.h"
#include "support/data/own_tables.h"

namespace orvessa {
namespace {

using testing::HasSubstr;

// Returns the text of a tooltip with its markers made readable.
std::string Body(const TooltipText& tooltip) { return Replace(tooltip.text, "\1", "@"); }

TEST(Titles, NoNameOpensOrClosesMarkup) {
  // Names that contain markup must come back letter for letter. The third would form a new closing
  // tag if the inner one were simply cut out, and the fourth uses the very colour that Compose
  // gives to the second part of a title.
  for (const char* name :
       {"<b>Меч", "a</noparse><size=99>b", "</no</noparse>parse><b>x", "<color=#E8C547>Лук</color>"}) {
    EXPECT_EQ(ItemTitleText::Plain(ItemTitleText::Compose(name)), name);
    EXPECT_EQ(ItemTitleText::Plain(ItemTitleText::Enchanted(ItemTitleText::Compose(name, name), 3)),
              Concat("+3 ", name, " ", name));
  }
  EXPECT_THAT(ItemTitleText::Compose("Меч", "Гнев"), HasSubstr(" <color=#E8C547>"));
}

TEST(Descriptions, AreFilledAndCleaned) {
  // Each row is the text, its parameters separated by semicolons, and the result. An empty, zero
  // or oversized index and $p1 give the words for a missing value, while an unfinished $s stays as
  // it is. A lone < does not swallow the text up to the next >. Entities are decoded after tags
  // are removed, so &lt;x&gt; survives as <x>. The character \1 is dropped, raw or as an entity,
  // so table text cannot form a tooltip marker.
  const char* const cases[][3] = {
      {"$s1 / $s2", "10;", "10 / значение не указано"},
      {"$p1 $s0 $s99999999999999999999", "1", "значение не указано значение не указано значение не указано"},
      {"$ $s $x1 $$s1", "7", "$ $s $x1 $7"},
      {"a<BR />b<font color=red>c</font> <> 1<2", "", "a\nbc <> 1<2"},
      {"HP < 30%.<br>Next <b>x</b>", "", "HP < 30%.\nNext x"},
      {"[&lt;x&gt; 5%%\\r\\nend]", "", "<x> 5%\nend"},
      {"\1hr&#1;grade:S", "", "hrgrade:S"},
  };
  for (const auto& [text, parameters, shown] : cases) EXPECT_EQ(DescriptionText::Shown(text, parameters), shown);
  using Levels = std::vector<TooltipTables::SkillLevel>;
  // A missing or unreadable level becomes 1; an entry without a positive skill number is dropped.
  EXPECT_EQ(TooltipTables::SkillList("1204-2; 1059 ;abc;0-5;1062-x"), (Levels{{1204, 2}, {1059, 1}, {1062, 1}}));
}

// Both members are built before a test body puts its tables, so these classes have to read a table
// when first asked and not in their constructors.
class BuiltIn : public testing::Test, protected support::OwnTables {
 protected:
  MobileGameLabels labels;
  MobileTooltipCatalog tooltips;
};

TEST_F(BuiltIn, NamesFallBackFromLevelToSkillToNumber) {
  Put("Mobile/Labels/item-0001", R"({"entries":[{"id":1024,"name":"Меч 5%%","add":"Гнев"}]})");
  Put("Mobile/Labels/skill-0000", R"({"entries":[{"id":3,"name":"Удар"},{"id":3,"level":5,"name":"Сильный удар"}]})");
  // Here the enchantment stands between the name and its addition, whereas
  // ItemTitleText::Enchanted puts it in front.
  EXPECT_EQ(ItemTitleText::Plain(labels.ItemTitle(1024, 3)), "Меч 5% +3 Гнев");
  EXPECT_EQ(labels.Item(1023), "Предмет #1023");
  // Level 5 has its own entry, level 2 falls back to the entry without a level, and skill 4 has
  // only its number.
  EXPECT_EQ(labels.Skill(3, 5, 3), "Сильный удар");
  EXPECT_EQ(labels.Skill(3, 2), "Удар");
  EXPECT_EQ(labels.Skill(4, 1), "Навык #4");
}

TEST_F(BuiltIn, AnItemHasItsSectionsInOrder) {
  // A temporary catalog answers this, so that tooltips is first asked when its tables are in
  // place.
  EXPECT_EQ(Body(MobileTooltipCatalog().CatalogItem(10)), "");
  // The later entry for item 10 wins. It names no text, which means text 0, so the text number 7,
  // which does not exist, is never used.
  Put("Mobile/Tooltips/item-0000",
      R"({"texts":["Прочный на $s1"],"entries":[{"id":10,"text":7},{"id":10,"parameters":"славу"}]})");
  Put("Mobile/Tooltips/base-0000",
      R"({"texts":["Вес: 9\nФизическая защита: 100\nРанг: C\nФизическая атака: 10","Ранг: none\nМагическая атака: x"],
      "entries":[{"id":10},{"id":11,"text":1}]})");
  Put("Mobile/Tooltips/extra-0000",
      R"({"texts":["Тип брони: Лёгкая\nТочность: 2"],"entries":[{"id":10,"oncrit":"3-2","oncritChance":15}]})");
  // Level 3 points to an empty text. It borrows the wording of level 1 but keeps its own
  // parameter, which gives "Сила 9" below.
  Put("Mobile/Tooltips/skill-0000",
      R"({"texts":["Сила $s1",""],"entries":[{"id":3,"level":1,"parameters":"5"},{"id":3,"level":3,"text":1,"parameters":"9"}]})");
  // Rows have five cells, and the lone 12 at the end is dropped. At +5 the row for item 10 raises
  // defence from 100 to 136 and attack from 10 to 38.
  Put("Mobile/Tooltips/enchant", R"({"items":[10,4,0,4,0, 11,1,1,1,1, 12]})");
  // An item and its number of contents come first, then four cells for each: item, least, most and
  // chance in hundredths of a percent. So 2550 shows as 25.5%, while 10000 is certain and shows no
  // chance.
  Put("Mobile/Tooltips/capsules-000", R"({"items":[10,2, 20,1,3,2550, 21,2,2,10000, 11,2, 20,1,1,1]})");
  InventoryItem item{.itemId = 10, .count = 2, .enchant = 5};
  item.augmentation2 = 77;
  const TooltipText tooltip = tooltips.Item(item);
  EXPECT_EQ(ItemTitleText::Plain(tooltip.title), "+5 Предмет #10");
  EXPECT_EQ(Body(tooltip),
            "@grade:C\nПрочный на славу\n@hr\n"
            "Физическая защита: 136\nФизическая атака: 38\nТочность: 2\nТип брони: Лёгкая\nВес: 9\nКоличество: 2\n@hr\n"
            "Навыки предмета\nПри крит. ударе (шанс 15%) — Навык #3 · ур. 2\n@hr\n"
            "Содержимое\n@set:20:2:Предмет #20\t× 1–3 · 25.5%\n@set:21:2:Предмет #21\t× 2\n@hr\n"
            "Аугментация\nСвойство № 77: описание отсутствует\nИсходный камень жизни сервер не передаёт.");
  EXPECT_EQ(Body(tooltips.CatalogItem(11, 1, 5)), "Магическая атака: x");  // its contents do not fit their table
  // This line uses the bare table value without enchantment, and a missing stat counts as 0.
  EXPECT_EQ(tooltips.WeaponAttack(10), "P.Atk: 10 / M.Atk: 0");
  EXPECT_EQ(tooltips.SkillLevelDescription(3, 3), "Сила 9");
  EXPECT_EQ(Body(tooltips.Skill({.id = 3, .level = 1, .disabled = true})), "Уровень 1\nСила 5\nСейчас недоступен");
}

TEST_F(BuiltIn, ASetShowsWhatIsWornAndWhatEachCountGives) {
  Put("Mobile/Tooltips/armorsets",
      R"({"sets":[{"chest":[1,2],"legs":[3],"feet":[4],"shield":[5],"skill":8,"shieldSkill":9,"minPieces":2,"levels":2}]})");
  // Of the two chest pieces only the second is worn, so the marker names item 2 with a 1, while
  // the other slots carry a 0. Asking for the shield is enough to find the set.
  tooltips.isWorn = [](int id) { return id == 2; };
  EXPECT_EQ(Body(tooltips.CatalogItem(5)),
            "Комплект\n@set:2:1:Броня — Предмет #1 / Предмет #2\n@set:3:0:Ноги — Предмет #3\n@set:4:0:Обувь — Предмет "
            "#4\n@hr\n"
            "2 предмета комплекта:\nНавык #8 · ур. 1\nВесь комплект:\nНавык #8 · ур. 2\nСо щитом Предмет #5:\nНавык #9 "
            "· ур. 1");
}

TEST_F(BuiltIn, SystemMessagesTakeTheirArguments) {
  // Of two quests with the same id the first is kept. At most nine digits form an index, so
  // $s0000000011 is argument 1 followed by a plain 1. The last two digits of the colour do not
  // affect the result.
  Put("MobileWindows/labels-ru", R"({"quests":[{"id":5,"name":"Письмо"},{"id":5,"name":"Другое"}],"messages":[
      {"id":1,"text":"$s1|$c2|$s0|$x $s $s0000000011 5%%$","color":"ff000080"}]})");
  GameWindowLabels windows;
  WorldState world;
  world.RememberNpcName(60, "Волк");
  using A = SystemMessageArgument;
  // A $s2 inside an argument is not filled in again. U+E000 and U+E001 enclose an item id; they
  // are removed from text arguments, so a player's text cannot pose as an item link. An unknown
  // NPC is the one case that is not stable, since its name may still arrive.
  const struct {
    A argument;
    const char* shown;
    bool stable = true;
  } cases[] = {
      {{.type = A::Text, .text = "$s2 \uE00057\uE001"}, "$s2 57"},
      {{.type = A::LongNumber, .number = 5'000'000'000}, "5000000000"},
      {{.type = A::Npc, .id = 60}, "Волк"},
      {{.type = A::Npc, .id = 61}, "NPC #61", false},
      {{.type = A::Item, .id = 57}, "\uE00057\uE001Предмет #57"},
      {{.type = A::Castle, .id = 2}, "Замок #2"},
      {{.type = A::Position, .position = {1, -2, 3}}, "1, -2"},
  };
  for (const auto& [argument, shown, stable] : cases) {
    const auto formatted = windows.System({1, {argument}}, &world, GameWindowLabels::ItemMarkers::With);
    EXPECT_EQ(formatted.text, Concat(shown, "|—|—|$x $s ", shown, "1 5%$"));
    EXPECT_EQ(formatted.stable, stable);
  }
  // An argument of unknown type leaves its placeholder standing, whereas an absent argument
  // becomes a dash.
  EXPECT_THAT(windows.System({1, {{.type = 99}}}, nullptr).text, testing::StartsWith("$s1|—"));
  EXPECT_EQ(windows.System({1510, {{.type = A::Text, .text = "\uE000Ива"}}}, nullptr).text,
            "Ива предлагает воскресить персонажа. Вы согласны?");
  EXPECT_EQ(windows.System({2}, nullptr).text, "Сообщение сервера #2");
  EXPECT_EQ(windows.SystemColor(1), (engine::Color{1, 0, 0, 1}));
  // Stripping removes the id along with its marks, and an unclosed mark removes the rest of the
  // text.
  EXPECT_EQ(GameWindowLabels::StripItemMarkers("a\uE00057\uE001b\uE000c"), "ab");
  EXPECT_EQ(windows.QuestName(10005) + windows.QuestName(10006) + windows.Main520QuestName(10006),
            "ПисьмоКвест #10006Квест #6");
}

class SampleGame : public testing::Test, protected support::DisplaySite {
 protected:
  SampleGame() { PublishSampleGame(); }
  // The language and its phrases are shared by the whole process, so a later test would inherit
  // them without this.
  ~SampleGame() override {
    LocalizationService::Reset();
    L::Publish({}, nullptr);
  }
  void Speak(const char* language) {
    LocalizationService::Reset({}, language);
    LocalizationService::Initialize();
    Activate(language);
  }

  MobileGameLabels labels;
  MobileTooltipCatalog tooltips;
};

TEST_F(SampleGame, NamesAndTooltipsFollowTheLanguageAtOnceAndAfterTheCatalogHasAnswered) {
  const char* const cases[][3] = {{"ru", "Клинок прилива", "Физическая атака: 296"},
                                  {"en", "Tide blade", "Physical attack: 296"}};
  for (const auto& [language, name, stat] : cases) {
    Speak(language);
    // The second member of a label tells whether it is final. It is false until the catalog has
    // settled, and the name itself must not change at that point.
    EXPECT_EQ(labels.TryItem(sample::item::TideBlade), (GameLabel{name, false}));
    const TooltipText early = tooltips.CatalogItem(sample::item::TideBlade, 1, 3);
    Settled("item", sample::item::TideBlade);
    Settled("skill", sample::skill::Tide, 2);
    EXPECT_EQ(labels.TryItem(sample::item::TideBlade), (GameLabel{name, true}));
    EXPECT_THAT(early.text, HasSubstr(stat));
    EXPECT_EQ(tooltips.CatalogItem(sample::item::TideBlade, 1, 3).text, early.text);
  }
  EXPECT_EQ(labels.TryItem(-5), (GameLabel{"Item #-5", true}));
  EXPECT_EQ(labels.Skill(9, -1), "Skill #9");
}

TEST_F(SampleGame, NothingInEnglishIsLeftInRussianOrWithoutItsValue) {
  Speak("en");
  const auto check = [](const std::string& text) {
    // In UTF-8 the letters of Russian begin with byte D0 or D1. A $ would be an unfilled parameter
    // and a # a number shown for want of a name.
    EXPECT_EQ(text.find_first_of("\xD0\xD1$#"), text.npos) << text;
    EXPECT_THAT(text, testing::Not(testing::AnyOf(testing::IsEmpty(), HasSubstr("not given"))));
  };
  for (const sample::Item& item : sample::Items()) {
    EXPECT_TRUE(Settled("item", item.id).record);
    const TooltipText tooltip = tooltips.CatalogItem(item.id, 2);
    check(tooltip.title + tooltip.text);
  }
  for (const sample::Skill& skill : sample::Skills()) {
    EXPECT_TRUE(Settled("skill", skill.id, skill.levels).record);
    check(tooltips.SkillDescription(skill.id, skill.levels));
  }
  for (const sample::NpcTemplate& npc : sample::NpcTemplates()) {
    Settled("npc", npc.id);
    check(NpcTemplateName(npc.id));
  }
}

}  // namespace
}  // namespace orvessa
