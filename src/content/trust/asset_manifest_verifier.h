#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <string_view>

#include "content/trust/asset_release.h"
#include "runtime/crypto.h"

namespace orvessa {

// A pinned public key.
struct AssetReleaseKey {
  std::string keyId, modulusBase64, exponentBase64;
};

// Change of the deployment's signing key: releases published before it stay valid, later ones need the current key.
struct EquipmentReleaseKeyRotation {
  AssetReleaseKey current, previous;

  static EquipmentReleaseKeyRotation Deployed();
  // True when a release may still be signed with the previous key.
  static bool Historical(std::string_view kind, std::uint64_t sequence);
  // The lowest sequence of a kind that the current key may sign.
  static std::uint64_t FirstOfCurrentKey(std::string_view kind);
};

// Verifies releases against one pinned key. Immutable: any number of threads may use it at once.
class AssetManifestVerifier {
 public:
  static constexpr std::int64_t MaxManifestBytes = 8 * Mebibyte;
  static constexpr std::string_view Algorithm = "RSA-PSS-SHA256";

  explicit AssetManifestVerifier(const AssetReleaseKey& pinnedKey,
                                 const EquipmentReleaseKeyRotation& rotation = EquipmentReleaseKeyRotation::Deployed());

  // The manifest. A wrong signature is a CryptoError, every other refusal a DataError.
  Bytes Verify(const SignedAssetEnvelope& envelope, std::string_view expectedKind, std::uint64_t minimumSequence) const;
  // Decodes and verifies the bytes of an envelope.
  AcceptedAssetRelease Open(ByteSpan envelope, std::string_view expectedKind, std::uint64_t minimumSequence = 1) const;

  // Returns the message that is signed. It binds the manifest to this deployment, the key, the sequence and the kind.
  static Bytes SignedMessage(std::string_view keyId, std::uint64_t sequence, std::string_view kind, ByteSpan manifest);
  static Bytes CanonicalBase64(std::string_view text, std::size_t limit);

 private:
  std::string keyId;
  RsaKey key;
  std::shared_ptr<const AssetManifestVerifier> previous;  // only behind the current key of the rotation
};

}  // namespace orvessa
