#include "refusal.h"
#include "state/henna/henna_requests.h"
#include "state/henna/henna_store.h"
#include "support/state/damage.h"

namespace orvessa {
namespace {

// An offer for ten dyes 4451 and 500 ostra.
std::string Offer(std::string symbol) { return symbol + "63110000 0a00000000000000 f401000000000000 01000000"; }
const std::string Money = "e803000000000000";
const std::string List =
    "ee" + Money + "03000000 02000000" + Offer("07000000") + "00000000" + Offer("08000000") + "00000000";
std::string Details(std::string symbol = "07000000") {
  return "e4" + Offer(symbol) + Money + "14000000 1500 28000000 ffff" + std::string(6 * 12, '0') + "00000000";
}
std::string Installed(int sevens) {
  const std::string count = Concat('0', sevens, "000000");
  std::string hex = "e5 0100 ffff" + std::string(6 * 4, '0') + count + count;
  for (int i = 0; i < sevens; ++i) hex += "07000000 01000000";
  return hex + "00000000 00000000 00000000";
}

struct Henna : testing::Test {
  void Take(const std::string& hex) { ASSERT_TRUE(henna.Apply(FromHex(hex))) << hex; }
  HennaStore henna;
};

TEST(HennaRequests, AreTheseBytes) {
  using R = HennaRequests;
  const std::pair<Bytes, const char*> cases[] = {{R::DrawList(), "c300000000"},
                                                 {R::DrawInfo(7), "c407000000"},
                                                 {R::Draw(7), "6f07000000"},
                                                 {R::RemoveList(), "7000000000"},
                                                 {R::RemoveInfo(7), "7107000000"}};
  for (const auto& [request, hex] : cases) EXPECT_EQ(Hex(request), hex);
  EXPECT_THROW(R::Draw(0), RangeError);
}

TEST_F(Henna, TakesOnlyTheDetailsThatItWaitsFor) {
  Take(List);
  EXPECT_EQ(henna.Offers().at(0), (HennaOffer{7, 4451, 10, 500, true}));
  EXPECT_FALSE(henna.BeginDetails(9, false, 0));
  ASSERT_TRUE(henna.BeginDetails(7, false, 0));
  Take(Details("08000000"));
  henna.Observe(8);
  EXPECT_TRUE(henna.Pending() && !henna.Details());
  Take(Details());
  EXPECT_EQ(henna.Details()->stats[1], (HennaStat{"STR", 40, 65535}));
  Take("e6" + Details().substr(2));
  EXPECT_EQ(henna.View(), HennaView::RemoveInfo);
  EXPECT_FALSE(henna.BeginDraw(0));
}

TEST_F(Henna, ADrawIsConfirmedOnlyByOneMoreOfItsSymbol) {
  const struct {
    int before, after;  // -1: not known
    bool confirmed;
  } cases[] = {{0, 1, true}, {1, 1, false}, {1, 2, true}, {-1, 1, false}};
  for (const auto& one : cases) {
    henna.Reset();
    if (one.before >= 0) Take(Installed(one.before));
    Take(Details());
    ASSERT_TRUE(henna.BeginDraw(0));
    Take(List);
    Take(Installed(one.after));
    EXPECT_EQ(henna.Notice().starts_with("Сервер подтвердил"), one.confirmed) << one.before << one.after;
    EXPECT_EQ(henna.Bonuses()[1].result, -1);
  }
}

TEST_F(Henna, RefusesWhatCannotBeAndSurvivesDamage) {
  const std::pair<std::string, const char*> cases[] = {
      {"ee" + Money + "04000000 00000000", "Invalid henna list"},
      {"ee" + Money + "03000000 02000000" + Offer("07000000") + "00000000" + Offer("07000000") + "00000000",
       "Duplicate henna offer"},
      {"ee" + Money + "03000000 01000000" + Offer("07000000") + "01000000", "Invalid permanent henna offer"},
      {"e5" + std::string(32, '0') + "01000000 00000000", "Invalid installed henna count"}};
  for (const auto& [hex, rule] : cases) EXPECT_EQ(RefusalOf(henna, hex), rule);
  ExpectSurvivesDamage(henna, {FromHex(List), FromHex(Details()), FromHex(Installed(2))});
  Take(Details());
  henna.BeginDraw(0);
  ExpectSurvivesDamage(henna, {FromHex(Installed(1))});
}

}  // namespace
}  // namespace orvessa
