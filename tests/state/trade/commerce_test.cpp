/*
 * Checks the packets that trade requests build and the state that CommerceStore keeps from the
 * answers: a merchant's lists, a warehouse and an exchange between players. The store is one of
 * these at a time, or closed, and an opening packet comes before the lists that fill it. Some
 * packets that do not fit the open kind are accepted and ignored; others are refused with a
 * reason, which RefusalOf returns. Item, Offer and Changes put together the hex text of the
 * records.
 */
#include "state/shop/commerce_requests.h"
#include "state/shop/commerce_store.h"
#include "state/social/refusal.h"
#include "support/state/damage.h"

namespace orvessa {
namespace {

using Requests = CommerceRequests;

std::string Number(std::int64_t value, int bytes) {
  Bytes raw(bytes);
  // Least significant byte first. The shift of a negative value keeps its sign, so -1 gives ff in
  // each byte.
  for (int i = 0; i < bytes; ++i) raw[i] = std::uint8_t(value >> 8 * i);
  return Hex(raw);
}

// The record of an item without worn part or enchantment.
std::string Item(int object, int item, std::int64_t count, int type = 5) {
  return "0000" + Number(object, 4) + Number(item, 4) + "00" + Number(count, 8) + Number(type, 1) + "00 0000" +
         Number(0, 8) + "0000 00000000 00 00000000 01 0000";
}

const std::string Money = "e803000000000000", Price = "2800000000000000";
// Money 1000, list 101 and two rows: 1539 at 40 with count -1, which means unlimited stock, and
// four of 9001 at 12.
const std::string BuyList = "feb900 00000000" + Money + "65000000 07000000 0200" + Item(0, 1539, -1) + Price +
                            Item(0, 9001, 4) + "0c00000000000000";
const std::string SellLists = "feb900 01000000 08000000 0100" + Item(70, 9001, 2) + Price + "0100" + Item(71, 9002, 3) +
                              "05000000" + Price + "01";
const std::string DepositStart = "4101 0100" + Money + "07000000 02000000";
const std::string DepositList = "4102 01000000 01000000" + Item(70, 9001, 2) + "46000000";
const std::string FetchStart = "4201 0200" + Money + "07000000 02000000";
const std::string FetchList = "4202 0000 09000000 01000000" + Item(70, 9001, 2) + "46000000 0000000000000000";
const std::string TradeStart = "1401 09000000 08 14";
const std::string TradeList = "1402 01000000 01000000" + Item(70, 9001, 5);
// Phase 0 is a whole change in one packet; 1 announces a change and 2 carries it out, with a field
// that the others lack.
std::string Offer(const char* side, int phase, int count) {
  return side + Number(phase, 1) + (phase == 2 ? "01000000" : "") + "01000000" + Item(70, 9001, count);
}
std::string Changes(int change, int count) {
  return "8102 01000000 01000000" + Number(change, 2) + Item(70, 9001, count);
}

struct Commerce : testing::Test {
  void Take(std::initializer_list<std::string> packets) {
    for (const std::string& hex : packets) ASSERT_TRUE(store.Apply(FromHex(hex))) << hex;
  }
  CommerceStore store;
};

TEST(CommerceRequests, AreTheseBytes) {
  const TransactionQuantity potions[] = {{1539, 3}, {1539, 1}}, thing[] = {{70, 2, 9001}};
  const std::int32_t indices[] = {0, 3};
  // Sell and Refund with 5 send ffffff7f, the largest int32, in its place, while Sell with 9999
  // sends 9999 itself (0f270000). The same kind twice in a purchase stays two rows.
  const std::pair<Bytes, std::string> cases[] = {
      {Requests::Buy(5, potions), "40 05000000 02000000 03060000 0300000000000000 03060000 0100000000000000"},
      {Requests::Sell(5, thing), "37 ffffff7f 01000000 46000000 29230000 0200000000000000"},
      {Requests::Sell(9999, thing), "37 0f270000 01000000 46000000 29230000 0200000000000000"},
      {Requests::Refund(5, indices), "d07300 ffffff7f 02000000 00000000 03000000"},
      {Requests::Warehouse(true, thing), "3b 01000000 46000000 0200000000000000"},
      {Requests::Warehouse(false, thing), "3c 01000000 46000000 0200000000000000"},
      {Requests::InviteTrade(9), "1a 09000000"},
      {Requests::AnswerTrade(true), "55 01000000"},
      {Requests::AddTrade(9, thing[0]), "1b 09000000 46000000 0200000000000000"},
      {Requests::ConfirmTrade(false), "1c 00000000"},
      {Requests::CloseShop(), "d07400"}};
  for (const auto& [request, hex] : cases) EXPECT_EQ(Hex(request), Wire(hex));
}

TEST(CommerceRequests, RefuseWhatWouldCostTooMuchOrNothing) {
  // 1400 rows are the most a purchase takes, and the same kind may repeat among them.
  const std::vector<TransactionQuantity> most(1400, {1, 1}), more(1401, {1, 1});
  EXPECT_NO_THROW(Requests::Buy(1, most));
  EXPECT_THROW(Requests::Buy(1, more), ArgumentError);
  EXPECT_THROW(Requests::Buy(1, {}), ArgumentError);
  const TransactionQuantity largest[] = {{1, 2147483647, 1}}, beyond[] = {{1, 2147483648, 1}};
  // A sale names objects, so each may appear once, and the kind goes into the packet too, so it
  // must be given: nameless leaves it out.
  const TransactionQuantity twice[] = {{7, 1, 1}, {7, 1, 1}}, nameless[] = {{7, 1}};
  EXPECT_NO_THROW(Requests::Sell(1, largest));
  // Both spans have extent 1 and so share a type; twice, with its two rows, could not stand in
  // this list.
  for (const auto& rows : {std::span(beyond), std::span(nameless)})
    EXPECT_THROW(Requests::Sell(1, rows), ArgumentError);
  EXPECT_THROW(Requests::Sell(1, twice), ArgumentError);
  const std::int32_t again[] = {0, 0};
  EXPECT_THROW(Requests::Refund(1, again), ArgumentError);
  EXPECT_THROW(Requests::InviteTrade(0), ArgumentError);
}

TEST_F(Commerce, AMerchantHasThreeLists) {
  Take({SellLists});
  EXPECT_EQ(store.Revision(), 0) << "nobody has a shop open";
  Take({BuyList});
  EXPECT_TRUE(store.Kind() == CommerceKind::Shop && store.Money() == 1000 && store.ListId() == 101);
  EXPECT_TRUE(store.Buy()->at(0).unlimitedStock && !store.Buy()->at(1).unlimitedStock);
  EXPECT_EQ(store.Buy()->at(0).price, 40);
  EXPECT_EQ(store.Apply(FromHex(SellLists)), CommerceNews::Settled);
  EXPECT_TRUE(store.Refund()->at(0).refundIndex == 5 && store.Sell()->at(0).item.objectId == 70);
  const std::int64_t content = store.ContentRevision();
  // Flag 1 leaves the shop open, where flag 0 closes it below, and a tax of 10 is valid; neither
  // touches the rows, so the content revision stands still.
  Take({"feb900 02000000 01", "feb900 03000000 01000000 00000000 0a000000"});
  EXPECT_TRUE(store.Kind() == CommerceKind::Shop && store.ContentRevision() == content);
  Take({"feb900 02000000 00"});
  EXPECT_EQ(store.Kind(), CommerceKind::Closed);
  EXPECT_EQ(store.Apply(FromHex(SellLists)), CommerceNews::Other) << "the sale was settled before";
}

TEST_F(Commerce, AWarehouseTakesOnlyTheListOfItsHeader) {
  // The fetch list does not belong to the open deposit: it is swallowed, and the deposit still
  // waits for its own.
  Take({DepositStart, FetchList});
  EXPECT_TRUE(store.Pending() && store.Kind() == CommerceKind::Deposit && store.WarehouseType() == 1);
  Take({DepositList});
  EXPECT_TRUE(!store.Pending() && store.FindAvailable(70) && store.InventorySlots() == 7);
  // The header says 7 slots and the fetch list 9; the later figure counts, and the deposit list
  // after it is ignored.
  Take({FetchStart, FetchList, DepositList});
  EXPECT_TRUE(store.Kind() == CommerceKind::Withdraw && store.InventorySlots() == 9);
  Take({DepositStart});
  EXPECT_EQ(RefusalOf(store, "4102 02000000 00000000"), "Warehouse phases do not match");
}

TEST_F(Commerce, OffersOfATradeAddUp) {
  // Own offers with phase 0 count at once; the other side's phase 1 leaves an offer pending until
  // phase 2 repeats the same count.
  Take({"70 09000000", TradeStart, TradeList, Offer("1a", 0, 3), Offer("1b", 1, 2)});
  EXPECT_TRUE(store.PartnerId() == 9 && store.PartnerLevel() == 20 && store.OfferPending());
  EXPECT_EQ(RefusalOf(store, Offer("1b", 2, 1)), "Trade delta changed between phases");
  EXPECT_EQ(RefusalOf(store, Offer("1a", 2, 1)), "Trade delta phases do not match");
  // Own 3 and 2 make 5. 8101 announces a change of availability, and Changes(2, 0) then takes away
  // the row that TradeList had opened with 5.
  Take({Offer("1b", 2, 2), Offer("1a", 0, 2), "8101 01000000", Changes(2, 0)});
  EXPECT_EQ((*store.OwnOffer()->Find(70))->count, 5);
  EXPECT_EQ((*store.OtherOffer()->Find(70))->count, 2);
  EXPECT_TRUE(store.Available()->empty() && !store.AvailabilityPending());
  // No new 8101 came before this one, so it has nothing to belong to.
  EXPECT_EQ(RefusalOf(store, Changes(3, 1)), "Trade availability phases do not match");
  Take({"15", "82"});
  EXPECT_TRUE(store.OwnConfirmed() && store.OtherConfirmed());
  EXPECT_EQ(RefusalOf(store, "1c 02000000"), "Invalid transaction flag");
  Take({"1c 01000000"});
  EXPECT_TRUE(store.Kind() == CommerceKind::Closed && store.LastTradeResult() == CommerceStore::TradeCompleted);
  EXPECT_TRUE(store.PartnerId() == 0 && store.OwnOffer()->empty() && !store.OwnConfirmed());
}

TEST_F(Commerce, RefusesWhatCannotBeAndSurvivesDamage) {
  // Each packet is refused for the rule beside it. 7905 is 1401 rows, one above the limit of 1400,
  // and 65000000 is a tax of 101.
  const std::pair<std::string, const char*> cases[] = {
      {"15", "Trade confirmation has no active exchange"},
      {"1401 09000000 01 00", "Unknown trade social mask"},
      {"1401 00000000 10", "Invalid transaction identity"},
      {"feb900 00000000" + Money + "65000000 07000000 0200" + Item(0, 9, -1) + Price + Item(0, 9, -1) + Price,
       "Duplicate transaction item"},
      {"feb900 00000000" + Money + "65000000 07000000 7905", "Transaction list too large"},
      {"feb900 03000000 01000000 00000000 65000000", "Invalid merchant tax"},
      {"feba00", "not its own"}};
  for (const auto& [hex, rule] : cases) EXPECT_EQ(RefusalOf(store, hex), rule) << hex;
  std::vector<Bytes> packets;
  for (const std::string& hex :
       {BuyList, SellLists, DepositStart, DepositList, FetchStart, FetchList, TradeStart, TradeList, Offer("1a", 1, 3),
        Offer("1a", 2, 3), std::string("8101 01000000"), Changes(3, 2), std::string("1c 00000000")})
    packets.push_back(FromHex(hex));
  ExpectSurvivesDamage(store, packets);
}

}  // namespace
}  // namespace orvessa
