#include "protocol/localization.h"

#include <gmock/gmock.h>

#include "runtime/errors.h"

namespace orvessa {
namespace {

class Localization : public testing::Test {
 protected:
  ~Localization() override { L::Publish({}, nullptr); }

  static void PublishEnglish() {
    L::Publish("en",
               std::make_shared<L::Pack>(L::Pack{
                   {"Да", "Yes"}, {"{0} из {1}", "{1} has {0}"}, {"{0} и {1}", "{0} and {2}"}, {"Код ", "Code "}}));
  }
};

TEST_F(Localization, WhatThePackLacksOrGetsWrongIsShownInRussian) {
  PublishEnglish();
  EXPECT_EQ(L::T("Да"), "Yes");
  EXPECT_EQ(L::T("да"), "да");
  EXPECT_EQ(L::F("{0} из {1}", 1, "ten"), "ten has 1");
  EXPECT_EQ(L::F("{0} и {1}", 1, 2), "1 и 2");
  EXPECT_EQ(L::F("{0:00}:{1:F1}", 7, 1.25), "07:1,3");
  EXPECT_THROW(L::F("{0", 1), FormatError);

  constexpr CodedText Answers[] = {{1, "Да"}};
  EXPECT_EQ(L::Coded(Answers, 1, "Код "), "Yes");
  EXPECT_EQ(L::Coded(Answers, -5, "Код "), "Code -5");
}

TEST_F(Localization, TablesAndListenersFollowEachPublication) {
  const L::Strings answers{"Да", "Нет"};
  std::vector<std::string> seen;
  const Subscription listener = L::Changed().Subscribe([&] { seen.push_back(L::Language() + " " + answers[0]); });
  EXPECT_THAT(answers.Current(), testing::ElementsAre("Да", "Нет"));

  PublishEnglish();
  L::Publish("", nullptr);
  EXPECT_THAT(seen, testing::ElementsAre("en Yes", "ru Да"));
  EXPECT_THROW(answers[2], RangeError);
}

}  // namespace
}  // namespace orvessa
