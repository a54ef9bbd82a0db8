/*
 * These tests sign in from a saved account with a chosen character and check where the route ends.
 * A valid target passes the world list and the lobby and enters the world, while a target that no
 * longer fits stops at the lobby with a reason. Each test first signs in by hand, because only
 * that fills the saved list.
 */
#include "sign_in_stage.h"
#include "support/client/open_world.h"

namespace orvessa {
namespace {

using testing::StartsWith;

TEST(SavedRoute, ASavedCharacterIsEnteredPastBothLists) {
  OpenWorld world;
  SignInStage stage({.world = &world}, {{.id = 1}, {.id = 2}});
  stage.Submit();
  stage.rig.Play("tap #auth-world-2");
  AwaitLobby(stage.rig);
  stage.SignOut();
  stage.CloseNotice();

  // The silent admission step holds the attempt halfway, so the progress text can be seen. The
  // count is 2 because the sign-in by hand already passed this step once.
  stage.servers.Fail(SandboxStep::Admission, SandboxFault::Silence());
  stage.rig.Play("tap Аккаунты\ntap " + stage.SavedRow(1) + "\nsee Вход на сохранённого персонажа…");
  stage.rig.Until([&] { return stage.servers.Reached(SandboxStep::Admission) == 2; });
  EXPECT_EQ(stage.Notice(), "");
  stage.servers.Resume();
  stage.rig.Until([&] { return stage.client.InWorld(); });
  EXPECT_EQ(stage.client.selectedAccountWorld, 2);
  EXPECT_EQ(stage.client.stores.world.Player()->name, "Дорн");
  EXPECT_FALSE(stage.signIn.HasPendingCredentials());
}

TEST(SavedRoute, ARouteThatLeadsNowhereLeavesTheChoiceToThePlayer) {
  SignInStage stage;
  stage.ReachLobby();
  stage.SignOut();
  const SavedAccount account = stage.accounts.Saved().accounts.at(0);
  // One copy keeps its object but claims another slot, the other names a world the servers do not
  // have. Either mismatch must drop the target before a character is selected, hence the zero
  // count for Select.
  SavedCharacter moved = account.characters.at(0), elsewhere = moved;
  moved.slot = 3;
  elsewhere.world = 9;
  for (const auto& [target, why] : {std::pair(moved, "Сохранённый персонаж недоступен или изменился"),
                                    std::pair(elsewhere, "Сохранённый игровой мир недоступен")}) {
    stage.signIn.BeginAccountSignIn(account, target).Detach();
    AwaitLobby(stage.rig);
    stage.rig.player.Frame();
    EXPECT_THAT(stage.client.message, StartsWith(why));
    EXPECT_FALSE(stage.rig.Sees(".auth-window"));
    stage.SignOut();
  }
  EXPECT_EQ(stage.servers.Reached(SandboxStep::Select), 0);

  // No saved account has this id, so the attempt ends with a notice, although the endpoint and
  // login are real.
  stage.signIn.BeginAccountSignIn(SavedAccount{"0bad", account.endpoint, "mirta"}, std::nullopt).Detach();
  stage.Settle();
  EXPECT_EQ(stage.Notice(), "Сохранённый аккаунт недоступен");
}

}  // namespace
}  // namespace orvessa
