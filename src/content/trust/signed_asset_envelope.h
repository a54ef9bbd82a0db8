#pragma once

#include <cstdint>
#include <string>

#include "content/byte_sizes.h"
#include "measure/base.h"
#include "runtime/bytes.h"

namespace orvessa {

// A release as signed by its publisher. Nothing in it can be trusted before AssetManifestVerifier has checked it.
struct SignedAssetEnvelope {
  int schemaVersion = 0;
  std::string algorithm, keyId, kind, manifestSha256, manifestBase64, signatureBase64;
  std::uint64_t sequence = 0;

  friend bool operator==(const SignedAssetEnvelope&, const SignedAssetEnvelope&) = default;
};

struct AssetEnvelopeJson {
  static constexpr std::int64_t MaxEnvelopeBytes = 12 * Mebibyte;

  // Reads schema 1 (the manifest in Base64) and schema 2 (the manifest as plain JSON). The result has the form of 1.
  static SignedAssetEnvelope Decode(ByteSpan bytes);
  // Returns the canonical JSON text of the envelope in schema 1.
  static Bytes EncodeLegacy(const SignedAssetEnvelope& envelope);
};

}  // namespace orvessa
