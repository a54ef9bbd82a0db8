/*
 * Checks private shops, where players sell to or buy from each other, from the list through a
 * quote to the outcome. PrivateStoresStore holds the list on view, a foreign shop's or the
 * player's own, and the operation under way; the bag supplies goods and money. Requests::Quote
 * checks a selection against both, BeginQuote starts the operation, and Requests::Confirmed turns
 * the quote into bytes once. After that the store waits for the bag, a server message or the
 * character's own state to show the outcome, or for time to run out.
 */
#include "state/private_stores/private_stores_store.h"

#include <gmock/gmock.h>

#include "runtime/text.h"
#include "sandbox/packets/inventory_packets.h"
#include "state/inventory/inventory_skills_store.h"
#include "state/private_stores/private_stores_requests.h"
#include "state/world/world_entity.h"
#include "support/hex.h"
#include "support/state/damage.h"

namespace orvessa {
namespace {

using Kind = PrivateStoreKind;
using Operation = PrivateStoreOperation;
using Requests = PrivateStoresRequests;
using testing::ElementsAre;

constexpr std::int32_t Me = 7, Other = 9;

// An item as it stands in every list: its object, its kind and how many, all in hexadecimal.
std::string Item(std::string_view objectId, std::string_view itemId, std::string_view count) {
  return Concat("0000", objectId, itemId, "00", count, "05 00 0000 0000000000000000 0000 00000000 00 00000000 01 0000");
}
const std::string Herring = Item("65000000", "2a230000", "1400000000000000");  // twenty of 9002, object 101
const std::string Pelt = Item("66000000", "2e230000", "0200000000000000");     // two of 9006, object 102
const std::string Ten = "0a00000000000000", Twelve = "0c00000000000000", Sixty = "3c00000000000000";
const std::string Money = "e803000000000000";  // 1000
// Each row ends with two prices, and a selection has to name the first: 10 for a herring, not the
// 12 beside it.
const std::string Rows = Herring + Ten + Twelve + Pelt + Sixty + Sixty;

Bytes Packet(const std::string& hex) { return support::FromHex(hex); }
Bytes SellingStore(const std::string& package = "00000000") {
  return Packet("a1 09000000" + package + Money + "00000000 02000000" + Rows);
}
// A store that buys three pelts, and five herrings, all of which the player could give.
Bytes BuyingStore() {
  // Row 1 wants five herrings at 10 and names object 101; row 2 wants three pelts at 60 and
  // carries object 0 and count 0.
  return Packet("be 09000000" + Money + "00000000 02000000" + Item("65000000", "2a230000", "0500000000000000") +
                "01000000" + Ten + Twelve + "0500000000000000" + Item("00000000", "2e230000", "0000000000000000") +
                "02000000" + Sixty + Sixty + "0300000000000000");
}

struct PrivateStores : testing::Test {
  // The last limit, 2, applies to a buying store; with 0 in its place a quote for one is refused.
  PrivateStores() {
    store.Show(Me);
    store.ObserveShared(packets::InventoryLimits(100, 100, 50, 50, 3, 2));
    SetBag(1000);
  }

  // Sends the whole bag anew. The goods stay the same, twenty herrings and two pelts, so just the
  // money differs between calls.
  void SetBag(std::int64_t money) {
    bag.Apply(packets::ItemListStart(2));
    bag.Apply(packets::ItemList({{.objectId = 101, .itemId = 9002, .count = 20, .type = 5},
                                 {.objectId = 102, .itemId = 9006, .count = 2, .type = 5}}));
    bag.Apply(packets::Equipment(Me, {}));
    bag.Apply(packets::Currency(money, 2));
  }
  // Quotes and confirms a deal, as the window does with one press, and returns the request.
  std::string Deal(std::vector<PrivateStoreSelection> selection, bool packaged = false, std::string title = "") {
    const auto quote = Requests::Quote(store, bag, std::move(selection), packaged, std::move(title));
    EXPECT_TRUE(store.BeginQuote(quote, bag, 0));
    const std::string bytes = Hex(Requests::Confirmed(*quote, store, bag));
    EXPECT_THROW(Requests::Confirmed(*quote, store, bag), InvalidOperationError) << "twice";
    // The store is left waiting for the outcome, so a caller ends that with Fail or an answer
    // before the next deal.
    return bytes;
  }
  // BeginManage has to come first, as a second half that nobody asked for is ignored. The first
  // half of a selling store carries a package flag that a buying one lacks.
  void Manage(Kind kind) {
    EXPECT_TRUE(store.BeginManage(kind, Me, 0));
    const bool buys = kind == Kind::Buy;
    store.Apply(Packet(buys ? "bd 01 07000000" + Money + "00000000" : "a0 01 07000000 00000000" + Money + "00000000"));
    store.Apply(
        Packet((buys ? "bd 02" : "a0 02") + std::string("02000000 02000000") + Herring + Twelve + Pelt + Sixty));
  }
  // Returns an empty text when the quote is accepted, so comparing with a message also proves the
  // refusal.
  std::string Refusal(std::vector<PrivateStoreSelection> selection, bool packaged = false, std::string title = "") {
    try {
      Requests::Quote(store, bag, std::move(selection), packaged, std::move(title));
      return "";
    } catch (const Error& error) {
      return error.Message();
    }
  }

