/*
 * Fills windows with up to 1000 things from a display of about 2000 items, and checks that their
 * names and pictures arrive and that the loading then comes to rest. The fixture writes long craft
 * tables, builds the client and then activates the display. A test feeds the client packets or
 * opens a window, looks through what it shows until no placeholder is in sight, and ends with a
 * check that the provider's counters stand still. Lists sent by packet come twice, with ids 1 to
 * 1000 and then 1001 to 2000, so the second round needs names that the first did not bring.
 */
#include <set>

#include "data/catalog/display_data_provider.h"
#include "data/tables/sidebar_definitions.h"
#include "inventory/panel/inventory_skills_panel.h"
#include "sandbox/packets/commerce_packets.h"
#include "sandbox/packets/inventory_packets.h"
#include "sandbox/packets/message_packets.h"
#include "sandbox/packets/packet_fields.h"
#include "support/client/damaged_resources.h"
#include "support/client/window_rig.h"
#include "support/data/display_site.h"
#include "trade/private_stores/private_stores_window.h"

namespace orvessa {
namespace {

using testing::SizeIs;

// Last is an id and belongs to the range. It is twice AtOnce, so the batches that start at 1 and
// at Last - AtOnce + 1 = 1001 neither overlap nor leave a gap.
constexpr int Last = 2000, PerPage = 50, AtOnce = 1000;

std::string NameOf(int id) { return Concat("Вещь ", id); }

// Tables by which the random craft can make every item.
struct LongTables : DamagedResources {
  LongTables() : DamagedResources({}) {
    const FilePath file = ResourceFolder() / "MobileWindows/sidebar-definitions.json";
    auto data = FromJson<SidebarDefinitionData>(AsText(ReadFile(file, 1 << 24)));
    // The old rewards must go first, because the craft test counts its hits and pages against
    // exactly the ids 1 to 2000.
    data.craft.rewards.clear();
    for (int id = 1; id <= Last; ++id) data.craft.rewards.push_back({.id = id, .count = 1});
    WriteFileSafely(file, ToJson(data));
  }
};

// A display with more items than any cache holds, and with icons on 40 small pages.
class ManyThings : public testing::Test {
 protected:
  ManyThings() {
    display.PublishItems(Last + 1, PerPage);
    provider = display.Activate();
  }

  static std::vector<InventoryItem> Things(int first) {
    std::vector<InventoryItem> things;
    for (int id = first; id < first + AtOnce; ++id) things.push_back({.objectId = id, .itemId = id, .count = 1});
    return things;
  }

  // True when everything in sight has its icon and its name.
  bool IsWhole(const Ref<Element>& view) const {
    // An empty view counts as whole, since no element in it can fail. A caller that may look
    // before anything is built needs a second condition, as the craft test has with the name of
    // item 1.
    return std::ranges::all_of(view->FindAll<ui::Image>(), [](const auto& image) { return image->HasPicture(); }) &&
           std::ranges::none_of(view->FindAll<Label>(),
                                [](const auto& label) { return label->ShownText().starts_with("Предмет #"); });
  }
  // Scrolls through a list from top to bottom, and returns the names that it shows. A name that arrives late rebuilds
  // the window.
  std::set<std::string> LookThrough(std::string_view list) {
    std::set<std::string> names;
    // The list is looked up at each use, because a rebuild of the window may replace the scroller
    // between two frames.
    const auto scroller = [&] { return rig.player.Get<ListView>(list)->Scroller(); };
    for (float at = 0;; at += scroller()->Viewport()->LayoutRect().height) {
      scroller()->ScrollTo({0, at});
      rig.player.Frame();
      rig.Until([&] { return IsWhole(scroller()); });
      for (const Ref<Label>& label : scroller()->FindAll<Label>())
        if (label->ShownText().starts_with("Вещь ")) names.emplace(label->ShownText());
      // The end is tested after the names were read, so the last stretch is not lost. With a limit
      // of 250 and a viewport of 100 the stops are 0, 100, 200 and 300, and the names at 300 still
      // count. Names seen at two stops fall together in the set.
      if (at >= scroller()->Limit().y) return names;
    }
  }
  // Checks that nothing more is requested once all names are there.
  void ExpectRest() {
    const auto asked = [&] { return std::pair(provider->LoadingLookups(), provider->Revision()); };
    constexpr double Rest = 1;  // longer than a window waits before it is rebuilt
    rig.Until([&, before = asked(), since = rig.engine.frame.now]() mutable {
      const auto now = asked();
      // Each change of the pair sets the start of the rest to the present frame, so the wait ends
      // only after more than one second without any change. The lambda keeps both values between
      // polls and is therefore mutable.
      if (std::exchange(before, now) != now) since = rig.engine.frame.now;
      return rig.engine.frame.now - since > Rest;
    });
    const auto before = asked();
    rig.player.Wait(3);
    EXPECT_EQ(asked(), before);
  }

