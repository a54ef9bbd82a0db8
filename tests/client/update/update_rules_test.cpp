/*
 * Checks the rules of an update as plain functions, without a running client: which manifests are
 * valid, when one is offered, which downloaded package may be installed, and how codes and
 * progress are put into words. The cases start from the good manifest of the rig, version 6 with a
 * minimum of 5, and most change one thing in it. Many stand in pairs on both sides of a limit, so
 * a shifted limit fails a test.
 */
#include <gtest/gtest.h>

#include "support/content/refusals.h"
#include "update_rig.h"

namespace orvessa {
namespace {

TEST(ApkUpdateRules, RefuseAManifestThatBreaksAnyRule) {
  using M = ApkUpdateManifest;
  const std::string invalid = "Invalid APK update manifest";
  // Makes letters of two bytes each in UTF-8. 32 of them are 64 bytes and still pass, so the
  // limits count characters and not bytes.
  const auto letters = [](int count) { return Replace(std::string(count, 'x'), "x", "я"); };
  // Each row changes a good manifest of its own, and an empty text means that it is accepted. The
  // limits themselves are still valid: version code 2147483647, size 2147483648, and a file name
  // of 96 characters, which is 92 and ".apk". A minimum of 7 is refused because it lies above the
  // version 6 that is offered.
  support::ExpectRefusals<M>(GoodManifest(), [](const M& m) { ApkUpdateRules::Validate(m, GoodManifest().package); },
                             {
                                 {[](M& m) { m.schemaVersion = 2; }, invalid},
                                 {[](M& m) { m.package += ".other"; }, invalid},
                                 {[](M& m) { m.versionCode = m.minVersionCode = 0; }, invalid},
                                 {[](M& m) { m.versionCode = 2147483647; }, ""},
                                 {[](M& m) { m.versionCode = 2147483648; }, invalid},
                                 {[](M& m) { m.minVersionCode = 7; }, invalid},
                                 {[](M& m) { m.minVersionCode = -1; }, invalid},
                                 {[](M& m) { m.versionName = ""; }, invalid},
                                 {[&](M& m) { m.versionName = letters(32); }, ""},
                                 {[&](M& m) { m.versionName = letters(33); }, invalid},
                                 {[](M& m) { m.bytes = 0; }, invalid},
                                 {[](M& m) { m.bytes = 2147483648; }, ""},
                                 {[](M& m) { m.bytes = 2147483649; }, invalid},
                                 {[](M& m) { m.file = "a.apk"; }, ""},
                                 {[](M& m) { m.file = "..apk"; }, invalid},
                                 {[](M& m) { m.file = "a.APK"; }, invalid},
                                 {[](M& m) { m.file = "a/../b.apk"; }, invalid},
                                 {[](M& m) { m.file = "http:b.apk"; }, invalid},
                                 {[](M& m) { m.file = std::string(92, 'a') + ".apk"; }, ""},
                                 {[](M& m) { m.file = std::string(93, 'a') + ".apk"; }, invalid},
                                 {[](M& m) { m.sha256[0] = 'A'; }, invalid},
                                 {[](M& m) { m.signerSha256.pop_back(); }, invalid},
                                 {[&](M& m) { m.notes = letters(2000); }, ""},
                                 {[&](M& m) { m.notes = letters(2001); }, invalid},
                             });
  // The names are equal here, both empty, so a comparison alone would let this manifest pass.
  M nameless = GoodManifest();
  nameless.package = "";
  EXPECT_THROW(ApkUpdateRules::Validate(nameless, ""), DataError);
}

TEST(ApkUpdateRules, OfferOnlyWhatIsNewer) {
  // Version 4 is below the minimum of 5 and must update; 5 gets an offer that isn't required; 6
  // and 7 get none.
  EXPECT_TRUE(ApkUpdateRules::Decide(GoodManifest(), 4).value().Required());
  EXPECT_FALSE(ApkUpdateRules::Decide(GoodManifest(), 5).value().Required());
  EXPECT_FALSE(ApkUpdateRules::Decide(GoodManifest(), 6));
  EXPECT_FALSE(ApkUpdateRules::Decide(GoodManifest(), 7));
}

TEST(ApkUpdateRules, AcceptOnlyTheAnnouncedPackageFromTheInstalledSigner) {
  const std::string good = ArchiveOf(GoodManifest()), package = GoodManifest().package, other(64, 'c');
  // An archive is described by three lines: package, version and signers. The installed signers
  // are a list with commas, and one match in it is enough. The archive must have exactly the
  // announced signer, so an additional one is refused, and so is a signer that matches the
  // installed app but not the manifest. The last row shows that keys are compared whole and not by
  // their beginning.
  const struct {
    std::string archive, installed, beginning;
  } cases[] = {
      {good, other + "," + GoodSigner, "accepted"},
      {"", GoodSigner, "Скачанный файл не является"},
      {good + "\n", GoodSigner, "Скачанный файл не является"},
      {"x" + good, GoodSigner, "Скачанный пакет принадлежит другому"},
      {package + "\n7\n" + GoodSigner, GoodSigner, "Версия скачанного"},
      {package + "\n6x\n" + GoodSigner, GoodSigner, "Версия скачанного"},
      {package + "\n6\n" + other, other, "Подпись скачанного"},
      {good + "," + other, GoodSigner, "Подпись скачанного"},
      {good, "", "Обновление подписано другим ключом"},
      {good, GoodSigner + "0", "Обновление подписано другим ключом"},
  };
  for (const auto& [archive, installed, beginning] : cases) {
    // No value means that nothing is wrong with the archive; otherwise the value is the text for
    // the player.
    const std::string said = ApkUpdateRules::CheckArchive(GoodManifest(), archive, installed).value_or("accepted");
    EXPECT_TRUE(said.starts_with(beginning)) << archive << ": " << said;
  }
}

TEST(ApkUpdateRules, PutTheUpdatersCodesIntoWords) {
  const auto download = ApkUpdateRules::DescribeDownloadError, install = ApkUpdateRules::DescribeInstallError;
  // A known code has words of its own, and others get a general text. The detail after a status is
  // everything behind the second colon, so "ABI: x86" keeps its own colon, and an empty detail
  // leaves no empty brackets.
  const std::pair<std::string, std::string> cases[] = {
      {download("size"), "Скачанный файл повреждён. Повторите загрузку"},
      {download("http:404"), "Файл обновления не найден на сервере"},
      {download("http:503"), "Сервер обновлений ответил ошибкой 503"},
      {download(""), "Не удалось скачать обновление. Проверьте подключение и повторите"},
      {install("busy"), "Не удалось запустить установку обновления"},
      {install("status:6"), "Недостаточно места для установки обновления"},
      {install("status:6:"), "Недостаточно места для установки обновления"},
      {install("status:7:ABI: x86"), "Обновление несовместимо с этим устройством (ABI: x86)"},
      {install("status:"), "Android не установил обновление"},
  };
  for (const auto& [said, expected] : cases) EXPECT_EQ(said, expected);
}

TEST(ApkDownloadProgress, TellsSizesAndTheTimeLeftAtASmoothedSpeed) {
  EXPECT_EQ(BootstrapBytes(1023), "1023 Б");
  EXPECT_EQ(BootstrapBytes(1024), "1,0 КБ");
  EXPECT_EQ(BootstrapBytes(1048576), "1,0 МБ");

  // 60200 bytes, begun at second 10. The sizes are divided by 1024 and shown with a decimal comma.
  ApkDownloadProgress progress(60200, 10);
  // After half a second the line has no time left yet.
  progress.SampleApkSpeed(500, 10.5);
  EXPECT_EQ(progress.Line(), "Скачивание 500 Б / 58,8 КБ · 1%");
  progress.SampleApkSpeed(1000, 11);  // 59.2 s at 1000 a second
  EXPECT_EQ(progress.ApkTimeLeft(), "осталось 1 мин 0 сек");
  // The new speed counts for 35%: 1000 + 0.35 * 2000 = 1700. The 56200 bytes left take 33.06
  // seconds, rounded up to 34.
  progress.SampleApkSpeed(4000, 12);  // 3000 a second count as 1700
  EXPECT_EQ(progress.ApkTimeLeft(), "осталось 34 сек");
  // More than the announced size has come: the share stops at 100% and the time at one second,
  // while the size is shown as it is.
  progress.SampleApkSpeed(70000, 12.5);
  EXPECT_EQ(progress.Line(), "Скачивание 68,4 КБ / 58,8 КБ · 100% · осталось\u00a01\u00a0сек");
}

}  // namespace
}  // namespace orvessa
