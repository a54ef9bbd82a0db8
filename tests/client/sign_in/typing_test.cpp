/*
 * These tests deal with the form while somebody is typing: what happens to text, caret and focus
 * when the screen changes, and how far the form rises above an on-screen keyboard. Scripted clock,
 * keyboard and viewport services stand in for the device, so each interruption comes at a known
 * frame. AuthViewport is checked first as plain arithmetic and then through the laid-out form.
 */
#include <cmath>

#include "data/languages/localization_service.h"
#include "sign_in_stage.h"
#include "support/allocations.h"
#include "support/session/jumping_clock.h"

namespace orvessa {
namespace {

using testing::ElementsAre;

TEST(SignInForm, NothingThatHappensInTheMiddleOfTypingLosesASign) {
  static support::JumpingClock clock;
  SignInStage stage({.clock = &clock});
  ClientRig& rig = stage.rig;
  const std::function<void()> happenings[] = {
      [&] { rig.Resize(720, 1280, 2); },
      [&] { LocalizationService::SetLanguage("en"); },
      [&] {
        // One step runs while paused, then the clock jumps by 3600 before play goes on, as if the
        // player had left the game for a while.
        rig.engine.SetPaused(true);
        rig.engine.Step();
        clock.Advance(3600);
        rig.engine.SetPaused(false);
      },
      [&] { rig.features.disconnect({}); },
      [&] { rig.Play("tap #password-visibility"); },
  };
  // The caret is left between the two brackets. Every happening is followed by one digit, so lost
  // focus, a moved caret or a rebuilt field would show up as something other than <12345>.
  rig.Play("tap #auth-login\ntext mirta\nkey Enter\ntext <>\nkey Left");
  for (char sign = '1'; const auto& happen : happenings) {
    happen();
    rig.Play(Concat("frames 2\ntext ", sign++));
  }
  EXPECT_EQ(stage.Field("#auth-login") + stage.Field("#auth-password"), "mirta<12345>");
  EXPECT_FALSE(rig.player.Get<TextField>("#auth-password")->Options().password);
}

TEST(SignInForm, TheLanguageIsChosenInTheSettingsAndTheFormKeepsItsTexts) {
  SignInStage stage;
  stage.rig.Play(
      "tap #auth-login\ntext mirta\ntap #auth-password\ntext dusk\ntap Настройки\ntap #auth-language\ntap English");
  EXPECT_EQ(L::Language(), "en");
  // The tab is found by its position, since its label has just changed language.
  stage.rig.player.Tap(stage.rig.player.Get("#auth-tabs")->Find<ui::Button>());
  EXPECT_EQ(stage.Field("#auth-login") + stage.Field("#auth-password"), "mirtadusk");
  EXPECT_EQ(stage.Notice(), "");
}

TEST(SignInForm, AStillScreenAllocatesNothing) {
  SignInStage stage;
  // The lobby's first body loads behind the form, for as long as the machine takes. Recurring allocations would never
  // let this end.
  EXPECT_NO_THROW(stage.rig.Until([&] {
    // One wait of two seconds has to pass without a single allocation. Until repeats it, which
    // tolerates loading at the start but not allocations that keep coming back.
    const support::Allocations allocations;
    stage.rig.player.Wait(2);
    return allocations.Count() == 0;
  }));
}

TEST(AuthViewport, TheLiftIsTheMeasuredKeyboardOrTheReportedOne) {
  struct Case {
    float screen, fallback, render, visible;
    bool ime;
    float lift;
  };
  // In the first case the keyboard hides 1000 - 600 = 400 of 1000 rendered rows, and on a screen
  // of 2000 that is 800. A measurement that is not a number, negative or without a render height
  // gives way to the reported 500. The result stays between the inset of 30 and the screen, so
  // 2500 becomes 2000, and an infinite report counts as none.
  const Case cases[] = {
      {2000, 500, 1000, 600, true, 800}, {2000, 0, 1000, 600, false, 30},   {2000, 500, 1000, NAN, true, 500},
      {2000, 500, 0, 600, true, 500},    {2000, 500, 1000, -1, true, 500},  {2000, 500, 1000, 1200, true, 30},
      {2000, 2500, 0, 0, false, 2000},   {2000, INFINITY, 0, 0, false, 30}, {0, 500, 1000, 600, true, 30}};
  for (const Case& one : cases) {
    EXPECT_NEAR(AuthViewport::Bottom(one.screen, 30, one.fallback, one.render, one.visible, one.ime), one.lift, 0.01)
        << &one - cases;
  }
}

TEST(AuthViewport, TheFormStaysAboveTheKeyboardFromFieldToField) {
  // At scale 2 the panel is 360 high. The viewport leaves 500 of 1000 visible, so the form keeps
  // 180. The reported keyboard is 300 pixels, or 150 in panel units, which would leave 210.
  SignInStage stage({.width = 1600, .height = 720, .scale = 2});
  ClientRig& rig = stage.rig;
  auto& keyboard = PutScripted<ScriptedKeyboard>(rig.engine.device.keyboard);
  auto& viewport = PutScripted<ScriptedViewport>(rig.engine.device.loginViewport);
  keyboard.area = {0, 0, 1600, 300};
  viewport.bounds = Vec3(1000, 500, 1);
  const auto room = [&] { return rig.features.document.safe->PanelRect().height; };
  const auto inView = [&](const char* name) {
    return rig.player.GetPanel()->Pick(rig.player.Get(name)->PanelRect().Center()) == rig.player.Get(name);
  };

  rig.player.Tap("#auth-login");
  rig.player.Wait(0.5);
  EXPECT_EQ(room(), 180);
  EXPECT_TRUE(rig.features.document.root->HasClass("auth-ime") && inView("#auth-login"));
  keyboard.Type("mirta");
  keyboard.state = KeyboardState::Done;
  // Done moves the focus to the password field. The height is checked in each frame, because a
  // keyboard closed and reopened in between would make the form jump.
  for (int frame = 0; frame < 30; ++frame) {
    rig.player.Frame();
    ASSERT_EQ(room(), 180);
  }
  EXPECT_TRUE(keyboard.kind == KeyboardKind::Password && inView("#auth-password"));

  // When measuring fails, the form must fall back on the reported keyboard at the next frame,
  // hence 210 and not the full 360.
  viewport.failing = true;
  rig.player.Frame();
  EXPECT_EQ(room(), 210);
  viewport.failing = false;

  keyboard.Type(TestPassword);
  keyboard.state = KeyboardState::Done;
  AwaitLobby(rig);
  rig.player.Wait(0.5);
  EXPECT_EQ(room(), 360);
  EXPECT_FALSE(rig.features.document.root->HasClass("auth-ime"));
  // Measuring is switched on once and off once. A further pair of calls would mean that it was
  // restarted between the two fields.
  EXPECT_THAT(viewport.Calls(), ElementsAre("SetActive True", "SetActive False"));
  EXPECT_EQ(keyboard.state, KeyboardState::Closed);
}

}  // namespace
}  // namespace orvessa
