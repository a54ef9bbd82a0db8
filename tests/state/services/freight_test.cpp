/*
 * Follows a freight delivery from the list of recipients to the sending of goods. BeginItems asks
 * for one recipient's list, which arrives as a header and then an item page, and only a complete
 * list allows a selection and a send. A send uses the list up, so the next one needs a new list.
 * Waits end by an answer or by the clock given to Observe.
 */
#include <gtest/gtest.h>

#include "sandbox/packets/inventory_packets.h"
#include "state/freight/freight_requests.h"
#include "support/hex.h"
#include "support/state/damage.h"

namespace orvessa {
namespace {

using support::FromHex;

const std::string Recipients = "c8 02000000 07000000 'Торвин' 08000000 'Эйра'",
                  Header = "d2 01 07000000 e803000000000000 02000000";

// The count is written twice and each record is followed by its object id again. Passing another
// second id makes that repetition disagree with the record.
std::string Items(std::string secondId = "16000000", std::string count = "02000000") {
  return "d2 02" + count + count + Hex(packets::ItemRecords({{.objectId = 21, .itemId = 9002, .count = 5}})) +
         "15000000" + Hex(packets::ItemRecords({{.objectId = 22, .itemId = 9101, .count = 1}})) + secondId;
}

struct Freight : testing::Test {
  // The assertion sits in Take because a fatal gtest assertion cannot be used directly in a
  // constructor. Without the recipients, BeginItems would be refused.
  Freight() { Take(Recipients); }
  void Take(const std::string& hex) { ASSERT_TRUE(store.Apply(FromHex(hex))) << hex; }
  void Load(double now = 0) {
    ASSERT_TRUE(store.BeginItems(7, now));
    Take(Header);
    Take(Items());
    ASSERT_TRUE(store.ListReady());
  }
  FreightStore store;
};

TEST_F(Freight, TakesOnlyTheListThatItWaitsFor) {
  Take(Header);
  Take(Items());
  EXPECT_TRUE(!store.ListReady() && !store.BeginItems(9, 0));
  ASSERT_TRUE(store.BeginItems(8, 0) && !store.BeginItems(7, 0));
  // The store waits for recipient 8, so the header for 7 and the page after it leave the wait
  // open.
  Take(Header);
  Take(Items());
  EXPECT_TRUE(store.Pending() && !store.ListReady());
  store.Observe(8.1);
  EXPECT_TRUE(store.Notice().starts_with("Сервер пока не передал список"));
  Load();
  EXPECT_EQ(store.Ostra(), 1000);
  // Item 21 has only 5 pieces, 23 is not in the list and a negative count is no choice.
  for (const auto& [id, count] : {std::pair(21, 6), {23, 1}, {21, -1}}) EXPECT_FALSE(store.Select(id, count));
  // Selecting a count of 0 removes item 22 again.
  EXPECT_TRUE(store.Select(22, 1) && store.Select(21, 4) && store.Select(22, 0));
  EXPECT_EQ(store.Selection(), (std::vector<FreightSelection>{{21, 4}}));
}

TEST_F(Freight, ASendNeedsAFreshListForTheNext) {
  Load();
  EXPECT_FALSE(store.BeginSend(0));
  store.Select(21, 2);
  ASSERT_TRUE(store.BeginSend(0));
  // Closing the window does not forget a send that is already on its way.
  store.Close();
  EXPECT_TRUE(store.Pending());
  store.Observe(8.1);
  EXPECT_TRUE(store.Notice().starts_with("Доставка отдельно не подтверждена") && store.Selection().empty());
  EXPECT_FALSE(store.Select(21, 1));
  Load(9);
  store.Select(21, 2);
  ASSERT_TRUE(store.BeginSend(9));
  // A new recipient list ends the wait and returns the view to the recipients.
  Take(Recipients);
  EXPECT_TRUE(!store.Pending() && store.View() == FreightView::Recipients);
}

TEST_F(Freight, RefusesWhatItDoesNotKnow) {
  ASSERT_TRUE(store.BeginItems(7, 0));
  Take(Header);
  // The count 81000000 is 129. The last page is well formed but holds one item where the header
  // announced two.
  for (const std::string& bad :
       {std::string("c8 01000000 07000000 ''"), std::string("c8 81000000"), std::string("d2 03"), Items("17000000"),
        "d2 02 01000000 01000000" + Hex(packets::ItemRecords({{.objectId = 21, .itemId = 9002, .count = 5}})) +
            "15000000"})
    EXPECT_THROW(store.Apply(FromHex(bad)), DataError) << bad;
  ExpectSurvivesDamage(store, {FromHex(Items()), FromHex(Header), FromHex(Recipients)});
}

TEST(FreightRequests, AreTheseBytes) {
  using R = FreightRequests;
  const std::vector<FreightSelection> items{{21, 4}, {22, 1}};
  EXPECT_EQ(Hex(R::Items(7)), "a707000000");
  EXPECT_EQ(Hex(R::Send(7, items)),
            support::Wire("a8 07000000 02000000 15000000 0400000000000000 16000000 0100000000000000"));
  // Refused are an empty selection, a zero count, the same object twice and object id 0.
  for (const std::vector<FreightSelection>& bad :
       {std::vector<FreightSelection>{}, {{21, 0}}, {{21, 1}, {21, 1}}, {{0, 1}}})
    EXPECT_THROW(R::Send(7, bad), ArgumentError);
}

}  // namespace
}  // namespace orvessa
