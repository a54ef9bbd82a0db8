#pragma once

#include <map>

#include "content/release/media_bank.h"
#include "import/texture_bank/texture_bank_documents.h"
#include "runtime/cancel.h"
#include "runtime/text.h"

namespace orvessa {

// The rules of a texture bank's documents. Every refusal is a DataError. Any thread.
struct TextureBankData {
  static constexpr int MaximumPayloadBytes = 24 * Mebibyte;

  // A name may have several shards; they keep the order of the manifest.
  using Packages = std::map<std::string, std::vector<TextureBankPackageReference>, OrderNoCase>;
  using Textures = std::map<std::string, TextureBankTexture, OrderNoCase>;

  struct Location {
    std::string directory, manifestName, version;
    bool operator==(const Location&) const = default;
  };

  static bool IsSound(const TextureBankCoverage& coverage, PartialBanks partial);
  static Location LocatePointer(const TextureBankPointer& pointer);
  static Packages ValidateManifest(const TextureBankManifest& manifest, PartialBanks partial);
  // Validates the manifest of a complete bank, and returns its version.
  static std::string VersionOf(ByteSpan manifest);
  static Textures ValidatePackage(TextureBankPackage package, const TextureBankPackageReference& reference);

  static std::string PackageName(std::string_view source);
  // True for "Package.Name", with optional groups in between.
  static bool IsID(std::string_view id);
  static bool SameTexture(const TextureBankTexture& first, const TextureBankTexture& second);
  static int BlockSize(std::string_view format);

  // Decodes the payload, which must fill `target` exactly. EndOfStreamError when it is too short.
  static void DecodePayload(ByteSpan compressed, std::span<Byte> target, const CancelToken& token);
};

}  // namespace orvessa
