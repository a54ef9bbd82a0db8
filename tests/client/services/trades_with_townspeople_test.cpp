// Trying on, sending parcels, and the manor.
#include "sample_game/items.h"
#include "sample_game/messages.h"
#include "sandbox/packets/message_packets.h"
#include "services/freight/freight_window.h"
#include "services/manor/manor_window.h"
#include "services/try_on/try_on_window.h"
#include "support/client/window_rig.h"
#include "windows/shared/amounts.h"

namespace orvessa {
namespace {

using testing::IsEmpty;
using testing::SizeIs;
namespace item = sample::item;

// The first press on confirm asks a question and the second sends c7. The question belongs to the
// choice and the page it was asked for, so a change of either turns the next press into a first
// one again.
TEST(TryOn, CostsTwoPressesAndIsOverWithTheList) {
  WindowRig rig;
  rig.Visit("try_on");
  rig.Tap(Concat("#merchant-preview-select-", int(item::TravellerCoat)));
  rig.Tap("#merchant-preview-confirm");
  EXPECT_THAT(rig.Sent("c7"), IsEmpty());
  rig.Tap(Concat("#merchant-preview-select-", int(item::HarbourSword)));
  rig.Tap("#merchant-preview-confirm");
  EXPECT_THAT(rig.Sent("c7"), IsEmpty());  // the choice had changed
  // Going forward and back ends on the same page with the same choice, yet the question still has
  // to be asked anew.
  rig.Tap("#pager-next");
  rig.Tap("#pager-back");
  rig.Tap("#merchant-preview-confirm");
  EXPECT_THAT(rig.Sent("c7"), IsEmpty());  // the page had changed
  rig.Advance(1);                          // time to read the question
  rig.Tap("#merchant-preview-confirm");
  EXPECT_THAT(rig.Sent("c7"), SizeIs(1));
  EXPECT_TRUE(rig.Sees("#merchant-preview-worn-10") && rig.Sees("#merchant-preview-image"));

  // A second coat cannot be tried on with the first.
  rig.Tap("#pager-next");
  // The coat chosen on the first page is still part of the choice, so the robe is sent together
  // with it and the server refuses the pair.
  rig.Tap(Concat("#merchant-preview-select-", int(item::ScholarRobe)));
  rig.Tap("#merchant-preview-confirm");
  rig.Advance(1);  // time to read the question
  rig.Tap("#merchant-preview-confirm");
  EXPECT_TRUE(rig.Sees("Эти предметы нельзя примерять одновременно."));
  // The refusal has also reached the chat as a system message. Its number must occur exactly once
  // among the sample messages, or there is no single text to show for it.
  const int refusal = rig.client.stores.chat.Messages().back()->system->id;
  EXPECT_EQ(std::ranges::count(sample::SystemMessages(), refusal, &sample::SystemMessage::id), 1)
      << "the chat shows a number instead of a text: " << refusal;
  // The answer has used this list up. Only the list from another visit can be edited again.
  EXPECT_FALSE(rig.Enabled("#merchant-preview-confirm"));
  rig.Visit("try_on");
  EXPECT_TRUE(rig.windows.Get<MerchantPreviewWindow>().store.Editable());
}

// Remembers whether it is drawn.
struct WatchedPortrait final : MerchantPortrait {
  // Keeps a reference to the caller's flag, which therefore has to outlive the portrait.
  explicit WatchedPortrait(bool& drawn) : drawn(drawn) {}
  void Show(const EquipmentAppearance&) override { drawn = true; }
  void Hide() override { drawn = false; }
  void Rotate(float) override {}
  Ref<Texture> Picture() const override { return {}; }
  bool Loading() const override { return false; }
  std::string Message() const override { return ""; }
  bool& drawn;
};

TEST(TryOn, ThePortraitIsDrawnOnlyWhileSomebodyCanSeeIt) {
  // Declared before the rig, so it is destroyed after it and the portrait never writes to a dead
  // variable.
  bool drawn = false;
  WindowRig rig;
  // Set before the visit, so that the window gets the watched portrait and not its usual one.
  rig.windows.Get<MerchantPreviewWindow>().merchantPreviewFactory = [&] {
    return std::make_unique<WatchedPortrait>(drawn);
  };
  rig.Visit("try_on");
  rig.Tap(Concat("#merchant-preview-select-", int(item::TravellerCoat)));
  rig.Tap("#merchant-preview-confirm");
  rig.Advance(1);  // to read what it asks
  rig.Tap("#merchant-preview-confirm");
  EXPECT_TRUE(drawn);
  rig.engine.SetPaused(true);
  // A frame without any elapsed time is enough to hide the portrait.
  rig.engine.Step(0);
  EXPECT_FALSE(drawn);
  rig.engine.SetPaused(false);
  rig.Advance(0.1);
  EXPECT_TRUE(drawn);
  rig.Tap("#window-close");
  EXPECT_FALSE(drawn);
}

// Starts with a recipient chosen and herring in the bag. The stack is remembered as it was before
// sending, so a test can compare the later count with it.
struct FreightTest : testing::Test {
  FreightTest() {
    rig.Command(Concat("give ", int(item::Herring), " 20"));
    rig.Visit("freight");
    rig.Tap("Выбрать");
    for (const auto& [id, each] : *rig.client.stores.inventorySkills.Items()) {
      if (each->itemId == item::Herring) herring = each;
    }
  }
  WindowRig rig;
  Snapshot<InventoryItem> herring;
};

TEST_F(FreightTest, SendsWhatWasChosenAfterALastLook) {
  const std::string id = Concat(herring->objectId);
  // Nothing, more than the stack holds, and an empty field all keep the item out of the parcel.
  for (const char* wrong : {"0", "99999", ""}) {
    rig.Type("#freight-amount-" + id, wrong);
    EXPECT_FALSE(rig.Enabled("#freight-add-" + id)) << wrong;
  }
  rig.Type("#freight-amount-" + id, "7");
  rig.Tap("#freight-add-" + id);
  rig.Tap("#freight-send");
  // The last look replaces the fields for choosing. Nothing has been sent yet; a8 goes out with
  // the confirmation.
  EXPECT_FALSE(rig.Sees("#freight-amount-" + id));
  EXPECT_THAT(rig.Sent("a8"), IsEmpty());
  rig.Tap("#freight-confirm");
  EXPECT_THAT(rig.Sent("a8"), SizeIs(1));
  // The remembered stack keeps its old count: if it held 20, the store must now have 13.
  EXPECT_EQ(rig.client.stores.inventorySkills.FindItem(herring->objectId)->count, herring->count - 7);
  EXPECT_FALSE(rig.Sees("#freight-send")) << "a parcel is under way";
  // Long enough for the wait to end. The window then says that the delivery was not confirmed
  // separately, and a refresh brings the items back.
  rig.Advance(8.1);
  EXPECT_TRUE(rig.Sees("Доставка отдельно не подтверждена."));
  rig.Tap("#freight-refresh");
  EXPECT_TRUE(rig.Sees("#freight-item-" + id));
}

struct ManorTest : testing::Test {
  ManorTest() { rig.Command(Concat("give ", int(item::Rye), " 40")); }
  std::int64_t Count(int itemId) { return ServiceItemCount(rig.client.stores.inventorySkills, itemId); }
  WindowRig rig;
};

TEST_F(ManorTest, SeedsAndCropsAreTradedOnceForEachList) {
  rig.Visit("manor_buy");
  rig.Tap(Concat("#manor-row-", int(item::FlaxSeed)));
  // 501 is refused with a message and sends nothing, while 25 passes.
  rig.Type("#manor-quantity", "501");
  rig.Tap("#manor-trade");
  EXPECT_TRUE(rig.Sees("Проверьте количество, остаток"));
  rig.Type("#manor-quantity", "25");
  rig.Tap("#manor-trade");
  rig.Tap("#manor-confirm");
  EXPECT_THAT(rig.Sent("c5"), SizeIs(1));
  EXPECT_EQ(Count(item::FlaxSeed), 25);
  // A completed trade makes the list out of date, which is why selling starts with a visit of its
  // own.
  EXPECT_TRUE(rig.Sees("Получено изменение инвентаря") && rig.Sees("Список требует обновления"));

  rig.Visit("manor_sell");
  rig.Tap("Рожь");
  rig.Type("#manor-quantity", "40");
  rig.Tap("#manor-trade");
  rig.Tap("#manor-confirm");
  EXPECT_EQ(Count(item::Rye), 0);
  EXPECT_TRUE(rig.Sees("Получено изменение инвентаря"));
}

TEST_F(ManorTest, ATableIsSentWholeAndConfirmedByTheNext) {
  rig.Visit("manor_next_crops");
  // There is nothing to check until at least one row has been staged.
  EXPECT_FALSE(rig.Enabled("#manor-check"));
  rig.Tap(Concat("#manor-setting-", int(item::Flax)));
  // A price of 1 is outside the permitted range, so staging fails; 20 is inside it.
  rig.Type("#manor-price", "1");
  rig.Tap("#manor-stage");
  EXPECT_TRUE(rig.Sees("Проверьте количество и цену в пределах"));
  rig.Type("#manor-price", "20");
  rig.Tap("#manor-reward-2");
  rig.Tap("#manor-stage");
  rig.Tap("#manor-check");
  // Staging and checking stay inside the client. Only saving sends the table.
  EXPECT_THAT(rig.Sent("d00400"), IsEmpty());
  rig.Tap("#manor-save");
  EXPECT_THAT(rig.Sent("d00400"), SizeIs(1));
  EXPECT_TRUE(rig.Sees("Нужна проверка настроек"));
  // The next table from the server is compared with the one that was sent, and only their match
  // confirms the save.
  rig.Visit("manor_next_crops");
  EXPECT_TRUE(rig.Sees("соответствуют отправленной таблице."));
}

}  // namespace
}  // namespace orvessa
