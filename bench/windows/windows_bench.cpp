/*
 * Times what the client does with large packets: an NPC page, a chat line, a shop and a trade, and
 * at last the parser of monster pages alone, without a client. The cases with a client create one
 * rig and reuse it for all iterations. The shop and the trade close their window at the end of
 * each iteration while the timer is paused, so that the next packet has to open it again.
 */
#include <benchmark/benchmark.h>

#include "sandbox/packets/commerce_packets.h"
#include "sandbox/packets/message_packets.h"
#include "state/messages/npc_info_page.h"
#include "support/client/window_rig.h"

// These measure whole frames of the application, without graphics: the packet, building, styles, layout and painting.
namespace orvessa {
namespace {

constexpr int PageLength = 8000;

// Appends whole pieces as long as they fit, so the result may fall short of the limit by less than
// a piece. A start of 12 and a piece of 300 give 26 pieces and a length of 7812. The piece must
// not be empty, or the loop would never end.
std::string Filled(std::string page, std::string_view piece) {
  while (Length16(page) + Length16(piece) <= PageLength) page += piece;
  return page;
}

void PageOf8000Characters(benchmark::State& state) {
  WindowRig rig;
  const Bytes packet = packets::NpcPage(0, Filled("<html><body>",
                                                  "<p>Паром ходит <b>каждый час</b>, если нет <font "
                                                  "color=LEVEL>тумана</font>.</p><table width=300><tr><td>Остров</td>"
                                                  "<td align=right>40</td><td><button value=Плыть action='bypass go' "
                                                  "width=80></td></tr></table><a action='bypass a'>Ещё</a>"));
  for (auto _ : state) {
    rig.features.ui.toolkitDirty = true;  // pages that follow each other so fast would be spaced
    rig.ClientRig::Receive(packet);
  }
  state.counters["elements"] = double(rig.player.Get(".npc-html-scroll")->FindAll().size());
  state.SetLabel("budget 8 ms");
}
BENCHMARK(PageOf8000Characters)->Unit(benchmark::kMillisecond);

void LineInAChatOf200(benchmark::State& state) {
  WindowRig rig;
  const Bytes packet = packets::Chat(
      {.objectId = 8, .name = "Эйра", .text = "Говорят, у маяка опять видели волков.", .playerSpeaker = true});
  // Applies the lines to the store itself and before the chat is opened, so the window starts with
  // a long history and the loop measures single lines added to it.
  for (std::size_t i = 0; i < ChatStore::MaximumLines; ++i) rig.client.stores.chat.Apply(packet);
  rig.Open(GameWindowKind::Chat);
  for (auto _ : state) rig.ClientRig::Receive(packet);
  state.counters["lines"] = rig.player.Get(".chat-history")->Count();
  state.SetLabel("budget 0.5 ms");
}
BENCHMARK(LineInAChatOf200)->Unit(benchmark::kMillisecond);

// The price equals the id, so the rows differ in what they show.
PricedItems Goods(int count) {
  PricedItems goods;
  for (int id = 1; id <= count; ++id)
    goods.push_back({.item = {.itemId = id, .count = -1, .type = 5}, .price = id, .unlimitedStock = true});
  return goods;
}

// A shop with as many items as a packet holds. With argument 1 it scrolls to the end, which builds no new window.
void LargestShop(benchmark::State& state) {
  constexpr int Count = 1236, Screens = 100;
  WindowRig rig;
  const Bytes list = packets::MerchantBuyList(1'000'000, 1, 0, Goods(Count));
  // Used by both arguments: timed with 0, and as preparation with the timer paused with 1.
  const auto open = [&] {
    rig.ClientRig::Receive(list);
    rig.player.Frame();
  };
  int rebuilds = 0;
  for (auto _ : state) {
    if (state.range() == 0) {
      open();
    } else {
      state.PauseTiming();
      open();
      const Ref<ScrollView> view = rig.player.Get("#commerce-goods")->Find<ScrollView>();
      // Taken after the opening, so that only rebuilds during the scrolling are counted. With
      // argument 0 nothing is added and the counter stays 0.
      const int before = rig.features.uiPass.RebuildCount();
      state.ResumeTiming();
      for (int screen = 0; screen < Screens; ++screen) {
        // Moves by a hundredth of the limit in each frame: with a limit of 5000 to 0, 50 and so on
        // up to 4950, one step before the end.
        view->ScrollTo({0, float(screen) * view->Limit().y / Screens});
        rig.player.Frame();
      }
      rebuilds += rig.features.uiPass.RebuildCount() - before;
    }
    state.PauseTiming();
    // The frame after closing lets the rig process it before the next iteration opens the shop
    // again.
    rig.windows.Close();
    rig.player.Frame();
    state.ResumeTiming();
  }
  state.counters["rebuilds"] = rebuilds;
  state.SetLabel(state.range() == 0 ? "budget 100 ms" : "100 frames");
}
BENCHMARK(LargestShop)->Arg(0)->Arg(1)->Unit(benchmark::kMillisecond);

void TradeWithABagOf1400(benchmark::State& state) {
  WindowRig rig;
  std::vector<InventoryItem> items;
  // The object ids are unique, but the item ids repeat after 900 rows: rows 1 and 901 both hold
  // item 2.
  for (int id = 1; id <= CommerceStore::MaximumRows; ++id)
    items.push_back({.objectId = id, .itemId = 1 + id % 900, .count = id, .type = 5});
  for (auto _ : state) {
    rig.ClientRig::Receive(packets::TradeStart(7, 20));
    // The time includes writing both packets, as they are created within the loop.
    rig.ClientRig::Receive(packets::TradeAvailable(items));
    rig.player.Frame();
    state.PauseTiming();
    rig.windows.Close();
    rig.player.Frame();
    state.ResumeTiming();
  }
  state.SetLabel("budget 100 ms");
}
BENCHMARK(TradeWithABagOf1400)->Unit(benchmark::kMillisecond);

// Rows that begin and never end.
void HostileMonsterPage(benchmark::State& state) {
  std::string tabs;
  for (const char* word : {"", " spoil", " skills", " aggr", " effects"})
    tabs += Concat("bypass -h user_npc_info 7", word, "\" width=92 height=24");
  const std::string page = Filled(tabs, "<td width=72><font color=B09878></font></td><td width=72></td><tr><td>");
  // Taking the value requires that the parser accepts the page, so an early refusal cannot pass as
  // a good time. DoNotOptimize keeps the compiler from dropping the unused result.
  for (auto _ : state) benchmark::DoNotOptimize(NpcInfoPage::TryParse(page).value());
}
BENCHMARK(HostileMonsterPage)->Unit(benchmark::kMillisecond);

}  // namespace
}  // namespace orvessa
