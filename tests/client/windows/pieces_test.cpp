/*
 * Checks the small parts that windows are built from, such as steppers, pagers, settings rows and
 * the basket, without a game client around them. Tests with controls build them into the fixture's
 * screen, tap them through a PanelTester and let frames pass. The controls report by callback, and
 * the values live in local variables of the test, so clearing the screen and building again shows
 * what survives a rebuild. The remaining tests mostly feed plain values to a class or function and
 * compare the results.
 */
#include <gmock/gmock.h>

#include "support/engine/panel_tester.h"
#include "ui/presses/second_press.h"
#include "windows/settings/settings_rows.h"
#include "windows/shared/basket.h"
#include "windows/shared/pager.h"
#include "windows/shared/stepper.h"
#include "windows/shared/view_key.h"

namespace orvessa {
namespace {

using namespace settings_rows;
using testing::ElementsAre;

struct Pieces : testing::Test {
  Pieces() {
    for (const char* sheet : {"MobileInterface/DefaultRuntimeTheme", "MobileInterface/Tavrin"})
      player.Root()->AddSheet(player.GetEngine().panels.LoadSheet(sheet));
    screen->Set(style::FlexGrow, 1);
  }
  bool Enabled(const char* selector) const { return player.Get(selector)->IsEnabledInTree(); }

