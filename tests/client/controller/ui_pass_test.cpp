/*
 * Covers when the interface is rebuilt and what it does around that: the gate that spaces rebuilds
 * out, the reasons recorded for them, the safe area, screens that throw while they are built, and
 * the ownership of touches. Apart from the gate's table, the tests alter the state of a running
 * client, let frames pass and read the result from the document or the pass.
 */
#include <gmock/gmock.h>

#include "engine/device/device.h"
#include "protocol/localization.h"
#include "support/client/client_rig.h"

namespace orvessa {
namespace {

TEST(RebuildGate, HoldsBackWhatIsNeitherUrgentNorAFollowUp) {
  struct Call {
    double now;
    bool changed, urgent, admitted;
  };
  // With a spacing of 0.5 s, the change at 0.2 is held back and admitted at 0.51, though nothing
  // new happened then. An urgent rebuild at 0.6 lets one follow-up through at 0.7; the next
  // change, at 0.8, waits until the urgent call at 0.9. At 1.0 nothing is pending, so urgency
  // alone is not enough.
  const Call calls[] = {{0, true, false, true},     {0.2, true, false, false}, {0.3, false, false, false},
                        {0.51, false, false, true}, {0.6, true, true, true},   {0.7, true, false, true},
                        {0.8, true, false, false},  {0.9, false, true, true},  {1.0, false, true, false}};
  ToolkitRebuildGate gate;
  for (const Call& call : calls)
    EXPECT_EQ(gate.Admit(call.changed, call.urgent, call.now, 0.5), call.admitted) << call.now;
  // The changes at 0.2 and 0.8. The quiet call at 0.3 is refused too but not counted.
  EXPECT_EQ(gate.Deferred(), 2);
}

TEST(UiPass, RebuildsOnlyWhenSomethingChangedAndSaysWhat) {
  ClientRig rig;
  const UiPass& pass = rig.features.uiPass;
  rig.player.Wait(1);
  // True once two looks in a row find the same count, so rebuilds left from the start cannot blur
  // the reasons below. The initial -1 keeps the first look from succeeding.
  rig.Until([&, seen = -1]() mutable { return std::exchange(seen, pass.RebuildCount()) == pass.RebuildCount(); });
  const std::pair<std::function<void()>, const char*> table[] = {
      {[&] { rig.client.selected = 3; }, "selected"},
      {[&] { rig.engine.device.facts.safeArea.x = 1; }, "safeX"},
      {[&] { L::Publish("ru", nullptr); }, "language"},
      {[&] { rig.features.document.toolkit.invalidate(); }, "dirty"},
  };
  for (const auto& [change, reason] : table) {
    change();
    rig.player.Frame();
    EXPECT_THAT(pass.LastReason(), testing::HasSubstr(reason));
  }
}

TEST(UiPass, TheSafeLayerTakesHalfOfANotch) {
  ClientRig rig({.width = 1200, .height = 720, .scale = 2});
  rig.engine.device.facts.safeArea = {80, 80, 1100, 630};
  rig.player.Frame();
  const InterfaceDocument& document = rig.features.document;
  // At scale 2 the panel is 600 by 360. The side margins of 80 and 20 pixels are 40 and 10 units,
  // halved to 20 and 5, hence the width 575. Above and below, the margins count in full: 10 pixels
  // at the top are 5 units, 80 at the bottom are 40, which leaves 315. The area's y is thus
  // measured from the bottom.
  EXPECT_EQ(document.safe->PanelRect(), (Rect{20, 5, 575, 315}));
  EXPECT_TRUE(document.root->HasClass("compact") && document.root->HasClass("narrow"));
}

TEST(UiPass, AScreenThatFailsShowsANoticeAndIsTriedThreeMoreTimes) {
  ClientRig rig;
  int builds = 0;
  bool broken = true;
  auto& screens = rig.features.uiPass.screens;
  screens.insert(screens.begin(), {"fragile", [] { return true; },
                                   [&](const Ref<Element>& layer) {
                                     ++builds;
                                     // Added before the throw, so the test can tell that a
                                     // half-built screen is cleared away.
                                     ToolkitUI::Text(layer, "целый экран");
                                     if (broken) throw DataError("half built");
                                   }});
  rig.features.ui.toolkitDirty = true;
  rig.player.Wait(1);
  // The first attempt and three repeats. The upper bound shows that the repeats come to an end,
  // and the single log line that they stay quiet.
  EXPECT_GE(builds, 4);
  EXPECT_LT(builds, 10);
  EXPECT_EQ(rig.log.Count("[Toolkit] fragile failed"), 1);
  EXPECT_FALSE(rig.Sees("целый экран"));

  // The automatic attempts are used up, so the button on the notice has to start the next one.
  broken = false;
  rig.Play("tap Повторить\nsee целый экран\ngone .screen-fault");
}

TEST(UiPointerGate, OwnsAFingerOnAWidgetUntilTwoFramesAfterItLifts) {
  ClientRig rig;
  InterfaceDocument& document = rig.features.document;
  const auto widget = ToolkitUI::Box(document.root, "layer");
  // Leaves the widget the left tenth of the panel, so the second finger at 300, 300 lands beside
  // it.
  widget->Set(style::Right, Percent(90));
  rig.player.Frame();
  rig.player.Press(widget, 0);
  rig.player.Press({300, 300}, 1);
  EXPECT_TRUE(document.pointerGate.Owns(0));
  EXPECT_FALSE(document.pointerGate.Owns(1));
  rig.player.Inject(InputEvent::Kind::Release, FirstTouchPointer, widget);
  // Ownership outlasts the release by two frames, so that whoever polls the pointer slightly later
  // does not take the lift for a tap on the world.
  for (const bool owned : {true, true, false}) {
    rig.player.Frame();
    EXPECT_EQ(document.pointerGate.Owns(0), owned);
  }
}

}  // namespace
}  // namespace orvessa
