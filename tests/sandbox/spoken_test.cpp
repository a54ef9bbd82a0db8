/*
 * Checks how server texts are turned into the published language, as whole pages, single phrases
 * and sentences with values. The language is shared state, so each test sets it back at its end.
 */
#include "sandbox/packets/spoken.h"

#include <gmock/gmock.h>

#include "protocol/localization.h"

namespace orvessa {
namespace {

TEST(Spoken, TranslatesWhatStandsBetweenTagsAndQuotes) {
  constexpr std::string_view Page =
      "<html><p>\n Есть работа?</p><a action=\"bypass -h x\">Назад</a><input value=\"верёвку\">Мирта, 5 < 7</html>";
  EXPECT_EQ(packets::Spoken(Page), Page);
  L::Publish("en", nullptr);
  // Line breaks, the link's action and the bare "<" in "5 < 7" must come through untouched.
  EXPECT_EQ(packets::Spoken(Page),
            "<html><p>\n Is there any work?</p><a action=\"bypass -h x\">Back</a><input value=\"a rope\">Мирта, 5 < "
            "7</html>");
  EXPECT_EQ(packets::Spoken("Корт"), "Kort");
  L::Publish({}, nullptr);
}

TEST(Spoken, TranslatesSentencesWithTheirValuesAndUnderstandsNamesInBothLanguages) {
  EXPECT_EQ(packets::Spoken("Записано: {0}.", "Чайка"), "Записано: Чайка.");
  EXPECT_FALSE(packets::IsNamed("Эйра", "Eira"));
  L::Publish("en", nullptr);
  // The sentence is translated, but the value put into it stays as given.
  EXPECT_EQ(packets::Spoken("Записано: {0}.", "Чайка"), "Signed: Чайка.");
  for (const char* given : {"eira", "Эйра"}) EXPECT_TRUE(packets::IsNamed("Эйра", given));
  L::Publish({}, nullptr);
}

}  // namespace
}  // namespace orvessa
