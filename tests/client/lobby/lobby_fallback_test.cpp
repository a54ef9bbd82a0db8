/*
 * Tests the plain lobby that takes over when the usual form keeps failing to build. The rig signs
 * in normally, then makes every rebuild throw until the fallback is in use. From there the tests
 * tap coordinates, because this form has no elements to name, and judge the outcome by the panel,
 * the session and the sandbox servers.
 */
#include <gmock/gmock.h>

#include "lobby_rig.h"

namespace orvessa {
namespace {

using View = CharacterLobbyPanel::View;

// A lobby whose usual form fails to build while `broken`. The other form has no elements, so the player taps places:
// on 1280 x 720 the rows begin at y = 66, 62 apart, and the three buttons are at y = 684.
class BrokenLobby : public LobbyRig {
 public:
  // The base class signs in first and waits for the usual window, so the failure may only be
  // installed afterwards. Marking the toolkit dirty then forces the rebuild that throws.
  explicit BrokenLobby(const RigOptions& options = {}, SandboxOptions sandbox = {})
      : LobbyRig(std::move(sandbox), options) {
    features.lobbyScreen.buildContentRecovery = [this](const Ref<Element>&, bool) {
      if (broken) throw DataError("half built");
    };
    features.ui.toolkitDirty = true;
    player.Frame();
  }

  void UntilReplaced() {
    Until([&] { return features.lobbyFallback.inUse; });
    player.Frame();
  }

  bool broken = true;
};

TEST(LobbyFallback, StandsInOnlyWhenTryingAgainHasNotHelpedAndOnlyForThisVisit) {
  BrokenLobby rig;
  EXPECT_TRUE(rig.Sees(".screen-fault"));
  rig.broken = false;
  // Nothing marks the toolkit dirty here: the window must come back through the lobby's own
  // repeated attempt.
  rig.Play("see .lobby-window");

  rig.broken = rig.features.ui.toolkitDirty = true;
  rig.UntilReplaced();
  EXPECT_FALSE(rig.Sees(".screen-fault") || rig.Sees(".lobby-window"));

  rig.broken = false;
  rig.Play("tap 1236 38\n see #auth-login");
  // Signing in waits for the usual window, which proves that the fallback did not outlast the
  // visit.
  rig.SignIn();
}

TEST(LobbyFallback, RowsOnlySelectAndADeletionWantsTheName) {
  BrokenLobby rig;
  rig.UntilReplaced();
  // Row 1 spans y = 128 to 190, so 150 hits it. Two taps there would enter in the usual form; here
  // the panel must stay open and ready.
  rig.Play("tap 100 150\n frames 2\n tap 100 150\n frames 2");
  EXPECT_TRUE(rig.client.selected == 1 && rig.panel.Showing() && rig.panel.Ready());

  // Only a part of the name is typed, so the confirming tap must send nothing. The letter added
  // below completes it.
  rig.Play("tap 1000 684\n frames 2\n tap 200 130\n frames 2\n text Дор\n frames 2\n tap 600 684\n frames 2");
  EXPECT_TRUE(rig.panel.OpenView() == View::Delete && !rig.client.session->LobbyBusy());
  rig.Play("tap 600 130\n frames 2\n text н\n frames 2\n tap 600 684");
  rig.Until([&] { return rig.panel.OpenView() == View::List; });
  EXPECT_GT(rig.servers.Characters()[1].deleteSeconds, 0);
}

TEST(LobbyFallback, AnswersTheServersQuestion) {
  ManualClock clock;
  BrokenLobby rig({.clock = &clock});
  rig.UntilReplaced();
  const auto asked = [&] { return rig.client.session->SelectionPrompt() != nullptr; };
  const auto ask = [&](SandboxFault fault) {
    rig.Until([&] { return rig.panel.Showing() && rig.panel.Ready() && !rig.panel.PromptBusy() && !asked(); });
    // The fault has to be in place before the tap that selects, and the earlier question must be
    // gone, or the wait below would end on the old one.
    rig.servers.Fail(SandboxStep::Select, std::move(fault));
    rig.Play("frames 2\n tap 200 684");
    rig.Until([&] { return asked() && rig.panel.Ready(); });
    rig.Play("frames 2");
  };
  const std::string left = "tap 400 534\n frames 2\n", right = "tap 800 534\n frames 2\n";
  ask(SandboxFault::EntryNotice("Мир закрыт до утра"));
  rig.Play(right);
  EXPECT_FALSE(asked());

  ask(SandboxFault::StillInGame());
  clock.Advance(31);
  rig.Play("frames 2\n" + right);
  EXPECT_TRUE(asked() && rig.panel.Notice().empty()) << "a confirmation that has expired cannot be pressed";
  rig.Play(left);

  ask(SandboxFault::StillInGame());
  // Confirmed in time, the entry goes on as far as the message about the map catalogue.
  rig.Play(right + "see отсутствует в текущем каталоге карт");
}

TEST(LobbyFallback, OneFingerScrollsTheList) {
  SandboxOptions full;
  std::vector<CharacterSlot>& characters = full.accounts[0].characters;
  characters.resize(full.maximumSlots, characters.front());
  BrokenLobby rig({.width = 800, .height = 360}, std::move(full));
  rig.UntilReplaced();
  const auto rowAtTheTop = [&] {
    rig.player.Tap({100, 90});
    rig.player.Frame();
    return rig.client.selected;
  };
  // This drag starts to the right of the rows and must not move them.
  rig.player.Drag({600, 204}, {600, 80});
  EXPECT_EQ(rowAtTheTop(), 0) << "beside the list";
  rig.player.Press({100, 204});
  rig.player.Press({600, 100}, 1);
  rig.player.Move({100, 80});
  for (const int finger : {0, 1}) rig.player.Release(finger);
  EXPECT_EQ(rowAtTheTop(), 0) << "two fingers";

  // The finger travels 204 - 80 = 124, two rows of 62, so row 2 comes to the top.
  rig.player.Drag({100, 204}, {100, 80});
  EXPECT_EQ(rig.client.selected, 0) << "a drag is no tap";
  EXPECT_EQ(rowAtTheTop(), 2);
  // Two drags back make 248, twice what was scrolled; the list must stop at its beginning.
  for (int turn = 0; turn < 2; ++turn) rig.player.Drag({100, 80}, {100, 204});
  EXPECT_EQ(rowAtTheTop(), 0);
}

TEST(LobbyFallback, MakesRoomForTheQuestionWhetherToCloseTheGame) {
  BrokenLobby rig;
  rig.UntilReplaced();
  // The question is made of elements, unlike the fallback. Once it is cancelled, taps on places
  // must reach the rows again.
  rig.Play("key Escape\n tap #close-game-cancel\n gone #close-game-cancel\n frames 2\n tap 100 150\n frames 2");
  EXPECT_EQ(rig.client.selected, 1);
}

}  // namespace
}  // namespace orvessa