  // Members are built in this order, so the tables lie on disk before the rig starts and can read
  // them. The display is filled later, in the constructor's body, when the rig already exists.
  const LongTables tables;
  support::DisplaySite display;
  WindowRig rig;
  std::shared_ptr<MobileDisplayDataProvider> provider;
};

TEST_F(ManyThings, FillABag) {
  for (const int first : {1, Last - AtOnce + 1}) {
    rig.Receive(packets::ItemListStart(AtOnce));
    rig.Receive(packets::ItemList(Things(first)));
    rig.features.panel->Show(PanelTab::Inventory);
    rig.Settle();
    LookThrough("#inventory-item-grid");
    ExpectRest();
  }
}

TEST_F(ManyThings, FillAShop) {
  for (const int first : {1, Last - AtOnce + 1}) {
    PricedItems goods;
    for (const InventoryItem& thing : Things(first)) goods.push_back({.item = thing, .price = 1});
    rig.Receive(packets::MerchantBuyList(1, 1, 0, goods));
    EXPECT_THAT(LookThrough("#commerce-goods"), SizeIs(AtOnce));
    ExpectRest();
  }
}

TEST_F(ManyThings, CanBeLookedForInTheOwnStore) {
  // The sandbox leaves this request unanswered, so the lists that the store shows are those that
  // offer sends.
  rig.Mute("56");
  const auto offer = [&](const std::vector<InventoryItem>& things) {
    rig.windows.Get<PrivateStoresWindow>().OpenPrivateStoreAction(PrivateStoresWindow::BuyAction).Detach();
    rig.Settle();
    const auto packet = [](int part) { return packets::Begin(PrivateStoreOpcode::OwnBuyList).C(part); };
    WireWriter carried = packet(2).D(things.size()).D(things.size());
    for (const InventoryItem& thing : things) carried.B(packets::ItemRecords({thing})).Q(9);
    rig.Receive(packet(1).D(rig.client.stores.world.PlayerId()).Q(1000).D(0).Bytes());
    rig.Receive(carried.Bytes());
  };
  const auto search = [&](const std::string& text) {
    rig.player.Get<TextField>("#private-store-search")->SetValue(text);
  };
  offer({});
  search("вещь");
  for (const int first : {1, Last - AtOnce + 1}) {
    std::vector<InventoryItem> things = Things(first);
    for (InventoryItem& thing : things) thing.enchant = thing.itemId % 10;
    offer(things);
    // The name of that item has not arrived yet.
    const int slot = AtOnce - 1;
    // The id is first + 998, which is 999 in the first round and 1999 in the second. Both end in
    // 9, so both carry +9, and both are the 999th thing of their batch, which is row 999.
    search(Concat("вещь ", first + slot - 1, " +9"));
    rig.Until([&] {
      // This runs at every poll: while the name is still on its way, the window must not claim
      // that nothing was found.
      EXPECT_FALSE(rig.Sees("Ничего не найдено"));
      return rig.Sees(Concat("#private-store-row-", slot));
    });
    search("");
    EXPECT_THAT(LookThrough("#private-store-goods"), SizeIs(AtOnce));
    ExpectRest();
  }
}

TEST_F(ManyThings, MayComeOutOfTheRandomCraft) {
  rig.Open(GameWindowKind::RandomCraft);
  rig.Tap("#sidebar-craft-tab-2");
  rig.Until([&] { return rig.Sees(NameOf(1)) && IsWhole(rig.player.Get("#sidebar-content")); });
  rig.Type("#sidebar-search", "вещь 19");
  rig.Tap("#sidebar-search-go");
  // The hits are 19, 190 to 199 and 1900 to 1999, so 1 + 10 + 100 = 111. Six taps lead from page 1
  // to page 7, where the highest hit, 1999, must stand.
  rig.Until([&] { return rig.Sees("1 / 7 · 111"); });
  for (int page = 1; page < 7; ++page) rig.Tap("#pager-next");
  EXPECT_TRUE(rig.Sees(NameOf(1999)));
  rig.Until([&] { return IsWhole(rig.player.Get("#sidebar-content")); });
  ExpectRest();
}

TEST_F(ManyThings, StandInTheirPagesOfAnNpc) {
  constexpr int InPage = 50;
  for (int first = 1; first <= Last; first += InPage) {
    std::string html;
    for (int id = first; id < first + InPage; ++id) html += Concat("<img src=icon.", id, '>');
    rig.Receive(packets::NpcPage(0, html));
    const auto page = [&] { return rig.player.Get(".npc-html-scroll"); };
    EXPECT_THAT(page()->FindAll<ui::Image>(), SizeIs(InPage));
    rig.Until([&] { return IsWhole(page()); });
  }
  ExpectRest();
}

}  // namespace
}  // namespace orvessa
