/*
 * Taps two buttons that send a party answer, first 0.2 s after each has come up and again half a
 * second later. Just the two early taps may become faults, so the watch is tested for both
 * noticing and silence.
 */
#include "press_watch.h"

#include "state/party/party_requests.h"
#include "support/client/window_rig.h"

namespace orvessa {
namespace {

TEST(PressWatch, NoticesAnAnswerWhoseButtonHadJustComeAndNoOther) {
  WindowRig rig;
  PressWatch watch(rig, rig.servers);
  const auto look = [&](int frames) {
    for (; frames > 0; --frames) {
      rig.player.Frame(0.05);
      watch.Look();
    }
  };
  look(10);
  for (float left = 300; const char* question : {"Да", "Нет"}) {
    const Ref<ui::Button> button = rig.player.Root()->Add<ui::Button>(question);
    button->Set(style::Position, Position::Absolute).Set(style::Left, left += 200).Set(style::Top, 200);
    button->On<Click>([&] { rig.client.session->SendWorld(PartyRequests::Answer(true)).Ignore(); });
    look(4);
    rig.player.Tap(button);
    look(10);
    rig.player.Tap(button);
    button->Remove();
  }
  rig.Until([&] { return watch.Faults().size() > 1; });
  // ElementsAre also fixes the number of faults: a late tap reported as a third would fail here.
  EXPECT_THAT(watch.Faults(), testing::ElementsAre(testing::HasSubstr("Да"), testing::HasSubstr("Нет")));
}

}  // namespace
}  // namespace orvessa
