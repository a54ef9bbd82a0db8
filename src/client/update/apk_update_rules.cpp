/*
 * Holds the decisions of the update as functions without state: whether a manifest is acceptable,
 * whether it is newer than the installed version, whether a downloaded archive matches it, and
 * which text explains an error code. Validate has to come first, because Decide and CheckArchive
 * compare with the manifest's fields without checking their form again.
 */
#include "client/update/apk_update_rules.h"

#include <algorithm>
#include <limits>

#include "content/trust/sha256_digest.h"
#include "protocol/localization.h"

namespace orvessa {
namespace {

constexpr int SchemaVersion = 1, LongestVersionName = 32;
constexpr std::size_t ShortestFileName = 5, LongestFileName = 96;
// The manifest's field has 64 bits and could hold more, so the range is limited here.
constexpr std::int64_t HighestVersionCode = std::numeric_limits<std::int32_t>::max();

bool IsFileNameCharacter(char c) {
  return (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z') || (c >= '0' && c <= '9') || c == '-' || c == '.' || c == '_';
}

bool Within(std::int64_t value, std::int64_t lowest, std::int64_t highest) {
  return value >= lowest && value <= highest;
}

// Translates the status numbers of the system's package installer.
std::string InstallerRefusal(std::string_view status) {
  if (status == "2") return L::T("Установка заблокирована системой или администратором устройства");
  if (status == "5")
    return L::T("Обновление конфликтует с установленной версией (другая подпись или более новая версия)");
  if (status == "6") return L::T("Недостаточно места для установки обновления");
  if (status == "7") return L::T("Обновление несовместимо с этим устройством");
  return L::T("Android не установил обновление");
}

}  // namespace

bool ApkUpdateRules::ValidFileName(std::string_view name) {
  // Five characters are ".apk" and one before it, so "a.apk" passes and ".apk" does not. Neither
  // kind of slash is an allowed character, which keeps the name a single part of a path.
  return name.size() >= ShortestFileName && name.size() <= LongestFileName && !name.starts_with('.') &&
         name.ends_with(".apk") && std::ranges::all_of(name, IsFileNameCharacter);
}

void ApkUpdateRules::Validate(const ApkUpdateManifest& manifest, std::string_view package) {
  const bool ours = manifest.schemaVersion == SchemaVersion && !package.empty() && manifest.package == package;
  // The minimum may equal the offered version but not exceed it, so that the update satisfies its
  // own requirement. With a minimum of 0, no installed version from 0 upwards is forced to update.
  const bool version = Within(manifest.versionCode, 1, HighestVersionCode) &&
                       Within(manifest.minVersionCode, 0, manifest.versionCode) &&
                       Within(Length16(manifest.versionName), 1, LongestVersionName);
  const bool file = ValidFileName(manifest.file) && Within(manifest.bytes, 1, MaxApkBytes) && IsHash(manifest.sha256) &&
                    IsHash(manifest.signerSha256);
  if (!ours || !version || !file || Length16(manifest.notes) > MaxNotesLength)
    throw DataError("Invalid APK update manifest");
}

std::optional<ApkUpdateOffer> ApkUpdateRules::Decide(const ApkUpdateManifest& manifest,
                                                     std::int64_t currentVersionCode) {
  // With version 12 installed, a manifest for 12 or 11 gives no offer, and one for 13 does.
  if (currentVersionCode >= manifest.versionCode) return std::nullopt;
  return ApkUpdateOffer{manifest, currentVersionCode};
}

std::optional<std::string> ApkUpdateRules::CheckArchive(const ApkUpdateManifest& manifest, std::string_view archive,
                                                        std::string_view installedSigners) {
  const std::vector<std::string_view> lines = Split(archive, '\n');
  // The answer has to consist of package, version code and signers, one on each line. The check
  // also protects the three indexes below.
  if (lines.size() != 3) return L::T("Скачанный файл не является установочным пакетом Android");
  const std::string_view package = lines[0], versionCode = lines[1], signers = lines[2];
  if (package != manifest.package) return L::T("Скачанный пакет принадлежит другому приложению");
  if (ParseInteger<std::int64_t>(versionCode) != manifest.versionCode)
    return L::T("Версия скачанного пакета не совпадает с объявленной");
  // Compares the whole line: a package with an additional signer is not the announced one.
  if (signers != manifest.signerSha256) return L::T("Подпись скачанного пакета не совпадает с объявленной");
  // At this point signers equals the one announced hash, so it can be looked up as a single entry
  // of the comma-separated list. Android does not replace an app with a package signed by an
  // unrelated key.
  if (std::ranges::count(Split(installedSigners, ','), signers) == 0)
    return L::T("Обновление подписано другим ключом. Установка поверх текущей версии невозможна");
  return std::nullopt;
}

std::string ApkUpdateRules::DescribeDownloadError(std::string_view code) {
  constexpr std::string_view Http = "http:";
  if (code == "space") return L::T("Недостаточно свободного места для обновления");
  if (code == "hash" || code == "size") return L::T("Скачанный файл повреждён. Повторите загрузку");
  // Has to stand before the test of the prefix, which matches this code too. Other codes keep
  // their number: "http:503" ends in a text with 503.
  if (code == "http:404") return L::T("Файл обновления не найден на сервере");
  if (code.starts_with(Http)) return Concat(L::T("Сервер обновлений ответил ошибкой "), code.substr(Http.size()));
  return L::T("Не удалось скачать обновление. Проверьте подключение и повторите");
}

std::string ApkUpdateRules::DescribeInstallError(std::string_view code) {
  constexpr std::string_view Status = "status:";
  if (!code.starts_with(Status)) return L::T("Не удалось запустить установку обновления");
  code.remove_prefix(Status.size());
  // "status:2:blocked" gives the text for 2 followed by " (blocked)". For "status:2" no colon is
  // found, so substr takes all that is left and the detail stays empty.
  const std::size_t colon = code.find(':');
  const std::string refusal = InstallerRefusal(code.substr(0, colon));
  const std::string_view detail = colon == code.npos ? std::string_view() : code.substr(colon + 1);
  return detail.empty() ? refusal : Concat(refusal, " (", detail, ")");
}

}  // namespace orvessa
