/*
 * These tests bring the sign-in screen into one state after another and measure each at several
 * sizes and in two languages. Look does the measuring and, if asked, the drawing, while the tests
 * only move the stage from state to state. The states build on each other, so their order matters.
 */
#include <cstdlib>

#include "data/languages/localization_service.h"
#include "sign_in_stage.h"

namespace orvessa {
namespace {

struct Size {
  int width, height;
  float scale;
};
// Look names a picture by state, language and width alone, so no two sizes may share a width.
constexpr Size Sizes[] = {{800, 360, 1},     {1280, 720, 1}, {2400, 1080, 2.75f},
                          {1024, 768, 1.6f}, {720, 1280, 2}, {640, 360, 1}};

// Checks every state at every size and in both languages. With ORVESSA_PICTURES set, saves a picture of each.
struct SignInLook : testing::Test {
  void Look(std::string_view state, std::string_view card = ".auth-window") {
    // Russian comes last and stays set after the loop, because the tests find tabs by their
    // Russian labels between two calls of Look.
    for (const char* language : {"en", "ru"}) {
      LocalizationService::SetLanguage(language);
      for (const Size& size : Sizes) {
        rig.Resize(size.width, size.height, size.scale);
        rig.player.Frame(0.7);
        rig.player.Frame();
        const std::string name = Concat("sign-in-", state, '-', language, '-', size.width);
        SCOPED_TRACE(name);
        ExpectToFit(rig.player.Get(card));
        if (draws) rig.Picture(name);
      }
    }
    rig.Resize(1280, 720, 1);
  }

  // The card must lie wholly on the screen. Visible buttons are held to the card's left and right
  // edges only, and their shorter side must be at least 42.5 so that a finger can hit them.
  void ExpectToFit(const Ref<Element>& card) {
    const Rect screen = rig.player.Root()->PanelRect(), box = card->PanelRect();
    EXPECT_TRUE(box.x >= 0 && box.y >= 0 && box.MaxX() <= screen.width && box.MaxY() <= screen.height);
    for (const Ref<ui::Button>& button : card->FindAll<ui::Button>()) {
      if (!button->IsVisible()) continue;
      const Rect target = button->PanelRect();
      EXPECT_TRUE(target.x >= box.x && target.MaxX() <= box.MaxX()) << button->Path();
      EXPECT_GE(std::min(target.width, target.height), 42.5f) << button->Path();
    }
  }

  // This must be declared before the stage, whose initialiser reads it to choose the graphics. Any
  // value of the variable counts, even an empty one.
  const bool draws = std::getenv("ORVESSA_PICTURES");
  SignInStage stage{{.graphics = draws ? Graphics::Offscreen : Graphics::None,
                     .prepare = [](Device& device) { PutScripted<ScriptedVault>(device.vault); }},
                    SandboxWorld::Several()};
  ClientRig& rig = stage.rig;
};

TEST_F(SignInLook, TheFormAndTheWorlds) {
  rig.Play("tap #auth-password\ntext dusk-lamp\ntap #auth-login\ntext mirta");
  Look("form");
  PutScripted<ScriptedViewport>(rig.engine.device.loginViewport).bounds = Vec3(100, 48, 1);
  Look("keyboard");
  // Without the scripted viewport the keyboard no longer takes up room, so the later states are
  // measured at full height.
  rig.engine.device.loginViewport = nullptr;
  rig.Play("tap Настройки");
  Look("settings");
  rig.Play("tap Вход");
  stage.Submit("mir ta");
  Look("refused");
  stage.CloseNotice();
  stage.Submit();
  rig.Play("see #auth-world-1");
  stage.Settle();
  Look("worlds");
  stage.SignOut();
  stage.CloseNotice();

  // The unfinished transport keeps the attempt waiting for as long as the looks take. Cancelling
  // it at the end lets the attempt finish before the stage goes away.
  TaskSource<std::shared_ptr<IPacketStreamFactory>> transport;
  stage.client.transport.replacement = [&](CancelToken) { return transport.Task(); };
  stage.Submit();
  Look("busy");
  stage.client.reconnecting = true;
  Look("reconnect", "#reconnect-overlay");
  transport.SetCancelled();
}

TEST_F(SignInLook, TheAccounts) {
  rig.Play("tap Аккаунты");
  Look("no-accounts");
  // With one world left, a sign-in goes straight to the lobby. The several worlds of the fixture
  // would stop ReachLobby at the list.
  stage.servers.SetWorlds({SandboxWorld()});
  for (const char* login : {"mirta", "eira"}) {
    rig.Play("tap Вход");
    stage.ReachLobby(login);
    stage.SignOut();
  }
  rig.Play("tap Аккаунты");
  Look("accounts");
  rig.Play("tap .auth-memory-delete");
  Look("delete");

  // The flag changes only what the vault answers next, so the accounts must be read again before
  // the reset button can appear.
  static_cast<ScriptedVault&>(*rig.engine.device.vault).damaged = true;
  stage.accounts.ReloadSavedAccounts().Detach();
  rig.Play("tap #auth-memory-reset");
  Look("damaged");
}

}  // namespace
}  // namespace orvessa
