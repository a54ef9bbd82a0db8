/*
 * Checks the lobby's rules without a running client: the wording of the deletion countdown and of
 * the download progress, and the stepping through races, classes and looks when a character is
 * created.
 */
#include <gtest/gtest.h>

#include "client/lobby/creation_choices.h"
#include "client/lobby/lobby_texts.h"
#include "measure/base.h"
#include "runtime/text.h"

namespace orvessa {
namespace {

using Choice = CreationChoices::Choice;

TEST(LobbyTexts, ADeletionCountsDownInItsTwoLargestUnits) {
  // Smaller units are cut off, not rounded: 190799 s is 2 days, 4 hours, 59 minutes and 59
  // seconds, and shows as 2 days 4 hours.
  const std::pair<std::int64_t, const char*> cases[] = {
      {59, "59 с"},           {60, "1 мин 0 с"},  {3599, "59 мин 59 с"}, {3600, "1 ч 0 мин"},
      {86399, "23 ч 59 мин"}, {86400, "1 д 0 ч"}, {190799, "2 д 4 ч"}};
  for (const auto& [seconds, text] : cases)
    EXPECT_EQ(lobby::DeleteText(lobby::ShownSeconds(seconds)), Concat("Будет удалён через ", text));
  EXPECT_EQ(lobby::DeleteText(0), "Удаляется…");
}

TEST(LobbyTexts, ContentProgressCountsBytesElseFiles) {
  constexpr auto Stage = GameUpdateStage::Downloading;
  const std::string last = "\nВход в игру станет доступен, когда ресурсы будут готовы.";
  // 3 << 19 bytes are 1.5 of 3 MB: the amount is cut to 1, but the share is taken from the bytes
  // and stays 50%. With a total of -1 the files count instead, and 3 of 7 gives 42%.
  EXPECT_EQ(lobby::ContentDetails(GameUpdateProgress(Stage, "Карты", 3 << 19, 3 << 20, 1, 9)),
            "Карты\nЗагружено 1 из 3 МБ (50%)" + last);
  EXPECT_EQ(lobby::ContentDetails(GameUpdateProgress(Stage, "", 0, -1, 3, 7)),
            "Подготовка ресурсов игры…\nФайлов: 3 из 7 (42%)" + last);
  EXPECT_EQ(lobby::ContentDetails(GameUpdateProgress(Stage, "Проверка")), "Проверка" + last);
  EXPECT_EQ(lobby::ContentDetails(GameUpdateProgress(Stage, "Проверка"), "Нет места"), "Нет места" + last);
  EXPECT_EQ(lobby::ContentPercent(std::nullopt), -1);
}

TEST(CreationChoices, StayWithinWhatTheServerOffers) {
  const CharacterTemplate offered[] = {{3, 44}, {1, 18}, {3, 49}};
  CreationChoices choices;
  const auto after = [&](Choice choice) {
    choices.Next(choice, offered);
    return choices.Template(offered) - offered;
  };
  choices.Settle(offered);
  EXPECT_EQ(choices.Template(offered), offered);
  // Class moves among the entries of the same race, from 0 to 2. Race then goes to entry 1, whose
  // race has no other class, and back to the first entry of race 3 rather than to the class left
  // there.
  EXPECT_EQ(after(Choice::Class), 2);
  EXPECT_EQ(after(Choice::Race), 1);
  EXPECT_EQ(after(Choice::Class), 1);
  EXPECT_EQ(after(Choice::Race), 0);

  after(Choice::Sex);
  // Six steps from style 0 reach 6, captioned 7. The other sex ends at caption 5, so the style is
  // pulled back to 4, and the next step wraps to 0.
  for (int i = 0; i < 6; ++i) after(Choice::HairStyle);
  EXPECT_EQ(choices.Caption(Choice::HairStyle), "Причёска 7");
  after(Choice::Sex);
  EXPECT_EQ(choices.Caption(Choice::HairStyle), "Причёска 5");
  after(Choice::HairStyle);
  EXPECT_EQ(choices.look.hairStyle, 0);
}

}  // namespace
}  // namespace orvessa
