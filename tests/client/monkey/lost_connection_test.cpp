/*
 * Cuts the connection in the middle of what a player is doing and checks what he finds once the
 * client is back. Each Pursuit names a member that begins an activity, the place where he belongs
 * afterwards and, if needed, a member that undoes it. The parameterised test runs begin,
 * LoseConnection and end twice, comparing name, place and worth. The remaining tests look at chat,
 * drafts and a letter across the same loss.
 */
#include "controls/control_features.h"
#include "state/messages/chat.h"
#include "support/client/careful_player.h"
#include "support/client/window_rig.h"
#include "windows/shared/amounts.h"

namespace orvessa {
namespace {

// The price has to match what the store asks, or a purchase would change Worth.
constexpr int Herring = 9002, HerringPrice = 10;
constexpr WorldPosition Pasture{79000, 148000}, Pass{82000, -115000, -1000};

struct LostConnectionRig : WindowRig {
  LostConnectionRig() : WindowRig({}, SandboxOptions::AllInhabitants) {
    Command("give 57 10000");
    Command("give 9002 20");
  }

  void Attack() {
    Command("teleport pasture");
    Until([&] { return Sees("#hud-nearby-target-0"); });
    player.Tap("#hud-nearby-target-0");
    player.Tap("#hud-nearby-target-0");
    CombatInteraction& combat = features.controls->combat;
    Until([&] { return combat.Engaged(combat.TargetId()); });
  }
  void BuyHerrings() {
    Command("market");
    Command("target Зорян");
    features.controls->combat.privateStoreInteraction(client.stores.TargetId()).Detach();
    Advance(2);
    Tap("#private-store-pick-1");
    Type("#private-store-amount-1", "12");
    LookAtScreen(player);
    // Returns without waiting for the answer, so the purchase may or may not be made when the
    // connection goes.
    player.Tap("#private-store-trade");
  }
  // Finds the first entry with this item and returns its key, the object id that the selectors
  // need. The item must be in the bag, because a search without a hit has no key to return.
  std::int32_t ObjectOf(int itemId) const {
    const auto& items = *client.stores.inventorySkills.Items();
    return std::ranges::find(items, itemId, [](const auto& entry) { return entry.second->itemId; })->first;
  }
  std::int32_t Herrings() const { return ObjectOf(Herring); }
  void OfferHerrings() {
    Command("invite-trade Торвин");
    Tap("#trade-invitation-accept");
    Advance(1);
    Tap(Concat("#trade-inventory-", Herrings()));
    Tap("#commerce-trade-add");
    EXPECT_TRUE(Enabled("#commerce-confirm"));
  }
  void StoreHerrings() {
    Visit("deposit");
    Tap(Concat("#commerce-add-", Herrings()));
    LookAtScreen(player);
    player.Tap("#commerce-go");
  }
  void FetchHerrings() {
    Visit("withdraw");
    // The deposit may have been lost with the connection; then there is nothing to take back.
    if (!Sees(".commerce-add")) return;
    Tap(".commerce-add");
    Tap("#commerce-go");
  }
  void CrossBorder() {
    Command("teleport 82550 148200");
    Until([&] { return client.InWorld(); });
    // Held only after the first teleport has ended, so that just the crossing stays in preparation
    // long enough to be interrupted.
    world.held = true;
    Command("teleport 82000 -115000 -1000");
    Until([&] { return world.preparing; });
  }

