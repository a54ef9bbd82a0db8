/*
 * Checks the henna window from the offers to the drawn dye, and the parsing of the effects written
 * at the end of a dye's name. A press on the button first asks for the details with c4, and the
 * request to draw, 6f, follows once they have come. Tests break this chain with refusals, silence,
 * late answers and windows closed or replaced in between.
 */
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
  // The order is part of the check: the draw request may not go out before the details were asked
  // for.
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
  // Presses twice and expects one request, as the second press falls into the wait for the first.
  // It is run twice to show that a refusal frees the button for a new try.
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
  // With no answer at all, the wait ends by itself before 8.1 seconds are over.
  rig.Advance(8.1);
  EXPECT_TRUE(rig.Sees("Сервер пока не подтвердил действие") && rig.Enabled("#henna-go"));
}

TEST_F(Henna, TheFirstThatCanBeDrawnTakesThePlaceOfOneThatIsNoLongerOffered) {
  // Offer 3 has to be the chosen one before the new list arrives, or there would be no choice to
  // move.
  rig.Tap("#henna-offer-3");
  rig.Receive(
      "ee 8813000000000000 03000000 02000000"
      "04000000 60110000 0100000000000000 0a00000000000000 00000000 00000000"
      "02000000 5e110000 0100000000000000 0a00000000000000 01000000 00000000");
  EXPECT_TRUE(rig.player.Get("#henna-offer-2")->HasClass("commerce-chosen"));
}

TEST_F(Henna, DetailsThatComeAfterTheWaitOrTheWindowDrawNothing) {
  // The tail of 104 zero digits stands for 52 bytes, two digits to a byte.
  const std::string details =
      "e4 01000000 5d110000 0200000000000000 2c01000000000000 01000000 8813000000000000" + std::string(104, '0');
  rig.Mute("c4");
  // A press is dropped in two ways: its wait runs out, or its window is closed. The same details
  // arriving afterwards must then draw nothing.
  for (const auto& end :
       std::vector<std::function<void()>>{[&] { rig.Advance(8.1); }, [&] { rig.Tap("#window-close"); }}) {
    rig.Visit("henna");
    rig.Tap("#henna-go");
    end();
    rig.Receive(details);
    EXPECT_THAT(rig.Sent("6f"), IsEmpty());
  }
  rig.Visit("henna");
  rig.Tap("#henna-go");
  rig.Open(GameWindowKind::Chat);
  rig.Receive(details);
  EXPECT_THAT(rig.Sent("6f"), ElementsAre("6f01000000")) << "another window does not take the press back";
}

TEST(HennaLabel, TheEndOfADyesNameSaysWhatItDoes) {
  // The space before a number is optional and the stat names come out in capitals, so Con-12 gives
  // CON with -12.
  const HennaLabel label = HennaLabel::Parse("Краска <Int +1, Con-12>");
  EXPECT_EQ(label.name, "Краска");
  EXPECT_EQ(label.changes, (HennaLabel::Changes{{"INT", 1}, {"CON", -12}}));
  // Text stays whole when nothing stands before the bracket, when there is no bracket, or when the
  // brackets do not form a pair at the end.
  for (const char* whole : {"<Int+1>", "Краска", "a > b < c", "a > b"}) EXPECT_EQ(HennaLabel::Parse(whole).name, whole);
}

}  // namespace
}  // namespace orvessa
