/*
 * These tests run the client against sandbox servers and follow an account through the vault: it
 * is stored when a sign-in reaches the lobby, listed in the accounts tab, refreshed from later
 * character lists, and deleted or reset there. The scripted vault can be made damaged or failing,
 * so the tests can show that storage trouble changes notices but does not block the lobby. Tests
 * which use the accounts tab after a sign-in sign out first, since that tab belongs to the
 * signed-out screen.
 */
#include "client/sign_in/saved_character_classes.h"
#include "sign_in_stage.h"

namespace orvessa {
namespace {

using testing::StartsWith;

struct ScriptedVaultStage : SignInStage {
  // The device must receive the scripted vault through prepare, while the base is being built. The
  // vault member below is initialised after the base and casts whatever the device then holds.
  explicit ScriptedVaultStage(bool damaged = false)
      : SignInStage({.prepare = [=](Device& device) { PutScripted<ScriptedVault>(device.vault).damaged = damaged; }}) {}
  ScriptedVault& vault = static_cast<ScriptedVault&>(*rig.engine.device.vault);
};

TEST(SavedAccounts, ATapSignsInAgainAfterARestartWhichOpensTheTabLastUsed) {
  const support::TempFolder data;
  // The servers stand outside the inner block, so they outlive each client, and only the data
  // folder carries the account from one client to the next.
  SandboxServers servers(SignInStage::ServerOptions(&Clock::System(), {SandboxWorld()}));
  {
    ClientRig rig({.dataFolder = data.Path()});
    SignInTo(rig, servers);
  }
  // The first pass starts on the sign-in form and opens the accounts tab, which is why the second
  // pass must start with that tab already open.
  for (const bool cameFromAccounts : {false, true}) {
    ClientRig rig({.dataFolder = data.Path()});
    EXPECT_EQ(rig.Sees("#auth-memory-window"), cameFromAccounts);
    rig.Play("tap Аккаунты\nsee персонажей: 4\nsee Дорн\nsee .auth-character-class");
    EXPECT_FALSE(rig.Sees("Гарук"));  // he is being deleted

    // This client has not been pointed at the servers yet, so the saved endpoint differs from its
    // own and the tap must not start a session. After PointAt the same button signs in.
    rig.Play("tap .auth-account-enter\nsee Этот аккаунт сохранён для другого сервера");
    EXPECT_FALSE(rig.client.session);
    PointAt(rig, servers);
    rig.Play("tap .auth-account-enter");
    AwaitLobby(rig);
    EXPECT_EQ(rig.features.accounts.Saved().accounts.size(), 1u);
  }
}

TEST(SavedAccounts, ALaterListRefreshesTheCharactersButNotTheAccount) {
  ScriptedVaultStage stage;
  stage.ReachLobby();
  // Counting starts after the lobby, when the account itself has been stored. Deleting one of the
  // four listed characters may add one vault call, so storing the account again as well would give
  // writes + 2.
  const std::size_t writes = stage.vault.Calls().size();
  stage.client.session->DeleteCharacter(0).Detach();
  stage.rig.Until([&] { return stage.accounts.Saved().accounts.at(0).characters.size() == 3; });
  EXPECT_EQ(stage.vault.Calls().size(), writes + 1);
  EXPECT_EQ(SavedCharacterClasses::Rows().size(), 3u);

  // Both the session and the account store must be quiet before the vault starts to fail.
  // Otherwise the failure could hit a write left over from the deletion instead of the one caused
  // by the restore.
  stage.rig.Until([&] { return !stage.client.session->LobbyBusy() && stage.accounts.IsIdle(); });
  stage.vault.failing = true;
  stage.client.session->RestoreCharacter(0).Detach();
  stage.rig.Until([&] { return stage.accounts.memoryNotice == "Список персонажей в памяти не обновлён"; });
}

TEST(SavedAccounts, DeletingTakesTwoPresses) {
  ScriptedVaultStage stage;
  stage.ReachLobby();
  stage.SignOut();
  // Each way out of the question is tried: a second press on the same button, Escape, which must
  // not also ask about closing the game, and a change of tab. The last tap leaves the question
  // open for the next step.
  stage.rig.Play(R"(tap Аккаунты
                    tap .auth-memory-delete
                    see Удалить «mirta»?
                    tap .auth-memory-delete
                    gone .auth-memory-confirm
                    tap .auth-memory-delete
                    see .auth-memory-confirm
                    key Escape
                    gone .auth-memory-confirm
                    gone #close-game-confirmation
                    tap .auth-memory-delete
                    tap Настройки
                    tap Аккаунты
                    gone .auth-memory-confirm
                    tap .auth-memory-delete)");
  // After the failed deletion the confirm button is tapped again without reopening the question,
  // so a failure must leave it open for another try.
  stage.vault.failing = true;
  stage.rig.Play("tap #auth-memory-delete-confirm\nsee Не удалось удалить аккаунт");
  stage.vault.failing = false;
  stage.rig.Play("tap #auth-memory-delete-confirm\nsee Сохранённых аккаунтов нет\nsee Аккаунт удалён");
  EXPECT_TRUE(SavedCharacterClasses::Rows().empty());
}

TEST(SavedAccounts, ABrokenVaultNeverStopsASignInAndCanBeCleared) {
  ScriptedVaultStage stage(true);
  stage.ReachLobby();
  EXPECT_THAT(stage.accounts.memoryNotice, StartsWith("Вход подтверждён. Для сохранения"));
  EXPECT_FALSE(stage.signIn.HasPendingCredentials());
  stage.SignOut();
  stage.rig.Play(R"(tap Аккаунты
                    see Защищённая память повреждена
                    tap #auth-memory-reset
                    see #auth-memory-reset-confirm
                    key Escape
                    tap #auth-memory-reset
                    tap #auth-memory-reset-confirm
                    see Сохранённых аккаунтов нет
                    gone #auth-memory-reset
                    tap Вход)");

  // The reset has cured the damage, so this is the other kind of trouble: a vault in order whose
  // calls fail. It has a notice of its own.
  stage.vault.failing = true;
  stage.ReachLobby();
  EXPECT_THAT(stage.accounts.memoryNotice, StartsWith("Вход выполнен, но аккаунт не сохранён"));
}

TEST(SavedAccounts, WithoutAVaultNothingWaitsToBeSaved) {
  SignInStage stage({.prepare = [](Device& device) { device.vault = nullptr; }});
  stage.rig.Play("tap Аккаунты\nsee доступна в Android-приложении\ngone #auth-memory-reset\ntap Вход");
  // The check comes before the lobby is awaited. With no vault to fill, the credentials need not
  // be held until the sign-in is confirmed.
  stage.Submit();
  EXPECT_FALSE(stage.signIn.HasPendingCredentials());
  AwaitLobby(stage.rig);
}

}  // namespace
}  // namespace orvessa
