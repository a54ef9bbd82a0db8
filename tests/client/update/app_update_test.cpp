/*
 * Takes the client through an update of its own package: check at the start, offer, download,
 * installation, and the ways in which each can fail. The updater is scripted, so a test sets its
 * phase and lets Pass run the frames in which the client notices. Start makes a new client on the
 * same storage, clock and updater, so what one run has remembered holds for the next. The calls
 * recorded by the updater show what the client asked of the device, and in which order.
 */
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "support/await.h"
#include "update_rig.h"

namespace orvessa {
namespace {

using DownloadPhase = Updater::DownloadPhase;
using InstallPhase = Updater::InstallPhase;

class AppUpdateTest : public testing::Test, public UpdateRig {
 protected:
  // Starts the client and expects the sign-in with one logged reason. Each start has a rig of its
  // own, so the count is 1 however many refusals a test goes through.
  void ExpectNoOffer(std::string_view why) {
    SCOPED_TRACE(why);
    Start();
    EXPECT_TRUE(rig->Sees("#auth-login"));
    EXPECT_EQ(rig->log.Count("APK update check skipped: "), 1);
  }

  // The phase alone changes nothing on the screen; the client reads it in the frames that Pass
  // runs.
  void InstallerSays(InstallPhase phase) {
    updater->install = phase;
    Pass();
  }
};

TEST_F(AppUpdateTest, AnOfferBlocksTheSignInAndIsLedToItsInstallation) {
  Start();
  EXPECT_TRUE(rig->Sees("Версия 0.2.0 · сейчас " + Deployment::Current().versionName + " · 200,0 МБ"));
  EXPECT_FALSE(rig->Sees("#auth-login"));
  EXPECT_THAT(rig->log.All(), testing::Contains("APK update offered: 5 -> 6"));
  rig->client.login = rig->client.password = "mirta";
  // Goes round the hidden login button: the sign-in itself must refuse, not just the screen.
  support::Await(rig->features.signIn.SignInWithMemory());
  EXPECT_EQ(rig->client.message, "Сначала обновите игру");
  EXPECT_FALSE(rig->client.session);
  rig->Play("tap Настройки\n see #auth-language\n tap Обновление\n tap #apk-start\n see Скачивание 0 Б");

  const int rebuilds = rig->features.uiPass.RebuildCount();
  // 50 of 200 MB in 5 seconds are 10 MB a second, so the remaining 150 MB take 15 seconds and the
  // bar is a quarter full.
  updater->received = 50 << 20;
  Pass(5);
  EXPECT_TRUE(rig->Sees("Скачивание 50,0 МБ / 200,0 МБ · 25% · осталось\u00a015\u00a0сек"));
  const Ref<Element> fill = FindOnScreen(rig->player.GetPanel(), ".loading-fill");
  EXPECT_NEAR(fill->LayoutRect().width, fill->Parent()->LayoutRect().width / 4, 1);
  // Progress changes the text and the bar in place, without a rebuild of the screen.
  EXPECT_EQ(rig->features.uiPass.RebuildCount(), rebuilds);

  updater->download = DownloadPhase::Done;
  Pass();
  EXPECT_TRUE(rig->Sees("Установка обновления…"));
  InstallerSays(InstallPhase::Confirm);
  EXPECT_TRUE(rig->Sees("Нажмите «Установить»"));
  InstallerSays(InstallPhase::Success);
  EXPECT_TRUE(rig->Sees("Обновление установлено"));
  // The order matters: old packages go first, with the offered file named as the one to keep, then
  // the earlier download is reset, and the installation follows the finished download. 209715200
  // is the manifest's size, 200 << 20.
  EXPECT_THAT(updater->Calls(),
              testing::ElementsAre("Cleanup orvessa-6_a.apk", "ResetDownload",
                                   Concat("Download ", site.server.Origin().Text(),
                                          "orvessa-6_a.apk /updates/orvessa-6_a.apk 209715200 ", GoodManifest().sha256),
                                   "Install /updates/orvessa-6_a.apk"));
  EXPECT_EQ(site.server.Count("apk.release"), 1);
}

TEST_F(AppUpdateTest, AnAppThatIsUpToDateDropsOldPackagesAndSignsIn) {
  updater->versionCode = 6;
  EXPECT_TRUE(Start().Sees("#auth-login"));
  // With no offer there is no file to keep, so the cleanup gets an empty name.
  EXPECT_THAT(updater->Calls(), testing::ElementsAre("Cleanup "));
}

TEST_F(AppUpdateTest, ADeviceWithoutAnUpdaterFetchesNothing) {
  // Start hands this empty pointer to the device, which then has no updater at all.
  updater.reset();
  ExpectNoOffer("no updater");
  EXPECT_EQ(site.server.Count("apk"), 0);
  for (const auto& file : support::FilesIn(storage.Path())) EXPECT_FALSE(file.starts_with("Apk")) << file;
}

TEST_F(AppUpdateTest, AReleaseThatCannotBeTrustedIsNoOffer) {
  // This run sees sequence 2, published by the rig's constructor, and remembers it in the storage
  // that all the runs share. That is why sequence 1 is refused next.
  ASSERT_TRUE(Start().Sees("#apk-update"));

  Publish(GoodManifest(), 1);
  ExpectNoOffer("older than one that an earlier run has seen");

  ApkUpdateManifest foreign = GoodManifest();
  foreign.package = "local.other";
  Publish(foreign, 3);
  ExpectNoOffer("of another app");

  const std::string manifest = ToJson(GoodManifest());
  // The plain envelope has the manifest as readable text, so the hash can be swapped for another
  // of the same length while the signature stays as it was.
  const std::string signedText(AsText(site.signer.PlainEnvelope("apk", 4, manifest)));
  site.Offer("apk.release.json", AsBytes(Replace(signedText, GoodManifest().sha256, std::string(64, 'e'))));
  ExpectNoOffer("changed after it was signed");

  // The signature and the manifest are good, but the envelope is made out for another purpose than
  // "apk".
  site.Offer("apk.release.json", site.signer.LegacyEnvelope("hud", 4, manifest));
  ExpectNoOffer("signed as something else");

  Publish(GoodManifest(), 4);
  // The fault lasts for one request. The start after it gets the same release and offers it, so a
  // failed check doesn't spoil later ones.
  site.server.Misbehave("apk", support::faults::Status(503), 1);
  ExpectNoOffer("not served");
  EXPECT_TRUE(Start().Sees("#apk-update"));
}

TEST_F(AppUpdateTest, NoInstallerGetsAFileThatHasFailedItsChecks) {
  Start().Play("tap #apk-start\n see #apk-cancel");
  updater->download = DownloadPhase::Failed;
  updater->downloadError = "hash";
  Pass();
  EXPECT_TRUE(rig->Sees("Скачанный файл повреждён"));

  // When the installer refuses, another way is offered for the checked file only, not for the next one.
  Download();
  InstallerSays(InstallPhase::Failed);
  EXPECT_TRUE(rig->Sees("#apk-system-installer"));
  // The archive's text ends with its signer, so this last letter makes it a package signed by
  // someone else.
  updater->archive.back() = 'c';
  Download();
  EXPECT_TRUE(rig->Sees("Подпись скачанного пакета не совпадает"));
  EXPECT_FALSE(rig->Sees("#apk-system-installer"));
  // Called directly, as the button is gone: the earlier file's permission for the system's
  // installer must not carry over to this one.
  rig->features.update.InstallApkWithSystem();
  EXPECT_EQ(updater->Calls().back(), "Cleanup ");
  // The beginning "Install" also matches InstallWithSystem, so the first, checked file was the
  // only one given to an installer.
  EXPECT_EQ(Calls("Install"), 1);
}

TEST_F(AppUpdateTest, TheInstallationWaitsForThePermission) {
  // The download doesn't wait for the permission; only the installation does.
  updater->canInstall = false;
  Start().Play("tap #apk-start\n see #apk-permission\n see #apk-cancel");
  updater->download = DownloadPhase::Done;
  Pass();
  rig->Play("see Осталось разрешить установку\n tap #apk-allow");
  // However long the player stays in the settings, nothing is installed meanwhile.
  Pass(60);
  EXPECT_EQ(updater->Calls().back(), "OpenInstallSettings");
  updater->canInstall = true;
  // The client notices the permission by itself and goes on without another tap.
  Pass();
  EXPECT_EQ(Calls("Install "), 1);
}

TEST_F(AppUpdateTest, EveryFailureHasItsWordsAndAWayOn) {
  Start();
  Download();
  InstallerSays(InstallPhase::Aborted);
  EXPECT_TRUE(rig->Sees("Установка отменена"));
  EXPECT_FALSE(rig->Sees("#apk-system-installer"));

  Download();
  // The code consists of the status and a detail: 6 selects the words, and "full" is added in
  // brackets.
  updater->installError = "status:6:full";
  InstallerSays(InstallPhase::Failed);
  rig->Play("see Недостаточно места для установки обновления (full)\n tap #apk-system-installer");
  EXPECT_EQ(updater->Calls().back(), "InstallWithSystem /updates/orvessa-6_a.apk");

  // From here on the updater's calls fail. The player still gets words for it, and the failure is
  // logged once.
  updater->failing = true;
  rig->Play("tap #apk-system-installer\n see Системный установщик недоступен");
  rig->Play("tap #apk-start\n see Не удалось обновить игру");
  EXPECT_EQ(rig->log.Count("APK update failed: The service failed"), 1);
}

TEST_F(AppUpdateTest, OneAttemptRunsAtATimeAndEndsWithACancelOrWithTheClient) {
  Start().Play("tap #apk-start\n tap #apk-cancel");
  Pass();
  EXPECT_TRUE(rig->Sees("Чтобы играть дальше"));

  // Two starts with no frame between them, as from a quick double tap; the second must not lead to
  // another installation.
  rig->features.update.StartApkUpdate().Detach();
  rig->features.update.StartApkUpdate().Detach();
  updater->download = DownloadPhase::Done;
  Pass();
  EXPECT_EQ(Calls("Install "), 1);

  InstallerSays(InstallPhase::Confirm);
  rig->Play("see Повторить установку\n tap #apk-start\n see #apk-cancel");
  // The new attempt is still downloading and must not be ended by an answer that belongs to the
  // old one.
  InstallerSays(InstallPhase::Aborted);  // from the system's window of the previous attempt
  EXPECT_TRUE(rig->Sees("#apk-cancel"));
  // The updater is shared with the test and outlives the client, so its last phase can still be
  // read.
  rig.reset();
  EXPECT_EQ(updater->download, DownloadPhase::Cancelled);
}

}  // namespace
}  // namespace orvessa
