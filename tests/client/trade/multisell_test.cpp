/*
 * Exchanges items in the multisell window and checks the amounts, the warnings and the state of
 * the confirm button. The fixture reads the typed amount from the field and the held items from
 * the client's stores, so the tests compare what the window says with what has really changed
 * hands. Some tests mute the exchange request or hand in packets themselves, to play a silent
 * server or a changed list.
 */
#include "sandbox/packets/message_packets.h"
#include "sandbox/packets/multisell_packets.h"
#include "support/client/window_rig.h"
#include "trade/multisell/multisell_panel.h"
#include "windows/shared/amounts.h"

namespace orvessa {
namespace {

using testing::SizeIs;

struct Barter : testing::Test {
  const std::string& Typed() const { return rig.player.Get<TextField>("#multisell-amount")->Value(); }
  std::int64_t Held(int itemId) const { return ServiceItemCount(rig.client.stores.inventorySkills, itemId); }

  WindowRig rig;
  MultiSellPanel& panel = rig.windows.Get<MultiSellPanel>();
};

TEST_F(Barter, ThingsBecomeOtherThings) {
  rig.Command("give 9007 9");
  const std::int64_t potions = Held(1539);
  rig.Visit("multisell");
  // Nine shells at two each allow 4 exchanges, since the odd one is left over. Each brings 5
  // potions, which makes 20.
  rig.Tap("#multisell-maximum");
  EXPECT_EQ(Typed(), "4") << "two shells for each";
  rig.Tap("#multisell-confirm");
  EXPECT_TRUE(rig.Sees("Обмен выполнен"));
  EXPECT_EQ(Held(9007), 1);
  EXPECT_EQ(Held(1539), potions + 20);
  rig.Tap("#multisell-confirm");
  EXPECT_TRUE(rig.Sees("Не хватает вещей"));
}

TEST_F(Barter, AnEnchantedThingThatWouldBeTakenIsNamed) {
  rig.Command("takeoff 9101");
  rig.Command("enchanted 9101 7");
  rig.Visit("multisell");
  rig.Tap("#multisell-offer-5");
  EXPECT_TRUE(rig.Sees("(+7)"));
  // With a plain one in the bag the enchanted one is no longer what would be taken, so the warning
  // goes.
  rig.Command("give 9101");
  rig.Advance(1);
  EXPECT_FALSE(rig.Sees("(+7)"));
}

TEST_F(Barter, StepsBeginAnewFromWhatCannotBeRead) {
  rig.Visit("multisell");
  rig.Type("#multisell-amount", "");
  EXPECT_TRUE(rig.Sees("Введи целое положительное") && !rig.Enabled("#multisell-confirm"));
  rig.Tap("#multisell-more");
  EXPECT_EQ(Typed(), "1");
  // This is the largest 32-bit amount, and a further step must leave it as it is instead of
  // overflowing.
  rig.Type("#multisell-amount", "2147483647");
  rig.Tap("#multisell-more");
  EXPECT_EQ(Typed(), "2147483647");
}

TEST_F(Barter, AfterSilenceItIsLockedUntilAnotherList) {
  rig.Visit("multisell");
  rig.Mute("b0");
  rig.Tap("#multisell-offer-9");
  rig.Tap("#multisell-confirm");
  rig.Advance(16);
  EXPECT_TRUE(rig.Sees("Ответ пока не получен") && !rig.Enabled("#multisell-confirm"));
  EXPECT_THAT(rig.Sent("b0"), SizeIs(1));
  rig.Visit("multisell");
  EXPECT_TRUE(rig.Enabled("#multisell-confirm"));
  rig.Tap("#multisell-confirm");
  // The second request is still muted. The system message alone ends the wait and unlocks the
  // button.
  rig.Receive(packets::SystemMessage({1860}));
  EXPECT_TRUE(rig.Sees("Сообщение сервера #1860") && rig.Enabled("#multisell-confirm"));
}

TEST_F(Barter, TheListAgainKeepsTheSelectedOffer) {
  rig.Visit("multisell");
  rig.Tap("#multisell-offer-9");
  rig.Tap("#multisell-confirm");
  std::vector<ExchangeEntry> offers;
  for (const auto& entry : *panel.store.Entries()) offers.push_back(*entry);
  // Takes one offer out and numbers the rest from 1 again, as a new list would. The selected offer
  // therefore changes its id, from 9 to 8 and then to 7, and has to be recognised by something
  // else.
  const auto receive = [&](std::size_t gone) {
    offers.erase(offers.begin() + gone);
    for (int id = 0; ExchangeEntry & offer : offers) offer.id = ++id;
    rig.Receive(packets::MultiSell({.listId = panel.store.ListId(), .entries = offers}));
  };
  receive(0);
  EXPECT_TRUE(rig.player.Get("#multisell-offer-8")->HasClass("selected"));
  rig.Command("invite-party");
  receive(0);
  rig.Tap("#party-invitation-reject");
  EXPECT_TRUE(rig.player.Get("#multisell-offer-7")->HasClass("selected"));
  // Index 6 is the selected offer itself, now number 7. With it gone, the selection falls back to
  // the first.
  receive(6);
  EXPECT_TRUE(rig.player.Get("#multisell-offer-1")->HasClass("selected"));
}

TEST_F(Barter, PagesHoldSixteenOffersOrThirtyTwoLines) {
  MultiSellStore::List entries;
  const auto add = [&entries](int count, int lines) {
    for (int i = 0; i < count; ++i)
      entries.push_back(std::make_shared<ExchangeEntry>(ExchangeEntry{.products = ExchangeLines(lines)}));
  };
  add(17, 1);
  add(1, 40);
  add(2, 16);
  std::vector<int> counts;
  // The 17 short offers fill a page of 16 and leave one. The offer of 40 lines does not fit beside
  // it and gets a page to itself, although it exceeds the limit. Two offers of 16 lines make
  // exactly 32 and share a page.
  for (const auto& page : MultiSellPanel::OfferPages(entries)) counts.push_back(page.count);
  EXPECT_THAT(counts, testing::ElementsAre(16, 1, 1, 2));
}

}  // namespace
}  // namespace orvessa
