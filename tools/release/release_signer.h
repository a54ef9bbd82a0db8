#pragma once

#include <cstdint>
#include <string_view>

#include "content/trust/asset_manifest_verifier.h"

namespace orvessa {

class ReleaseSigner {
 public:
  // A key that the deployment names has its id from there; every other is named by the hash of its modulus.
  explicit ReleaseSigner(RsaPrivateKey key);
  // Signs with the private half of the deployment's current key. Clients would refuse the signature of another one.
  static ReleaseSigner Deployed(RsaPrivateKey key);
  // Signs with the current key that this build has generated.
  static ReleaseSigner Development();

  const AssetReleaseKey& PublicKey() const { return publicKey; }

  SignedAssetEnvelope Sign(std::string_view kind, std::uint64_t sequence, ByteSpan manifest) const;
  // The file of an envelope: with the manifest in Base64, or, for a JSON object, readable as it stands.
  Bytes LegacyEnvelope(std::string_view kind, std::uint64_t sequence, std::string_view manifest) const;
  Bytes PlainEnvelope(std::string_view kind, std::uint64_t sequence, std::string_view manifest) const;

 private:
  RsaPrivateKey key;
  AssetReleaseKey publicKey;
};

}  // namespace orvessa
