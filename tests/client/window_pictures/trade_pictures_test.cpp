// Keeps the windows of trade in build/pictures, for people to look at.
#include "inventory/panel/inventory_skills_panel.h"
#include "support/client/damaged_resources.h"
#include "support/client/window_rig.h"
#include "trade/shop/commerce_panel.h"

namespace orvessa {
namespace {

struct TradePictures : testing::Test {
  // Runs after the rig has been built, so each test starts with money and goods to sell or
  // deposit.
  TradePictures() {
    for (const char* line : {"give 57 1280000", "give 9001 14", "give 1458 30", "give 9241", "give 9301 2"})
      rig.Command(line);
  }
  WindowRig rig{{.graphics = Graphics::Offscreen}, /*inhabitants=*/24};
};

TEST_F(TradePictures, Shop) {
  rig.Visit("shop");
  // Names the base class on purpose: WindowRig has a Picture of its own, which also changes the
  // language.
  rig.ClientRig::Picture("shop-open");
  for (const char* tap : {"#commerce-add-1539", "#commerce-add-9001", "#commerce-add-9110"}) rig.Tap(tap);
  // The field belongs to goods already in the deal, so the amount can be typed only after they are
  // added.
  rig.Type("#commerce-amount-1539", "20");
  rig.Picture("shop");
  rig.Tap("#commerce-goods-icons");
  rig.Tap("#commerce-deal-icons");
  rig.Picture("shop-icons");
  rig.Tap("#commerce-item-1539");
  rig.player.Wait(0.4);
  rig.ClientRig::Picture("shop-card");  // in one language only: a change would close the card
}

TEST_F(TradePictures, Warehouse) {
  rig.Visit("deposit");
  rig.Tap(".commerce-add");
  rig.Picture("warehouse");
}

TEST_F(TradePictures, PlayerTrade) {
  rig.Command("invite-trade Торвин");
  rig.Picture("trade-invitation");
  rig.Tap("#trade-invitation-accept");
  rig.Advance(1);
  rig.Tap(".item-cell");
  rig.Picture("trade");
  // Clears the pick and calls the trade off, since the list of players to trade with is pictured
  // without a trade going on.
  rig.Tap("#commerce-clear-pick");
  rig.Tap("#commerce-cancel");
  // Detach lets the returned task run on with nobody waiting for it, so Settle has to give it time
  // before the picture.
  rig.features.panel->slot.openPlayerTrade().Detach();
  rig.Settle();
  rig.Picture("trade-players");
}

TEST_F(TradePictures, Barter) {
  rig.Visit("multisell");
  rig.Picture("multisell");
}

TEST_F(TradePictures, ItemShop) {
  rig.Command("item-shop");
  rig.Tap("#prime-add-4");
  rig.Picture("item-shop");
  rig.Tap("#prime-shop-gift");
  rig.Picture("item-shop-gift");
}

// Without their sheets, these windows are drawn in immediate mode.
TEST(TradeFallbackPictures, WithoutTheirSheets) {
  // Must be made before the rig, so that the sheets are already damaged when the windows load
  // them, and it outlives the rig because locals are destroyed in reverse order.
  const DamagedResources damaged{"MobileInterface/Commerce.css", "MobileInterface/MultiSell.css"};
  WindowRig rig{{.graphics = Graphics::Offscreen}, /*inhabitants=*/6};
  rig.expectsErrors = true;
  // Draws one more frame so that the picture has the current state of windows that are drawn anew
  // in each frame.
  const auto keep = [&rig](std::string_view name) {
    rig.player.Frame();
    rig.ClientRig::Picture(name);
  };
  rig.Visit("shop");
  keep("fallback-shop");
  // A window in immediate mode has no elements to find by a selector, so the tap goes to a point
  // on the screen.
  rig.player.Tap({300, 240});
  rig.Settle();
  keep("fallback-amount");
  rig.Visit("multisell");
  keep("fallback-multisell");
  rig.Command("invite-trade Торвин");
  rig.Tap("#trade-invitation-accept");
  rig.Advance(1);
  keep("fallback-trade");
}

}  // namespace
}  // namespace orvessa