  // The screen and the toolkit are made from the player's root, so the player has to be declared
  // before them.
  PanelTester player;
  Ref<Element> screen = player.Root()->Add();
  ToolkitUI toolkit{player.Root()->Add(), [] {}};
};

TEST_F(Pieces, AHeldStepperSpeedsUpOutlivesARebuildAndStopsAtItsBound) {
  std::string typed = "1";
  // Builds the stepper anew from the text in typed, as a window does when it is refreshed. The
  // callback writes to the same text, so the next build starts from the latest amount.
  const auto build = [&] {
    screen->Clear();
    Stepper(screen, "n", typed, {1, 500}, [&](const std::string& now) { typed = now; });
    player.Frame();
  };
  build();
  player.Tap("#n-more");
  EXPECT_EQ(typed, "2");
  player.Press("#n-more");
  player.Wait(0.46);
  EXPECT_EQ(typed, "3");
  player.Release();
  // A hold that has already stepped must not count once more as a tap when the finger is lifted.
  EXPECT_EQ(typed, "3");

  player.Press("#n-more");
  player.Wait(1);
  build();
  player.Wait(1);
  // Counting starts at 3. The first repeat makes 4, and the integral is 2 / ln 3 * (9 - 1.55),
  // about 13.6, so about 17.6 is due. The button was replaced halfway, and the hold has to go on
  // over that.
  EXPECT_NEAR(std::stoi(typed), 17, 2);  // the first repeat, and the integral of 2 * 3^t from 0.4 to 2
  player.Wait(4);
  EXPECT_EQ(typed, "500");
  EXPECT_FALSE(Enabled("#n-more"));
  // 2 * 3^3 is 54. A second argument of 10000 lifts the rate to 5000, and after 99 seconds the
  // growth is cut off at a million.
  EXPECT_EQ(std::tuple(StepHoldRate(3, 10000), StepHoldRate(3, 1), StepHoldRate(99, 1)), std::tuple(5000, 54, 1e6));
}

TEST_F(Pieces, AStepFromNoAmountBeginsAnewOrAtTheLastOne) {
  // With 1 as the new start, less stays at the lower bound 1 and more gives 2. With 0, less is
  // raised to 1 and more gives 1. Without a start, the step begins at the last amount, 50.
  const struct {
    std::optional<std::int64_t> anew;
    const char *button, *result;
  } cases[] = {
      {1, "#n-less", "1"}, {1, "#n-more", "2"}, {0, "#n-less", "1"}, {0, "#n-more", "1"}, {{}, "#n-more", "51"}};
  for (const auto& [anew, button, result] : cases) {
    screen->Clear();
    std::string typed;
    Stepper(screen, "n", "50", {1, 500}, [&](const std::string& now) { typed = now; }, anew);
    player.Get<TextField>("#n")->SetValue("");
    player.Frame();
    player.Tap(button);
    EXPECT_EQ(typed, result) << button << " from " << anew.value_or(50);
  }
}

TEST_F(Pieces, TheQuantityCardAddsToWhatIsInTheCart) {
  std::int64_t total = 0;
  QuantityCard card{.stock = 5,
                    .inCart = 2,
                    .cost = [](std::int64_t n) { return Concat(40 * n); },
                    .add = [&](std::int64_t n) { total = n; }};
  BuildCardAmount(toolkit, screen, card);
  // Two are in the cart already, so four more would make 6 with a stock of 5. Tapping plus then
  // brings the amount to 3, the most that still fits, and keeps it there: 3 * 40 = 120.
  player.Get<TextField>("#card-amount")->SetValue("4");
  player.Frame();
  EXPECT_TRUE(!Enabled("#card-add") && screen->Find(".commerce-invalid"));
  for (int i = 0; i < 3; ++i) player.Tap("#card-amount-more");
  EXPECT_EQ(player.Text(".commerce-card-amount-cost"), "= 120 остр");
  player.Tap("#card-add");
  // The callback gets the new total of the cart, 2 + 3, and not the amount added.
  EXPECT_EQ(total, 5);
  screen->Clear();
  card.inCart = 5;
  BuildCardAmount(toolkit, screen, card);
  EXPECT_FALSE(Enabled("#card-add") || Enabled("#card-amount") || screen->Find(".commerce-invalid"));
}

TEST_F(Pieces, ThePagerKnowsItsEnds) {
  Paging paging{.page = 7};
  Pager(toolkit, screen, paging, 12);
  EXPECT_EQ(screen->Count(), 0);
  // Page 7 does not exist for 13 rows, so the last page is taken. The pair is the first row and
  // the one past the last. Back then leads to the first page and not from 7 to 6.
  EXPECT_EQ(paging.Rows(13), std::pair(12, 13));
  Pager(toolkit, screen, paging, 13);
  player.Frame();
  EXPECT_FALSE(Enabled("#pager-next"));
  player.Tap("#pager-back");
  EXPECT_EQ(paging.Rows(13), std::pair(0, 12));
}

TEST_F(Pieces, RowsReportATapOnceAndSnapBackToTheirStore) {
  std::vector<int> heard;
  int stored = 0;
  const PageSync page;
  SettingsToggle(screen, {.title = "a", .name = "a", .changed = [&](bool on) { heard.push_back(10 + on); }});
  SettingsToggle(screen, {.title = "b", .name = "b", .changed = [&](bool) { heard.push_back(-1); }})->SetEnabled(false);
  page.Add(SettingsChoice(screen, {.name = "c",
                                   .choices = {"x", "y", "refused"},
                                   .current = [&] { return stored; },
                                   .changed = page.After([&](int index) {
                                     heard.push_back(index);
                                     if (index < 2) stored = index;
                                   })}));
  player.Frame();
  EXPECT_EQ(screen->FindAll(".settings-pair").size(), 1u);
  const Vec2 middle = player.Get("#a-row")->PanelRect().Center();
  // A drag is no tap. Had it switched the toggle on, the tap after it would report 10 instead of
  // 11.
  player.Drag(middle, middle + Vec2(15, 0));
  for (const char* row : {"#a-row", "#b-row", "#c-0-row", "#c-1-row", "#c-2-row"}) player.Tap(row);
  // The disabled row is silent, and so is choice 0, which is already current. Choice 2 is reported
  // but not stored, so the row goes back to choice 1.
  EXPECT_THAT(heard, ElementsAre(11, 1, 2));
  EXPECT_TRUE(player.Get<Toggle>("#c-1")->Value() && !player.Get<Toggle>("#c-2")->Value());
  // Halves go to the even number, 2.5 to 2 and -3.5 to -4, and what rounds to zero gets no sign.
  EXPECT_EQ(Signed(-0.4f) + Signed(2.5f) + Signed(-3.5f), "0+2−4");
}

TEST(SmallPieces, AmountsAreWrittenAndRead) {
  // Rounding does not move an amount to the next unit: 999999 becomes 1000 thousand and not one
  // million. Negative amounts are not shortened.
  const std::pair<std::int64_t, const char*> cases[] = {{999, "999"},      {1000, "1к"},     {1500, "1.5к"},
                                                        {999999, "1000к"}, {1000000, "1кк"}, {2'500'000'000, "2.5ккк"},
                                                        {-5000, "-5000"}};
  for (const auto& [value, text] : cases) EXPECT_EQ(CompactAmount(value), text);
  EXPECT_EQ(ServiceAmount(-1234567), "-1 234 567");
  for (const char* typed : {"", "0", "100", "+5", "99999999999999999999"})
    EXPECT_FALSE((AmountRange{1, 99}.Parse(typed))) << typed;
}

TEST(SmallPieces, ABasketIsLockedWhileItIsBoughtAndKeepsWhatWasNot) {
  Basket basket{{1, 99}};
  for (const int id : {1, 2, 3}) basket.Toggle(id);
  basket.lines[2] = "100";
  EXPECT_FALSE(basket.Start());
  basket.lines[2] = "7";
  EXPECT_TRUE(basket.Start());
  basket.Toggle(2);
  basket.Settle(true);
  EXPECT_EQ(basket.Head(), (std::pair<int, std::int64_t>(2, 7)));
  basket.Settle(false);
  EXPECT_TRUE(!basket.Head() && basket.lines.size() == 2);
}

TEST(SmallPieces, ASecondPressCountsOnlyForItsKeyAndNeitherAtOnceNorTooLate) {
  const PanelTester frames;
  SecondPress press{.seconds = 3};
  EXPECT_THAT((std::vector{press.Press("a", 0), press.Press("b", 1), press.Press("b", 5), press.Press("b", 5.12),
                           press.Press("b", 6), press.Press("b", 6)}),
              ElementsAre(false, false, false, false, true, false));
}

TEST(SmallPieces, ASecondPressThatBeganTooSoonDoesNotCountHoweverLongItIsHeld) {
  PanelTester player;
  SecondPress press;
  int done = 0;
  player.Root()->On<Click>([&] { done += press.Press("a", player.GetEngine().frame.now); });
  const auto pressFor = [&](double seconds) {
    player.Press({20, 20});
    player.Wait(seconds);
    player.Release();
    return std::exchange(done, 0);
  };
  EXPECT_EQ(pressFor(0.1), 0);
  // The finger comes down right after the first release. It is lifted a second later, but what
  // counts is when the press began.
  EXPECT_EQ(pressFor(1), 0);
  player.Wait(1);
  EXPECT_EQ(pressFor(1), 1);
}

TEST(SmallPieces, AKeyChangesWithAnyValueAndWithAnotherSnapshotOfEqualContent) {
  ViewKey key;
  const auto first = std::make_shared<const int>(1);
  const auto number = [&](const auto&... values) { return key.Add(values...), key.Finish(); };
  // Equal values keep the number; another order, text or count of values raises it. A shared
  // pointer is compared by its address, so an equal number in a new object counts as a change.
  EXPECT_THAT((std::vector{number(1, 2, "a", first), number(1, 2, "a", first), number(2, 1, "a", first),
                           number(2, 1, "b", first), number(2, 1, "b", std::make_shared<const int>(1)), number(2, 1)}),
              ElementsAre(1, 1, 2, 3, 4, 5));
}

}  // namespace
}  // namespace orvessa
