#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

#include "measure/base.h"

namespace orvessa {

// Manifest of the app's newest package, from a signed release of the kind "apk".
struct ApkUpdateManifest {
  std::int32_t schemaVersion = 0;
  std::string package, versionName;
  std::string file;  // beside the release, on the content server
  std::string sha256, signerSha256;
  std::string notes;
  std::int64_t versionCode = 0;
  std::int64_t minVersionCode = 0;  // the lowest version that may keep running without this update
  std::int64_t bytes = 0;
};

void Fields(auto& json, ApkUpdateManifest& manifest) {
  json("schema_version", manifest.schemaVersion);
  json("package", manifest.package);
  json("version_name", manifest.versionName);
  json("file", manifest.file);
  json("sha256", manifest.sha256);
  json("signer_sha256", manifest.signerSha256);
  json("notes", manifest.notes);
  json("version_code", manifest.versionCode);
  json("min_version_code", manifest.minVersionCode);
  json("bytes", manifest.bytes);
}

struct ApkUpdateOffer {
  ApkUpdateManifest manifest;
  std::int64_t currentVersionCode = 0;

  bool Required() const { return currentVersionCode < manifest.minVersionCode; }
};

struct ApkUpdateRules {
  static constexpr std::int64_t MaxApkBytes = 2147483648;
  static constexpr int MaxNotesLength = 2000;

  // The name becomes part of an address and of a local path, so it must not lead out of either.
  static bool ValidFileName(std::string_view name);
  // Throws DataError unless the manifest is well-formed and describes this app.
  static void Validate(const ApkUpdateManifest& manifest, std::string_view package);
  static std::optional<ApkUpdateOffer> Decide(const ApkUpdateManifest& manifest, std::int64_t currentVersionCode);

  // These take the answers of the device's updater, and return texts for the player.
  // CheckArchive returns nullopt if the downloaded package is the announced one and can replace the installed one.
  static std::optional<std::string> CheckArchive(const ApkUpdateManifest& manifest, std::string_view archive,
                                                 std::string_view installedSigners);
  static std::string DescribeDownloadError(std::string_view code);
  static std::string DescribeInstallError(std::string_view code);
};

}  // namespace orvessa
