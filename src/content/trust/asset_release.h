#pragma once

#include <cstdint>
#include <memory>
#include <string>

#include "content/trust/sha256_digest.h"
#include "content/trust/signed_asset_envelope.h"

namespace orvessa {

// A release whose signature has been verified. Copies share the bytes, which nobody can change.
class AcceptedAssetRelease {
 public:
  AcceptedAssetRelease(const SignedAssetEnvelope& envelope, Bytes verifiedManifest)
      : manifest(std::make_shared<const Bytes>(std::move(verifiedManifest))),
        sequence(envelope.sequence),
        kind(envelope.kind),
        manifestHash(envelope.manifestSha256) {}

  std::uint64_t Sequence() const { return sequence; }
  const std::string& Kind() const { return kind; }
  const std::string& ManifestHash() const { return manifestHash; }
  ByteSpan ManifestBytes() const { return *manifest; }

 private:
  SharedBytes manifest;
  std::uint64_t sequence;
  std::string kind, manifestHash;
};

// A verified release together with the exact file that it came in.
class AuthenticatedAssetRelease {
 public:
  AuthenticatedAssetRelease(AcceptedAssetRelease release, Bytes envelopeBytes)
      : release(std::move(release)),
        envelope(std::make_shared<const Bytes>(std::move(envelopeBytes))),
        fileSha256(FastSha256::Hash(*envelope).Hex()) {}

  const AcceptedAssetRelease& Release() const { return release; }
  const Bytes& EnvelopeBytes() const { return *envelope; }
  const std::string& FileSHA256() const { return fileSha256; }

 private:
  AcceptedAssetRelease release;
  SharedBytes envelope;
  std::string fileSha256;
};

}  // namespace orvessa
