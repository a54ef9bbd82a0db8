/*
 * Checks how rules for automatic skills are held, shown, read and stored. Conditions in percent or
 * absolute points become percent ranges, and a change of rule becomes a list of single value
 * steps. A board page is read back into a rule, and profiles and remembered drafts go through a
 * JSON file. The store tests open several stores on one folder, because a save has to merge with
 * what another client wrote since the store was loaded.
 */
#include <gmock/gmock.h>

#include "inventory/auto_hunt/auto_hunt_skills.h"
#include "runtime/text.h"
#include "support/temp_folder.h"

namespace orvessa {
namespace {

using Condition = AutoFarmCondition;
using testing::ElementsAre;
using testing::Pair;

TEST(AutoFarmRule, ConditionsAndRanges) {
  // The bound that a condition does not use is filled in 30 above the first, up to 100: 40 gives
  // 70, and 90 gives 100.
  const std::pair<PercentRange, Condition> shown[] = {{{0, 100}, {Condition::Any, 50, 80}},
                                                      {{0, 40}, {Condition::Below, 40, 70}},
                                                      {{0, 90}, {Condition::Below, 90, 100}},
                                                      {{30, 100}, {Condition::Above, 30, 60}},
                                                      {{1, 99}, {Condition::Between, 1, 99}}};
  for (const auto& [range, condition] : shown) {
    EXPECT_EQ(Condition::FromRange(range), condition) << range.min << ' ' << range.max;
    // Percent conditions need no maximum, so 0 will do. Absolute ones are divided by the argument.
    EXPECT_EQ(condition.ToRange(0), range);
  }
  EXPECT_EQ((Condition{Condition::Between, 80, 20}.ToRange(0)), (PercentRange{20, 80}));
  // 1500 of 4000 is 37.5%. An upper bound is rounded down to 37 and a lower one up to 38, so the
  // range never admits a value that the condition excludes.
  EXPECT_EQ((Condition{Condition::Below, 1500, 0, true}.ToRange(4000)), (PercentRange{0, 37}));
  EXPECT_EQ((Condition{Condition::Above, 1500, 0, true}.ToRange(4000)), (PercentRange{38, 100}));
  // 37.5% to 37.75% holds no whole percent: rounding would give 38 to 37, and the upper bound is
  // raised to 38.
  EXPECT_EQ((Condition{Condition::Between, 1500, 1510, true}.ToRange(4000)), (PercentRange{38, 38}));
  EXPECT_EQ((Condition{Condition::Between, 10, 20, true}.ToRange(0)), PercentRange());
}

TEST(AutoFarmRule, NoStepPutsAMinimumAboveItsMaximum) {
  const AutoFarmServerRule low{.hp = {20, 40}}, high{.hp = {60, 90}, .targetMp = 30};
  // Steps apply one at a time, so the range in between must hold too. Going from 20–40 to 60–90,
  // the minimum first would give 60–40, so the maximum leads; on the way back the minimum leads.
  EXPECT_THAT(AutoHuntRules::ValueSteps(low, high), ElementsAre(Pair("hpmax", 90), Pair("hpmin", 60)));
  EXPECT_THAT(AutoHuntRules::ValueSteps(high, low), ElementsAre(Pair("hpmin", 20), Pair("hpmax", 40)));
  // targetMp also differs in the pairs above, but it yields a step only here, where party is set.
  EXPECT_THAT(AutoHuntRules::ValueSteps({.party = true}, {.targetMp = 30, .party = true}),
              ElementsAre(Pair("targetmp", 30)));
}

TEST(AutoFarmRule, InWords) {
  const AutoFarmRuleDraft draft{
      .target = {Condition::Between, 70, 30}, .mp = {Condition::Above, 400, 0, true}, .combat = 1, .interval = 120};
  // Swapped bounds are put in order, and 120 s is written as 2 minutes, while the 90 s below stay
  // in seconds.
  EXPECT_EQ(AutoRuleSummary(draft, Wording::Line), "HP цели 30–70% · моё MP ≥ 400 ед. · в бою · не чаще раза в 2 мин");
  EXPECT_EQ(AutoRuleSummary({.hp = {Condition::Below, 70}, .interval = 90}, Wording::Sentence),
            "Применяется, когда: моё HP не выше 70%, не чаще раза в 90 с.");
}

// In this page the present value of a number stands in brackets just before its edit field: 35 for
// v_hpmin, 90 for v_mpmax, 12 for v_interval.
constexpr std::string_view Page = R"html(Не сохранено: (7)
<a action="bypass autofarm cfg 88 p_enabled GENERAL 0 1011 0 0">off</a>
<font>(35)</font></td><td width=55><edit var=v_hpmin> (90)</font></td><td width=55><edit var=v_mpmax>
(12)</font></td><td width=55><edit var=v_interval> <font color=8BDD9B>[2]</font> (сохранено: 4)
<a action="x p_value GENERAL 0 1011 0 combat 0">a</a> <a action="x p_value GENERAL 0 1011 0 combat 2">b</a> *
<a action="x p_value GENERAL 0 1011 0 effect 0">c</a><a action="x p_target GENERAL 0 1011 0 SELF">d</a>)html";

TEST(AutoFarmBoard, ReadsARuleFromTheLinksThatWouldChangeIt) {
  // The breaks only keep the literal readable. They must become spaces, or the " * " replaced
  // below would not be found at the end of its line.
  const std::string html = Replace(Page, "\n", " ");
  const AutoFarmPage page = AutoFarmBoardParser::TryParse(html).value();
  EXPECT_EQ(std::tuple(page.classId, page.skillId, page.canParty, page.rejected), std::tuple(88, 1011, true, true));
  // A link carries the value it would set, so the present state is the opposite: p_enabled 0 means
  // enabled, effect 0 means missingEffect is on, and SELF means party. For combat, the star
  // follows the chosen link, here 2. Bounds without a field keep 100 for the hp maximum and 0 for
  // the mp minimum.
  EXPECT_EQ(page.rule, (AutoFarmServerRule{.enabled = true,
                                           .priority = 4,
                                           .hp = {35, 100},
                                           .mp = {0, 90},
                                           .interval = 12,
                                           .combat = 2,
                                           .missingEffect = true,
                                           .party = true}));
  // The saved priority 4 wins over the [2] on show, which counts only when no saved one is given.
  EXPECT_EQ(AutoFarmBoardParser::TryParse(Replace(html, "сохранено: 4", "")).value().rule.priority, 2);
  // Each replacement takes away or spoils one needed part, and the whole page is then refused
  // rather than read in part. 4294967296 is 2^32, which would become 0 if it were cut to 32 bits.
  for (const auto& [part, instead] : {std::pair("p_enabled", ""),
                                      {"v_interval", ""},
                                      {"v_mpmax", ""},
                                      {" * ", " "},
                                      {"effect 0", "effect 2"},
                                      {"(35)", "(4294967296)"}})
    EXPECT_FALSE(AutoFarmBoardParser::TryParse(Replace(html, part, instead))) << part;
}

TEST(AutoFarmBoard, JoinsItsPieces) {
  BoardText board;
  board.Add("101\bone");
  board.Add("102\bnull");
  // The piece 103 completes the text, and a piece that says "null" adds nothing to it.
  EXPECT_EQ(board.Add("103\btwo"), "onetwo");
  EXPECT_EQ(board.Add("no id\b102"), "no id\b102");
  EXPECT_EQ(board.Add("102\b" + std::string(40000, 'x')), "");
}

constexpr const char* FileName = "autofarm-profiles.json";

TEST(AutoFarmStore, KeepsProfilesAndTheLastUsedCharacters) {
  const support::TempFolder folder;
  // The null entry and the one with a blank name are dropped on loading, so one profile remains.
  folder.Write(
      FileName,
      R"({"Profiles":[null,{"Name":" "},{"Name":"Волки","Skills":[{"SkillId":5,"Auto":true,"Rule":{"Hp":{"Mode":1,"A":9}}}]}]})");
  {
    AutoFarmStore store(folder.Path());
    // Character 0 is used again after 1, which leaves 1 as the oldest. Characters 2 to 40 bring
    // the total to 41, one more than is kept, so 1 goes and 0 stays.
    for (const int character : {0, 1, 0})
      store.Remember(Concat(character), 5, {.priority = 1}, {.interval = character});
    for (int character = 2; character <= 40; ++character) store.Remember(Concat(character), 5, {}, {});
    store.Save();
  }
  AutoFarmStore store(folder.Path());
  ASSERT_EQ(store.profiles.size(), 1u);
  EXPECT_EQ(store.Find("вОЛКИ")->skills.at(0).rule.hp.a, 9);
  EXPECT_FALSE(store.Remembered("1", 5));
  EXPECT_EQ(store.Remembered("0", 5)->draft.priority, 1);
}

TEST(AutoFarmStore, TwoClientsKeepEachOthersChanges) {
  const support::TempFolder folder;
  const auto names = [](const AutoFarmStore& store) {
    std::vector<std::string> all;
    for (const AutoFarmProfileData& profile : store.profiles) all.push_back(Concat(profile.name, profile.radius));
    return all;
  };
  AutoFarmStore first(folder.Path());
  first.profiles = {{.name = "a"}, {.name = "b"}, {.name = "c"}};
  first.Save();
  AutoFarmStore second(folder.Path());
  // The first store still holds "a" and the old "b" in memory. Its later save must bring back
  // neither, and write only its own change to "c".
  second.profiles.erase(second.profiles.begin());
  second.Find("b")->radius = 5;
  second.Remember("second", 1, {}, {});
  second.Save();
  first.Find("c")->radius = 7;
  first.Remember("first", 1, {}, {});
  first.Save();
  EXPECT_THAT(names(first), testing::UnorderedElementsAre("b5", "c7"));
  const AutoFarmStore stored(folder.Path());
  // Saving also brings the other client's changes into the memory of the store that saves.
  EXPECT_EQ(names(stored), names(first));
  EXPECT_TRUE(stored.Remembered("first", 1) && stored.Remembered("second", 1));
}

TEST(AutoFarmStore, MovesADamagedFileAside) {
  const support::TempFolder folder;
  folder.Write(FileName, "{\"Profiles\":[{");
  AutoFarmStore store(folder.Path());
  store.Save();
  // The second save finds a good file, which must not replace the damaged text already set aside.
  store.Save();
  EXPECT_EQ(folder.ReadText(Concat(FileName, ".bad")), "{\"Profiles\":[{");
}

TEST(AutoFarmStore, DoesNotWriteOverAFileThatItCouldNotRead) {
  const support::TempFolder folder;
  const FilePath real = folder.Write("real", R"({"Profiles":[{"Name":"old"}]})");
  std::filesystem::create_symlink(folder / FileName, folder / FileName);  // cannot be read, but could be replaced
  AutoFarmStore store(folder.Path());
  store.profiles.push_back({.name = "new"});
  // What the file holds is unknown, so saving throws instead of replacing it.
  EXPECT_THROW(store.Save(), Error);
  MoveFile(real, folder / FileName, Existing::Replace);
  // The file can be read now, so the same store merges: "old" from the disk comes first, then its
  // own "new".
  store.Save();
  EXPECT_THAT(AutoFarmStore(folder.Path()).profiles, ElementsAre(testing::Field(&AutoFarmProfileData::name, "old"),
                                                                 testing::Field(&AutoFarmProfileData::name, "new")));
}

}  // namespace
}  // namespace orvessa