  PrivateStoresStore store;
  InventorySkillsStore bag;
};

TEST_F(PrivateStores, RequestsHaveTheirBytes) {
  const std::pair<Bytes, std::string> cases[] = {{Requests::Manage(Kind::Sell), "30"},
                                                 {Requests::Manage(Kind::Buy), "99"},
                                                 {Requests::Quit(Kind::Sell), "96"},
                                                 {Requests::Quit(Kind::Buy), "9c"},
                                                 {Requests::Message(Kind::Sell, "a"), "9761000000"},
                                                 {Requests::Message(Kind::Buy, ""), "9d0000"}};
  for (const auto& [bytes, expected] : cases) EXPECT_EQ(Hex(bytes), expected);
  EXPECT_NO_THROW(Requests::Message(Kind::Sell, std::string(29, 'a')));
  EXPECT_THROW(Requests::Message(Kind::Sell, std::string(30, 'a')), ArgumentError);

  const auto expect = [](const std::string& bytes, std::string_view expected) {
    EXPECT_EQ(bytes, Replace(expected, " ", ""));
  };
  Manage(Kind::Sell);
  expect(Deal({{1, 3, 11}}, /*packaged=*/true), "31 01000000 01000000 65000000 0300000000000000 0b00000000000000 0000");
  store.Fail();
  Manage(Kind::Buy);
  // Three pelts may be sought while the bag holds two: buying is limited by money, here 33 of
  // 1000.
  expect(Deal({{2, 3, 11}}),
         "9a 01000000 2e230000 0000 0000 0300000000000000 0b00000000000000 000000000000000000000000 "
         "00000000000000000000000000000000 00000000 00000000000000 0000");
  // Clears the own store, since a foreign list is ignored while that is set up.
  store.Reset();
  store.Show(Me);
  store.Apply(SellingStore());
  expect(Deal({{1, 3, 10}}), "83 09000000 01000000 65000000 0300000000000000 0a00000000000000");
  store.Fail();
  store.Apply(BuyingStore());
  expect(Deal({{1, 3, 10}}),
         "9f 09000000 01000000 65000000 2a230000 0000 0000 0300000000000000 0a00000000000000 00000000 00000000 "
         "00000000 0000");
}

TEST_F(PrivateStores, TheOwnListComesInTwoHalvesThatNameEachOther) {
  const Bytes carried = Packet("a0 02 02000000 02000000" + Herring + Twelve + Pelt + Sixty);
  store.Apply(carried);
  EXPECT_FALSE(store.HasList()) << "no first half";
  ASSERT_TRUE(store.BeginManage(Kind::Sell, Me, 0));
  // The list has two pelts, and a pearl that he no longer carries.
  store.Apply(Packet("a0 01 07000000 01000000" + Money + "02000000" + Pelt + Sixty + Sixty +
                     Item("67000000", "32230000", "0100000000000000") + Sixty + Sixty));
  EXPECT_TRUE(store.Pending());
  store.Apply(carried);
  EXPECT_TRUE(store.Fresh() && store.Own() && store.Packaged() && !store.Pending());
  // 101 is carried but not on offer, so its slot is 0. 102 is in both halves and gets slot 1; 103
  // is offered but no longer carried, and is appended with slot 2.
  std::vector<std::pair<int, int>> slots;
  for (const PrivateStoreRow& row : *store.Available()) slots.emplace_back(row.item.objectId, row.selectedSlot);
  EXPECT_THAT(slots, ElementsAre(std::pair(101, 0), std::pair(102, 1), std::pair(103, 2)));

  store.Apply(SellingStore());
  EXPECT_TRUE(store.Own()) << "a foreign list while the own store is set up";
  ASSERT_TRUE(store.BeginManage(Kind::Buy, Me, 0));
  // Two carried items and one wanted row make three, though both halves name the same pelt; the
  // closing 9 is the number wanted.
  store.Apply(Packet("bd 01 07000000" + Money + "01000000" + Pelt + Sixty + Sixty + "0900000000000000"));
  store.Apply(Packet("bd 02 02000000 02000000" + Herring + Twelve + Pelt + Sixty));
  EXPECT_EQ(store.Available()->size(), 3u) << "what a buying store lists is always a row of its own";
  EXPECT_EQ(store.Available()->back().orderQuantity, 9);
}

TEST_F(PrivateStores, APurchaseEndsByItsExactSumOrByAMessage) {
  // The deal is three herrings at 10. A balance of exactly 970 completes it and 971 does not;
  // message 560 completes it, 378 leaves it waiting and 129 fails it. Begun at 0, it still waits
  // at 8 and is given up at 8.1, with another notice if the money has changed in the meantime.
  const std::pair<std::function<void()>, const char*> endings[] = {
      {[&] {
         SetBag(970);
         store.Observe(1, bag, true);
       },
       "Покупка завершена."},
      {[&] { store.ServerMessage({560}); }, "Покупка завершена."},
      {[&] {
         SetBag(971);
         store.Observe(1, bag, true);
       },
       "Покупаем…"},
      {[&] { store.ServerMessage({378}); }, "Покупаем…"},
      {[&] { store.ServerMessage({129}); }, "В инвентаре нет места."},
      {[&] { store.Observe(1, bag, false); }, "Владелец закрыл лавку."},
      {[&] { store.Observe(8, bag, true); }, "Покупаем…"},
      {[&] { store.Observe(8.1, bag, true); }, "Сделка не состоялась"},
      {[&] {
         SetBag(999);
         store.Observe(8.1, bag, true);
       },
       "но инвентарь изменился"}};
  for (const auto& [end, notice] : endings) {
    SetBag(1000);
    store.Fail();
    store.Apply(SellingStore());
    Deal({{1, 3, 10}});
    end();
    EXPECT_THAT(store.Notice(), testing::HasSubstr(notice));
    const bool done = store.Notice() == "Покупка завершена.";
    // A completed purchase takes its three from the rows at once, without a new list: 20 becomes
    // 17.
    EXPECT_EQ(store.Rows()->front().item.count, done ? 17 : 20) << notice;
  }
  store.Fail();
  store.Apply(SellingStore("01000000"));
  // A package goes as a whole, 20 at 10 and 2 at 60, which is 320. Nothing is left after it, so
  // the shop counts as closed.
  Deal({{1, 20, 10}, {2, 2, 60}});
  store.CompleteTrade();
  EXPECT_EQ(store.Notice(), "Покупка завершена. В лавке больше ничего нет.");
  EXPECT_TRUE(store.Rows()->empty() && store.OwnerClosed() && !store.Fresh());
}

TEST_F(PrivateStores, ADealThatCannotBeMadeIsRefused) {
  constexpr std::int64_t Huge = std::int64_t{1} << 62;
  store.Apply(SellingStore());
  EXPECT_EQ(Refusal({}), "Обновите список лавки и выберите предметы.");
  EXPECT_EQ(Refusal({{3, 1, 10}}), "Предмет или цена изменились.");
  EXPECT_EQ(Refusal({{1, 1, 11}}), "Предмет или цена изменились.");
  EXPECT_EQ(Refusal({{1, 1, 10}, {1, 1, 10}}), "Повторяющийся предмет.");
  EXPECT_EQ(Refusal({{1, 21, 10}}), "Доступное количество изменилось.");
  // Three at 10 cost 30, one more than this.
  SetBag(29);
  EXPECT_EQ(Refusal({{1, 3, 10}}), "Недостаточно остры.");
  SetBag(1000);
  store.Apply(SellingStore("01000000"));
  EXPECT_EQ(Refusal({{1, 3, 10}}), "Пакет продаётся целиком.");
  // Row 1 is taken in full, but a package also needs row 2.
  EXPECT_EQ(Refusal({{1, 20, 10}}), "Выберите все предметы пакета.");
  store.Apply(BuyingStore());
  EXPECT_EQ(Refusal({{2, 1, 60}}), "Предмет отсутствует в вашем инвентаре.");

  Manage(Kind::Sell);
  EXPECT_EQ(Refusal({{2, 3, 1}}), "Недостаточно предметов.");
  EXPECT_EQ(Refusal({{1, 1, 1}}, false, std::string(30, 'a')), "Вывеска: не более 29 символов.");
  // Four of twenty passes the quantity check, but 4 times 2^62 is 2^64, so the sum has to fail
  // instead of wrapping.
  EXPECT_THROW(Requests::Quote(store, bag, {{1, 4, Huge}}, false, ""), OverflowError);
  Manage(Kind::Buy);
  EXPECT_EQ(Refusal({{1, 100, 11}}), "Недостаточно остры.");
  EXPECT_EQ(Refusal({{1, 1, 1}}, true), "Скупка не поддерживает пакетную продажу.");
  store.ObserveShared(packets::InventoryLimits(100, 100, 50, 50, 3, 0));
  EXPECT_EQ(Refusal({{1, 1, 1}}), "Серверный лимит лавки не получен или превышен.");
}

TEST_F(PrivateStores, AQuoteGoesStaleWithTheListAndTheBag) {
  // Even the same list applied again makes a quote stale, and so does a balance higher by one.
  const std::function<void()> changes[] = {[&] { store.Apply(SellingStore()); }, [&] { SetBag(1001); },
                                           [&] { store.Close(); }, [&] { store.BeginView(Other, 0); }};
  for (const auto& change : changes) {
    store.Show(Me);
    store.Fail();
    store.Apply(SellingStore());
    // Quoted afresh from the bag as it is now, so the 1001 left by an earlier round does no harm.
    const auto quote = Requests::Quote(store, bag, {{1, 1, 10}}, false, "");
    change();
    EXPECT_FALSE(store.BeginQuote(quote, bag, 0));
  }
}

TEST_F(PrivateStores, OpeningAndClosingAreConfirmedByWhatTheCharacterDoes) {
  Manage(Kind::Sell);
  Deal({{1, 1, 1}});
  store.Fail("Рядом стоит другая лавка.");
  Deal({{1, 1, 1}}, /*packaged=*/true);
  const std::int64_t opening = store.OperationGeneration();
  store.ObserveOwnOperation(Me, StoreOperation::Sell);
  EXPECT_TRUE(store.Pending()) << "not as a package";
  store.ObserveOwnOperation(Me, StoreOperation::PackageSell);
  EXPECT_EQ(store.Notice(), "Сервер подтвердил открытие лавки.");
  ASSERT_TRUE(store.BeginQuit(0));
  // The number belongs to the opening, which is over; a late failure of it must not end the
  // closing now under way.
  EXPECT_FALSE(store.FailOperation(opening, "late"));
  store.ObserveOwnOperation(Me, StoreOperation::None);
  EXPECT_EQ(store.Notice(), "Сервер подтвердил закрытие лавки.");
}

TEST_F(PrivateStores, SurviveDamage) {
  ExpectSurvivesDamage(store, {SellingStore(), BuyingStore(), Packet("a2 09000000 61000000")});
  // The second half of an own list counts only after a request, so one is opened before the halves
  // are damaged.
  ASSERT_TRUE(store.BeginManage(Kind::Buy, Me, 0));
  ExpectSurvivesDamage(store, {Packet("bd 01 07000000" + Money + "01000000" + Pelt + Sixty + Sixty + Ten),
                               Packet("bd 02 02000000 02000000" + Herring + Twelve + Pelt + Sixty)});
}

}  // namespace
}  // namespace orvessa
