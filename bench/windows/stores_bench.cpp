/*
 * Times a private store with very long lists: first the arrival of the packet that completes it,
 * then scrolling through its goods. FullStore writes both packets in advance and owns the rig in
 * which they are received. The two cases follow the same order: ask for the store, let the rig
 * settle, and deliver the first packet and then the second.
 */
#include <benchmark/benchmark.h>

#include "sample_game/items.h"
#include "sandbox/packets/inventory_packets.h"
#include "sandbox/packets/packet_fields.h"
#include "support/client/window_rig.h"
#include "trade/private_stores/private_stores_window.h"

// These measure whole frames of the application, without graphics.
namespace orvessa {
namespace {

// As many items as a packet holds.
constexpr int Carried = 1100, Listed = 850;

// The object id is one above the number, so it is never 0 for the numbers used here.
InventoryItem Thing(int number) {
  const sample::Item& item = sample::Items()[number % sample::Items().size()];
  return {.objectId = number + 1, .itemId = item.id, .count = 5, .type = item.WireType()};
}

// A buying store with about the longest lists that the server can send.
struct FullStore {
  FullStore() {
    const int self = rig.client.stores.world.PlayerId();
    WireWriter listed = packets::Begin(PrivateStoreOpcode::OwnBuyList).C(1).D(self).Q(1000).D(Listed);
    WireWriter carried = packets::Begin(PrivateStoreOpcode::OwnBuyList).C(2).D(Carried).D(Carried);
    // The first 850 things go into both packets with the same record, followed by three numbers in
    // one and a single number in the other. Things 850 to 1099 are only in the second.
    for (int number = 0; number < Carried; ++number) {
      const Bytes record = packets::ItemRecords({Thing(number)});
      if (number < Listed) listed.B(record).Q(7).Q(9).Q(3);
      carried.B(record).Q(9);
    }
    first = listed.Bytes();
    second = carried.Bytes();
    rig.Mute("56");
  }
  // Does not wait for the action to finish, so callers settle the rig before they deliver the
  // packets.
  void Ask() { window.OpenPrivateStoreAction(PrivateStoresWindow::BuyAction).Detach(); }

  // Must stay above `window`, which is initialized from it: members are initialized in the order
  // of their declaration.
  WindowRig rig;
  PrivateStoresWindow& window = rig.windows.Get<PrivateStoresWindow>();
  Bytes first, second;
};

void OpeningTheLongestStore(benchmark::State& state) {
  FullStore store;
  for (auto _ : state) {
    // Only the second packet is timed. Asking again and the first packet are its preparation.
    state.PauseTiming();
    store.Ask();
    store.rig.Settle();
    store.rig.ClientRig::Receive(store.first);
    state.ResumeTiming();
    store.rig.ClientRig::Receive(store.second);
  }
  state.counters["rows"] = double(store.window.store.Available()->size());
  state.SetLabel("budget 100 ms");
}
BENCHMARK(OpeningTheLongestStore)->Unit(benchmark::kMillisecond);

void ScrollingTheLongestStore(benchmark::State& state) {
  FullStore store;
  store.Ask();
  store.rig.Settle();
  store.rig.Receive(store.first);
  store.rig.Receive(store.second);
  const Ref<ListView> goods = store.rig.player.Get<ListView>("#private-store-goods");
  float at = 0;
  for (auto _ : state) {
    at += 40;
    // Starts again from the top when the next step would pass the end: with a limit of 100 the
    // positions are 40, 80, 0 and 40 again.
    if (at > goods->Scroller()->Limit().y) at = 0;
    goods->Scroller()->ScrollTo({0, at});
    store.rig.player.Frame();
  }
  state.counters["rebuilt"] = !goods;
  state.SetLabel("budget 4 ms");
}
BENCHMARK(ScrollingTheLongestStore)->Unit(benchmark::kMillisecond);

}  // namespace
}  // namespace orvessa
