/*
 * Tests two small pieces of the sign-in interface. The link buttons are tapped on a scripted
 * screen that records its calls, and the saved characters are read from JSON and written back.
 */
#include <gmock/gmock.h>

#include "engine/device/device.h"
#include "protocol/deployment.h"
#include "runtime/json.h"
#include "settings/sound/game_audio_settings.h"
#include "support/engine/panel_tester.h"
#include "support/engine/scripted_services.h"
#include "ui/auth/saved_character.h"
#include "ui/auth/social_links.h"

namespace orvessa {
namespace {

TEST(SocialLinks, EachButtonSoundsOnceAndOpensItsAddress) {
  PanelTester player;
  const auto screen = std::make_shared<ScriptedScreen>();
  // Set before the taps, so that the calls they cause can be read from it below.
  player.GetEngine().device.screen = screen;
  int sounds = 0;
  const Subscription sound = GameAudioSettings::InterfaceClicked().Subscribe([&] { ++sounds; });
  SocialLinks::BuildLoginColumn(player.Root());
  SocialLinks::BuildMenuButtons(player.Root());
  player.Frame();
  EXPECT_EQ(player.Text(".auth-link-caption"), "ЛИЧНЫЙ КАБИНЕТ");

  for (const char* button : {"#auth-link-cabinet", "#hud-link-forum", "#auth-link-telegram", "#hud-link-tiktok"})
    player.Tap(button);
  const Deployment& deployment = Deployment::Current();
  using testing::HasSubstr;
  // Checks the order and number of calls too: a button that opened its address twice would fail.
  EXPECT_THAT(screen->Calls(),
              testing::ElementsAre(HasSubstr(deployment.cabinetLink), HasSubstr(deployment.forumLink),
                                   HasSubstr(deployment.telegramLink), HasSubstr(deployment.tikTokLink)));
  EXPECT_EQ(sounds, 4);
}

TEST(SavedCharacter, KeepsTheFormThatVaultsHold) {
  // The input has its fields in another order and lacks "classId"; the output shows the fixed
  // order and the default of -1.
  const auto list =
      FromJson<SavedCharacterList>(R"({"characters":[{"name":"Mirta","level":4,"slot":3,"objectId":2,"world":1}]})");
  EXPECT_EQ(ToJson(list),
            R"({"characters":[{"world":1,"objectId":2,"slot":3,"level":4,"name":"Mirta","classId":-1}]})");
}

}  // namespace
}  // namespace orvessa