  void LoseConnection() {
    // Owning the old session keeps its address in use, so a new session cannot compare equal to
    // it.
    const std::shared_ptr<GameSession> lost = client.session;
    servers.CutConnections();
    // Without this wait the next one could still see the old connection in the world and finish
    // before the loss is noticed.
    Until([&] { return client.session != lost || client.reconnecting; });
    world.held = false;
    Until([&] {
      clock.Advance(0.01);
      return client.InWorld() && !client.busy && !client.reconnecting;
    });
    Settle();
  }
  // Value of the money and the herrings, which is the same whether or not the last deal was made.
  std::int64_t Worth() const {
    // Buying 12 herrings takes 120 from the money and adds 12 * 10 = 120 in goods, so the sum
    // stays.
    const InventorySkillsStore& bag = client.stores.inventorySkills;
    return bag.Ostra() + HerringPrice * ServiceItemCount(bag, Herring);
  }
};

struct Pursuit {
  const char* name;
  void (LostConnectionRig::*begin)();
  WorldPosition place = SandboxSquare;
  void (LostConnectionRig::*end)() = nullptr;
  std::int64_t fee = 0;  // that may have been paid before the connection was lost
};

class LostConnection : public testing::TestWithParam<Pursuit> {};
INSTANTIATE_TEST_SUITE_P(, LostConnection,
                         testing::Values(Pursuit{"Fight", &LostConnectionRig::Attack, Pasture},
                                         Pursuit{"Trade", &LostConnectionRig::OfferHerrings},
                                         Pursuit{"PrivateStore", &LostConnectionRig::BuyHerrings},
                                         Pursuit{"Warehouse", &LostConnectionRig::StoreHerrings, SandboxSquare,
                                                 &LostConnectionRig::FetchHerrings, 30},
                                         Pursuit{"BorderCrossing", &LostConnectionRig::CrossBorder, Pass}),
                         [](const auto& info) { return info.param.name; });

TEST_P(LostConnection, BringsThePlayerBackWithAllHeHadAndHeCanDoTheSameAgain) {
  const Pursuit& pursuit = GetParam();
  LostConnectionRig rig;
  const std::string name = rig.client.stores.world.Player()->name;
  const std::int64_t worth = rig.Worth();
  // The second round shows that the activity can be begun anew after a return. Fees add up: at 30
  // a round the lower bound is 30 below the start after round one and 60 below it after round two.
  // Any gain, such as doubled goods, fails the upper bound.
  for (int round = 1; round <= 2; ++round) {
    (rig.*pursuit.begin)();
    rig.LoseConnection();
    if (pursuit.end) (rig.*pursuit.end)();

    const WorldEntity& player = *rig.client.stores.world.Player();
    EXPECT_EQ(player.name, name);
    EXPECT_NEAR(player.position.x, pursuit.place.x, 1500);
    EXPECT_NEAR(player.position.y, pursuit.place.y, 1500);
    EXPECT_LE(rig.Worth(), worth);
    EXPECT_GE(rig.Worth(), worth - round * pursuit.fee);
    EXPECT_TRUE(rig.Enabled("#hud-global-menu"));
  }
}

TEST(AfterALostConnection, ThePlayerReadsWhatWasSaidBefore) {
  LostConnectionRig rig;
  rig.Command("say 0 Встречаемся у маяка");
  rig.LoseConnection();
  EXPECT_TRUE(rig.Sees("у маяка"));
}

TEST(AfterALostConnection, ThePlayerGoesOnWithHisHalfWrittenLines) {
  LostConnectionRig rig;
  const auto say = [&](std::string_view field) {
    rig.player.Get(field)->Focus();
    rig.player.PressKey(Key::Enter);
    return rig.Sent("49");
  };
  rig.Command("party");
  rig.Tap("#hud-chat-tab-3");
  rig.Type("#hud-chat-input", "Жду у ворот");
  rig.Open(GameWindowKind::Chat);
  rig.Tap("#chat-channel-3");
  rig.Type("#chat-message", "Ключ у меня");
  rig.LoseConnection();
  rig.Command("party");
  EXPECT_THAT(say("#hud-chat-input"), testing::ElementsAre(support::Wire("49 'Жду у ворот' 03000000 00")));
  rig.Open(GameWindowKind::Chat);
  EXPECT_THAT(say("#chat-message"), testing::ElementsAre(support::Wire("49 'Ключ у меня' 03000000 00")));

  // He has written nothing yet, and begins before the client knows of a party.
  rig.LoseConnection();
  for (const char* field : {"#hud-chat-input", "#chat-message"}) {
    rig.Type(field, "Я снова тут");
    // Enter must send nothing yet, rather than send the line somewhere else.
    EXPECT_THAT(say(field), testing::IsEmpty());
    rig.Open(GameWindowKind::Chat);
  }
}

TEST(AfterALostConnection, ThePlayerGoesOnWithHisLetter) {
  LostConnectionRig rig;
  const auto write = [&] {
    rig.Open(GameWindowKind::Mail);
    rig.Tap("#mail-tab-compose");
    return rig.player.Get<TextField>("#mail-recipient");
  };
  write();
  rig.Type("#mail-recipient", "Эйра");
  rig.LoseConnection();
  EXPECT_EQ(write()->Value(), "Эйра");
  rig.Mute("d063");
  rig.Tap("#mail-review-send");
  rig.Tap("#mail-confirm-send");
  rig.LoseConnection();
  // The letter was confirmed just before this loss, yet its recipient must still be there.
  EXPECT_EQ(write()->Value(), "Эйра");
}

}  // namespace
}  // namespace orvessa
