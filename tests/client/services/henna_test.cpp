#include "sandbox/packets/message_packets.h"
#include "services/henna/henna_label.h"
#include "services/henna/henna_window.h"
#include "support/client/window_rig.h"

namespace orvessa {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;

struct Henna : testing::Test {
  Henna() {
    rig.Command("give 57 5000");
    rig.Visit("henna_gift");
  }
  WindowRig rig;
};

TEST_F(Henna, IsDrawnAsSoonAsItsDetailsHaveCome) {
  const std::int64_t money = rig.client.stores.inventorySkills.Ostra();
  rig.Tap("#henna-go");
  rig.Settle();
  EXPECT_THAT(rig.Sent(), ElementsAre("c401000000", "6f01000000"));
  EXPECT_TRUE(rig.Sees("Сервер подтвердил нанесение") && rig.Sees("Нужно 2 красок, в сумке 0"));
  EXPECT_FALSE(rig.Enabled("#henna-go"));
  EXPECT_EQ(rig.client.stores.inventorySkills.Ostra(), money - 300);
  rig.Tap("#henna-offer-3");
  EXPECT_TRUE(rig.Sees("#henna-stat-int") && !rig.Sees("#henna-stat-luc"));
  EXPECT_EQ(rig.AllocationsWhileStill(), 0);
  rig.Tap("#window-close");
  rig.Receive("e5");
  EXPECT_TRUE(rig.Sees("#henna-installed-1"));
  rig.Disconnect();
  EXPECT_THAT(rig.windows.Get<HennaWindow>().store.Offers(), IsEmpty());
}

TEST_F(Henna, SilenceAndRefusalsEndTheWaitAndNothingIsSentAgain) {
  rig.Mute("6f");
  const auto draw = [&] {
    rig.Tap("#henna-offer-2");
    rig.Tap("#henna-go");
    rig.Tap("#henna-go");
    EXPECT_THAT(rig.Sent("6f"), ElementsAre("6f02000000"));
  };
  draw();
  rig.Receive(packets::SystemMessage({900}));
  EXPECT_TRUE(rig.Sees("Нет свободного места для татуировки.") && rig.Enabled("#henna-go"));
  draw();
  rig.Advance(8.1);
  rig.Tap("#henna-offer-3");
  EXPECT_TRUE(rig.Sees("Сервер пока не подтвердил действие") && !rig.Enabled("#henna-go")) << "it may be paid for";
  rig.Visit("henna");
  EXPECT_TRUE(rig.Enabled("#henna-go"));
}

TEST_F(Henna, TheNewestChoiceWinsWhileDetailsAreOnTheirWay) {
  rig.Mute("c4");
  rig.Tap("#henna-offer-2");
  rig.Tap("#henna-offer-3");
  const std::vector<std::string> asked = rig.Sent("c4");
  ASSERT_THAT(asked, ElementsAre("c402000000"));
  rig.Mute("");
  rig.client.session->SendWorld(support::FromHex(asked.front())).Detach();  // now the server answers it
  EXPECT_THAT(rig.Sent("c4"), ElementsAre("c402000000", "c403000000"));
  rig.Settle();
  EXPECT_TRUE(rig.player.Get("#henna-offer-3")->HasClass("commerce-chosen") && rig.Sees("#henna-stats"));
}

TEST_F(Henna, DetailsThatComeAfterTheWaitOrTheWindowDrawNothing) {
  const std::string details =
      "e4 01000000 5d110000 0200000000000000 2c01000000000000 01000000 8813000000000000" + std::string(104, '0');
  rig.Mute("c4");
  for (const auto& end :
       std::vector<std::function<void()>>{[&] { rig.Advance(8.1); }, [&] { rig.Tap("#window-close"); }}) {
    rig.Visit("henna");
    rig.Tap("#henna-go");
    end();
    rig.Receive(details);
    EXPECT_THAT(rig.Sent("6f"), IsEmpty());
  }
}

TEST(HennaLabel, TheEndOfADyesNameSaysWhatItDoes) {
  const HennaLabel label = HennaLabel::Parse("Краска <Int +1, Con-12>");
  EXPECT_EQ(label.name, "Краска");
  EXPECT_EQ(label.changes, (HennaLabel::Changes{{"INT", 1}, {"CON", -12}}));
  for (const char* whole : {"<Int+1>", "Краска", "a > b < c", "a > b"}) EXPECT_EQ(HennaLabel::Parse(whole).name, whole);
}

}  // namespace
}  // namespace orvessa
