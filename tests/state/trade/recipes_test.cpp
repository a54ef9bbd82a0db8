/*
 * Checks the recipe requests byte for byte, then drives a RecipesStore through the book, crafting
 * and a workshop with server packets spelled in hex. Small builders at the top make those packets.
 * The tests start a request with a Begin call, hand packets to Apply, and read Pending, Notice and
 * View to see which answer settles the request and which leaves it waiting. The last test puts the
 * same packets through the damage check.
 */
#include "state/recipes/recipes_store.h"

#include <gmock/gmock.h>

#include "runtime/text.h"
#include "state/recipes/recipes_requests.h"
#include "state/world/world_entity.h"
#include "support/hex.h"
#include "support/state/damage.h"

namespace orvessa {
namespace {

using Operation = RecipeOperation;
using Requests = RecipesRequests;
using testing::ElementsAre;

constexpr std::int32_t Me = 7;

Bytes Packet(const std::string& hex) { return support::FromHex(hex); }

const std::string Zeros8 = "0000000000000000", Sixty = "0000000000004e40";  // 60.0
const std::string OwnOffering = "00" + Zeros8 + Sixty + "00" + Zeros8 + "00";
const std::string ShopOffering = Zeros8 + "00" + Zeros8 + Zeros8 + "00" + Zeros8 + "00";
// The count 2 comes first, then each recipe id with a running number.
const std::string TwoRecipes = "02000000 0b000000 01000000 0c000000 02000000";  // 11 and 12
// The price takes eight bytes, unlike the ids: 64 followed by seven zero bytes is 100.
const std::string OneFee = "01000000 0c000000 00000000 6400000000000000";       // 100 for 12

Bytes Book(const std::string& type = "00000000") { return Packet("dc" + type + "c8000000" + TwoRecipes); }
// The status tells two answers apart: ffffffff answers a question for details, 01000000 reports a
// finished item.
Bytes Details(const std::string& status) {
  return Packet("dd 0b000000 00000000 32000000 c8000000" + status + OwnOffering);
}
// The player has more money than fits into 32 bits.
Bytes OwnShop() { return Packet("de 07000000 ffffffff 00000000" + TwoRecipes + OneFee); }
Bytes ShopList() { return Packet("df 09000000 32000000 c8000000 e803000000000000" + OneFee); }
Bytes ShopDetails() { return Packet("e0 09000000 0c000000 28000000 c8000000 ffffffff" + ShopOffering); }

TEST(Recipes, RequestsHaveTheirBytes) {
  const std::pair<Bytes, std::string> cases[] = {
      {Requests::Book(1), "b5 01000000"},
      {Requests::Delete(11), "b6 0b000000"},
      {Requests::Details(11), "b7 0b000000"},
      {Requests::MakeSelf(11), "b8 0b000000"},
      {Requests::ManageShop(), "b9"},
      {Requests::ShopMessage("a"), "ba 6100 0000"},
      {Requests::SetShop({{11, 5}, {12, 0}}), "bb 02000000 0b000000 0500000000000000 0c000000 0000000000000000"},
      {Requests::QuitShop(), "bc"},
      {Requests::ShopDetails(9, 12), "be 09000000 0c000000"},
      {Requests::MakeShop(9, 12), "bf 09000000 0c000000 0000000000000000"},
      {Requests::ShopList(), "c0"},
  };
  // The spaces only group the fields for the reader, so they are removed before comparing with the
  // plain hex.
  for (const auto& [bytes, expected] : cases) EXPECT_EQ(Hex(bytes), Replace(expected, " ", ""));
  // Each call breaks one rule, such as an empty shop or recipe 11 priced twice. 2147483648 is one
  // more than a signed 32-bit number can hold.
  const std::function<void()> refused[] = {[] { Requests::Book(2); },
                                           [] { Requests::Details(0); },
                                           [] { Requests::SetShop({}); },
                                           [] { Requests::SetShop({{11, 5}, {11, 6}}); },
                                           [] { RecipePrice(1, -1); },
                                           [] { RecipePrice(1, 2'147'483'648); },
                                           [] { Requests::ShopMessage(std::string(30, 'a')); }};
  for (const auto& refuse : refused) EXPECT_THROW(refuse(), Error);
}

TEST(Recipes, AreMadeOnceForEachAnswer) {
  RecipesStore store;
  ASSERT_TRUE(store.BeginBook(0, 0));
  store.Apply(Book("01000000"));
  EXPECT_TRUE(store.Pending()) << "the other book";
  store.Apply(Book());
  EXPECT_THAT(*store.Book(), ElementsAre(11, 12));
  EXPECT_FALSE(store.BeginMakeSelf(0)) << "without details";

  ASSERT_TRUE(store.BeginDetails(11, 0));
  store.Apply(Details("01000000"));
  EXPECT_TRUE(store.Pending()) << "a result is no answer to a question";
  store.Apply(Details("ffffffff"));
  EXPECT_EQ(store.Details()->chance, 60);
  ASSERT_TRUE(store.BeginMakeSelf(0) && !store.BeginMakeSelf(0));
  store.Apply(Details("ffffffff"));
  EXPECT_TRUE(store.Pending());
  store.Apply(Details("01000000"));
  EXPECT_EQ(store.Notice(), "Сервер подтвердил создание предмета.");
  EXPECT_TRUE(store.DetailsFresh()) << "the next one needs no question";

  // The book that comes back still lists recipe 11, so it ends the request without proving the
  // deletion.
  ASSERT_TRUE(store.BeginDelete(11, 0));
  store.Apply(Book());
  EXPECT_EQ(store.Notice(), "Книга обновлена; удаление не подтверждено.");
  ASSERT_TRUE(store.BeginBook(0, 10));
  store.Observe(18);
  EXPECT_TRUE(store.Pending());
  // Closing does not forget the request: its late answer is swallowed once, and the next book,
  // which nobody asked for, opens the view.
  store.Close();
  store.Apply(Book());
  EXPECT_EQ(store.View(), RecipeView::None) << "the player has closed it meanwhile";
  store.Apply(Book());
  EXPECT_EQ(store.View(), RecipeView::Book) << "the server opens it";
  store.Close();
  store.Apply(OwnShop());
  EXPECT_EQ(store.View(), RecipeView::ManageShop) << "a basic action has asked for it";
  EXPECT_TRUE(store.ManageFresh());
}

TEST(Recipes, AWorkshopOpensAndOrdersNeedNewDetailsEachTime) {
  RecipesStore store;
  ASSERT_TRUE(store.BeginManage(0));
  store.Apply(OwnShop());
  EXPECT_THAT(store.Registered(), ElementsAre(RecipePrice(12, 100)));
  EXPECT_FALSE(store.BeginSetShop({{13, 1}}, "", 0)) << "not in his book";
  ASSERT_TRUE(store.BeginSetShop({{11, 1}}, "", 0));
  // A failure ends the pending request, so the same order can begin again.
  store.Fail("Рядом стоит другая лавка.");
  ASSERT_TRUE(store.BeginSetShop({{11, 1}}, "", 0));
  // None leaves the request waiting; the Manufacture operation is what confirms the shop.
  store.ObserveOperation(Me, StoreOperation::None);
  EXPECT_TRUE(store.Pending());
  store.ObserveOperation(Me, StoreOperation::Manufacture);
  EXPECT_EQ(store.Notice(), "Сервер подтвердил открытие мастерской.");

  store.Apply(ShopList());
  // Forty letters, each written as 6100, are longer than a sign may be; the title keeps the first
  // MaximumSign of them.
  EXPECT_FALSE(store.Apply(Packet("e1 09000000" + Replace(std::string(40, 'a'), "a", "6100") + "0000")));
  EXPECT_EQ(store.ShopTitle(), std::string(RecipesStore::MaximumSign, 'a'));
  ASSERT_TRUE(store.BeginShopDetails(12, 0));
  store.Apply(ShopDetails());
  EXPECT_EQ(store.ShopMp(), 40);
  ASSERT_TRUE(store.BeginMakeShop(0));
  // This answer ends the order but does not count as new details, so a second order is refused.
  store.Apply(ShopDetails());
  EXPECT_FALSE(store.Pending() || store.BeginMakeShop(0));
}

// The sign of a workshop also belongs to the world, so the store does not call that packet its own.
struct WithSigns : RecipesStore {
  bool Apply(ByteSpan packet) {
    const std::string before = ShopTitle();
    // The base Apply returns false for a sign, so a changed title is what shows that the packet
    // was taken.
    return RecipesStore::Apply(packet) || ShopTitle() != before;
  }
};

TEST(Recipes, SurviveDamage) {
  WithSigns store;
  ExpectSurvivesDamage(store, {Book(), Details("00000000"), OwnShop(), ShopList(), ShopDetails()});
  store.Apply(ShopList());
  // With a question pending, the same details packet is damaged while the store is waiting for it.
  ASSERT_TRUE(store.BeginShopDetails(12, 0));
  ExpectSurvivesDamage(store, {ShopDetails()});
}

}  // namespace
}  // namespace orvessa
